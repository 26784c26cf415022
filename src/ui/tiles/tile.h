#pragma once

#include "base/callback.h"
#include "ui/panels/oc_container.h"

#include <QLayout>

class QLabel;
class QPushButton;
class QToolButton;

// A square button with an icon and a text. When the user presses it, it is replaced by a small form with OK
// and Cancel:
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
    // `keys` is a shortcut that presses the tile while it is visible. If it is a single letter, it is combined with
    // Alt.
    explicit Tile(const QString &textKey = {}, const QIcon &image = {}, const QKeySequence &keys = {},
                  QWidget *parent = nullptr);
    // Sets the text, icon and shortcut later than in the constructor.
    void setTextAndIcon(const QString &textKey, const QIcon &image, const QKeySequence &keys = {});

    bool isDoubleWidth = false; // as wide as two tiles
    bool autoOpen = true;       // if false, a click only emits faceClick()
    bool closeUseEscKey = true; // Esc closes the form

    QWidget *content() const { return body; }
    // Replaces the buttons OK and Cancel below the form. In the last field, Enter presses
    // `defaultButton`.
    void setFormButtons(const QList<QWidget *> &controls, QPushButton *defaultButton = nullptr);

    // These names don't mean the application: "app" is the form of the tile.
    bool appOpened() const { return isOpen; }
    void openApp();
    void closeApp();
    void press();

    // Called after the form has opened or closed. Override them to fill and to clear it.
    virtual void opened() {}
    virtual void closed() {}

Q_SIGNALS:
    void faceClick();
    void tileOpened();
    void tileClosed();

protected:
    // Call this in the constructor if the form has input to save. If the user leaves or saves the screen while the open
    // form is modified, they are asked whether to save the form first. Before they save the screen, they are also asked
    // if `canSaveUnedited` returns true: the form can then be saved although the user hasn't entered anything, such as
    // a wake-up call for the next morning.
    void enableUnsavedInputQuestion(const std::function<bool()> &isModified,
                                    const std::function<bool()> &canSaveUnedited = {});
    // Call this when the form has been saved. It closes the form. If the user is saving the whole screen, that save
    // then continues. If data has to be reloaded before, pass `reload`. This function then only calls `reload`, which
    // must close the form, and call `continueSave` when the data has arrived.
    void closeFormAndContinueScreenSave(const std::function<void(const Callback<> &continueSave)> &reload = {});
    Callback<> continueScreenSave; // continues a save of the whole screen, which waits until this form is saved

    virtual void doOk() { closeApp(); }
    virtual void doCancel() { closeApp(); }
    // Called when the user presses the tile, after faceClick() was emitted. Opens the tile by default.
    virtual void handleFaceClick();
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    bool isOpen = false;
    QToolButton *face;          // the button of the closed tile
    OCContainer *form;          // replaces the face while the tile is open; contains the next three widgets
    QWidget *body, *controlBar; // the fields, and the buttons below them
    QLabel *title;              // shown above the form, because the face is hidden
    QPushButton *defaultButton = nullptr;
};

// Arranges tiles in rows. They are square if there is enough space. An open tile takes the place of all tiles.
class TileLayout : public QLayout
{
public:
    explicit TileLayout(const QList<Tile *> &tiles = {});
    ~TileLayout() override;

    int columns = 4; // the number of tiles per row

    int count() const override { return int(items.size()); }
    QLayoutItem *itemAt(int index) const override { return items.value(index); }
    QLayoutItem *takeAt(int index) override;
    void addItem(QLayoutItem *item) override { items.append(item); }
    QSize sizeHint() const override;
    QSize minimumSize() const override;
    bool hasHeightForWidth() const override { return true; }
    // While a tile is open, returns the minimum height of its form, because the form can be scrolled.
    int heightForWidth(int width) const override;
    void setGeometry(const QRect &rect) override;

private:
    Tile *findTileWithOpenForm() const;
    enum Task { Measure, Arrange };
    // Returns the height of all tiles. With Arrange, also moves them to their places.
    int measureOrArrange(const QRect &rect, Task task) const;

    QList<QLayoutItem *> items;
};
