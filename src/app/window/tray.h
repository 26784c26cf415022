#pragma once

#include "base/record.h"

#include <QObject>

struct FMasterDto;

// A stay or reservation that the user has started to edit and can continue later.
struct TrayData : Record
{
    Q_GADGET
    FIELD(Num, id)              // see trayItemId()
    FIELD(QVariant, data)       // the record with the user's edits
    FIELD(QVariant, loaded)     // the record as it was loaded, before the user edited it
    FIELD(QString, currentStep) // the page of the screen that was open last
    FIELD(int, shownPart, 0)    // the selected guest or block, if there are several
    FIELD(QString, label)       // describes the record in the list
    FIELD(QString, screen)      // the screen in which the user has edited the record
    FIELD(bool, isResrv, false) // a reservation, not a guest in the house
    FIELD(bool, isSaved, true)  // the server has all of the user's changes
};

// Returns the id of the stay's item in the tray: the stay's own id or, before the server has saved it, its serial
// number. So a stay has only one item, no matter how often it was loaded.
Num trayItemId(const FMasterDto &stay);

// The tray: a list of the stays and reservations that the current user has opened but not finished, the latest first.
// Records that aren't saved on the server are also stored on this workstation, so they are still available after a
// restart.
//
// A screen adds its record to the tray when the user leaves the screen, and removes it when the server has saved it.
// Records without unsaved edits are also added, so that the user can quickly open them again. The callback for the
// server's reply must belong to UserManager::sessionContext(), not to the screen. Otherwise, the record stays in the
// tray if the user leaves the screen before the reply arrives, and the user may save it a second time.
class TrayManager : public QObject
{
    Q_OBJECT

public:
    static TrayManager &getInstance();

    // Also contains changes that another instance of the program on this workstation has made to the tray.
    const QList<TrayData> &trayStack();
    bool hasUnsavedItems();
    // Adds an item, or replaces the one with the same id. In the names of these functions, "tray" also means an item.
    void addTray(const TrayData &item);
    // Updates an existing item, for example when data from the server arrives later. Doesn't move the item or emit
    // itemsChanged().
    void updateItem(const TrayData &item);
    std::optional<TrayData> removeTray(Num id);
    // Returns the record in the tray, or an invalid QVariant.
    QVariant retrieveTray(Num id);
    void removeAllTray();

    // Returns the screen in which the user has edited the record. If the program doesn't have it, returns the usual
    // screen for such records.
    static QString screenFor(const TrayData &item);
    static void openItem(const TrayData &item);

Q_SIGNALS:
    void itemsChanged();

private:
    // Brings the list of items up to date. Called before each use.
    void loadItems();
    void loadChangesOfOtherInstances();
    // Stores an item on this workstation. If the item is saved on the server, removes the stored copy instead.
    void updateCopyOnDisk(const TrayData &item);
    void removeCopyOnDisk(Num id); // if there is one
    std::optional<TrayData> removeItemWithoutSignal(Num id);

    QString loadedStorePath; // of the user whose tray is loaded; empty after a logout
    QList<TrayData> trayItems;
    // By key. A different version on the disk means that another instance of the program has changed the item.
    QHash<QString, int> storedItemVersions;
};
