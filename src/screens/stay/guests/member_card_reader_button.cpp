#include "screens/stay/guests/member_card_reader_button.h"

#include "base/constants.h"
#include "device/commands.h"
#include "device/device_request.h"
#include "hotel/member/member_service.h"
#include "hotel/member/parsed_member_card_data.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "ui/panels/the_alert.h"

MemberCardReaderButton::MemberCardReaderButton()
    : DeviceStatusButton("member", "readCard")
{
    connect(this, &QPushButton::clicked, this, [this] {
        latestMemberQuery.discardPending();
        send(IntSocketUtil::memCard("4"));
        // The reader may not reply at all.
        QTimer::singleShot(4000, this, latestMemberQuery([this] { saveDelayToken.reset(); }));
    });
}

void MemberCardReaderButton::connectReader(QObject *owner)
{
    latestMemberQuery.discardPending();
    openDeviceConnection(
        IntSocketUtil::MEMCARD, owner, [this](const DeviceReply &reply) { handleReply(reply); },
        [this] { saveDelayToken.reset(); });
    // This request has its own connection. Otherwise, if the reader doesn't reply to it, the reply to the user's first
    // click would be taken for the missing one.
    const DeviceRequest availabilityCheck{
        .command = IntSocketUtil::memCard("4"),
        .replyHandler =
            [this](const DeviceReply &reply) {
                setConnectionError(reply.field(2) == u"4" ? QString() : reply.field(2));
            },
        .connectionFailureHandler = [this](const QString &error) { setConnectionError(error); }};
    availabilityCheck.send(owner);
}

// The reply is "SUCCESS", "4" and the data of the card, or a message instead of "4".
void MemberCardReaderButton::handleReply(const DeviceReply &reply)
{
    // Ignores replies to write commands, which another window has sent.
    if (reply.field(2) == u"3")
        return;
    const auto hold = std::exchange(saveDelayToken, {});
    const bool isRead = reply.field(2) == u"4";
    const auto message = reply.field(isRead ? 3 : 2);
    if (!isRead && message == StaticConst::SERVER_NOT_START)
        return setConnectionError(message);
    setConnectionError();
    if (message.isEmpty())
        return;
    isRead &&reply.isSuccess() ? parseCardAndFetchMember(message, hold) : void(TheAlert::show(message));
}

void MemberCardReaderButton::parseCardAndFetchMember(const QString &text, const std::shared_ptr<void> &hold)
{
    const auto showError = [](const char *reason) { TheAlert::show(Language::text(reason)); };
    const auto parseCard = [=, this, heldSave = hold](const std::optional<SysOption> &provider) {
        const auto card = ParsedMemberCardData::parse(provider ? provider->setValue : QString(), text,
                                                      UserManager::getHotelGroupCode());
        if (card.errorTextKey)
            return showError(card.errorTextKey);
        if (!card.cardNo.isEmpty())
            return fetchMemberByCardNo(card.cardNo, heldSave);
        CardFacadeService::findCardBaseById(
            card.innerCardNo.toDouble(), {this, latestMemberQuery([=, this](const std::optional<CardBase> &storedCard) {
                                              if (!storedCard)
                                                  showError("member_notfind");
                                              else if (storedCard->crc != card.crc)
                                                  showError("card_data_failure");
                                              else
                                                  fetchMemberByCardNo(storedCard->cardNo, heldSave);
                                          })});
    };
    SysOptionFacadeService::findSysOptionByCatalogItem("member", "provider", {this, latestMemberQuery(parseCard)});
}

void MemberCardReaderButton::fetchMemberByCardNo(const QString &cardNo, const std::shared_ptr<void> &hold)
{
    CardFacadeService::findPersonWithCardByCardNo(
        cardNo, "F",
        {this, latestMemberQuery([this, cardNo, heldSave = hold](const std::optional<MemberWithCardDto> &member) {
             const auto sta = member ? member->cardInfoDto.cardBase.sta : QString();
             if (sta == u"I" || sta == u"Y")
                 Q_EMIT cardRead(*member);
             else
                 TheAlert::show(Language::text("card_no_used", cardNo));
         })});
}
