#include "screens/profiles/company_profiles.h"

#include "app/rights.h"
#include "base/date_utils.h"
#include "base/text/string_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/company/company_profile_rules.h"
#include "hotel/company/company_service.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"
#include "local/options.h"
#include "screens/profiles/attached_files.h"
#include "screens/profiles/profile_detail_screen.h"
#include "screens/profiles/profile_list_screen.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/choice_box.h"
#include "ui/fields/inputs.h"
#include "ui/lists/change_log.h"

using namespace StaticConst;

namespace {

const ChoiceBox::Choices knownCompanyKinds{{CompanyType::Company, "company"},
                                           {CompanyType::BookingCentre, "order_center"},
                                           {CompanyType::TravelAgent, "travel"}};
const ChoiceBox::Choices unknownCompanyKind{{"N", "no_know_type"}};

// The language file can define other kinds of companies. Otherwise, these are the known ones.
ChoiceBox::Choices companyKinds()
{
    constexpr auto companyKindsTextKey = "cc_den_2243_arr";
    return ChoiceBox::choicesFromLanguageFile(companyKindsTextKey, knownCompanyKinds);
}

QWidget *createTextField() { return new QLineEdit; }
QWidget *createDateField() { return new DateField; }

// Returns an error for an empty value if an option of the hotel requires all data for sales and invoices.
QString validateHotelRequiredValue(const QVariant &value)
{
    const bool isMissing = isOptionOn("profile", "needInput") && value.toString().trimmed().isEmpty();
    return isMissing ? "not_is_null" : "";
}

QString validateCompanyNameFormat(const QVariant &value)
{
    const auto name = value.toString();
    if (name.isEmpty())
        return "treaty_un_name_not_null";
    const bool isNumber = std::ranges::all_of(name, [](QChar letter) { return letter.isDigit(); });
    return isNumber ? "name_not_abc" : ""; // "The name can't consist of digits only."
}

QString validateMobile(const QVariant &value)
{
    const auto mobile = value.toString();
    const bool isValid = mobile.isEmpty() || StringUtils::isMobileNO(mobile);
    return isValid ? "" : "edit_vip_mobile_error";
}

QString validateSalespersonNotEmpty(const QVariant &value)
{
    const bool isMissing = isOptionOn("profile", "salesman_not_null") && value.toString().isEmpty();
    return isMissing ? "salesman_code_input_illeg" : "";
}

// Kinds that only the language file defines are shown as unknown.
QString companyKindText(const QVariant &kind)
{
    for (const auto &[code, name] : knownCompanyKinds)
        if (kind == code)
            return Language::text(name);
    return Language::text("no_know_type");
}

ProfileFieldDefinition createCodedCompanyField(const char *name, const char *caption, const QString &catalogue,
                                               FieldRules rules = {})
{
    rules.unknownCodeError = "input_illage" /* "Invalid input." */;
    return createCodedProfileField(name, caption, catalogue, rules);
}

bool isCommissionFieldShown(const FieldTable &form)
{
    const bool isHidden =
        isOptionOn("profile", "hideCmscode") && form.text("companyType.sysCat") == CompanyType::Company;
    return !isHidden;
}

// The next two functions create fields that only offer the codes for the selected kind of company.
QWidget *createRateCodeFieldForKind(const std::function<QString()> &selectedKind)
{
    const auto fetchRateCodes = [selectedKind](const SuggestedRecordsCallback &answer) {
        const auto selectRateCodesOfKind = [selectedKind, answer](const QVariantList &codes) {
            answer(CompanyProfileRules::rateCodes(selectedKind(), codes));
        };
        const QString noCondition;
        FCommonFacadeService::listBySyslistMeta("list_ratecode_f", noCondition, {answer, selectRateCodesOfKind});
    };
    return new SuggestDataInput(SuggestRateCode, fetchRateCodes);
}

QWidget *createMarketFieldForKind(const std::function<QString()> &selectedKind)
{
    const auto marketCodes = [selectedKind] {
        return SuggestedRecords(CompanyProfileRules::marketCodesOfCategory(selectedKind()));
    };
    return new SuggestDataInput(SuggestCodeDescript, marketCodes);
}

QWidget *createCommissionField()
{
    return new SuggestDataInput(SuggestCmsCode, createServerListSource("list_cmscode_f", "is_halt = 'F'"));
}

enum class CompanyForm { Short, Full };

constexpr auto numberSetByHotel = "number"; // the reason for locking the field with the company's number

// Returns the fields of a company's profile. The short form is beside the list, and rejects empty fields that the hotel
// requires. The full form accepts them, so that a remark can be added to an incomplete profile.
// `selectedKind` returns the kind of company in the form, which determines the offered rate codes and market codes.
ProfileFieldDefinitions createCompanyFields(const std::function<QString()> &selectedKind, CompanyForm form)
{
    const bool isShortForm = form == CompanyForm::Short;
    using ValueCheck = std::function<QString(const QVariant &)>;
    const auto onlyInShortForm = [isShortForm](const ValueCheck &check) { return isShortForm ? check : ValueCheck(); };
    const auto requiredInShortForm = onlyInShortForm(validateHotelRequiredValue);
    const auto checkName = isShortForm ? ValueCheck(validateCompanyNameFormat) : required("not_is_null");
    const auto checkMobile = [isShortForm](const QVariant &value) {
        const auto formatError = validateMobile(value);
        if (!formatError.isEmpty() || !isShortForm)
            return formatError;
        return validateHotelRequiredValue(value);
    };
    const auto createRateCodeField = [selectedKind] { return createRateCodeFieldForKind(selectedKind); };
    const auto createMarketField = [selectedKind] { return createMarketFieldForKind(selectedKind); };
    const auto createAddressField = isShortForm ? createTextField : createNoteField; // one line or several
    // The full form shows saved companies, whose kind may be unknown.
    const auto createKindField = [isShortForm] {
        return new ChoiceBox(isShortForm ? companyKinds() : knownCompanyKinds + unknownCompanyKind);
    };
    const QList<ProfileFieldDefinition> fields{
        {"companyType.sysCat",
         "guest_info1_type" /* "Category" */,
         createKindField,
         {.possibleLockReasons = {"saved"}}, // only a new company can get another kind
         companyKindText},
        {"companyBase.name", "cmp_name_colon", createTextField, {.check = checkName}},
        {"companyBase.name2", "name2_colon", makeLatinNameLineEdit},
        {"companyType.manualNo",
         "hand_no_colon" /* "Manual no." */,
         createTextField,
         {.possibleLockReasons = {numberSetByHotel}}},
        {"companyType.validBegin", "profile_valid_from", createDateField},
        {"companyType.validEnd",
         "profile_valid_until",
         createDateField,
         {.rangeStartField = {"companyType.validBegin"}}},
        {"companyType.code1",
         "room_rate_code_colon",
         createRateCodeField,
         {.check = requiredInShortForm, .unknownCodeError = "choise_correct_houseprice_code"},
         createListNameLookup("rate_code")},
        {"companyType.code3",
         "brokerage_money" /* "Commission" */,
         createCommissionField,
         {.unknownCodeError = "choise_correct_brokerage_code", .isShown = isCommissionFieldShown}},
        {"companyBase.linkman1", "link_man", createTextField, {.check = requiredInShortForm}},
        {"companyBase.mobile", "cellphone_colon", makeMobileNumberLineEdit, {.check = checkMobile}},
        {"companyBase.street", "address_colon", createAddressField, {.check = requiredInShortForm}},
        {"companyType.saleman",
         "salesman_colon",
         createSalespersonField,
         {.check = onlyInShortForm(validateSalespersonNotEmpty), .unknownCodeError = "choise_correct_salesman"},
         createListNameLookup("sales_man")},
        {"companyType.market",
         "market_colon",
         createMarketField,
         {.check = requiredInShortForm, .unknownCodeError = "input_illage"},
         createCatalogueNameLookup(MARKET)},
        createCodedCompanyField("companyType.channel", "ditch_colon" /* "Channel" */, "crpChannel",
                                {.check = requiredInShortForm}),
        {"companyBase.bankAccount", "invoice_bank_account", createTextField},
        {"companyBase.registerNo", "reg_no_colon", createTextField},
        {"companyBase.bankName", "khh_colon" /* "Bank" */, createTextField},
        {"companyBase.taxNo", "invoice_tax_number", createTextField},
        {"companyBase.representative", "fa_per_colon" /* "Legal rep." */, createTextField},
        {"companyType.membershipNo", "vip_no_colon" /* "Member no." */, createTextField},
        {"companyBase.phone", "phone_colon", createTextField},
        {"companyBase.email", "email_colon", createTextField},
        {"companyBase.fax", "fax_colon", createTextField},
        createCodedCompanyField("companyBase.language", "lang_colon", "language"),
        createCodedCompanyField("companyType.src", "source_colon", "src_code"),
        createCodedCompanyField("companyType.class1", "class1", "profile_class1"), // each hotel defines these classes
        createDeletionProtectionField("companyBase.isSave"),
        {"companyType.comments", "remark", createNoteField, {.takesWholeRow = true}},
    };
    return fields + createPreferenceFields("company", "input_illage");
}

using CompanySaveCallback = RecordStore<CompanyProfileDto>::SaveCallback;

void updateCompany(CompanyProfileDto company, const CompanySaveCallback &saved)
{
    if (company.companyPrefer)
        company.companyPrefer->companyId = company.companyBase.id; // new preferences don't contain it yet
    CompanyProfileFacadeService::updateCompanyProfile(company, saved);
}

void fetchCompany(const CompanyProfileDto &company, const Callback<std::optional<CompanyProfileDto>> &found)
{
    CompanyProfileFacadeService::findCompanyProfileDtoById(company.companyBase.id, found);
}

const RecordStore<CompanyProfileDto> companyRecordStore{.find = fetchCompany,
                                                        .add = CompanyProfileFacadeService::saveCompanyProfile,
                                                        .update = updateCompany,
                                                        .key = "companyBase.id",
                                                        .deletedRecordError = "has_not_exstis"};

bool isSavedCompany(const CompanyProfileDto &company) { return !company.isNew(); }
bool isActiveCompany(const CompanyProfileDto &company) { return company.companyType.sta == CompanyType::Active; }
bool isDeletedCompany(const CompanyProfileDto &company) { return company.companyType.sta == CompanyType::Deleted; }
bool isCompanyEditable(const CompanyProfileDto &company) { return company.companyType.doesCompanyStatusAllowEditing(); }

void openCompanyProfile(const CompanyProfileDto &company)
{
    Views::openClient(CLIENT_DETAIL_COMPANY, QVariant::fromValue(company));
}

void deleteCompany(const CompanyProfileDto &company, const CompletionHandler &done)
{
    const auto &type = company.companyType;
    CompanyProfileFacadeService::deleteCompanyProfile(company.companyBase.id, type.hotelGroupId, type.hotelId, done);
}

void restoreCompany(const CompanyProfileDto &company, const CompletionHandler &done)
{
    const auto activate = [](CompanyProfileDto &current) { current.companyType.sta = CompanyType::Active; };
    companyRecordStore.modify(company, activate, done);
}

class CompanyClient : public ProfileListScreen<CompanyProfileDto>
{
public:
    CompanyClient();

private:
    static ListView::Table createListDefinition();
    Form::Table createFormDefinition();
    void saveNewCompany(const CompanyProfileDto &company, const CompanySaveCallback &saved);
    void handleFieldEdited(const QByteArray &field);
    void clearCodesOfPreviousKind();
    void limitContractBegin();
    QString companyKindInForm() const { return form ? form->fields->text("companyType.sysCat") : QString(); }
    void checkForExistingCompany(const QString &name);
    void copyCompanyFromGroup(const QString &companyId);
    void fetchAutomaticNumber();
};

CompanyClient::CompanyClient()
{
    const QList<LookupCondition> conditionsToFindSavedCompany{{"b.name like %?%", "companyBase.name"}};
    setUpListAndForm(createListDefinition(), createFormDefinition(), conditionsToFindSavedCompany);
    const auto needsNumberFromName = [this] {
        const bool areNumbersAutomatic = isOptionOn("profile", "companyManualNoAutoCreate");
        return form->shownRecord().isNew() && !areNumbersAutomatic;
    };
    connectLatinNameCompletion(form->fields, "company", needsNumberFromName);
    connect(form->fields, &FieldTable::edited, this, &CompanyClient::handleFieldEdited);
    // The signal is also emitted when the form shows another company.
    connect(form, &ActionList::statesUpdated, this, &CompanyClient::limitContractBegin);
    // Without this option, the number can be edited.
    const bool isNumberLocked =
        SysOptionUtil::getSysOptionByCatalogItem("profile", "companyManualNoCanModified") == u"F";
    form->fields->lock(numberSetByHotel, isNumberLocked);
}

void CompanyClient::handleFieldEdited(const QByteArray &field)
{
    if (field == "companyBase.name") {
        returnToNewProfileIfValueCorrected(); // if the form shows an existing company because of the previous name
        if (form->shownRecord().isNew())
            checkForExistingCompany(form->fields->text(field));
    } else if (field == "companyType.sysCat") {
        clearCodesOfPreviousKind();
        form->fields->updateVisibility(); // some hotels hide the commission for certain kinds
    }
}

// Each kind of company has its own market codes and rate codes.
void CompanyClient::clearCodesOfPreviousKind()
{
    for (const auto *field : {"companyType.market", "companyType.code1"}) {
        form->fields->set(field, QString());
        static_cast<SuggestDataInput *>(form->fields->control(field))->invalidateSuggestedRecords();
    }
}

// The contract of a new company can't begin in the past. This only limits the calendar: the user can still type such a
// date, which saveNewCompany() rejects.
void CompanyClient::limitContractBegin()
{
    auto *contractBeginField = static_cast<DateField *>(form->fields->control("companyType.validBegin"));
    const bool isNewCompany = form->shownRecord().isNew();
    contractBeginField->selectableRange.rangeStart = isNewCompany ? DateUtils::bizDate.value().date() : QDate();
}

// In the SQL conditions, "a" is the companyType of a profile, and "b" the companyBase.
ListView::Table CompanyClient::createListDefinition()
{
    const auto hotelId = HotelIds().hotel.toString();
    auto condition = "a.hotel_id = " + hotelId;
    // If only one hotel may see a company, `strict` contains "." and the hotel's id.
    const bool isLimitedToOwnCompanies = isOptionOn("profile", "search_limited");
    if (isLimitedToOwnCompanies)
        condition += bindSqlValues(u" AND b.strict = ?", {u'.' + hotelId});
    // The search field for the end of the period refers to that for its start by this condition.
    constexpr auto createdFromCondition = "date(a.create_datetime) >= date(?)";
    return {.source = {"list_company_all_f", condition},
            .columns = {{"name", "cmp_name", 137},
                        createChoiceTextColumn("sys_cat", "guest_info1_type", 140, companyKinds() + unknownCompanyKind),
                        {"code1", "room_rate_code", 75},
                        createCodeDescriptionColumn("market", "market", 95, MARKET),
                        {"saleman", "sales_man", 93},
                        {"linkman1", "link_man", 80},
                        {"mobile", "cellphone", 110},
                        {"valid_end", "valid_date_gridColumn", 95},
                        {"manual_no", "manual_no", 80},
                        createChoiceTextColumn("sta", "status", 65, profileStates)},
            .rowNameFields = "name",
            .search = {{"cmp_name_colon", new QLineEdit, "b.name like %?%"},
                       {"guest_info1_type", new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + companyKinds()),
                        "a.sys_cat = ?"},
                       {"salesman_colon", createSalespersonField(), "a.saleman = ?"}},
            .advancedSearch = {{"room_rate_code_colon",
                                new SuggestDataInput(SuggestRateCode, createServerListSource("list_ratecode_f")),
                                "a.code1 = ?"},
                               {"brokerage_money", createCommissionField(), "a.code3 = ?"},
                               {"status", new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + profileStates), "a.sta = ?"},
                               {"profile_created_from", new DateField, createdFromCondition},
                               {"profile_created_until",
                                new DateField,
                                "date(a.create_datetime) <= date(?)",
                                {.rangeStartField = {createdFromCondition}}}},
            .loadsWhenOpened = true,
            .pageSize = 20};
}

