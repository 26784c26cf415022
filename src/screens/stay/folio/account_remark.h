#pragma once

#include "hotel/folio/folio.h"
#include "hotel/folio/folio_summary.h"
#include "ui/forms/record_store.h"

// The remark of a folio line or a receivable entry can also contain data from the card terminal. Forms show only the
// text that users have entered, and mask card numbers.
template <class Line>
Line withMaskedRemark(Line line)
{
    line.taRemark = LineRemark::parse(line.taRemark).maskedText();
    return line;
}

// Creates a store for lines with masked remarks. `saveRemark` gets the whole remark, with the hidden parts.
template <class Line>
RecordStore<Line>
createMaskedRemarkStore(const decltype(RecordStore<Line>::find) &findLine,
                        const std::function<void(const Line &line, const QString &remark,
                                                 const typename RecordStore<Line>::SaveCallback &saved)> &saveRemark)
{
    const auto unmaskedRemark = std::make_shared<LineRemark>(); // set by `find`, which is always called before `update`
    const auto findAndMask = [=](const Line &line, const Callback<std::optional<Line>> &found) {
        const auto maskFound = [=](const std::optional<Line> &current) {
            if (!current)
                return found(std::nullopt);
            *unmaskedRemark = LineRemark::parse(current->taRemark);
            found(withMaskedRemark(*current));
        };
        findLine(line, {UserManager::sessionContext(), maskFound});
    };
    const auto unmaskAndSave = [=](const Line &edited, const typename RecordStore<Line>::SaveCallback &saved) {
        saveRemark(edited, unmaskedRemark->fullTextAfterEdit(edited.taRemark), saved);
    };
    return {.find = findAndMask, .update = unmaskAndSave};
}

// Edits the remark of a folio line, which is a charge or a payment. If the line was transferred, the dialog has a
// link to the other account.
namespace AccountRemarkWnd {
void open(const AccountTransRmDto &line, bool isHistory);
}
