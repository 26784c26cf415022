#include "screens/profiles/guest_files.h"

#include "hotel/calls/sql.h"
#include "hotel/guest/guest_file.h"
#include "hotel/guest/guest_service.h"
#include "hotel/guest/who_is_meant.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/texts/row_texts.h"
#include "local/codes/code_lists.h"
#include "screens/cards/list_member_query_wnd.h"
#include "screens/profiles/merge_profiles.h"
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

constexpr CodeList SuggestCountry;

const ChoiceBox::Choices kinds{{"N", "guest_info1_general"}, {"P", "guest_info1_latent"}, {"B", "guest_info1_black"}};

QWidget *line() { return new QLineEdit; }

// A code field of one of the hotel's catalogues.
ProfileField code(const char *name, const char *caption, const char *catalogue, FieldRules rules = {})
{
    rules.unknown = "wrong_type";
    return codeField(name, caption, catalogue, rules);
}

FieldRule<bool> ofKind(const QString &kind)
{
    return [kind](const FieldTable &form) {
        const auto now = form.text("guestType.sysCat");
        return kind == u"N" ? now != u"P" && now != u"B" : now == kind;
    };
}

const ProfileFields &guestFields()
{
    static const QList<ProfileField> fields{
        {"guestType.sysCat", "guest_info1_type", [] { return new ChoiceBox(kinds); }, {}, MivoUtil::guestKind},
        code("guestType.vip", "vip", "vip", {.shows = ofKind("N")}),
        code("guestType.latency", "potential_type", "latency", {.shows = ofKind("P")}),
        code("guestBlack.blackType", "guest_info1_children_type", "black_class", {.shows = ofKind("B")}),
        {"guestBase.name", "name_colon", line, {.check = required("name_not_null")}},
        {"guestBase.name2", "name2_colon", latinNameLine},
        {"guestType.manualNo", "hand_no_colon", line},
        {"guestBase.sex", "sex_colon", sexes, {}, meaningIn("sex")},
        code("guestBase.idCode", "card_no_type_colon", "idcode"),
        {"guestBase.idNo", "id_card_no", idNumberLine},
        {"guestBase.birth", "birthday_colon", birthdayField},
        {"guestBase.nation",
         "nationality_colon",
         [] { return new SuggestDataInput(SuggestCountry, [] { return LocalDBUtil::getCodeCountry(); }); },
         {.unknown = "wrong_type"},
         [](const QVariant &code) {
             const auto country = codeRow<CodeCountry>("code = ?", {code});
             return country ? localValue(QVariant::fromValue(*country), "descript|descriptEn").toString()
                            : code.toString();
         }},
        code("guestBase.race", "nation_colon", "race"),
        {"guestType.membershipNo", "vip_no_colon", line},
        {"guestLinkBase.mobile", "cellphone_colon", mobileLine},
        {"guestLinkBase.email", "email_colon", line},
        code("guestBase.language", "lang_colon", "language"),
        {"street", "address_colon", note},
        {"guestBase.plateNo", "plate_no", line},
        code("guestType.market", "market_colon", "market_code"),
        code("guestType.src", "source_colon", "src_code"),
        {"guestType.saleman",
         "salesman_colon",
         salesPeople,
         {.unknown = "choise_correct_salesman"},
         nameIn("sales_man")},
        {"guestType.code1",
         "room_rate_code_colon",
         [] { return new SuggestDataInput(SuggestRateCode, serverList("list_ratecode_f")); },
         {.unknown = "wrong_type"},
         nameIn("rate_code")},
        keptForever("guestBase.isSave"),
        {"guestType.comments", "remark", note, {.wide = true}},
    };
    static const ProfileFields all(fields + preferences("guest", "wrong_type"));
    return all;
}

void readGuest(Num id, const Reply<std::optional<GuestFile>> &found)
{
    GuestInfoFacadeService::findDtoById(id, {}, {found, [found](const std::optional<GuestInfoDto> &profile) {
                                                     found(profile ? std::optional<GuestFile>(*profile) : std::nullopt);
                                                 }});
}

const Stored<GuestFile> guests{
    .find = [](const GuestFile &one, const auto &now) { readGuest(one.guestBase.id, now); },
    .add = [](const GuestFile &typed, const auto &saved) { GuestInfoFacadeService::save(typed.stored({}), saved); },
    .change =
        [](const GuestFile &typed, const GuestFile &now, const Stored<GuestFile>::Saved &saved) {
            GuestInfoFacadeService::updateGuestInfo(
                typed.stored(now),
                {UserManager::whileLoggedIn(), [saved](const GuestInfoDto &guest) { saved(guest); }});
        },
    .key = "guestBase.id",
    .gone = "has_not_exstis"};

bool isInUse(const GuestFile &file) { return file.guestType.sta == u"I"; }

