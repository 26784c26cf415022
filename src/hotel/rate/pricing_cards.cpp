#include "base/date_parts.h"
#include "hotel/rate/pricing.h"

#include "hotel/guest/guest_registration.h"
#include "hotel/member/member_service.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/reservation/blocks.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay_query.h"
#include "local/options.h"
#include "remote/background.h"

// What a member's card changes in the price, and in what comes with it.

struct Pricing::BeforeMember
{
    Sale sale;
    VipGuestInfoDto member;
    bool isSelf;
    int kinds;
};

// What another one has brought goes.
void Pricing::beginCard(const QString &cardNo)
{
    if (std::exchange(card.number, cardNo) != cardNo)
        brought.takeBack("card");
}

void Pricing::forgetCard()
{
    brought.takeBack("card");
    stay().masterBase.setCard("");
    card = {};
}

void Pricing::forgetCardUnlessOf(const RateKind &payer)
{
    if (block >= 0 && payer.partner != RateKind::Member && !MasterUtil::isCrsOrder(stay().masterBase))
        forgetCard();
}

// The stay's rate was agreed with somebody else.
bool Pricing::hasAgreedRate() const
{
    const auto &base = stay().masterBase;
    if (base.grpAccnt.orZero() > 0)
        return true;
    return !stay().isNew() && (MasterUtil::isCrsOrder(base) || base.companyId.orZero() > 0 ||
                               base.sourceId.orZero() > 0 || base.agentId.orZero() > 0);
}

// Who would pay more as a member, or has no price as one.
bool Pricing::keepsRate(Money price)
{
    const auto before = std::exchange(beforeMember, {});
    if (!before || before->kinds != kinds || (price.isSet() && price <= before->sale.base.realRate))
        return false;
    const auto known = card;
    sellAs(before->sale);
    card = {known.number, known.holder, false};
    Q_EMIT changed();
    if (price.isSet())
        Q_EMIT memberPaysMore(before->member, before->isSelf, price);
    return true;
}

void Pricing::grantDeparture(QTime at)
{
    if (at.isValid() && !isByHour())
        brought.bring("card", {{"dep", at}});
}

void Pricing::chooseCard(const QString &cardNo, bool isSelf, bool hasRatecode)
{
    beginCard(cardNo);
    if (auto &base = stay().masterBase; base.memberNo != cardNo)
        base.setCard(cardNo);
    Q_EMIT changed();
    const Background quiet(unanswered());
    CardFacadeService::findPersonWithCardByCardNo(
        cardNo, "F", {this, awaited([=, this, asked = kinds](const std::optional<MemberWithCardDto> &member) {
                          auto &base = stay().masterBase;
                          if (!member || base.memberNo != cardNo)
                              return;
                          const auto &found = member->cardInfoDto.cardBase;
                          base.innerCardId = found.innerCardNo.toDouble();
                          card.holder = member->memberInfoDto.memberBase.name;
                          if (!found.salesman.isEmpty())
                              brought.bring("card", {{"salesman", found.salesman}});
                          Q_EMIT changed();
                          if (asked != kinds)
                              return;
                          const Background quiet(unanswered());
                          CardGrants::ask(base.innerCardId, isSelf, takesAllGrants(),
                                          {this, awaited([=, this, own = found.ratecode](CardGrants grants) {
                                               if (asked != kinds || stay().masterBase.memberNo != cardNo)
                                                   return;
                                               if (!own.isEmpty()) {
                                                   grants.ratecodes = {own};
                                                   grants.hasRatecodes = grants.isFixed = true;
                                               }
                                               if (hasRatecode || asksFor == ForRatecode)
                                                   grants.hasRatecodes = false;
                                               takeGrants(grants);
                                               Q_EMIT granted(grants);
                                           })},
                                          {this, [this](const Fault &fault) { Q_EMIT failed(fault); }});
                      })});
}

bool Pricing::takesAllGrants() const { return stay().isNew() || (guest && block >= 0); }

static bool isOnlyRatecode(const QStringList &ratecodes)
{
    return ratecodes.size() == 1 && isOn("reserve", "vip_rateCode_f");
}

void Pricing::takeGrants(const CardGrants &grants)
{
    const auto packages = part().packages;
    const auto hour = part().dep.time();
    if (stay().isNew() || (block >= 0 && !isArranged()))
        grantDeparture(grants.checkOutTime);
    if (takesAllGrants() && !isArranged()) {
        brought.bring("card", {{"cutoffDate", grants.keepReserveTime.isValid() ? grants.keepReserveTime : QVariant()},
                               {"packages", Brought::given(grants.packages.join(u','))}});
    }
    // In steps one block is priced at a time, and the card is for all of them.
    if (block >= 0 && !guest && stay().isNew()) {
        for (auto &other : stay().rsvSrcList) {
            // One that wasn't shown yet hasn't got those of its rate code.
            if (other.packages == packages || (other.packages.isEmpty() && !grants.packages.isEmpty()))
                other.packages = part().packages;
            if (other.rsvDepDate.time() == hour)
                other.rsvDepDate = momentAt(other.rsvDepDate.date(), part().dep.time());
        }
        sumBlocks(stay());
    }
    Q_EMIT changed();
    if (!grants.hasRatecodes)
        return;
    card.isFixed = grants.isFixed || isOnlyRatecode(grants.ratecodes);
    if (grants.ratecodes.size() > 1)
        return void(Q_EMIT ratecodesOffered(grants.ratecodes));
    const auto code = grants.ratecodes.value(0, block < 0 ? option("ratecode", "MVC") : QString());
    if (!code.isEmpty() || (block >= 0 && !guest))
        chooseRatecode(code);
}

