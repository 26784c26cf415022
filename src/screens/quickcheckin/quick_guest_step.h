#pragma once

#include "screens/checkin/guest_step.h"

// Who stays in one of the rooms that are checked in together. The first document names the guest, the next ones bring
// those who share the room; or the documents are only offered, and the user says whose room it is.
class MasterQuickClieckStepContainer2 : public MasterStepContainer2
{
    Q_OBJECT

public:
    explicit MasterQuickClieckStepContainer2(ShownStay &stay);
    // What a document does, for a place where there is room.
    ButtonBar *const scanmodeBtnBar;

    void opened() override;
    void closed() override;

    // With the name of the next guest.
    void begin();

    // Documents that are laid down while a copy of the answer lives are for whom is shown then: the guests of the next
    // room.
    [[nodiscard]] std::shared_ptr<void> hold();

Q_SIGNALS:
    // A document named somebody: there may be nothing left to type.
    void named();

private:
    enum ScanMode { Continuous, SingleRoom };

    void scanned(int guest, const ScannedGuest &document) override;
    void offered(const QList<ScannedGuest> &documents) override;
    void findName(const QString &typed, const SuggestAnswer &answer) override;
    void removeGuest() override;
    // Nobody has shown a document for this guest yet, who may be known by the name of who reserved.
    bool isAwaited(int guest, const ScannedGuest &document);

    std::optional<QStringList> earlier; // whose documents lay there when the form was opened
    std::weak_ptr<void> holding;
    QList<ScannedGuest> held;
};
