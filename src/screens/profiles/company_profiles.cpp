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

const ChoiceBox::Choices companyKindsWithUnknown{{CompanyType::Company, "company"},
                                                 {CompanyType::BookingCentre, "order_center"},
                                                 {CompanyType::TravelAgent, "travel"},
                                                 {"N", "no_know_type"}};

ChoiceBox::Choices companyKinds()
{
    return ChoiceBox::choicesFromLanguageFile("cc_den_2243_arr", companyKindsWithUnknown.first(3));
}

QWidget *createTextField() { return new QLineEdit; }
QWidget *createDateField() { return new DateField; }

// Returns an error for an empty value if an option of the hotel requires all data for sales and invoices.
QString validateHotelRequiredValue(const QVariant &value)
{
    return isOptionOn("profile", "needInput") && value.toString().trimmed().isEmpty() ? "not_is_null" : "";
}

QString validateCompanyNameFormat(const QVariant &value)
{
    const auto name = value.toString();
    if (name.isEmpty())
        return "treaty_un_name_not_null";
    const bool isNumber = std::ranges::all_of(name, [](QChar letter) { return letter.isDigit(); });
    return isNumber ? "name_not_abc" : "";
}

QString validateMobile(const QVariant &value)
{
    const auto mobile = value.toString();
    return !mobile.isEmpty() && !StringUtils::isMobileNO(mobile) ? "edit_vip_mobile_error" : "";
}

QString validateSalespersonNotEmpty(const QVariant &value)
{
    return isOptionOn("profile", "salesman_not_null") && value.toString().isEmpty() ? "salesman_code_input_illeg" : "";
}

QString companyKindText(const QVariant &kind)
{
    for (const auto &[code, name] : companyKindsWithUnknown)
        if (kind == code)
            return Language::text(name);
    return Language::text("no_know_type");
}

ProfileFieldDefinition createCodedCompanyField(const char *name, const char *caption, const QString &catalogue,
                                               FieldRules rules = {})
{
    rules.unknownCodeError = "input_illage";
    return createCodedProfileField(name, caption, catalogue, rules);
}

enum class CompanyForm { Short, Full };

