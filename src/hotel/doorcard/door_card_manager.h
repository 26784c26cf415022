#pragma once

#include "base/callback.h"
#include "device/commands.h"
#include "hotel/doorcard/card_encoder.h"
#include "hotel/doorcard/door_card_rules.h"

// Whose card was read.
struct DoorCardHolder
{
    QString rmno{}, name{}, stay{}, cardNo{};
    QDateTime begin{}, end{};
};

// Makes, reads and cancels door cards, and keeps the hotel's books of them. It belongs to the login and not to a
// window: a card that is written is recorded, whatever became of the window and of what it showed. One thing is done at
// a time.
class DoorCardManager : public QObject
{
    Q_OBJECT

public:
    static DoorCardManager *instance();

    // What the user has to say meanwhile. Without labels there is only an OK, which is a yes.
    struct Prompt
    {
        QString text, title;
        QString yes{}, no{}, cancel{};
    };
    enum Answer { Yes, No, Cancel };
    using AnswerHandler = std::function<void(Answer)>;
    static inline std::function<void(const Prompt &question, const AnswerHandler &answered)> promptUser;
    // One of the guests of a room; no answer when the user gives up.
    static inline std::function<void(const QList<DoorcardReadMasterDto> &guests,
                                     const std::function<void(const DoorcardReadMasterDto &)> &chosen)>
        chooseGuest;

    // Reads the hotel's settings and finds the encoder. It isn't ready where the workstation has none.
    void prepare(const Callback<> &ready, const Callback<> &refused = {});
    DoorCardRules rules;
    QString encoderName; // where it is reached directly
    CardEncoder encoder;

    bool isBusy() const { return !activeOperation.expired(); }
    // Which door a card opens, and when. Some encoders know only the end.
    static QString validityText(const QString &room, const QDateTime &begin, const QDateTime &end);

    struct MakeOptions
    {
        bool isForStay = true;         // not yet of a reservation
        bool confirmsEachCard = false; // the user lays each card down and says so
        bool onePerPerson = false;     // a card for each guest
        bool isCounted = true;         // else the same cards are written again
        QString source = "1";
    };
    void makeCards(const QList<DoorcardMakeDto> &rows, const MakeOptions &kind);
    void readCard(const Callback<DoorCardHolder> &found);
    // The card on the encoder. Some hotels count it for the guest that is selected.
    void cancelCard(const std::optional<DoorcardMakeDto> &selected);
    // One that is lost. The next one for its room must be new.
    void cancelLostCard(const std::optional<DoorcardMakeDto> &selected);
    // The rooms that still wait for such a card.
    QStringList roomsWithLostCard() const;

Q_SIGNALS:
    // The books have one more card, or one less; 0 for a row that was passed over.
    void cardCountChangedBy(const DoorcardMakeDto &row, int cards);
    void cardCountChangedTo(Num stay, Num cards);
    void cardWritten(const DoorcardMakeDto &card); // also one that the books have already
    void cardLost(const DoorcardMakeDto &row);
    void guestMoved(); // a guest lives elsewhere by now
    // Only the books know whose card of this room was cancelled.
    void roomCardCancelled(const QString &rmno);

private:
    using OperationToken = std::shared_ptr<void>;
    using Continuation = std::function<void()>;
    // What is known of a card on its way.
    struct Job
    {
        DoorCardRules rules;
        MakeOptions kind;
        DoorcardMakeDto card;
        DoorcardMap lock;
        QString booking, lotNumber;
        std::shared_ptr<bool> isWritten{}; // one that is written again after a silence is still one card
    };
    struct Batch : Job
    {
        QList<DoorcardMakeDto> cards;
        qsizetype index = 0;
        OperationToken operationToken;
    };
    using BatchPtr = std::shared_ptr<Batch>;

    using QObject::QObject;
    static void showMessage(const QString &what, const char *title = nullptr);
    static void showMessage(const char *what, const char *title = nullptr);
    OperationToken beginOperation();
    DeviceCommand command(const QString &operation, const DoorCardJob &card = {}) const;

    // The steps to a card.
    void startNextCard(const BatchPtr &run);
    void checkStay(const BatchPtr &run);
    void checkCardOnEncoder(const BatchPtr &run);
    void findLock(const BatchPtr &run);
    void confirmCard(const BatchPtr &run);
    void findBooking(const BatchPtr &run);
    void findLotNumber(const BatchPtr &run);
    void writeCard(const BatchPtr &run);
    void handleWriteFailure(const BatchPtr &run, const EncoderReply &reply);
    void continueBatch(const BatchPtr &run, const EncoderReply &reply);

    // What is on the card goes into the books; then comes what is next, unless it opens another door.
    void handleWrittenCard(Job job, const EncoderReply &reply, const Continuation &next);
    void recordCard(const Job &job, const Continuation &recorded, const Continuation &givenUp);
    void promptRecordRetry(const std::function<void()> &again);
    void recordCancellation(const DoorcardMakeDto &card, const Continuation &recorded);
    void recordCancellation(const DoorcardBusiness &card, const DoorCardHolder &owner, const OperationToken &now,
                            const Continuation &recorded = {});
    void markCardLost(const DoorcardMakeDto &card);

    // Reading and cancelling stand in card_cancelling.cpp.
    static QString lostCardStorePath();
    static DoorcardMakeDto toCancelledCard(const DoorCardHolder &owner, const QString &remark);
    void findHolder(const EncoderReply &reply, const std::function<void(const DoorCardHolder &)> &found,
                    const std::function<void()> &unknown);
    void cancelOnDirectEncoder(const OperationToken &now);
    void handleDirectCancellation(const EncoderReply &reply, const QString &room, const OperationToken &now);

    std::weak_ptr<void> activeOperation;
};
