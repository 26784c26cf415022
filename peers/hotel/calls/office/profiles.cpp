#include "practice_hotel.h"

#include "hotel/company/company.h"
#include "hotel/guest/guest_profile.h"

// The practice hotel simulates the hotel's server for tests.
//
// In SQL statements, names such as DELETED_PROFILE stand for codes: see sql_codes.h.

namespace {

struct LoggedField
{
    const char *field, *chineseLabel, *englishLabel;
};
// The fields of a profile whose changes are logged.
constexpr LoggedField loggedFields[]{{"name", "名称", "Name"},
                                     {"name2", "英文名", "English name"},
                                     {"idNo", "证件号", "ID no."},
                                     {"mobile", "手机", "Mobile"},
                                     {"email", "邮箱", "Email"},
                                     {"street", "地址", "Address"},
                                     {"linkman1", "联系人", "Contact"},
                                     {"sysCat", "类别", "Type"},
                                     {"sta", "状态", "Status"},
                                     {"manualNo", "手工号", "Manual no."},
                                     {"membershipNo", "会员卡号", "Member card"},
                                     {"vip", "贵宾", "VIP"},
                                     {"market", "市场", "Market"},
                                     {"saleman", "销售员", "Salesperson"},
                                     {"code1", "房价码", "Rate Code"},
                                     {"code3", "佣金码", "Commission Code"},
                                     {"validBegin", "有效期始", "Valid from"},
                                     {"validEnd", "有效期止", "Valid until"},
                                     {"specials", "特殊要求", "Special requests"},
                                     {"preferFront", "前台喜好", "Wishes at the desk"},
                                     {"comments", "备注", "Remark"}};

// `subject` contains the id of the profile before it is saved.
bool isExistingProfile(const LogSubject &subject) { return subject.id.toDouble() > 0; }

template <class Part>
void saveWithLog(Call &call, const LogSubject &subject, Part &part)
{
    if (isExistingProfile(subject)) {
        const auto previous = call.database.first<Part>("id = ?", {part.id.orZero()}).value_or(Part());
        for (const auto &[field, chinese, english] : loggedFields)
            logChange(call, subject, chinese, english, value(previous, field), value(part, field));
    }
    call.database.save(part);
}

// A profile consists of several records, such as the guest's addresses. Sets the id of the profile in one of these
// records. If the profile already exists, the record must already have this id.
void setPartProfileId(const LogSubject &subject, Num profileId, Num &field)
{
    if (isExistingProfile(subject) && field != profileId)
        throw std::runtime_error("A part of a known file belongs to another one, or to none");
    field = profileId;
}

// A profile consists of data that the hotels of the group share, and of a GuestType or CompanyType for each hotel. That
// of the group has the hotel id 0. It is used if this hotel has none.
std::optional<GuestInfoDto> loadGuest(Call &call, Num id)
{
    const auto base = call.database.first<GuestBase>("id = ?", {id.orZero()});
    const auto type = call.database.first<GuestType>("guest_id = ? and hotel_id in (0, ?) order by hotel_id desc",
                                                     {id.orZero(), hotelId});
    if (!base || !type)
        return {};
    GuestInfoDto profile;
    profile.guestBase = *base;
    profile.guestType = *type;
    profile.guestLinkBase = call.database.first<GuestLinkBase>("id = ?", {id.orZero()}).value_or(GuestLinkBase());
    profile.guestPrefer = call.database.first<GuestPrefer>("guest_id = ?", {id.orZero()});
    profile.guestBlack = call.database.first<GuestBlack>("guest_id = ?", {id.orZero()});
    profile.guestLinkAddrs = call.database.find<GuestLinkAddr>("guest_id = ? order by list_order, id", {id.orZero()});
    profile.guestProduction.guestId = id;
    profile.guestProduction.timesIn =
        call.database.queryValue("select times_in from guest_production where guest_id = ?", {id.orZero()}).toInt();
    return profile;
}

GuestInfoDto saveGuest(Call &call, GuestInfoDto profile)
{
    auto &database = call.database;
    const auto id = profile.guestBase.id.orZero();
    if (!profile.guestBase.idNo.isEmpty() &&
        database.queryBool("select 1 from guest_base b "
                           "join guest_type t on t.guest_id = b.id "
                           "where b.id_no = ? collate nocase and b.id <> ? and t.sta = ACTIVE",
                           {profile.guestBase.idNo, id}))
        throw CallRejected{call.localized("已有此证件号的客史", "There is a profile with this document already")};
    const LogSubject subject{"GuestInfo", id};
    saveWithLog(call, subject, profile.guestBase);
    const auto guestId = profile.guestBase.id;
    setPartProfileId(subject, guestId, profile.guestType.guestId);
    saveWithLog(call, subject, profile.guestType);
    setPartProfileId(subject, guestId, profile.guestLinkBase.id);
    saveWithLog(call, subject, profile.guestLinkBase);
    if (profile.guestPrefer) {
        setPartProfileId(subject, guestId, profile.guestPrefer->guestId);
        saveWithLog(call, subject, *profile.guestPrefer);
    }
    if (profile.guestBlack) {
        setPartProfileId(subject, guestId, profile.guestBlack->guestId);
        database.save(*profile.guestBlack);
    }
    for (auto &address : profile.guestLinkAddrs) {
        setPartProfileId(subject, guestId, address.guestId);
        database.save(address);
    }
    return *loadGuest(call, guestId);
}

QVariant findGuestByIdNo(Call &call, const QString &number)
{
    if (number.isEmpty())
        return {};
    // A profile of this hotel takes precedence over one of the hotel group, whose hotel id is 0.
    const auto id = call.database.queryValue("select guest_base.id "
                                             "from guest_base "
                                             "join guest_type on guest_type.guest_id = guest_base.id "
                                             "where id_no = ? collate nocase and guest_type.sta <> DELETED_PROFILE "
                                             "order by guest_type.hotel_id desc, guest_base.id limit 1",
                                             {number});
    if (id.isNull())
        return {};
    const auto profile = *loadGuest(call, id.toDouble());
    if (profile.guestType.hotelId == 0)
        return QVariantMap{{"location", "GROUP"}, {"guestId", id}};
    return QVariantMap{{"location", "HOTEL"}, {"gstDto", QVariant::fromValue(profile)}};
}

// Marks this hotel's profile as deleted. Its records are kept.
template <class Type>
void markProfileDeleted(Call &call, const LogSubject &subject, const QString &condition)
{
    for (auto type : call.database.find<Type>(condition + " and hotel_id = ?", {subject.id, hotelId})) {
        type.sta = CompanyType::Deleted; // guests have the same code
        saveWithLog(call, subject, type);
    }
}

// Merges two guest profiles: the stays of the second one move to the first, and the second one is deleted.
void mergeGuests(Call &call, const GuestInfoDto &remaining, Num removed)
{
    if (removed.orZero() <= 0 || removed == remaining.guestBase.id)
        throw CallRejected{call.localized("请选择两份不同的客史", "Choose two different profiles")};
    // This has to come first, because the remaining profile may get the document number of the removed one.
    markProfileDeleted<GuestType>(call, {"GuestInfo", removed.orZero()}, "guest_id = ?");
    saveGuest(call, remaining);
    call.database.run("update master_guest set profile_id = ? where profile_id = ?",
                      {remaining.guestBase.id.orZero(), removed.orZero()});
}

std::optional<CompanyProfileDto> loadCompany(Call &call, Num id)
{
    const auto base = call.database.first<CompanyBase>("id = ?", {id.orZero()});
    const auto type = call.database.first<CompanyType>("company_id = ? and hotel_id in (0, ?) order by hotel_id desc",
                                                       {id.orZero(), hotelId});
    if (!base || !type)
        return {};
    CompanyProfileDto profile;
    profile.companyBase = *base;
    profile.companyType = *type;
    profile.companyPrefer = call.database.first<CompanyPrefer>("company_id = ?", {id.orZero()});
    return profile;
}

void saveCompany(Call &call, CompanyProfileDto profile)
{
    auto &database = call.database;
    if (database.queryBool("select 1 from company_base b "
                           "join company_type t on t.company_id = b.id "
                           "where b.name = ? and b.id <> ? and t.sta = ACTIVE and t.hotel_id = ?",
                           {profile.companyBase.name, profile.companyBase.id.orZero(), hotelId}))
        throw CallRejected{call.localized("已有此单位：", "There is a company of this name already: ") +
                           profile.companyBase.name};
    const LogSubject subject{"CompanyProfile", profile.companyBase.id.orZero()};
    saveWithLog(call, subject, profile.companyBase);
    setPartProfileId(subject, profile.companyBase.id, profile.companyType.companyId);
    saveWithLog(call, subject, profile.companyType);
    if (profile.companyPrefer) {
        setPartProfileId(subject, profile.companyBase.id, profile.companyPrefer->companyId);
        saveWithLog(call, subject, *profile.companyPrefer);
    }
    // The program looks up the names of companies in this table, by their ids.
    const auto code = profile.companyBase.id.toString();
    database.run("delete from translate_table where catalog = 'company_base' and code = ?", {code});
    database.run("insert into translate_table(catalog, code, descript, descript_en, is_halt, hotel_group_id, hotel_id) "
                 "values ('company_base', ?, ?, ?, 'F', ?, ?)",
                 {code, profile.companyBase.name, profile.companyBase.name2, groupId, hotelId});
}

QVariant findCompanyByName(Call &call, const QString &name)
{
    const auto id = call.database.queryValue("select b.id from company_base b "
                                             "join company_type t on t.company_id = b.id "
                                             "where b.name = ? and t.sta <> DELETED_PROFILE "
                                             "order by t.hotel_id desc limit 1",
                                             {name});
    if (id.isNull())
        return {};
    const auto profile = *loadCompany(call, id.toDouble());
    if (profile.companyType.hotelId == 0)
        return QVariantMap{{"location", "GROUP"}, {"companyId", id.toString()}};
    return QVariantMap{{"location", "HOTEL"}, {"cprDto", QVariant::fromValue(profile)}};
}

// Creates this hotel's profile from that of the hotel group.
template <class Type>
void copyHotelGroupProfile(Call &call, const QString &condition, Num id)
{
    if (call.database.first<Type>(condition + " and hotel_id = ?", {id.orZero(), hotelId}))
        return;
    if (auto type = call.database.first<Type>(condition + " and hotel_id = 0", {id.orZero()})) {
        type->id = 0;
        type->hotelId = hotelId;
        call.database.save(*type);
    }
}

} // namespace

