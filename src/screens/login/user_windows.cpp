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

// If the outcome of a change is unknown, checks whether the server accepts the new password now.
static void checkNewPasswordAfterFault(const Fault &fault, const QString &newPassword, const CompletionHandler &done,
                                       const std::function<void(const QString &)> &showRefusal)
{
    const auto handleCheckFault = [=](const Fault &checkFault) {
        if (checkFault.kind == Fault::Business)
            showRefusal({});
        else
            done.failureCallback()(fault);
    };
    AccountCashierLogFacadeService::checkUserPassword(UserManager::getUserCode(), newPassword, done,
                                                      {UserManager::sessionContext(), handleCheckFault});
}

void PwdUpdateView::open()
{
    auto *currentPassword = new PasswordInput, *newPassword = new PasswordInput, *repeatedPassword = new PasswordInput;
    const auto save = [=](const QVariantMap &input, const CompletionHandler &done) {
        if (input["new"] != input["repeated"]) {
            for (auto *field : {newPassword, repeatedPassword}) // either may be mistyped
                rejectField(field, "two_password_input_not_same");
            return;
        }
        const auto newPasswordText = input["new"].toString();
        const auto showRefusal = [currentPassword](const QString &reason) {
            currentPassword->setFocus(Qt::OtherFocusReason); // usually the current password is the wrong one
            TheAlert::show((Language::text("password_modify_fault") + u'\n' + reason).trimmed());
        };
        const auto handleFault = [=](const Fault &fault) {
            if (fault.kind == Fault::Business)
                return showRefusal(fault.faultString);
            if (PendingRequest::isOutcomeUnknown(fault))
                checkNewPasswordAfterFault(fault, newPasswordText, done, showRefusal);
            else
                done.failureCallback()(fault);
        };
        UserAuthFacadeService::updateUserPassword(UserManager::getUserId().toString(), input["current"].toString(),
                                                  newPasswordText, done, {UserManager::sessionContext(), handleFault});
    };
    (new FormDialog(
         "password_modify", QVariantMap(),
         {{"current", "now_password", currentPassword, {.check = required("now_password_not_null")}},
          {"new", "new_password", newPassword, {.check = required("new_password_not_null")}},
          {"repeated", "confirm_password", repeatedPassword, {.check = required("confirm_password_not_null")}}},
         save))
        ->open({UserManager::sessionContext(), [] { TheAlert::show(Language::text("password_modify_success")); }});
}

void PwdCheckView::open(const QString &titleKey, const Callback<> &proceed)
{
    auto *password = new PasswordInput;
    const auto check = [password](const QVariantMap &input, const CompletionHandler &done) {
        AccountCashierLogFacadeService::checkUserPassword(
            UserManager::getUserCode(), input["password"].toString(), done,
            {password, [password](const Fault &fault) { rejectField(password, fault.faultString); }});
    };
    (new FormDialog(titleKey, QVariantMap(),
                    {{"password", "now_password", password, {.check = required("now_password_not_null")}}}, check))
        ->open(proceed);
}

void UserInfoView::open()
{
    const auto name = LanguageUtil::localizedName(UserManager::getUserName(), UserManager::getUserNameEn());
    const auto user = UserManager::getUser();
    auto *window = new AbstractWnd("user_info");
    window->showCloseButton(true);
    Column{Form{"user", new QLabel(name + QStringLiteral(" (%1)").arg(UserManager::getUserCode())), lineBreak,
                "part_men_colon", new QLabel(user ? user->deptCode : QString()), lineBreak, "cashier",
                new QLabel(LocalDBUtil::getCashierByCode(QString::number(UserManager::getCashier())))}}
        .attachTo(window->content());
    window->open();
}
