#include "app/rights.h"

#include "hotel/staff/rights_service.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/the_alert.h"

#include <QCheckBox>
#include <QLabel>

namespace {

QString localizedRightName(const UserAuth &right)
{
    return LanguageUtil::localizedName(right.descript, right.descriptEn);
}

QString requiredRightsText(const QString &keys, const QList<UserAuth> &foundRights)
{
    const auto find = [&](const QString &key) {
        return std::find_if(foundRights.begin(), foundRights.end(),
                            [&](const UserAuth &right) { return right.code.compare(key, Qt::CaseInsensitive) == 0; });
    };
    const bool isChinese = Language::locale().startsWith("zh");
    const auto *const spaceAfterKey = isChinese ? "" : " ";
    QStringList descriptions, unknownKeys;
    for (const auto &key : keys.split(u',')) {
        const auto right = find(key);
        if (right == foundRights.end()) {
            unknownKeys.append(key);
            continue;
        }
        const auto parent = find(right->parentCode);
        const auto parentPrefix = parent == foundRights.end() ? QString() : localizedRightName(*parent) + " - ";
        descriptions.append(parentPrefix + key + spaceAfterKey + localizedRightName(*right));
    }
    if (!unknownKeys.isEmpty()) // the hotel's server doesn't define these rights
        return Language::text("no_authority_define", unknownKeys.join(u','));
    return Language::text("no_authority", descriptions.join(" | "));
}

// `value` is a string or a list of strings.
QStringList toStringList(const QVariant &value)
{
    const bool isList = value.canConvert<QVariantList>() && value.metaType().id() != QMetaType::QString;
    return isList ? value.toStringList() : QStringList(value.toString());
}

void showRightRefusedMessage(const QString &key, const std::optional<UserAuth> &right, const Callback<> &closed)
{
    const auto text = right ? Language::text("right_refused", right->code, localizedRightName(*right))
                            : Language::text("no_authority_define", key);
    TheAlert::show(text, Language::text("right_refused_title"), TheAlert::OK, nullptr,
                   {UserManager::sessionContext(), [closed](TheAlert::Button) { closed(); }});
}

// Shows a form in which a supervisor can grant the right for one operation.
void promptSupervisor(const UserAuth &right, const CheckUserAuth::AffectedRecords &affected, const Callback<> &granted,
                      const Callback<> &refused)
{
    auto *guests = new QLabel(toStringList(affected.guestNames).join(u','));
    guests->setToolTip(guests->text());
    const bool hasAffectedRecords = affected.accounts.isValid();
    if (!hasAffectedRecords)
        guests->hide();
    auto *supervisor = new SuggestDataInput({}, createServerListSource("list_user_f"));
    auto *password = new PasswordInput;
    auto *requirePasswordCheckBox = new QCheckBox;
    setText(requirePasswordCheckBox, "supervisor_password");
    requirePasswordCheckBox->setChecked(true);
    requirePasswordCheckBox->setEnabled(right.isGrantableWithoutPassword());
    QObject::connect(requirePasswordCheckBox, &QCheckBox::toggled, password, &QWidget::setEnabled);
    const auto isSupervisorCodeValid = [supervisor] {
        return !supervisor->text().isEmpty() && supervisor->isEmptyOrAcceptedCode();
    };
    const auto isPasswordGiven = [=] {
        return !requirePasswordCheckBox->isChecked() || !password->text().trimmed().isEmpty();
    };
    const auto sendGrant = [=](const QVariantMap &typed, const CompletionHandler &done) {
        const auto *const requiresPassword = requirePasswordCheckBox->isChecked() ? "T" : "F";
        UserAuthTempFacadeService::saveUserAuthTemp(right.code, affected.accounts, affected.guestNames,
                                                    typed["supervisor"].toString(), typed["password"].toString(),
                                                    requiresPassword, done);
    };
    auto *dialog = new FormDialog(
        "supervisor_title", QVariantMap(),
        {{"", "supervisor_right", new QLabel(localizedRightName(right))},
         {"", "guest_name", guests},
         {"supervisor",
          "supervisor_code",
          supervisor,
          {.check = errorUnless("basic:username_required", isSupervisorCodeValid)}},
         {"password", "basic:password", password, {.check = errorUnless("basic:password_required", isPasswordGiven)}},
         {"", noCaption, requirePasswordCheckBox}},
        sendGrant);
    // Calls `refused` if the dialog is closed in any other way than by granting the right.
    const auto isGranted = std::make_shared<bool>(false);
    QObject::connect(dialog, &QObject::destroyed, [=] {
        if (!*isGranted)
            refused();
    });
    dialog->open({UserManager::sessionContext(), [=] {
                      *isGranted = true;
                      granted();
                  }});
    // Ignores what the user is still typing, because it is meant for the previous form.
    TypeAhead::requireReading(dialog);
}

} // namespace

bool UserManager::hasRights(const QString &keys)
{
    constexpr bool areAllRequired = true;
    return checkAuth(keys, areAllRequired) == "1"; // "1" stands for yes
}

bool UserManager::checkAuthAndAlert(const QString &keys)
{
    if (hasRights(keys))
        return true;
    MessageUtil::showWithoutPermissionDialog(keys);
    return false;
}

void MessageUtil::showWithoutPermissionDialog(const QString &keys)
{
    if (keys.isNull()) { // the caller doesn't say which right is missing
        TheAlert::show(Language::text("no_authority_access"));
        return;
    }
    const auto showNames = [keys](const QList<UserAuth> &rights) { TheAlert::show(requiredRightsText(keys, rights)); };
    const auto showKeys = [keys](const Fault &) { TheAlert::show(Language::text("no_authority_descript", keys)); };
    auto *owner = UserManager::sessionContext();
    UserAuthTempFacadeService::findUserAuthByCodes(keys, {owner, showNames}, {owner, showKeys});
}

void CheckUserAuth::check(const QString &key, const AffectedRecords &affected, Callback<> granted, Callback<> refused,
                          bool alert)
{
    if (UserManager::hasRights(key)) {
        granted();
        return;
    }
    const auto askSupervisorIfPossible = [=](const std::optional<UserAuth> &right) {
        if (right && right->isGrantable())
            promptSupervisor(*right, affected, granted, refused);
        else if (alert)
            showRightRefusedMessage(key, right, refused);
        else
            refused();
    };
    const auto showFaultAndRefuse = [refused](const Fault &fault) {
        constexpr bool showAlert = true;
        Q_EMIT Service::dispatcher()->remoteCallFailed(fault, showAlert); // shows the general error message
        refused();
    };
    auto *owner = UserManager::sessionContext();
    UserAuthTempFacadeService::findUserAuthByCode(key, {owner, askSupervisorIfPossible}, {owner, showFaultAndRefuse});
}
