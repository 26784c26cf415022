#pragma once

#include "base/callback.h"
#include "device/commands.h"
#include "hotel/doorcard/card_encoder.h"
#include "hotel/doorcard/door_card_settings.h"

// The room and the guest that a door card belongs to, and its validity.
struct DoorCardOwner
{
    QString rmno{}, name{}, stayId{}, cardNo{};
    QDateTime begin{}, end{};
};

// Makes, reads and cancels door cards, one at a time. This object exists until the logout, so that a card is recorded
// on the server even if the user has closed the window meanwhile.
class DoorCardManager : public QObject
{
    Q_OBJECT

public:
    static DoorCardManager *instance();

    // A message or a question to the user. `yesLabel`, `noLabel` and `cancelLabel` are the labels of its buttons. If
    // all are empty, there is only an OK button, which returns Yes.
    struct Prompt
    {
        QString text, title;
        QString yesLabel{}, noLabel{}, cancelLabel{};
    };
    enum Answer { Yes, No, Cancel };
    using UserAnswerHandler = std::function<void(Answer)>;
    // The door-card screens set this function and askForCardOwner, because this class shows no windows itself.
    static inline std::function<void(const Prompt &question, const UserAnswerHandler &answered)> showMessageOrQuestion;
    // Lets the user choose a guest of a room. If the user cancels, `chosen` isn't called.
    static inline std::function<void(const QList<DoorcardReadMasterDto> &guests,
                                     const std::function<void(const DoorcardReadMasterDto &)> &chosen)>
        askForCardOwner;

    // Loads the hotel's settings and finds the device that writes door cards (the encoder). Calls `refused` if this
    // workstation has none. After `ready`, `encoder.directConnectionAddress` is set if and only if the settings say
    // `usesEncoderWithoutGateway`.
    void loadSettingsAndFindEncoder(const Callback<> &ready, const Callback<> &refused = {});
    DoorCardSettings cardSettings;
    QString encoderName; // shown to the user; only set for an encoder that is connected without the device gateway
    CardEncoder encoder;

    bool isBusy() const { return !activeOperationToken.expired(); }
    // Returns a text that says which room a card opens, and from when to when. `begin` can be invalid, because some
    // encoders only report the end.
    static QString validityText(const QString &room, const QDateTime &begin, const QDateTime &end);

    struct MakeOptions
    {
        bool isGuestCheckedIn = true;
        bool promptsForEachCard = false;    // asks the user to put each card on the encoder
        bool makesCardForEachGuest = false; // makes a card for each guest of a room, not only for the selected one
        // False if existing cards are written again, so that their number stays the same.
        bool increasesGuestCardCount = true;
        QString source = DoorcardMakeDto::StayScreen; // a value of DoorcardMakeDto::makeSource
    };
    void makeCards(const QList<DoorcardMakeDto> &rows, const MakeOptions &options);
    void readCard(const Callback<DoorCardOwner> &found);
    // Cancels the card that lies on the encoder. `selected` is the guest that is selected in the list. A setting of the
    // hotel decides whose card is subtracted: always that of `selected`, or that of the guest to whom the card belongs.
    void cancelCard(const std::optional<DoorcardMakeDto> &selected);
    // Cancels a card that the guest has lost. The next card for the room has to be a new one, not a copy, so that the
    // lost card no longer opens the door.
    void cancelLostCard(const std::optional<DoorcardMakeDto> &selected);
    // Returns the rooms for which a card was lost, and no new card has been made since.
    QStringList roomsWithLostCard() const;

Q_SIGNALS:
    // The guest in this row has `addedCards` more cards than before, or fewer if it is negative. Also emitted with 0,
    // so that screens deselect a guest who already has the maximum number of cards.
    void guestCardCountChangedBy(const DoorcardMakeDto &row, int addedCards);
    void guestCardCountChangedTo(Num stay, Num cards);
    void cardWritten(const DoorcardMakeDto &card); // emitted for every card, even if an existing one was written again
    void cardLost(const DoorcardMakeDto &row);
    void guestRoomChangeDetected(); // a colleague has moved a guest to another room since the list was loaded
    // A card for this room was cancelled. The guest that it belonged to is only known to the server.
    void roomCardCancelled(const QString &rmno);

private:
    // As long as an operation's callbacks hold a copy of its token, no other operation can begin.
    using OperationToken = std::shared_ptr<void>;
    using Continuation = std::function<void()>; // the next step of an operation
    // A card that is being made, with all data that was collected for it so far.
    struct CardWriteJob
    {
        DoorCardSettings cardSettings;
        MakeOptions options;
        DoorcardMakeDto card;
        DoorcardMap doorLock;
        QString bookingNumber, cardSeriesNumber;
        // Shared by all attempts to write this card. If the reply to the first attempt arrives late, the card isn't
        // counted twice.
        std::shared_ptr<bool> isWritten{};
    };
    // Cards that are made one after the other. The inherited members belong to the current card.
    struct Batch : CardWriteJob
    {
        QList<DoorcardMakeDto> cards;
        qsizetype currentCardIndex = 0;
        OperationToken operationToken;
    };
    using BatchPtr = std::shared_ptr<Batch>;

