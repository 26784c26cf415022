#include "app/window/notice_bar.h"

#include "base/text/language.h"
#include "ui/forms/layout.h"
#include "ui/input/shortcut.h"
#include "ui/panels/toast.h"
#include "ui/theme/icon.h"
#include "ui/theme/texts.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

namespace {
QPointer<NoticeBar> noticeBar;
constexpr int maxAnswers = 3;
} // namespace

NoticeBar::NoticeBar(QWidget *parent)
    : QFrame(parent)
    , textLabel(new QLabel)
    , hiddenNoticesLabel(new QLabel)
{
    noticeBar = this;
    preventToastsFromCovering(this);
    setStyleClass(this, "notice");
    setStyleClass(hiddenNoticesLabel, "muted");
    textLabel->setWordWrap(true);
    auto *bellIcon = new QLabel;
    bellIcon->setPixmap(icon("bell", Theme::Warning).pixmap(Theme::size(Theme::Icon + 4)));
    auto *focusShortcutLabel = new QLabel(QKeySequence(Qt::Key_F10).toString(QKeySequence::NativeText));
    setStyleClass(focusShortcutLabel, "muted");
    Row row{bellIcon, {textLabel, 1}, hiddenNoticesLabel, focusShortcutLabel};
    for (int i = 0; i < maxAnswers; ++i) {
        auto *button = new QPushButton;
        button->setFocusPolicy(Qt::NoFocus); // doesn't take the focus from the field in which the user is typing
        connect(button, &QPushButton::clicked, this, [this, i] { handleAnswer(i); });
        buttons.append(button);
        row->addWidget(button);
    }
    row.attachTo(this);
    bindShortcut(this, Qt::Key_F10, [this] {
        if (isAncestorOf(QApplication::focusWidget()))
            return returnFocus();
        previousFocus = QApplication::focusWidget();
        buttons[0]->setFocus(Qt::PopupFocusReason); // with this reason, the previous text field keeps its selection
    });
    delayedUpdateTimer.setSingleShot(true);
    delayedUpdateTimer.setInterval(100);
    connect(&delayedUpdateTimer, &QTimer::timeout, this, &NoticeBar::updateNowOrAfterClick);
    callNowAndOnLanguageChange(this, [this] { updateContent(); });
}

void NoticeBar::showNotice(const QString &name, const QString &text, QList<Answer> answers, Priority priority)
{
    if (answers.isEmpty())
        answers.append(Answer{"okLabel"});
    showNotices({{name, text, answers, priority}});
}

void NoticeBar::showNotices(const QList<Notice> &orderedNotices)
{
    if (!noticeBar || orderedNotices.isEmpty())
        return;
    auto &barNotices = noticeBar->notices;
    const auto isReplaced = [&](const Notice &barNotice) {
        return std::ranges::any_of(orderedNotices, [&](const Notice &shown) { return shown.name == barNotice.name; });
    };
    const auto isForWaitingGuest = [](const Notice &notice) { return notice.priority == WaitingGuest; };
    const auto replacedCount = std::ranges::count_if(barNotices, isReplaced); // each name is only once in the bar
    const bool areAllInBar = replacedCount >= orderedNotices.size();
    auto position = barNotices.begin(); // for a waiting guest
    if (areAllInBar)
        position = std::ranges::find_if(barNotices, isReplaced); // they keep their place
    else if (!isForWaitingGuest(orderedNotices.first()))
        position = std::ranges::find_if_not(barNotices, isForWaitingGuest); // behind those for waiting guests
    // The index stays right when the replaced notices are removed. None of them stands before it, because notices for
    // waiting guests are only replaced by others for waiting guests.
    const auto index = position - barNotices.begin();
    barNotices.removeIf(isReplaced);
    for (qsizetype i = 0; i < orderedNotices.size(); ++i)
        barNotices.insert(index + i, orderedNotices[i]);
    noticeBar->updateNowOrAfterClick();
}

bool NoticeBar::hasNotice(const QString &name)
{
    return noticeBar && std::any_of(noticeBar->notices.begin(), noticeBar->notices.end(),
                                    [&](const Notice &notice) { return notice.name == name; });
}

QList<NoticeBar::Notice> NoticeBar::takeNotices(const QString &name)
{
    if (!noticeBar)
        return {};
    const auto hasName = [&](const Notice &notice) { return notice.name == name; };
    QList<Notice> found;
    std::ranges::copy_if(noticeBar->notices, std::back_inserter(found), hasName);
    if (found.isEmpty())
        return {};
    noticeBar->notices.removeIf(hasName);
    noticeBar->updateNowOrAfterClick();
    return found;
}