CallHandlers profileCallHandlers()
{
    return {
        {"guestInfoFacadeService.findDtoById", [](Call &call, Num id) { return loadGuest(call, id); }},
        {"guestInfoFacadeService.save", [](Call &call, const GuestInfoDto &profile) { saveGuest(call, profile); }},
        {"guestInfoFacadeService.updateGuestInfo", saveGuest},
        {"guestInfoFacadeService.deleteGuestProfile",
         [](Call &call, Num id) {
             markProfileDeleted<GuestType>(call, {"GuestInfo", id.orZero()}, "guest_id = ?");
         }},
        {"guestInfoFacadeService.findGuestProfileByIdNo", findGuestByIdNo},
        {"guestInfoFacadeService.copyGroupToHotel",
         [](Call &call, Num id) {
             copyHotelGroupProfile<GuestType>(call, "guest_id = ?", id);
             return loadGuest(call, id);
         }},
        {"guestInfoFacadeService.updateMergedProfiles", mergeGuests},

        {"superCompanyProfileFacadeService.findCompanyProfileDtoById",
         [](Call &call, Ignored, Ignored, Num id) { return loadCompany(call, id); }},
        {"superCompanyProfileFacadeService.saveCompanyProfile", saveCompany},
        {"superCompanyProfileFacadeService.updateCompanyProfile", saveCompany},
        {"superCompanyProfileFacadeService.deleteCompanyProfile",
         [](Call &call, Num id) {
             markProfileDeleted<CompanyType>(call, {"CompanyProfile", id.orZero()}, "company_id = ?");
         }},
        {"superCompanyProfileFacadeService.findCompanyByName", findCompanyByName},
        {"superCompanyProfileFacadeService.copyGroupToHotel",
         [](Call &call, Ignored, Ignored, const QVariant &id) {
             copyHotelGroupProfile<CompanyType>(call, "company_id = ?", id.toDouble());
             return loadCompany(call, id.toDouble());
         }},
        // Returns the next free number. It isn't random.
        {"superCompanyProfileFacadeService.getRandomManualNo",
         returnCell("select 'C' || (1000 + max(id) + 1) from company_type")},
        // Stores the number of the company's attached files (?3) as the first character of `extra_flag`, or "*" if
        // there are more than nine.
        {"superCompanyProfileFacadeService.updateExtraFlag",
         runSql("update company_type set extra_flag = iif(cast(?3 as integer) > 9, '*', ?3) || substr(extra_flag, 2) "
                "where id = ?1")},

        {"commonFacadeService.loadData",
         [](Call &call, const Contact &searchCriteria) {
             return call.database.first<Contact>("id = ?", {searchCriteria.id.orZero()});
         }},
        {"commonFacadeService.saveData", [](Call &call, Contact contact) { call.database.save(contact); }},
        {"commonFacadeService.deleteData",
         [](Call &call, const Contact &contact) {
             call.database.run("delete from contact where id = ?", {contact.id.orZero()});
         }},
    };
}
