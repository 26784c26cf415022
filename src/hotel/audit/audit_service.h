#pragma once

#include "remote/remote.h"

struct AuditProcess;
struct AuditResultDto;
struct AuditStep;
struct BizMonth;
struct JieDaiDto;

// The end of the business day. Some names are spelt so.
namespace FAuditFacadeService {
inline constexpr auto destination = "auditFacadeService";

// Reports are made again process by process. "2" and "3" allow it, "1" says that the audit runs.
inline constexpr Remote<QString()> findAuditReportStatus{destination, "findAuditReportStatus"};
inline constexpr Remote<QList<AuditProcess>(QString workStation)> findAuditProcessesForReport{
    destination, "findAuditProcessesForReport"},
    findAuditProcessesForAllReport{destination, "findAuditProcessesForAllReport"};
inline constexpr Remote<void(QList<AuditProcess>)> updateAuditProcessesOrder{destination, "updateAuditProcessesOrder"};
// A fault "6999" names the seconds after which the same is asked again.
inline constexpr Remote<AuditProcess(Num process)> updateReportAuditProcess{destination, "updateReportAuditProcess",
                                                                            NoBusyMask},
    updateAuditProcess{destination, "updateAuditProcess", NoBusyMask};
inline constexpr Remote<QDateTime()> updateReportAuditProcessDone{destination, "updateReportAuditProcessDone"};

// Whether the day can be closed at this workstation, and what has to be settled before.
inline constexpr Remote<AuditResultDto(QString workStation)> findAuditStepsForAudit{destination,
                                                                                    "findAuditStepsForAudit"};
// Begins there, or goes on.
inline constexpr Remote<QList<AuditProcess>(QString workStation)> findAuditProcessesForAudit{
    destination, "findAuditProcessesForAudit", NoBusyMask};
inline constexpr Remote<QList<AuditStep>()> findAuditSteps{destination, "findAuditSteps"};
// Answers the new day.
inline constexpr Remote<QDateTime()> updateBizDate{destination, "updateBizDate", NoBusyMask};
inline constexpr Remote<QVariant()> checkRoomCharge{destination, "checkRoomCharge"},
    countNoLeave{destination, "countNoLeave"}, countInfoMissing{destination, "countInfoMissing"};
inline constexpr Remote<QVariant(Num, Num, QDateTime, QString, QString, QString)> countNoArrByRmnum{
    destination, "countNoArrByRmnum"};

// What the checks list
inline constexpr auto checksDestination = "fAuditFacadeService";
inline constexpr Remote<void(HotelIds, QVariantList stays)> noshowAndSettleNoArrCredit{checksDestination,
                                                                                       "noshowAndSettleNoArrCredit"},
    extendNoArrCredit{checksDestination, "extendNoArrCredit"};
inline constexpr Remote<QVariantList(HotelIds)> findNoArrCredit{checksDestination, "findNoArrCredit"},
    findCheckOutWithAccount{checksDestination, "findCheckOutWithAccount"},
    findNightAuditMasterNoArrAudit{checksDestination, "findNightAuditMasterNoArrAudit"},
    findMessageNotConvey{checksDestination, "findMessageNotConvey"},
    findGuestProfileNoAddr{checksDestination, "findGuestProfileNoAddr"},
    findCompanyProfileNoAddr{checksDestination, "findCompanyProfileNoAddr"},
    findDeletingProfiles{checksDestination, "findDeletingProfiles"},
    findMasterNoLeave{checksDestination, "findMasterNoLeave"},
    MasterPartTimeLeave{checksDestination, "MasterPartTimeLeave"},
    findMasterInfoMissing{checksDestination, "findMasterInfoMissing"},
    findMasterIdnoMissing{checksDestination, "findMasterIdnoMissing"},
    findCheckAccountDeposit{checksDestination, "findCheckAccountDeposit"},
    findMasterCancel{checksDestination, "findMasterCancel"};
inline constexpr Remote<QVariant()> getRmPostFirst{checksDestination, "getRmPostFirst"},
    getRmPostSecond{checksDestination, "getRmPostSecond"};

inline constexpr auto accountsDestination = "accountSubFacade";
inline constexpr Remote<void()> rebuildAllAccnt{accountsDestination, "rebuildAllAccnt"};
inline constexpr Remote<void(HotelIds, QString stays)> rebuldAccntByMasterIds{accountsDestination,
                                                                              "rebuldAccntByMasterIds"};
} // namespace FAuditFacadeService

// Figures of a day or month, and operations on accounts that somebody has to pass.
namespace AuditFacadeService {
inline constexpr auto destination = "auditFacadeService";
// Of "2024-05-01 00:00:00", for the day "D" or its month "M".
inline constexpr Remote<JieDaiDto(QString date, QString period, QString hotel)> updateGetJieDaiDto{
    destination, "updateGetJieDaiDto", ReadOnly};
inline constexpr Remote<QVariant(Num, Num, QDateTime)> findBizDateByDate{destination, "findBizDateByDate"};
// State "R" asked for, "T" passed, "F" refused.
inline constexpr Remote<QVariantList(HotelIds, QDateTime from, QDateTime to, QString state, QString operatedBy,
                                     QString passedBy, QString accntType, QString type)>
    listAccountDealRecord{destination, "listAccountDealRecord"};
// Kind "1" decides, "2" asks again. The ids are those of the first row.
inline constexpr Remote<void(HotelIds, QStringList rows, QString state, QString kind, QString remark)>
    updateAccountDealRecord{destination, "updateAccountDealRecord"};
} // namespace AuditFacadeService

namespace BizMonthFacadeService {
inline constexpr auto destination = "superBizMonthFacadeService";
inline constexpr Remote<QList<BizMonth>(HotelIds, Num year)> findBizMonths{destination, "findBizMonths"};
inline constexpr Remote<QVariantList()> findYearsDistinct{destination, "findYearsDistinct"},
    findBizMonthsByMaxYear{destination, "findBizMonthsByMaxYear"};
inline constexpr Remote<void(BizMonth, bool)> updateBizMonthsByEndDate{destination, "updateBizMonthsByEndDate"};
inline constexpr Remote<void(BizMonth)> updateBizMonth{destination, "updateBizMonth"};
inline constexpr Remote<void()> saveNextYearBizMonth{destination, "saveNextYearBizMonth"};
inline constexpr Remote<void(Num)> deleteBizMonths{destination, "deleteBizMonths"};
} // namespace BizMonthFacadeService
