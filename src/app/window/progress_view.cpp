#include "app/window/progress_view.h"

#include "base/text/language.h"
#include "ui/forms/layout.h"
#include "ui/input/queued_click.h"
#include "ui/panels/popup.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>

namespace {
constexpr int autoOkSeconds = 5; // then the task continues without the user
}

// The visible box. Each task has a ProgressView, and the box displays the one that was shown last.
class ProgressBox : public Popup
{
    Q_OBJECT

public:
    static ProgressBox &instance()
    {
        static QPointer<ProgressBox> box; // null at first, and after the box has closed and deleted itself
        if (!box)
            box = new ProgressBox;
        return *box;
    }

    void add(ProgressView *view)
    {
        views.removeOne(view);
        views.append(view);
        autoOkTimer.stop();
        if (view->onOk) {
            secondsUntilAutoOk = autoOkSeconds;
            autoOkTimer.start();
        }
        updateContent();
    }
    void remove(ProgressView *view)
    {
        const bool isDisplayed = !views.isEmpty() && views.last() == view;
        if (isDisplayed) // an earlier view that reappears now gets no new countdown: its OK button waits for the user
            autoOkTimer.stop();
        if (views.removeOne(view))
            updateContent();
    }
    // Displays the latest view, and opens the box if necessary. Without a view, closes it.
    void updateContent()
    {
        if (views.isEmpty()) {
            closePopup();
            return;
        }
        const auto *view = views.last();
        titleLabel->setText(view->title);
        titleLabel->setVisible(!view->title.isEmpty());
        textLabel->setText(view->text);
        const bool hasButtons = view->onOk || view->onCancel;
        const bool hasBothButtons = view->onOk && view->onCancel;
        setStyleClass(textLabel, hasBothButtons ? "question" : "");
        setMinimumHeight(Theme::size(hasBothButtons ? 190 : 150));
        bar->setVisible(!hasButtons);
        constexpr int unknownTotal = 0; // the bar then only shows that the task is running
        bar->setRange(0, view->endless ? unknownTotal : 1000);
        bar->setValue(view->permille);
        okButton->setVisible(bool(view->onOk));
        cancelButton->setVisible(bool(view->onCancel));
        okButton->setText(autoOkTimer.isActive()
                              ? QStringLiteral("%1(%2)").arg(Language::text("okLabel")).arg(secondsUntilAutoOk)
                              : Language::text("okLabel"));
        QWidget *const noAnchor = nullptr; // opens in the middle of the window
        if (isOpen())
            adjustSize();
        else
            popUp(noAnchor, view->takesFocus ? Modal : KeepsFocusOutside);
        repaint(); // at once, because the task may block the event loop
    }

protected:
    // The user needn't read the progress before they go on typing.
    bool isExpectedByUser() const override
    {
        const bool onlyShowsProgress = !views.last()->onOk;
        return onlyShowsProgress || Popup::isExpectedByUser();
    }
    void handleCloseRequest() override
    {
        if (cancelButton->isVisible())
            cancelButton->click();
    }

private:
    ProgressBox()
        : titleLabel(new QLabel)
        , textLabel(new QLabel)
        , bar(new QProgressBar)
        , okButton(new QPushButton)
        , cancelButton(createPushButton("cancelLabel", this, [this] { handleCancel(); }))
    {
        allowClicksToBypassQueue(this); // the user can cancel the task although the program is busy
        setStyleClass(this, "card");
        setStyleClass(titleLabel, "title");
        textLabel->setWordWrap(true);
        bar->setTextVisible(false);
        setFixedWidth(Theme::size(550));
        setDefaultButton(okButton);
        autoOkTimer.setInterval(1000);
        connect(&autoOkTimer, &QTimer::timeout, this, [this] {
            if (--secondsUntilAutoOk > 0)
                updateContent();
            else
                okButton->click();
        });
        connect(okButton, &QPushButton::clicked, this, [this] { handleOk(); });
        Column{titleLabel, {textLabel, 1}, bar, Row{{okButton, 1}, {cancelButton, 1}}}.attachTo(this);
    }

    void handleOk()
    {
        stopAutoOk();
        if (!views.isEmpty())
            views.last()->onOk();
    }
    void handleCancel()
    {
        stopAutoOk();
        if (!views.isEmpty())
            views.last()->onCancel();
    }
    void stopAutoOk()
    {
        autoOkTimer.stop();
        updateContent(); // removes the remaining seconds from the button
    }

    QList<ProgressView *> views;
    QTimer autoOkTimer;
    int secondsUntilAutoOk = 0;
    QLabel *titleLabel, *textLabel;
    QProgressBar *bar;
    QPushButton *okButton, *cancelButton;
};

ProgressView::ProgressView(QObject *owner)
    : QObject(owner)
{}

ProgressView::~ProgressView() { hide(); }

void ProgressView::setText(const QString &newText, const QString &newTitle)
{
    text = newText;
    title = newTitle;
    ProgressBox::instance().updateContent(); // has no visible effect before show()
}

void ProgressView::show(bool isEndless, Callback<> okPressed, Callback<> cancelPressed)
{
    endless = isEndless;
    takesFocus = true;
    permille = 0;
    onOk = std::move(okPressed);
    onCancel = std::move(cancelPressed);
    ProgressBox::instance().add(this);
}

void ProgressView::showWithoutFocus(Callback<> cancelPressed)
{
    takesFocus = false; // `endless` and `permille` don't matter: the box has a Cancel button instead of a progress bar
    onOk = {};
    onCancel = std::move(cancelPressed);
    ProgressBox::instance().add(this);
}

bool ProgressView::containsPoint(QPoint globalPosition) const
{
    const auto &box = ProgressBox::instance();
    return box.isOpen() && box.rect().contains(box.mapFromGlobal(globalPosition));
}

void ProgressView::setValue(double value, double total)
{
    permille = total > 0 ? int(1000 * std::clamp(value / total, 0., 1.)) : 0;
    ProgressBox::instance().updateContent();
}

void ProgressView::hide() { ProgressBox::instance().remove(this); }

#include "progress_view.moc"
