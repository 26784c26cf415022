#pragma once

#include "base/record.h"

// Texts are the same with and without a value, moments to the second.
bool sameValue(const RecordField &field, const void *a, const void *b);

// Whose value counts where a colleague has changed what was typed in.
enum class Prefer { Mine, Theirs };

// What was typed in a record, and what colleagues changed meanwhile: fields in which nothing was typed since it was
// loaded follow what the hotel has now.
template <IsRecord T>
void merge(T &typed, const T &loaded, const T &now, Prefer whose = Prefer::Mine)
{
    for (const auto &field : RecordType::of<T>().fields)
        if (sameValue(field, &typed, &loaded) || (whose == Prefer::Theirs && !sameValue(field, &now, &loaded)))
            field.setValue(&typed, field.value(&now));
}

// Where both have changed the same and not alike, the record counts as received with what it was before: the user is
// still to be asked.
template <IsRecord T>
void resetConflictingFields(T &received, const T &typed, const T &loaded)
{
    for (const auto &field : RecordType::of<T>().fields)
        if (!sameValue(field, &typed, &loaded) && !sameValue(field, &received, &loaded) &&
            !sameValue(field, &received, &typed))
            field.setValue(&received, field.value(&loaded));
}
