#pragma once

#include "remote/remote.h"

struct CmsList;
struct CmsPay;
struct CodeCms;
struct CodeCmsDetail;

namespace CmsCoodeFacadeService {
inline constexpr auto destination = "codeCmsFacadeService";

// Codes and their rules
inline constexpr Remote<QList<CodeCms>(CodeCms example)> listCodeCms{destination, "listCodeCms"};
inline constexpr Remote<std::optional<CodeCms>(HotelIds, QString code)> findCodeCmsByCode{destination,
                                                                                          "findCodeCmsByCode"};
inline constexpr Remote<QList<CodeCmsDetail>(QString code)> listCodeCmsDetailByCode{destination,
                                                                                    "listCodeCmsDetailByCode"};
inline constexpr Remote<CodeCms(CodeCms)> saveOrUpdateCodeCms{destination, "saveOrUpdateCodeCms"};
inline constexpr Remote<void(CodeCms)> deleteCodeCms{destination, "deleteCodeCms"};
inline constexpr Remote<void(CodeCmsDetail)> saveOrUpdateCodeCmsDetail{destination, "saveOrUpdateCodeCmsDetail"},
    deleteCodeCmsDetail{destination, "deleteCodeCmsDetail"};

// Records and payments; rows count from 0.
inline constexpr Remote<Container(CmsList example, QDateTime begin, QDateTime end, int first, int size)> listCmsList{
    destination, "listCmsList", NoBusyMask};
// For what the user waits for.
inline constexpr decltype(listCmsList) listCmsListWithBusyMask{destination, "listCmsList"};
inline constexpr Remote<void(CmsList)> saveOrUpdateCmsList{destination, "saveOrUpdateCmsList"};
inline constexpr Remote<void(QList<CmsList>)> saveOrUpdateCmsListList{destination, "saveOrUpdateCmsListList"};
inline constexpr Remote<Container(CmsPay example, int first, int size)> listCmsPay{destination, "listCmsPay"};
// Pays the records with these ids, separated by commas; a payment with the state "X" and no ids is cancelled.
inline constexpr Remote<void(TextOrNull records, CmsPay)> cmsListPay{destination, "cmsListPay"};
} // namespace CmsCoodeFacadeService
