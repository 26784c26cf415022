#include "ui/forms/single_choice_button_bar.h"

#include "base/text/language.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QPushButton>
#include <QStyleOption>
#include <QToolTip>

namespace {
// A button of the bar. If there isn't enough space, first its padding gets smaller, then its text is shortened with
// "…".
class SegmentButton : public QPushButton
{
public:
    SegmentButton() { setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); }
    QSize sizeHint() const override
    {
        const int padding = Theme::size(14);
        return minimumSizeHint() + QSize(padding, 0);
    }
    // The focus ring is one point wider than the normal border, on both sides.
    QSize minimumSizeHint() const override { return QPushButton::sizeHint() + QSize(Theme::size(2), 0); }

protected:
    void initStyleOption(QStyleOptionButton *option) const override
    {
        QPushButton::initStyleOption(option);
        const int widthOfFocusRing = Theme::size(4); // on both sides
        option->text = fontMetrics().elidedText(text(), Qt::ElideRight, width() - widthOfFocusRing);
    }

    bool event(QEvent *event) override
    {
        if (event->type() != QEvent::ToolTip)
            return QPushButton::event(event);
        QStyleOptionButton option;
        initStyleOption(&option);
        const bool isTextShownInFull = option.text == text();
        if (isTextShownInFull)
            return QPushButton::event(event);
        QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(), text(), this);
        return true;
    }

    // If no button is selected, Qt only moves the focus when the user presses an arrow key. So the newly focused button
    // is selected here.
    void keyPressEvent(QKeyEvent *event) override
    {
        const bool wasSelected = isChecked();
        QPushButton::keyPressEvent(event);
        const bool isArrow = event->key() >= Qt::Key_Left && event->key() <= Qt::Key_Down; // the four arrow keys
        auto *focusedButton = qobject_cast<QPushButton *>(parentWidget()->focusWidget());
        if (isArrow && !wasSelected && focusedButton && !focusedButton->isChecked())
            focusedButton->click();
    }
};
} // namespace

SingleChoiceButtonBar::SingleChoiceButtonBar(const QStringList &textKeys, int maxButtonWidth, QWidget *parent)
    : QFrame(parent)
    , maxButtonWidth(maxButtonWidth)
{
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
    Row row{};
    row->setContentsMargins({});
    row->setSpacing(Theme::size(2));
    row.attachTo(this);
    addButton(); // this button is hidden until the bar has texts; it keeps the place of the bar in the tab order
    setTexts(textKeys);
}

void SingleChoiceButtonBar::setTexts(const QStringList &textKeys)
{
    QStringList captions;
    for (const auto &key : textKeys) {
        const bool isSingleText = key.isEmpty() || key.endsWith(u']'); // such as "arr_rel_det_acc[0]"
        const auto listSize = isSingleText ? 0 : Language::itemsOfListText(key).size();
        for (qsizetype i = 0; i < listSize; ++i)
            captions << QStringLiteral("%1[%2]").arg(key).arg(i);
        if (listSize == 0)
            captions << key;
    }
    const int lastIndex = std::max(0, int(captions.size()) - 1);
    const int newIndex = std::clamp(selectedIndex(), 0, lastIndex); // 0 if no button was selected
    setSelectedIndex(0); // the selected button could be deleted below, but the first one never is
    while (buttons.size() > std::max<qsizetype>(1, captions.size()))
        delete buttons.takeLast();
    while (buttons.size() < captions.size())
        addButton();
    for (int i = 0; i < captions.size(); ++i)
        ::setText(buttons[i], captions[i]);
    buttons.first()->setHidden(captions.isEmpty());
    setSelectedIndex(captions.isEmpty() ? -1 : newIndex);
    setStyleClass(this, captions.isEmpty() ? "" : "segments");
}

void SingleChoiceButtonBar::addButton()
{
    auto *button = new SegmentButton;
    setStyleClass(button, "segment");
    button->setMaximumWidth(Theme::size(maxButtonWidth));
    button->setCheckable(true);
    button->setAutoExclusive(true);
    button->setFocusPolicy(Qt::ClickFocus);
    const int index = int(buttons.size());
    connect(button, &QPushButton::toggled, this, [this, button, index](bool selected) {
        button->setFocusPolicy(selected ? Qt::StrongFocus : Qt::ClickFocus);
        if (selected)
            handleSelectedButton(button, index);
    });
    // A press on a button that is already selected doesn't change the selection, but confirms it.
    connect(button, &QPushButton::pressed, this, [this, button] { wasSelectedBeforePress = button->isChecked(); });
    connect(button, &QPushButton::clicked, this, [this, index] {
        if (wasSelectedBeforePress)
            Q_EMIT selectionFinished(index);
    });
    layout()->addWidget(button);
    buttons << button;
}

void SingleChoiceButtonBar::handleSelectedButton(QPushButton *button, int index)
{
    setFocusProxy(nullptr); // it is only needed while no button is selected
    // Only one button of the bar is in the tab order. The newly selected one replaces the previous one there.
    if (tabStopButton && tabStopButton != button) {
        setTabOrder(tabStopButton, button);
        tabStopButton->setFocusPolicy(Qt::ClickFocus);
    }
    tabStopButton = button;
    // An arrow key selects the button before it gets the focus.
    const bool isByArrowKey = !button->hasFocus() && isAncestorOf(QApplication::focusWidget());
    Q_EMIT changedByUser(index); // setSelectedIndex() blocks the signals, so this is a choice of the user
    if (!isByArrowKey)
        Q_EMIT selectionFinished(index);
}

int SingleChoiceButtonBar::selectedIndex() const
{
    for (int i = 0; i < buttons.size(); ++i)
        if (buttons[i]->isChecked())
            return i;
    return -1;
}

void SingleChoiceButtonBar::setSelectedIndex(int index)
{
    auto *newButton = button(index);
    auto *selected = button(selectedIndex());
    if (!newButton && selected) {
        selected->setAutoExclusive(false); // otherwise, Qt wouldn't let the last selected button be deselected
        selected->setChecked(false);
        selected->setAutoExclusive(true);
        // If no button is selected any more, the last selected one stays in the tab order, so that the bar can still
        // get the focus.
        selected->setFocusPolicy(Qt::StrongFocus);
        setFocusProxy(selected);
    }
    if (newButton) {
        const QSignalBlocker signalBlocker(this);
        newButton->setChecked(true);
        if (isAncestorOf(QApplication::focusWidget()))
            newButton->setFocus();
    }
}
