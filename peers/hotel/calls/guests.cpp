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
    const QLatin1Char checkDigit("10X98765432"[sum % 11]);
    if (number[17].toUpper() != checkDigit)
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

// Returns each guest with the data of the last stay, or of the profile if the guest hasn't stayed yet. max() makes
// SQLite take the other columns from the row with the highest id, which is the last stay. Guests without a document are
// told apart by their name and mobile number.
QVariantList searchGuests(Call &call, const GuestSearchDto &search)
{
    return call.database.queryRows(
        "select coalesce(p.id, 0) as id, g.name, g.sex, g.id_code as idType, g.id_no as idNo, g.mobile, "
        "    g.street as address, g.nation as country, g.race, g.birth, g.id_code, g.division, max(g.id) "
        "from (select id, profile_id, name, sex, id_code, id_no, mobile, email, street, nation, race, birth, "
        "          division "
        "      from master_guest "
        "      union all select 0, b.id, b.name, b.sex, b.id_code, b.id_no, c.mobile, c.email, '', b.nation, "
        "          b.race, b.birth, '' "
        "      from known_guest k "
        "      join guest_base b on b.id = k.id "
        "      left join guest_link_base c on c.id = b.id "
        "      where b.id not in (select profile_id from master_guest where profile_id > 0)) g "
        "left join known_guest p on p.id = g.profile_id "
        "where (?1 <> '' and g.name like ?1 || '%') or (?2 <> '' and plain(g.mobile) = plain(?2)) or "
        "    (?3 <> '' and g.id_no = ?3 collate nocase) or (?4 <> '' and g.email = ?4) "
        "group by upper(g.id_no), iif(g.id_no = '', g.name || g.mobile, '') "
        "order by g.name limit 20",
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
        {"masterFacadeService.findRepeatCustomersByMasterBaseId",
         returnCell("select iif(count(*) > 1, 'YES', 'NO') from master_guest "
                    "where id_no = (select id_no from master_guest where id = ?1) and id_no <> ''")},
        // The police system isn't simulated. Its reports are only stored, and scanned documents are ignored.
        {"interfacePoliceFacadeService.saveInterfacePoliceByBizPoint",
         runSql("insert into police_report(bizpoint, accnt, create_datetime) values (?1, ?2, now())")},
        {"interfacePictureFacadeService.saveOrUpdateInterfacePicture", [](Call &) {}},

        {"superRatecodeFacadeService.listRateCodeByCodes",
         returnRows("select * from code_ratecode where find_in_set(code, ?1)")},
        {"superFileFacadeService.deleteUploadFile",
         [](Call &call, const QVariant &file) {
             call.database.run("delete from upload_file where id = ?", {value(file, "id")});
         }},
        {"alertsFacadeService.showAlerts", [](Call &) { return QVariantList(); }},
    };
}
