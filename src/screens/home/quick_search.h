#pragma once

#include "base/reply.h"
#include "ui/fields/inputs.h"

#include <QTimer>

class DropDown;
class Grid;

// Finds a guest, a room or a reservation from anywhere by a few letters. The focus stays in the text while the list
// below it is open.
class QuickSearch : public RetypedInput
{
    Q_OBJECT

public:
    QuickSearch();

protected:
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    void search();
    void release(const QVariantList &found);
    void show(const QVariantList &found);
    void choose(const QVariant &row);
    void giveUp();
    void step(int rows);

    QTimer pause; // in the typing
    bool isDue = false;
    Latest latest;
    QString answered; // what the list was found for
    std::shared_ptr<void> keysWait;
    DropDown *down;
    Grid *list;
};