void Pricing::findCardHolder()
{
    const auto cardNo = stay().masterBase.memberNo;
    if (payer().partner != RateKind::Member || cardNo.isEmpty() || (!card.holder.isEmpty() && card.number == cardNo))
        return;
    // Who was found on the room board has a rate code from there, and gets what else the card brings.
    if (const auto found = value(stay().value, "vipDto"); stay().isNew() && !stay().isTray && found.isValid())
        return chooseCard(cardNo, value(found, "isSelf").toBool(), true);
    const Background quiet(this, &Pricing::failed);
    CardFacadeService::findPersonWithCardByCardNo(
        cardNo, "F",
        {this, [this, asked = record, cardNo](const std::optional<MemberWithCardDto> &member) {
             if (!member || asked != record || stay().masterBase.memberNo != cardNo)
                 return;
             card.holder = member->memberInfoDto.memberBase.name;
             card.number = cardNo;
             const auto &own = member->cardInfoDto.cardBase.ratecode;
             if (!stay().isNew())
                 card.isFixed = isOnlyRatecode(
                     own.isEmpty() ? member->cardInfoDto.getExtraMutilValue("RateCode").split(u',', Qt::SkipEmptyParts)
                                   : QStringList(own));
             Q_EMIT changed();
         }});
}

void Pricing::memberCame(const VipGuestInfoDto &member, bool isSelf, bool atAnyPrice)
{
    const auto before = sale();
    const bool hasPrice = kind().price == RateKind::Free || before.base.realRate > Money(0);
    auto &base = stay().masterBase;
    const QString holder = isSelf ? "T" : "F";
    beginCard(member.cardNo);
    if (guest && !hasAgreedRate()) {
        guest = &GuestKind::of(GuestKind::Member);
        card.holder = member.name;
        brought.bring("card", {{"salesman", Brought::given(member.salesman)}});
        Q_EMIT changed();
    }
    if (isByHour()) {
        const auto use = [this, asked = kinds](const QString &code) {
            if (asked == kinds)
                findHourRate([code](const RoomTypeHourDto &offer) { return offer.rateCode == code; });
        };
        if (member.innerCardNo.isEmpty())
            return use(option("ratecode", "DU-MVC"));
        const Background quiet(unanswered());
        return CardFacadeService::getExtraItemByCardId(member.innerCardNo, StaticConst::CARD_LEVEL_EXTRA_DURRATECODE,
                                                       holder, {this, awaited(use)});
    }
    // On one page who keeps their rate keeps their hour, too.
    const bool keepsHour = guest && (hasAgreedRate() || hasOwnRates());
    if (!member.innerCardNo.isEmpty() && !keepsHour) {
        const Unheard quiet;
        CardFacadeService::getExtraItemByCardId(
            member.innerCardNo, StaticConst::CARD_LEVEL_EXTRA_DEP, holder,
            {this, [this, asked = record, cardNo = member.cardNo](const QString &time) {
                 if (asked == record && stay().masterBase.memberNo == cardNo)
                     grantDeparture(checkOutTime(time));
             }});
    }
    if (hasAgreedRate()) {
        base.setCard(member.cardNo, member.innerCardNo.toDouble());
        card.holder = member.name;
        return void(Q_EMIT changed());
    }
    if (base.rsvClass != StayClass::ORDINARY || kind().flag == '7')
        return;
    const auto category = MivoUtil::getRatecodeCatagoryByFlag(StaticConst::CODE_HYJ);
    if (!category)
        return;
    if (block < 0 && (!stay().isNew() || isOwnPrice()) && kind().partner != RateKind::Member)
        beforeCard = {asked, before};
    part().ratecodeCategory = category->code;
    beginKind();
    asked = {}; // another card may have the same rate code, which brings its things again
    if (hasPrice && !atAnyPrice)
        beforeMember = std::make_shared<BeforeMember>(BeforeMember{before, member, isSelf, kinds});
    chooseCard(member.cardNo, isSelf);
}

void Pricing::memberLeft()
{
    auto &base = stay().masterBase;
    brought.takeBack("card");
    card = {};
    ++kinds;
    if (hasAgreedRate() || payer().partner != RateKind::Member)
        return;
    forgetCard();
    if (guest)
        guest = &GuestKind::of(GuestKind::Individual);
    if (hasOwnRates())
        return void(Q_EMIT changed());
    if (const auto was = std::exchange(beforeCard, {})) {
        sellAs(was->second);
        card = {};
        asked = was->first; // room and days may be others by now
        chosen();
        return void(Q_EMIT changed());
    }
    const auto usual = [](const char *item, QString &field) {
        if (const auto code = option("walkin", item); !code.isEmpty())
            field = code;
    };
    usual("rate_code_category", part().ratecodeCategory);
    chosen();
    usual("default_market", base.market);
    usual("default_src", base.src);
    usual("default_channel", base.channel);
    chooseRatecode(option("walkin", "default_code_rate"));
}
