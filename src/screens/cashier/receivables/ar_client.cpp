#include "screens/cashier/receivables/ar_client.h"

#include "hotel/receivable/receivable_service.h"
#include "hotel/staff/session.h"
#include "local/codes/code_lists.h"
#include "local/language_util.h"
#include "screens/cashier/receivables/receivable_account_form.h"
#include "screens/cashier/receivables/receivable_field.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

namespace {

Money accountFieldAsMoney(const QVariant &account, const char *field) { return value(account, field).toDouble(); }

QVariant creditLimitAndRemarkText(const QVariant &account)
{
    const auto remark = value(account, "remark").toString();
    const auto limit = Language::text("credit_colon") + accountFieldAsMoney(account, "credit").toString();
    return remark.isEmpty() ? limit : limit + ';' + remark;
}

void openScreenOfFoundAccount(const QList<ArAccountDto> &found)
{
    if (found.isEmpty())
        TheAlert::show(Language::text("find_fault_data_exists"));
    else
        Views::openClient(StaticConst::CLIENT_ARACCOUNT, QVariant::fromValue(found.first()));
}

void fetchAccountAndOpenItsScreen(const QString &id)
{
    const auto *session = UserManager::sessionContext();
    ArAccountFacade::findArByArid(id, ArAccountFacade::noLink, {session, openScreenOfFoundAccount},
                                  {session, [](const Fault &) { TheAlert::show(Language::text("query_error")); }});
}

// Highlights accounts above their credit limit.
QColor receivableAccountRowColour(const QVariant &account, const QColor &defaultColour)
{
    const auto excess =
        ArAccountDto::amountOverLimit(accountFieldAsMoney(account, "balance"), accountFieldAsMoney(account, "credit"));
    return excess > Money(0) ? Theme::colour(Theme::WarningPale) : defaultColour;
}

// The search fields, with their SQL conditions: `t` is the account, and `b` the company or guest who has it. If the
// user types "Zhou", %?% becomes '%Zhou%'.
QList<SearchFieldDefinition> createReceivableAccountSearchFields()
{
    const auto *chineseName = "b.name LIKE %?%", *chineseOrEnglishName = "b.name LIKE %?% OR b.name2 LIKE %?%";
    const auto *nameCondition = LanguageUtil::isChinese() ? chineseName : chineseOrEnglishName;
    return {{"ar_client_name", new QLineEdit, nameCondition},
            {"account_id_gridColumn_vy_ar_manage", new QLineEdit, "t.id = ?"},
            {"ar_client_bianhao" /* "AR no." */, new QLineEdit, "t.arno LIKE %?%"},
            {"sales_man", createActiveSalespersonField(), "t.salesman = ?"}};
}

} // namespace

ArClient::ArClient()
    : categoryButtons(new SingleChoiceButtonBar)
    , stateButtons(new SingleChoiceButtonBar({"now_using", "stop_use"}))
    , list(new ListView(
          {.source = "findMasterAr_f",
           .columns = {{"id", "account_id_gridColumn_vy_ar_manage", 70},
                       {"name|descriptEn", "descript_name_gridColumn_vy_ar_manage", 200},
                       createCodeDescriptionColumn("ar_category", "ar_client_type", 90, "ar_category"),
                       createAmountColumn("balance", "balance_gridColumn_vy_ar_manage", 100),
                       {"since", "ar_owed_since", 95},
                       {"dep", "ar_client_date_end_vy_ar_manage", 95},
                       {.field = "remark",
                        .title = "remark_gridColumn_vy_ar_manage",
                        .width = 260,
                        .text = creditLimitAndRemarkText}},
           .search = createReceivableAccountSearchFields(),
           .filterOrSortRows = [this](const QVariantList &accounts) { return filterByCategoryAndState(accounts); },
           .rowCountTextKey = "ar_accounts_counted",
           .summaries = {createSumSummary(
               "balance", [](const QVariant &account) { return accountFieldAsMoney(account, "balance"); })}}))
    , form(new ReceivableAccountForm(
          this,
          {{.caption = "ar_open",
            .icon = "bill",
            .isEnabled = [](const ArAccountDto &account) { return !account.isNew(); },
            .permission = "ar!billing",
            .execute = [](const ArAccountDto &account) { fetchAccountAndOpenItsScreen(account.id); }},
           createReturnToHomeScreenAction<ArAccountDto>()},
          ReceivableAccountForm::BesideList))
{
    setRefreshButtonEnabled(true);
    form->bindToList(list);
    list->grid->setRowColourFunction(receivableAccountRowColour);
    connect(list->grid, &Grid::rowActivated, form, [this] { form->run("ar_open"); });
    connect(categoryButtons, &SingleChoiceButtonBar::changedByUser, list, &ListView::refilterLoadedRows);
    connect(stateButtons, &SingleChoiceButtonBar::changedByUser, list, &ListView::refilterLoadedRows);
    auto *listWithButtons = new QWidget;
    Column{noMargin, Row{noMargin, categoryButtons, stretch, stateButtons}, {list, 1}}.attachTo(listWithButtons);
    // Hides the list while a record is edited, to make room for the form.
    connect(form, &ActionList::statesUpdated, listWithButtons,
            [this, listWithButtons] { listWithButtons->setVisible(!form->isEditing()); });
    Column{{listWithButtons, 3}, {form->page(ThreeFieldsPerLine), 2}}.attachTo(this);
}

void ArClient::opened()
{
    updateCategoryButtons();
    refresh();
    list->setFocus();
}

// Called after the user has been asked about unsaved edits.
void ArClient::refresh() { form->discardEditsAndReloadList(); }

void ArClient::updateCategoryButtons()
{
    const auto selectedCategory = categoryButtonCodes.value(categoryButtons->selectedIndex());
    constexpr auto codeOfAllCategories = "";
    QStringList categoryNames{"all"};
    categoryButtonCodes = {codeOfAllCategories};
    for (const auto &code : LocalDBUtil::getCodeBaseByParentCode("ar_category")) {
        categoryButtonCodes << code.code;
        categoryNames << LanguageUtil::localizedName(code.descript, code.descriptEn);
    }
    categoryButtons->setTexts(categoryNames);
    constexpr int buttonOfAllCategories = 0;
    const bool isStillAvailable = categoryButtonCodes.contains(selectedCategory);
    categoryButtons->setSelectedIndex(isStillAvailable ? int(categoryButtonCodes.indexOf(selectedCategory))
                                                       : buttonOfAllCategories);
}

QVariantList ArClient::filterByCategoryAndState(QVariantList accounts) const
{
    const auto selectedCategory = categoryButtonCodes.value(categoryButtons->selectedIndex());
    const bool areAllCategoriesShown = selectedCategory.isEmpty();
    constexpr int activeButton = 0;
    const bool showsActiveAccounts = stateButtons->selectedIndex() == activeButton;
    accounts.removeIf([&](const QVariant &account) {
        const bool isActive = value(account, "sta").toString() == ArAccountDto::InUse;
        const bool hasSelectedState = isActive == showsActiveAccounts;
        const bool isInCategory = areAllCategoriesShown || value(account, "ar_category").toString() == selectedCategory;
        return !hasSelectedState || !isInCategory;
    });
    return accounts;
}
