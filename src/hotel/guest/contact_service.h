#pragma once

#include "remote/remote.h"

struct Contact;

// The hotel's own address book.
namespace CommonFacadeService {
inline constexpr auto destination = "commonFacadeService";
// Returns the first matching entry.
inline constexpr Remote<std::optional<Contact>(Contact searchCriteria)> loadData{destination, "loadData", ReadOnly};
inline constexpr Remote<void(Contact)> saveData{destination, "saveData"}, deleteData{destination, "deleteData"};
} // namespace CommonFacadeService
