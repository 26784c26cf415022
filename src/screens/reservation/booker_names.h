#pragma once

#include "screens/stay/record/shown_stay.h"

class QLineEdit;

// Who reserves, and who comes.
class BookerNames : public QObject
{
    Q_OBJECT

public:
    explicit BookerNames(ShownStay &stay);

    // Most who reserve come themselves.
    void bookerLeft();
    // The guest has another name, and needs its Latin form.
    void splitName();
    // For a save: goes on once the Latin form is there, or after some seconds.
    void whenSplit(const Reply<> &next);

    // Why the guest's mobile number is refused.
    static QString mobileFault(const QVariant &number);

    QLineEdit *const resrvName, *const guestName;

private:
    void forgetFormer(const QString &name);

    ShownStay &stay;
    FMasterDto known; // with the guest who was named last
    Latest latest, latestSave;
    bool isSplitting = false;
    Reply<> waiting;
};
