#pragma once

#include "base/callback.h"
#include "base/value.h"

struct AccountDto;
struct FMasterDto;

// Prints a registration form, or shows an error. With `isAutomatic`, no dialog opens.
void printRegistrationForm(const FMasterDto &guest, bool isAutomatic = false);
// Prints the registration form of a guest whose stay is already stored. The form contains the server's current data,
// with the changes that the user has made since `loaded`.
void printCurrentRegistrationForm(const FMasterDto &guest, const FMasterDto &loaded);
// Prints `requestedCopies` receipts for a payment. `line` is the payment's id in the folio, the list of the guest's
// charges and payments. By default, the number of receipts comes from the options of the hotel.
void printDepositReceipt(Num stay, Num line, std::optional<int> requestedCopies = {});
// Determines which bills the user can select, and in which order. A settlement has closed some or all charges of a
// stay, together with the payments for them, and has a bill of its own.
enum class CheckOutStatus {
    InHouse,           // settlements come last, such as one for half of a couple's bill
    LeftAsOnlyGuest,   // a single settlement isn't offered, because it is the bill of the whole stay
    LeftAsOneOfSeveral // settlements come first, because one of them is probably the guests' common bill
};
// Prints a bill of a stay. If the stay has several accounts or settlements, asks the user to select one.
// `linkedAccounts` contains the accounts of linked rooms, `sharerAccounts` those of other guests in the room, separated
// by ",".
void printStayBill(Num stay, const QString &linkedAccounts, const QString &sharerAccounts,
                   CheckOutStatus checkOutStatus);
void printSettlementBill(Num stay, Num closeId, bool isAutomatic = false);
void printArchivedStayBill(Num stay);
// Returns the parameters for a bill with folio lines. `settlementId` is empty if the lines aren't of one settlement.
QVariantMap folioBillParameters(const QString &settlementId);
// Fetches the data for the top of a bill, such as the guest's name and address.
void fetchBillHeader(const AccountDto &bill, const Callback<QVariantMap> &found);
