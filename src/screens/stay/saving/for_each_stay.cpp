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
    QStringList faults{};
};

void sendNextStayCall(const std::shared_ptr<PendingStayCalls> &stays, CallOrder order)
{
    auto *login = UserManager::sessionContext();
    const auto handleReply = [=] {
        if (--stays->missingReplies > 0) {
            if (order == CallOrder::Sequential)
                sendNextStayCall(stays, order);
            return;
        }
        if (!stays->faults.isEmpty())
            TheAlert::show(stays->faults.join(u'\n'), Language::infoAlert());
        stays->done();
    };
    const auto handleFault = [=](const Fault &fault) {
        if (const auto text = faultText(fault); !stays->faults.contains(text))
            stays->faults.append(text);
        handleReply();
    };
    stays->sendCallForStay(stays->unsentStayIds.takeFirst().toDouble(), CompletionHandler(login, handleReply),
                           {login, handleFault});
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
    const qsizetype callsToStartNow = order == CallOrder::Sequential ? 1 : ids.size();
    for (qsizetype i = 0; i < callsToStartNow; ++i)
        sendNextStayCall(stays, order);
}
