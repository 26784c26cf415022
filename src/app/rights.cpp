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

QString requiredRightsText(const QString &rightCodes, const QList<UserAuth> &foundRights)
{
    const auto find = [&](const QString &rightCode) {
        return std::find_if(foundRights.begin(), foundRights.end(), [&](const UserAuth &right) {
            return right.code.compare(rightCode, Qt::CaseInsensitive) == 0;
        });
    };
    const bool isChinese = Language::locale().startsWith("zh");
    const auto *const spaceAfterCode = isChinese ? "" : " ";
    QStringList descriptions, unknownCodes;
    for (const auto &rightCode : rightCodes.split(u',')) {
        const auto right = find(rightCode);
        if (right == foundRights.end()) {
            unknownCodes.append(rightCode);
            continue;
        }
        const auto parent = find(right->parentCode);
        const auto parentPrefix = parent == foundRights.end() ? QString() : localizedRightName(*parent) + " - ";
        descriptions.append(parentPrefix + rightCode + spaceAfterCode + localizedRightName(*right));
    }
    if (!unknownCodes.isEmpty()) // the hotel's server doesn't define these rights
        return Language::text("no_authority_define", unknownCodes.join(u','));
    return Language::text("no_authority", descriptions.join(" | "));
}

// `value` is a string or a list of strings.
QStringList toStringList(const QVariant &value)
{
    const bool isString = value.metaType().id() == QMetaType::QString;
    const bool isList = !isString && value.canConvert<QVariantList>();
    return isList ? value.toStringList() : QStringList(value.toString());
}

void showRightRefusedMessage(const QString &rightCode, const std::optional<UserAuth> &right, const Callback<> &closed)
{
    const auto text = right ? Language::text("right_refused", right->code, localizedRightName(*right))
                            : Language::text("no_authority_define", rightCode);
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
    // Fields without a name are only displayed, or set how the password is used.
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

// UserManager is a namespace. Its other functions are declared in hotel/staff/session.h.
bool UserManager::hasRights(const QString &rightCodes)
{
    constexpr bool areAllRequired = true;
    return checkAuth(rightCodes, areAllRequired) == "1"; // "1" stands for yes
}

bool UserManager::checkAuthAndAlert(const QString &rightCodes)
{
    if (hasRights(rightCodes))
        return true;
    MessageUtil::showWithoutPermissionDialog(rightCodes);
    return false;
}

void MessageUtil::showWithoutPermissionDialog(const QString &rightCodes)
{
    if (rightCodes.isNull()) { // the caller doesn't say which right is missing
        TheAlert::show(Language::text("no_authority_access"));
        return;
    }
    const auto showNames = [rightCodes](const QList<UserAuth> &rights) {
        TheAlert::show(requiredRightsText(rightCodes, rights));
    };
    const auto showCodes = [rightCodes](const Fault &) {
        TheAlert::show(Language::text("no_authority_descript", rightCodes));
    };
    auto *owner = UserManager::sessionContext();
    UserAuthTempFacadeService::findUserAuthByCodes(rightCodes, {owner, showNames}, {owner, showCodes});
}

void CheckUserAuth::check(const QString &rightCode, const AffectedRecords &affected, Callback<> granted,
                          Callback<> refused, bool alertIfNotGrantable)
{
    if (UserManager::hasRights(rightCode)) {
        granted();
        return;
    }
    const auto askSupervisorIfPossible = [=](const std::optional<UserAuth> &right) {
        if (right && right->isGrantable())
            promptSupervisor(*right, affected, granted, refused);
        else if (alertIfNotGrantable)
            showRightRefusedMessage(rightCode, right, refused);
        else
            refused();
    };
    const auto showFaultAndRefuse = [refused](const Fault &fault) {
        constexpr bool showAlert = true;
        Q_EMIT Service::dispatcher()->remoteCallFailed(fault, showAlert); // shows the general error message
        refused();
    };
    auto *owner = UserManager::sessionContext();
    UserAuthTempFacadeService::findUserAuthByCode(rightCode, {owner, askSupervisorIfPossible},
                                                  {owner, showFaultAndRefuse});
}