// Remembers since when the mouse has been over a button of the current screen.
void NoticeBar::updateOutsideButtonHoverTime()
{
    const auto *hoveredButton = qobject_cast<const QAbstractButton *>(QApplication::widgetAt(QCursor::pos()));
    const bool isOutsideButton = hoveredButton && hoveredButton->window() == window() && !isAncestorOf(hoveredButton);
    if (!isOutsideButton)
        outsideButtonHoveredSince.invalidate();
    else if (!outsideButtonHoveredSince.isValid())
        outsideButtonHoveredSince.start();
}

// Whether the mouse has been over a button of the current screen for less than three seconds. The user may be about to
// click it, and an update of the bar would move it away.
bool NoticeBar::isUserAboutToClickOutside() const
{
    return outsideButtonHoveredSince.isValid() && !outsideButtonHoveredSince.hasExpired(3000);
}

void NoticeBar::updateNowOrAfterClick()
{
    updateOutsideButtonHoverTime();
    if (isUserAboutToClickOutside())
        delayedUpdateTimer.start();
    else
        updateContent();
}

void NoticeBar::updateContent()
{
    outsideButtonHoveredSince.invalidate(); // the three seconds begin again for the next update
    if (notices.isEmpty())
        return hide();
    const auto &notice = notices.first();
    if (textLabel->text() != notice.text)
        textShownSince.start();
    textLabel->setText(notice.text);
    hiddenNoticesLabel->setVisible(notices.size() > 1);
    hiddenNoticesLabel->setText(hiddenNoticesText());
    for (int i = 0; i < buttons.size(); ++i) {
        buttons[i]->setVisible(i < notice.answers.size());
        buttons[i]->setText(i < notice.answers.size() ? Language::text(notice.answers[i].textKey) : QString());
    }
    setVisible(true);
}

// Returns the number of hidden notices, and the beginning of one of them.
QString NoticeBar::hiddenNoticesText() const
{
    const auto countText = Language::text("notice_more", notices.size() - 1);
    // If notices for waiting guests are hidden, the bar already shows another one of them.
    const auto prioritiesByPreference = {MoneyOrBusinessDay, General, WaitingGuest};
    for (const auto priority : prioritiesByPreference) {
        const auto hiddenNotice = std::find_if(notices.begin() + 1, notices.end(),
                                               [&](const Notice &notice) { return notice.priority == priority; });
        if (hiddenNotice == notices.end())
            continue;
        const auto firstLine = hiddenNotice->text.section(u'\n', 0, 0);
        return countText + QStringLiteral(": ") +
               hiddenNoticesLabel->fontMetrics().elidedText(firstLine, Qt::ElideRight, Theme::size(300));
    }
    return countText;
}

void NoticeBar::returnFocus()
{
    if (previousFocus)
        previousFocus->setFocus(Qt::PopupFocusReason);
}

void NoticeBar::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape && previousFocus)
        returnFocus();
    else
        QFrame::keyPressEvent(event);
}

// Moves the focus between the answers. If the bar was hidden meanwhile, returns the focus to the previous field.
bool NoticeBar::focusNextPrevChild(bool next)
{
    const auto focusedIndex = std::ranges::find_if(buttons, &QPushButton::hasFocus) - buttons.begin();
    const auto visibleCount = std::ranges::count_if(buttons, &QPushButton::isVisible);
    if (visibleCount > 0) {
        // The first button follows the last one, so the last of these steps leads to the previous button.
        const auto step = next ? 1 : visibleCount - 1;
        buttons[(focusedIndex + step) % visibleCount]->setFocus(Qt::TabFocusReason);
    } else {
        returnFocus();
    }
    const bool hasHiddenFocus = !isVisible() && isAncestorOf(window()->focusWidget());
    if (!hasHiddenFocus)
        return true;
    return QFrame::focusNextPrevChild(next); // there was no previous field, so Qt looks for another one
}

void NoticeBar::handleAnswer(int index)
{
    // If the text has changed less than 0.4 seconds ago, the click was meant for the previous notice.
    const bool hasJustChanged = textShownSince.isValid() && textShownSince.elapsed() < 400;
    // While the mouse is over another button, the bar may still show a previous notice.
    const bool isTextCurrent = !notices.isEmpty() && notices.first().text == textLabel->text();
    if (!isTextCurrent || hasJustChanged)
        return;
    if (isAncestorOf(QApplication::focusWidget()))
        returnFocus();
    const auto notice = notices.takeFirst();
    updateContent();
    notice.answers[index].onChosen(); // `index` is valid, because the other buttons are hidden
}
