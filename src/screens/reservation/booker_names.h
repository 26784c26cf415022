#pragma once

#include "screens/stay/record/shown_stay.h"

#include <QTimer>

class QLineEdit;

// The fields for the names of a reservation's booker and guest, who are often the same person.
class BookerNames : public QObject
{
    Q_OBJECT

public:
    explicit BookerNames(ShownStay &stay);

    // Call after the user has edited the booker's name. Copies it to the guest, because most people book for
    // themselves.
    void handleBookerEdited();
    // Copies a value of the booker to the guest's field if that is empty. Later corrections are copied, too,
    // until the user edits the guest's field. Returns whether the value was copied.
    bool copyToGuest(const QLineEdit *booker, QLineEdit *guest);
    // Fetches the Latin form of the guest's new name.
    void splitName();
    // Removes the data of the previous guest if `name` is that of another person.
    void clearFormerGuest(const QString &name);
    // Call before a save. If the guest's name was edited, asks whether it means another person.
    void confirmGuestName(const Callback<> &next);

    // If more than the name is known about the guest, asks whether the new name means another person. In that
    // case, the known data is removed.
    static void confirmRename(const FMasterDto &guest, const FMasterDto &former, const Callback<FMasterDto> &renamed,
                              const Callback<> &cancelled = {});

    static QString mobileNumberError(const QVariant &number);

    QLineEdit *const resrvName, *const guestName;

private:
    // Whether the guest's data is still that of the loaded guest, apart from the name.
    bool hasLoadedGuest() const;

    ShownStay &stay;
    FMasterDto lastNamedGuest; // the record at the time when the guest's name was last changed
    StaleReplyFilter latest;
    std::shared_ptr<void> latinNameHold; // makes a save wait for the Latin name
    QTimer latinNameTimeout;             // ends the wait if the server doesn't reply
    // The values that were copied from the booker to the guest, by reservation. They are shared by all forms.
    struct CopiedBooker
    {
        QString name, mobile;
    };
    static inline QHash<qint64, CopiedBooker> copiedBookers;
    QString confirmedName; // an edited name about which the user has already been asked
};
