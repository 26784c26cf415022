#include "ui/panels/fault_message.h"

#include "hotel/calls/underway.h"
#include "remote/service.h"

bool tellDoubt(const Fault &fault, const Reply<> &look)
{
    if (Underway::isRefused(fault)) {
        Q_EMIT Service::dispatcher()->serviceError(fault, true);
        if (fault.extendedData.contains("gone"))
            look();
        return false;
    }
    look();
    static const QObject anybody;
    const bool saysSo = fault.faultCode == u"Client.Error.DeliveryInDoubt";
    const auto *what = fault.kind == Fault::Server ? "failure_in_doubt" : "action_in_doubt";
    TheAlert::show((saysSo ? QString() : Language::text(what) + '\n') + faultText(fault), Language::infoAlert(),
                   TheAlert::YES | TheAlert::CANCEL, nullptr,
                   {&anybody,
                    [look](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            look();
                    }},
                   {.defaultButtonFlag = TheAlert::YES,
                    .cancelLabel = Language::text("close_label"),
                    .yesLabel = Language::text("underway_look")});
    return true;
}

static int doubts = 0;
Doubt::Doubt() { ++doubts; }
Doubt::~Doubt() { --doubts; }
bool Doubt::isThere() { return doubts > 0; }

void askAgain(const Reply<> &again)
{
    static const QObject anybody;
    TheAlert::show(Language::text("again_in_doubt"), Language::infoAlert(), TheAlert::YES | TheAlert::CANCEL, nullptr,
                   {&anybody,
                    [again](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            again();
                    }},
                   {.defaultButtonFlag = TheAlert::CANCEL, .yesLabel = Language::text("underway_send")});
}