CompanyClient::Form::Table CompanyClient::createFormDefinition()
{
    auto store = companyRecordStore;
    // Checks the contract and the user's rights before it saves the company.
    store.add = [this](const CompanyProfileDto &company, const auto &saved) { saveNewCompany(company, saved); };
    return {.fields = createCompanyFields([this] { return companyKindInForm(); }, CompanyForm::Short)
                          .createFormFields({"companyBase.name", "companyBase.name2", "companyType.sysCat",
                                             "companyType.manualNo", "companyType.validBegin", "companyType.validEnd",
                                             "companyType.code1", "companyType.code3", "companyBase.linkman1",
                                             "companyBase.mobile", "companyBase.street", "companyType.saleman",
                                             "companyType.market", "companyType.channel", "companyBase.bankAccount",
                                             "companyType.comments"}),
            .createRecord =
                [this] {
                    fetchAutomaticNumber(); // the reply fills in the number later
                    return CompanyProfileRules::createDefaultCompany();
                },
            .addPermission = "company!a",
            .editPermission = "company!m",
            .additionalActions =
                {{.caption = "detail", .icon = "company", .isEnabled = isSavedCompany, .execute = openCompanyProfile},
                 // Only one of the next two actions is shown at a time, so they share a shortcut.
                 {.caption = "delete_label",
                  .icon = "delete",
                  .shortcut = 'D',
                  .isShown = isActiveCompany,
                  .isEnabled = isSavedCompany,
                  .permission = "company!d",
                  .question = "yes_want_delete_this_treaty_un",
                  .execute = deleteCompany},
                 {.caption = "renew",
                  .icon = "undo",
                  .shortcut = 'D',
                  .isShown = isDeletedCompany,
                  .permission = "company!m", // the right to edit companies includes restoring
                  .question = "yes_want_renew_now_choised_record",
                  .execute = restoreCompany},
                 createReturnToHomeScreenAction<CompanyProfileDto>()},
            .recordStore = store,
            .changeInfoRecordName = "companyBase"}; // contains the users who created and changed the profile
}

