#pragma once

#include "base/callback.h"
#include "base/value.h"

struct AccountDto;
struct FMasterDto;

// Prints a registration form, or shows an error. With `isAutomatic`, no dialog opens.
void printRegistrationForm(const FMasterDto &guest, bool isAutomatic = false);
// Prints the registration form of a guest whose stay is already stored. The form contains the server's current data,
// with the changes that the user has made since `loaded`.
void printRegistrationForm(const FMasterDto &guest, const FMasterDto &loaded);
// Prints `requestedCopies` receipts. By default, the number comes from the options of the hotel.
void printDepositReceipt(Num stay, Num line, std::optional<int> requestedCopies = {});
// Determines in which order the user can select bills. If the guests have checked out together, the bill of their
// common settlement comes first. A guest who has checked out alone usually has only one bill. Guests who are still in
// the house may already have settled a part, such as half of a couple's bill. The bill for this part comes last.
enum class CheckOutStatus { InHouse, CheckedOutAlone, CheckedOutTogether };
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
