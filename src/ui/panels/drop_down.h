#pragma once

#include "ui/panels/popup.h"

#include <QElapsedTimer>

// The list or calendar that opens below a field. The focus usually stays in the field, which forwards keys to the list.
// Only a line edit inside the list, such as a filter, can take the focus. Esc closes the list but not the dialog that
// contains the field. The list also closes when the focus leaves both the field and the list.
class DropDown : public Popup
{
    Q_OBJECT

public:
    // With `avoidsFields`, the list is placed where it covers no other fields, if there is such a position.
    explicit DropDown(QWidget *field, bool avoidsFields = false);
    // ByUser: the user asked for the list, for example with its button. Automatic: the list opens by itself, because
    // its field got the focus or a reply has arrived.
    enum OpenReason { ByUser, Automatic };
    void open(OpenReason reason = ByUser);
    void close() { closePopup(); }
    // Call this if the user pressed Enter before the list opened, and several rows match. What they type next was meant
    // for the record that Enter would have opened. So keys are ignored until the user presses an arrow key, or has had
    // time to read the list.
    void requireSelection() { timeSinceSelectionRequired.start(); }
    // Returns the widget that the user wants to click at this point. This is the widget below
    // - a list that has just opened by itself, because the user hasn't seen it yet
    // - a list that closes before the click is handled, because of an earlier key or click that is still queued.
    //   `willClose` returns whether that is the case
    // - the dimmed background of a form that is being saved, because the click waits until the form is closed
    static QWidget *findIntendedClickTarget(QPoint position,
                                            const std::function<bool(const DropDown &list)> &willClose);
    // Whether the list stays open when the focus moves to this widget.
    bool isInsideFieldOrList(const QWidget *widget) const
    {
        return field->isAncestorOf(widget) || isAncestorOf(widget);
    }

Q_SIGNALS:
    void closedByEscape(); // the user has closed the list with Esc

protected:
    bool eventFilter(QObject *object, QEvent *event) override;
    void handleOutsideClick() override { closePopup(); }
    void updatePosition() override;

private:
    bool handleEscape(const QWidget *receiver, QEvent *event);
    bool ignoreKeyUntilRowIsSelected(QKeyEvent *event);
    QRect widgetRectInWindow(const QWidget *widget) const;
    bool fitsWithoutCovering(const QRect &place, const QList<QRect> &others) const;
    void moveToBestPosition();
    bool moveWithoutCoveringFields();
    void moveWithoutCoveringButtons();
    void shortenToFitBetween(const QList<QRect> &formButtons);
    int topBesideField() const;

    QWidget *field;
    bool avoidsFields;
    bool isAboveField = false;
    QElapsedTimer timeSinceAutomaticOpen;
    QElapsedTimer timeSinceSelectionRequired; // valid until the user selects a row or has had time to read the list
};

// Moves a panel below its field, or if it doesn't fit there, above or beside the field. The panel always stays inside
// the window.
void placePopupNearField(QWidget *panel, const QWidget *field);
