#include "app/rights.h"

#include "hotel/staff/rights_service.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/form.h"
#include "ui/panels/dialog.h"
#include "ui/panels/the_alert.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>

namespace {

QString described(const UserAuth &right) { return LanguageUtil::localName(right.descript, right.descriptEn); }

QString missingRightsText(const QString &keys, const QList<UserAuth> &known)
{
    const auto find = [&](const QString &key) {
        return std::find_if(known.begin(), known.end(), [&](const UserAuth &right) { return right.code == key; });
    };
    QStringList parts, unknown;
    for (const auto &key : keys.split(u',')) {
        const auto right = find(key);
        if (right == known.end()) {
            unknown.append(key);
            continue;
        }
        const auto parent = find(right->parentCode);
        parts.append((parent == known.end() ? QString() : described(*parent) + " - ") + key +
                     (Language::locale().startsWith("zh") ? "" : " ") + described(*right));
    }
    return unknown.isEmpty() ? LanguageUtil::getMessage(Language::text("no_authority"), parts.join(" | "))
                             : LanguageUtil::getMessage(Language::text("no_authority_define"), unknown.join(u','));
}

QStringList texts(const QVariant &value)
{
    return value.canConvert<QVariantList>() && value.metaType().id() != QMetaType::QString
               ? value.toStringList()
               : QStringList(value.toString());
}

// A supervisor lets the operation through, or not.
class SupervisorWnd : public AbstractWnd
{
    Q_OBJECT

public:
    SupervisorWnd(const UserAuth &right, const CheckUserAuth::Concerning &concerning, Reply<> granted, Reply<> refused)
        : AbstractWnd("supervisor_title")
        , right(right)
        , concerning(concerning)
        , granted(std::move(granted))
        , refused(std::move(refused))
        , supervisor(new SuggestDataInput({}, serverList("list_user_f")))
        , password(new QLineEdit)
        , isGive(new QCheckBox)
    {
        auto *rightName = new QLabel(described(right));
        auto *guests = new QLabel(texts(concerning.guestNames).join(u','));
        guests->setToolTip(guests->text());
        password->setEchoMode(QLineEdit::Password);
        setText(isGive, "supervisor_password");
        const bool optional = right.authFlag.startsWith(u'2');
        isGive->setChecked(true);
        isGive->setEnabled(optional);
        connect(isGive, &QCheckBox::toggled, password, &QWidget::setEnabled);
        Column{Form{"supervisor_right", rightName, br, "guest_name", guests, br, "supervisor_code", supervisor, br,
                    "basic:password", password, br, "", isGive},
               okCancel([this] { grant(); })}
            .attachTo(content());
        guests->setVisible(concerning.accounts.isValid());
    }

    ~SupervisorWnd() override { answer(refused); }

protected:
    void closeRequested() override
    {
        answer(refused);
        close(false);
        deleteLater();
    }
    void pressedOutside() override {}

private:
    void answer(const Reply<> &outcome)
    {
        if (!std::exchange(answered, true))
            outcome();
    }

    void grant()
    {
        const bool withPassword = isGive->isChecked();
        if (!checkFields(
                {{supervisor, !supervisor->text().isEmpty() && supervisor->isKnown(), "basic:username_required"},
                 {password, !withPassword || !password->text().trimmed().isEmpty(), "basic:password_required"}}))
            return;
        UserAuthTempFacadeService::saveUserAuthTemp(right.code, concerning.accounts, concerning.guestNames,
                                                    supervisor->text(), password->text(), withPassword ? "T" : "F",
                                                    {this, [this] {
                                                         answer(granted);
                                                         close(false);
                                                         deleteLater();
                                                     }});
    }

    UserAuth right;
    CheckUserAuth::Concerning concerning;
    Reply<> granted, refused;
    bool answered = false;
    SuggestDataInput *supervisor;
    QLineEdit *password;
    QCheckBox *isGive;
};

} // namespace

bool UserManager::checkAuthAndAlert(const QString &keys)
{
    if (checkAuth(keys, true) == "1")
        return true;
    MessageUtil::showWithoutPermissionDialog(keys);
    return false;
}

void MessageUtil::showWithoutPermissionDialog(const QString &keys)
{
    if (keys.isNull()) {
        TheAlert::show(Language::text("no_authority_access"));
        return;
    }
    auto *owner = UserManager::whileLoggedIn();
    UserAuthTempFacadeService::findUserAuthByCodes(
        keys, {owner, [keys](const QList<UserAuth> &known) { TheAlert::show(missingRightsText(keys, known)); }},
        {owner, [keys](const Fault &) {
             TheAlert::show(LanguageUtil::getMessage(Language::text("no_authority_descript"), keys));
         }});
}

void CheckUserAuth::check(const QString &key, const Concerning &concerning, Reply<> granted, Reply<> refused,
                          bool alert)
{
    if (UserManager::checkAuth(key, true) == "1") {
        granted();
        return;
    }
    auto *owner = UserManager::whileLoggedIn();
    UserAuthTempFacadeService::findUserAuthByCode(
        key,
        {owner,
         [=](const std::optional<UserAuth> &right) {
             const bool grantable = right && !right->authFlag.isEmpty() && !right->authFlag.startsWith(u'0');
             if (grantable)
                 (new SupervisorWnd(*right, concerning, granted, refused))->open();
             else if (alert)
                 TheAlert::show(
                     right ? LanguageUtil::getMessage(Language::text("right_refused"), right->code, described(*right))
                           : LanguageUtil::getMessage(Language::text("no_authority_define"), key),
                     Language::text("right_refused_title"), TheAlert::OK, nullptr,
                     {owner, [refused](TheAlert::Button) { refused(); }});
             else
                 refused();
         }},
        {owner, [refused](const Fault &fault) {
             Q_EMIT Service::dispatcher()->serviceError(fault, true);
             refused();
         }});
}

#include "rights.moc"
