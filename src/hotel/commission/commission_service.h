#pragma once

#include "remote/remote.h"

struct CmsList;
struct CmsPay;
struct CodeCms;
struct CodeCmsDetail;

namespace CmsCoodeFacadeService { // "Coode" means "code"
inline constexpr auto destination = "codeCmsFacadeService";

// Requests for commission codes and their rules.
inline constexpr Remote<QList<CodeCms>(CodeCms searchCriteria)> listCodeCms{destination, "listCodeCms"};
inline constexpr Remote<std::optional<CodeCms>(HotelIds, QString code)> findCodeCmsByCode{
    destination, "findCodeCmsByCode"}; // not called by this program
inline constexpr Remote<QList<CodeCmsDetail>(QString code)> listCodeCmsDetailByCode{destination,
                                                                                    "listCodeCmsDetailByCode"};
inline constexpr Remote<CodeCms(CodeCms)> saveOrUpdateCodeCms{destination, "saveOrUpdateCodeCms"};
inline constexpr Remote<void(CodeCms)> deleteCodeCms{destination, "deleteCodeCms"};
inline constexpr Remote<void(CodeCmsDetail)> saveOrUpdateCodeCmsDetail{destination, "saveOrUpdateCodeCmsDetail"},
    deleteCodeCmsDetail{destination, "deleteCodeCmsDetail"};

// Requests for commission records and their payments. In the lists, `first` is the index of the first row to return.
inline constexpr Remote<Container(CmsList searchCriteria, QDateTime begin, QDateTime end, int first, int size)>
    listCmsList{destination, "listCmsList", NoBusyMask};
// The same request as listCmsList, but the window shows that it is busy. For users who wait for the result.
inline constexpr decltype(listCmsList) listCmsListWithBusyMask{destination, "listCmsList"};
inline constexpr Remote<void(CmsList)> saveOrUpdateCmsList{destination, "saveOrUpdateCmsList"};
inline constexpr Remote<void(QList<CmsList>)> saveOrUpdateCmsListList{destination, "saveOrUpdateCmsListList"};
inline constexpr Remote<Container(CmsPay searchCriteria, int first, int size)> listCmsPay{destination, "listCmsPay"};
// Saves a payment for the commission records with these ids, which are separated by commas. To cancel a payment, send
// it with the state "X" and without ids.
inline constexpr Remote<void(TextOrNull records, CmsPay)> cmsListPay{destination, "cmsListPay"};
} // namespace CmsCoodeFacadeService
