#include "screens/profiles/company_input.h"

#include "base/constants.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/company/company.h"
#include "hotel/company/company_search.h"
#include "local/codes/code_texts.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/theme/theme.h"

#include <QCheckBox>

namespace {

QString kindTextOfCompany(const QVariant &company)
{
    constexpr auto companyKindsTextKey = "cc_den_2243_arr";
    const auto kinds = Language::itemsOfListText(companyKindsTextKey);
    for (const auto &kind : kinds)
        if (value(kind, "code") == value(company, "sys_cat"))
            return localizedValue(kind, "descript|descriptEn").toString();
    return {};
}

QString companySummaryHtml(const QVariant &company)
{
    const auto fieldText = [&](const char *field) { return value(company, field).toString(); };
    auto html = "<p><b>" + localizedValue(company, "name|descriptEn").toString().toHtmlEscaped() + "</b><br>" +
                kindTextOfCompany(company).toHtmlEscaped() + "</p><p>";
    const auto addLine = [&](const char *caption, const QString &fact) {
        if (!fact.isEmpty())
            html += Language::text(caption).toHtmlEscaped() + ' ' + fact.toHtmlEscaped() + "<br>";
    };
    const auto rateCode = fieldText("code1"), commissionCode = fieldText("code3");
    addLine("room_rate_code_colon", rateCode);
    addLine("market_colon", MivoUtil::codeBaseCodeToDescript(StaticConst::MARKET, fieldText("market")));
    addLine("source_colon", MivoUtil::codeBaseCodeToDescript(StaticConst::SRC, fieldText("src")));
    addLine("salesman_colon", MivoUtil::translateToLocalLanguage("sales_man", fieldText("saleman")));
    addLine("commission_code_colon", commissionCode);
    addLine("contact_info_colon", fieldText("linkman1"));
    return html + "</p>";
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
                     {"sys_cat", "clazz" /* "Type" */, 130,
                      [](const QVariant &company) -> QVariant { return kindTextOfCompany(company); }}}},
        // The user can type names. Without this setting, that would need a column with the field "name".
        .acceptsNamesWithoutNameColumn = true,
        .isServerSearch = true,
        .inputHidesCode = true,
        .fetchDescriptionOfUnlistedCode = MivoUtil::fetchCompanyName,
        .createFilterControls = [](SuggestDataGrid *panel) {
            auto *field = static_cast<CompanyInput *>(panel->parentWidget());
            return field->createFilterCheckBoxes();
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
    acceptsSingleMatch = true; // if only one company has the typed name, the user needn't select it
    const auto prepareDropDown = [this] {
        showDetailsWhenRowIsHighlighted();
        showFilterCheckBoxesForRateKind();
    };
    preOpenWndFunction = prepareDropDown;
    connect(this, &DropField::dropDownOpened, this, &CompanyInput::showHighlightedCompany);
    connect(this, &DropField::dropDownClosed, this, &CompanyInput::resetDropDown);
}

CompanyInput::~CompanyInput() { delete companyDetailsLabel; }

QVariant CompanyInput::selectedCompany() const
{
    const auto selectedCompany = selectedItem();
    const auto enteredId = value();
    const bool isOnlyIdKnown = !selectedCompany.isValid() && enteredId > 0;
    return isOnlyIdKnown ? QVariantMap{{"id", enteredId}} : selectedCompany;
}

QWidget *CompanyInput::createFilterCheckBoxes()
{
    Row row{noMargin};
    const auto addCheckBox = [&](const char *textKey) {
        auto *box = new QCheckBox;
        ::setText(box, textKey); // translates the key, unlike the member function of this field
        connect(box, &QCheckBox::toggled, this, [this] { fetchRows(); });
        row->addWidget(box);
        return box;
    };
    profileTypeCheckBoxes << ProfileTypeCheckBox{CompanyType::TravelAgent, addCheckBox("include_agents")};
    profileTypeCheckBoxes << ProfileTypeCheckBox{CompanyType::Company, addCheckBox("include_companies")};
    profileTypeCheckBoxes << ProfileTypeCheckBox{CompanyType::BookingCentre, addCheckBox("include_sources")};
    isGroupSearchBtn = addCheckBox("search_hotel_group");
    auto *filterBar = new QWidget;
    row.attachTo(filterBar);
    return filterBar;
}

// Connects the list when it opens, because it is created only then.
void CompanyInput::showDetailsWhenRowIsHighlighted()
{
    connect(panel()->findChild<Grid *>(), &Grid::rowSelectionChanged, this, &CompanyInput::showHighlightedCompany,
            Qt::UniqueConnection);
}

void CompanyInput::showFilterCheckBoxesForRateKind()
{
    // One letter for each type of profile.
    const QLatin1String searchableTypes(rateKindOfStay().otherSearchableProfileTypes);
    for (const auto &[profileType, box] : std::as_const(profileTypeCheckBoxes))
        box->setVisible(searchableTypes.contains(profileType));
}

