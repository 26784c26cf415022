#include "screens/users/rights_window.h"

#include "hotel/staff/session.h"
#include "hotel/staff/user_rights.h"
#include "hotel/staff/user_service.h"
#include "hotel/system/common_service.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/panels/passing_note.h"
#include "ui/theme/theme.h"

void RightsWindow::open(const User &user)
{
    auto *owner = UserManager::whileLoggedIn();
    FCommonFacadeService::listBySyslistMeta(
        {}, "auth_code_parent_yun", "is_halt = 'F'",
        {owner, [=](const QVariantList &categories) {
             FUserAuthFacadeService::listUserAuthAllowByUserId(
                 {}, user.id, {owner, [=](const QList<UserAuthAllowDto> &rights) {
                                   (new RightsWindow(user, rights, categories))->AbstractWnd::open();
                               }});
         }});
}

RightsWindow::RightsWindow(const User &user, const QList<UserAuthAllowDto> &rights, const QVariantList &categories)
    : AbstractWnd(LanguageUtil::getMessage(Language::text("users_rights_of"), user.name))
    , user(user)
    , rights(rights)
    , tree(new Grid({{"descript|descriptEn", "users_right", 360}, {"mark", "users_allowed", 70, GridColumn::Mark}}))
{
    tree->setTree(true);
    tree->setRows(rightsTree(rights, categories));
    tree->setMinimumSize(Theme::size(480), Theme::size(440));
    const auto last = okCancel([this] { save(); });
    auto *byRoles = pushButton("users_rights_reset", this, [this] { reset(); });
    static_cast<QBoxLayout *>(last.layout)->insertWidget(0, byRoles);
    Column{{tree, 1}, last}.attachTo(content());
}

void RightsWindow::told(const char *text)
{
    sayInPassing(Language::text(text));
    close(true);
}

void RightsWindow::save()
{
    auto stored = ofThisHotel<UserAuthCacheCustom>();
    stored.userId = user.id;
    stored.authCacheStr = rightString(rights, tree->rows());
    UserAuthCacheCustomFacadeService::saveOrUpdateUserAuthCacheCustomByUserId(
        stored, {this, [this] { told("users_rights_saved"); }});
}

void RightsWindow::reset()
{
    UserAuthCacheCustomFacadeService::deleteUserAuthCacheCustomByUserId(
        {}, user.id, {this, [this] { told("users_rights_by_roles"); }});
}
