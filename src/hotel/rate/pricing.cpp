#include "hotel/rate/pricing.h"

#include "base/constants.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "hotel/company/company.h"
#include "hotel/company/company_service.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/reservation/blocks.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_locks.h"
#include "local/options.h"
#include "remote/background.h"

namespace {

void take(QString &field, const QString &code)
{
    if (!code.isEmpty())
        field = code;
}

// A profile of the hotel group may have one that this hotel doesn't use, or doesn't sell at these rates.
QString marketOf(const QVariant &company, const QString &category)
{
    const auto market = value(company, "market").toString();
    const auto fitting = MivoUtil::filterMarketCode(category);
    const auto isIt = [&](const CodeBase &code) { return code.code == market; };
    return std::any_of(fitting.begin(), fitting.end(), isIt) ? market : QString();
}

// How a stay is sold by its class: the flag of its category, and the options with the usual category and rate code.
struct ClassRates
{
    char rsvClass, flag;
    const char *category, *catalog, *ratecode;
    int nights;
};
constexpr ClassRates classes[] = {{'F', '1', "rate_code_category", "walkin", "default_code_rate", 1},
                                  {'D', '9', "rate_code_category_9", "ratecode", "DU-RACK", 0},
                                  {'L', '7', "", "walkin", "default_ratecode_l", 30},
                                  {'G', '2', "", "", "", 1}};

// Of a stay, and who brings it. Of a day only the hour is brought.
const QList<Brought::Field> broughtFields{{"market", {"company", "ratecode", "category"}, true},
                                          {"src", {"ratecode", "company"}, true},
                                          {"channel", {"category"}},
                                          {"salesman", {"card", "company"}},
                                          {"cmscode", {"company", "ratecode"}},
                                          {"packages", {"card", "ratecode"}},
                                          {"dep", {"card"}},
                                          {"cutoffDate", {"card"}}};

// How a stay is sold, but for its days.
void takeSale(MasterBase &base, const MasterBase &from)
{
    using Base = MasterBase;
    for (const auto code : {&Base::rsvClass, &Base::ratecodeCategory, &Base::ratecode, &Base::packages, &Base::market,
                            &Base::src, &Base::channel, &Base::salesman, &Base::cmscode, &Base::memberType,
                            &Base::promotion, &Base::mktactCode, &Base::dscReason})
        base.*code = from.*code;
    for (const auto rate : {&Base::rackRate, &Base::negoRate, &Base::realRate})
        base.*rate = from.*rate;
    for (const auto company : {&Base::companyId, &Base::agentId, &Base::sourceId})
        base.*company = from.*company;
}

// As the buttons of a form call it.
char classOf(const MasterBase &base)
{
    return base.rsvClass == StayClass::DAY_USE                       ? 'D'
           : RateKind::ofCategory(base.ratecodeCategory).flag == '7' ? 'L'
                                                                     : 'F';
}

} // namespace

Pricing::Pricing(std::function<FMasterDto &()> stay, Asks asks)
    : stay(std::move(stay))
    , asksFor(asks)
    , guest(asks == ForGuestType ? &GuestKind::of(GuestKind::Individual) : nullptr)
    , brought(
          broughtFields,
          [this](const QByteArray &field) -> QVariant {
              if (field == "packages")
                  return part().packages;
              if (field == "dep")
                  return part().dep.time();
              const auto value = RecordType::of<MasterBase>().field(field)->value(&this->stay().masterBase);
              return value.typeId() == QMetaType::QDateTime ? value.toDateTime().time() : value;
          },
          [this](const QByteArray &field, const QVariant &value) {
              auto &base = this->stay().masterBase;
              if (field == "packages")
                  part().packages = value.toString();
              else if (field == "cutoffDate")
                  base.cutoffDate = heldUntil(base.arr, value.toTime());
              else if (field != "dep")
                  RecordType::of<MasterBase>().field(field)->setValue(&base, value);
              else if (part().dep.time() != value.toTime()) {
                  part().dep = momentAt(part().dep.date(), value.toTime());
                  if (block >= 0)
                      sumBlocks(this->stay());
                  Q_EMIT daysChanged();
              }
          })
{}

