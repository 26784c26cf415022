/*
 * Lays out the bar and keeps it in step with the screen area, the session and the language. The
 * buttons act on the MiddleContent, and its moved signal leads back to showWay, which sets what
 * can be clicked. The texts come from shared session data through refreshTime, which runs on
 * opening, after AUDIT_COMPLETE and when the language changes. The clock stands still between
 * those calls.
 */
#include "app/top_bar.h"

#include "app/module_area.h"
#include "base/config.h"
#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/constants.h"
#include "hotel/event_types.h"
#include "hotel/session.h"
#include "hotel/shared_state.h"
#include "hotel/workstation_service.h"
#include "ui/icon.h"
#include "ui/layout.h"
#include "ui/shortcut.h"

#include <QLabel>
#include <QMouseEvent>
#include <QToolButton>

namespace {

QToolButton *tool(const char *iconName, const char *tipKey, const QKeySequence &keys = {})
{
    auto *button = new QToolButton;
    button->setIcon(icon(iconName));
    button->setAutoRaise(true);
    // A click leaves the keyboard focus in the field where the user is typing.
    button->setFocusPolicy(Qt::NoFocus);
    setTip(button, tipKey);
    if (!keys.isEmpty())
        shortcut(button, keys);
    return button;
}

// A number that no cashier entry has gives an empty text, which blanks the label.
QString shiftLabel(int shift)
{
    for (const auto &cashier : StaticVar::cashiers())
        if (value(cashier, "code").toInt() == shift)
            return value(cashier, "label").toString();
    return {};
}

} // namespace

// The area must not be null and must live as long as the bar, because showWay and the F5 shortcut
// use it unchecked.
TopContent::TopContent(MiddleContent *area, QWidget *parent)
    : OCContainer(parent)
    , area(area)
    , back(tool("back", "basic:back_label"))
    , forward(tool("forward", "top_forward"))
    , refresh(tool("refresh", "top_refresh"))
    , home(tool("home", "top_home"))
    , hotel(new QLabel)
    , clock(new QLabel)
    , cashier(new QLabel)
    , user(new QLabel)
    , training(new QLabel)
{
    setLook(this, "band");
    setLook(hotel, "title");
    setLook(training, "badge");
    setText(training, "basic:training");
    auto *leave = tool("logout", "top_logout", Qt::Key_F12);

    connect(back, &QToolButton::clicked, area, &MiddleContent::backward);
    connect(forward, &QToolButton::clicked, area, &MiddleContent::forward);
    connect(refresh, &QToolButton::clicked, area, &MiddleContent::refresh);
    connect(home, &QToolButton::clicked, this, [] { Views::openClient(StaticConst::CLIENT_HOME); });
    connect(leave, &QToolButton::clicked, this, &TopContent::logout);
    connect(area, &MiddleContent::moved, this, &TopContent::showWay);
    shortcut(this, Qt::Key_F5, [area] { area->refresh(); });

    setFixedHeight(Theme::size(50));
    Row{noMargin,
        spacing(Theme::Gap),
        back,
        forward,
        refresh,
        home,
        spacing(Theme::Gap),
        hotel,
        training,
        stretch,
        clock,
        cashier,
        user,
        leave,
        spacing(Theme::Gap)}
        .attachTo(this);
    followLanguage(this, [this] { refreshTime(); });
}

void TopContent::opened()
{
    // Read at each opening, while the badge itself is built once.
    training->setVisible(LoadConfig::isTrain);
    EventLocator::listen(EventTypes::AUDIT_COMPLETE, whileOpen(), [this] { refreshTime(); });
    refreshTime();
    showWay();
}

// Holds no history of its own: the area is asked again after each move.
void TopContent::showWay()
{
    back->setEnabled(area->canBackward());
    forward->setEnabled(area->canForward());
    refresh->setEnabled(area->canRefresh());
}

void TopContent::refreshTime()
{
    const auto &session = UserManager::instance();
    const bool chinese = LanguageUtil::isChinese();
    // The English name is used only outside Chinese and only if there is one, so a hotel without
    // it shows its own name in both cases.
    const auto name = [chinese](const QString &own, const QString &english) {
        return chinese || english.isEmpty() ? own : english;
    };
    // Without a hotel or user, the label keeps its former text.
    if (session.hotel)
        hotel->setText(name(session.hotel->descript, session.hotel->descriptEn));
    if (session.user)
        user->setText(name(session.user->name, session.user->nameEn));
    cashier->setText(shiftLabel(UserManager::getCashier()));
    const auto day = DateUtils::parseDateString(DateUtils::bizDateStr);
    // If the business date can't be parsed, it's shown as it stands, and only the part from
    // weekformat is left out.
    clock->setText(DateUtils::bizDateStr + ' ' + (day.isValid() ? DateUtils::format(day, DateUtils::weekformat) : "") +
                   ' ' + DateUtils::format(DateUtils::localTime(), DateUtils::hmformat));
}

void TopContent::logout()
{
    WorkStationStatusFacadeService::exitWorkStation();
    EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::LOGOUT);
}

void TopContent::mouseDoubleClickEvent(QMouseEvent *event)
{
    // childAt finds no hidden children, so the place of a hidden badge counts as empty. Double
    // clicks on a visible label or button don't emit the signal.
    if (!childAt(event->position().toPoint()))
        Q_EMIT doubleClicked();
}
