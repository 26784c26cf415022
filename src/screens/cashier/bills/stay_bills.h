#pragma once

#include "base/callback.h"
#include "base/value.h"

struct AccountDto;
struct FMasterDto;

// What is printed of a stay, each on the bills of its scene.

// The registration form of a guest; tells why when it can't be printed. What prints by itself asks nobody.
void printRegistrationForm(const FMasterDto &guest, bool byItself = false);
// The same for who is here for longer: as the hotel has them by now, with what was typed since they were loaded.
void printRegistrationForm(const FMasterDto &guest, const FMasterDto &loaded);
// The receipt for a deposit: as often as the hotel wants it, or the user.
void printDepositReceipt(Num stay, Num line, std::optional<int> wanted = {});
// Who has left alone with one settlement has one bill; who left together finds that one first. In the house it may have
// paid a part, such as one half of a couple's bill.
enum class BilledGuests { InHouse, CheckedOutAlone, CheckedOutTogether };
// Which accounts or settlement, where there are several, and then the bill. Accounts are separated by ",".
void printAccountBill(Num stay, const QString &linked, const QString &sharers, BilledGuests guests);
// What was settled at one time.
void printSettlementBill(Num stay, Num closeId, bool byItself = false);
// One of the settlements of a stay that is over.
void printPastBill(Num stay);
// What stands at the head of a bill, as the server knows it: of an account and one of its lines or settlements.
void fetchBillHeader(const AccountDto &bill, const Callback<QVariantMap> &found);
