#include "hotel/calls/send_once.h"

#include <QTest>

class SendOnceTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void firstRequestIsSent()
    {
        for (const bool canUpdate : {true, false})
            QCOMPARE(decideSending({}, {}, true, canUpdate), SendDecision::Send);
    }

    void laterRequestDependsOnEarlierOne_data()
    {
        using enum SendDecision;
        struct State
        {
            const char *name;
            bool isDone = false, isResultFound = false, hasClaim = true;
        };
        const State beingSent{.name = "being sent", .hasClaim = false}, lost{"lost"},
            foundWhileSending{.name = "found while being sent", .isResultFound = true, .hasClaim = false},
            found{.name = "found", .isResultFound = true}, done{.name = "done", .isDone = true},
            doneWithoutReply{.name = "done without a reply", .isDone = true, .isResultFound = true};
        const struct
        {
            State earlier;
            bool canUpdate;
            SendDecision
                expectedDecisions[3]; // for a retry, a request with the same content, and one with other content
        } rows[] = {
            {beingSent, false, {FindResult, RejectDueToEarlierRequest, RejectDueToEarlierRequest}},
            {beingSent, true, {FindResult, RejectDueToEarlierRequest, RejectDueToEarlierRequest}},
            {lost, false, {FindResult, CheckEarlierRequestOutcome, CheckEarlierRequestOutcome}},
            {lost, true, {FindResult, FindResult, FindResult}},
            {foundWhileSending, false, {FindResult, RejectDueToEarlierRequest, ArchiveEarlierAndSend}},
            {foundWhileSending, true, {FindResult, RejectDueToEarlierRequest, RejectDueToEarlierRequest}},
            {found, false, {FindResult, CheckEarlierRequestOutcome, ArchiveEarlierAndSend}},
            {found, true, {FindResult, FindResult, FindResult}},
            {done, false, {FindResult, Send, Send}},
            {done, true, {RejectDueToEarlierRequest, Send, Send}},
            {doneWithoutReply, false, {FindResult, CheckEarlierRequestOutcome, ArchiveEarlierAndSend}},
            {doneWithoutReply, true, {RejectDueToEarlierRequest, Send, Send}},
        };
        QTest::addColumn<PendingRequest>("request");
        QTest::addColumn<PendingRequest>("earlier");
        QTest::addColumn<bool>("hasClaim");
        QTest::addColumn<bool>("canUpdate");
        QTest::addColumn<SendDecision>("expected");
        PendingRequest retry;
        retry.key = "cash 100";
        retry.begun = QDateTime::currentDateTime();
        auto sameContent = retry;
        sameContent.begun = retry.begun.addSecs(60);
        auto otherContent = sameContent;
        otherContent.key = "cash 200";
        const std::pair<const char *, PendingRequest> requests[] = {
            {"retry", retry}, {"same content", sameContent}, {"other content", otherContent}};
        for (const auto &row : rows)
            for (int i = 0; i < 3; ++i) {
                auto earlier = retry;
                earlier.isDone = row.earlier.isDone;
                if (row.earlier.isResultFound)
                    earlier.foundAt = retry.begun;
                QTest::addRow("%s, %s%s", row.earlier.name, requests[i].first, row.canUpdate ? " that can update" : "")
                    << requests[i].second << earlier << row.earlier.hasClaim << row.canUpdate
                    << row.expectedDecisions[i];
            }
    }
    void laterRequestDependsOnEarlierOne()
    {
        QFETCH(PendingRequest, request);
        QFETCH(PendingRequest, earlier);
        QFETCH(bool, hasClaim);
        QFETCH(bool, canUpdate);
        QTEST(decideSending(request, earlier, hasClaim, canUpdate), "expected");
    }
};

QTEST_GUILESS_MAIN(SendOnceTest)
#include "send_once.moc"
