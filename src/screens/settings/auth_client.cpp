#include "screens/settings/auth_client.h"

#include "base/date_utils.h"
#include "hotel/staff/rights_service.h"
#include "hotel/staff/session.h"
#include "hotel/staff/user_service.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "screens/settings/rights_dialog.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/choice_box.h"
#include "ui/fields/sex_button_bar.h"
#include "ui/theme/icon.h"

using namespace FUserAuthFacadeService; // the server's requests for users and their roles
using UserSavedCallback = RecordStore<UserEntry>::SaveCallback;

namespace {

constexpr auto userEditRight = "AUTH!USER!EDIT";
constexpr int userFieldsPerRow = 1;
const ChoiceBox::Choices userStateChoices{{"F", "now_using"}, {"T", "stop_use"}}; // values of `isHalt`

bool isAddedToHotel(const QVariant &user) { return value(user, "sync") == QVariant(UserSynDto::AddedToHotel); }
bool isSavedUserOfHotel(const UserEntry &user) { return !user.isNew() && user.sync == UserSynDto::AddedToHotel; }
bool isUserHalted(const UserEntry &user) { return user.isHalt == u"T"; }

void fetchUsersOfGroupAndHotel(const ListCallback &show)
{
    const auto fetchUsersOfHotel = [show](const QList<User> &usersOfGroup) {
        const auto showAll = [show, usersOfGroup](const QList<User> &usersOfHotel) {
            show(toVariantRows(markUsersAddedToHotel(usersOfGroup, usersOfHotel)));
        };
        listUser({show, showAll});
    };
    listUserFromGroup({show, fetchUsersOfHotel});
}

void fetchDiscountLimit(const UserEntry &user, const Callback<std::optional<UserEntry>> &found)
{
    const auto addDiscountLimit = [user, found](const std::optional<UserRatePrivilege> &privilege) {
        auto completeUser = user;
        if (privilege)
            completeUser.ratio = privilege->ratio.toString();
        found(completeUser);
    };
    UserRatePrivilegeFacadeService::findUserRatePrivilegeByUserId(user.id, {found, addDiscountLimit});
}

// Adds the user's roles and discount limit, which are stored separately.
void fetchUserDetails(const UserEntry &user, const Callback<std::optional<UserEntry>> &found)
{
    // If the user exists only in the hotel group, the form shows a note instead of the user's data.
    if (user.sync != UserSynDto::AddedToHotel) {
        UserEntry emptyUser;
        emptyUser.sync = user.sync;
        return found(emptyUser);
    }
    const auto addRoles = [user, found](const QList<UserRole> &roles) {
        QStringList ids;
        for (const auto &role : roles)
            ids << role.id.toString();
        auto userWithRoles = user;
        userWithRoles.roles = ids.join(u',');
        fetchDiscountLimit(userWithRoles, found);
    };
    listUserRoleByUserId(user.id, {found, addRoles});
}

User userEntryToUser(const UserEntry &entry)
{
    User user;
    copyMatchingFields(entry, user);
    if (user.cacheId.orZero() == 0)
        user.cacheId = Num(); // the server expects an unset number instead of 0
    return user;
}

// Fetches the user's current data before a change is saved.
void refetchUser(const UserEntry &record, const Callback<std::optional<UserEntry>> &current)
{
    const auto findUser = [=](const QList<User> &users) {
        const auto found = std::ranges::find(users, record.id, &User::id);
        if (found == users.end())
            return current(std::nullopt); // deleted meanwhile
        auto user = record;
        copyMatchingFields(*found, user);
        fetchUserDetails(user, current);
    };
    listUser({current, findUser});
}

void saveDiscountLimit(const UserEntry &user, const Callback<> &done)
{
    auto privilege = createRecordWithHotelIds<UserRatePrivilege>();
    privilege.userId = user.id;
    if (!user.ratio.isEmpty())
        privilege.ratio = user.ratio.toDouble();
    UserRatePrivilegeFacadeService::saveOrUpdateByUserId(
        privilege, done, createFaultThenContinueCallback("users_ratio" /* "Discount limit" */, done));
}

void saveRoles(const UserEntry &user, const AddedAndRemovedRoles &roles, const Callback<> &done)
{
    UserAuthFacadeService::saveOrdeleteUserRoleByUserId(user.id.toString(), roles.addedRoleIds, roles.removedRoleIds,
                                                        done, createFaultThenContinueCallback("users_roles", done));
}

void saveDiscountLimitIfChanged(const UserEntry &user, const UserEntry &previousUser, const UserSavedCallback &saved)
{
    const Callback<> done{UserManager::sessionContext(), [=] { saved(user); }};
    if (user.ratio == previousUser.ratio)
        done();
    else
        saveDiscountLimit(user, done);
}

void saveChangedRolesAndDiscountLimit(const UserEntry &user, const UserEntry &previousUser,
                                      const AddedAndRemovedRoles &roles, const UserSavedCallback &saved)
{
    const auto saveLimit = [=] { saveDiscountLimitIfChanged(user, previousUser, saved); };
    if (roles.isEmpty())
        saveLimit();
    else
        saveRoles(user, roles, {UserManager::sessionContext(), saveLimit});
}

// Saves the user, then the roles, and then the discount limit. If one of the later steps fails, the user remains saved.
void saveUserWithRoles(UserEntry input, const UserEntry &previousUser, const AddedAndRemovedRoles &roles,
                       const UserSavedCallback &saved)
{
    input.code = input.code.toUpper();
    if (!roles.isEmpty())
        input.isFuncSpecial = "T"; // says that the user's roles were changed
    if (previousUser.isNew()) {
        const auto addIdAndSaveRest = [=](const User &savedUser) {
            auto user = input;
            user.id = savedUser.id;
            saveChangedRolesAndDiscountLimit(user, previousUser, roles, saved);
        };
        saveUser(userEntryToUser(input), {UserManager::sessionContext(), addIdAndSaveRest});
    } else {
        const auto saveRest = [=] { saveChangedRolesAndDiscountLimit(input, previousUser, roles, saved); };
        updateUser(userEntryToUser(input), {UserManager::sessionContext(), saveRest});
    }
}

QList<UserRole> rolesOfferedInForm(const QVariantList &roles)
{
    const auto codesOfOfferedRoles = LocalDBUtil::getSysOptionByCatalogItem("system", "user_role_strings");
    return rolesAvailableInHotel(toRecords<UserRole>(roles), codesOfOfferedRoles, UserManager::getHotelBrandCode());
}

RecordStore<UserEntry> createUserStore(const AuthClient::UserFormInputs &userInputs)
{
    const auto saveWithRoles = [userInputs](UserEntry user, const UserEntry &previousUser,
                                            const UserSavedCallback &saved) {
        // The form edits only the department's code, so the record may still contain the id of another department.
        const auto department = userInputs.department->selectedItem<UserDept>();
        if (department.id.hasValue() && department.code == user.deptCode)
            user.deptId = department.id;
        const auto changedRoles = // roles that the form doesn't offer stay unchanged
            diffRoles(previousUser.roles, user.roles, rolesOfferedInForm(userInputs.roles->suggestDatas()));
        saveUserWithRoles(user, previousUser, changedRoles, saved);
    };
    const auto addWithRoles = [saveWithRoles](const UserEntry &input, const UserSavedCallback &saved) {
        const UserEntry noPreviousUser;
        saveWithRoles(input, noPreviousUser, saved);
    };
    return {.find = refetchUser, .add = addWithRoles, .update = saveWithRoles};
}

QString userStatusQuestion(const UserEntry &user, const char *questionTextKey)
{
    return user.code + ' ' + user.name + '\n' + Language::text(questionTextKey);
}

Action<UserEntry> createHaltUserAction(const RecordStore<UserEntry> &users)
{
    const auto haltUser = [users](const UserEntry &shown, const CompletionHandler &done) {
        const auto halt = [](UserEntry &current) { current.isHalt = "T"; };
        users.modify(shown, halt, done);
    };
    return {
        .caption = "list_mem_halt_label",
        .icon = "lock",
        .isShown = std::not_fn(isUserHalted),
        .isEnabled = isSavedUserOfHotel,
        .permission = "AUTH!USER!DEL",
        .refusalReason =
            [](const UserEntry &user) { return user.code == UserManager::getUserCode() ? "users_halt_oneself" : ""; },
        .question =
            [](const UserEntry &user) {
                return userStatusQuestion(user, "yest_want_stop" /* "Deactivate this user?" */);
            },
        .execute = haltUser};
}

Action<UserEntry> createReactivateUserAction(const RecordStore<UserEntry> &users)
{
    const auto reactivateUser = [users](const UserEntry &shown, const CompletionHandler &done) {
        const auto reactivate = [](UserEntry &current) { current.isHalt = "F"; };
        users.modify(shown, reactivate, done);
    };
    return {.caption = "renew",
            .icon = "unlock",
            .isShown = isUserHalted,
            .isEnabled = isSavedUserOfHotel,
            .permission = "AUTH!USER!DEL",
            .question = [](const UserEntry &user) { return userStatusQuestion(user, "yes_want_renew"); },
            .execute = reactivateUser};
}

UserEntry createDefaultUserRecord(SexButtonBar *sexButtons)
{
    auto user = createRecordWithHotelIds<UserEntry>();
    user.sync = UserSynDto::AddedToHotel;
    user.isFuncSpecial = "T"; // a new user's roles count as changed
    user.isHalt = "F";
    sexButtons->setCode({}); // selects the default button
    user.sex = sexButtons->code();
    return user;
}

// Loads the user of the selected row into the form.
void loadUser(const QVariant &row, const Callback<std::optional<UserEntry>> &found)
{
    UserEntry user;
    copyMatchingFields(toRecord<UserSynDto>(row), user);
    fetchUserDetails(user, found);
}

// The limit is the lowest share of the normal price that the user may charge, such as 0.8.
QString validateDiscountLimit(const QVariant &input)
{
    const double ratio = input.toString().toDouble();
    return ratio >= 0 && ratio <= 1 ? QString() : QStringLiteral("users_ratio_range");
}

// A note that explains why a user's details are missing.
FormField createUserNotInHotelNote()
{
    auto *label = new QLabel;
    setStyleClass(label, "muted");
    label->setWordWrap(true);
    const auto text = [](const QVariant &user) { // gets the whole record, because the label has no field name
        return value(user, "sync") == QVariant(UserSynDto::OnlyInGroup) ? Language::text("users_not_here") : QString();
    };
    return {"", noCaption, label,
            FieldRules{.text = text, .takesWholeRow = true, .isShown = [label] { return !label->text().isEmpty(); }}};
}

SexButtonBar *addSexChoices(SexButtonBar *bar)
{
    bar->setCodeRows(toVariantRows(LocalDBUtil::getCodeBaseByParentCode(StaticConst::SEX)));
    return bar;
}

SuggestDataInput *createDepartmentInput() { return new SuggestDataInput(SuggestCodeDescript, listUserDept); }

// Selects roles by id, because names may not be unique. Hidden roles can't be assigned here, but users may have them.
SuggestDataInput *createRolesInput()
{
    static constexpr CodeListDefinition roleList{.key = "id",
                                                 .searchedFields = {"code", "descript"},
                                                 .columns = {{SuggestLists::code, SuggestLists::descript}},
                                                 .acceptsMultipleCodes = true,
                                                 .inputHidesCode = true};
    auto *roles = new SuggestDataInput(roleList, listUserRole);
    roles->panel()->setRowFilter([](const QVariant &role) { return !rolesOfferedInForm({role}).isEmpty(); });
    return roles;
}

QVariant addedToHotelText(const QVariant &user)
{
    return Language::text(isAddedToHotel(user) ? "yesLabel" : "noLabel");
}

QIcon addedToHotelIcon(const QVariant &user)
{
    return createColourSquareIcon(Theme::colour(isAddedToHotel(user) ? Theme::Green : Theme::Error));
}

QList<FormField> createUserFields(const AuthClient::UserFormInputs &userInputs,
                                  const std::function<QString(const QVariant &code)> &userCodeError)
{
    constexpr auto unknownCodeError = "catalogue_not_valid";
    const auto formatLastLogin = [](const QVariant &time) { return DateUtils::format(time, DateUtils::timeformat); };
    return {createUserNotInHotelNote(),
            {"code", "code", new QLineEdit, FieldRules{.check = userCodeError, .possibleLockReasons = {"saved"}}},
            {"name", "name", new QLineEdit, FieldRules{.check = required("name_not_null")}},
            {"sex", "sex_gridColumn", userInputs.sex},
            {"deptCode", "department_gridColumn", userInputs.department,
             FieldRules{.check = required("users_no_department"), .unknownCodeError = unknownCodeError}},
            {"job", "users_job", new CodeBaseInput(StaticConst::HOTEL_JOB),
             FieldRules{.check = required("users_no_job"), .unknownCodeError = unknownCodeError}},
            {"roles", "users_roles", userInputs.roles,
             FieldRules{.check = required("users_no_role"), .unknownCodeError = unknownCodeError}},
            {"ratio", "users_ratio", new OptionalAmountInput({.isMoney = false}),
             FieldRules{.check = validateDiscountLimit}},
            {"phone", "phone_no", new QLineEdit},
            {"mobile", "cellphone", new QLineEdit, FieldRules{.isBesidePreviousField = true}},
            {"email", "email", new QLineEdit},
            {"loginDate", "last_login_colon", new QLabel, FieldRules{.text = formatLastLogin}}};
}

Action<UserEntry> createUserRightsAction()
{
    return {.caption = "users_rights",
            .icon = "rights",
            .isEnabled = isSavedUserOfHotel,
            .permission = userEditRight,
            .execute = [](const UserEntry &user) { openUserRightsDialog(userEntryToUser(user)); }};
}

} // namespace

