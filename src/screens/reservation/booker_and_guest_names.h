#pragma once

#include "screens/stay/record/shown_stay.h"

#include <QTimer>

class QLineEdit;

// The fields for the names of a reservation's booker and guest, who are often the same person.
class BookerAndGuestNameFields : public QObject
{
    Q_OBJECT

public:
    explicit BookerAndGuestNameFields(ShownStay &stay);

    // Call after the user has edited the booker's name. Copies the name to the guest, because most people book for
    // themselves.
    void handleBookerNameEdited();
    // Copies a value of the booker, such as the name, to the guest's field if this field is empty. Also copies later
    // corrections, until the user edits the guest's field. Returns whether the value was copied.
    bool prefillGuestFieldFromBooker(const QLineEdit *bookerField, QLineEdit *guestField);
    // Call after the guest's name has changed. If it is now that of another person, removes the data of the former
    // guest. Fetches the name in Latin letters, and stores it with the guest.
    void handleGuestNameChanged();
    // Removes the data of the previous guest if `name` is that of another person.
    void clearFormerGuestDataIfReplaced(const QString &name);
    // Call before a save. If the user has edited the guest's name, asks whether the new name belongs to another
    // person. Then calls `next`, unless the user cancels.
    void askIfRenamedGuestIsAnotherPerson(const Callback<> &next);

    // Like askIfRenamedGuestIsAnotherPerson(), for any guest, such as one in the list of rooms.
    // Calls `renamed` with the record of the renamed guest. If the new name belongs to another person, the former
    // guest's data is removed from it. If the former guest is identified, for example by an ID number, the user decides
    // whether it is another person.
    static void askIfGuestWasReplaced(const FMasterDto &renamedStay, const FMasterDto &formerStay,
                                      const Callback<FMasterDto> &renamed, const Callback<> &cancelled = {});

    static QString guestMobileNumberError(const QVariant &number);

    QLineEdit *const resrvName; // the booker's name
    QLineEdit *const guestName;

private:
    void handleRecordReplaced();
    // Whether the record still contains the data of a guest who was identified before, by an ID number or a profile.
    // This data is only removed if the user confirms that the new name belongs to another person.
    bool hasDataOfIdentifiedGuest() const;

    ShownStay &stay;
    FMasterDto stayWithLastCheckedGuestName; // a new name is compared with the one in this record
    StaleReplyFilter latestLatinNameRequest;
    std::shared_ptr<void> saveDelayTokenForLatinName; // makes a save wait for the Latin name
    QTimer latinNameTimeoutTimer;                     // ends the wait if the server doesn't reply
    // For each reservation, the values that were copied from the booker to the guest. All forms share them, because the
    // user can continue a reservation on another screen.
    struct ValuesCopiedToGuest
    {
        QString name, mobile;
    };
    static inline QHash<qint64, ValuesCopiedToGuest> valuesCopiedToGuestByReservation;
    QString confirmedGuestName; // the user has already been asked about this name
};
