#include "screens/stay/guests/member_card_reader.h"

#include "base/constants.h"
#include "device/commands.h"
#include "hotel/member/member_card_data.h"
#include "hotel/member/member_service.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "ui/panels/the_alert.h"

MemberCardReader::MemberCardReader()
    : DeviceButton("member", "readCard")
{
    connect(this, &QPushButton::clicked, this, [this] {
        latest.discardPending();
        send(IntSocketUtil::memCard("4"));
    });
}

void MemberCardReader::open(QObject *owner)
{
    latest.discardPending();
    connectDevice(
        IntSocketUtil::MEMCARD, owner, [this](const DeviceReply &reply) { handleReply(reply); },
        [this] {
            isProbingReader = false;
            saveHold.reset();
        });
    isProbingReader = send(IntSocketUtil::memCard("4"));
}

// "SUCCESS", "4" and what stands on the card; or a message in place of the "4".
void MemberCardReader::handleReply(const DeviceReply &reply)
{
    // Somebody else wrote a card.
    if (reply.field(2) == u"3")
        return;
    const bool looked = std::exchange(isProbingReader, false);
    const auto asked = looked ? nullptr : std::exchange(saveHold, {});
    const bool isRead = reply.field(2) == u"4";
    const auto said = reply.field(isRead ? 3 : 2);
    if (!isRead && (looked || said == StaticConst::SERVER_NOT_START))
        return setState(said);
    setState();
    if (looked || said.isEmpty())
        return;
    isRead &&reply.isSuccess() ? readCardText(said, asked) : void(TheAlert::show(said));
}

void MemberCardReader::readCardText(const QString &text, const std::shared_ptr<void> &due)
{
    const auto refuse = [](const char *reason) { TheAlert::show(Language::text(reason)); };
    const auto take = [=, this, open = due](const std::optional<SysOption> &provider) {
        const auto card =
            MemberCardData::parse(provider ? provider->setValue : QString(), text, UserManager::getHotelGroupCode());
        if (card.errorKey)
            return refuse(card.errorKey);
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
