#pragma once

#include "remote/remote.h"

// Links card transactions with the settlements that they belong to. `accredits` are the ids of pre-authorisations that
// were charged, and `signs` are the ids of signed slips.
namespace FyFacadeService {
inline constexpr auto destination = "fyFacadeService";
// Links them with an account line.
inline constexpr Remote<void(QStringList accredits, QStringList signs, Num line, bool isLineSettled)>
    updateMisposConfig{destination, "updateMisposConfig"};
// Link them with a settlement, whose number is `closeId`.
inline constexpr Remote<void(QStringList accredits, Num closeId, bool alwaysTrue)> updateAccreditCloseId{
    destination, "updateAccreditCloseId"};
inline constexpr Remote<void(QStringList signs, Num closeId, bool alwaysTrue)> updateSignCloseId{destination,
                                                                                                 "updateSignCloseId"};

// Lists the card transactions of a settlement. They have to be reversed before the settlement is reversed.
inline constexpr Remote<QVariantList(QString closeId)> listAcountPayByCloseId{destination, "listAcountPayByCloseId"};
// Tell the server that a terminal has reversed a payment, or a pre-authorisation that was charged.
inline constexpr Remote<void(QString transaction)> updateCancelAccount{destination, "updateCancelAccount"},
    updateCancelAccredit{destination, "updateCancelAccredit"};

// The server also offers the following methods. This program doesn't call them.
inline constexpr Remote<void(QStringList signs, Num closeId, bool alwaysTrue)> updateArSignCloseId{
    destination, "updateArSignCloseId"};
inline constexpr Remote<void(QStringList, QString)> updateSignCreditId{destination, "updateSignCreditId"},
    updateSignCreditCancelId{destination, "updateSignCreditCancelId"},
    updateSignCreditFinishId{destination, "updateSignCreditFinishId"};
inline constexpr Remote<QVariantList(QStringList lines)> listAcountPayByAccountId{destination,
                                                                                  "listAcountPayByAccountId"};
inline constexpr Remote<QVariant(QString, bool)> undoConsume{destination, "undoConsume"};
inline constexpr Remote<QVariant(QStringList)> undoAccreditFinish{destination, "undoAccreditFinish"};
inline constexpr Remote<QVariant(QString)> findFy8385DealReport{destination, "findFy8385DealReport"};
} // namespace FyFacadeService
