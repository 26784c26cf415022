#include "screens/stay/saving/for_each_stay.h"

#include "hotel/staff/session.h"
#include "ui/panels/the_alert.h"

namespace {

struct PendingStayCalls
{
    QStringList unsentStayIds; // stays whose calls haven't been sent yet
    std::function<void(Num id, const CompletionHandler &, const Callback<Fault> &)> sendCallForStay;
    CompletionHandler done;
    qsizetype missingReplies = unsentStayIds.size();
    QStringList errors{}; // without repetitions
};

void sendNextStayCall(const std::shared_ptr<PendingStayCalls> &stays, CallOrder order)
{
    auto *login = UserManager::sessionContext();
    const auto continueAfterReply = [=] {
        --stays->missingReplies;
        if (stays->missingReplies > 0) {
            if (order == CallOrder::Sequential)
                sendNextStayCall(stays, order);
            return;
        }
        if (!stays->errors.isEmpty())
            TheAlert::show(stays->errors.join(u'\n'), Language::infoAlert());
        stays->done();
    };
    const auto handleFault = [=](const Fault &fault) {
        const auto error = faultText(fault);
        if (!stays->errors.contains(error))
            stays->errors.append(error);
        continueAfterReply();
    };
    const Num id = stays->unsentStayIds.takeFirst().toDouble();
    stays->sendCallForStay(id, CompletionHandler(login, continueAfterReply), {login, handleFault});
}

} // namespace

void callServerForEachStay(const QStringList &ids,
                           const std::function<void(Num id, const CompletionHandler &, const Callback<Fault> &)> &call,
                           const CompletionHandler &done, CallOrder order)
{
    if (ids.isEmpty())
        return done();
    const auto stays = std::make_shared<PendingStayCalls>(
        PendingStayCalls{.unsentStayIds = ids, .sendCallForStay = call, .done = done});
    // Each reply to a sequential call starts the next one.
    const qsizetype callsToStartNow = order == CallOrder::Sequential ? 1 : ids.size();
    for (qsizetype i = 0; i < callsToStartNow; ++i)
        sendNextStayCall(stays, order);
}
