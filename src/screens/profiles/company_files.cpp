#include "screens/profiles/company_files.h"

#include "app/rights.h"
#include "base/date_utils.h"
#include "base/text/string_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/company/company_file.h"
#include "hotel/company/company_service.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"
#include "local/options.h"
#include "screens/profiles/attached_files.h"
#include "screens/profiles/profile_list.h"
#include "screens/profiles/profile_screen.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/check_box.h"
#include "ui/fields/choice_box.h"
#include "ui/fields/inputs.h"
#include "ui/lists/change_log.h"

using namespace StaticConst;

namespace {

const ChoiceBox::Choices allKinds{{"C", "company"}, {"S", "order_center"}, {"A", "travel"}, {"N", "no_know_type"}};

// Those that a new company may be of.
ChoiceBox::Choices companyKinds() { return ChoiceBox::listed("cc_den_2243_arr", allKinds.first(3)); }

QWidget *text() { return new QLineEdit; }
QWidget *day() { return new DateField; }

// Some hotels want all of what they need to sell and to send a bill.
QString needed(const QVariant &value)
{
    return isOn("profile", "needInput") && value.toString().trimmed().isEmpty() ? "not_is_null" : "";
}

QString wrongName(const QVariant &value)
{
    const auto name = value.toString();
    const bool isNumber = std::ranges::all_of(name, [](QChar letter) { return letter.isDigit(); });
    return name.isEmpty() ? "treaty_un_name_not_null" : isNumber ? "name_not_abc" : "";
}

QString wrongMobile(const QVariant &value)
{
    const auto mobile = value.toString();
    return !mobile.isEmpty() && !StringUtils::isMobileNO(mobile) ? "edit_vip_mobile_error" : "";
}

QString wrongSalesMan(const QVariant &value)
{
    return isOn("profile", "salesman_not_null") && value.toString().isEmpty() ? "salesman_code_input_illeg" : "";
}

QString kindOfCompany(const QVariant &kind)
{
    for (const auto &[code, name] : allKinds)
        if (kind == code)
            return Language::text(name);
    return Language::text("no_know_type");
}

ProfileField coded(const char *name, const char *caption, const QString &catalogue, FieldRules rules = {})
{
    rules.unknown = "input_illage";
    return codeField(name, caption, catalogue, rules);
}

// What can be chosen goes by the category of the company. The quick form asks for all that the hotel wants of a
// company; a remark can be noted in the file of one that lacks some of it.
ProfileFields companyFields(const std::function<QString()> &category, bool isQuick)
{
    using Check = std::function<QString(const QVariant &)>;
    const auto wanted = isQuick ? Check(needed) : Check();
    const auto mobile = [isQuick](const QVariant &value) {
        const auto wrong = wrongMobile(value);
        return wrong.isEmpty() && isQuick ? needed(value) : wrong;
    };
    const auto rates = [category]() -> QWidget * {
        return new SuggestDataInput(SuggestRateCode, [category](const SuggestAnswer &answer) {
            FCommonFacadeService::listBySyslistMeta({}, "list_ratecode_f", {},
                                                    {answer, [category, answer](const QVariantList &codes) {
                                                         answer(CompanyFile::rateCodes(category(), codes));
                                                     }});
        });
    };
    const auto markets = [category]() -> QWidget * {
        return new SuggestDataInput(SuggestCodeDescript,
                                    [category] { return SuggestDatas(CompanyFile::markets(category())); });
    };
    const auto commissions = [] {
        return new SuggestDataInput(SuggestCmsCode, serverList("list_cmscode_f", "is_halt = 'F'"));
    };
    const QList<ProfileField> fields{
        {"companyType.sysCat",
         "guest_info1_type",
         [isQuick] { return new ChoiceBox(isQuick ? companyKinds() : allKinds); },
         {.locks = {"saved"}},
         kindOfCompany},
        {"companyBase.name", "cmp_name_colon", text, {.check = isQuick ? Check(wrongName) : required("not_is_null")}},
        {"companyBase.name2", "name2_colon", latinNameLine},
        {"companyType.manualNo", "hand_no_colon", text, {.locks = {"number"}}},
        {"companyType.validBegin", "profile_valid_from", day},
        {"companyType.validEnd", "profile_valid_until", day, {.from = {"companyType.validBegin"}}},
        {"companyType.code1",
         "room_rate_code_colon",
         rates,
         {.check = wanted, .unknown = "choise_correct_houseprice_code"},
         nameIn("rate_code")},
        {"companyType.code3",
         "brokerage_money",
         commissions,
         {.unknown = "choise_correct_brokerage_code",
          .shows =
              [](const FieldTable &form) {
                  return !isOn("profile", "hideCmscode") || form.text("companyType.sysCat") != u"C";
              }}},
        {"companyBase.linkman1", "link_man", text, {.check = wanted}},
        {"companyBase.mobile", "cellphone_colon", mobileLine, {.check = mobile}},
        {"companyBase.street", "address_colon", isQuick ? text : note, {.check = wanted}},
        {"companyType.saleman",
         "salesman_colon",
         salesPeople,
         {.check = isQuick ? Check(wrongSalesMan) : Check(), .unknown = "choise_correct_salesman"},
         nameIn("sales_man")},
        {"companyType.market",
         "market_colon",
         markets,
         {.check = wanted, .unknown = "input_illage"},
         meaningIn(MARKET)},
        coded("companyType.channel", "ditch_colon", "crpChannel", {.check = wanted}),
        {"companyBase.bankAccount", "invoice_bank_account", text},
        {"companyBase.registerNo", "reg_no_colon", text},
        {"companyBase.bankName", "khh_colon", text},
        {"companyBase.taxNo", "invoice_tax_number", text},
        {"companyBase.representative", "fa_per_colon", text},
        {"companyType.membershipNo", "vip_no_colon", text},
        {"companyBase.phone", "phone_colon", text},
        {"companyBase.email", "email_colon", text},
        {"companyBase.fax", "fax_colon", text},
        coded("companyBase.language", "lang_colon", "language"),
        coded("companyType.src", "source_colon", "src_code"),
        coded("companyType.class1", "class1", "profile_class1"),
        keptForever("companyBase.isSave"),
        {"companyType.comments", "remark", note, {.wide = true}},
    };
    return fields + preferences("company", "input_illage");
}

using SavedCompany = Stored<CompanyProfileDto>::Saved;

const Stored<CompanyProfileDto> companies{.find =
                                              [](const CompanyProfileDto &one, const auto &now) {
                                                  CompanyProfileFacadeService::findCompanyProfileDtoById(
                                                      {}, one.companyBase.id, now);
                                              },
                                          .add = CompanyProfileFacadeService::saveCompanyProfile,
                                          .change =
                                              [](CompanyProfileDto company, const SavedCompany &saved) {
                                                  if (company.companyPrefer)
                                                      company.companyPrefer->companyId = company.companyBase.id;
                                                  CompanyProfileFacadeService::updateCompanyProfile(company, saved);
                                              },
                                          .key = "companyBase.id",
                                          .gone = "has_not_exstis"};

class CompanyClient : public ProfileList<CompanyProfileDto>
{
public:
    CompanyClient();

private:
    static ListView::Table rows();
    Form::Table table();
    void add(const CompanyProfileDto &typed, const SavedCompany &saved);
    QString category() const { return form ? form->fields->text("companyType.sysCat") : QString(); }
    void lookFor(const QString &name);
    void askNumber();
};

CompanyClient::CompanyClient()
{
    begin(rows(), table(), {{"b.name like %?%", "companyBase.name"}});
    completeName(form->fields, "company",
                 [this] { return form->shown().isNew() && !isOn("profile", "companyManualNoAutoCreate"); });
    connect(form->fields, &FieldTable::edited, this, [this](const QByteArray &field) {
        if (field == "companyBase.name")
            comeBack();
        if (field == "companyBase.name" && form->shown().isNew())
            lookFor(form->fields->text(field));
        if (field != "companyType.sysCat")
            return;
        for (const auto *other : {"companyType.market", "companyType.code1"}) {
            form->fields->set(other, QString());
            static_cast<SuggestDataInput *>(form->fields->control(other))->forgetSuggestDatas();
        }
        form->fields->refresh();
    });
    connect(form, &ActionList::refreshed, this, [this] {
        auto *begin = static_cast<DateField *>(form->fields->control("companyType.validBegin"));
        begin->selectableRange.rangeStart = form->shown().isNew() ? DateUtils::bizDate.value().date() : QDate();
    });
    form->fields->lock("number",
                       SysOptionUtil::getSysOptionByCatalogItem("profile", "companyManualNoCanModified") == u"F");
}

ListView::Table CompanyClient::rows()
{
    const auto hotel = HotelIds().hotel.toString();
    const auto own = isOn("profile", "search_limited") ? sqlText(u" AND b.strict = ?", {u'.' + hotel}) : QString();
    return {.source = {"list_company_all_f", "a.hotel_id = " + hotel + own},
            .columns = {{"name", "cmp_name", 137},
                        chosenColumn("sys_cat", "guest_info1_type", 140, companyKinds() + allKinds.last(1)),
                        {"code1", "room_rate_code", 75},
                        codeColumn("market", "market", 95, MARKET),
                        {"saleman", "sales_man", 93},
                        {"linkman1", "link_man", 80},
                        {"mobile", "cellphone", 110},
                        {"valid_end", "valid_date_gridColumn", 95, GridColumn::Text, dayFormat},
                        {"manual_no", "manual_no", 80},
                        chosenColumn("sta", "status", 65, fileStates)},
            .names = "name",
            .search = {{"cmp_name_colon", new QLineEdit, "b.name like %?%"},
                       {"guest_info1_type", new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + companyKinds()),
                        "a.sys_cat = ?"},
                       {"salesman_colon", salesPeople(), "a.saleman = ?"},
                       {.caption = "room_rate_code_colon",
                        .field = new SuggestDataInput(SuggestRateCode, serverList("list_ratecode_f")),
                        .condition = "a.code1 = ?",
                        .rare = true},
                       {.caption = "brokerage_money",
                        .field = new SuggestDataInput(SuggestCmsCode, serverList("list_cmscode_f", "is_halt = 'F'")),
                        .condition = "a.code3 = ?",
                        .rare = true},
                       {.caption = "status",
                        .field = new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + fileStates),
                        .condition = "a.sta = ?",
                        .rare = true},
                       {.caption = "profile_created_from",
                        .field = new DateField,
                        .condition = "date(a.create_datetime) >= date(?)",
                        .rare = true},
                       {.caption = "profile_created_until",
                        .field = new DateField,
                        .condition = "date(a.create_datetime) <= date(?)",
                        .rules = {.from = {"date(a.create_datetime) >= date(?)"}},
                        .rare = true}},
            .opensLoaded = true,
            .pageSize = 20};
}

