#pragma once

#include "base/callback.h"
#include "ui/panels/oc_container.h"

#include <QLayout>

class QLabel;
class QPushButton;
class QToolButton;

// A square with a picture and a text that opens, in place, into a small form:
//
//     struct WakeUp : Tile
//     {
//         WakeUp() : Tile("wakeup", icon("clock"), 'W') { Form{"wakeup_time", time}.attachTo(content()); }
//         void doOk() override { ... closeApp(); }
//     };
class Tile : public QFrame
{
    Q_OBJECT

public:
    // The short key, a single letter with Alt, presses the tile while it can be seen.
    explicit Tile(const QString &textKey = {}, const QIcon &image = {}, const QKeySequence &keys = {},
                  QWidget *parent = nullptr);
    // What shows while it is closed, for tiles that get it from a table of actions.
    void setFace(const QString &textKey, const QIcon &image, const QKeySequence &keys = {});

    bool wide = false;          // takes the room of two
    bool autoOpen = true;       // a press opens it
    bool closeUseEscKey = true; // Esc closes it

    QWidget *content() const { return body; }
    // In place of OK and Cancel below the form; Enter in the last field presses the standard one.
    void setControls(const QList<QWidget *> &controls, QPushButton *standard = nullptr);

    bool appOpened() const { return isOpen; }
    void openApp();
    void closeApp();
    void press();

    // Fill the form and choose the first field; empty it again.
    virtual void opened() {}
    virtual void closed() {}

Q_SIGNALS:
    void faceClick();
    void tileOpened();
    void tileClosed();

protected:
    // What was typed in the form is asked about before the screen is left or saved, and what stands ready there before
    // it is saved.
    void trackUnsavedChanges(const std::function<bool()> &isTyped, const std::function<bool()> &isReady = {});
    // To be called once the form is stored: closes it, or does what it does then, which goes on with a save of the
    // screen. That must not meet what is still read.
    void finishSave(const std::function<void(const Callback<> &goOn)> &end = {});
    Callback<> onSaved; // goes on with that, unless the form is given up

    virtual void doOk() { closeApp(); }
    virtual void doCancel() { closeApp(); }
    // What a press does after faceClick.
    virtual void pressed();
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    bool isOpen = false;
    QToolButton *face;
    OCContainer *form;
    QWidget *body, *bar;
    QLabel *title; // over the form, where the face can't be seen
    QPushButton *standard = nullptr;
};

// Tiles in rows, square where there is room. An open one covers the others.
class TileLayout : public QLayout
{
public:
    explicit TileLayout(const QList<Tile *> &tiles = {});
    ~TileLayout() override;

    int columns = 4; // in a row

    int count() const override { return int(items.size()); }
    QLayoutItem *itemAt(int index) const override { return items.value(index); }
    QLayoutItem *takeAt(int index) override;
    void addItem(QLayoutItem *item) override { items.append(item); }
    QSize sizeHint() const override;
    QSize minimumSize() const override;
    bool hasHeightForWidth() const override { return true; }
    // An open tile scrolls by itself, with its buttons in sight.
    int heightForWidth(int width) const override;
    void setGeometry(const QRect &rect) override;

private:
    Tile *openTile() const;
    int arrange(const QRect &rect, bool place) const;

    QList<QLayoutItem *> items;
};
