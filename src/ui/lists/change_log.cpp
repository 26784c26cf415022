#include "ui/lists/change_log.h"

#include "base/date_utils.h"
#include "hotel/staff/session.h"
#include "hotel/system/system_service.h"
#include "ui/lists/list_view.h"
#include "ui/panels/dialog.h"
#include "ui/theme/theme.h"

static constexpr int firstChange = 0, maxShownChanges = 5000;

QList<GridColumn> ChangeLog::columns()
{
    return {{"createDatetime", "date_time_gridColumn", 130, GridColumn::Text, DateUtils::dateAndTimeMask},
            {"createUser", "user", 70},
            {"descript|descriptEn", "log_field", 120}, // in Chinese or English, depending on the program's language
            {"oldValue", "log_before", 160},
            {"newValue", "log_after", 160}};
}

void ChangeLog::load(const QString &entity, const QString &id, const Callback<QVariantList> &rows)
{
    const auto passRows = [rows](const Container &answer) { rows(answer.results); };
    LogFacadeService::listLogInfo(entity, id, firstChange, maxShownChanges, {UserManager::sessionContext(), passRows});
}

void ChangeLog::open(const QString &entity, const QString &id)
{
    auto *window = new AbstractWnd("log");
    const auto fetchChanges = [=](const Callback<Container> &show) {
        LogFacadeService::listLogInfo(entity, id, firstChange, maxShownChanges, show);
    };
    auto *list = new ListView({.source = fetchChanges, .columns = columns()});
    list->setMinimumSize(Theme::size(660), Theme::size(360));
    Column{list}.attachTo(window->content());
    window->showCloseButton(true);
    window->open();
    list->search();
}
