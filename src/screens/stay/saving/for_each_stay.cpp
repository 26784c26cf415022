#include "screens/stay/saving/for_each_stay.h"

#include "hotel/staff/session.h"
#include "ui/panels/the_alert.h"

namespace {

struct PendingStayCalls
{
    QStringList unsentStayIds; // stays whose calls haven't been sent yet
    StayCallSender sendCallForStay;
    CompletionHandler done;
    qsizetype missingReplies = unsentStayIds.size();
    QStringList errors{}; // without repetitions
};

void sendNextStayCall(const std::shared_ptr<PendingStayCalls> &calls, CallOrder order)
{
    auto *login = UserManager::sessionContext(); // after a logout, the callbacks aren't called any more
    const auto continueAfterReply = [=] {
        --calls->missingReplies;
        if (calls->missingReplies > 0) {
            if (order == CallOrder::Sequential)
                sendNextStayCall(calls, order);
            return;
        }
        const auto noticeTitle = Language::infoAlert();
        if (!calls->errors.isEmpty())
            TheAlert::show(calls->errors.join(u'\n'), noticeTitle);
        calls->done();
    };
    const auto handleFault = [=](const Fault &fault) {
        const auto error = faultText(fault);
        if (!calls->errors.contains(error))
            calls->errors.append(error);
        continueAfterReply();
    };
    const Num stayId = calls->unsentStayIds.takeFirst().toDouble(); // a Num contains a double
    calls->sendCallForStay(stayId, CompletionHandler(login, continueAfterReply), {login, handleFault});
}

} // namespace

void callServerForEachStay(const QStringList &ids, const StayCallSender &sendCall, const CompletionHandler &done,
                           CallOrder order)
{
    if (ids.isEmpty())
        return done();
    const auto calls = std::make_shared<PendingStayCalls>(
        PendingStayCalls{.unsentStayIds = ids, .sendCallForStay = sendCall, .done = done});
    // Each reply to a sequential call starts the next one.
    const qsizetype callsToStartNow = order == CallOrder::Sequential ? 1 : ids.size();
    for (qsizetype i = 0; i < callsToStartNow; ++i)
        sendNextStayCall(calls, order);
}
