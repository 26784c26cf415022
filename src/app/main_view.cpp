#include "app/main_view.h"

#include "app/error_msg_wnd.h"
#include "app/top_bar.h"
#include "hotel/constants.h"
#include "hotel/event_types.h"
#include "hotel/shared_state.h"
#include "ui/layout.h"

MainView::MainView(const QList<Screen> &screens, QWidget *parent)
    : OCContainer(parent)
    , middleContent(new MiddleContent(screens))
    , topContent(new TopContent(middleContent))
    , clockJob(61, [this] { topContent->refreshTime(); })
{
    Column{noMargin, topContent, {middleContent, 1}}.attachTo(this);
    EventLocator::listen(EventTypes::CLIENT_ERROR_MSG, this,
                         [](const QString &title, const QString &text, const QString &detail) {
                             ErrorMsgWnd::show(title, text, detail);
                         });
    // The hotel's own rules say what matters in the detail.
    EventLocator::listen(EventTypes::CLIENT_ERROR_BIZ_MSG, this,
                         [](const QString &title, const QString &text, const QString &detail) {
                             ErrorMsgWnd::show(title, detail, text);
                         });
}

void MainView::opened()
{
    StaticVar::syncOk = false;
    TimerUtil::timer()->start();
    clockJob.start();
    middleContent->openView(StaticConst::CLIENT_HOME);
}

void MainView::closed()
{
    clockJob.stop();
    TimerUtil::timer()->stop();
    middleContent->unloadClient();
}
