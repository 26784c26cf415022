#include "screens/stay/guests/member_card_reader_button.h"

#include "base/constants.h"
#include "device/commands.h"
#include "device/device_request.h"
#include "hotel/member/member_card.h"
#include "hotel/member/member_service.h"
#include "hotel/member/parsed_member_card_data.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "ui/panels/the_alert.h"

// A successful reply contains the operation and the data of the card, for example "208|SUCCESS|4|MIVOGROUP,*". After an
// error, it contains a message instead of the operation.
static QString operationOrError(const DeviceReply &reply) { return reply.field(2); }
static QString dataOfReadCard(const DeviceReply &reply) { return reply.field(3); }
static bool containsReadOperation(const DeviceReply &reply)
{
    return operationOrError(reply) == MemberCardOperation::Read;
}

MemberCardReaderButton::MemberCardReaderButton()
    : DeviceStatusButton("member", "readCard")
{
    connect(this, &QPushButton::clicked, this, [this] {
        latestMemberQuery.discardPending(); // of the previous card
        send(IntSocketUtil::memCard(MemberCardOperation::Read));
        // The reader may not reply at all. Because of latestMemberQuery(), the timer has no effect after a reply or
        // another click.
        const auto stopDelayingSave = [this] { saveDelayToken.reset(); }; // the form has set it after the click
        QTimer::singleShot(std::chrono::seconds(4), this, latestMemberQuery(stopDelayingSave));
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
        .command = IntSocketUtil::memCard(MemberCardOperation::Read),
        .replyHandler =
            [this](const DeviceReply &reply) {
                const auto error = containsReadOperation(reply) ? QString() : operationOrError(reply);
                setConnectionError(error);
            },
        .connectionFailureHandler = [this](const QString &error) { setConnectionError(error); }};
    availabilityCheck.send(owner);
}

void MemberCardReaderButton::handleReply(const DeviceReply &reply)
{
    // Ignores replies to write commands, which another window has sent.
    if (operationOrError(reply) == MemberCardOperation::Write)
        return;
    const auto delayToken = std::exchange(saveDelayToken, {});
    const bool isRead = containsReadOperation(reply);
    const auto dataOrError = isRead ? dataOfReadCard(reply) : operationOrError(reply);
    const bool isReaderUnavailable = !isRead && dataOrError == StaticConst::SERVER_NOT_START;
    if (isReaderUnavailable)
        return setConnectionError(dataOrError);
    const QString noError;
    setConnectionError(noError);
    if (dataOrError.isEmpty()) // nothing was read, and there is no message to show
        return;
    if (isRead && reply.isSuccess())
        fetchProviderAndParseCard(dataOrError, delayToken);
    else
        TheAlert::show(dataOrError);
}

void MemberCardReaderButton::fetchProviderAndParseCard(const QString &cardData, const std::shared_ptr<void> &delayToken)
{
    const auto parseCard = [=, this](const std::optional<SysOption> &provider) {
        parseCardAndFetchMember(provider ? provider->setValue : QString(), cardData, delayToken);
    };
    SysOptionFacadeService::findSysOptionByCatalogItem("member", "provider", {this, latestMemberQuery(parseCard)});
}

void MemberCardReaderButton::parseCardAndFetchMember(const QString &provider, const QString &cardData,
                                                     const std::shared_ptr<void> &delayToken)
{
    const auto card = ParsedMemberCardData::parse(provider, cardData, UserManager::getHotelGroupCode());
    if (card.errorTextKey) {
        TheAlert::show(Language::text(card.errorTextKey));
        return;
    }
    if (!card.cardNo.isEmpty())
        return fetchMemberByCardNo(card.cardNo, delayToken);
    const auto fetchMember = [=, this](const std::optional<CardBase> &storedCard) {
        if (!storedCard)
            TheAlert::show(Language::text("member_notfind"));
        else if (storedCard->crc != card.crc) // the checksum
            TheAlert::show(Language::text("card_data_failure"));
        else
            fetchMemberByCardNo(storedCard->cardNo, delayToken);
    };
    CardFacadeService::findCardBaseById(card.innerCardNo.toDouble(), {this, latestMemberQuery(fetchMember)});
}

void MemberCardReaderButton::fetchMemberByCardNo(const QString &cardNo, const std::shared_ptr<void> &delayToken)
{
    const auto reportMember = [=, this](const std::optional<MemberWithCardDto> &member) {
        const bool isCardActive = member && MivoUtil::isCardStatusActive(member->cardInfoDto.cardBase.sta);
        if (isCardActive)
            Q_EMIT cardRead(*member);
        else
            TheAlert::show(Language::text("card_no_used", cardNo)); // "Card {0} can't be used."
    };
    CardFacadeService::fetchCardAndHolder(cardNo, {this, latestMemberQuery(releaseAfter(delayToken, reportMember))});
}
