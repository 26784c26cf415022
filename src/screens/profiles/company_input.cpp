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

QString kindText(const QVariant &company)
{
    const auto kinds = Language::list("cc_den_2243_arr");
    for (const auto &kind : kinds)
        if (value(kind, "code") == value(company, "sys_cat"))
            return localizedValue(kind, "descript|descriptEn").toString();
    return {};
}

QString companySummaryHtml(const QVariant &company)
{
    const auto text = [&](const char *field) { return value(company, field).toString(); };
    const std::pair<const char *, QString> facts[] = {
        {"room_rate_code_colon", text("code1")},
        {"market_colon", MivoUtil::codeBaseCodeToDescript(StaticConst::MARKET, text("market"))},
        {"source_colon", MivoUtil::codeBaseCodeToDescript(StaticConst::SRC, text("src"))},
        {"salesman_colon", MivoUtil::translateToLocalLanguage("sales_man", text("saleman"))},
        {"commission_code_colon", text("code3")},
        {"contact_info_colon", text("linkman1")}};
    auto lines = "<p><b>" + localizedValue(company, "name|descriptEn").toString().toHtmlEscaped() + "</b><br>" +
                 kindText(company).toHtmlEscaped() + "</p><p>";
    for (const auto &[caption, fact] : facts)
        if (!fact.isEmpty())
            lines += Language::text(caption).toHtmlEscaped() + ' ' + fact.toHtmlEscaped() + "<br>";
    return lines + "</p>";
}

} // namespace

const CodeList &CompanyInput::codeList()
{
    static constexpr CodeList list{
        .key = "id",
        .descript = "name|descriptEn",
        .match = {"name", "descriptEn"},
        .columns = {{{"id", "record_no", 80},
                     {"name|descriptEn", "descript_name_gridColumn", 200},
                     {"sys_cat", "clazz", 130, [](const QVariant &company) -> QVariant { return kindText(company); }}}},
        .hasNames = true,
        .isServerSearch = true,
        .hidesCode = true,
        .translate = MivoUtil::companyName,
        .controls = [](SuggestDataGrid *panel) {
            return static_cast<CompanyInput *>(panel->parentWidget())->createFilterBoxes();
        }};
    return list;
}

CompanyInput::CompanyInput(std::function<const RateKind &()> rateKind, bool isSoldTo)
    : SuggestDataInputNumber(codeList(),
                             [this](const QString &typed, const SuggestCallback &answer) { search(typed, answer); })
    , rateKind(std::move(rateKind))
    , isSoldTo(isSoldTo)
{
    acceptsSingleMatch = true;
    preOpenWndFunction = [this] { updateFilterBoxes(); };
    connect(this, &DropField::dropDownOpened, this, &CompanyInput::showDetail);
    connect(this, &DropField::dropDownClosed, this, &CompanyInput::resetFilterBoxes);
}

CompanyInput::~CompanyInput() { delete detail; }

QVariant CompanyInput::company() const
{
    const auto found = selectedItem();
    return found.isValid() || !(value() > 0) ? found : QVariantMap{{"id", value()}};
}

QWidget *CompanyInput::createFilterBoxes()
{
    auto *bar = new QWidget;
    Row row{noMargin};
    const std::pair<const char *, const char *> boxes[] = {
        {"A", "include_agents"}, {"C", "include_companies"}, {"S", "include_sources"}, {"", "search_hotel_group"}};
    for (const auto &[profile, text] : boxes) {
        auto *box = new QCheckBox;
        ::setText(box, text);
        box->setObjectName(profile);
        connect(box, &QCheckBox::toggled, this, [this] { fetchRows(); });
        row->addWidget(box);
        kindBoxes.append(box);
    }
    isGroupSearchBtn = kindBoxes.takeLast();
    row.attachTo(bar);
    return bar;
}

void CompanyInput::updateFilterBoxes()
{
    connect(panel()->findChild<Grid *>(), &Grid::rowsSelected, this, &CompanyInput::showDetail, Qt::UniqueConnection);
    for (auto *box : std::as_const(kindBoxes))
        box->setVisible(QLatin1String(rateKind().additionalProfileTypes).contains(box->objectName()));
}

// Clears the check boxes, so that the next search starts with the default kind of profile.
void CompanyInput::resetFilterBoxes()
{
    delete detail;
    for (auto *box : kindBoxes + QList{isGroupSearchBtn}) {
        const QSignalBlocker signalBlocker(box);
        box->setChecked(false);
    }
}

void CompanyInput::search(const QString &typed, const SuggestCallback &answer)
{
    QString kinds(rateKind().profileType ? QString(QLatin1Char(rateKind().profileType)) : QString());
    for (const auto *box : std::as_const(kindBoxes))
        if (box->isChecked())
            kinds += box->objectName();
    const bool isGroupSearch = isGroupSearchBtn && isGroupSearchBtn->isChecked();
    FCommonFacadeService::listBySyslistMeta({}, "list_company_f",
                                            MivoUtil::companyCondition(kinds, typed, isGroupSearch, isSoldTo),
                                            {this, [answer, isGroupSearch](QVariantList companies) {
                                                 for (auto &company : companies)
                                                     ::setValue(company, "isGroupCompany", isGroupSearch);
                                                 answer(companies);
                                             }});
}

void CompanyInput::showDetail()
{
    const auto highlighted = isDropDownOpen() ? panel()->selectedItems().value(0) : QVariant();
    if (!highlighted.isValid()) {
        delete detail;
        return;
    }
    if (!detail) {
        detail = new QLabel(window());
        setStyleClass(detail, "card");
        detail->setTextFormat(Qt::RichText);
        detail->setWordWrap(true);
        detail->setAlignment(Qt::AlignTop);
        detail->setMargin(Theme::size(Theme::Gap));
        detail->setAttribute(Qt::WA_TransparentForMouseEvents);
        detail->resize(Theme::size(270), Theme::size(220));
    }
    detail->setText(companySummaryHtml(highlighted));
    panel()->parentWidget()->installEventFilter(this);
    positionDetail();
    detail->show();
    detail->raise();
}

// Moves the details beside the drop-down list, to a position where they don't cover the field.
void CompanyInput::positionDetail()
{
    const QRect fieldArea(mapTo(window(), QPoint()), size()), listArea = panel()->parentWidget()->geometry();
    QRect detailArea = detail->rect();
    const QPoint right(listArea.right() + 1, listArea.y()), left(listArea.x() - detailArea.width(), listArea.y());
    const bool isListRightOfField = listArea.x() > fieldArea.x();
    for (const auto &corner :
         {isListRightOfField ? right : left, isListRightOfField ? left : right,
          QPoint(listArea.x(), listArea.bottom() + 1), QPoint(listArea.x(), listArea.y() - detailArea.height())}) {
        detailArea.moveTopLeft(corner);
        if (window()->rect().contains(detailArea) && !detailArea.intersects(fieldArea))
            break;
    }
    detail->move(detailArea.topLeft());
}

bool CompanyInput::eventFilter(QObject *object, QEvent *event)
{
    if (object->inherits("DropDown")) {
        if (detail && (event->type() == QEvent::Move || event->type() == QEvent::Resize))
            positionDetail();
        return false;
    }
    return SuggestDataInputNumber::eventFilter(object, event);
}
