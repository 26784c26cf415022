#include "practice_hotel.h"

// The practice hotel simulates the hotel's server for tests.

namespace {

// Lets a user perform one action with a supervisor's permission. The supervisor must have the right, and type the
// password if the right requires it.
void saveUserAuthTemp(Call &call, const QString &right, const QVariant &accounts, const QVariant &guests,
                      const QString &supervisor, const QString &password, const QString &withPassword)
{
    const auto flag = call.database.queryValue("select auth_flag from user_auth where code = ?", {right}).toString();
    const bool isGrantableWithPassword = flag == "1", isGrantableWithoutPassword = flag == "2";
    const bool isGrantable = isGrantableWithPassword || isGrantableWithoutPassword;
    const bool hasSupervisorRight = rightCodesOf(call.database, supervisor.toUpper()).split(u',').contains(right);
    if (!hasSupervisorRight || !isGrantable)
        throw CallRejected{call.localized("该用户不能授权此项操作", "This user can't allow it")};
    const bool needsPassword = isGrantableWithPassword || withPassword == "T";
    if (needsPassword && !call.hotel.isCorrectPassword(supervisor.toUpper(), password))
        throw CallRejected{call.localized("密码不正确", "The password is wrong")};
    const auto joinIds = [](const QVariant &ids) { return ids.toStringList().join(u','); };
    call.database.run(
        "insert into user_auth_temp(auth_code, accnt, guest_name, oper_user, auth_user, is_give, give_datetime) "
        "values (?, ?, ?, ?, ?, ?, now())",
        {right, joinIds(accounts), joinIds(guests), call.session->userCode, supervisor.toUpper(), withPassword});
}

// Whether the price is within the discount that the user may grant.
bool isDiscountAllowed(Call &call, Ignored, Ignored, const QString &roomType, const QString &rateCode,
                       const QDateTime &day, double rate)
{
    const auto price =
        call.database.queryValue("select rate1 from code_ratecode_detail where code = ? and rmtype = ? and date = ?",
                                 {rateCode, roomType, day.isValid() ? day : call.hotel.businessDate()});
    const auto ratio = call.database.queryValue(
        "select ratio from user_rate_privilege p join user u on u.id = p.user_id where u.code = ?",
        {call.session->userCode});
    const double lowestRatio = ratio.isNull() ? 1 : ratio.toDouble(); // 1 allows no discount
    return rate >= price.toDouble() * lowestRatio;
}

} // namespace

CallHandlers rightsCallHandlers()
{
    return {
        {"userAuthTempFacadeService.findUserAuthByCode",
         returnRow("select * from user_auth where lower(code) = lower(?1)")},
        // Also returns the groups to which the requested rights belong.
        {"userAuthTempFacadeService.findUserAuthByCodes",
         returnRows("select * from user_auth "
                    "where find_in_set(lower(code), lower(?1)) or "
                    "    code in (select parent_code from user_auth where find_in_set(lower(code), lower(?1)))")},
        {"userAuthTempFacadeService.saveUserAuthTemp", saveUserAuthTemp},
        {"superUserRatePrivilegeFacadeService.discounted", isDiscountAllowed},
        // Returns the account of user ?3 in a messaging app. In the practice hotel, each user has one.
        {"vyFansMainFacadeService.findVyFansByUserCode",
         returnRow("select code as user_code, 'PRACTICE' as fans_type, code as fans_id from user where code = ?3")},
    };
}
