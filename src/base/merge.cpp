#include "base/merge.h"

bool hasSameValue(const RecordField &field, const void *a, const void *b)
{
    const auto left = field.value(a), right = field.value(b);
    if (field.kind == RecordField::Text)
        return left.toString() == right.toString();
    if (field.kind == RecordField::DateTime)
        return left.toDateTime().isValid() == right.toDateTime().isValid() &&
               left.toDateTime().toSecsSinceEpoch() == right.toDateTime().toSecsSinceEpoch();
    return left == right;
}
