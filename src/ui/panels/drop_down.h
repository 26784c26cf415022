#pragma once

#include "ui/panels/popup.h"

// The list or pad under a field. The focus stays in the field, which hands on the keys that the list shall have, or
// goes to a line inside the list. Esc closes it before anything around it, and it goes with the focus.
class DropDown : public Popup
{
    Q_OBJECT

public:
    // One that is big stands beside the fields that it would cover, where there is room.
    explicit DropDown(QWidget *field, bool sparesFields = false);
    // One that comes with the focus or an answer is asked for by nobody.
    enum OpenReason { ByUser, Automatic };
    void open(OpenReason wish = ByUser);
    void close() { closePopup(); }
    // What a press is meant for: what stands below a list that nobody can have seen yet, or that a key or click closes
    // that still waits.
    static QWidget *clickTarget(QPoint place, const std::function<bool(const DropDown &list)> &isLeft);
    // Whoever goes there leaves the list open.
    bool isFieldOrPanel(const QWidget *place) const { return field->isAncestorOf(place) || isAncestorOf(place); }

Q_SIGNALS:
    void cancelled(); // by Esc

protected:
    bool eventFilter(QObject *object, QEvent *event) override;
    void pressedOutside() override { closePopup(); }
    void place() override;

private:
    QRect rectOf(const QWidget *widget) const;
    void choosePosition();

    QWidget *field;
    bool avoidsFields;
    bool isAbove = false;
    QElapsedTimer unseenTimer;
};

// Puts a panel under its field, above it where there is no room, or beside it where neither has enough, and moves it as
// far as needed to stay in the window.
void placePopup(QWidget *panel, const QWidget *field);
