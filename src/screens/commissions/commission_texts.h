#pragma once

#include "base/text/language.h"
#include "hotel/calls/underway.h"
#include "hotel/staff/session.h"
#include "ui/panels/fault_message.h"

// What the hotel refused, with the reason that it gives: in the place of "{0}", or below. Where nobody knows whether it
// did it, `doubt` has the word.
inline Reply<Fault> tellFailure(const char *what, const Reply<Fault> &doubt = {})
{
    return {UserManager::whileLoggedIn(), [=](const Fault &fault) {
                const bool isTold = Underway::isOpen(fault) || fault.extendedData.contains("arrived");
                if (doubt && (isTold || !Underway::isRefused(fault)))
                    return doubt(fault);
                if (fault.kind == Fault::Refused)
                    return;
                const auto text = Language::text(what);
                TheAlert::show(text.contains("{0}") ? LanguageUtil::getMessage(text, faultText(fault))
                                                    : text + '\n' + faultText(fault));
            }};
}