Reply<Fault> Pricing::unanswered(std::function<void()> then)
{
    return {this, [this, asked = record, then](const Fault &fault) {
                if (asked != record)
                    return;
                --awaitedAnswers;
                whenKnown = {}; // nothing is saved by itself any more
                if (then)
                    then();
                Q_EMIT failed(fault);
            }};
}

Pricing::Part Pricing::part() const
{
    auto &base = stay().masterBase;
    if (block < 0)
        return {base.arr,      base.dep,         base.rmtype,    base.upRmtype, base.ratecodeCategory,
                base.ratecode, base.packages,    base.dscReason, base.rackRate, base.negoRate,
                base.realRate, base.rateChanged, base.oldRate};
    auto &own = stay().rsvSrcList[block];
    return {own.rsvArrDate, own.rsvDepDate,  own.rmtype,    own.upRmtype, own.ratecodeCategory,
            own.ratecode,   own.packages,    own.dscReason, own.rackRate, own.negoRate,
            own.realRate,   own.rateChanged, own.oldRate};
}

void Pricing::load(const FMasterDto &received, int shownBlock)
{
    ++record;
    awaitedAnswers = 0;
    whenKnown = {};
    block = shownBlock;
    loaded = received;
    if (guest)
        guest = &GuestKind::of(stay());
    flag = kind().flag;
    asked = question();
    // The blocks of a reservation are for the same company and card.
    if (block < 0 || value(company, "id").toDouble() != companyOf(stay(), payer()))
        company = {};
    if (block < 0 || card.number != stay().masterBase.memberNo)
        card = {};
    if (std::exchange(broughtFor, stay().serialVersionUID) == stay().serialVersionUID)
        brought.forget({"packages", "dep"}); // of the block before
    else {
        brought.forget();
        prices.clear();
        if (isNew())
            card = {}; // the same holder may reserve twice
    }
    hourly = {};
    usualHours = 0;
    priceFailed = false;
    beforeMember = {};
    beforeCard.reset();
    ratecodes = {};

    const auto now = part();
    usualDeparture = isByHour() ? QTime(12, 0) : now.dep.time();
    own.reset();
    // A price that was typed and parked may not have been allowed yet.
    const auto &before = received.masterBase;
    const auto source = received.rsvSrcList.value(block);
    const auto negoRate = block < 0 ? before.negoRate : source.negoRate;
    const auto realRate = block < 0 ? before.realRate : source.realRate;
    unreasoned.reset();
    if (!isNew() && (block < 0 ? before.dscReason : source.dscReason).isEmpty())
        unreasoned = realRate;
    accepted = isNew() || now.negoRate != negoRate ? now.negoRate : realRate;
    // Who goes on to another block or screen doesn't wait for the price.
    const auto isIt = [&](const auto &told) { return told.first == asked && told.second.price == now.negoRate; };
    const auto told = std::ranges::find_if(prices, isIt);
    const bool isTold = told != prices.end();
    if (isTold)
        hourly = told->second;
    const auto askedFor = [](const auto &sold, QDate night, bool byHour) {
        return Question{sold.ratecode, sold.upRmtype.isEmpty() ? sold.rmtype : sold.upRmtype, night, byHour};
    };
    const auto stored = block < 0 ? askedFor(before, firstNight({before.arr, before.dep}), received.isDayuse())
                                  : askedFor(source, source.rsvArrDate.date(), false);
    const bool isLate = !isTold && (isNew() || isOtherPrice(stored, asked));
    isAgreed = isLate && !isNew() && isOnlyMoved(stored, asked);
    if (isLate || !now.realRate.isSet())
        askPrice();
}

void Pricing::join(const Pricing &first)
{
    guest = first.guest;
    company = first.company;
    card = first.card;
}

