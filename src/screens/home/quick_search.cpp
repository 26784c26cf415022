#include "screens/home/quick_search.h"

#include "app/open_stay.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/stay/front_desk.h"
#include "hotel/system/system_service.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "ui/forms/field_error.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/drop_down.h"
#include "ui/theme/icon.h"
#include "ui/theme/texts.h"

#include <QHeaderView>
#include <QKeyEvent>

namespace {

constexpr int maxVisibleRows = 8;

QString shortDateText(const QVariant &row, const char *field)
{
    const auto date = DateUtils::toDateTime(value(row, field));
    return DateUtils::canOmitYear(date) ? DateUtils::format(date, DateUtils::MM_DD) : DateUtils::formatDate(date);
}

// Returns the colour of guests who want to stay anonymous. It reminds the user not to call them by name. Returns
// nothing if the hotel's option is set to something else than a colour.
std::optional<QColor> confidentialGuestColour()
{
    const QString prefix = "c_0x"; // for example "c_0xCC6666"
    const auto option = SysOptionUtil::getSysOptionByCatalogItem("system", "f_color");
    if (option.isEmpty())
        return QColor("#CC6666"); // the default
    if (!option.startsWith(prefix))
        return std::nullopt;
    return QColor('#' + option.mid(prefix.size()));
}

} // namespace

QuickSearch::QuickSearch()
    : dropDown(new DropDown(this))
    , resultGrid(new Grid({{"rmno", "room_no", 78},
                           {"name", "guest_name", 150, GridColumn::OneNamePerLine},
                           {.field = "arr",
                            .title = "arr",
                            .width = 84,
                            .text = [](const auto &row) { return shortDateText(row, "arr"); }},
                           {.field = "dep",
                            .title = "dep",
                            .width = 84,
                            .text = [](const auto &row) { return shortDateText(row, "dep"); }},
                           {"type", "status", 70}}))
{
    setPlaceholder(this, "quick_search");
    allowsInputMethod = true; // for Chinese names
    setClearButtonEnabled(true);
    addAction(icon("search"), LeadingPosition);
    setFixedWidth(Theme::size(150));
    resultGrid->setRowIdentity("id");
    resultGrid->setFocusPolicy(Qt::NoFocus);
    resultGrid->setContextMenuPolicy(Qt::NoContextMenu);
    resultGrid->setFixedWidth(Theme::size(492)); // the columns, and space for a scroll bar
    connect(resultGrid, &Grid::clicked, this, [this] { openResult(resultGrid->selectedItem()); });
    connect(dropDown, &DropDown::closedByEscape, this, &QuickSearch::cancelSearch);
    Column{noMargin, resultGrid}.attachTo(dropDown);

    searchDelay.setSingleShot(true);
    searchDelay.setInterval(300);
    connect(&searchDelay, &QTimer::timeout, this, &QuickSearch::search);
    connect(this, &QLineEdit::textEdited, this, [this] {
        mustStartSearch = true;
        searchDelay.start();
    });
}

void QuickSearch::search()
{
    mustStartSearch = false;
    searchDelay.stop();
    const auto handleReply = [this, searchText = text()](const std::optional<SmartDto> &found) {
        // `lm` contains stays and profiles.
        const auto rows = found ? FrontDesk::mergeRowsOfRoomSharers(found->lm) : QVariantList();
        handleFoundStays(searchText, rows);
    };
    // If the request below fails, this callback is called instead of showing a message box.
    const BackgroundCallScope backgroundScope(Callback<Fault>(this, &QuickSearch::discardQueuedKeysAfterFault));
    SystemFacadeService::findSearchCondition(text(), {this, latestSearch(handleReply)});
}

void QuickSearch::handleFoundStays(const QString &searchText, const QVariantList &found)
{
    shownSearchText = searchText;
    mustStartSearch = !hasFocus(); // repeats the search when the user comes back to the field
    showResults(found);
    replayOrDiscardQueuedKeys(found);
}

// It is unknown whether the guest exists, so the queued keys must not apply to another one.
void QuickSearch::discardQueuedKeysAfterFault(const Fault &fault)
{
    const bool wereKeysQueued = keyPressQueueHandle != nullptr;
    keyPressQueueHandle.reset(); // the queued keys are replayed later, unless they are discarded now
    if (wereKeysQueued)
        TypeAhead::ignoreKeysUntilPause(faultText(fault));
}

// If the user pressed Enter or an arrow key before the search ended, this key and the following ones were queued.
void QuickSearch::replayOrDiscardQueuedKeys(const QVariantList &found)
{
    // When this handle is destroyed at the end of the function, the queued keys are replayed, unless they were
    // discarded.
    const auto queueHandle = std::exchange(keyPressQueueHandle, {});
    if (!queueHandle)
        return;
    if (found.isEmpty()) // the keys must not apply to the previous guest
        return TypeAhead::ignoreKeysUntilPause(LanguageUtil::getMessage(Language::text("search_refused"), text()));
    if (hasFocus()) {
        // The first replayed key is the one that has started the search. If it is Enter, it opens the only result. If
        // there are several, the user has to select one first.
        ignoresNextEnter = found.size() > 1;
        return;
    }
    TypeAhead::discardQueuedInput(); // the widget that has the focus by now would receive the queued Enter
    if (found.size() == 1 && wasSearchStartedByEnter)
        openResult(found.first());
}

