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
    enum Wish { Asked, Unasked };
    void open(Wish wish = Asked);
    void close() { takeAway(); }
    // What a press is meant for: what stands below a list that nobody can have seen yet, or that a key or click closes
    // that still waits.
    static QWidget *pressedAt(QPoint place, const std::function<bool(const DropDown &list)> &isLeft);
    // Whoever goes there leaves the list open.
    bool isOwn(const QWidget *place) const { return field->isAncestorOf(place) || isAncestorOf(place); }

Q_SIGNALS:
    void givenUp(); // by Esc

protected:
    bool eventFilter(QObject *object, QEvent *event) override;
    void pressedOutside() override { takeAway(); }
    void place() override;

private:
    QRect placeOf(const QWidget *widget) const;
    void findPlace();

    QWidget *field;
    bool sparesFields;
    bool isAbove = false;
    QElapsedTimer unseen;
};

// Puts a panel under its field, above it where there is no room, or beside it where neither has enough, and moves it as
// far as needed to stay in the window.
void placePopup(QWidget *panel, const QWidget *field);