bool Pricing::isArranged() const { return block >= 0 && hasArrangedRooms(stay().rsvSrcList[block]); }

bool Pricing::hasArrangedRooms(const RsvSrc &block) const { return arrangedRooms(stay(), block) > 0; }

const RateKind &Pricing::payer() const { return guest ? RateKind::of(QString(QLatin1Char(guest->flag))) : kind(); }

bool Pricing::hasOwnRates() const { return isByHour() || (block < 0 && kind().flag == '7'); }

bool Pricing::speaksForAll() const { return !guest || block <= 0; }

bool Pricing::isKnownGuest() const { return guest && block < 0 && !stay().isNew(); }

bool Pricing::isNew() const { return block < 0 ? stay().isNew() : stay().rsvSrcList[block].isNew(); }

Pricing::Question Pricing::question() const
{
    const auto now = part();
    return {now.ratecode, now.paidRmtype(), block < 0 ? firstNight(now.days()) : now.arr.date(), isByHour()};
}

// What the booking centre has agreed stays on other days.
bool Pricing::isOtherPrice(const Question &before, const Question &now) const
{
    return now != before &&
           (now.rmtype != before.rmtype || now.byHour != before.byHour || isNew() || !StayLocks(stay()).rate);
}

bool Pricing::isOnlyMoved(const Question &before, const Question &now) const
{
    const Question sameDay{before.ratecode, before.rmtype, now.night, before.byHour};
    return sameDay == now && before != now && isOwnPrice();
}

void Pricing::chosen()
{
    auto &base = stay().masterBase;
    if (block >= 0 && speaksForAll() && !isArranged()) {
        base.ratecodeCategory = part().ratecodeCategory;
        base.ratecode = part().ratecode;
    }
    // A reservation has one category, whatever block it was chosen for; only rooms that have somebody keep theirs.
    if (block >= 0 && !guest && !isArranged())
        for (auto &other : stay().rsvSrcList)
            if (!hasArrangedRooms(other))
                other.ratecodeCategory = base.ratecodeCategory;
    if (kind().flag != flag) {
        beginKind();
        // The guest has shown a card already.
        if (kind().partner == RateKind::Member && !base.memberNo.isEmpty())
            return chooseCard(base.memberNo, true);
    }
    const auto before = std::exchange(asked, question());
    if (before == asked && !part().realRate.isSet())
        askPrice(); // the hotel may have one by now
    if (!isOtherPrice(before, asked))
        return;
    isAgreed = isOnlyMoved(before, asked);
    if (!isAgreed)
        unreasoned.reset();
    if (asked.ratecode != before.ratecode)
        base.mktactCode = "";
    if (asked.ratecode.isEmpty())
        brought.takeBack("ratecode");
    else if (asked.ratecode != before.ratecode)
        findRatecode([this](const QVariant &row) { takeRatecodeDefaults(row); });
    if (guest && asked.byHour && asked.ratecode.isEmpty() && (!before.byHour || asked.rmtype != before.rmtype))
        findHourRate([this](const RoomTypeHourDto &) { return part().ratecode.isEmpty(); });
    askPrice();
    Q_EMIT changed();
}

