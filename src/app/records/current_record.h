#pragma once

#include "app/records/actions.h"
#include "base/text/language.h"
#include "hotel/staff/session.h"
#include "ui/panels/the_alert.h"

// For an action on a row: goes on with its record as the hotel has it now, unless somebody has deleted it.
template <class T>
Reply<std::optional<T>> thenWith(std::function<void(const T &)> go, const Done &done)
{
    return {UserManager::whileLoggedIn(), [=](const std::optional<T> &found) {
                if (found)
                    return go(*found);
                TheAlert::show(Language::text("record_gone"));
                done();
            }};
}
