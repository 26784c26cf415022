#pragma once

#include "base/callback.h"
#include "ui/forms/layout.h"
#include "ui/panels/callout_frame_painter.h"
#include "ui/panels/popup.h"

class ElidedLabel;
class QToolButton;

// Base class of all dialogs. Has a title, a content widget, and an arrow that points at the control for which the
// dialog was opened (the anchor). Subclasses add their fields to content() and set the values in opened():
//
//     struct RenameRoom : CalloutPanel
//     {
//         RenameRoom() : CalloutPanel("room_no")
//         {
//             Column{Form{"room_no", room}, createOkCancelButtons([this] { save(); })}.attachTo(content());
//         }
//     };
//
// Esc and a click outside close the dialog without calling `closeFunc`.
class CalloutPanel : public Popup
{
    Q_OBJECT

public:
    explicit CalloutPanel(const QString &titleKey = {}, QWidget *owner = nullptr);

    // Not a style, but the side of the dialog on which the arrow is: "left", "right", "top" or "bottom". No arrow is
    // drawn if this is "none" or empty.
    QString arrowStyle = "none";
    void showTitleBar(bool show);
    void showTopCloseButton(bool show); // the button with a cross in the title
    void showCloseButton(bool show);    // not the cross, but a button at the bottom with the text "OK"

    void setTitleText(const QString &text);
    QWidget *content() const { return body; }

    // Opens the dialog beside the anchor. If there is no anchor, opens it in the middle of the window. If the dialog is
    // already open beside another anchor, it moves to the new one. For `closeFunc`, see close().
    void open(QWidget *anchor = nullptr, bool modal = false, Callback<> closeFunc = {});
    // While a modal dialog is open, the user can't use the rest of the window.
    void openModal(QWidget *anchor = nullptr, Callback<> closeFunc = {}) { open(anchor, true, std::move(closeFunc)); }
    // Closes the dialog. By default, also calls the `closeFunc` of open(), as the OK button at the bottom and the cross
    // in the title do.
    void close(bool callsCloseFunc = true);
    // Closes the dialog without calling `closeFunc`. Doesn't delete the object immediately.
    void dismiss() { close(false); }

    // Creates a row with the buttons OK and Cancel, for the end of a dialog. OK is the default button. It calls `ok` if
    // no field shows an error. Cancel does the same as Esc.
    LayoutItem createOkCancelButtons(std::function<void()> ok);
    // Creates a button for a dialog that is used as a menu. A click closes the dialog and calls `chosen`.
    QPushButton *createMenuItemButton(const QString &textKey, std::function<void()> chosen);

protected:
    // Called when the user presses Esc, Cancel or the cross in the title. Closes the dialog, but only the cross also
    // calls `closeFunc`. Override it to ask the user before the dialog closes, or to return a result.
    void handleCloseRequest() override;
    void handleOutsideClick() override { dismiss(); }
    void updatePosition() override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    QWidget *titleBar;
    ElidedLabel *titleDisplay;
    QToolButton *topCloseButton;
    QWidget *body;
    QPushButton *bottomOkButton;
    CalloutFramePainter framePainter;
    Callback<> closeFunc;
    bool isTopCloseButtonPressed = false;
    std::optional<QPoint> dragOffset; // from the dialog's corner to the mouse, while the user drags the dialog
};

// A dialog in which the user chooses something. closeWithResult() closes it and passes the choice to the callback of
// open():
//
//     struct PickRoom : DialogWithResult<Room> { ... closeWithResult(room); ... };
//     (new PickRoom)->open(button, {this, [this](const Room &room) { show(room); }});
template <class... Result>
class DialogWithResult : public CalloutPanel
{
public:
    using CalloutPanel::CalloutPanel;

    void open(QWidget *anchor, Callback<Result...> picked, bool modal = true)
    {
        CalloutPanel::open(anchor, modal);
        this->resultCallback = std::move(picked);
    }

protected:
    void closeWithResult(const Result &...result)
    {
        const auto callback = std::exchange(resultCallback, {});
        dismiss();
        callback(result...);
    }

private:
    Callback<Result...> resultCallback;
};

// The position of a dialog beside its anchor, and the side of the dialog on which the arrow is.
struct CalloutPlace
{
    QPoint topLeft;
    QString arrowSide;
};
// Places the dialog so that its arrow is on the preferred side. If the dialog doesn't fit there, places it on the other
// side of its anchor. The arrow is then on the opposite side of the dialog.
CalloutPlace computeCalloutPlace(const QRect &anchor, QSize dialog, const QString &preferredSide, QSize window);
