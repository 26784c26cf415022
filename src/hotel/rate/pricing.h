#pragma once

#include "base/brought.h"
#include "hotel/member/member.h"
#include "hotel/rate/guest_kind.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_time.h"
#include "remote/fault.h"

struct RoomTypeHourDto;
struct VipGuestInfoDto;

// What a guest pays for, and what a choice of it changes in the rest: days, room type, category of rates, rate code,
// company, member, promotion and price. It works on the record that a screen shows, a stay or one block of a
// reservation, and asks the hotel for what it must know. The screen writes the user's choice into the record, tells of
// it, and shows the record again when it has changed:
//
//     Pricing pricing([this]() -> FMasterDto & { return *stay; });
//     pricing.load(received);                      // nothing follows from a record that came
//     stay->masterBase.rmtype = typed;
//     pricing.chosen();                            // the price of the other room type is on its way
//     pricing.confirm({this, [this] { save(); }}); // with all prices there, and allowed
class Pricing : public QObject
{
    Q_OBJECT

public:
    // What the form asks for. Of the guest type or the rate code follows the category. For the price alone nothing else
    // is looked up.
    enum Asks { ForCategory, ForGuestType, ForRatecode, ForPrice };
    explicit Pricing(std::function<FMasterDto &()> stay, Asks asks = ForCategory);

    // A stay without a block; `received` is what the hotel has of it.
    void load(const FMasterDto &received, int block = -1);
    // This is another block of the same reservation: who pays is known already.
    void join(const Pricing &first);

    // Where the record has what is priced.
    struct Part
    {
        QDateTime &arr, &dep;
        QString &rmtype, &upRmtype, &ratecodeCategory, &ratecode, &packages, &dscReason;
        Money &rackRate, &negoRate, &realRate;
        bool &rateChanged;
        Num &oldRate;

        // After an upgrade the guest pays for the room type before it.
        const QString &paidRmtype() const { return upRmtype.isEmpty() ? rmtype : upRmtype; }
        StayTime days() const { return {arr, dep}; }
    };
    Part part() const;
    const RateKind &kind() const { return RateKind::ofCategory(part().ratecodeCategory); }
    // Who brings the rate along.
    const RateKind &payer() const;
    Asks asks() const { return asksFor; }
    // Only where the form asks for it.
    const GuestKind *guestType() const { return guest; }
    // Long stays and those by the hour have rates of their own, whoever comes.
    bool hasOwnRates() const;
    bool isByHour() const { return block < 0 && stay().isDayuse(); }
    int shownBlock() const { return block; }
    // The price of rooms that have a guest or a number already stands.
    bool isArranged() const;

    // The user's choices. Category, rate code, room type and days stand in the record already.
    void chosen();
    // "F" by nights, "D" by hours, "L" long, "G" a group. What is stored keeps its class, but for a stay on one page.
    void chooseClass(const QString &rsvClass);
    void chooseGuestType(GuestKind::Order type);
    // A row of the company search; none when the company was taken out.
    void chooseCompany(const QVariant &profile);
    void chooseRatecode(const QString &code);
    // A card that was found. Others than its holder may get less by it. Who has chosen a rate code with it keeps that.
    void chooseCard(const QString &cardNo, bool isSelf, bool hasRatecode = false);
    // The guest turned out to be a member, or isn't one any more. Who would pay more as a member keeps their rate,
    // unless they want it so.
    void memberCame(const VipGuestInfoDto &member, bool isSelf, bool atAnyPrice = false);
    void memberLeft();
    // What the card brought for another block of the reservation.
    void takeGrants(const CardGrants &grants);
    // A walk-in comes now, whenever the form was begun.
    void arrive();
    // A card or company lets the guest leave at another hour.
    void grantDeparture(QTime at);

    // What the user may choose of, and what each night costs.
    void listRatecodes(const Reply<QVariantList> &answer, const Reply<Fault> &unknown = {});
    QStringList ratecodeKey() const; // another one, another list
    void listNights(const Reply<QVariantList> &answer);

    // The user's own price. It stays when the hotel's is still on its way.
    void typePrice(Money price);
    // Goes on once everything that was asked is known and the user may give the price; otherwise the price before comes
    // back. Without a reply it only looks at the price, which stays until then.
    void confirm(const Reply<> &allowed);
    // Goes on where the hotel still sells the rate code, or has taken it already. Without this it would sell what only
    // the program has filled in.
    void confirmRatecode(const Reply<> &allowed);
    // The hotel couldn't be asked, so that the price of another choice would stand there.
    bool isPriceMissing() const { return priceFailed; }
    void askAgain();
    // Of another room type at the same rate; none where it has no price, or nobody knows.
    void findPrice(const QString &rmtype, const Reply<Money> &answer);
    // A card was found, and what it allows isn't known yet.
    bool isRatecodeAwaited() const { return awaitedAnswers > 0 && part().ratecode.isEmpty(); }
    // Another price than the rate code's has its reason; what the hotel has taken without one stays so.
    bool needsReason() const { return isOwnPrice() && part().realRate != unreasoned; }

