#include "hotel/folio/cashier_shift.h"

#include "base/text/language.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "remote/call_context.h"

#include "moc_cashier_shift.cpp"

RECORDS(AccountCashier)

Shift shiftAt(int hour)
{
    if (hour >= 1 && hour < 7)
        return Night;
    if (hour >= 7 && hour < 13)
        return Morning;
    if (hour >= 13 && hour < 19)
        return Afternoon;
    return Evening; // until one o'clock
}

std::optional<Shift> shiftAt(int hour, const QString &timetable)
{
    const QList<Shift> shifts{Night, Morning, Afternoon, Evening}; // in the order of the timetable
    const auto periods = timetable.split(u';');                    // such as "1|7;7|13;13|19;19|1"
    for (int i = 0; i < shifts.size(); ++i) {
        const auto shift = shifts[i];
        const auto period = periods.value(i);
        bool hasBegin = false, hasEnd = false;
        const double begin = period.section(u'|', 0, 0).toDouble(&hasBegin);
        const double end = period.section(u'|', 1, 1).toDouble(&hasEnd);
        // The evening shift ends after midnight, so `hour` can't be compared with its end. It is the last one and gets
        // all remaining hours.
        const bool isInShift = shift == Evening || (hasEnd && hour >= begin && hour < end);
        if (hasBegin && isInShift) // an empty timetable has no begin
            return shift;
    }
    return {};
}

void checkCashierBooksAreOpen(const Callback<> &open, const Callback<QString> &closed)
{
    if (!isOptionOn("account", "accountCashierUse"))
        return open();
    auto *login = UserManager::sessionContext();
    const auto reportStatus = [=](const QVariant &areOpen) {
        const bool isKnown = areOpen.isValid() && !areOpen.isNull();
        if (isKnown && !areOpen.toBool())
            closed(Language::text("books_are_closed"));
        else
            open();
    };
    // If the request below fails, this scope calls `open`, so that the user can continue. The server checks the books
    // again when the payment is posted.
    const BackgroundCallScope backgroundScope({login, [open](const Fault &) { open(); }});
    AccountCashierLogFacadeService::findOpenCashierStatus(UserManager::getUserCode(), {login, reportStatus});
}