// Returns the fields of a company's profile. The offered rate codes depend on the company's category. The short form
// rejects empty fields that the hotel requires. The full profile accepts them, so that, for example, a remark can be
// added to an incomplete profile.
ProfileFieldDefinitions createCompanyFields(const std::function<QString()> &selectedCategory, CompanyForm form)
{
    const bool isShortForm = form == CompanyForm::Short;
    using ValueCheck = std::function<QString(const QVariant &)>;
    const auto requiredCheck = isShortForm ? ValueCheck(validateHotelRequiredValue) : ValueCheck();
    const auto checkMobile = [isShortForm](const QVariant &value) {
        const auto error = validateMobile(value);
        return error.isEmpty() && isShortForm ? validateHotelRequiredValue(value) : error;
    };
    const auto createRateCodeField = [selectedCategory]() -> QWidget * {
        return new SuggestDataInput(SuggestRateCode, [selectedCategory](const SuggestedRecordsCallback &answer) {
            FCommonFacadeService::listBySyslistMeta(
                "list_ratecode_f", {}, {answer, [selectedCategory, answer](const QVariantList &codes) {
                                            answer(CompanyProfileRules::rateCodes(selectedCategory(), codes));
                                        }});
        });
    };
    const auto createMarketField = [selectedCategory]() -> QWidget * {
        return new SuggestDataInput(SuggestCodeDescript, [selectedCategory] {
            return SuggestedRecords(CompanyProfileRules::marketCodesOfCategory(selectedCategory()));
        });
    };
    const auto createCommissionField = [] {
        return new SuggestDataInput(SuggestCmsCode, createServerListSource("list_cmscode_f", "is_halt = 'F'"));
    };
    const QList<ProfileFieldDefinition> fields{
        {"companyType.sysCat",
         "guest_info1_type",
         [isShortForm] { return new ChoiceBox(isShortForm ? companyKinds() : companyKindsWithUnknown); },
         {.possibleLockReasons = {"saved"}},
         companyKindText},
        {"companyBase.name",
         "cmp_name_colon",
         createTextField,
         {.check = isShortForm ? ValueCheck(validateCompanyNameFormat) : required("not_is_null")}},
        {"companyBase.name2", "name2_colon", makeLatinNameLineEdit},
        {"companyType.manualNo", "hand_no_colon", createTextField, {.possibleLockReasons = {"number"}}},
        {"companyType.validBegin", "profile_valid_from", createDateField},
        {"companyType.validEnd",
         "profile_valid_until",
         createDateField,
         {.rangeStartField = {"companyType.validBegin"}}},
        {"companyType.code1",
         "room_rate_code_colon",
         createRateCodeField,
         {.check = requiredCheck, .unknownCodeError = "choise_correct_houseprice_code"},
         createListNameLookup("rate_code")},
        {"companyType.code3",
         "brokerage_money",
         createCommissionField,
         {.unknownCodeError = "choise_correct_brokerage_code",
          .isShown =
              [](const FieldTable &form) {
                  return !isOptionOn("profile", "hideCmscode") ||
                         form.text("companyType.sysCat") != CompanyType::Company;
              }}},
        {"companyBase.linkman1", "link_man", createTextField, {.check = requiredCheck}},
        {"companyBase.mobile", "cellphone_colon", makeMobileNumberLineEdit, {.check = checkMobile}},
        {"companyBase.street",
         "address_colon",
         isShortForm ? createTextField : createNoteField,
         {.check = requiredCheck}},
        {"companyType.saleman",
         "salesman_colon",
         createSalespersonField,
         {.check = isShortForm ? ValueCheck(validateSalespersonNotEmpty) : ValueCheck(),
          .unknownCodeError = "choise_correct_salesman"},
         createListNameLookup("sales_man")},
        {"companyType.market",
         "market_colon",
         createMarketField,
         {.check = requiredCheck, .unknownCodeError = "input_illage"},
         createCatalogueNameLookup(MARKET)},
        createCodedCompanyField("companyType.channel", "ditch_colon", "crpChannel", {.check = requiredCheck}),
        {"companyBase.bankAccount", "invoice_bank_account", createTextField},
        {"companyBase.registerNo", "reg_no_colon", createTextField},
        {"companyBase.bankName", "khh_colon", createTextField},
        {"companyBase.taxNo", "invoice_tax_number", createTextField},
        {"companyBase.representative", "fa_per_colon", createTextField},
        {"companyType.membershipNo", "vip_no_colon", createTextField},
        {"companyBase.phone", "phone_colon", createTextField},
        {"companyBase.email", "email_colon", createTextField},
        {"companyBase.fax", "fax_colon", createTextField},
        createCodedCompanyField("companyBase.language", "lang_colon", "language"),
        createCodedCompanyField("companyType.src", "source_colon", "src_code"),
        createCodedCompanyField("companyType.class1", "class1", "profile_class1"),
        createDeletionProtectionField("companyBase.isSave"),
        {"companyType.comments", "remark", createNoteField, {.takesWholeRow = true}},
    };
    return fields + createPreferenceFields("company", "input_illage");
}

using CompanySaveCallback = RecordStore<CompanyProfileDto>::SaveCallback;

const RecordStore<CompanyProfileDto> companyRecordStore{
    .find =
        [](const CompanyProfileDto &record, const auto &current) {
            CompanyProfileFacadeService::findCompanyProfileDtoById(record.companyBase.id, current);
        },
    .add = CompanyProfileFacadeService::saveCompanyProfile,
    .update =
        [](CompanyProfileDto company, const CompanySaveCallback &saved) {
            if (company.companyPrefer)
                company.companyPrefer->companyId = company.companyBase.id;
            CompanyProfileFacadeService::updateCompanyProfile(company, saved);
        },
    .key = "companyBase.id",
    .deletedRecordError = "has_not_exstis"};

class CompanyClient : public ProfileListScreen<CompanyProfileDto>
{
public:
    CompanyClient();

private:
    static ListView::Table createListDefinition();
    Form::Table createFormDefinition();
    void saveNewCompany(const CompanyProfileDto &company, const CompanySaveCallback &saved);
    QString companyKindInForm() const { return form ? form->fields->text("companyType.sysCat") : QString(); }
    void checkForExistingCompany(const QString &name);
    void fetchNextNumber();
};

