#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"
#include "remote/remote.h"

// The shift in which a cashier works, and how it is opened at a login.
struct AccountCashier : EntityInfo
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.entity")
    FIELD(QDateTime, bizDate)
    FIELDS(int, , cashier, openTimes)
    FIELD(QString, openUser, QStringLiteral(""))
    FIELD(Money, openAmount, 0)
    FIELD(QDateTime, openDatetime)
    FIELD(QString, closeUser) // the password while a shift is opened
    FIELD(QDateTime, closeDatetime)
    FIELDS(Money, , closeAmount, closeCash)
};

// Positions in the list of shifts.
enum Shift { Morning, Middle, Evening, Night };
Shift shiftAt(int hour);
// By the hotel's own hours, "1|7;7|13;13|19;19|1" for night, morning, middle and evening; none when none of them fits.
std::optional<Shift> shiftAt(int hour, const QString &hours);

namespace AccountSubFacadeService {
inline constexpr auto destination = "accountSubFacade";
// Answers the text "login_success" in the language of the request.
inline constexpr Remote<QString(AccountCashier shift)> openAccount{destination, "openAccount"};
} // namespace AccountSubFacadeService

namespace FAccountSubFacadeService {
inline constexpr auto destination = "fAccountSubFacade";
inline constexpr Remote<QString(AccountCashier shift, QString passwordMode)> openAccountWithPwdMode{
    destination, "openAccountWithPwdMode"};
} // namespace FAccountSubFacadeService

// Whether a cashier's books are open, so that he may post to accounts. The names are spelt so.
namespace AccountCashierLogFacadeService {
inline constexpr auto destination = "accountCashierLogFacadeService";
inline constexpr Remote<QVariant(HotelIds, QString user)> findOpenCashierStatus{destination, "findOpenCashierStatus"};
// Yes, no, or null for unknown. A shift travels as the text of its number.
inline constexpr Remote<void(HotelIds, QString user, QString workStation, QString shift, QDateTime bizDate)>
    updateOpenCahsier{destination, "updateOpenCahsier"}, updateCloseCahsier{destination, "updateCloseCahsier"};
// Fails for a wrong password.
inline constexpr Remote<void(HotelIds, QString user, QString password)> checkUserPassword{destination,
                                                                                          "checkUserPassword"};
} // namespace AccountCashierLogFacadeService

// Nothing is posted while the user's books are closed, which a colleague may have done since. So no money is taken.
void checkBooksOpen(const Callback<> &open, const Callback<QString> &closed);