void CompanyClient::saveNewCompany(const CompanyProfileDto &company, const CompanySaveCallback &saved)
{
    if (CompanyProfileRules::doesNewContractStartInPast(company)) {
        rejectField(form->fields->control("companyType.validBegin"), "company_begins_too_soon");
        return; // the form keeps the input
    }
    const bool isBookingCentre = company.companyType.sysCat == CompanyType::BookingCentre;
    // Booking centres need another right. If the user lacks it, a message says so, and the form keeps the input.
    if (isBookingCentre && !UserManager::checkAuthAndAlert("company!addS"))
        return;
    const auto handleSaved = [saved] {
        saved();
        if (isOptionOn("profile", "success_alerted"))
            TheAlert::show(Language::text("save_success_later_query")); // "You can search for it in a moment."
    };
    CompanyProfileFacadeService::saveCompanyProfile(company, {UserManager::sessionContext(), handleSaved});
}

// If the hotel numbers its companies automatically, fetches the number for a new company.
void CompanyClient::fetchAutomaticNumber()
{
    if (!isOptionOn("profile", "companyManualNoAutoCreate"))
        return;
    const auto setNumber = [this](const QString &number) {
        const bool isNewCompanyEdited = form->isEditing() && form->shownRecord().isNew();
        if (isNewCompanyEdited && !number.isEmpty())
            form->fields->set("companyType.manualNo", number);
    };
    const IgnoreFailuresScope backgroundCallScope;
    CompanyProfileFacadeService::getRandomManualNo({this, setNumber}); // a number that isn't used yet
}

