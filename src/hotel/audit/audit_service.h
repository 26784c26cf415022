#pragma once

#include "remote/remote.h"

struct AuditProcess;
struct AuditResultDto;
struct AuditStep;
struct BizMonth;
struct JieDaiDto;

// Requests for closing the business day. The misspelled names are defined by the server.
namespace FAuditFacadeService {
inline constexpr auto destination = "auditFacadeService";

inline constexpr Remote<QString()> findAuditReportStatus{destination, "findAuditReportStatus"};
// Explain the status that findAuditReportStatus() returns.
inline bool isDayBeingClosed(const QString &status) { return status == u"1"; }
inline bool canRebuildReports(const QString &status) { return status == u"2" || status == u"3"; }
// Processes that compute reports. The first request returns those that were selected to run again, and haven't run yet.
// The second one returns all of them, so that the user can select some.
inline constexpr Remote<QList<AuditProcess>(QString workStation)> findAuditProcessesForReport{
    destination, "findAuditProcessesForReport"},
    findAuditProcessesForAllReport{destination, "findAuditProcessesForAllReport"};
inline constexpr Remote<void(QList<AuditProcess>)> updateAuditProcessesOrder{destination, "updateAuditProcessesOrder"};
// Run a process that computes reports again, or one that closes the day. If it can't run yet, the request fails with
// the fault code "6999", and the fault's detail is the number of seconds to wait before the next attempt.
inline constexpr Remote<AuditProcess(Num process)> updateReportAuditProcess{destination, "updateReportAuditProcess",
                                                                            NoBusyMask},
    updateAuditProcess{destination, "updateAuditProcess", NoBusyMask};
// Called after the last process. Returns when the reports were completed.
inline constexpr Remote<QDateTime()> updateReportAuditProcessDone{destination, "updateReportAuditProcessDone"};

// Returns whether this workstation can close the day, and the checks that the user has to complete first.
inline constexpr Remote<AuditResultDto(QString workStation)> findAuditStepsForAudit{destination,
                                                                                    "findAuditStepsForAudit"};
// Returns the processes that close the day, including those that are already done. Fails while another workstation
// closes the day.
inline constexpr Remote<QList<AuditProcess>(QString workStation)> findAuditProcessesForAudit{
    destination, "findAuditProcessesForAudit", NoBusyMask};
// The last step of closing the day: begins the next business day.
inline constexpr Remote<QDateTime()> updateBizDate{destination, "updateBizDate", NoBusyMask};

// Requests for the records that each check has found, such as guests without an ID number. Another service of the
// server handles them.
inline constexpr auto auditCheckDestination = "fAuditFacadeService";
// Marks guests who haven't arrived as no-shows, and releases the amounts that are held on their cards.
inline constexpr Remote<void(HotelIds, QVariantList stays)> noshowAndSettleNoArrCredit{auditCheckDestination,
                                                                                       "noshowAndSettleNoArrCredit"};

inline constexpr Remote<QVariantList(HotelIds)> findNightAuditMasterNoArrAudit{auditCheckDestination,
                                                                               "findNightAuditMasterNoArrAudit"},
    findMasterNoLeave{auditCheckDestination, "findMasterNoLeave"},
    findMasterInfoMissing{auditCheckDestination, "findMasterInfoMissing"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr auto accountsDestination = "accountSubFacade";
inline constexpr Remote<QList<AuditStep>()> findAuditSteps{destination, "findAuditSteps"};
inline constexpr Remote<QVariant()> checkRoomCharge{destination, "checkRoomCharge"},
    countNoLeave{destination, "countNoLeave"}, countInfoMissing{destination, "countInfoMissing"};
inline constexpr Remote<QVariant(Num, Num, QDateTime, QString, QString, QString)> countNoArrByRmnum{
    destination, "countNoArrByRmnum"};
inline constexpr Remote<void(HotelIds, QVariantList stays)> extendNoArrCredit{auditCheckDestination,
                                                                              "extendNoArrCredit"};
inline constexpr Remote<QVariantList(HotelIds)> findNoArrCredit{auditCheckDestination, "findNoArrCredit"},
    findCheckOutWithAccount{auditCheckDestination, "findCheckOutWithAccount"},
    findMessageNotConvey{auditCheckDestination, "findMessageNotConvey"},
    findGuestProfileNoAddr{auditCheckDestination, "findGuestProfileNoAddr"},
    findCompanyProfileNoAddr{auditCheckDestination, "findCompanyProfileNoAddr"},
    findDeletingProfiles{auditCheckDestination, "findDeletingProfiles"},
    MasterPartTimeLeave{auditCheckDestination, "MasterPartTimeLeave"},
    findMasterIdnoMissing{auditCheckDestination, "findMasterIdnoMissing"},
    findCheckAccountDeposit{auditCheckDestination, "findCheckAccountDeposit"},
    findMasterCancel{auditCheckDestination, "findMasterCancel"};
inline constexpr Remote<QVariant()> getRmPostFirst{auditCheckDestination, "getRmPostFirst"},
    getRmPostSecond{auditCheckDestination, "getRmPostSecond"};
inline constexpr Remote<void()> rebuildAllAccnt{accountsDestination, "rebuildAllAccnt"};
inline constexpr Remote<void(HotelIds, QString stays)> rebuldAccntByMasterIds{accountsDestination,
                                                                              "rebuldAccntByMasterIds"};
} // namespace FAuditFacadeService

// Figures of a day or month, and changes to accounts that a supervisor has to approve.
namespace AuditFacadeService {
inline constexpr auto destination = "auditFacadeService";
// Returns the debit and credit figures ("jie dai") for a date such as "2024-05-01 00:00:00". The period is "D" for that
// day or "M" for its month. In spite of its name, the request changes nothing.
inline constexpr Remote<JieDaiDto(QString date, QString period, QString hotel)> updateGetJieDaiDto{
    destination, "updateGetJieDaiDto", ReadOnly};
// Lists the changes to accounts that need an approval. `state` is "R" (requested), "T" (approved) or "F" (refused).
inline constexpr Remote<QVariantList(HotelIds, QDateTime from, QDateTime to, QString state, QString operatedBy,
                                     QString approvedBy, QString accountKind, QString changeKind)>
    listAccountDealRecord{destination, "listAccountDealRecord"};
// `kind` is "1" to approve or refuse the changes, and "2" to request the approval again. `rows` are their ids. The
// server expects the hotel of the first row, even if the rows belong to several hotels.
inline constexpr Remote<void(HotelIds, QStringList rows, QString state, QString kind, QString remark)>
    updateAccountDealRecord{destination, "updateAccountDealRecord"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QVariant(Num, Num, QDateTime)> findBizDateByDate{destination, "findBizDateByDate"};
} // namespace AuditFacadeService

namespace BizMonthFacadeService {
inline constexpr auto destination = "superBizMonthFacadeService";
inline constexpr Remote<QList<BizMonth>(HotelIds, Num year)> findBizMonths{destination, "findBizMonths"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QVariantList()> findYearsDistinct{destination, "findYearsDistinct"},
    findBizMonthsByMaxYear{destination, "findBizMonthsByMaxYear"};
inline constexpr Remote<void(BizMonth, bool)> updateBizMonthsByEndDate{destination, "updateBizMonthsByEndDate"};
inline constexpr Remote<void(BizMonth)> updateBizMonth{destination, "updateBizMonth"};
inline constexpr Remote<void()> saveNextYearBizMonth{destination, "saveNextYearBizMonth"};
inline constexpr Remote<void(Num)> deleteBizMonths{destination, "deleteBizMonths"};
} // namespace BizMonthFacadeService
