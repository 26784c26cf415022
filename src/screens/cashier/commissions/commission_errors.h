#pragma once

#include "base/text/language.h"
#include "hotel/staff/session.h"
#include "ui/panels/fault_message.h"

// Returns an error handler for a refused request. It shows the message `what` with the server's reason, in place of
// "{0}" or below the text. Other errors, and requests that this program itself has refused, are passed to `failed` if
// it is set.
inline Callback<Fault> showFailure(const char *what, const Callback<Fault> &failed = {})
{
    return {UserManager::sessionContext(), [=](Fault fault) {
                const bool isOwn = fault.extendedData.value("bizType").toString() == u"1";
                if (failed && (isOwn || fault.kind != Fault::Business))
                    return failed(fault);
                if (fault.kind == Fault::NoSession)
                    return;
                const auto text = Language::text(what);
                TheAlert::show(text.contains("{0}") ? LanguageUtil::getMessage(text, faultText(fault))
                                                    : text + '\n' + faultText(fault));
                fault.isReported = true;
                failed(fault);
            }};
}