// Another kind of rates begins with the hotel's defaults, and what belonged to the one before leaves with it.
void Pricing::beginKind()
{
    const auto &rate = kind(), &before = RateKind::of(QString(QLatin1Char(flag)));
    ++kinds;
    flag = rate.flag;
    isAgreed = false;
    auto &base = stay().masterBase;
    const auto now = part();
    now.ratecode.clear();
    for (const auto *by : {"company", "ratecode"})
        brought.takeBack(by);
    brought.bring("card", {{"packages", {}}});
    company = {};
    base.companyId = base.agentId = base.sourceId = 0;
    base.memberType = base.promotion = "";
    card.isFixed = false;
    forgetCardUnlessOf(rate);
    if (!isKnownGuest())
        takeUsual(rate);
    now.realRate = accepted;
    // A reservation is complimentary as a whole, and costs what it did before when it isn't any more.
    auto &blocks = stay().rsvSrcList;
    if (rate.price == RateKind::Free) {
        paid = {stay().serialVersionUID, blocks};
        takePrice(0);
        for (auto &other : blocks)
            if (!hasArrangedRooms(other))
                other.realRate = 0;
    } else if (before.price == RateKind::Free) {
        for (int i = 0; i < blocks.size(); ++i) {
            const auto was = paid.stay == stay().serialVersionUID ? paid.blocks.value(i) : RsvSrc();
            const bool isKnown = was.id == blocks[i].id && was.rmtype == blocks[i].rmtype && was.realRate > Money(0);
            if (i != block && !hasArrangedRooms(blocks[i]))
                blocks[i].realRate = isKnown ? was.realRate : Money(); // is asked for when it is shown
        }
    }
    Q_EMIT changed();
}

// The hotel's defaults for these rates.
void Pricing::takeUsual(const RateKind &kind)
{
    const auto market = MivoUtil::getDefaultMarket(QString(QLatin1Char(kind.flag)));
    const auto channel = option("reserve", QLatin1String("default_channel_") + QLatin1Char(kind.option));
    brought.bring("category", {{"market", Brought::given(market)}, {"channel", Brought::given(channel)}});
}

Pricing::Sale Pricing::sale() const { return {stay().masterBase, stay().companyDes, card, accepted}; }

void Pricing::sellAs(const Sale &before)
{
    takeSale(stay().masterBase, before.base);
    stay().companyDes = before.companyDes;
    card = before.card;
    accepted = before.accepted;
    company = {};
    ++kinds;
    if (guest)
        guest = &GuestKind::of(stay());
    flag = kind().flag;
    asked = question();
    priceFailed = false;
}

void Pricing::chooseClass(const QString &rsvClass)
{
    const auto sold = std::find_if(std::begin(classes), std::end(classes),
                                   [&](const ClassRates &each) { return rsvClass == QLatin1Char(each.rsvClass); });
    auto &base = stay().masterBase;
    // A group may turn out to be individual guests; what was reserved for them stays.
    if (block >= 0 && !stay().isNew() && rsvClass != u"G")
        base.rsvClass = StayClass::ORDINARY;
    if (sold == std::end(classes) || (!stay().isNew() && sold->rsvClass != 'G' && !isKnownGuest()))
        return;
    // Arrows come by other classes on their way to one, and back.
    if (isKnownGuest()) {
        if (!own)
            own = sale();
        base.arr = own->base.arr;
        base.dep = own->base.dep;
        takeSale(base, own->base);
        if (sold->rsvClass == classOf(base)) {
            sellAs(*std::exchange(own, {}));
            Q_EMIT daysChanged();
            return void(Q_EMIT changed());
        }
    }
    const bool isReservation = block >= 0;
    const auto now = part();
    // Who stays on by the hour after nights does so from now, and who came on this business day since then; others stay
    // a night at least, also after hours beyond midnight.
    const bool isOther = rsvClass == u"D" || stay().isDayuse() || now.days().nights() < 1;
    if (stay().isNew() || (isKnownGuest() && isOther)) {
        auto days = now.days();
        const auto time = DateUtils::serverTime();
        const bool hasNights = days.arr.date() < DateUtils::bizDate.value().date();
        if (!isReservation && (stay().isNew() || (rsvClass == u"D" && hasNights)))
            days.arr = rsvClass == u"D" ? time : arrivalNow();
        if (rsvClass == u"D") {
            const int begun = StayTime{days.arr, time}.hours();
            usualHours = begun > 0 ? 0 : 1;
            days.setHours(std::max(1, begun));
        } else {
            days.dep = momentAt(days.dep.date(), usualDeparture);
            days.setNights(isKnownGuest() ? 1 : sold->nights);
        }
        now.arr = days.arr;
        now.dep = days.dep;
    }
    base.rsvClass = rsvClass == u"L" ? QString(StayClass::ORDINARY) : rsvClass;

    auto category = isReservation || rsvClass == u"D" ? QString() : option("walkin", sold->category);
    if (category.isEmpty())
        if (const auto usual = MivoUtil::getRatecodeCatagoryByFlag(QString(QLatin1Char(sold->flag))))
            category = usual->code;
    if (category.isEmpty() && rsvClass == u"D")
        category = option("walkin", sold->category);
    if (category.isEmpty())
        Q_EMIT refused("hour_category_missing");
    now.ratecodeCategory = category;
    Q_EMIT daysChanged();
    if (guest)
        guest = &GuestKind::of(rsvClass == u"G" ? GuestKind::Group : GuestKind::Individual);
    beginKind();
    if (isReservation && rsvClass == u"G")
        for (auto &other : stay().rsvSrcList)
            other.ratecode.clear();
    else if (!isReservation && (!isKnownGuest() || rsvClass != u"F"))
        take(now.ratecode, option(sold->catalog, sold->ratecode));
    if (guest && !isReservation && stay().isNew())
        MivoUtil::setClassDefaults(stay());
    // The guest has shown a card already.
    const auto members = MivoUtil::getRatecodeCatagoryByFlag(StaticConst::CODE_HYJ);
    if (members && asksFor != ForRatecode && !isReservation && stay().isNew() && rsvClass == u"F" &&
        !base.memberNo.isEmpty()) {
        now.ratecodeCategory = members->code;
        if (guest)
            guest = &GuestKind::of(GuestKind::Member);
    }
    chosen();
    Q_EMIT changed();
}

