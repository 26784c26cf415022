#pragma once

#include "screens/checkin/steps/guest_step.h"

// Who stays in one of the rooms that are checked in together. The first document names the guest, the next ones bring
// those who share the room; or the documents are only offered, and the user says whose room it is.
class MasterQuickClieckStepContainer2 : public MasterStepContainer2
{
    Q_OBJECT

public:
    explicit MasterQuickClieckStepContainer2(ShownStay &stay);
    // What a document does, for a place where there is room.
    ButtonBar *const scanmodeBtnBar;
    // Who is named for several of the rooms makes place for the first document.
    QStringList multiRoomBookers;
    bool isMainGuestReplaceable() const;
    void keepNamedGuests() { guests->keepNamedGuests(); }
    // What turns to the room that the document's guest is expected in, if that is another one.
    std::function<std::function<void()>(const ScannedGuest &document, const QString &laidFor)> findRoomSwitch;
    void readDocument(const ScannedGuest &document);
    void runWhenScansDone(const Callback<> &goOn) { guests->runWhenScansDone(goOn); }
    // Whoever lays theirs down during the save comes into the next room.
    std::function<bool()> isSaving;

    void opened() override;

    // With the name of the next guest.
    void focusNameField();

Q_SIGNALS:
    // A document names somebody, or will in a moment: there may be nothing left to type.
    void guestNamed();

private:
    enum ScanMode { Continuous, SingleRoom };

    void showFoundDocuments(const QList<ScannedGuest> &documents) override;
    void findName(const QString &typed, const SuggestCallback &answer) override;
    void removeGuest() override;

    std::optional<QStringList> initialDocuments; // whose documents lay there when the form was opened
};