// Removes the details, and clears the check boxes, so that the next search starts with the default type of profile.
void CompanyInput::resetDropDown()
{
    delete companyDetailsLabel; // a QPointer, so it becomes null
    const auto clear = [](QCheckBox *box) {
        const QSignalBlocker signalBlocker(box); // otherwise, this would start a search
        box->setChecked(false);
    };
    for (const auto &[profileType, box] : std::as_const(profileTypeCheckBoxes))
        clear(box);
    clear(isGroupSearchBtn);
}

void CompanyInput::searchCompanies(const QString &typed, const SuggestedRecordsCallback &answer)
{
    QString profileTypes; // one letter for each; if it stays empty, all types are searched
    const char defaultType = rateKindOfStay().profileType; // 0 if there is none
    if (defaultType)
        profileTypes += QLatin1Char(defaultType);
    for (const auto &[profileType, box] : std::as_const(profileTypeCheckBoxes))
        if (box->isChecked())
            profileTypes += profileType;
    const bool isGroupSearch = isGroupSearchBtn && isGroupSearchBtn->isChecked();
    // Pricing needs to know whether the selected company belongs to the group or to this hotel. A group search finds
    // only companies of the group.
    const auto markGroupCompanies = [answer, isGroupSearch](QVariantList companies) {
        for (auto &company : companies)
            ::setValue(company, "isGroupCompany", isGroupSearch);
        answer(companies);
    };
    FCommonFacadeService::listBySyslistMeta(
        "list_company_f", MivoUtil::companySearchCondition(profileTypes, typed, isGroupSearch, isForNewBookings),
        {this, markGroupCompanies});
}

void CompanyInput::showHighlightedCompany()
{
    const auto highlightedCompany = isDropDownOpen() ? panel()->selectedItems().value(0) : QVariant();
    if (!highlightedCompany.isValid()) {
        delete companyDetailsLabel;
        return;
    }
    if (!companyDetailsLabel)
        createDetailsLabel();
    companyDetailsLabel->setText(companySummaryHtml(highlightedCompany));
    auto *dropDown = panel()->parentWidget();
    dropDown->installEventFilter(this); // moves the details together with the list
    moveDetailsBesideList();
    companyDetailsLabel->show();
    companyDetailsLabel->raise();
}

void CompanyInput::createDetailsLabel()
{
    companyDetailsLabel = new QLabel(window());
    setStyleClass(companyDetailsLabel, "card");
    companyDetailsLabel->setTextFormat(Qt::RichText);
    companyDetailsLabel->setWordWrap(true);
    companyDetailsLabel->setAlignment(Qt::AlignTop);
    companyDetailsLabel->setMargin(Theme::size(Theme::Gap));
    companyDetailsLabel->setAttribute(Qt::WA_TransparentForMouseEvents);
    companyDetailsLabel->resize(Theme::size(270), Theme::size(220));
}

// Moves the details beside the drop-down list, to the first position where they fit and don't cover the field. If there
// is none, uses the last position.
void CompanyInput::moveDetailsBesideList()
{
    const auto *dropDown = panel()->parentWidget();
    const QRect fieldArea(mapTo(window(), QPoint()), size()), listArea = dropDown->geometry();
    QRect detailArea = companyDetailsLabel->rect();
    const QPoint rightOfList(listArea.right() + 1, listArea.y()),
        leftOfList(listArea.x() - detailArea.width(), listArea.y()), belowList(listArea.x(), listArea.bottom() + 1),
        aboveList(listArea.x(), listArea.y() - detailArea.height());
    const bool isListRightOfField = listArea.x() > fieldArea.x();
    const auto awayFromField = isListRightOfField ? rightOfList : leftOfList;
    const auto towardsField = isListRightOfField ? leftOfList : rightOfList;
    for (const auto &position : {awayFromField, towardsField, belowList, aboveList}) {
        detailArea.moveTopLeft(position);
        if (window()->rect().contains(detailArea) && !detailArea.intersects(fieldArea))
            break;
    }
    companyDetailsLabel->move(detailArea.topLeft());
}

// Moves the details together with the drop-down list.
bool CompanyInput::eventFilter(QObject *object, QEvent *event)
{
    // showHighlightedCompany() has installed this filter on the drop-down list.
    const bool isDropDownList = object->inherits("DropDown");
    if (isDropDownList) {
        const bool isMovedOrResized = event->type() == QEvent::Move || event->type() == QEvent::Resize;
        if (companyDetailsLabel && isMovedOrResized)
            moveDetailsBesideList();
        return false;
    }
    return SuggestDataInputNumber::eventFilter(object, event);
}
