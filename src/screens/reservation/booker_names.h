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
    void bookerLeft();
    // What is told of who books goes for the guest, too, where nothing else is known; so does a slip that is put right
    // there, until the guest's is changed. Tells whether it was taken.
    bool copy(const QLineEdit *booker, QLineEdit *guest);
    // The guest has another name, and needs its Latin form.
    void splitName();
    // Somebody else is to be taken over, of whom more is known than the name.
    void forgetFormer(const QString &name);
    // For a save: goes on once the user has said who the guest with another name is.
    void whenNamed(const Reply<> &next);

    // A guest has another name. Who was known by more than the former one may be somebody else now, of whom nothing is
    // known: the user says so.
    static void rename(const FMasterDto &guest, const FMasterDto &former, const Reply<FMasterDto> &renamed,
                       const Reply<> &givenUp = {});

    // Why the guest's mobile number is refused.
    static QString mobileFault(const QVariant &number);

    QLineEdit *const resrvName, *const guestName;

private:
    // The record still has what the hotel knows of its guest.
    bool isKnown() const;

    ShownStay &stay;
    FMasterDto known; // with the guest who was named last
    Latest latest;
    std::shared_ptr<void> splitting; // a save waits for the Latin name
    QTimer patience;                 // but not for a hotel that doesn't answer
    // What the guest of each reservation has of its booker: another form goes on with it.
    struct Copied
    {
        QString name, mobile;
    };
    static inline QHash<qint64, Copied> copied;
    QString corrected; // a name that is no other guest's
};
