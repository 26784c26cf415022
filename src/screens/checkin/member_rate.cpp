#include "base/date_utils.h"
#include "hotel/member/member_service.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/stay_time.h"
#include "hotel/system/constants.h"
#include "local/options.h"
#include "remote/background.h"
#include "screens/checkin/rate_step.h"
#include "screens/member/list_member_query_wnd.h"
#include "screens/stay/rate_code_select_view.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"

namespace {

// Its rate was agreed with somebody else.
bool hasAgreedRate(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    return !stay.isNew() && (!base.crsNo.trimmed().isEmpty() || base.companyId.orZero() > 0 ||
                             base.sourceId.orZero() > 0 || base.agentId.orZero() > 0);
}

bool onlyAllowedRate(const QStringList &ratecodes)
{
    return ratecodes.size() == 1 && LocalDBUtil::getSysOptionByCatalogItem("reserve", "vip_rateCode_f") == u"T";
}

// The guest's next fields are being typed while the card is looked up.
std::unique_ptr<Background> whileTyping(MasterStepContainer3 *rates)
{
    if (rates->openFlag())
        return nullptr;
    return std::make_unique<Background>(
        Reply<Fault>{rates, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); }});
}

} // namespace

void MasterStepContainer3::findMember()
{
    const auto typed = vipnoInput->text().trimmed();
    if (typed.isEmpty() || typed == preVIPCardNo)
        return;
    ListMemberQueryWnd::open(typed, {this, [this](const QString &action, const QVariant &found) {
                                         const auto sta = value(found, "sta").toString();
                                         if (action == u"close")
                                             return vipnoInput->setText(preVIPCardNo);
                                         if (sta == u"I" || sta == u"Y")
                                             return takeCard(value(found, "card_no").toString(), action == u"self");
                                         vipnoInput->clear();
                                         vipnoInput->setFocus();
                                         TheAlert::show(Language::text("card_unavailable"));
                                     }});
}

void MasterStepContainer3::takeCard(const QString &cardNo, bool isSelf)
{
    vipnoInput->setText(cardNo);
    stay->masterBase.memberNo = preVIPCardNo = cardNo;
    const auto background = whileTyping(this);
    CardFacadeService::findPersonWithCardByCardNo(
        cardNo, "F", {this, card([this, isSelf](const std::optional<MemberWithCardDto> &member) {
                          if (!member)
                              return;
                          const auto &base = member->cardInfoDto.cardBase;
                          stay->masterBase.innerCardId = base.innerCardNo.toDouble();
                          showInfoBody->setText(member->memberInfoDto.memberBase.name);
                          if (!base.salesman.isEmpty())
                              salesManInput->setText(base.salesman);
                          showKind();
                          const auto background = whileTyping(this);
                          CardGrants::ask(base.innerCardNo.toDouble(), isSelf, stay->isNew(),
                                          {this, card([this, own = base.ratecode](CardGrants grants) {
                                               if (!own.isEmpty())
                                                   grants.ratecodes = {own};
                                               takeGrants(grants);
                                               fixedByCard = fixedByCard || !own.isEmpty();
                                               lock();
                                           })});
                      })});
}

void MasterStepContainer3::grantDeparture(QTime at)
{
    if (!at.isValid())
        return;
    stay->masterBase.dep.setTime(at);
    Q_EMIT stay.departureTimeGranted(at);
}

void MasterStepContainer3::takeGrants(const CardGrants &grants)
{
    if (stay->isNew()) {
        grantDeparture(grants.checkOutTime);
        if (grants.keepReserveTime.isValid())
            stay->masterBase.cutoffDate = QDateTime(DateUtils::serverTime().date(), grants.keepReserveTime);
        cardPackages = grants.packages.join(u',');
        if (!cardPackages.isEmpty())
            packages->setText(cardPackages);
    }
    fixedByCard = onlyAllowedRate(grants.ratecodes);
    lock();
    const auto &codes = grants.ratecodes;
    if (codes.size() > 1)
        return RateCodeSelectView::choose(codes.join(u','), {this, [this](const QString &code) {
                                                                 if (!code.isEmpty())
                                                                     takeRatecode(code);
                                                             }});
    const auto usual = LocalDBUtil::getSysOptionByCatalogItem("ratecode", "MVC");
    if (const auto code = codes.value(0, usual); !code.isEmpty())
        takeRatecode(code);
}