void CompanyClient::checkForExistingCompany(const QString &name)
{
    if (name.isEmpty())
        return;
    const ExistingProfileHandling handling{
        .matchedFieldName = "companyBase.name",
        .editPermission = "company!m",
        .foundInHotelMessage = "arg_this_hotel_existed",
        .foundInGroupMessage = "arg_group_existed_name_click_ok",
        .toProfile = [](const QVariantMap &found) { return toRecord<CompanyProfileDto>(found["cprDto"]); },
        .copyFromGroupCallback =
            [this](const QVariantMap &found) { copyCompanyFromGroup(found["companyId"].toString()); }};
    const IgnoreFailuresScope backgroundCallScope;
    CompanyProfileFacadeService::findCompanyByName(name, createExistingProfileHandler(name, handling));
}

// Copies a company of the hotel group to the profiles of this hotel.
void CompanyClient::copyCompanyFromGroup(const QString &companyId)
{
    const auto selectCopiedCompany = [this](const std::optional<CompanyProfileDto> &copied) {
        if (copied)
            selectProfileInList(*copied);
    };
    CompanyProfileFacadeService::copyGroupToHotel(companyId, {this, selectCopiedCompany});
}

// A receivable account contains the bills that a company pays later. The list of accounts has only a part of the data,
// so this fetches the complete account.
void fetchAndOpenReceivableAccount(const QString &accountId)
{
    const auto openAccount = [](const QList<ArAccountDto> &found) {
        if (!found.isEmpty())
            Views::openClient(CLIENT_ARACCOUNT, QVariant::fromValue(found[0]));
    };
    ArAccountFacade::findArAccountInfo(accountId, {UserManager::sessionContext(), openAccount});
}

