#pragma once

#include "app/records/actions.h"
#include "base/text/language.h"
#include "hotel/staff/session.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/fault_message.h"

// For an action on a row: goes on with its record as the hotel has it now, unless somebody has deleted it.
template <class T>
Reply<std::optional<T>> thenWith(std::function<void(const T &)> go, const Reply<> &done)
{
    return {UserManager::whileLoggedIn(), [=](const std::optional<T> &found) {
                if (found)
                    return go(*found);
                TheAlert::show(Language::text("record_gone"));
                const Doubt undone;
                done();
            }};
}

// For the dialog of a record, which is found once more before it is saved: what a colleague has changed since it was
// opened stays, or the user is asked.
template <class T>
std::function<void(const T &typed, const FormDialog::Done &saved)>
savesOnCurrent(std::function<void(const T &typed, const Reply<std::optional<T>> &now)> find,
               std::function<void(const T &now, const FormDialog::Done &saved)> save)
{
    return [=](const T &typed, const FormDialog::Done &saved) {
        if (typed.isNew())
            return save(typed, saved);
        const auto take = [=](const T &now) { saved.takeOn(now, [=](const T &record) { save(record, saved); }); };
        find(typed, thenWith<T>(take, saved));
    };
}
