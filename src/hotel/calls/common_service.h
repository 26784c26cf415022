#pragma once

#include "base/entity.h"
#include "remote/remote.h"

// Lists that the server defines by code. A condition is SQL text over the list's columns: text that somebody typed
// enters it through sqlLiteral() only.
namespace FCommonFacadeService {
inline constexpr auto destination = "superFCommonFacadeService";
inline constexpr Remote<QVariantList(HotelIds, QString list, TextOrNull condition)> listBySyslistMeta{
    destination, "listBySyslistMeta"};
// Page number and page size travel as texts, the first page is "1".
inline constexpr Remote<Container(HotelIds, QString list, QString page, QString size, QString condition)>
    findBizObjBySyslistMetaCode{destination, "findBizObjBySyslistMetaCode", NoBusyMask};
inline constexpr Remote<QVariantList(QString procedure, QVariantList arguments)> listByFunction{destination,
                                                                                                "listByFunction"};
inline constexpr Remote<QVariantList(QString statement)> listBySql{destination, "listBySql"};
} // namespace FCommonFacadeService
