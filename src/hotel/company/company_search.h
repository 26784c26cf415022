#pragma once

#include "base/callback.h"

struct FMasterDto;

namespace MivoUtil {

// Returns the SQL condition for a search for companies. `categoryLetters` limits the search: "AC" finds travel agents
// ("A") and companies ("C"), and an empty text finds all. Set `isForNewBookings` if the company is going to get new
// bookings. Then, depending on the hotel's settings, only companies with a valid contract are found.
QString companySearchCondition(const QString &categoryLetters, const QString &searchText, bool isGroupSearch,
                               bool isForNewBookings = true);

// Returns " OR b.name2 LIKE ..." for a search by name. Returns nothing if the program is used in Chinese, because the
// English name isn't shown then.
QString englishCompanyNameCondition(const QString &searchText);

// Returns the SQL condition for the companies that this hotel can see. Every search for companies needs it. With
// `isGroupSearch`, the companies of the hotel group are searched instead of the hotel's own.
QString companyIsGroupSearchFilterSql(bool isGroupSearch = false);

// Passes the name of the company, or an empty one if it is unknown.
void fetchCompanyName(const QString &id, const Callback<QString> &name);
// Passes the name of the company that the stay belongs to. Fetches it from the server if the stay only contains the
// company's number.
void fetchCompanyName(const FMasterDto &stay, const Callback<QString> &name);

} // namespace MivoUtil
