#include "screens/stay/guests/member_card_reader.h"

#include "base/constants.h"
#include "device/commands.h"
#include "hotel/member/card_record.h"
#include "hotel/member/member_service.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "ui/panels/the_alert.h"

MemberCardReader::MemberCardReader()
    : DeviceButton("member", "readCard")
{
    connect(this, &QPushButton::clicked, this, [this] {
        latest.forget();
        send(IntSocketUtil::memCard("4"));
    });
}

void MemberCardReader::open(QObject *owner)
{
    latest.forget();
    hold(
        IntSocketUtil::MEMCARD, owner, [this](const DeviceReply &reply) { answered(reply); },
        [this] {
            isLooking = false;
            due.reset();
        });
    isLooking = send(IntSocketUtil::memCard("4"));
}

// "SUCCESS", "4" and what stands on the card; or a message in place of the "4".
void MemberCardReader::answered(const DeviceReply &reply)
{
    // Somebody else wrote a card.
    if (reply.field(2) == u"3")
        return;
    const bool looked = std::exchange(isLooking, false);
    const auto asked = looked ? nullptr : std::exchange(due, {});
    const bool isRead = reply.field(2) == u"4";
    const auto said = reply.field(isRead ? 3 : 2);
    if (!isRead && (looked || said == StaticConst::SERVER_NOT_START))
        return setState(said);
    setState();
    if (looked || said.isEmpty())
        return;
    isRead &&reply.isSuccess() ? take(said, asked) : void(TheAlert::show(said));
}

void MemberCardReader::take(const QString &text, const std::shared_ptr<void> &due)
{
    const auto refuse = [](const char *reason) { TheAlert::show(Language::text(reason)); };
    const auto take = [=, this, open = due](const std::optional<SysOption> &provider) {
        const auto card =
            CardRecord::of(provider ? provider->setValue : QString(), text, UserManager::getHotelGroupCode());
        if (card.fault)
            return refuse(card.fault);
        if (!card.cardNo.isEmpty())
            return findMember(card.cardNo, open);
        CardFacadeService::findCardBaseById(card.innerCardNo.toDouble(),
                                            {this, latest([=, this](const std::optional<CardBase> &known) {
                                                 if (!known)
                                                     refuse("member_notfind");
                                                 else if (known->crc != card.crc)
                                                     refuse("card_data_failure");
                                                 else
                                                     findMember(known->cardNo, open);
                                             })});
    };
    SysOptionFacadeService::findSysOptionByCatalogItem("member", "provider", {this, latest(take)});
}

void MemberCardReader::findMember(const QString &cardNo, const std::shared_ptr<void> &due)
{
    CardFacadeService::findPersonWithCardByCardNo(
        cardNo, "F", {this, latest([this, cardNo, open = due](const std::optional<MemberWithCardDto> &member) {
                          const auto sta = member ? member->cardInfoDto.cardBase.sta : QString();
                          if (sta == u"I" || sta == u"Y")
                              Q_EMIT cardRead(*member);
                          else
                              TheAlert::show(LanguageUtil::getMessage(Language::text("card_no_used"), cardNo));
                      })});
}