// Of a stay that has its card already.
void MasterStepContainer3::askCard()
{
    if (kind().partner != RateKind::Member || preVIPCardNo.isEmpty() || !showInfoBody->text().isEmpty())
        return;
    CardFacadeService::findPersonWithCardByCardNo(
        preVIPCardNo, "F",
        {this, card([this](const std::optional<MemberWithCardDto> &member) {
             if (!member)
                 return;
             showInfoBody->setText(member->memberInfoDto.memberBase.name);
             if (!stay->isNew())
                 fixedByCard = onlyAllowedRate(
                     member->cardInfoDto.getExtraMutilValue("RateCode").split(u',', Qt::SkipEmptyParts));
             showKind();
         })});
}

void MasterStepContainer3::vipWalkin(const VipGuestInfoDto &member, bool isSelf)
{
    const auto &base = stay->masterBase;
    if (stay->isDayuse()) {
        const auto background = whileTyping(this);
        const auto use = [this](const QString &code) {
            const auto background = whileTyping(this);
            FRoomFacadeService::rateQueryHourRoom({}, {this, card([this, code](const QList<RoomTypeHourDto> &offers) {
                                                           for (const auto &offer : offers)
                                                               if (offer.rateCode == code &&
                                                                   offer.rmtype == stay->masterBase.rmtype)
                                                                   return takeRatecode(code);
                                                       })});
        };
        if (member.innerCardNo.isEmpty())
            return use(LocalDBUtil::getSysOptionByCatalogItem("ratecode", "DU-MVC"));
        return CardFacadeService::getExtraItemByCardId(member.innerCardNo, "HRateCode", isSelf ? "T" : "F",
                                                       {this, card(use)});
    }
    if (!member.innerCardNo.isEmpty()) {
        const Background background({this, [](const Fault &) {}});
        CardFacadeService::getExtraItemByCardId(member.innerCardNo, "CheckOutTime", isSelf ? "T" : "F",
                                                {this, [this, asked = stay.shared()](const QString &time) {
                                                     if (stay.shared() == asked)
                                                         grantDeparture(checkOutTime(time));
                                                 }});
    }
    if (hasAgreedRate(*stay)) {
        preVIPCardNo = member.cardNo;
        vipnoInput->setText(member.cardNo);
        return showInfoBody->setText(member.name);
    }
    if (base.rsvClass != StayClass::ORDINARY || RateKind::ofCategory(base.ratecodeCategory).flag == '7')
        return;
    const auto category = MivoUtil::getRatecodeCatagoryByFlag(StaticConst::CODE_HYJ);
    if (!category)
        return;
    rateCodeCategoryInput->setText(category->code);
    beginKind();
    takeCard(member.cardNo, isSelf);
}

// The rate of any guest again.
void MasterStepContainer3::vipWalkOut()
{
    grantDeparture(stay.loaded().masterBase.dep.time());
    if (hasAgreedRate(*stay) || kind().partner != RateKind::Member)
        return;
    const auto usual = [](const char *item) { return LocalDBUtil::getSysOptionByCatalogItem("walkin", item); };
    vipnoInput->clear();
    preVIPCardNo.clear();
    showInfoBody->clear();
    if (const auto category = usual("rate_code_category"); !category.isEmpty())
        rateCodeCategoryInput->setText(category);
    beginKind();
    const std::pair<SuggestDataInput *, const char *> fields[] = {
        {market, "default_market"}, {src, "default_src"}, {channel, "default_channel"}};
    for (const auto &[field, item] : fields)
        if (const auto code = usual(item); !code.isEmpty())
            field->setText(code);
    takeRatecode(usual("default_code_rate"));
}
