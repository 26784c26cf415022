#include "hotel/doorcard/encoder_reply.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "device/commands.h"

#include <variant>

namespace {

constexpr auto unknownReplyText = "instruct_error"; // "The device sent an unknown reply."

struct SkippedReplyField // the lot number, which is only needed when a card was written
{};
struct DurationReplyField // the validity in minutes, from which `end` is calculated
{};
using Reply = EncoderReply;
// The member of EncoderReply in which a field is stored.
using ReplyFieldTarget = std::variant<SkippedReplyField, DurationReplyField, QString Reply::*, QDateTime Reply::*>;

// A reply such as "206|SUCCESS|10|0301|20240229140000" begins with the number of the channel for door cards, followed
// by the result, a code and the code's fields. The first digit of the code is that of the DoorCardOperation. Codes for
// reading and cancelling cards have several variants, such as 20 to 23, because not all encoders report the same data.
constexpr int resultIndex = 1, codeIndex = 2, firstFieldIndex = 3;
const struct
{
    EncoderLink link;
    QList<int> replyCodesOfFormat;
    QList<ReplyFieldTarget> fields; // the fields after the code
} replyFormats[] = {
    {EncoderLink::Gateway, {10}, {&Reply::lockNo, &Reply::begin, &Reply::end, &Reply::lotNo, &Reply::cardNo}},
    {EncoderLink::Gateway,
     {40},
     {&Reply::lockNo, &Reply::begin, &Reply::end, &Reply::lotNo, &Reply::overwrittenCardId,
      &Reply::overwrittenCardValidFrom, &Reply::overwrittenCardValidUntil, &Reply::remark}},
    {EncoderLink::Gateway, {20, 30}, {&Reply::lockNo, &Reply::begin, &Reply::end, &Reply::remark}},
    {EncoderLink::Gateway, {21, 31}, {&Reply::lockNo, &Reply::end}},
    {EncoderLink::Gateway, {22, 32}, {&Reply::lockNo, &Reply::begin, DurationReplyField()}},
    {EncoderLink::Gateway, {23, 33}, {&Reply::cardNo}},
    {EncoderLink::WithoutGateway,
     {10},
     {&Reply::lockNo, &Reply::begin, &Reply::end, &Reply::lotNo, &Reply::physicalNo, &Reply::stay, &Reply::uniqueFlag}},
    {EncoderLink::WithoutGateway,
     {20, 30},
     {&Reply::lockNo, &Reply::begin, &Reply::end, SkippedReplyField(), &Reply::physicalNo, &Reply::stay,
      &Reply::uniqueFlag}},
    {EncoderLink::WithoutGateway,
     {21, 31},
     {&Reply::lockNo, &Reply::end, SkippedReplyField(), &Reply::physicalNo, &Reply::stay, &Reply::uniqueFlag}},
    {EncoderLink::WithoutGateway,
     {22, 32},
     {&Reply::lockNo, &Reply::begin, DurationReplyField(), SkippedReplyField(), &Reply::physicalNo, &Reply::stay,
      &Reply::uniqueFlag}},
    {EncoderLink::WithoutGateway, {23, 33}, {&Reply::cardNo, &Reply::physicalNo, &Reply::stay, &Reply::uniqueFlag}},
    {EncoderLink::StaffCardGateway,
     {11, 24, 34},
     {&Reply::staffCardKind, &Reply::lockNo, &Reply::lotNo, &Reply::remark}},
};

// Parses a time such as "20240229235959".
QDateTime parseTime(const QString &digits) { return QDateTime::fromString(digits, QStringLiteral("yyyyMMddHHmmss")); }

Reply::Operation operationForReplyCode(int code)
{
    switch (code / 10) {
    case 1:
    case 4: // the reply also contains data of the card that was overwritten
        return Reply::WriteCard;
    case 2:
        return Reply::ReadCard;
    case 3:
        return Reply::CancelCard;
    default:
        return Reply::Unknown;
    }
}

QString encoderErrorText(const QStringList &fields, EncoderLink link, Reply::Operation operation)
{
    const auto errorField = fields.value(firstFieldIndex);
    switch (link) {
    case EncoderLink::Gateway: // a reply without a code has the error text in its place
        return errorField.isEmpty() ? fields.value(codeIndex) : errorField;
    case EncoderLink::WithoutGateway:
        if (!errorField.isEmpty())
            return errorField;
        // If the encoder is defective, the reply contains no code, only an error text.
        if (operation == Reply::Unknown)
            return fields.value(codeIndex);
        if (operation == Reply::WriteCard)
            return Language::text("write_card_fail");
        return Language::text(operation == Reply::ReadCard ? "read_doorcard_failed" : "logout_card_failed");
    case EncoderLink::StaffCardGateway:
        break;
    }
    // Staff cards: the error text is the last of seven fields, or follows the operation.
    constexpr int seventhFieldIndex = 6;
    if (!fields.value(seventhFieldIndex).isEmpty())
        return fields[seventhFieldIndex];
    static const QStringList operations{DoorCardOperation::Write, DoorCardOperation::Read, DoorCardOperation::Cancel};
    const bool containsOperation = operations.contains(fields.value(codeIndex));
    return containsOperation && !errorField.isEmpty() ? errorField : Language::text(unknownReplyText);
}

} // namespace

EncoderReply EncoderReply::parse(const QString &text, EncoderLink link)
{
    EncoderReply reply;
    if (text.isEmpty()) {
        reply.errorText = Language::text("interface_no_data");
        return reply;
    }
    const auto fields = text.split(u'|');
    const int code = fields.value(codeIndex).toInt();
    reply.operation = operationForReplyCode(code);
    if (fields.value(resultIndex) == u"FAILED") {
        reply.errorText = encoderErrorText(fields, link, reply.operation);
        return reply;
    }
    const auto format = std::find_if(std::begin(replyFormats), std::end(replyFormats), [&](const auto &candidate) {
        return candidate.link == link && candidate.replyCodesOfFormat.contains(code);
    });
    if (fields.value(resultIndex) != u"SUCCESS" || format == std::end(replyFormats)) {
        reply.errorText = Language::text(unknownReplyText);
        return reply;
    }
    reply.isDone = true;
    for (int i = 0; i < format->fields.size(); ++i) {
        const auto value = fields.value(firstFieldIndex + i);
        const auto &target = format->fields[i];
        if (const auto *textMember = std::get_if<QString Reply::*>(&target))
            reply.*(*textMember) = value;
        else if (const auto *timeMember = std::get_if<QDateTime Reply::*>(&target))
            reply.*(*timeMember) = parseTime(value);
        else if (std::holds_alternative<DurationReplyField>(target))
            reply.end = DateUtils::addMinutes(reply.begin, value.toInt());
    }
    return reply;
}

EncoderReply EncoderReply::noReply(const QString &reason)
{
    EncoderReply reply;
    reply.hasReply = false;
    reply.errorText = reason;
    return reply;
}
