#pragma once

#include "../test_clock.h"
#include "practice_hotel.h"

#include "hotel/staff/login_util.h"
#include "hotel/stay/stay.h"
#include "local/store/storage.h"
#include "local/sync.h"
#include "remote/http.h"
#include "remote/remote.h"
#include "remote/remote_conn.h"

#include <QDir>
#include <QNetworkReply>
#include <QSignalSpy>
#include <QTest>

// Starts a practice hotel and logs in a receptionist. The hotel and the workstation keep their data in `folder`.
// Returns null on failure.
inline std::unique_ptr<PracticeHotel> startHotelAndLogIn(const QString &folder)
{
    setStorageFolder(folder);
    weekendWeekdays = weekdaysOfNextTwoDays();
    auto hotel = std::make_unique<PracticeHotel>(QDir(folder).filePath("hotel.db"));
    if (!hotel->listen(0))
        return nullptr;
    RemoteConn::url = hotel->address();
    RemoteConn::setEndpoint(hotel->address() + "varomivo/messagebroker/amf");
    bool isLoggedIn = false;
    const QObject owner;
    LoginUtil::startLogin({"LIN", "mivo", "PRACTICE"}, {&owner, [&](const UserDto &) { isLoggedIn = true; }},
                          {&owner, [](const LoginUtil::Failure &failure) { qWarning() << failure.text; }});
    return QTest::qWaitFor([&] { return isLoggedIn; }, 60000) ? std::move(hotel) : nullptr;
}

// Some transaction codes of the practice hotel: first those of charges, then those of payments.
namespace TransactionCode {
inline constexpr const char *RoomCharge = "1000", *ExtraBed = "1020", *Breakfast = "2000", *Minibar = "2020";
inline constexpr const char *Cash = "9000", *CashRefund = "9001", *BankCard = "9100", *ForeignCard = "9110",
                            *CardHold = "9120", *Alipay = "9200", *MemberCard = "9400", *MemberPoints = "9410",
                            *Receivable = "9500"; // a company pays later
} // namespace TransactionCode

// Values of `arrangeCode`, which groups the transaction codes. There are other groups of charges.
namespace ArrangeCode {
inline constexpr const char *Rooms = "10", *FoodAndBeverage = "20", *Payment = "98";
}

// Downloads the hotel's codes and settings to the workstation.
inline bool fetchCodeTables()
{
    SyncDBUtil sync;
    QSignalSpy done(&sync, &SyncDBUtil::syncSuccess);
    sync.run();
    return done.wait(60000);
}

// Makes the next calls of the server method `call` fail. PracticeHotel::handleTestCommand explains the kinds of
// failure, such as "fail" and "stall". If the method already has simulated failures, the new ones take effect before
// them.
inline void failNextCalls(const PracticeHotel &hotel, const QString &call, const QString &kind, int times)
{
    bool done = false;
    const QObject owner;
    Http::postForm(
        QUrl(hotel.address() + "practice/trouble?kind=" + kind + "&call=" + call + "&times=" + QString::number(times)),
        {}, {&owner, [&](const Http::Response &) { done = true; }});
    QTRY_VERIFY(done);
}
inline void failNextCall(const PracticeHotel &hotel, const QString &call, const QString &kind = "fail")
{
    failNextCalls(hotel, call, kind, 1);
}
// Lets the next call succeed, and makes the calls after it fail.
inline void failCallsAfterNext(const PracticeHotel &hotel, const QString &call, const QString &kind = "fail",
                               int times = 1)
{
    failNextCalls(hotel, call, kind, times);
    failNextCall(hotel, call, "");
}

// Returns a reservation of twin rooms for two nights, starting in three days.
inline FMasterDto createReservationRecord(const QString &name, int rooms)
{
    FMasterDto stay;
    stay.masterBase.sta = StaySta::RESERVED;
    stay.masterBase.arr = QDateTime::currentDateTime().addDays(3);
    stay.masterBase.dep = stay.masterBase.arr.addDays(2);
    stay.masterGuest.name = name;
    RsvSrc block;
    block.rmtype = "ST";
    block.rmnum = rooms;
    block.arrDate = stay.masterBase.arr;
    block.depDate = stay.masterBase.dep;
    stay.rsvSrcList = {block};
    return stay;
}

// Waits until all requests are answered, also those that are sent a moment later or after another reply.
inline void waitForReplies()
{
    const auto isReplyPending = [] {
        return std::ranges::any_of(qApp->findChildren<QNetworkReply *>(), &QNetworkReply::isRunning);
    };
    do
        QTest::qWait(300);
    while (isReplyPending());
}

inline void waitUntilTrue(const bool &done)
{
    if (!QTest::qWaitFor([&] { return done; }, 60000))
        qFatal("no reply");
}

// Calls a remote method and waits for its result. If the server rejects the call, `lastServerError` holds its message.
inline QString lastServerError;
template <class Answer, class... Arguments, class... Given>
Answer callAndWait(const Remote<Answer(Arguments...)> &method, const Given &...given)
{
    lastServerError.clear();
    bool done = false;
    const QObject owner;
    const Callback<Fault> failed{&owner, [&](const Fault &fault) {
                                     lastServerError = fault.faultString;
                                     done = true;
                                 }};
    if constexpr (std::is_void_v<Answer>) {
        method(given..., {&owner, [&] { done = true; }}, failed);
        waitUntilTrue(done);
    } else {
        Answer answer{};
        method(given...,
               {&owner,
                [&](const Answer &got) {
                    answer = got;
                    done = true;
                }},
               failed);
        waitUntilTrue(done);
        return answer;
    }
}

// Runs an asynchronous operation and waits until it ends. Returns its error, or nothing if it succeeds.
template <class Operation>
std::optional<Fault> runAndGetFault(const Operation &operation)
{
    std::optional<Fault> error;
    bool done = false;
    const QObject owner;
    operation(Callback<>{&owner, [&] { done = true; }}, Callback<Fault>{&owner, [&](const Fault &fault) {
                                                                            error = fault;
                                                                            done = true;
                                                                        }});
    waitUntilTrue(done);
    return error;
}