void Pricing::chooseGuestType(GuestKind::Order type)
{
    guest = &GuestKind::of(type);
    const auto now = part();
    // What was reserved keeps its rate until another one is chosen.
    const auto own = hasOwnRates() || (block >= 0 && !stay().isNew()) ? now.ratecode : QString();
    if (own.isEmpty())
        if (const auto category = MivoUtil::getRatecodeCatagoryByFlag(QString(QLatin1Char(guest->flag))))
            now.ratecodeCategory = category->code;
    stay().masterBase.cmscode = "";
    beginKind();
    now.ratecode = own;
    // The guest has shown a card already.
    if (const auto &cardNo = stay().masterBase.memberNo;
        type == GuestKind::Member && own.isEmpty() && !cardNo.isEmpty())
        return chooseCard(cardNo, true);
    chosen();
}

void Pricing::chooseCompany(const QVariant &profile)
{
    auto &base = stay().masterBase;
    const auto text = [&](const char *name) { return value(profile, name).toString(); };
    company = profile;
    const char type = text("sys_cat").isEmpty() ? 0 : text("sys_cat")[0].toLatin1();
    setCompany(stay(), guest || !type ? payer().profile : type, value(profile, "id").toDouble());
    brought.takeBack("company");
    if (!profile.isValid()) {
        base.cmscode.clear();
        return chooseRatecode(asksFor == ForRatecode ? part().ratecode : QString());
    }
    const auto &rate = payer();
    brought.bring("company", {{"salesman", Brought::given(text("saleman"))}});
    if (block < 0 || guest || type == rate.profile)
        brought.bring("company", {{"src", Brought::given(text("src"))}});
    if (value(profile, "isGroupCompany").toBool() && speaksForAll()) {
        const Background quiet(this, &Pricing::failed);
        CompanyProfileFacadeService::copyGroupToHotel({}, Num(value(profile, "companyId").toDouble()).toString());
    }
    // Another kind of company has no rates of this category; only a reservation by categories takes an agent's for
    // those of companies.
    if (!isArranged() && (type == rate.profile || (block >= 0 && !guest && rate.flag != '2'))) {
        // A code that asked for the company stays unless there is another one.
        if (const auto code = text("code1").section(u',', 0, 0); !code.isEmpty() || asksFor != ForRatecode)
            part().ratecode = code;
        brought.bring("company", {{"cmscode", Brought::given(text("code3"))},
                                  {"market", Brought::given(marketOf(profile, part().ratecodeCategory))}});
        chosen();
    }
    Q_EMIT changed();
}

