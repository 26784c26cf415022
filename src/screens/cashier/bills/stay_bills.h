#pragma once

#include "base/callback.h"
#include "base/value.h"

struct AccountDto;
struct FMasterDto;

// Prints a registration form, or shows an error. With `isAutomatic`, no dialog opens.
void printRegistrationForm(const FMasterDto &guest, bool isAutomatic = false);
// Prints the registration form of a guest who is already registered. The form contains the server's current data, with
// the changes that the user has made since `loaded`.
void printRegistrationForm(const FMasterDto &guest, const FMasterDto &loaded);
// `wanted` is the number of copies, by default the hotel's setting.
void printDepositReceipt(Num stay, Num line, std::optional<int> wanted = {});
// Determines which bills are offered. A guest who checked out alone has one bill. For guests who checked out together,
// the bill of their common settlement is offered first. Guests who are still in the house may already have settled a
// part, such as half of a couple's bill.
enum class BilledGuests { InHouse, CheckedOutAlone, CheckedOutTogether };
// If there are several accounts or settlements, asks the user for which one to print the bill. `linked` and `sharers`
// contain accounts, separated by ",".
void printAccountBill(Num stay, const QString &linked, const QString &sharers, BilledGuests guests);
void printSettlementBill(Num stay, Num closeId, bool isAutomatic = false);
void printPastBill(Num stay);
// Fetches the data for the top of a bill, such as the guest's name and address.
void fetchBillHeader(const AccountDto &bill, const Callback<QVariantMap> &found);