// Whose birthday it is, in any year unless that counts, too.
void askGuests(ListQuery query, const ListAnswer &answer)
{
    const auto birth = query.fields.take("birth").toDateTime();
    if (birth.isValid() && query.fields.contains("withYear"))
        addCondition(query, "date(b.birth) = ?", birth.toString("yyyy-MM-dd"));
    else if (birth.isValid())
        addCondition(query, "DATE_FORMAT(b.birth, '%m-%d') = ?", birth.toString("MM-dd"));
    ListSource("list_guest_f")(query, answer);
}

class GuestClient : public ProfileList<GuestFile>
{
public:
    GuestClient();

private:
    static ListView::Table rows();
    Form::Table table();
    void lookFor(const QString &idNo);
};

GuestClient::GuestClient()
{
    begin(rows(), table(),
          {{"b.name like ?%", "guestBase.name"},
           {samePhone("c.mobile").toUtf8(), "guestLinkBase.mobile"},
           {"b.id_no = ?", "guestBase.idNo"}});
    completeName(form->fields, "guest", [this] { return form->shown().isNew(); });
    checkMemberCard(form->fields, "guest", [this] { return form->shown().guestType.membershipNo; });
    connect(form->fields, &FieldTable::edited, this, [this](const QByteArray &field) {
        if (field != "guestBase.idNo")
            return;
        comeBack();
        completeFromIdNo(form->fields, "guestBase.", form->fields);
        if (form->shown().isNew())
            lookFor(form->fields->text(field));
    });
}

ListView::Table GuestClient::rows()
{
    return {
        .source = askGuests,
        .columns = {{"name", "name", 130},
                    chosenColumn("sys_cat", "guest_info1_type", 75, kinds),
                    codeColumn("sex", "sex_gridColumn", 45, "sex"),
                    {"birth", "card_birth", 90, GridColumn::Text, dayFormat},
                    {"id_no", "id_no_gridColumn", 150},
                    {"mobile", "cellphone", 105},
                    codeColumn("market", "market", 90, MARKET),
                    {"times_in", "check_in_times", 55},
                    {"manual_no", "manual_no", 80},
                    chosenColumn("sta", "status", 65, fileStates)},
        .names = "name mobile",
        .search = {{"name_colon", new QLineEdit, "b.name like ?%"},
                   {"cellphone_colon", new QLineEdit, samePhone("c.mobile")},
                   {"id_card_no", idNumberLine(), "b.id_no = ?"},
                   {.caption = "hand_no_colon", .field = new QLineEdit, .condition = "a.manual_no = ?", .rare = true},
                   {.caption = "file_no_colon", .field = new QLineEdit, .condition = "b.id = ?", .rare = true},
                   {.caption = "profile_stays_over",
                    .field = new CusNumericStepper,
                    .condition = "d.times_in > ?",
                    .rare = true},
                   {.caption = "birthday_colon", .field = new DateField, .condition = "birth", .rare = true},
                   {.caption = "include_year", .field = new CheckBoxX, .condition = "withYear", .rare = true},
                   {.caption = "salesman_colon", .field = salesPeople(), .condition = "a.saleman = ?", .rare = true},
                   {.caption = "guest_info1_type",
                    .field = new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + kinds),
                    .condition = "a.sys_cat = ?",
                    .rare = true},
                   {.caption = "status",
                    .field = new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + fileStates),
                    .condition = "a.sta = ?",
                    .rare = true}},
        .opensLoaded = true,
        .pageSize = 20};
}

GuestClient::Form::Table GuestClient::table()
{
    return {
        .fields = guestFields().form({"guestBase.name", "guestBase.name2", "guestType.sysCat", "guestType.manualNo",
                                      "guestBase.sex", "guestBase.idCode", "guestBase.idNo", "guestBase.birth",
                                      "guestLinkBase.mobile", "guestLinkBase.email", "guestBase.nation",
                                      "guestType.saleman", "guestType.membershipNo"}) +
                  QList<FormField>{{"street", "address_colon", line()}}, // beside the list there is no room for more
        .fresh =
            [] {
                GuestFile file;
                file.guestType.sysCat = "N";
                return file;
            },
        .addRight = "profile!add",
        .editRight = "profile!edit",
        .actions = {{.caption = "detail",
                     .icon = "guest",
                     .works = [](const GuestFile &file) { return !file.isNew(); },
                     .call = [](const GuestFile &file,
                                const Done &) { Views::openClient(CLIENT_GUEST_DETAIL, QVariant::fromValue(file)); }},
                    {.caption = "delete_label",
                     .icon = "delete",
                     .keys = 'D',
                     .shows = isInUse,
                     .works = [](const GuestFile &file) { return !file.isNew(); },
                     .right = "profile!del",
                     .question = "yes_want_delete_this_guest_file",
                     .call =
                         [](const GuestFile &file, const Done &done) {
                             GuestInfoFacadeService::deleteGuestProfile(file.guestBase.id, file.guestType.hotelId,
                                                                        file.guestType.hotelGroupId, done);
                         }},
                    {.caption = "renew",
                     .icon = "undo",
                     .keys = 'D',
                     .shows = [](const GuestFile &file) { return !isInUse(file); },
                     .right = "profile!del",
                     .question = "profile_restore",
                     .call =
                         [](const GuestFile &file, const Done &done) {
                             guests.act(
                                 file, [](GuestFile &now) { now.guestType.sta = "I"; }, done);
                         }},
                    quitAction<GuestFile>()},
        .stored = guests,
        .historyPart = "guestBase"};
}