CompanyClient::Form::Table CompanyClient::table()
{
    auto stored = companies;
    stored.add = [this](const CompanyProfileDto &typed, const auto &saved) { add(typed, saved); };
    const auto isKnown = [](const CompanyProfileDto &company) { return !company.isNew(); };
    const auto isInUse = [](const CompanyProfileDto &company) { return company.companyType.sta == u"I"; };
    return {.fields = companyFields([this] { return category(); }, true)
                          .form({"companyBase.name", "companyBase.name2", "companyType.sysCat", "companyType.manualNo",
                                 "companyType.validBegin", "companyType.validEnd", "companyType.code1",
                                 "companyType.code3", "companyBase.linkman1", "companyBase.mobile",
                                 "companyBase.street", "companyType.saleman", "companyType.market",
                                 "companyType.channel", "companyBase.bankAccount", "companyType.comments"}),
            .fresh =
                [this] {
                    askNumber();
                    return CompanyFile::fresh();
                },
            .addRight = "company!a",
            .editRight = "company!m",
            .actions = {{.caption = "detail",
                         .icon = "company",
                         .works = isKnown,
                         .call =
                             [](const CompanyProfileDto &company, const Done &) {
                                 Views::openClient(CLIENT_DETAIL_COMPANY, QVariant::fromValue(company));
                             }},
                        {.caption = "delete_label",
                         .icon = "delete",
                         .keys = 'D',
                         .shows = isInUse,
                         .works = isKnown,
                         .right = "company!d",
                         .question = "yes_want_delete_this_treaty_un",
                         .call =
                             [](const CompanyProfileDto &company, const Done &done) {
                                 CompanyProfileFacadeService::deleteCompanyProfile(company.companyBase.id,
                                                                                   company.companyType.hotelGroupId,
                                                                                   company.companyType.hotelId, done);
                             }},
                        {.caption = "renew",
                         .icon = "undo",
                         .keys = 'D',
                         .shows = [](const CompanyProfileDto &company) { return company.companyType.sta == u"X"; },
                         .right = "company!m",
                         .question = "yes_want_renew_now_choised_record",
                         .call =
                             [](const CompanyProfileDto &company, const Done &done) {
                                 companies.act(
                                     company, [](CompanyProfileDto &now) { now.companyType.sta = "I"; }, done);
                             }},
                        quitAction<CompanyProfileDto>()},
            .stored = stored,
            .historyPart = "companyBase"};
}