// The first offer for the room type that suits.
void Pricing::findHourRate(const std::function<bool(const RoomTypeHourDto &)> &suits)
{
    const Background quiet(unanswered());
    FRoomFacadeService::rateQueryHourRoom(
        {}, {this, awaited([=, this, asked = kinds](const QList<RoomTypeHourDto> &offers) {
                 for (const auto &offer : offers)
                     if (asked == kinds && offer.rmtype == part().rmtype && suits(offer))
                         return chooseRatecode(offer.rateCode);
             })});
}

void Pricing::chooseRatecode(const QString &code)
{
    if (isArranged())
        return;
    part().ratecode = code;
    chosen();
    Q_EMIT changed();
}

// Who pays for the code before has nothing to do with this one.
void Pricing::takeCategory(const QString &category)
{
    const auto now = part();
    now.ratecodeCategory = category;
    if (kind().flag == flag)
        return;
    const auto code = now.ratecode;
    beginKind();
    now.ratecode = code;
    askPrice(); // what costs nothing has no price, and the other way round
    if (const auto &cardNo = stay().masterBase.memberNo; kind().partner == RateKind::Member && !cardNo.isEmpty())
        chooseCard(cardNo, true);
}

void Pricing::findRatecode(const std::function<void(const QVariant &row)> &take)
{
    listRatecodes({this, awaited([this, take, code = part().ratecode](const QVariantList &rows) {
                       for (const auto &row : rows)
                           if (value(row, "code").toString() == code && part().ratecode == code)
                               return take(row);
                   })});
}

void Pricing::takeRatecodeDefaults(const QVariant &ratecode)
{
    auto &base = stay().masterBase;
    const auto text = [&](const char *name) { return value(ratecode, name).toString(); };
    if (guest)
        forgetCardUnlessOf(payer());
    QString market;
    if (const auto category = text("category"); guest && !category.isEmpty() && !hasOwnRates()) {
        const auto before = std::exchange(part().ratecodeCategory, category);
        flag = kind().flag;
        take(market, MivoUtil::getDefaultMarket(QString(QLatin1Char(flag))));
        if (kind().price != RateKind::ofCategory(before).price)
            askPrice();
    } else if (asksFor == ForRatecode && !isByHour()) {
        takeCategory(category);
    }
    take(market, text("market"));
    brought.bring("ratecode", {{"packages", text("packages")}});
    if (guest && block >= 0) {
        const auto agreed = marketOf(company, part().ratecodeCategory);
        take(stay().rsvSrcList[block].market, agreed.isEmpty() ? market : agreed);
        take(stay().rsvSrcList[block].src, text("src"));
    }
    if (speaksForAll()) {
        base.ratecodeCategory = part().ratecodeCategory;
        brought.bring("ratecode", {{"market", Brought::given(market)},
                                   {"src", Brought::given(text("src"))},
                                   {"cmscode", Brought::given(text("cms_code"))}});
        // What was agreed with the company goes first.
        brought.bring("company", {{"market", Brought::given(marketOf(company, part().ratecodeCategory))},
                                  {"cmscode", Brought::given(value(company, "code3").toString())}});
    }
    Q_EMIT changed();
}

void Pricing::arrive()
{
    if (block >= 0 || !stay().isNew() || stay().masterBase.sta != StaySta::IN_HOUSE)
        return;
    const auto now = isByHour() ? DateUtils::serverTime() : arrivalNow();
    auto days = part().days();
    days.arrive(now, isByHour(), MivoUtil::leavesToday(DateUtils::serverTime()));
    part().arr = days.arr;
    part().dep = days.dep;
    Q_EMIT daysChanged();
    chosen();
}
