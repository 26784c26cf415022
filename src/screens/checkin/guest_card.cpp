#include "app/window/module_area.h"
#include "base/language.h"
#include "hotel/guest/guest_profile.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/guest_service.h"
#include "hotel/guest/known_guest.h"
#include "hotel/member/member_service.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/system/constants.h"
#include "hotel/system/event_types.h"
#include "screens/checkin/guest_form.h"
#include "screens/checkin/guest_step.h"
#include "screens/checkin/member_card_reader.h"
#include "screens/member/list_member_query_wnd.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

// A member's card counts once the member was found.
void MasterStepContainer2::cardLeft()
{
    getPageValues();
    const auto typed = form->text("masterBase.memberNo");
    auto &base = guest().masterBase;
    if (typed == base.memberNo)
        return;
    if (!typed.isEmpty())
        return findMember(guest(), typed);
    base.memberNo = "";
    base.innerCardId = Num();
    if (shown == 0 && (stay->isNew() || !MasterUtil::isCrsOrder(base)))
        EventLocator::dispatchEvent(EventTypes::VIP_WALKOUT);
}

void MasterStepContainer2::findMember(const FMasterDto &asked, const QString &typed)
{
    ListMemberQueryWnd::open(typed, {this, [this, asked](const QString &action, const QVariant &card) {
                                         if (action != u"close")
                                             return takeCard(asked, action, card);
                                         getPageValues();
                                         form->show(guest());
                                     }});
}

void MasterStepContainer2::takeCard(const FMasterDto &asked, const QString &action, const QVariant &card)
{
    MemberQueryDto query;
    query.cardNo = value(card, "card_no").toString();
    FMemberFacadeService::listByMemberQueryDto({}, {}, query, {this, [=, this](const QList<VipGuestInfoDto> &members) {
                                                                   if (!members.isEmpty())
                                                                       takeMember(asked, members.first(),
                                                                                  action == u"self");
                                                               }});
}

void MasterStepContainer2::takeMember(const FMasterDto &asked, const VipGuestInfoDto &member, bool isSelf,
                                      bool hasDocument)
{
    const StayLocks locks(*stay);
    if (locks.all || locks.card)
        return;
    const bool isThere = change(asked, [&](FMasterDto &guest) {
        if (isSelf)
            MasterUtil::takeKnown(guest, asked, GuestSource::Member, QVariant::fromValue(member), hasDocument);
        guest.masterBase.memberNo = member.cardNo;
        guest.masterBase.innerCardId = member.innerCardNo.toDouble();
    });
    if (!isThere)
        return;
    complete();
    if (asked.serialVersionUID == stay->serialVersionUID)
        EventLocator::dispatchEvent(EventTypes::VIP_WALKIN, member, isSelf);
}

void MasterStepContainer2::cardRead(const MemberWithCardDto &read)
{
    const auto &card = read.cardInfoDto.cardBase;
    const StayLocks locks(*stay);
    const bool isTaken = !locks.all && !locks.card && change(cardOf, [&](FMasterDto &guest) {
        MasterUtil::takeKnown(guest, guest, GuestSource::Card, QVariant::fromValue(read), false);
    });
    if (!isTaken)
        return;
    complete();
    // The rate follows the main guest's card; a sharer's stays the sharer's own.
    if (cardOf.serialVersionUID != stay->serialVersionUID)
        return;
    VipGuestInfoDto member;
    member.innerCardNo = card.innerCardNo;
    member.cardNo = card.cardNo;
    member.salesman = card.salesman;
    member.rateCode = card.ratecode;
    member.name = read.memberInfoDto.memberBase.name;
    EventLocator::dispatchEvent(EventTypes::VIP_WALKIN, member, true);
}

void MasterStepContainer2::cardMade(const FMasterDto &asked, const QString &cardNo)
{
    if (!cardNo.isEmpty())
        takeCard(asked, "self", QVariantMap{{"card_no", cardNo}});
}

void MasterStepContainer2::applyForCard()
{
    getPageValues();
    const auto person = guest().masterGuest;
    const auto *missing = person.mobile.isEmpty() ? "vqcard_member_mobile"
                          : person.idNo.isEmpty() ? "vqcard_member_idno"
                                                  : nullptr;
    if (missing)
        return void(refuseField(form->control(person.mobile.isEmpty() ? "mobile" : "idNo"), missing));
    TheAlert::ask(LanguageUtil::getMessage(Language::text("vqcard_member_message"), person.name, person.mobile),
                  {this, [this, person] {
                       CardFacadeService::vqApplySliverCard(
                           person, {this, [] { TheAlert::show(Language::text("vqcard_member_success")); }});
                   }});
}

void MasterStepContainer2::openProfile()
{
    GuestInfoFacadeService::findDtoById(guest().masterGuest.profileId, {},
                                        {whileOpen(), [](const std::optional<GuestInfoDto> &profile) {
                                             if (profile)
                                                 Views::openClient(StaticConst::CLIENT_GUEST_DETAIL,
                                                                   QVariant::fromValue(*profile));
                                         }});
}
