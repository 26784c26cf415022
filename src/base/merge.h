#pragma once

#include "base/record.h"

// Null and empty texts are equal. Times are compared to the second.
bool hasSameValue(const RecordField &field, const void *a, const void *b);

// Which value wins if both the user and a colleague have changed a field.
enum class MergePreference { Mine, Theirs };

// Three-way merge: a field that the user hasn't edited since `loaded` takes the server's current value.
template <IsRecord T>
void merge(T &edited, const T &loaded, const T &current, MergePreference prefer = MergePreference::Mine)
{
    for (const auto &field : RecordType::of<T>().fields) {
        const bool isEditedByUser = !hasSameValue(field, &edited, &loaded);
        const bool isChangedOnServer = !hasSameValue(field, &current, &loaded);
        if (!isEditedByUser || (isChangedOnServer && prefer == MergePreference::Theirs))
            field.setValue(&edited, field.value(&current));
    }
}

// Finds the fields that both the server and the user have changed, but to different values. Resets them in `received`
// to the value from `loaded`. So the next merge still recognizes the conflict, until the user has resolved it.
template <IsRecord T>
void resetConflictsToLoaded(T &received, const T &edited, const T &loaded)
{
    for (const auto &field : RecordType::of<T>().fields) {
        const bool isEditedByUser = !hasSameValue(field, &edited, &loaded);
        const bool isChangedOnServer = !hasSameValue(field, &received, &loaded);
        if (isEditedByUser && isChangedOnServer && !hasSameValue(field, &received, &edited))
            field.setValue(&received, field.value(&loaded));
    }
}
