#pragma once

#include "remote/remote.h"

// What card terminals did, and for which settlement. Ids are texts in lists: those of the pre-authorisations that were
// taken, and those of the slips that were signed.
namespace FyFacadeService {
inline constexpr auto destination = "fyFacadeService";
inline constexpr Remote<void(QStringList accredits, QStringList signs, Num line, bool closed)> updateMisposConfig{
    destination, "updateMisposConfig"};
// The last argument is true.
inline constexpr Remote<void(QStringList accredits, Num closeId, bool)> updateAccreditCloseId{destination,
                                                                                              "updateAccreditCloseId"};
inline constexpr Remote<void(QStringList signs, Num closeId, bool)> updateSignCloseId{destination, "updateSignCloseId"},
    updateArSignCloseId{destination, "updateArSignCloseId"};
inline constexpr Remote<void(QStringList, QString)> updateSignCreditId{destination, "updateSignCreditId"},
    updateSignCreditCancelId{destination, "updateSignCreditCancelId"},
    updateSignCreditFinishId{destination, "updateSignCreditFinishId"};

// Taking a settlement back: see CardReversal.
inline constexpr Remote<QVariantList(QString closeId)> listAcountPayByCloseId{destination, "listAcountPayByCloseId"};
inline constexpr Remote<QVariantList(QStringList lines)> listAcountPayByAccountId{destination,
                                                                                  "listAcountPayByAccountId"};
inline constexpr Remote<void(QString transaction)> updateCancelAccount{destination, "updateCancelAccount"},
    updateCancelAccredit{destination, "updateCancelAccredit"};
inline constexpr Remote<QVariant(QString, bool)> undoConsume{destination, "undoConsume"};
inline constexpr Remote<QVariant(QStringList)> undoAccreditFinish{destination, "undoAccreditFinish"};
inline constexpr Remote<QVariant(QString)> findFy8385DealReport{destination, "findFy8385DealReport"};
} // namespace FyFacadeService
