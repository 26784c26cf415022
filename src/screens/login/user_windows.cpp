#include "screens/login/user_windows.h"

#include "hotel/calls/pending_request.h"
#include "hotel/folio/cashier_shift.h"
#include "hotel/staff/session.h"
#include "hotel/staff/user_service.h"
#include "local/codes/code_lists.h"
#include "local/language_util.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

#include <QLabel>

void PwdUpdateView::open()
{
    auto *now = new PasswordInput, *fresh = new PasswordInput, *again = new PasswordInput;
    auto *login = UserManager::sessionContext();
    const auto save = [=](const QVariantMap &typed, const CompletionHandler &done) {
        if (typed["fresh"] != typed["again"]) {
            for (auto *field : {fresh, again}) // either may be the wrong one
                rejectField(field, "two_password_input_not_same");
            return;
        }
        const auto chosen = typed["fresh"].toString();
        const auto refuse = [now](const QString &why) {
            now->setFocus(Qt::OtherFocusReason); // mostly that is the wrong one
            TheAlert::show((Language::text("password_modify_fault") + u'\n' + why).trimmed());
        };
        const auto failed = [=](const Fault &fault) {
            if (fault.kind == Fault::Business)
                return refuse(fault.faultString);
            if (!PendingRequest::isOutcomeUnknown(fault))
                return done.failed()(fault);
            // The hotel tells by which one it knows the user now.
            AccountCashierLogFacadeService::checkUserPassword(
                {}, UserManager::getUserCode(), chosen, done,
                {login, [=](const Fault &why) { why.kind == Fault::Business ? refuse({}) : done.failed()(fault); }});
        };
        UserAuthFacadeService::updateUserPassword(UserManager::getUserId().toString(), typed["now"].toString(), chosen,
                                                  done, {login, failed});
    };
    (new FormDialog("password_modify", QVariantMap(),
                    {{"now", "now_password", now, {.check = required("now_password_not_null")}},
                     {"fresh", "new_password", fresh, {.check = required("new_password_not_null")}},
                     {"again", "confirm_password", again, {.check = required("confirm_password_not_null")}}},
                    save))
        ->open({UserManager::sessionContext(), [] { TheAlert::show(Language::text("password_modify_success")); }});
}

void PwdCheckView::open(const QString &titleKey, const Callback<> &goOn)
{
    auto *password = new PasswordInput;
    const auto check = [password](const QVariantMap &typed, const CompletionHandler &done) {
        AccountCashierLogFacadeService::checkUserPassword(
            {}, UserManager::getUserCode(), typed["password"].toString(), done,
            {password, [password](const Fault &fault) { rejectField(password, fault.faultString); }});
    };
    (new FormDialog(titleKey, QVariantMap(),
                    {{"password", "now_password", password, {.check = required("now_password_not_null")}}}, check))
        ->open(goOn);
}

void UserInfoView::open()
{
    const auto name = LanguageUtil::localizedName(UserManager::getUserName(), UserManager::getUserNameEn());
    const auto user = UserManager::getUser();
    auto *window = new AbstractWnd("user_info");
    window->showCloseButton(true);
    Column{Form{"user", new QLabel(name + QStringLiteral(" (%1)").arg(UserManager::getUserCode())), br,
                "part_men_colon", new QLabel(user ? user->deptCode : QString()), br, "cashier",
                new QLabel(LocalDBUtil::getCashierByCode(QString::number(UserManager::getCashier())))}}
        .attachTo(window->content());
    window->open();
}