void CompanyClient::add(const CompanyProfileDto &typed, const SavedCompany &saved)
{
    if (CompanyFile::beginsTooSoon(typed))
        return void(refuseField(form->fields->control("companyType.validBegin"), "company_begins_too_soon"));
    if (typed.companyType.sysCat == u"S" && !UserManager::checkAuthAndAlert("company!addS"))
        return;
    CompanyProfileFacadeService::saveCompanyProfile(typed,
                                                    {UserManager::whileLoggedIn(), [saved] {
                                                         saved();
                                                         if (isOn("profile", "success_alerted"))
                                                             TheAlert::show(Language::text("save_success_later_query"));
                                                     }});
}

// The hotel may give each company a number of its own.
void CompanyClient::askNumber()
{
    if (!isOn("profile", "companyManualNoAutoCreate"))
        return;
    const Unheard background;
    CompanyProfileFacadeService::getRandomManualNo({}, {this, [this](const QString &number) {
                                                            if (form->isEdited() && form->shown().isNew() &&
                                                                !number.isEmpty())
                                                                form->fields->set("companyType.manualNo", number);
                                                        }});
}

void CompanyClient::lookFor(const QString &name)
{
    if (name.isEmpty())
        return;
    const auto copy = [this](const QVariantMap &found) {
        CompanyProfileFacadeService::copyGroupToHotel({}, found["companyId"].toString(),
                                                      {this, [this](const std::optional<CompanyProfileDto> &copied) {
                                                           if (copied)
                                                               find(*copied);
                                                       }});
    };
    const Unheard background;
    CompanyProfileFacadeService::findCompanyByName(
        name, ifKnown(name, {.by = "companyBase.name",
                             .right = "company!m",
                             .here = "arg_this_hotel_existed",
                             .inGroup = "arg_group_existed_name_click_ok",
                             .file = [](const auto &found) { return toRecord<CompanyProfileDto>(found["cprDto"]); },
                             .copy = copy}));
}

