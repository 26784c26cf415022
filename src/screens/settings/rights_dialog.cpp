#include "screens/settings/rights_dialog.h"

#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/staff/session.h"
#include "hotel/staff/user_rights.h"
#include "hotel/staff/user_service.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/grids/grid.h"
#include "ui/panels/toast.h"
#include "ui/theme/theme.h"

using namespace UserAuthCacheCustomFacadeService; // the server's requests for the rights of single users

static void saveUserRights(const User &user, const QString &rightCodes, const CompletionHandler &saved)
{
    auto userRights = createRecordWithHotelIds<UserAuthCacheCustom>();
    userRights.userId = user.id;
    userRights.authCacheStr = rightCodes; // the codes of all rights that the user has
    const auto showSuccess = [saved] {
        showToast(Language::text("users_rights_saved"));
        saved();
    };
    saveOrUpdateUserAuthCacheCustomByUserId(userRights, {UserManager::sessionContext(), showSuccess});
}

static void showFetchedUserRights(const User &user, const QList<UserAuthAllowDto> &rights,
                                  const QVariantList &categories)
{
    auto *rightsTree = new Grid(
        {{"descript|descriptEn", "users_right", 360}, {"mark", "users_allowed", 70, GridColumn::TriStateCheckBox}});
    rightsTree->setTreeMode(true);
    rightsTree->setRows(buildRightsTree(rights, categories));
    rightsTree->setMinimumSize(Theme::size(480), Theme::size(440));
    // Applies the user's changes in the tree to `latestRights`, which may contain the changes of a colleague.
    const auto rightCodesToSave = [=](const QList<UserAuthAllowDto> &latestRights) {
        return userRightCodesToSave(rights, rightsTree->rows(), latestRights);
    };
    const auto isModified = [=, originalCodes = rightCodesToSave(rights)] {
        return rightCodesToSave(rights) != originalCodes;
    };
    const auto discardChanges = [=] { rightsTree->setRows(buildRightsTree(rights, categories)); };
    new UnsavedChanges(rightsTree, {.isModified = isModified, .discard = discardChanges});

    // Fetches the rights again first. If a colleague has removed a right meanwhile, it stays removed.
    const auto saveCheckedRights = [=](const QVariantMap &, const CompletionHandler &saved) {
        const auto saveRights = [=](const QList<UserAuthAllowDto> &latestRights) {
            saveUserRights(user, rightCodesToSave(latestRights), saved);
        };
        FUserAuthFacadeService::listUserAuthAllowByUserId(user.id, {rightsTree, saveRights});
    };
    auto *dialog = new FormDialog("users_rights", QVariantMap(),
                                  {{"", noCaption, rightsTree, FieldRules{.takesWholeRow = true}}}, saveCheckedRights);
    dialog->setTitleText(Language::text("users_rights_of", user.name));
    // Deletes the user's own rights, so that those of the roles apply again.
    dialog->addCloseLink("users_rights_reset", [id = user.id] {
        deleteUserAuthCacheCustomByUserId(
            id, {UserManager::sessionContext(), [] { showToast(Language::text("users_rights_by_roles")); }});
    });
    dialog->open();
}

void openUserRightsDialog(const User &user)
{
    auto *owner = UserManager::sessionContext();
    const auto fetchRights = [=](const QVariantList &categories) {
        const auto showRights = [=](const QList<UserAuthAllowDto> &rights) {
            showFetchedUserRights(user, rights, categories);
        };
        FUserAuthFacadeService::listUserAuthAllowByUserId(user.id, {owner, showRights});
    };
    constexpr auto rightCategoriesList = "auth_code_parent_yun";
    FCommonFacadeService::listBySyslistMeta(rightCategoriesList, "is_halt = 'F'", {owner, fetchRights});
}
