#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "remote/remote.h"

// A cashier's shift. Also the request that opens one.
struct AccountCashier : EntityInfo
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.entity")
    FIELD(QDateTime, bizDate)
    FIELD(int, cashier)   // not a person, but the number of the shift, from 1 to 4
    FIELD(int, openTimes) // set by the server, like the amounts
    FIELD(QString, openUser, QStringLiteral(""))
    FIELD(Money, openAmount, 0)
    FIELD(QDateTime, openDatetime)
    FIELD(QString, closeUser) // in the request that opens a shift, the server expects the user's password here
    FIELD(QDateTime, closeDatetime)
    FIELDS(Money, closeAmount, closeCash)
};

// The values are the indexes in the list of shifts from which the user selects one at the login.
enum Shift { Morning, Afternoon, Evening, Night };
// Returns the shift in the usual timetable, for hotels without their own.
Shift shiftAt(int hour);
// Finds the shift in the hotel's own timetable, such as "1|7;7|13;13|19;19|1". It contains the hours at which the
// night, morning, afternoon and evening shifts begin and end. Returns nothing if no shift matches.
std::optional<Shift> shiftAt(int hour, const QString &timetable);

namespace AccountSubFacadeService {
inline constexpr auto destination = "accountSubFacade";
// Opens a shift. Returns the message "login_success", translated to the user's language.
inline constexpr Remote<QString(AccountCashier shift)> openAccount{destination, "openAccount"};
} // namespace AccountSubFacadeService

namespace FAccountSubFacadeService {
inline constexpr auto destination = "fAccountSubFacade";
// Like openAccount(), but after a login by QR code. `passwordMode` is always "1".
inline constexpr Remote<QString(AccountCashier shift, QString passwordMode)> openAccountWithPwdMode{
    destination, "openAccountWithPwdMode"};
} // namespace FAccountSubFacadeService

// In some hotels, cashiers have to "open their books" at the start of a shift. They can't post anything to an account
// after the books were closed. The misspelled names are defined by the server.
namespace AccountCashierLogFacadeService {
inline constexpr auto destination = "accountCashierLogFacadeService";
// Returns whether the user's books are open, or null if that is unknown.
inline constexpr Remote<QVariant(HotelIds, QString user)> findOpenCashierStatus{destination, "findOpenCashierStatus"};
// Open and close the user's books.
inline constexpr Remote<void(HotelIds, QString user, QString workStation, QString shift, QDateTime bizDate)>
    updateOpenCahsier{destination, "updateOpenCahsier"}, updateCloseCahsier{destination, "updateCloseCahsier"};
// Fails if the password is wrong.
inline constexpr Remote<void(HotelIds, QString user, QString password)> checkUserPassword{destination,
                                                                                          "checkUserPassword"};
} // namespace AccountCashierLogFacadeService

// To be called before the guest pays. Calls `closed` with an error text if the user's books are closed, because the
// server would refuse to post the payment.
void checkCashierBooksAreOpen(const Callback<> &open, const Callback<QString> &closed);
