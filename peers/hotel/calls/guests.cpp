#include "practice_hotel.h"

#include "hotel/guest/guest.h"
#include "hotel/guest/guest_profile.h"

namespace {

// Returns the date of birth and the sex, which a Chinese ID number contains. Its last character checks the other 17.
// Returns nothing if it is wrong.
QVariant validateIdCardNo(Call &, const QString &number)
{
    constexpr int weights[] = {7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2};
    const auto birth = QDate::fromString(number.mid(6, 8), "yyyyMMdd");
    if (number.size() != 18 || !birth.isValid())
        return {};
    int sum = 0;
    for (int i = 0; i < 17; ++i)
        sum += number[i].digitValue() * weights[i];
    if (sum < 0) // too many characters aren't digits: their digitValue() is -1
        return {};
    constexpr auto checkDigits = "10X98765432"; // by the remainder of the sum
    if (number[17].toUpper() != QLatin1Char(checkDigits[sum % 11]))
        return {};
    IdentityCardVO holder;
    holder.birth = birth.startOfDay();
    const bool isMale = number[16].digitValue() % 2 != 0;
    holder.sex = isMale ? "1" : "2";
    return QVariant::fromValue(holder);
}

// Transliterates a Chinese name. Knows only the characters of the practice data.
QVariantMap splitName(Call &, const QString &name, bool)
{
    static const QHash<QChar, QString> transliterations{
        {u'王', "Wang"},  {u'李', "Li"},   {u'张', "Zhang"}, {u'刘', "Liu"},   {u'杨', "Yang"}, {u'赵', "Zhao"},
        {u'黄', "Huang"}, {u'徐', "Xu"},   {u'孙', "Sun"},   {u'胡', "Hu"},    {u'郭', "Guo"},  {u'小', "Xiao"},
        {u'雨', "Yu"},    {u'建', "Jian"}, {u'国', "Guo"},   {u'思', "Si"},    {u'远', "Yuan"}, {u'佳', "Jia"},
        {u'怡', "Yi"},    {u'明', "Ming"}, {u'秋', "Qiu"},   {u'月', "Yue"},   {u'子', "Zi"},   {u'轩', "Xuan"},
        {u'周', "Zhou"},  {u'敏', "Min"},  {u'郑', "Zheng"}, {u'伟', "Wei"},   {u'林', "Lin"},  {u'晓', "Xiao"},
        {u'沈', "Shen"},  {u'若', "Ruo"},  {u'兰', "Lan"},   {u'程', "Cheng"}, {u'立', "Li"},   {u'潘', "Pan"},
        {u'北', "Bei"},   {u'何', "He"},   {u'桐', "Tong"},  {u'静', "Jing"}};
    // If a character is unknown, the user has to type the whole name.
    const bool isKnown = !name.isEmpty() && std::ranges::all_of(name, [](QChar character) {
        return transliterations.contains(character);
    });
    QString givenName, shortCut;
    if (isKnown)
        for (const QChar character : name.mid(1))
            givenName += transliterations.value(character).toLower();
    for (const QChar character : name) {
        const bool isLatinLetterOrDigit = character.unicode() < 128 && character.isLetterOrNumber();
        shortCut += isLatinLetterOrDigit ? character.toUpper() : transliterations.value(character).left(1);
    }
    // The server calls the family name the first name, because a Chinese name begins with it.
    return {{"cnFirstName", name.left(1)},
            {"cnLastName", name.mid(1)},
            {"enFirstName", isKnown ? transliterations.value(name[0]) : QString()},
            {"enLastName", givenName},
            {"shortCut", shortCut}};
}

// Returns each guest with the data of the last stay, or of the profile if the guest hasn't stayed yet.
QVariantList searchGuests(Call &call, const GuestSearchDto &search)
{
    return call.database.queryRows(
        "with guest as ("
        "    select id as stay, profile_id, name, sex, id_code, id_no, mobile, email, street, nation, race, birth, "
        "        division "
        "    from master_guest "
        // The profiles of guests who haven't stayed yet.
        "    union all select 0, profile.id, profile.name, profile.sex, profile.id_code, profile.id_no, "
        "        contact.mobile, contact.email, '', profile.nation, profile.race, profile.birth, '' "
        "    from known_guest "
        "    join guest_base profile on profile.id = known_guest.id "
        "    left join guest_link_base contact on contact.id = profile.id "
        "    where profile.id not in (select profile_id from master_guest where profile_id > 0)) "
        "select coalesce(known_guest.id, 0) as id, guest.name, guest.sex, guest.id_code as idType, "
        "    guest.id_no as idNo, guest.mobile, guest.street as address, guest.nation as country, guest.race, "
        "    guest.birth, guest.id_code, guest.division, "
        // Makes SQLite take the other columns from the last stay, too.
        "    max(guest.stay) "
        "from guest "
        "left join known_guest on known_guest.id = guest.profile_id "
        "where (:name <> '' and guest.name like :name || '%') or "
        "    (:mobile <> '' and plain(guest.mobile) = plain(:mobile)) or "
        "    (:id_no <> '' and guest.id_no = :id_no collate nocase) or (:email <> '' and guest.email = :email) "
        // Guests without a document are told apart by their name and mobile number.
        "group by upper(guest.id_no), iif(guest.id_no = '', guest.name || guest.mobile, '') "
        "order by guest.name limit 20",
        {search.name, search.mobile, search.idNo, search.email});
}

} // namespace

CallHandlers guestCallHandlers()
{
    return {
        {"guestInfoFacadeService.validateIdCardNo", validateIdCardNo},
        {"codePinYinFacadeService.splitName", splitName},
        {"fMasterFacadeService.splitName", splitName},
        {"guestInfoFacadeService.findByGuestSearchDtoMIVO", searchGuests},
        // Whether another stay has a guest with the same document number.
        {"masterFacadeService.findRepeatCustomersByMasterBaseId",
         returnCell("select iif(count(*) > 1, 'YES', 'NO') from master_guest "
                    "where id_no = (select id_no from master_guest where id = ?1) and id_no <> ''")},
        // The police system isn't simulated. Its reports are only stored, and scanned documents are ignored.
        {"interfacePoliceFacadeService.saveInterfacePoliceByBizPoint",
         runSql("insert into police_report(bizpoint, accnt, create_datetime) values (?1, ?2, now())")},
        {"interfacePictureFacadeService.saveOrUpdateInterfacePicture", [](Call &) {}},

        // Deletes a file that is attached to a guest or another record.
        {"superFileFacadeService.deleteUploadFile",
         [](Call &call, const QVariant &file) {
             call.database.run("delete from upload_file where id = ?", {value(file, "id")});
         }},
    };
}
