#include "screens/login/user_windows.h"

#include "base/language.h"
#include "hotel/folio/cashier_shift.h"
#include "hotel/staff/session.h"
#include "hotel/staff/user_service.h"
#include "local/codes/code_lists.h"
#include "local/language_util.h"
#include "ui/forms/form.h"
#include "ui/panels/the_alert.h"

#include <QLabel>
#include <QLineEdit>

PwdUpdateView::PwdUpdateView()
    : AbstractWnd("password_modify")
    , oldPwd(new QLineEdit)
    , pwd(new QLineEdit)
    , okPwd(new QLineEdit)
{
    for (auto *field : {oldPwd, pwd, okPwd})
        field->setEchoMode(QLineEdit::Password);
    Column{Form{"now_password", oldPwd, br, "new_password", pwd, br, "confirm_password", okPwd},
           okCancel([this] { save(); })}
        .attachTo(content());
}

void PwdUpdateView::closed()
{
    for (auto *field : {oldPwd, pwd, okPwd}) {
        field->clear();
        acceptField(field);
    }
}

void PwdUpdateView::save()
{
    const auto isTyped = [](const QLineEdit *field) { return !field->text().trimmed().isEmpty(); };
    if (!checkFields({{oldPwd, isTyped(oldPwd), "now_password_not_null"},
                      {pwd, isTyped(pwd), "new_password_not_null"},
                      {okPwd, isTyped(okPwd), "confirm_password_not_null"}}))
        return;
    if (pwd->text() != okPwd->text()) {
        for (auto *field : {pwd, okPwd}) // either may be the wrong one
            refuseField(field, "two_password_input_not_same");
        return;
    }
    UserAuthFacadeService::updateUserPassword(UserManager::getUserId().toString(), oldPwd->text(), pwd->text(),
                                              {whileOpen(),
                                               [this] {
                                                   close(false);
                                                   TheAlert::show(Language::text("password_modify_success"));
                                               }},
                                              {whileOpen(), [](const Fault &fault) {
                                                   const auto why = fault.kind == Fault::Business
                                                                        ? '\n' + fault.faultString
                                                                        : QString();
                                                   TheAlert::show(Language::text("password_modify_fault") + why);
                                               }});
}

PwdCheckView::PwdCheckView(const QString &titleKey)
    : AbstractWnd(titleKey)
    , pwdTxt(new QLineEdit)
{
    pwdTxt->setEchoMode(QLineEdit::Password);
    Column{Form{"now_password", pwdTxt}, okCancel([this] { check(); })}.attachTo(content());
}

void PwdCheckView::check()
{
    if (pwdTxt->text().isEmpty()) {
        pwdTxt->setFocus();
        return;
    }
    AccountCashierLogFacadeService::checkUserPassword({}, UserManager::getUserCode(), pwdTxt->text(),
                                                      {whileOpen(), [this] { close(); }},
                                                      {whileOpen(), [this](const Fault &fault) {
                                                           pwdTxt->selectAll();
                                                           refuseField(pwdTxt, fault.faultString);
                                                       }});
}

UserInfoView::UserInfoView()
    : AbstractWnd("user_info")
    , user(new QLabel)
    , department(new QLabel)
    , cashier(new QLabel)
{
    showCloseButton(true);
    Column{Form{"user", user, br, "part_men_colon", department, br, "cashier", cashier}}.attachTo(content());
}

void UserInfoView::opened()
{
    const auto name = LanguageUtil::localName(UserManager::getUserName(), UserManager::getUserNameEn());
    user->setText(name + QStringLiteral(" (%1)").arg(UserManager::getUserCode()));
    department->setText(UserManager::getUser() ? UserManager::getUser()->deptCode : QString());
    cashier->setText(LocalDBUtil::getCashierByCode(QString::number(UserManager::getCashier())));
}
