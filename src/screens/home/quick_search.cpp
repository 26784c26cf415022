#include "screens/home/quick_search.h"

#include "app/open_stay.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/stay/front_desk.h"
#include "hotel/system/system_service.h"
#include "local/options.h"
#include "remote/background.h"
#include "ui/forms/layout.h"
#include "ui/forms/refusal.h"
#include "ui/grids/grid.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/drop_down.h"
#include "ui/theme/icon.h"
#include "ui/theme/texts.h"

#include <QHeaderView>
#include <QKeyEvent>

namespace {

constexpr int mostRows = 8;

QString day(const QVariant &row, const char *field)
{
    const auto date = DateUtils::toDate(value(row, field));
    return DateUtils::isNear(date) ? DateUtils::format(date, DateUtils::MM_DD) : DateUtils::formatDate(date);
}

// Guests who want to stay unnamed stand out, so that nobody calls them by name.
std::optional<QColor> secretColour()
{
    auto colour = SysOptionUtil::getSysOptionByCatalogItem("system", "f_color");
    if (colour.isEmpty())
        colour = "c_0xCC6666";
    return colour.startsWith("c_0x") ? std::optional(QColor('#' + colour.mid(4))) : std::nullopt;
}

} // namespace

QuickSearch::QuickSearch()
    : down(new DropDown(this))
    , list(new Grid(
          {{"rmno", "room_no", 78},
           {"name", "guest_name", 150, GridColumn::Names},
           {.field = "arr", .title = "arr", .width = 84, .text = [](const auto &row) { return day(row, "arr"); }},
           {.field = "dep", .title = "dep", .width = 84, .text = [](const auto &row) { return day(row, "dep"); }},
           {"type", "status", 70}}))
{
    setPlaceholder(this, "quick_search");
    takesInputMethod = true;
    setClearButtonEnabled(true);
    addAction(icon("search"), LeadingPosition);
    setFixedWidth(Theme::size(150));
    list->setIdentity("masterId");
    list->setFocusPolicy(Qt::NoFocus);
    list->setContextMenuPolicy(Qt::NoContextMenu);
    list->setFixedWidth(Theme::size(492));
    connect(list, &Grid::clicked, this, [this] { choose(list->selectedItem()); });
    connect(down, &DropDown::givenUp, this, &QuickSearch::giveUp);
    Column{noMargin, list}.attachTo(down);

    pause.setSingleShot(true);
    pause.setInterval(300);
    connect(&pause, &QTimer::timeout, this, &QuickSearch::search);
    connect(this, &QLineEdit::textEdited, this, [this] {
        isDue = true;
        pause.start();
    });
}

void QuickSearch::search()
{
    isDue = false;
    pause.stop();
    const Background background(Reply<Fault>(this, [this](const Fault &fault) {
        if (std::exchange(keysWait, {})) // nobody knows whether there is one
            TypedAhead::refuse(faultText(fault));
    }));
    SystemFacadeService::findSearchCondition(
        text(), {this, latest([this, typed = text()](const std::optional<SmartDto> &answer) {
                     answered = typed;
                     isDue = !hasFocus(); // whoever comes back sees what was found
                     const auto found = answer ? FrontDesk::foundRows(answer->lm) : QVariantList();
                     show(found);
                     release(found);
                 })});
}

// Whoever pressed Enter before the answer goes on with the one guest who was found, and chooses among several. What is
// typed for a guest who wasn't found doesn't happen to the one before.
void QuickSearch::release(const QVariantList &found)
{
    const auto keys = std::exchange(keysWait, {});
    if (!keys)
        return;
    if (found.isEmpty())
        return TypedAhead::refuse(LanguageUtil::getMessage(Language::text("search_refused"), text()));
    // The Enter goes to where the keyboard is by now, such as another program.
    if (found.size() > 1 || !hasFocus())
        TypedAhead::forget();
    if (found.size() == 1 && !hasFocus())
        choose(found.first());
}

// Nor while one of several is still to be chosen.
bool QuickSearch::event(QEvent *event)
{
    if (event->type() == QEvent::ShortcutOverride && down->isOpen()) {
        const auto &key = *static_cast<QKeyEvent *>(event);
        if (key.modifiers() == Qt::AltModifier && key.key() != Qt::Key_Alt) {
            TypedAhead::refuseAction(QKeySequence(key.keyCombination()).toString(QKeySequence::NativeText));
            event->accept();
            return true;
        }
    }
    return RetypedInput::event(event);
}

void QuickSearch::show(const QVariantList &found)
{
    down->close();
    // Who types on hears of what they find with more.
    if (found.isEmpty() && !text().isEmpty() && answered == text() && hasFocus())
        remark(this, Language::text("list_nothing_found"));
    if (found.isEmpty() || !hasFocus())
        return;
    list->setRowColour([secret = secretColour()](const QVariant &row, const QColor &plain) {
        return secret && value(row, "isSecret").toString() == u"T" ? *secret : plain;
    });
    list->setRows(found);
    list->selectRow(0);
    const int lines = std::min<int>(mostRows, int(found.size()));
    list->setFixedHeight(list->horizontalHeader()->sizeHint().height() +
                         lines * list->verticalHeader()->defaultSectionSize() + 4);
    down->open();
}

// Only stays can be opened from here.
void QuickSearch::choose(const QVariant &row)
{
    if (value(row, "clas").toString() != u"MASTER")
        return;
    down->close();
    latest.forget();
    openStay(value(row, "masterId").toDouble());
}

void QuickSearch::giveUp()
{
    clear();
    latest.forget();
}

void QuickSearch::step(int rows)
{
    const int count = list->model()->rowCount();
    end(false);
    if (count)
        list->selectRow((list->currentIndex().row() + rows + count) % count);
}

void QuickSearch::keyPressEvent(QKeyEvent *event)
{
    switch (event->key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
        if (down->isOpen())
            step(event->key() == Qt::Key_Up ? -1 : 1);
        return;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (down->isOpen() && answered == text())
            return choose(list->selectedItem());
        // What was just typed isn't found yet, and the list still shows the answer to less.
        if (!text().isEmpty()) {
            keysWait = TypedAhead::pause(this, *event, TypedAhead::GivesUp);
            search();
        }
        return;
    case Qt::Key_Escape:
        if (text().isEmpty()) // the list takes it first
            break;
        return giveUp();
    default:
        break;
    }
    RetypedInput::keyPressEvent(event);
}

void QuickSearch::focusInEvent(QFocusEvent *event)
{
    RetypedInput::focusInEvent(event);
    if (isDue)
        pause.start();
}

void QuickSearch::focusOutEvent(QFocusEvent *event)
{
    pause.stop();
    if (event->reason() == Qt::MouseFocusReason)
        keysWait.reset(); // given up
    RetypedInput::focusOutEvent(event);
}

void QuickSearch::mouseReleaseEvent(QMouseEvent *event)
{
    RetypedInput::mouseReleaseEvent(event);
    if (!text().isEmpty() && !down->isOpen())
        search();
}