// What the company owes, where it has an account for that.
void openReceivable(const CompanyProfileDto &company, const Done &)
{
    auto *login = UserManager::whileLoggedIn();
    const auto open = [login](const QVariantList &accounts) {
        if (accounts.isEmpty())
            return void(TheAlert::show(Language::text("scan_log_no_receivable")));
        ArAccountFacade::findArAccountInfo(plainText(value(accounts[0], "id")), {},
                                           {login, [](const QList<ArAccountDto> &found) {
                                                if (!found.isEmpty())
                                                    Views::openClient(CLIENT_ARACCOUNT, QVariant::fromValue(found[0]));
                                            }});
    };
    FCommonFacadeService::listBySyslistMeta(
        {}, "findMasterAr_f",
        sqlText(u"t.profile_type = 'COMPANY' AND t.profile_id = ?", {company.companyBase.id.toString()}),
        {login, open});
}

class CompanyDetailClient : public ProfileScreen<CompanyProfileDto>
{
public:
    CompanyDetailClient()
        : ProfileScreen(
              {.fields = companyFields([] { return QString(); }, false), // any of the hotel's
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
                         {COMPANY_INFO_STEP4, "guest_info4_title", preferenceNames("company")},
                         {COMPANY_INFO_STEP5, "remark", {"companyType.comments"}}},
               .right = "company!m",
               .mayEdit = [](const CompanyProfileDto &company) { return company.companyType.isEditable(); },
               .whose = CompanyFile::stays,
               .from = "a.biz_date >= ?",
               .until = "a.biz_date <= ?",
               .stored = companies,
               .actions = {
                   {.caption = "log",
                    .icon = "history",
                    .call = [](const CompanyProfileDto &company,
                               const Done &) { ChangeLog::open("CompanyProfile", company.companyBase.id.toString()); }},
                   {.caption = "ar_account", .icon = "bill", .right = "ar!list", .call = openReceivable},
                   {.caption = "attachment",
                    .icon = "copy",
                    .call = [this](const auto &company, const Done &) { openFiles(company); }},
                   {.caption = "guest_info1_develop",
                    .icon = "member",
                    .shows =
                        [](const CompanyProfileDto &company) {
                            return mayBecomeMember(company.companyType.membershipNo);
                        },
                    .works = [](const CompanyProfileDto &company) { return company.companyType.isEditable(); },
                    .right = "company!m",
                    .first = [this](const CompanyProfileDto &, const Done &goOn) { Draft::leave(this, goOn); },
                    .call =
                        [this](const CompanyProfileDto &, const Done &done) {
                            makeMember(companies, QVariant::fromValue(shown()), "company", MasterGuest(), done);
                        }}}})
    {
        completeName(formWith("companyBase.name"), "company");
        checkMemberCard(formWith("companyType.membershipNo"), "company",
                        [this] { return shown().companyType.membershipNo; });
    }

private:
    void openFiles(const CompanyProfileDto &company)
    {
        const auto count = [type = company.companyType.id](int files) {
            CompanyProfileFacadeService::updateExtraFlag(type.toString(), "1", QString::number(files), HotelIds().group,
                                                         HotelIds().hotel, {});
        };
        AttachedFiles::open("COMPANY", company.companyBase.id, {this, count});
    }
};

} // namespace

HistroyClient *makeCompanyClient() { return new CompanyClient; }
HistroyClient *makeCompanyDetailClient() { return new CompanyDetailClient; }
