#pragma once

#include "base/reply.h"
#include "device/commands.h"
#include "hotel/doorcard/card_encoder.h"
#include "hotel/doorcard/card_rules.h"

// Whose card was read.
struct CardOwner
{
    QString rmno{}, name{}, stay{}, cardNo{};
    QDateTime begin{}, end{};
};

// Makes, reads and cancels door cards, and keeps the hotel's books of them. It belongs to the login and not to a
// window: a card that is written is recorded, whatever became of the window and of what it showed. One thing is done at
// a time.
class CardDesk : public QObject
{
    Q_OBJECT

public:
    static CardDesk *desk();

    // What the user has to say meanwhile. Without labels there is only an OK, which is a yes.
    struct Question
    {
        QString text, title;
        QString yes{}, no{}, cancel{};
    };
    enum Answer { Yes, No, Cancel };
    using Answered = std::function<void(Answer)>;
    static inline std::function<void(const Question &question, const Answered &answered)> ask;
    // One of the guests of a room; no answer when the user gives up.
    static inline std::function<void(const QList<DoorcardReadMasterDto> &guests,
                                     const std::function<void(const DoorcardReadMasterDto &)> &chosen)>
        choose;

    // Reads the hotel's settings and finds the encoder. It isn't ready where the workstation has none.
    void prepare(const Reply<> &ready, const Reply<> &refused = {});
    CardRules rules;
    QString encoderName; // where it is reached directly
    CardEncoder encoder;

    bool isBusy() const { return !busy.expired(); }
    // Which door a card opens, and when. Some encoders know only the end.
    static QString period(const QString &room, const QDateTime &begin, const QDateTime &end);

    struct Kind
    {
        bool ofStay = true;    // not yet of a reservation
        bool oneByOne = false; // the user lays each card down and says so
        bool byPerson = false; // a card for each guest
        bool counts = true;    // else the same cards are written again
        QString source = "1";
    };
    void make(const QList<DoorcardMakeDto> &rows, const Kind &kind);
    void read(const Reply<CardOwner> &found);
    // The card on the encoder. Some hotels count it for the guest that is selected.
    void cancel(const std::optional<DoorcardMakeDto> &selected);
    // One that is lost. The next one for its room must be new.
    void cancelWithoutCard(const std::optional<DoorcardMakeDto> &selected);
    // The rooms that still wait for such a card.
    QStringList lostCards() const;

Q_SIGNALS:
    // The books have one more card, or one less; 0 for a row that was passed over.
    void counted(const DoorcardMakeDto &row, int cards);
    void recounted(Num stay, Num cards);
    void wrote(const DoorcardMakeDto &card); // also one that the books have already
    void lost(const DoorcardMakeDto &row);
    void moved(); // a guest lives elsewhere by now
    // Only the books know whose card of this room was cancelled.
    void cancelledFor(const QString &rmno);

private:
    using Busy = std::shared_ptr<void>;
    using Next = std::function<void()>;
    // What is known of a card on its way.
    struct Job
    {
        CardRules rules;
        Kind kind;
        DoorcardMakeDto card;
        DoorcardMap lock;
        QString booking, lot;
        std::shared_ptr<bool> isWritten{}; // one that is written again after a silence is still one card
    };
    struct Run : Job
    {
        QList<DoorcardMakeDto> cards;
        qsizetype at = 0;
        Busy busy;
    };
    using RunPtr = std::shared_ptr<Run>;

    using QObject::QObject;
    static void tell(const QString &what, const char *title = nullptr);
    static void tell(const char *what, const char *title = nullptr);
    Busy begin();
    DeviceCommand command(const QString &operation, const DoorCardJob &card = {}) const;

    // The steps to a card.
    void start(const RunPtr &run);
    void checkStay(const RunPtr &run);
    void checkCard(const RunPtr &run);
    void findLock(const RunPtr &run);
    void confirm(const RunPtr &run);
    void findBooking(const RunPtr &run);
    void findLot(const RunPtr &run);
    void write(const RunPtr &run);
    void notWritten(const RunPtr &run, const CardReply &reply);
    void goOn(const RunPtr &run, const CardReply &reply);

    // What is on the card goes into the books; then comes what is next, unless it opens another door.
    void written(Job job, const CardReply &reply, const Next &next);
    void record(const Job &job, const Next &recorded, const Next &givenUp);
    void askToRecordAgain(const std::function<void()> &again);
    void recordCancelled(const DoorcardMakeDto &card, const Next &recorded);
    void recordCancelled(const DoorcardBusiness &card, const CardOwner &owner, const Busy &now,
                         const Next &recorded = {});
    void noteLost(const DoorcardMakeDto &card);

    // Reading and cancelling stand in card_cancelling.cpp.
    static QString lostRooms();
    static DoorcardMakeDto cancelledCard(const CardOwner &owner, const QString &remark);
    void findOwner(const CardReply &reply, const std::function<void(const CardOwner &)> &found,
                   const std::function<void()> &unknown);
    void cancelDirectly(const Busy &now);
    void cancelled(const CardReply &reply, const QString &room, const Busy &now);

    std::weak_ptr<void> busy;
};
