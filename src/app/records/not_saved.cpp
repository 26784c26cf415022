#include "app/records/not_saved.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/calls/underway.h"
#include "hotel/staff/session.h"
#include "ui/panels/fault_message.h"

TheAlert *tellNotSaved(const Fault &fault, const Reply<> &again, const QString &who, const Reply<> &givenUp)
{
    const auto sent = Underway::of(fault);
    if (sent.isEmpty()) {
        MivoUtil::showFaultMessage(fault);
        return nullptr;
    }
    const bool mayResend = Underway::mayResend(fault);
    const Reply<> resend{UserManager::whileLoggedIn(), [=] {
                             for (const auto &one : sent)
                                 one.forget();
                             again();
                         }};
    if (!who.isEmpty()) {
        const auto next =
            mayResend ? NoticeBar::Answer{"underway_send", resend} : NoticeBar::Answer{"underway_look", again};
        NoticeBar::say("underway " + who, who + ": " + fault.faultString, {next, {"close_label"}});
        return nullptr;
    }
    auto buttons = TheAlert::YES | TheAlert::CANCEL;
    if (mayResend)
        buttons |= TheAlert::NO;
    const auto answered = [=](TheAlert::Button pressed) {
        pressed == TheAlert::CANCEL ? givenUp() : pressed == TheAlert::NO ? resend() : again();
    };
    return TheAlert::show(fault.faultString, Language::infoAlert(), buttons, nullptr,
                          {UserManager::whileLoggedIn(), answered},
                          {.defaultButtonFlag = TheAlert::YES,
                           .cancelLabel = Language::text("close_label"),
                           .yesLabel = Language::text("underway_look"),
                           .noLabel = Language::text("underway_send")});
}

void tellFailed(const Fault &fault, const Reply<> &look, const Reply<> &again)
{
    if (!Underway::isOpen(fault) && !fault.extendedData.contains("arrived"))
        return void(tellDoubt(fault, look));
    look();
    tellNotSaved(fault, again ? again : look);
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
