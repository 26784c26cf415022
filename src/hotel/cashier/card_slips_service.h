#pragma once

#include "remote/remote.h"

// Links card transactions with the settlements that they belong to. `accredits` are the ids of pre-authorisations that
// were charged, and `signs` are the ids of signed slips.
namespace FyFacadeService {
inline constexpr auto destination = "fyFacadeService";
// Links them with an account line. `closed`: the line is already settled.
inline constexpr Remote<void(QStringList accredits, QStringList signs, Num line, bool closed)> updateMisposConfig{
    destination, "updateMisposConfig"};
inline constexpr Remote<void(QStringList accredits, Num closeId, bool alwaysTrue)> updateAccreditCloseId{
    destination, "updateAccreditCloseId"};
inline constexpr Remote<void(QStringList signs, Num closeId, bool alwaysTrue)> updateSignCloseId{destination,
                                                                                                 "updateSignCloseId"},
    updateArSignCloseId{destination, "updateArSignCloseId"};
inline constexpr Remote<void(QStringList, QString)> updateSignCreditId{destination, "updateSignCreditId"},
    updateSignCreditCancelId{destination, "updateSignCreditCancelId"},
    updateSignCreditFinishId{destination, "updateSignCreditFinishId"};

// Card transactions that are reversed together with a settlement; see RequiredCardReversals.
inline constexpr Remote<QVariantList(QString closeId)> listAcountPayByCloseId{destination, "listAcountPayByCloseId"};
inline constexpr Remote<QVariantList(QStringList lines)> listAcountPayByAccountId{destination,
                                                                                  "listAcountPayByAccountId"};
inline constexpr Remote<void(QString transaction)> updateCancelAccount{destination, "updateCancelAccount"},
    updateCancelAccredit{destination, "updateCancelAccredit"};
inline constexpr Remote<QVariant(QString, bool)> undoConsume{destination, "undoConsume"};
inline constexpr Remote<QVariant(QStringList)> undoAccreditFinish{destination, "undoAccreditFinish"};
inline constexpr Remote<QVariant(QString)> findFy8385DealReport{destination, "findFy8385DealReport"};
} // namespace FyFacadeService