CompanyClient::CompanyClient()
{
    setUpListAndForm(createListDefinition(), createFormDefinition(), {{"b.name like %?%", "companyBase.name"}});
    connectLatinNameCompletion(form->fields, "company", [this] {
        return form->shownRecord().isNew() && !isOptionOn("profile", "companyManualNoAutoCreate");
    });
    connect(form->fields, &FieldTable::edited, this, [this](const QByteArray &field) {
        if (field == "companyBase.name")
            switchBackToNewProfile();
        if (field == "companyBase.name" && form->shownRecord().isNew())
            checkForExistingCompany(form->fields->text(field));
        if (field != "companyType.sysCat")
            return;
        for (const auto *dependentField : {"companyType.market", "companyType.code1"}) {
            form->fields->set(dependentField, QString());
            static_cast<SuggestDataInput *>(form->fields->control(dependentField))->invalidateSuggestedRecords();
        }
        form->fields->updateVisibility();
    });
    connect(form, &ActionList::statesUpdated, this, [this] {
        auto *contractBeginField = static_cast<DateField *>(form->fields->control("companyType.validBegin"));
        contractBeginField->selectableRange.rangeStart =
            form->shownRecord().isNew() ? DateUtils::bizDate.value().date() : QDate();
    });
    form->fields->lock("number",
                       SysOptionUtil::getSysOptionByCatalogItem("profile", "companyManualNoCanModified") == u"F");
}

ListView::Table CompanyClient::createListDefinition()
{
    const auto hotelId = HotelIds().hotel.toString();
    const auto groupCondition =
        isOptionOn("profile", "search_limited") ? bindSqlValues(u" AND b.strict = ?", {u'.' + hotelId}) : QString();
    return {.source = {"list_company_all_f", "a.hotel_id = " + hotelId + groupCondition},
            .columns = {{"name", "cmp_name", 137},
                        createChoiceTextColumn("sys_cat", "guest_info1_type", 140,
                                               companyKinds() + companyKindsWithUnknown.last(1)),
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
                               {"brokerage_money",
                                new SuggestDataInput(SuggestCmsCode,
                                                     createServerListSource("list_cmscode_f", "is_halt = 'F'")),
                                "a.code3 = ?"},
                               {"status", new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + profileStates), "a.sta = ?"},
                               {"profile_created_from", new DateField, "date(a.create_datetime) >= date(?)"},
                               {"profile_created_until",
                                new DateField,
                                "date(a.create_datetime) <= date(?)",
                                {.rangeStartField = {"date(a.create_datetime) >= date(?)"}}}},
            .loadsWhenOpened = true,
            .pageSize = 20};
}

CompanyClient::Form::Table CompanyClient::createFormDefinition()
{
    auto store = companyRecordStore;
    store.add = [this](const CompanyProfileDto &company, const auto &saved) { saveNewCompany(company, saved); };
    const auto isExistingCompany = [](const CompanyProfileDto &company) { return !company.isNew(); };
    const auto isInUse = [](const CompanyProfileDto &company) {
        return company.companyType.sta == CompanyType::Active;
    };
    return {.fields = createCompanyFields([this] { return companyKindInForm(); }, CompanyForm::Short)
                          .createFormFields({"companyBase.name", "companyBase.name2", "companyType.sysCat",
                                             "companyType.manualNo", "companyType.validBegin", "companyType.validEnd",
                                             "companyType.code1", "companyType.code3", "companyBase.linkman1",
                                             "companyBase.mobile", "companyBase.street", "companyType.saleman",
                                             "companyType.market", "companyType.channel", "companyBase.bankAccount",
                                             "companyType.comments"}),
            .createRecord =
                [this] {
                    fetchNextNumber();
                    return CompanyProfileRules::createDefaultCompany();
                },
            .addPermission = "company!a",
            .editPermission = "company!m",
            .additionalActions =
                {{.caption = "detail",
                  .icon = "company",
                  .isEnabled = isExistingCompany,
                  .execute =
                      [](const CompanyProfileDto &company) {
                          Views::openClient(CLIENT_DETAIL_COMPANY, QVariant::fromValue(company));
                      }},
                 {.caption = "delete_label",
                  .icon = "delete",
                  .shortcut = 'D',
                  .isShown = isInUse,
                  .isEnabled = isExistingCompany,
                  .permission = "company!d",
                  .question = "yes_want_delete_this_treaty_un",
                  .execute =
                      [](const CompanyProfileDto &company, const CompletionHandler &done) {
                          CompanyProfileFacadeService::deleteCompanyProfile(company.companyBase.id,
                                                                            company.companyType.hotelGroupId,
                                                                            company.companyType.hotelId, done);
                      }},
                 {.caption = "renew",
                  .icon = "undo",
                  .shortcut = 'D',
                  .isShown =
                      [](const CompanyProfileDto &company) { return company.companyType.sta == CompanyType::Deleted; },
                  .permission = "company!m",
                  .question = "yes_want_renew_now_choised_record",
                  .execute =
                      [](const CompanyProfileDto &company, const CompletionHandler &done) {
                          companyRecordStore.modify(
                              company,
                              [](CompanyProfileDto &current) { current.companyType.sta = CompanyType::Active; }, done);
                      }},
                 createReturnToHomeScreenAction<CompanyProfileDto>()},
            .recordStore = store,
            .changeInfoRecordName = "companyBase"};
}

