#pragma once

#include "base/record.h"

// Texts are the same with and without a value, moments to the second.
bool sameValue(const RecordField &field, const void *a, const void *b);

// What was typed in a record, and what colleagues changed meanwhile: fields in which nothing was typed since it was
// loaded follow what the hotel has now.
template <IsRecord T>
void follow(T &typed, const T &loaded, const T &now)
{
    for (const auto &field : RecordType::of<T>().fields)
        if (sameValue(field, &typed, &loaded))
            field.setValue(&typed, field.value(&now));
}
