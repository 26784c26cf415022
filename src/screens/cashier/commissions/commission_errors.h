#pragma once

#include "base/text/language.h"
#include "hotel/staff/session.h"
#include "ui/panels/fault_message.h"

// Returns an error handler that shows the message `messageKey` when the server refuses a request. The server's reason
// replaces "{0}" in the message, or follows it. Then the handler calls `failed`. Other errors, and refusals by this
// program itself, are left to `failed`. If it isn't set, they are shown in the same way.
inline Callback<Fault> createServerRefusalHandler(const char *messageKey, const Callback<Fault> &failed = {})
{
    return {UserManager::sessionContext(), [=](Fault fault) {
                const bool isFromThisProgram = fault.isNotice();
                const bool isServerRefusal = fault.kind == Fault::Business && !isFromThisProgram;
                if (failed && !isServerRefusal) {
                    failed(fault);
                    return;
                }
                if (fault.kind == Fault::NoSession) // the lock window already shows this error
                    return;
                const auto message = Language::text(messageKey);
                TheAlert::show(message.contains("{0}") ? LanguageUtil::getMessage(message, faultText(fault))
                                                       : message + '\n' + faultText(fault));
                fault.isUserInformed = true;
                if (failed)
                    failed(fault);
            }};
}
