#include "screens/profiles/company_input.h"

#include "base/constants.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/company/company_search.h"
#include "local/codes/code_texts.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/theme/theme.h"

#include <QCheckBox>

namespace {

QString kindTextOfCompany(const QVariant &company)
{
    const auto kinds = Language::itemsOfListText("cc_den_2243_arr");
    for (const auto &kind : kinds)
        if (value(kind, "code") == value(company, "sys_cat"))
            return localizedValue(kind, "descript|descriptEn").toString();
    return {};
}

QString companySummaryHtml(const QVariant &company)
{
    const auto text = [&](const char *field) { return value(company, field).toString(); };
    const std::pair<const char *, QString> companyFacts[] = {
        {"room_rate_code_colon", text("code1")},
        {"market_colon", MivoUtil::codeBaseCodeToDescript(StaticConst::MARKET, text("market"))},
        {"source_colon", MivoUtil::codeBaseCodeToDescript(StaticConst::SRC, text("src"))},
        {"salesman_colon", MivoUtil::translateToLocalLanguage("sales_man", text("saleman"))},
        {"commission_code_colon", text("code3")},
        {"contact_info_colon", text("linkman1")}};
    auto lines = "<p><b>" + localizedValue(company, "name|descriptEn").toString().toHtmlEscaped() + "</b><br>" +
                 kindTextOfCompany(company).toHtmlEscaped() + "</p><p>";
    for (const auto &[caption, fact] : companyFacts)
        if (!fact.isEmpty())
            lines += Language::text(caption).toHtmlEscaped() + ' ' + fact.toHtmlEscaped() + "<br>";
    return lines + "</p>";
}

} // namespace

const CodeListDefinition &CompanyInput::listDefinition()
{
    static constexpr CodeListDefinition companyCodeList{
        .key = "id",
        .descript = "name|descriptEn",
        .searchedFields = {"name", "descriptEn"},
        .columns = {{{"id", "record_no", 80},
                     {"name|descriptEn", "descript_name_gridColumn", 200},
                     {"sys_cat", "clazz", 130,
                      [](const QVariant &company) -> QVariant { return kindTextOfCompany(company); }}}},
        .acceptsNamesWithoutNameColumn = true,
        .isServerSearch = true,
        .inputHidesCode = true,
        .translate = MivoUtil::companyName,
        .createFilterControls = [](SuggestDataGrid *panel) {
            return static_cast<CompanyInput *>(panel->parentWidget())->createFilterCheckBoxes();
        }};
    return companyCodeList;
}

CompanyInput::CompanyInput(std::function<const RateKind &()> rateKind, bool isForNewBookings)
    : SuggestDataInputNumber(
          listDefinition(),
          [this](const QString &typed, const SuggestedRecordsCallback &answer) { searchCompanies(typed, answer); })
    , rateKindOfStay(std::move(rateKind))
    , isForNewBookings(isForNewBookings)
{
    acceptsSingleMatch = true;
    preOpenWndFunction = [this] { showFilterCheckBoxesForRateKind(); };
    connect(this, &DropField::dropDownOpened, this, &CompanyInput::showHighlightedCompany);
    connect(this, &DropField::dropDownClosed, this, &CompanyInput::clearFilterCheckBoxes);
}

CompanyInput::~CompanyInput() { delete companyDetailsLabel; }

QVariant CompanyInput::selectedCompany() const
{
    const auto selectedCompany = selectedItem();
    const bool isOnlyNumberKnown = !selectedCompany.isValid() && value() > 0;
    return isOnlyNumberKnown ? QVariantMap{{"id", value()}} : selectedCompany;
}

QWidget *CompanyInput::createFilterCheckBoxes()
{
    auto *filterBar = new QWidget;
    Row row{noMargin};
    const std::pair<const char *, const char *> filterBoxes[] = {
        {"A", "include_agents"}, {"C", "include_companies"}, {"S", "include_sources"}, {"", "search_hotel_group"}};
    for (const auto &[profile, text] : filterBoxes) {
        auto *box = new QCheckBox;
        ::setText(box, text);
        box->setObjectName(profile);
        connect(box, &QCheckBox::toggled, this, [this] { fetchRows(); });
        row->addWidget(box);
        profileKindCheckBoxes.append(box);
    }
    isGroupSearchBtn = profileKindCheckBoxes.takeLast();
    row.attachTo(filterBar);
    return filterBar;
}