// Blocks shortcuts while the results are open, because they would apply to the previous guest.
bool QuickSearch::event(QEvent *event)
{
    if (event->type() != QEvent::ShortcutOverride || !dropDown->isOpen())
        return SelectAllInput::event(event);
    const auto &keyEvent = *static_cast<QKeyEvent *>(event);
    const bool isShortcut = keyEvent.modifiers() == Qt::AltModifier && keyEvent.key() != Qt::Key_Alt;
    if (!isShortcut)
        return SelectAllInput::event(event);
    TypeAhead::reportUnavailableAction(QKeySequence(keyEvent.keyCombination()).toString(QKeySequence::NativeText));
    event->accept();
    return true;
}

void QuickSearch::showResults(const QVariantList &found)
{
    dropDown->close();
    if (!hasFocus())
        return;
    if (found.isEmpty()) {
        const bool isOtherSearchFollowing = shownSearchText != text(); // the text has changed since the request
        if (!text().isEmpty() && !isOtherSearchFollowing)
            showFieldHint(this, Language::text("list_nothing_found"));
        return;
    }
    resultGrid->setRowColourFunction(
        [anonymousColour = confidentialGuestColour()](const QVariant &row, const QColor &plain) {
            const bool isAnonymous = value(row, "isSecret").toString() == u"T";
            return isAnonymous && anonymousColour ? *anonymousColour : plain;
        });
    resultGrid->setRows(found);
    resultGrid->selectRow(0);
    constexpr int borders = 4;
    const int frameHeight = resultGrid->horizontalHeader()->sizeHint().height() + borders;
    const int maxRowsHeight = maxVisibleRows * resultGrid->verticalHeader()->defaultSectionSize();
    resultGrid->setFixedHeight(frameHeight + maxRowsHeight); // reduced below if the rows need less
    dropDown->open();
    const bool mustUserChoose = found.size() > 1;
    const QDeadlineTimer alreadyExpired;
    unreadUntil = mustUserChoose ? QDeadlineTimer(TypeAhead::screenReadingPause) : alreadyExpired;
    // Only now, the rows have their final height: a row with several names is higher.
    resultGrid->setFixedHeight(frameHeight + std::min(maxRowsHeight, resultGrid->verticalHeader()->length()));
}

void QuickSearch::openResult(const QVariant &row)
{
    const bool isStay = value(row, "clas").toString() == u"MASTER";
    if (!isStay) // profiles can't be opened here
        return;
    dropDown->close();
    latestSearch.discardPending();
    openStay(value(row, "masterId").toDouble());
}

void QuickSearch::cancelSearch()
{
    clear();
    latestSearch.discardPending();
}

void QuickSearch::moveSelection(int rows)
{
    const int count = resultGrid->model()->rowCount();
    unreadUntil = {}; // a user who moves the selection has seen the results
    constexpr bool selectsText = false;
    end(selectsText); // moves the cursor behind the text
    if (!count)
        return;
    const int nextRow = resultGrid->currentIndex().row() + rows;
    resultGrid->selectRow((nextRow + count) % count); // after the last row comes the first one
}

void QuickSearch::keyPressEvent(QKeyEvent *event)
{
    const bool isEnterIgnored = std::exchange(ignoresNextEnter, false);
    const int key = event->key();
    const bool isArrow = key == Qt::Key_Up || key == Qt::Key_Down;
    const bool isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
    const bool areResultsOfTextShown = dropDown->isOpen() && shownSearchText == text();
    if (isArrow && areResultsOfTextShown)
        moveSelection(key == Qt::Key_Up ? -1 : 1);
    else if (isEnter && areResultsOfTextShown)
        openSelectedResult(isEnterIgnored);
    else if (isArrow || isEnter)
        searchAndQueueKeys(*event);
    else if (key == Qt::Key_Escape && !text().isEmpty()) // an open result list has already handled Esc
        cancelSearch();
    else
        SelectAllInput::keyPressEvent(event);
}

// If the user can't have chosen between several results yet, Enter doesn't open the first one.
void QuickSearch::openSelectedResult(bool isEnterIgnored)
{
    if (isEnterIgnored || !unreadUntil.hasExpired())
        dropDown->requireSelection(); // Enter has no effect until the user has selected a row or read the list
    else
        openResult(resultGrid->selectedItem());
}

// Enter and the arrow keys apply to the results, so they wait for the search.
void QuickSearch::searchAndQueueKeys(const QKeyEvent &firstKey)
{
    if (text().isEmpty())
        return;
    constexpr auto actionOfClick = TypeAhead::DiscardKeys; // a user who clicks elsewhere has given up the search
    keyPressQueueHandle = TypeAhead::pauseInput(this, firstKey, actionOfClick);
    wasSearchStartedByEnter = firstKey.key() == Qt::Key_Return || firstKey.key() == Qt::Key_Enter;
    search();
}

void QuickSearch::focusInEvent(QFocusEvent *event)
{
    SelectAllInput::focusInEvent(event);
    if (mustStartSearch)
        searchDelay.start();
}

void QuickSearch::focusOutEvent(QFocusEvent *event)
{
    searchDelay.stop();
    if (event->reason() == Qt::MouseFocusReason)
        keyPressQueueHandle.reset(); // the user has given up the search, and their click has discarded the queued keys
    SelectAllInput::focusOutEvent(event);
}

// A click into the field shows the results for its text again.
void QuickSearch::mouseReleaseEvent(QMouseEvent *event)
{
    SelectAllInput::mouseReleaseEvent(event);
    if (!text().isEmpty() && !dropDown->isOpen())
        search();
}
