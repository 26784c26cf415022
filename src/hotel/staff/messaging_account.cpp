#include "hotel/staff/messaging_account.h"

#include "base/date_utils.h"

namespace QrCode {

LoginStep nextLoginStep(const std::optional<QRCodeRSDto> &status, const QString &shownCodeId)
{
    static const QHash<QString, LoginStep> steps{
        {"new", LoginStep::Wait},          {"scan", LoginStep::Scanned},
        {"error", LoginStep::ShowMessage}, {"authFailed", LoginStep::AuthenticationFailed},
        {"success", LoginStep::Confirmed},
    };
    if (!status || status->qrcodeId != shownCodeId)
        return LoginStep::Wait;
    constexpr int codeExpired = 1006;
    return status->resultCode == codeExpired ? LoginStep::Expired : steps.value(status->status, LoginStep::Unknown);
}

MessagingAccountLinkStep nextMessagingAccountLinkStep(const std::optional<VyFansPolling> &status)
{
    static const QHash<QString, MessagingAccountLinkStep> steps{
        {"", MessagingAccountLinkStep::Wait},        {"1304", MessagingAccountLinkStep::Wait},
        {"0", MessagingAccountLinkStep::Linked},     {"1306", MessagingAccountLinkStep::LinkRemoved},
        {"1303", MessagingAccountLinkStep::Expired}, {"1305", MessagingAccountLinkStep::Expired},
    };
    return status ? steps.value(status->resultCode, MessagingAccountLinkStep::Failed)
                  : MessagingAccountLinkStep::EmptyReply;
}

bool isCodeUnexpired(const QRCodeRSDto &code, std::optional<int> seconds)
{
    return code.createDatetime.isValid() &&
           code.createDatetime.addSecs(seconds.value_or(code.expireSeconds)) > DateUtils::serverTime();
}

} // namespace QrCode