void openReceivableAccountOfCompany(const CompanyProfileDto &company)
{
    const auto openFirstAccount = [](const QVariantList &accounts) {
        if (accounts.isEmpty())
            TheAlert::show(Language::text("scan_log_no_receivable"));
        else
            fetchAndOpenReceivableAccount(valueToText(value(accounts[0], "id")));
    };
    FCommonFacadeService::listBySyslistMeta(
        "findMasterAr_f",
        bindSqlValues(u"t.profile_type = 'COMPANY' AND t.profile_id = ?", {company.companyBase.id.toString()}),
        {UserManager::sessionContext(), openFirstAccount});
}

void openCompanyLog(const CompanyProfileDto &company)
{
    ChangeLog::open("CompanyProfile", company.companyBase.id.toString());
}

bool canCompanyBecomeMember(const CompanyProfileDto &company)
{
    return isEligibleNonMember(company.companyType.membershipNo);
}

class CompanyDetailClient : public ProfileDetailScreen<CompanyProfileDto>
{
public:
    CompanyDetailClient()
        : ProfileDetailScreen({.fields = createCompanyFields(anyKind, CompanyForm::Full),
                               .stepDefinitions = createStepDefinitions(),
                               .savePermission = "company!m",
                               .isProfileEditable = isCompanyEditable,
                               .staysCondition = CompanyProfileRules::staysSqlCondition,
                               .staysFromDateCondition = "a.biz_date >= ?",
                               .staysUntilDateCondition = "a.biz_date <= ?",
                               .profileRecordStore = companyRecordStore,
                               .actionsForProfile = createActions(this)})
    {
        connectLatinNameCompletion(findFormWithField("companyBase.name"), "company");
        searchMemberCardWhenEdited(findFormWithField("companyType.membershipNo"), "company",
                                   [this] { return loadedProfile().companyType.membershipNo; });
    }

private:
    // Returns no kind, for which the full profile offers all rate codes.
    static QString anyKind() { return {}; }

