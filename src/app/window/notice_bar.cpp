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
QPointer<NoticeBar> bar;
}

NoticeBar::NoticeBar(QWidget *parent)
    : QFrame(parent)
    , text(new QLabel)
    , more(new QLabel)
{
    bar = this;
    keepToastsAbove(this);
    setLook(this, "notice");
    setLook(more, "muted");
    text->setWordWrap(true);
    auto *bell = new QLabel;
    bell->setPixmap(icon("bell", Theme::Warning).pixmap(Theme::size(Theme::Icon + 4)));
    auto *key = new QLabel(QKeySequence(Qt::Key_F10).toString(QKeySequence::NativeText));
    setLook(key, "muted");
    Row row{bell, {text, 1}, more, key};
    for (int i = 0; i < 3; ++i) {
        auto *button = new QPushButton;
        button->setFocusPolicy(Qt::NoFocus); // neither a click nor a Tab takes it from where somebody types
        connect(button, &QPushButton::clicked, this, [this, i] { handleAnswer(i); });
        buttons.append(button);
        row->addWidget(button);
    }
    row.attachTo(this);
    bindShortcut(this, Qt::Key_F10, [this] {
        if (isAncestorOf(QApplication::focusWidget()))
            return returnFocus();
        previousFocus = QApplication::focusWidget();
        buttons[0]->setFocus(Qt::PopupFocusReason); // the field keeps its place
    });
    hoverTimer.setSingleShot(true);
    hoverTimer.setInterval(100);
    connect(&hoverTimer, &QTimer::timeout, this, &NoticeBar::scheduleUpdate);
    followLanguage(this, [this] { updateContent(); });
}

void NoticeBar::showNotice(const QString &name, const QString &text, QList<Answer> answers, Topic about)
{
    if (answers.isEmpty())
        answers.append(Answer{"okLabel"});
    showNotice({{name, text, answers, about}});
}

void NoticeBar::showNotice(const QList<Notice> &inTurn)
{
    if (!bar || inTurn.isEmpty())
        return;
    auto &all = bar->notices;
    const auto isSaid = [&](const Notice &notice) {
        return std::ranges::any_of(inTurn, [&](const Notice &now) { return now.name == notice.name; });
    };
    const bool hasNew = std::ranges::count_if(all, isSaid) < inTurn.size();
    const auto place = std::ranges::find_if(all, [&](const Notice &notice) {
        return hasNew ? inTurn.first().topic == WaitingGuest || notice.topic != WaitingGuest : isSaid(notice);
    });
    const auto before = place - all.begin();
    all.removeIf(isSaid);
    for (qsizetype i = 0; i < inTurn.size(); ++i)
        all.insert(before + i, inTurn[i]);
    bar->scheduleUpdate();
}

bool NoticeBar::hasNotice(const QString &name)
{
    return bar && std::any_of(bar->notices.begin(), bar->notices.end(),
                              [&](const Notice &notice) { return notice.name == name; });
}

QList<NoticeBar::Notice> NoticeBar::extractNotices(const QString &name)
{
    QList<Notice> found;
    const auto take = [&](const Notice &notice) {
        if (notice.name == name)
            found << notice;
        return notice.name == name;
    };
    if (bar && bar->notices.removeIf(take) > 0)
        bar->scheduleUpdate();
    return found;
}

// Coming, growing or going, it moves the buttons above, of which one may be about to be pressed. Whoever only rests
// there hears of it soon.
bool NoticeBar::isButtonHovered()
{
    const auto *under = QApplication::widgetAt(QCursor::pos());
    if (!qobject_cast<const QAbstractButton *>(under) || under->window() != window() || isAncestorOf(under))
        hoveredSince.invalidate();
    else if (!hoveredSince.isValid())
        hoveredSince.start();
    return hoveredSince.isValid() && !hoveredSince.hasExpired(3000);
}

void NoticeBar::scheduleUpdate() { isButtonHovered() ? hoverTimer.start() : updateContent(); }

void NoticeBar::updateContent()
{
    hoveredSince.invalidate(); // the next one waits anew
    if (notices.isEmpty())
        return hide();
    const auto &notice = notices.first();
    if (text->text() != notice.text)
        shownSince.start();
    text->setText(notice.text);
    more->setVisible(notices.size() > 1);
    auto behind = LanguageUtil::getMessage(Language::text("notice_more"), notices.size() - 1);
    for (const auto about : {MoneyOrBusinessDay, General, WaitingGuest}) {
        const auto next =
            std::find_if(notices.begin() + 1, notices.end(), [&](const Notice &other) { return other.topic == about; });
        if (next == notices.end())
            continue;
        behind += QStringLiteral(": ") +
                  more->fontMetrics().elidedText(next->text.section(u'\n', 0, 0), Qt::ElideRight, Theme::size(300));
        break;
    }
    more->setText(behind);
    for (int i = 0; i < buttons.size(); ++i) {
        buttons[i]->setVisible(i < notice.answers.size());
        buttons[i]->setText(i < notice.answers.size() ? Language::text(notice.answers[i].textKey) : QString());
    }
    setVisible(true);
}

// To where somebody typed.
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

// From one answer to the other, and back from a bar that goes by itself.
bool NoticeBar::focusNextPrevChild(bool next)
{
    const auto at = std::ranges::find_if(buttons, &QPushButton::hasFocus) - buttons.begin();
    if (const auto shown = std::ranges::count_if(buttons, &QPushButton::isVisible); shown > 0)
        buttons[(at + (next ? 1 : shown - 1)) % shown]->setFocus(Qt::TabFocusReason);
    else
        returnFocus();
    return isVisible() || !isAncestorOf(window()->focusWidget()) || QFrame::focusNextPrevChild(next);
}

void NoticeBar::handleAnswer(int index)
{
    // Whoever reached for the one before hasn't read this one.
    if (notices.isEmpty() || notices.first().text != text->text() ||
        (shownSince.isValid() && shownSince.elapsed() < 400))
        return;
    if (isAncestorOf(QApplication::focusWidget()))
        returnFocus();
    const auto notice = notices.takeFirst();
    updateContent();
    notice.answers[index].onChosen();
}