void CompanyClient::saveNewCompany(const CompanyProfileDto &company, const CompanySaveCallback &saved)
{
    if (CompanyProfileRules::doesNewContractStartInPast(company)) {
        rejectField(form->fields->control("companyType.validBegin"), "company_begins_too_soon");
        return;
    }
    if (company.companyType.sysCat == CompanyType::BookingCentre && !UserManager::checkAuthAndAlert("company!addS"))
        return;
    CompanyProfileFacadeService::saveCompanyProfile(company,
                                                    {UserManager::sessionContext(), [saved] {
                                                         saved();
                                                         if (isOptionOn("profile", "success_alerted"))
                                                             TheAlert::show(Language::text("save_success_later_query"));
                                                     }});
}

// If the hotel numbers its companies automatically, fetches the number for a new company.
void CompanyClient::fetchNextNumber()
{
    if (!isOptionOn("profile", "companyManualNoAutoCreate"))
        return;
    const IgnoreFailuresScope backgroundCallScope;
    CompanyProfileFacadeService::getRandomManualNo({this, [this](const QString &number) {
                                                        if (form->isEditing() && form->shownRecord().isNew() &&
                                                            !number.isEmpty())
                                                            form->fields->set("companyType.manualNo", number);
                                                    }});
}

void CompanyClient::checkForExistingCompany(const QString &name)
{
    if (name.isEmpty())
        return;
    const auto copyCompanyFromGroup = [this](const QVariantMap &found) {
        CompanyProfileFacadeService::copyGroupToHotel(found["companyId"].toString(),
                                                      {this, [this](const std::optional<CompanyProfileDto> &copied) {
                                                           if (copied)
                                                               selectProfileInList(*copied);
                                                       }});
    };
    const IgnoreFailuresScope backgroundCallScope;
    CompanyProfileFacadeService::findCompanyByName(
        name, createExistingProfileHandler(
                  name, {.matchedFieldName = "companyBase.name",
                         .editPermission = "company!m",
                         .foundInHotelMessage = "arg_this_hotel_existed",
                         .foundInGroupMessage = "arg_group_existed_name_click_ok",
                         .toProfile = [](const auto &found) { return toRecord<CompanyProfileDto>(found["cprDto"]); },
                         .copyFromGroupCallback = copyCompanyFromGroup}));
}

void openReceivableAccountOfCompany(const CompanyProfileDto &company)
{
    auto *session = UserManager::sessionContext();
    const auto openFirstAccount = [session](const QVariantList &accounts) {
        if (accounts.isEmpty()) {
            TheAlert::show(Language::text("scan_log_no_receivable"));
            return;
        }
        ArAccountFacade::findArAccountInfo(valueToText(value(accounts[0], "id")),
                                           {session, [](const QList<ArAccountDto> &found) {
                                                if (!found.isEmpty())
                                                    Views::openClient(CLIENT_ARACCOUNT, QVariant::fromValue(found[0]));
                                            }});
    };
    FCommonFacadeService::listBySyslistMeta(
        "findMasterAr_f",
        bindSqlValues(u"t.profile_type = 'COMPANY' AND t.profile_id = ?", {company.companyBase.id.toString()}),
        {session, openFirstAccount});
}

