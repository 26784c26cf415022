#pragma once

#include "base/callback.h"
#include "ui/forms/layout.h"
#include "ui/panels/callout_frame.h"
#include "ui/panels/popup.h"

class ElidedLabel;
class QToolButton;

// The frame of all dialogs: a title, the content, and an arrow to the control that opened it. Derive from it, put the
// fields into content(), fill them in opened():
//
//     struct RenameRoom : CalloutPanel
//     {
//         RenameRoom() : CalloutPanel("room_no")
//         {
//             Column{Form{"room_no", room}, okCancel([this] { save(); })}.attachTo(content());
//         }
//     };
//
// Esc and a press outside close it without a word to the caller.
class CalloutPanel : public Popup
{
    Q_OBJECT

public:
    explicit CalloutPanel(const QString &titleKey = {}, QWidget *owner = nullptr);

    // The side that points at the anchor: "left", "right", "top", "none", or any other word for the bottom.
    QString arrowStyle = "none";
    // How far from its place beside the anchor.
    QPoint offset;
    void showTitleBar(bool show);
    void showTopCloseButton(bool show);
    // An OK button that closes.
    void showCloseButton(bool show);

    void setTitleText(const QString &text);
    QWidget *content() const { return body; }

    // Beside the anchor, or in the middle of the application. While it is open for one anchor, it closes for that
    // before it opens for another.
    void open(QWidget *anchor = nullptr, bool modal = false, Callback<> closeFunc = {});
    // The caller hears of it unless it is told not to.
    void close(bool call = true);

    // The usual last row of a dialog. OK is the default button; Cancel does what Esc does.
    LayoutItem okCancel(std::function<void()> ok);
    // An entry of a menu, which closes it and goes on.
    QPushButton *makeActionButton(const QString &textKey, std::function<void()> chosen);

protected:
    // Also by the cross in the title: who asks before closing, or has to answer, does it here.
    void closeRequested() override;
    void pressedOutside() override { close(false); }
    void place() override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    QWidget *titleBar;
    ElidedLabel *titleDisplay;
    QToolButton *topCloseButton;
    QWidget *body;
    QPushButton *closeButton;
    CalloutFrame frame;
    Callback<> closeFunc;
    bool isCrossPressed = false;
    std::optional<QPoint> dragOffset;
};

// A dialog that hands back what was chosen in it:
//
//     struct PickRoom : ResultPanel<Room> { ... finish(room); ... };
//     (new PickRoom)->open(button, {this, [this](const Room &room) { show(room); }});
template <class... Result>
class ResultPanel : public CalloutPanel
{
public:
    using CalloutPanel::CalloutPanel;

    void open(QWidget *anchor, Callback<Result...> picked, bool modal = true)
    {
        CalloutPanel::open(anchor, modal);
        this->picked = std::move(picked);
    }

protected:
    void finish(const Result &...result)
    {
        const auto answer = std::exchange(picked, {});
        close(false);
        answer(result...);
    }

private:
    Callback<Result...> picked;
};

// Where a panel goes beside its anchor, inside their window: on the other side if the asked one lacks room.
struct CalloutPlace
{
    QPoint corner;
    QString side;
};
CalloutPlace calloutPlace(const QRect &anchor, QSize panel, const QString &side, QSize window);
