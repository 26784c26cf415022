/*
 * Lets the user change the password, asks for it again before a caller's action proceeds, and
 * shows the user's name, department and shift. In both password dialogs, the form passes its input
 * and a completion handler to a function that sends the request. Success goes to that handler,
 * while faults first come to the code here, which shows them itself or passes them on. If the
 * outcome of a change is unknown, a second request finds out which password is valid.
 */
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

static void showPasswordRefusal(QWidget *currentPassword, const QString &reason)
{
    currentPassword->setFocus(Qt::OtherFocusReason); // usually the current password is the wrong one
    // Without a reason, trimmed() removes the line break at the end.
    TheAlert::show((Language::text("password_modify_fault") + u'\n' + reason).trimmed());
}

// If the outcome of a change is unknown, checks whether the server accepts the new password now.
static void checkNewPasswordAfterFault(const Fault &fault, const QString &newPassword, QWidget *currentPassword,
                                       const CompletionHandler &done)
{
    const auto handleCheckFault = [=](const Fault &checkFault) {
        const QString unknownReason; // the reply that contained it was lost
        // A business fault means that the server replied and refused the new password, so the
        // change didn't happen. After any other fault the outcome is still unknown, and the form
        // gets the fault of the change, not that of this check.
        const bool isStillOldPassword = checkFault.kind == Fault::Business;
        if (isStillOldPassword)
            showPasswordRefusal(currentPassword, unknownReason);
        else
            done.failureCallback()(fault); // the form shows the fault
    };
    // If the server accepts the new password, the change has succeeded.
    AccountCashierLogFacadeService::checkUserPassword(UserManager::getUserCode(), newPassword, done,
                                                      {UserManager::sessionContext(), handleCheckFault});
}

// Success goes straight to `done`. A refusal by the server is shown here, without calling `done`.
// An unknown outcome leads to a check of the new password, and the form gets all other faults.
static void changePassword(const QVariantMap &input, QWidget *currentPassword, const CompletionHandler &done)
{
    const auto newPassword = input["new"].toString();
    const auto handleFault = [=](const Fault &fault) {
        if (fault.kind == Fault::Business)
            showPasswordRefusal(currentPassword, fault.faultString);
        else if (PendingRequest::isOutcomeUnknown(fault))
            checkNewPasswordAfterFault(fault, newPassword, currentPassword, done);
        else
            done.failureCallback()(fault);
    };
    UserAuthFacadeService::updateUserPassword(UserManager::getUserId().toString(), input["current"].toString(),
                                              newPassword, done, {UserManager::sessionContext(), handleFault});
}

void PwdUpdateView::open()
{
    auto *currentPassword = new PasswordInput, *newPassword = new PasswordInput, *repeatedPassword = new PasswordInput;
    const auto checkRepetitionAndSave = [=](const QVariantMap &input, const CompletionHandler &done) {
        // If the two entries differ, no request is sent and `done` isn't called. The dialog's own
        // input is only marked, so the user can correct it.
        if (input["new"] == input["repeated"])
            return changePassword(input, currentPassword, done);
        for (auto *field : {newPassword, repeatedPassword}) // either may be mistyped, so both are marked
            rejectField(field, "two_password_input_not_same");
    };
    // The keys "current", "new" and "repeated" are also the ones that the save functions read. If
    // a key is renamed only here, they get an empty value without any error.
    auto *dialog = new FormDialog(
        "password_modify", QVariantMap(),
        {{"current", "now_password", currentPassword, {.check = required("now_password_not_null")}},
         {"new", "new_password", newPassword, {.check = required("new_password_not_null")}},
         {"repeated", "confirm_password", repeatedPassword, {.check = required("confirm_password_not_null")}}},
        checkRepetitionAndSave);
    dialog->open({UserManager::sessionContext(), [] { TheAlert::show(Language::text("password_modify_success")); }});
}

// `proceed` goes to the dialog, whose form completes through `done` once the server has accepted
// the password of the logged-in user. A fault marks the field instead and doesn't call `done`.
void PwdCheckView::open(const QString &titleKey, const Callback<> &proceed)
{
    auto *password = new PasswordInput;
    const auto checkPassword = [password](const QVariantMap &input, const CompletionHandler &done) {
        AccountCashierLogFacadeService::checkUserPassword(
            UserManager::getUserCode(), input["password"].toString(), done,
            // Any fault is shown at the field, also a lost connection.
            {password, [password](const Fault &fault) { rejectField(password, fault.faultString); }});
    };
    auto *dialog = new FormDialog(
        titleKey, QVariantMap(), {{"password", "now_password", password, {.check = required("now_password_not_null")}}},
        checkPassword);
    dialog->open(proceed);
}

void UserInfoView::open()
{
    const auto name = LanguageUtil::localizedName(UserManager::getUserName(), UserManager::getUserNameEn());
    // May be empty, in which case the department is shown as an empty text.
    const auto user = UserManager::getUser();
    // The shift is looked up by its code as text, so shift 2 becomes "2".
    const auto shiftNumber = QString::number(UserManager::getCashier()); // the server calls a shift "cashier"
    auto *window = new AbstractWnd("user_info");
    window->showCloseButton(true);
    Column{Form{"user", new QLabel(name + QStringLiteral(" (%1)").arg(UserManager::getUserCode())), lineBreak,
                "part_men_colon" /* "Department" */, new QLabel(user ? user->deptCode : QString()), lineBreak,
                "cashier" /* "Shift" */, new QLabel(LocalDBUtil::getCashierByCode(shiftNumber))}}
        .attachTo(window->content());
    window->open();
}
