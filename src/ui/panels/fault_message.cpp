#include "ui/panels/fault_message.h"

#include "hotel/calls/underway.h"
#include "hotel/staff/session.h"
#include "remote/service.h"

static QString postText(const QString &amount)
{
    return LanguageUtil::getMessage(Language::text("underway_post"), amount);
}

QList<std::pair<QString, Reply<>>> MivoUtil::waysOut(const Fault &fault)
{
    if (!fault.again)
        return {};
    const auto sent = Underway::of(fault);
    const Reply<> withoutIt(UserManager::whileLoggedIn(), [again = fault.again, sent] {
        for (const auto &one : sent)
            if (one.isStill()) // else it may be there by now
                one.forget();
        again();
    });
    if (!Underway::mayResend(fault))
        return {{"underway_look", fault.again}};
    if (Underway::isOnPhone(fault))
        return {{"underway_look", fault.again}, {"underway_unpaid", withoutIt}};
    if (!Underway::isEarlier(fault))
        return {{"underway_look", fault.again}, {"underway_send", withoutIt}};
    const auto lost = sent.value(0);
    if (Underway::isTypedAgain(fault)) {
        QList<std::pair<QString, Reply<>>> ways{{postText(lost.amount), withoutIt}};
        if (fault.earlierFirst)
            ways << std::pair(postText("2 × " + lost.amount), fault.earlierFirst);
        return ways;
    }
    if (!fault.earlierFirst)
        return {{"underway_drop", withoutIt}};
    return waysOf(lost, fault.earlierFirst, withoutIt);
}

QList<std::pair<QString, Reply<>>> MivoUtil::waysOf(const Underway &lost, const Reply<> &send, const Reply<> &drop)
{
    if (lost.amount.isEmpty())
        return {{"underway_send_first", send}, {"underway_drop", drop}};
    return {{postText(lost.amount), send}, {lost.isCharge ? "underway_forget" : "underway_not_paid", drop}};
}

TheAlert *MivoUtil::showFaultMessage(const Fault &fault, QWidget *parent, const TheAlert::Closed &closeHandler)
{
    // The lock window says it already, and wants the next keys.
    if (fault.isTold || (fault.kind == Fault::Refused && !Underway::isOpen(fault))) {
        closeHandler(TheAlert::OK);
        return nullptr;
    }
    const auto ways = waysOut(fault);
    if (ways.isEmpty())
        return TheAlert::show(faultText(fault), Language::infoAlert(), TheAlert::OK, parent, closeHandler);
    auto text = faultText(fault);
    if (Underway::isOpen(fault))
        text = fault.faultString;
    else if (!fault.isAnswerLost()) // which says so itself
        text.prepend(Language::text(fault.kind == Fault::Server ? "failure_in_doubt" : "action_in_doubt") + u'\n');
    static const QObject anybody;
    const auto answered = [=](TheAlert::Button pressed) {
        pressed == TheAlert::CANCEL ? closeHandler(pressed) : ways[pressed == TheAlert::NO].second();
    };
    return TheAlert::show(
        text, Language::infoAlert(),
        TheAlert::YES | TheAlert::CANCEL | (ways.size() > 1 ? TheAlert::Buttons(TheAlert::NO) : TheAlert::Buttons()),
        parent, {&anybody, answered},
        // Neither way of what got lost earlier is harmless.
        {.defaultButtonFlag =
             Underway::isEarlier(fault) && Underway::mayResend(fault) ? TheAlert::CANCEL : TheAlert::YES,
         .cancelLabel = Language::text("close_label"),
         .yesLabel = Language::text(ways[0].first),
         .noLabel = Language::text(ways.last().first)});
}

Reply<Fault> tellFault(const QObject *owner)
{
    return {owner, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); }};
}

void tellFault(Fault fault, const Reply<> &look)
{
    if (fault.isTold)
        return look();
    const bool isInDoubt = Underway::isInDoubt(fault);
    if (isInDoubt || fault.kind == Fault::Business)
        look();
    if (!isInDoubt)
        return void(Q_EMIT Service::dispatcher()->serviceError(fault, true));
    if (!fault.again)
        fault.again = look;
    MivoUtil::showFaultMessage(fault);
}

Reply<Fault> tellAndGoOn(const char *what, const Reply<> &next)
{
    return {UserManager::whileLoggedIn(), [=](const Fault &fault) {
                if (fault.kind != Fault::Refused)
                    TheAlert::show(LanguageUtil::getMessage(Language::text("catalogue_rest_failed"),
                                                            Language::text(what), faultText(fault)));
                next();
            }};
}

Reply<Fault> mentionFault(const QObject *owner)
{
    return {owner, [](const Fault &fault) {
                if (fault.kind == Fault::Refused)
                    return;
                // Whoever is told to try again takes it for what they do themselves, such as a payment.
                const bool isOfLine = !standardText(fault.faultCode).isEmpty();
                sayInPassing(isOfLine                      ? Language::text("fault_in_background")
                             : fault.faultString.isEmpty() ? faultText(fault)
                                                           : fault.faultString,
                             Passing::Fault);
            }};
}