void CompanyInput::showFilterCheckBoxesForRateKind()
{
    connect(panel()->findChild<Grid *>(), &Grid::rowSelectionChanged, this, &CompanyInput::showHighlightedCompany,
            Qt::UniqueConnection);
    for (auto *box : std::as_const(profileKindCheckBoxes))
        box->setVisible(QLatin1String(rateKindOfStay().otherSearchableProfileTypes).contains(box->objectName()));
}

// Clears the check boxes, so that the next search starts with the default kind of profile.
void CompanyInput::clearFilterCheckBoxes()
{
    delete companyDetailsLabel;
    for (auto *box : profileKindCheckBoxes + QList{isGroupSearchBtn}) {
        const QSignalBlocker signalBlocker(box);
        box->setChecked(false);
    }
}

void CompanyInput::searchCompanies(const QString &typed, const SuggestedRecordsCallback &answer)
{
    QString profileKinds;
    if (const char defaultKind = rateKindOfStay().profileType)
        profileKinds += QLatin1Char(defaultKind);
    for (const auto *box : std::as_const(profileKindCheckBoxes))
        if (box->isChecked())
            profileKinds += box->objectName();
    const bool isGroupSearch = isGroupSearchBtn && isGroupSearchBtn->isChecked();
    FCommonFacadeService::listBySyslistMeta(
        "list_company_f", MivoUtil::companySearchCondition(profileKinds, typed, isGroupSearch, isForNewBookings),
        {this, [answer, isGroupSearch](QVariantList companies) {
             for (auto &company : companies)
                 ::setValue(company, "isGroupCompany", isGroupSearch);
             answer(companies);
         }});
}

void CompanyInput::showHighlightedCompany()
{
    const auto highlightedCompany = isDropDownOpen() ? panel()->selectedItems().value(0) : QVariant();
    if (!highlightedCompany.isValid()) {
        delete companyDetailsLabel;
        return;
    }
    if (!companyDetailsLabel) {
        companyDetailsLabel = new QLabel(window());
        setStyleClass(companyDetailsLabel, "card");
        companyDetailsLabel->setTextFormat(Qt::RichText);
        companyDetailsLabel->setWordWrap(true);
        companyDetailsLabel->setAlignment(Qt::AlignTop);
        companyDetailsLabel->setMargin(Theme::size(Theme::Gap));
        companyDetailsLabel->setAttribute(Qt::WA_TransparentForMouseEvents);
        companyDetailsLabel->resize(Theme::size(270), Theme::size(220));
    }
    companyDetailsLabel->setText(companySummaryHtml(highlightedCompany));
    panel()->parentWidget()->installEventFilter(this);
    moveDetailsBesideList();
    companyDetailsLabel->show();
    companyDetailsLabel->raise();
}

// Moves the details beside the drop-down list, to a position where they don't cover the field.
void CompanyInput::moveDetailsBesideList()
{
    const QRect fieldAreaInWindow(mapTo(window(), QPoint()), size()),
        listAreaInWindow = panel()->parentWidget()->geometry();
    QRect detailArea = companyDetailsLabel->rect();
    const QPoint placeRightOfList(listAreaInWindow.right() + 1, listAreaInWindow.y()),
        placeLeftOfList(listAreaInWindow.x() - detailArea.width(), listAreaInWindow.y());
    const bool isListRightOfField = listAreaInWindow.x() > fieldAreaInWindow.x();
    for (const auto &corner : {isListRightOfField ? placeRightOfList : placeLeftOfList,
                               isListRightOfField ? placeLeftOfList : placeRightOfList,
                               QPoint(listAreaInWindow.x(), listAreaInWindow.bottom() + 1),
                               QPoint(listAreaInWindow.x(), listAreaInWindow.y() - detailArea.height())}) {
        detailArea.moveTopLeft(corner);
        if (window()->rect().contains(detailArea) && !detailArea.intersects(fieldAreaInWindow))
            break;
    }
    companyDetailsLabel->move(detailArea.topLeft());
}

bool CompanyInput::eventFilter(QObject *object, QEvent *event)
{
    if (object->inherits("DropDown")) {
        if (companyDetailsLabel && (event->type() == QEvent::Move || event->type() == QEvent::Resize))
            moveDetailsBesideList();
        return false;
    }
    return SuggestDataInputNumber::eventFilter(object, event);
}
