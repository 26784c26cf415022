#include "screens/cashier/receivables/receivable_account_form.h"

#include "base/constants.h"
#include "base/date_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
#include "hotel/company/company.h"
#include "hotel/company/company_service.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/staff/session.h"
#include "local/codes/code_lists.h"
#include "local/codes/pay_ways.h"
#include "screens/cashier/receivables/receivable_field.h"
#include "screens/profiles/company_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/check_box.h"

#include <QLineEdit>

namespace {

constexpr CodeListDefinition profileTypeListDefinition{}; // shows the default columns

// A CompanyInput finds only companies for a rate kind. With an empty one, it finds all.
const RateKind &anyCompanyRateKind()
{
    static const RateKind anyKind{};
    return anyKind;
}

bool isCompanyAccount(const FieldTable &form) { return form.text("profileType") == u"COMPANY"; }
bool isGuestAccount(const FieldTable &form) { return form.text("profileType") == u"GUEST"; }

SuggestDataInput *createPayCodeField()
{
    return new SuggestDataInput(SuggestAdvancedPayMent, [](const QString &typed) {
        return LocalDBUtil::suggestPayWays(typed,
                                           {.includesTerminalPayments = true, .scope = StaticConst::APP_SCOPE_AR});
    });
}

SuggestDataInput *createGuestProfileField()
{
    return new SuggestDataInput(SuggestGuestProfie, [](const QString &typed, const SuggestedRecordsCallback &answer) {
        bool isNumber = false;
        const auto id = typed.toLongLong(&isNumber);
        const bool isTooShort = typed.size() < 2 && !isNumber; // a single letter would find too many guests
        if (isTooShort) {
            answer({});
            return;
        }
        const auto condition =
            isNumber ? bindSqlValues(u"a.id = ?", {id}) : bindSqlValues(u"a.name LIKE ?", {typed + '%'});
        FCommonFacadeService::listBySyslistMeta("list_guest_profile_f", condition, answer);
    });
}

// The server sends the profile id 0 for an account without a profile.
ArAccountDto removeZeroProfileId(ArAccountDto account)
{
    if (account.profileId == u"0")
        account.profileId.clear();
    return account;
}

void refetchAccount(const ArAccountDto &account, const Callback<std::optional<ArAccountDto>> &current)
{
    const auto returnFoundAccount = [current](const QList<ArAccountDto> &found) {
        current(found.isEmpty() ? std::nullopt : std::optional(removeZeroProfileId(found.first())));
    };
    ArAccountFacade::findArByArid(account.id, ArAccountFacade::noLink,
                                  {UserManager::sessionContext(), returnFoundAccount});
}

void updateReceivableAccount(const ArAccountDto &account, const RecordStore<ArAccountDto>::SaveCallback &saved)
{
    ArAccountFacade::updateAraccount(account.id, ArMaster::fromAccount(account), ArMasterGuest::fromAccount(account),
                                     account.name, saved);
}

} // namespace

ReceivableAccountForm::ReceivableAccountForm(QObject *owner, const QList<Action<ArAccountDto>> &actions, Place place)
    : RecordForm(
          owner,
          {.fields = {{"name", "ar_step_1_name", new QLineEdit, FieldRules{.check = required("entry_name")}},
                      {"arCategory", "ar_client_type", new CodeBaseInput("ar_category"),
                       FieldRules{.check = required("choise_type"), .unknownCodeError = "select_ture_profile_type"}},
                      {"manualNo", "ar_client_bianhao" /* "AR no." */, new QLineEdit},
                      {"limitType", "ar_level", new CodeBaseInput("ar_limit_type"),
                       FieldRules{.check = required("select_level"), .unknownCodeError = "select_true_level"}},
                      {"payCode", "payment_colon", createPayCodeField(),
                       FieldRules{.check = required("select_pay_ment")}},
                      {"arCycle", "ar_cycle", new CodeBaseInput("ar_cycle_type")},
                      // The days from which and until which the account can be used.
                      {"arr", "ar_client_date_begin", new DateField},
                      {"dep", "ar_client_date_end", new DateField,
                       FieldRules{.check = [this](const QVariant &end) { return validateEndDate(end); },
                                  .rangeStartField = {"arr", "cm_rate_code_date_error"}}},
                      {"isPermanent", "house_accounts_permanent", new CheckBoxX},
                      // "Not associated", "Company" or "Guest".
                      {"profileType", "ar_linked_to",
                       new SuggestDataInput(
                           profileTypeListDefinition,
                           [] { return SuggestedRecords(Language::itemsOfListText("code_no_desc_guest_arr")); }),
                       FieldRules{.onEdited = [this] { focusProfileField(); }}},
                      // Only one of the next two fields is shown, depending on the type of the profile.
                      {"profileId", "company", new CompanyInput(anyCompanyRateKind),
                       FieldRules{.onEdited = [this] { offerToCopyCompanyData(); }, .isShown = isCompanyAccount}},
                      {"profileId", "guest_name", createGuestProfileField(), FieldRules{.isShown = isGuestAccount}},
                      {"salesman", "sales_man", createActiveSalespersonField(),
                       FieldRules{.unknownCodeError = "choise_correct_salesman"}},
                      {"linkman", "link_man", new QLineEdit},
                      {"phone", "phone_no", new QLineEdit},
                      {"email", "email", new QLineEdit},
                      {"fax", "fax", new QLineEdit},
                      {"addess", "address", new QLineEdit},
                      {"zipcode", "zipcode", new QLineEdit},
                      {"nation", "contry",
                       new SuggestDataInput(SuggestCodeDescript, [] { return LocalDBUtil::getCodeCountry(); })},
                      {"language", "language", new CodeBaseInput("language")},
                      {"remark", "remark", new TextAreaCanEnter, FieldRules{.takesWholeRow = true}}},
           // Without this function, the form can't add accounts. In an account's own screen, it only edits that one.
           .createRecord = place == BesideList ? std::function([this] { return startNewAccount(); }) : nullptr,
           .addPermission = "ar!new!master",
           .editPermission = "ar!update!master",
           .isRecordEditable = &ArAccountDto::isEditable,
           .additionalActions = actions,
           .recordStore = {.find = refetchAccount,
                           .add = [this](const ArAccountDto &newAccount,
                                         const auto &saved) { createAccount(newAccount, saved); },
                           .update = updateReceivableAccount,
                           .deletedRecordError = "find_fault_data_exists",
                           .unchangedMessage = "no_find_any_modify"}})
    , isBesideList(place == BesideList)
{}

