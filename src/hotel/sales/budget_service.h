#pragma once

#include "remote/remote.h"

struct Budget;
struct BudgetDto;
struct BudgetEnter;
struct BudgetEnterDto;
struct BudgetTarget;

namespace BudgetFacadeService {
inline constexpr auto destination = "budgetFacadeService";

// Requests for budget items.
inline constexpr Remote<QList<BudgetEnter>(BudgetEnter searchCriteria)> findBudgetEnter{destination, "findBudgetEnter"};
inline constexpr Remote<QList<BudgetEnterDto>(BudgetEnter searchCriteria)> listBudgetEnterTree{destination,
                                                                                               "listBudgetEnterTree"};
// Add or delete an item that the hotel has defined.
inline constexpr Remote<void(BudgetEnter)> saveBudgetMessage{destination, "saveBudgetMessage"},
    deleteBudgetEnter{destination, "deleteBudgetEnter"};

// Requests for budget values. listBudgetValues() returns those of all items, and findBudgetValuesByParam() is for a
// search. `month` is "0" for January.
inline constexpr Remote<QList<BudgetDto>(QString alwaysEmpty, QString item, QString year, QString inputType,
                                         bool alwaysTrue)>
    listBudgetValues{destination, "listBudgetValues"};
inline constexpr Remote<QList<BudgetDto>(QString alwaysEmpty, QString item, QString year, QString inputType)>
    findBudgetValuesByParam{destination, "findBudgetValuesByParam"};
inline constexpr Remote<QList<BudgetDto>(QString alwaysEmpty, QString itemCode, QString year, QString month,
                                         bool alwaysTrue)>
    listBudgetValuesByMonth{destination, "listBudgetValuesByMonth"};
// Save a value of an item that the hotel has defined, or of an item of the daily report.
inline constexpr Remote<void(BudgetEnter)> saveOrUpdateBudgetEnter{destination, "saveOrUpdateBudgetEnter"};
inline constexpr Remote<void(Budget)> saveOrUpdateBudget{destination, "saveOrUpdateBudget"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QList<BudgetEnter>(BudgetEnter searchCriteria)> listBudgetEnter{destination, "listBudgetEnter"};
inline constexpr Remote<QVariantList(QString, QString, bool)> listNormalBudget{destination, "listNormalBudget"};
inline constexpr Remote<QVariantList(QString, QString, QString, bool)> listNormalBudgetMonth{destination,
                                                                                             "listNormalBudgetMonth"};
inline constexpr Remote<QVariantList(QString, bool)> listRepJourBudget{destination, "listRepJourBudget"};
inline constexpr Remote<QVariantList(QString, QString, bool)> listRepJourBudgetMonth{destination,
                                                                                     "listRepJourBudgetMonth"};
inline constexpr Remote<QVariant(QString, QString, QString)> listBudgetByCode{destination, "listBudgetByCode"};
inline constexpr Remote<QVariant(QString, QString, QString, bool, Num, Num)> exportToExcel{destination, "exportToExcel",
                                                                                           ReadOnly};
inline constexpr Remote<QVariant(QByteArray)> importFromExcel{destination, "importFromExcel"};
inline constexpr Remote<QVariant(BudgetTarget, Num, Num)> findBudgetTargetByQuery{destination,
                                                                                  "findBudgetTargetByQuery"};
inline constexpr Remote<QVariant(QString, QString, QString)> deleteBudgetTargetById{destination,
                                                                                    "deleteBudgetTargetById"},
    findBudgetTargetById{destination, "findBudgetTargetById"}, listBudgetTargetDto{destination, "listBudgetTargetDto"};
inline constexpr Remote<void(BudgetTarget)> saveOrUpdateBudgetTarget{destination, "saveOrUpdateBudgetTarget"};
inline constexpr Remote<QList<BudgetTarget>(BudgetTarget searchCriteria)> listBudgetTarget{destination,
                                                                                           "listBudgetTarget"};
inline constexpr Remote<void(QString, QString, QVariantList, QString)> saveBudgetTargetDto{destination,
                                                                                           "saveBudgetTargetDto"};
} // namespace BudgetFacadeService