    static QList<StepDefinition> createStepDefinitions()
    {
        return {{COMPANY_INFO_STEP1,
                 "guest_info1_title",
                 {"companyType.sysCat", "companyBase.name", "companyBase.name2", "companyType.manualNo",
                  "companyBase.registerNo", "companyBase.bankName", "companyBase.bankAccount", "companyBase.taxNo",
                  "companyBase.representative", "companyType.membershipNo"}},
                {COMPANY_INFO_STEP2,
                 "profile_contact",
                 {"companyBase.linkman1", "companyBase.phone", "companyBase.email", "companyBase.fax",
                  "companyBase.language", "companyBase.street", "companyBase.mobile"}},
                {COMPANY_INFO_STEP3,
                 "profile_sales",
                 {"companyType.market", "companyType.src", "companyType.channel", "companyType.code1",
                  "companyType.saleman", "companyBase.isSave", "companyType.validBegin", "companyType.validEnd",
                  "companyType.class1"}},
                {COMPANY_INFO_STEP4, "guest_info4_title" /* "Preferences" */, preferenceFieldNames("company")},
                {COMPANY_INFO_STEP5, "remark", {"companyType.comments"}}};
    }

    static QList<Action<CompanyProfileDto>> createActions(CompanyDetailClient *screen)
    {
        return {
            {.caption = "log", .icon = "history", .execute = openCompanyLog},
            {.caption = "ar_account",
             .icon = "bill",
             .permission = "ar!list",
             .execute = openReceivableAccountOfCompany},
            {.caption = "attachment",
             .icon = "copy",
             .execute = [screen](const CompanyProfileDto &company) { screen->openCompanyAttachments(company); }},
            {.caption = "guest_info1_develop" /* "Register as member" */,
             .icon = "member",
             .isShown = canCompanyBecomeMember,
             .isEnabled = isCompanyEditable,
             .permission = "company!m",
             .prepare = [screen](const CompletionHandler &proceed) { UnsavedChanges::confirmLeave(screen, proceed); },
             .execute = [screen](const CompletionHandler &done) { screen->registerCompanyAsMember(done); }}};
    }

    void registerCompanyAsMember(const CompletionHandler &done)
    {
        const MasterGuest noKnownPerson;
        registerAsMember(companyRecordStore, QVariant::fromValue(loadedProfile()), "company", noKnownPerson, done);
    }

    void openCompanyAttachments(const CompanyProfileDto &company)
    {
        const auto storeFileCount = [companyTypeId = company.companyType.id](int fileCount) {
            constexpr auto positionOfFileCount = "1"; // the first character of the company's `extraFlag`
            const HotelIds currentHotel;
            CompanyProfileFacadeService::updateExtraFlag(companyTypeId.toString(), positionOfFileCount,
                                                         QString::number(fileCount), currentHotel.group,
                                                         currentHotel.hotel);
        };
        AttachedFiles::openWindow("COMPANY", company.companyBase.id, {this, storeFileCount});
    }
};

} // namespace

HistroyClient *createCompanyListScreen() { return new CompanyClient; }
HistroyClient *createCompanyProfileScreen() { return new CompanyDetailClient; }