// Creates these inputs first, because the base class needs functions that use them.
AuthClient::AuthClient()
    : AuthClient({createDepartmentInput(), createRolesInput(), addSexChoices(new SexButtonBar)})
{}

AuthClient::AuthClient(const UserFormInputs &userInputs)
    : ListWithFormScreen(
          {.source = fetchUsersOfGroupAndHotel,
           .columns = {{"code", "code", 80},
                       {"name", "name", 110},
                       createCodeDescriptionColumn("job", "users_job", 110, StaticConst::HOTEL_JOB),
                       {.title = "users_here", .width = 70, .text = addedToHotelText, .icon = addedToHotelIcon},
                       createCodeDescriptionColumn("sex", "sex_gridColumn", 60, StaticConst::SEX),
                       createChoiceTextColumn("isHalt", "status", 60, userStateChoices)},
           .search = {{.caption = "status",
                       .field = new ChoiceBox(userStateChoices),
                       .matches = [](const QVariant &user,
                                     const QVariant &halted) { return value(user, "isHalt") == halted; }}},
           .rowCountTextKey = "users_counted"},
          {.fields =
               createUserFields(userInputs, [this](const QVariant &code) { return userCodeError(code.toString()); }),
           .createRecord = [userInputs] { return createDefaultUserRecord(userInputs.sex); },
           .addPermission = "AUTH!USER!ADD",
           .editPermission = userEditRight,
           .isRecordEditable = [](const UserEntry &user) { return !isUserHalted(user); },
           .additionalActions = {createHaltUserAction(createUserStore(userInputs)),
                                 createReactivateUserAction(createUserStore(userInputs)), createUserRightsAction(),
                                 createReturnToHomeScreenAction<UserEntry>()},
           .recordStore = createUserStore(userInputs),
           .load = loadUser},
          userFieldsPerRow)
    , userFormInputs(userInputs)
{}

// Checks that no user has this code yet. A saved user's code can't be edited, and isn't checked. If the reply to a save
// is lost, the list is loaded again and contains the new user, so this check also prevents saving the user twice.
QString AuthClient::userCodeError(const QString &code) const
{
    if (code.isEmpty())
        return QStringLiteral("code_canot_null");
    const auto &users = list->fetchedRows();
    const bool isCodeInUse = std::any_of(users.begin(), users.end(), [&](const QVariant &user) {
        return value(user, "code").toString().compare(code, Qt::CaseInsensitive) == 0;
    });
    return isCodeInUse ? QStringLiteral("users_code_taken") : QString();
}

void AuthClient::opened()
{
    // The codes, departments and roles may have changed since the screen was opened last.
    addSexChoices(userFormInputs.sex);
    userFormInputs.department->invalidateSuggestedRecords();
    userFormInputs.roles->invalidateSuggestedRecords();
    ListWithFormScreen::opened();
}
