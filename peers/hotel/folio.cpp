/*
 * Answers calls about payments and cashier shifts: folioMethods() maps each method name to its
 * handler. Both account lookups share the query in summary, and the shift calls share the table
 * open_cashier, where a user counts as open while a row holds the user's code. Amounts leave as
 * one comma-separated text, so the order of the printf arguments is the order of the answer.
 */
#include "practice_hotel.h"

// Deposits, their number, pre-authorised, their number, balance and consumption in one text.
static const auto summary =
    cell("select printf('%.2f,%d,0.00,0,%.2f,%.2f', coalesce(sum(pay), 0), count(nullif(pay, 0)), "
         "coalesce(sum(pay - charge), 0), coalesce(sum(charge), 0)) from account where accnt = ?1");

// Payments of 100 and 0 with charges of 0 and 30 make summary answer
// "100.00,1,0.00,0,70.00,30.00", as nullif() hides the zero payment from count().
Methods folioMethods()
{
    return {
        // What the user took today: by card, in cash, in other ways.
        {"fAccountFacade.findCashInfo",
         [](Call &call) {
             return call.store.cell("select printf('%.2f,%.2f,%.2f', total(iif(ta_code like '91%', pay, 0)), "
                                    "total(iif(ta_code like '90%', pay, 0)), total(iif(ta_code > '92', pay, 0))) "
                                    "from account join business_day using (biz_date) where create_user = ?",
                                    {call.session->userCode});
         }},
        {"fAccountFacade.findPreAccountInfo", summary},
        {"fAccountFacade.findPreAccountInfoLink", summary},

        {"accountCashierLogFacadeService.findOpenCashierStatus",
         [](Call &call, const QVariant &, const QVariant &, const QString &user) {
             return call.store.cell("select 1 from open_cashier where user_code = ?", {user}).toBool();
         }},
        {"accountCashierLogFacadeService.updateOpenCahsier", change("insert or ignore into open_cashier values (?3)")},
        {"accountCashierLogFacadeService.updateCloseCahsier", change("delete from open_cashier where user_code = ?3")},
        {"accountCashierLogFacadeService.checkUserPassword",
         [](Call &call, const QVariant &, const QVariant &, const QString &user, const QString &password) {
             // A matching password gives no answer; only a wrong one raises a Refusal.
             if (!call.hotel.isPassword(user, password))
                 throw Refusal{call.say("密码不正确", "The password is wrong")};
         }},
    };
}
