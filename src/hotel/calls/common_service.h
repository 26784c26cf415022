#pragma once

#include "base/entity.h"
#include "remote/remote.h"

// Queries that the server stores under a name, for example "list_hmaster_f" for the house accounts. `condition` is an
// SQL condition on the columns of the result. To prevent SQL injection, pass user input through quoteSqlText() or
// bindSqlValues().
namespace FCommonFacadeService {
inline constexpr auto destination = "superFCommonFacadeService";
inline constexpr Remote<QVariantList(HotelIds, QString list, TextOrNull condition)> listBySyslistMeta{
    destination, "listBySyslistMeta"};
// `page` and `size` (rows per page) are numbers in text form. The first page is "1".
inline constexpr Remote<Container(HotelIds, QString list, QString page, QString size, QString condition)>
    findBizObjBySyslistMetaCode{destination, "findBizObjBySyslistMetaCode", NoBusyMask};
// Runs a procedure that is stored on the server.
inline constexpr Remote<QVariantList(QString procedure, QVariantList arguments)> listByFunction{destination,
                                                                                                "listByFunction"};
inline constexpr Remote<QVariantList(QString statement)> listBySql{destination, "listBySql"};
} // namespace FCommonFacadeService