void ReceivableAccountForm::show(const ArAccountDto &account) { RecordForm::show(removeZeroProfileId(account)); }

ArAccountDto ReceivableAccountForm::startNewAccount()
{
    entryStartedAt = createUniqueTimestamp(); // identifies the new account if it is sent again
    return ArAccountDto::createDefault();
}

// Rejects an end date before the business date, but only if the user has changed it. An account that has already ended
// keeps its old end date, and its other data must remain editable.
QString ReceivableAccountForm::validateEndDate(const QVariant &end) const
{
    const auto day = end.toDateTime().date();
    const bool isChanged = day != shownRecord().dep.date();
    const bool isInPast = day < DateUtils::bizDate.value().date();
    return isChanged && isInPast ? "end_not_less_than_bizdate" : "";
}

void ReceivableAccountForm::createAccount(const ArAccountDto &newAccount,
                                          const RecordStore<ArAccountDto>::SaveCallback &saved)
{
    const auto handleAccountOpened = [=](Num id) {
        auto openedAccount = newAccount;
        openedAccount.id = id > 0 ? id.toString() : QString(); // without an id, the record counts as new
        openedAccount.sta = ArAccountDto::InUse;
        saved(openedAccount);
    };
    ReceivableChanges::openAccount(newAccount, entryStartedAt, {this, handleAccountOpened}, saved.failureCallback());
}

// When the user leaves the field "profileType" with Tab, the field "profileId" appears after it. But Tab has already
// moved the focus to "salesman", which was the next field until then. So this moves the focus back.
void ReceivableAccountForm::focusProfileField()
{
    auto *nextField = fields->control("salesman");
    const auto returnToSkippedField = [this, nextField] {
        auto *profileField = fields->control("profileId"); // the visible one of the two fields with this name
        const bool wasSkipped =
            profileField && profileField->isVisible() && nextField->isAncestorOf(QApplication::focusWidget());
        if (wasSkipped)
            profileField->setFocus(Qt::TabFocusReason);
    };
    moveFocusAfterFocusChange(nextField, returnToSkippedField);
}

// Copies the selected company's data into the form, if the user agrees.
void ReceivableAccountForm::offerToCopyCompanyData()
{
    const Num company = fields->value("profileId").toDouble();
    const bool isCompanySelected = company > 0;
    if (!isCompanySelected)
        return;
    const auto confirmCopying = [this, company](const std::optional<CompanyProfileDto> &found) {
        const bool isStillSelected = fields->value("profileId").toDouble() == company.toDouble();
        if (!isStillSelected)
            return;
        if (!found) {
            TheAlert::show(Language::text("has_not_exstis"), TheAlert::noTitle);
            return;
        }
        constexpr auto replaceDataQuestion = "is_over_info";
        TheAlert::confirmDefaultNo(Language::text(replaceDataQuestion),
                                   {this, [this, found = *found] { copyCompanyData(found); }});
    };
    CompanyProfileFacadeService::findCompanyProfileDtoById(
        company, {this, confirmCopying}, {this, [](const Fault &) { TheAlert::show(Language::text("query_error")); }});
}

void ReceivableAccountForm::copyCompanyData(const CompanyProfileDto &company)
{
    fields->set("name", company.companyBase.name);
    fields->set("linkman", company.companyBase.linkman1);
    fields->set("phone", company.companyBase.phone);
    // In the account's own screen, the account keeps its level and its remark.
    if (isBesideList) {
        constexpr auto firstLevel = "1"; // the company's data contains no level for receivable accounts
        fields->set("limitType", firstLevel);
        fields->set("remark", company.companyType.comments);
    }
}
