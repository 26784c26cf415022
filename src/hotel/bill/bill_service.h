#pragma once

#include "hotel/bill/bill.h"
#include "remote/remote.h"

struct MasterBill;

// The server creates the finished pages of each bill. This program only shows and prints them.
namespace BillFacadeService {
inline constexpr auto destination = "billFacadeService";

// The type of all requests for the pages of a bill. `dataId` is the id of the record that the bill is about, for
// example a stay. `list` and `condition` select the rows of the bill; both may be null. `parameters` are further values
// by name. `Rest` are the arguments that differ between the requests.
template <class Answer, class... Rest>
using BillCall = Remote<Answer(QVariant dataId, QString billCode, TextOrNull list, TextOrNull condition,
                               QVariantMap parameters, Rest...)>;

// Returns the pages from `first` to `last` as XML. The first page is 0. If `last` is null, the server decides how
// many pages it returns.
inline constexpr BillCall<ROResult, int /*first*/, QVariant /*last*/, QString /*language*/> getXmlFormat{
    destination, "getXmlFormat"};
// Converts a page number for the argument `last`: 0 means that none is given, which the server expects as null.
inline QVariant pageNumberOrNull(int page) { return page > 0 ? QVariant(page) : QVariant(); }

// For check-out bills that the user corrects before printing: listBillLines() returns the original lines as arrays, and
// saveBillEdition() saves the corrected ones and returns their id.
inline constexpr Remote<QVariantList(QString statement)> listBillLines{destination, "listBillLines"};
inline constexpr Remote<QString(QVariantMap parameters, QVariantList lines)> saveBillEdition{destination,
                                                                                             "saveBillEdition"};

// For bills that are signed on a signature pad. The pad shows the PDF from getPdfDataWacom(). saveToHardDisk() stores
// the signed bill on the server.
inline constexpr Remote<QByteArray(HotelIdTexts, QVariant dataId, QString billCode, TextOrNull list,
                                   TextOrNull condition, QVariantMap parameters, QString language)>
    getPdfDataWacom{destination, "getPdfDataWacom"};
inline constexpr Remote<void(MasterBill signature)> saveOrUpdatePhotoSign{destination, "saveOrUpdatePhotoSign",
                                                                          NoBusyMask};
inline constexpr BillCall<void, int /*always 0*/, int /*always 0*/, QString /*language*/> saveToHardDisk{
    destination, "saveToHardDisk"};

inline constexpr Remote<void(BillPrintLog)> saveBillPrintLog{destination, "saveBillPrintLog"};

// Settings: the printers of a bill, the parts of the program that offer it, and its template.
inline constexpr Remote<void(BillPrinter)> saveData{destination, "saveData"}, updateData{destination, "updateData"},
    deleteData{destination, "deleteData"};
inline constexpr Remote<QVariant(BillPrinter)> loadData{destination, "loadData"};
inline constexpr Remote<void(BillSceneLink)> saveBillSceneLink{destination, "saveBillSceneLink"},
    updateBillSceneLink{destination, "updateBillSceneLink"};
inline constexpr Remote<void(HotelIds, QString billCode, QString templateCode)> updateBillDefineWithTemplate{
    destination, "updateBillDefineWithTemplate"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr BillCall<QByteArray, QString /*language*/> getPdfFormat{destination, "getPdfFormat"},
    getWordFormat{destination, "getWordFormat"}, getExcelFormat{destination, "getExcelFormat"};
inline constexpr Remote<QVariantList(QString, QString, QString, QString)> listBillPrintLog{
    destination, "listBillPrintLog", NoBusyMask};
inline constexpr Remote<QVariant(QString billCode, QString)> getBillPrinterByBillCode{destination,
                                                                                      "getBillPrinterByBillCode"};
inline constexpr Remote<QList<BillSceneLink>(BillSceneLink searchCriteria)> listBillSceneLink{destination,
                                                                                              "listBillSceneLink"};
inline constexpr Remote<QVariantList()> getSceneCodeList{destination, "getSceneCodeList"};
inline constexpr Remote<QVariant(QString code)> getBillDefineByCode{destination, "getBillDefineByCode"};
} // namespace BillFacadeService
