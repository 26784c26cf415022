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
    return hour >= 13 && hour < 19 ? Afternoon : Evening;
}

std::optional<Shift> shiftAt(int hour, const QString &hours)
{
    static constexpr Shift shiftOrder[] = {Night, Morning, Afternoon, Evening};
    const auto segments = hours.split(u';');
    for (int i = 0; i < std::min<int>(4, int(segments.size())); ++i) {
        bool hasFrom = false, hasTo = false;
        const double from = segments[i].section(u'|', 0, 0).toDouble(&hasFrom);
        const double to = segments[i].section(u'|', 1, 1).toDouble(&hasTo);
        // The evening shift ends after midnight, so `hour` can't be compared with its end. It is the last one and gets
        // all remaining hours.
        const bool isInShift = shiftOrder[i] == Evening || (hasTo && hour >= from && hour < to);
        if (hasFrom && isInShift)
            return shiftOrder[i];
    }
    return {};
}

void checkCashierBooksAreOpen(const Callback<> &open, const Callback<QString> &closed)
{
    if (!isOptionOn("account", "accountCashierUse"))
        return open();
    auto *login = UserManager::sessionContext();
    const auto reportStatus = [=](const QVariant &areOpen) {
        const bool areClosed = areOpen.isValid() && !areOpen.isNull() && !areOpen.toBool();
        if (areClosed)
            closed(Language::text("books_are_closed"));
        else
            open();
    };
    // If the server can't say whether the cashier's books are closed, the user may continue. The server checks this
    // again when the payment is posted.
    const BackgroundCallScope backgroundScope({login, [open](const Fault &) { open(); }});
    AccountCashierLogFacadeService::findOpenCashierStatus(UserManager::getUserCode(), {login, reportStatus});
}