class CompanyDetailClient : public ProfileDetailScreen<CompanyProfileDto>
{
public:
    CompanyDetailClient()
        : ProfileDetailScreen(
              // Without a category, all rate codes are offered.
              {.fields = createCompanyFields([] { return QString(); }, CompanyForm::Full),
               .pages = {{COMPANY_INFO_STEP1,
                          "guest_info1_title",
                          {"companyType.sysCat", "companyBase.name", "companyBase.name2", "companyType.manualNo",
                           "companyBase.registerNo", "companyBase.bankName", "companyBase.bankAccount",
                           "companyBase.taxNo", "companyBase.representative", "companyType.membershipNo"}},
                         {COMPANY_INFO_STEP2,
                          "profile_contact",
                          {"companyBase.linkman1", "companyBase.phone", "companyBase.email", "companyBase.fax",
                           "companyBase.language", "companyBase.street", "companyBase.mobile"}},
                         {COMPANY_INFO_STEP3,
                          "profile_sales",
                          {"companyType.market", "companyType.src", "companyType.channel", "companyType.code1",
                           "companyType.saleman", "companyBase.isSave", "companyType.validBegin",
                           "companyType.validEnd", "companyType.class1"}},
                         {COMPANY_INFO_STEP4, "guest_info4_title", preferenceFieldNames("company")},
                         {COMPANY_INFO_STEP5, "remark", {"companyType.comments"}}},
               .savePermission = "company!m",
               .isProfileEditable =
                   [](const CompanyProfileDto &company) { return company.companyType.doesCompanyStatusAllowEditing(); },
               .staysCondition = CompanyProfileRules::staysSqlCondition,
               .staysFromDateCondition = "a.biz_date >= ?",
               .staysUntilDateCondition = "a.biz_date <= ?",
               .profileRecordStore = companyRecordStore,
               .actionsForProfile = {
                   {.caption = "log",
                    .icon = "history",
                    .execute =
                        [](const CompanyProfileDto &company) {
                            ChangeLog::open("CompanyProfile", company.companyBase.id.toString());
                        }},
                   {.caption = "ar_account",
                    .icon = "bill",
                    .permission = "ar!list",
                    .execute = openReceivableAccountOfCompany},
                   {.caption = "attachment",
                    .icon = "copy",
                    .execute = [this](const CompanyProfileDto &company) { openCompanyAttachments(company); }},
                   {.caption = "guest_info1_develop",
                    .icon = "member",
                    .isShown =
                        [](const CompanyProfileDto &company) {
                            return isEligibleNonMember(company.companyType.membershipNo);
                        },
                    .isEnabled =
                        [](const CompanyProfileDto &company) {
                            return company.companyType.doesCompanyStatusAllowEditing();
                        },
                    .permission = "company!m",
                    .prepare =
                        [this](const CompletionHandler &proceed) { UnsavedChanges::confirmLeave(this, proceed); },
                    .execute =
                        [this](const CompletionHandler &done) {
                            registerAsMember(companyRecordStore, QVariant::fromValue(loadedProfile()), "company",
                                             MasterGuest(), done);
                        }}}})
    {
        connectLatinNameCompletion(findFormWithField("companyBase.name"), "company");
        searchMemberCardWhenEdited(findFormWithField("companyType.membershipNo"), "company",
                                   [this] { return loadedProfile().companyType.membershipNo; });
    }

private:
    void openCompanyAttachments(const CompanyProfileDto &company)
    {
        const auto storeFileCount = [type = company.companyType.id](int fileCount) {
            constexpr auto fileCountPosition = "1";
            CompanyProfileFacadeService::updateExtraFlag(type.toString(), fileCountPosition, QString::number(fileCount),
                                                         HotelIds().group, HotelIds().hotel, {});
        };
        AttachedFiles::openWindow("COMPANY", company.companyBase.id, {this, storeFileCount});
    }
};

} // namespace

HistroyClient *createCompanyListScreen() { return new CompanyClient; }
HistroyClient *createCompanyProfileScreen() { return new CompanyDetailClient; }
