#pragma once

#include "base/record.h"

#include <QObject>

// Work on a stay or reservation that the user has left and may take up again.
struct TrayData : Record
{
    Q_GADGET
    FIELD(Num, id) // the stay record's serialVersionUID
    FIELD(QVariant, data)
    FIELD(QVariant, loaded) // the same before it was changed
    FIELD(QString, currentStep)
    FIELD(int, shownPart, 0) // of several guests or blocks
    FIELD(QString, label)
    FIELD(QString, screen) // in which the work was left
    FIELD(bool, isResrv, false)
    FIELD(bool, isSaved, true)
};

// The parked work of whoever is logged in, the latest first. What isn't saved survives the end of the program.
//
// A screen parks its record when it is left, and takes it out as soon as the server has it. That answer belongs to
// UserManager::whileLoggedIn(), not to the screen: who leaves while it is on its way would else save twice.
class TrayManager : public QObject
{
    Q_OBJECT

public:
    static TrayManager &getInstance();

    // Also what another program on this workstation has left, and without what it has saved.
    const QList<TrayData> &trayStack();
    bool hasUnsaved();
    // Takes the place of an item with the same id.
    void addTray(const TrayData &item);
    // The same for what is learned of it later: it keeps its place, and nobody who looks into the tray is disturbed.
    void updateTray(const TrayData &item);
    std::optional<TrayData> removeTray(Num id);
    // The parked record, or nothing.
    QVariant retrieveTray(Num id);
    void removeAllTray();

    // In which the work was left, or the usual one.
    static QString screenFor(const TrayData &item);
    static void resume(const TrayData &item);

Q_SIGNALS:
    void changed();

private:
    void syncFromStore();
    void updateStore(const TrayData &item);
    std::optional<TrayData> removeItem(Num id);

    QString owner;
    QList<TrayData> stack;
    QHash<QString, int> storedVersions; // as last seen: another program may have changed it
};
