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
#include <QSignalSpy>
#include <QTest>

// The practice hotel with a receptionist logged in, on a workstation in the folder; none when that fails.
inline std::unique_ptr<PracticeHotel> startHotelAndLogIn(const QString &folder)
{
    setStorageFolder(folder);
    weekendWeekdays = expensiveWeekdaysFromTomorrow();
    auto hotel = std::make_unique<PracticeHotel>(QDir(folder).filePath("hotel.db"));
    if (!hotel->listen(0))
        return nullptr;
    RemoteConn::url = hotel->address();
    RemoteConn::setEndpoint(hotel->address() + "varomivo/messagebroker/amf");
    bool inside = false;
    const QObject owner;
    LoginUtil::startLogin({"LIN", "mivo", "PRACTICE"}, {&owner, [&](const UserDto &) { inside = true; }},
                          {&owner, [](const LoginUtil::Failure &failure) { qWarning() << failure.text; }});
    return QTest::qWaitFor([&] { return inside; }, 60000) ? std::move(hotel) : nullptr;
}

// The workstation gets the hotel's codes and settings.
inline bool fetchCodes()
{
    SyncDBUtil sync;
    QSignalSpy done(&sync, &SyncDBUtil::syncSuccess);
    sync.run();
    return done.wait(60000);
}

// The next call of that name goes wrong: "fail", "stall" and more, as practice_hotel.h has them.
inline void simulateFailure(const PracticeHotel &hotel, const QString &call, const QString &kind = "fail")
{
    bool done = false;
    const QObject owner;
    Http::postForm(QUrl(hotel.address() + "practice/trouble?kind=" + kind + "&call=" + call), {},
                   {&owner, [&](const Http::Response &) { done = true; }});
    QTRY_VERIFY(done);
}

// Twin rooms for two nights, in three days.
inline FMasterDto makeReservation(const QString &name, int rooms)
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

inline void waitUntilDone(const bool &done)
{
    if (!QTest::qWaitFor([&] { return done; }, 60000))
        qFatal("no answer");
}

// What a remote method answers; its refusal stands beside it.
inline QString lastRefusal;
template <class Answer, class... Arguments, class... Given>
Answer callAndWait(const Remote<Answer(Arguments...)> &method, const Given &...given)
{
    lastRefusal.clear();
    bool done = false;
    const QObject owner;
    const Callback<Fault> failed{&owner, [&](const Fault &fault) {
                                     lastRefusal = fault.faultString;
                                     done = true;
                                 }};
    if constexpr (std::is_void_v<Answer>) {
        method(given..., {&owner, [&] { done = true; }}, failed);
        waitUntilDone(done);
    } else {
        Answer answer{};
        method(given...,
               {&owner,
                [&](const Answer &got) {
                    answer = got;
                    done = true;
                }},
               failed);
        waitUntilDone(done);
        return answer;
    }
}

// Why not, where it can't be done.
template <class Order>
std::optional<Fault> sendAndWait(const Order &order)
{
    std::optional<Fault> why;
    bool done = false;
    const QObject owner;
    order(Callback<>{&owner, [&] { done = true; }}, Callback<Fault>{&owner, [&](const Fault &fault) {
                                                                        why = fault;
                                                                        done = true;
                                                                    }});
    waitUntilDone(done);
    return why;
}
