#pragma once

#include "hotel/bill/bill.h"
#include "remote/remote.h"

struct MasterBill;

// Bills as the server lays them out and fills them.
namespace BillFacadeService {
inline constexpr auto destination = "billFacadeService";

// What a bill shows: the record that it is about, its code, a list for its rows with a condition, which may both be
// null, and named values.
template <class Answer, class... Rest>
using BillCall = Remote<Answer(QVariant dataId, QString billCode, TextOrNull list, TextOrNull condition,
                               QVariantMap parameters, Rest...)>;

// Pages as XML for a print view. They count from 0; without a last one (null) all that follow are meant.
inline constexpr BillCall<ROResult, int /*first*/, QVariant /*last*/, QString /*language*/> getXmlFormat{
    destination, "getXmlFormat"};
inline QVariant lastPage(int page) { return page > 0 ? QVariant(page) : QVariant(); }
inline constexpr BillCall<QByteArray, QString> getPdfFormat{destination, "getPdfFormat"},
    getWordFormat{destination, "getWordFormat"}, getExcelFormat{destination, "getExcelFormat"};

// A check-out bill that was corrected by hand. Its lines are asked for as plain columns; the edition gets an id.
inline constexpr Remote<QVariantList(QString statement)> listBillLines{destination, "listBillLines"};
inline constexpr Remote<QString(QVariantMap parameters, QVariantList lines)> saveBillEdition{destination,
                                                                                             "saveBillEdition"};

// Signatures. A pad shows the bill as PDF; the signed one is kept by the server, both of its page numbers are 0.
inline constexpr Remote<QByteArray(HotelIdTexts, QVariant dataId, QString billCode, TextOrNull list,
                                   TextOrNull condition, QVariantMap parameters, QString language)>
    getPdfDataWacom{destination, "getPdfDataWacom"};
inline constexpr Remote<void(MasterBill signature)> saveOrUpdatePhotoSign{destination, "saveOrUpdatePhotoSign",
                                                                          NoBusyMask};
inline constexpr BillCall<void, int, int, QString> saveToHardDisk{destination, "saveToHardDisk"};

inline constexpr Remote<void(BillPrintLog)> saveBillPrintLog{destination, "saveBillPrintLog"};
inline constexpr Remote<QVariantList(QString, QString, QString, QString)> listBillPrintLog{
    destination, "listBillPrintLog", NoBusyMask};

// Settings
inline constexpr Remote<void(BillPrinter)> saveData{destination, "saveData"}, updateData{destination, "updateData"},
    deleteData{destination, "deleteData"};
inline constexpr Remote<QVariant(BillPrinter)> loadData{destination, "loadData"};
inline constexpr Remote<QVariant(QString, QString)> getBillPrinterByBillCode{destination, "getBillPrinterByBillCode"};
inline constexpr Remote<void(BillSceneLink)> saveBillSceneLink{destination, "saveBillSceneLink"},
    updateBillSceneLink{destination, "updateBillSceneLink"};
inline constexpr Remote<QList<BillSceneLink>(BillSceneLink example)> listBillSceneLink{destination,
                                                                                       "listBillSceneLink"};
inline constexpr Remote<QVariantList()> getSceneCodeList{destination, "getSceneCodeList"};
inline constexpr Remote<void(HotelIds, QString billCode, QString templateCode)> updateBillDefineWithTemplate{
    destination, "updateBillDefineWithTemplate"};
inline constexpr Remote<QVariant(QString code)> getBillDefineByCode{destination, "getBillDefineByCode"};
} // namespace BillFacadeService
