#include "hotel/staff/messaging_account.h"

#include "base/date_utils.h"

namespace QrCode {

LoginStep nextLoginStep(const std::optional<QRCodeRSDto> &status, const QString &shownCodeId)
{
    static const QHash<QString, LoginStep> steps{
        {"new", LoginStep::Wait},           {"scan", LoginStep::Scanned},
        {"error", LoginStep::ShowMessage},  {"authFailed", LoginStep::AuthenticationFailed},
        {"success", LoginStep::StartLogin},
    };
    if (!status || status->qrcodeId != shownCodeId)
        return LoginStep::Wait;
    return status->resultCode == 1006 ? LoginStep::Expired : steps.value(status->status, LoginStep::Unknown);
}

LinkStep nextLinkStep(const std::optional<VyFansPolling> &status)
{
    static const QHash<QString, LinkStep> steps{
        {"", LinkStep::Wait},        {"1304", LinkStep::Wait},
        {"0", LinkStep::Linked},     {"1306", LinkStep::LinkRemoved},
        {"1303", LinkStep::Expired}, {"1305", LinkStep::Expired},
    };
    return status ? steps.value(status->resultCode, LinkStep::Failed) : LinkStep::EmptyReply;
}

bool isCodeUnexpired(const QRCodeRSDto &code, std::optional<int> seconds)
{
    return code.createDatetime.isValid() &&
           code.createDatetime.addSecs(seconds.value_or(code.expireSeconds)) > DateUtils::serverTime();
}

} // namespace QrCode
