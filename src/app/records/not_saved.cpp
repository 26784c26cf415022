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
        givenUp();
        return nullptr;
    }
    const bool mayResend = Underway::mayResend(fault);
    const bool onPhone = Underway::isOnPhone(fault);
    const auto *goOn = onPhone ? "underway_unpaid" : "underway_send";
    const Reply<> resend{UserManager::whileLoggedIn(), [=] {
                             for (const auto &one : sent)
                                 one.forget();
                             again();
                         }};
    if (!who.isEmpty()) {
        QList<NoticeBar::Answer> answers{{"close_label"}};
        if (mayResend)
            answers.prepend({goOn, resend});
        if (!mayResend || onPhone)
            answers.prepend({"underway_look", again});
        NoticeBar::say("underway " + who, who + ": " + fault.faultString, answers);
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
                           .noLabel = Language::text(goOn)});
}

void tellFailed(const Fault &fault, const Reply<> &look, const Reply<> &again)
{
    if (!Underway::isOpen(fault) && !fault.extendedData.contains("arrived"))
        return void(tellDoubt(fault, look));
    look();
    tellNotSaved(fault, again ? again : look);
}

void sendFromDialog(const FormDialog::Done &dialog, const std::function<void(const Reply<Fault> &failed)> &send,
                    const Reply<> &look)
{
    auto *login = UserManager::whileLoggedIn();
    const auto failed = [=](const Fault &fault) {
        dialog.mayHaveChanged();
        look();
        const auto again = [=] {
            if (!Underway::isUnpaid(fault)) // else the guest shows the next code
                sendFromDialog(dialog, send, look);
        };
        if (Underway::isOpen(fault) || fault.extendedData.contains("arrived"))
            tellNotSaved(fault, {login, again});
        else
            dialog.failed()(fault);
    };
    send({login, failed});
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