    using QObject::QObject;
    static void showMessage(const QString &message, const char *titleKey = nullptr);
    static void showMessageByKey(const char *messageKey, const char *titleKey = nullptr);
    // Does nothing if the user has already got an error message.
    static void showErrorOfReply(const EncoderReply &reply, const char *titleKey);
    OperationToken beginOperation();
    DeviceCommand createEncoderCommand(const QString &operation, const DoorCardData &card = {}) const;

    // The steps of making a card. Each function calls the next one.
    void startNextCard(const BatchPtr &batch);
    void checkStayAndWriteCard(const BatchPtr &batch);
    void checkCardOwnerAndWriteCard(const BatchPtr &batch);
    void promptToOverwriteUnknownCard(const BatchPtr &batch);
    void fetchDoorLockAndWriteCard(const BatchPtr &batch);
    void promptForCardAndWriteCard(const BatchPtr &batch);
    void fetchBookingNumberAndWriteCard(const BatchPtr &batch);
    void determineSeriesNumberAndWriteCard(const BatchPtr &batch);
    void writeCard(const BatchPtr &batch);
    void handleWriteReply(const BatchPtr &batch, const EncoderReply &reply);
    void handleLateWriteReply(const CardWriteJob &job, const EncoderReply &reply);
    void handleWriteFailure(const BatchPtr &batch, const EncoderReply &reply);
    void showResultAndContinue(const BatchPtr &batch, const EncoderReply &reply);

    // Records the card on the server, then calls `next`. If the encoder reports that the card opens another room than
    // intended, records the card for that room, and warns the user instead of calling `next`.
    void handleWrittenCard(CardWriteJob job, const EncoderReply &reply, const Continuation &next);
    void recordSeriesNumber(const CardWriteJob &job, const EncoderReply &reply);
    void recordOverwrittenCard(const CardWriteJob &job, const EncoderReply &reply);
    void recordWrittenCard(const CardWriteJob &job, const Continuation &next);
    void recordCard(const CardWriteJob &job, const Continuation &recorded, const Continuation &givenUp);
    void promptToRetryRecordingCancellation(const std::function<void()> &again);
    void recordCancellation(const DoorcardMakeDto &card, const Continuation &recorded);
    // Lets the server find and cancel the card. `owner` contains what is known about a card that the encoder has
    // cancelled. It is empty if the guest has lost the card. Calls `cancelled` if the server has found the card.
    void cancelCardOnServerAndShowResult(const DoorcardBusiness &searchCriteria, const DoorCardOwner &owner,
                                         const OperationToken &operationToken, const Continuation &cancelled = {});
    // Remembers on this workstation that the next card for the room must be a new one.
    void saveLostCardLocally(const DoorcardMakeDto &card);

    // The following functions read and cancel cards. They are implemented in door_card_cancellation.cpp. A direct
    // encoder is one that this program is connected to without the device gateway.
    static QString lostCardStorePath();
    static DoorcardMakeDto createCancelledCardRecord(const DoorCardOwner &owner, const QString &remark = {});
    void fetchCardOwner(const EncoderReply &reply, const std::function<void(const DoorCardOwner &)> &found,
                        const std::function<void()> &unknown);
    static void showCancelledCardUnknown();
    void subtractCancelledCard(const DoorcardMakeDto &guest);
    void findAndRecordCancelledCard(const EncoderReply &reply, const OperationToken &operationToken);
    void cancelCardWithDirectEncoder(const OperationToken &operationToken);
    void fetchLockOfCard(const EncoderReply &reply,
                         const std::function<void(const std::optional<DoorcardMap> &)> &found);
    void sendCancellationToDirectEncoder(const std::optional<DoorcardMap> &lock, const OperationToken &operationToken);
    void recordCardCancelledByDirectEncoder(const EncoderReply &reply, const QString &room,
                                            const OperationToken &operationToken);
    void cancelCardWithNumberOnServer(const QString &cardNo, const OperationToken &operationToken);
    void cancelCardOfLockOnServer(const QString &lockNo, const DoorCardOwner &owner,
                                  const OperationToken &operationToken);
    void chooseGuestAndCancelCardOnServer(const QList<DoorcardReadMasterDto> &guests, const DoorCardOwner &owner,
                                          const OperationToken &operationToken);

    std::weak_ptr<void> activeOperationToken;
};
