#pragma once

#include "screens/stay/record/shown_stay.h"

#include <QTimer>

class QLineEdit;

// Who reserves, and who comes.
class BookerNames : public QObject
{
    Q_OBJECT

public:
    explicit BookerNames(ShownStay &stay);

    // Most who reserve come themselves.
    void handleBookerEdited();
    // What is told of who books goes for the guest, too, where nothing else is known; so does a slip that is put right
    // there, until the guest's is changed. Tells whether it was taken.
    bool copyToGuest(const QLineEdit *booker, QLineEdit *guest);
    // The guest has another name, and needs its Latin form.
    void splitName();
    // Somebody else is to be taken over, of whom more is known than the name.
    void clearFormerGuest(const QString &name);
    // For a save: goes on once the user has said who the guest with another name is.
    void confirmGuestName(const Callback<> &next);

    // A guest has another name. Who was known by more than the former one may be somebody else now, of whom nothing is
    // known: the user says so.
    static void confirmRename(const FMasterDto &guest, const FMasterDto &former, const Callback<FMasterDto> &renamed,
                              const Callback<> &givenUp = {});

    // Why the guest's mobile number is refused.
    static QString mobileNumberError(const QVariant &number);

    QLineEdit *const resrvName, *const guestName;

private:
    // The record still has what the hotel knows of its guest.
    bool hasLoadedGuest() const;

    ShownStay &stay;
    FMasterDto lastNamedGuest; // with the guest who was named last
    StaleReplyFilter latest;
    std::shared_ptr<void> latinNameHold; // a save waits for the Latin name
    QTimer latinNameTimeout;             // but not for a hotel that doesn't answer
    // What the guest of each reservation has of its booker: another form goes on with it.
    struct CopiedBooker
    {
        QString name, mobile;
    };
    static inline QHash<qint64, CopiedBooker> copiedBookers;
    QString confirmedName; // a name that is no other guest's
};