    // Of the member's card; asked for when a record came with one, and what the card brings where that isn't there yet.
    void findCardHolder();
    const QString &cardHolder() const { return card.holder; }
    // The card allows this rate code alone.
    bool isRatecodeFixed() const { return card.isFixed; }
    // Why a new stay by the hour can't be sold at its rate, as texts: the hotel rents no rooms then, or none for so
    // long.
    QString openingSlip(const StayTime &days) const;
    QString lengthSlip(const StayTime &days) const;

Q_SIGNALS:
    void changed();
    // A card lets its holder leave later, or an hour rate begins with more hours.
    void daysChanged();
    void hoursRaised(double least);
    void granted(const CardGrants &grants);
    // The user takes one with chooseRatecode().
    void ratecodesOffered(const QStringList &codes);
    // What the user has to know, as the key of a text.
    void refused(const QString &textKey);
    // The price will be refused.
    void priceDoubted();
    void notOffered(const QString &ratecode);
    void memberPaysMore(const VipGuestInfoDto &member, bool isSelf, Money price);
    void failed(const Fault &fault);

private:
    struct Question
    {
        QString ratecode, rmtype;
        QDate night; // the first one
        bool byHour = false;
        bool operator==(const Question &) const = default;
    };
    struct Card
    {
        QString number, holder;
        bool isFixed = false;
    };

    struct Offer
    {
        Money price;
        double hours = 0, mostHours = 0; // that it is for, and that can be sold; 0 is no limit
        QString openTime{};
    };

    struct Ratecodes
    {
        QStringList key; // for whom and when
        std::optional<QVariantList> rows;
        QList<std::pair<Reply<QVariantList>, Reply<Fault>>> waiting;
    };

    bool isNew() const;
    bool hasArrangedRooms(const RsvSrc &block) const;
    // A stay on one page that the hotel has already: its codes are no defaults any more.
    bool isKnownGuest() const;
    // A reservation on one page is changed as it is made.
    bool takesAllGrants() const;
    // Of several blocks that are priced at once the first tells the codes of the whole reservation.
    bool speaksForAll() const;
    // The categories whose rate codes may be chosen.
    QStringList offeredCategories() const;
    Question question() const;
    bool isOtherPrice(const Question &before, const Question &now) const;
    // Another one than the rate code's.
    bool isOwnPrice() const { return kind().price != RateKind::Free && part().realRate != part().negoRate; }
    // A price that was agreed stays on another day.
    bool isOnlyMoved(const Question &before, const Question &now) const;
    void beginKind();
    void askPrice();
    void findOffer(const Question &wanted, const Reply<std::optional<Offer>> &answer);
    bool keepsRate(Money price);
    void takeOffer(const Offer &offer);
    void findHourRate(const std::function<bool(const RoomTypeHourDto &offer)> &suits);
    void takePrice(Money price);
    void findRatecode(const std::function<void(const QVariant &row)> &take);
    void takeRatecodeDefaults(const QVariant &ratecode);
    void takeCategory(const QString &category);
    void takeUsual(const RateKind &kind);
    void beginCard(const QString &cardNo);
    void forgetCard();
    // A reservation that somebody else pays for has no member any more.
    void forgetCardUnlessOf(const RateKind &payer);
    bool hasAgreedRate() const;

    // An answer counts while the record is the one that it was asked for, and a save waits for it.
    template <class F>
    auto awaited(F take);
    Reply<Fault> unanswered(std::function<void()> then = {});

    const std::function<FMasterDto &()> stay;
    const Asks asksFor;
    const GuestKind *guest;
    int block = -1;
    QTime usualDeparture;
    char flag = 0;                            // of the category that was handled last
    FMasterDto loaded;                        // as the hotel has it
    Question asked;                           // what the price belongs to
    QList<std::pair<Question, Offer>> prices; // that the hotel has told for this record
    Money accepted;                           // the price that was allowed last
    std::optional<Money> unreasoned;          // the hotel's own, such as that of added nights
    bool isAgreed = false;                    // and stays, whatever the hotel asks for
    QVariant company;                         // the chosen row
    Card card;
    Brought brought;
    Num broughtFor;     // the record
    Offer hourly;       // what a stay by the hour is sold for
    int usualHours = 0; // of a new day use: those that nobody typed
    bool priceFailed = false;
    struct Sale
    {
        MasterBase base;
        QString companyDes;
        Card card;
        Money accepted;
    };
    Sale sale() const;
    void sellAs(const Sale &before);
    std::optional<Sale> own; // of a stay for which another class is looked at
    struct BeforeMember;
    std::shared_ptr<BeforeMember> beforeMember;          // until the member's price is known
    std::optional<std::pair<Question, Sale>> beforeCard; // how a stay with a price of its own was sold without it
    struct
    {
        Num stay;
        QList<RsvSrc> blocks;
    } paid; // before the reservation became complimentary

    int record = 0; // counts them
    int kinds = 0;  // and the choices of another kind of rates: what was asked for one isn't for the next
    int awaitedAnswers = 0;
    Reply<> whenKnown;
    std::shared_ptr<Ratecodes> ratecodes;
};

template <class F>
auto Pricing::awaited(F take)
{
    ++awaitedAnswers;
    return [this, asked = record, take](const auto &...answer) {
        if (asked != record)
            return;
        take(answer...);
        if (--awaitedAnswers == 0)
            std::exchange(whenKnown, {})();
    };
}