void GuestClient::lookFor(const QString &idNo)
{
    if (idNo.isEmpty())
        return;
    const auto copy = [this](const QVariantMap &found) {
        GuestInfoFacadeService::copyGroupToHotel(found["guestId"].toDouble(),
                                                 {this, [this](const GuestInfoDto &copied) { find(copied); }});
    };
    const Unheard background;
    GuestInfoFacadeService::findGuestProfileByIdNo(
        idNo, ifKnown(idNo, {.by = "guestBase.idNo",
                             .right = "profile!edit",
                             .here = "arg_this_hotel_existed_no_guest_file",
                             .inGroup = "this_group_existed_no_guest_file_yes_down",
                             .file = [](const auto &found) { return toRecord<GuestInfoDto>(found["gstDto"]); },
                             .copy = copy}));
}

MasterGuest personOf(const GuestFile &file)
{
    auto person = MasterUtil::guestOf(GuestSource::Profile, QVariant::fromValue(file));
    person.idNo = file.guestBase.idNo;
    return person;
}

class GuestDetailClient : public ProfileScreen<GuestFile>
{
public:
    GuestDetailClient()
        : ProfileScreen(
              {.fields = guestFields(),
               .pages = {{GUEST_INFO_STEP1,
                          "guest_info1_title",
                          {"guestType.sysCat", "guestType.vip", "guestType.latency", "guestBlack.blackType",
                           "guestBase.name", "guestBase.name2", "guestType.manualNo", "guestBase.sex",
                           "guestBase.idCode", "guestBase.idNo", "guestBase.birth", "guestBase.nation",
                           "guestBase.race", "guestType.membershipNo"}},
                         {GUEST_INFO_STEP2,
                          "profile_contact",
                          {"guestLinkBase.mobile", "guestLinkBase.email", "guestBase.language", "street",
                           "guestBase.plateNo"}},
                         {GUEST_INFO_STEP3,
                          "profile_sales",
                          {"guestType.market", "guestType.src", "guestType.saleman", "guestType.code1",
                           "guestBase.isSave"}},
                         {GUEST_INFO_STEP4, "guest_info4_title", preferenceNames("guest")},
                         {GUEST_INFO_STEP5, "remark", {"guestType.comments"}}},
               .right = "profile!edit",
               .mayEdit = isInUse,
               .whose = [](const GuestFile &file) { return sqlText(u"a.guest_id = ?", {file.guestBase.id.orZero()}); },
               .from = "date(a.arr) >= date(?)",
               .until = "date(a.dep) <= date(?)",
               .stored = guests,
               .actions = {
                   {.caption = "log",
                    .icon = "history",
                    .call = [](const GuestFile &file,
                               const Done &) { ChangeLog::open("GuestInfo", file.guestBase.id.toString()); }},
                   {.caption = "merge_files",
                    .icon = "link",
                    .works = isInUse,
                    .right = "profile!edit",
                    .first = [this](const GuestFile &, const Done &goOn) { Draft::leave(this, goOn); },
                    .call = [this](const GuestFile &, const Done &done) { mergeProfiles(guests, shown(), done); }},
                   {.caption = "guest_info1_see_mem",
                    .icon = "member",
                    .shows = [](const GuestFile &file) { return !file.guestType.membershipNo.isEmpty(); },
                    .call = [](const GuestFile &file,
                               const Done &) { ListMemberQueryWnd::open(file.guestType.membershipNo, {}, "list"); }},
                   {.caption = "guest_info1_develop",
                    .icon = "member",
                    .shows = [](const GuestFile &file) { return mayBecomeMember(file.guestType.membershipNo); },
                    .works = isInUse,
                    .right = "profile!edit",
                    .first = [this](const GuestFile &, const Done &goOn) { Draft::leave(this, goOn); },
                    .call =
                        [this](const GuestFile &, const Done &done) {
                            makeMember(guests, QVariant::fromValue(shown()), "guest", personOf(shown()), done);
                        }}}})
    {
        auto *base = formWith("guestBase.name"), *contact = formWith("street");
        completeName(base, "guest", [base] { return base->text("guestType.manualNo").isEmpty(); });
        checkMemberCard(base, "guest", [this] { return shown().guestType.membershipNo; });
        connect(base, &FieldTable::edited, this, [=](const QByteArray &field) {
            if (field == "guestBase.idNo")
                completeFromIdNo(base, "guestBase.", contact);
        });
    }

    void dealWithData(const QVariant &data) override
    {
        if (data.canConvert<GuestInfoDto>())
            show(data.value<GuestInfoDto>());
        else
            ProfileScreen::dealWithData(data);
    }
};

} // namespace

HistroyClient *makeGuestClient() { return new GuestClient; }
HistroyClient *makeGuestDetailClient() { return new GuestDetailClient; }
