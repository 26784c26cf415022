/*
 * Answers calls about guests: it checks identity numbers, finds earlier guests in master_guest and
 * stores police reports. guestMethods() maps each method name to a C++ function or to SQL whose
 * numbered parameters stand for the arguments. The entries with "select 1" or "select 1 where 0"
 * read no table, and the latter yields no rows.
 */
#include "practice_hotel.h"

namespace {

// Birth and sex from the number of a mainland identity card; nothing when its last digit doesn't fit.
QVariant validateIdCardNo(Call &, const QString &number)
{
    constexpr int weights[] = {7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2};
    // Past the end, mid() gives a shorter or empty text and thus an invalid date, so this can come
    // before the length check.
    const auto birth = QDate::fromString(number.mid(6, 8), "yyyyMMdd");
    if (number.size() != 18 || !birth.isValid())
        return {};
    int sum = 0;
    for (int i = 0; i < 17; ++i)
        sum += number[i].digitValue() * weights[i];
    // A sum of 167 leaves 2, which picks the X. digitValue() is -1 for anything but a digit, so
    // the sum can be negative, and a negative remainder would index before the string.
    if (sum < 0 || number[17].toUpper() != QLatin1Char("10X98765432"[sum % 11]))
        return {};
    // The 17th digit tells the sex: odd gives "1", even "2".
    return QVariantMap{{"birth", birth.startOfDay()}, {"sex", number[16].digitValue() % 2 ? "1" : "2"}};
}

} // namespace

Methods guestMethods()
{
    return {
        {"guestInfoFacadeService.validateIdCardNo", validateIdCardNo},
        {"guestInfoFacadeService.findGuestProfileByIdNo", change("select 1")},
        {"guestInfoFacadeService.findByGuestSearchDtoMIVO",
         [](Call &call, const QVariant &search) {
             return call.store.objects(
                 "select * from master_guest where name like ?1 || '%' or mobile = ?2 or id_no = ?3 "
                 "group by id_no order by name limit 20",
                 {value(search, "name"), value(search, "mobile"), value(search, "idNo")});
         }},
        {"masterFacadeService.findRepeatCustomersByMasterBaseId",
         cell("select iif(count(*) > 1, 'YES', 'NO') from master_guest where id_no = (select id_no from master_guest "
              "where id = ?1) "
              "and id_no <> ''")},
        // The police's own machine is not played: reports wait here for whoever asks.
        {"interfacePoliceFacadeService.saveInterfacePoliceByBizPoint",
         change("insert into police_report(bizpoint, accnt, create_datetime) values (?1, ?2, now())")},
        {"interfacePictureFacadeService.saveOrUpdateInterfacePicture", change("select 1")},

        {"superCompanyProfileFacadeService.copyGroupToHotel", change("select 1")},
        {"superMarketActivityFacadeService.listMarketActivityCodeInput", rows("select 1 where 0")},
        {"superRatecodeFacadeService.listRateCodeByCodes",
         rows("select * from code_ratecode where find_in_set(code, ?1)")},
        {"superFileFacadeService.deleteUploadFile",
         [](Call &call, const QVariant &file) {
             call.store.run("delete from upload_file where id = ?", {value(file, "id")});
         }},
        {"alertsFacadeService.showAlerts", rows("select 1 where 0")},
    };
}
