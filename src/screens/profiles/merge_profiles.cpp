#include "screens/profiles/merge_profiles.h"

#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/guest/guest_file.h"
#include "hotel/guest/guest_service.h"
#include "hotel/texts/row_texts.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

namespace {

constexpr auto firstPage = "1", maxMergeCandidates = "50";

QVariant guestProfileCategoryTextOfRow(const QVariant &row)
{
    return MivoUtil::guestProfileCategoryText(value(row, "sys_cat"));
}

constexpr CodeListDefinition mergeCandidateListDefinition{
    .key = "id",
    .descript = "name",
    .columns = {{{"name", "name", 130},
                 {"id_no", "id_no_gridColumn", 160},
                 {"mobile", "cellphone", 110},
                 {"sys_cat", "guest_info1_type" /* "Category" */, 75, guestProfileCategoryTextOfRow},
                 {"times_in", "check_in_times", 60}}},
    .isServerSearch = true,
    .inputHidesCode = true};

QString profileSummaryText(const QVariant &row)
{
    QStringList parts;
    for (const auto *field : {"name", "id_no", "mobile"}) {
        const auto text = value(row, field).toString();
        if (!text.isEmpty())
            parts << text;
    }
    if (value(row, "sys_cat") == GuestCategory::BLACKLISTED)
        parts << MivoUtil::guestProfileCategoryText(GuestCategory::BLACKLISTED);
    return parts.join(QStringLiteral(" · "));
}

// The merge deletes the ID number of the duplicate profile if the kept profile has another one. If the duplicate is
// blacklisted, the hotel would no longer recognise a guest with this number. Returns a warning in this case.
QString blacklistEntryLossWarning(const QVariant &duplicate, const QString &keptIdNo)
{
    const auto idNo = value(duplicate, "id_no").toString();
    const bool isBlacklisted = value(duplicate, "sys_cat") == GuestCategory::BLACKLISTED;
    // If the kept profile has no number, it gets that of the duplicate.
    const bool isNumberLost = !idNo.isEmpty() && !keptIdNo.isEmpty() && idNo != keptIdNo;
    if (isBlacklisted && isNumberLost)
        return u'\n' + Language::text("profile_merge_unwanted", value(duplicate, "name"), idNo);
    return {};
}

// Finds other active profiles by their name, phone number or ID number. The callback for the reply has the same owner
// as `answer`. In the SQL condition, "a" is the guestType of a profile, "b" the guestBase, and "c" the guestLinkBase.
void fetchMergeCandidates(Num keptId, const QString &typed, const SuggestedRecordsCallback &answer)
{
    FCommonFacadeService::findBizObjBySyslistMetaCode(
        "list_guest_f", firstPage, maxMergeCandidates,
        bindSqlValues("a.sta = 'I' AND b.id <> ? AND (b.name LIKE ? OR " + phoneConditionWithPlaceholder("c.mobile") +
                          " OR b.id_no = ?)",
                      {keptId.orZero(), typed + '%', typed, typed}),
        {answer, [answer](const Container &page) { answer(page.results); }});
}

// Merges the current versions of both profiles.
void fetchAndMergeProfiles(const RecordStore<GuestFile> &guests, const GuestFile &kept, const GuestFile &duplicate,
                           const CompletionHandler &merged)
{
    guests.fetchCurrent(kept, [=](const GuestFile &currentKept) {
        guests.fetchCurrent(duplicate, [=](const GuestFile &currentDuplicate) {
            auto mergedProfile = currentKept;
            mergedProfile.fillEmptyFieldsFrom(currentDuplicate);
            GuestInfoFacadeService::updateMergedProfiles(mergedProfile.profileToSave(currentKept),
                                                         currentDuplicate.guestBase.id, merged);
        });
    });
}

} // namespace

void openProfileMergeForm(const RecordStore<GuestFile> &guests, const GuestFile &kept, const CompletionHandler &done)
{
    auto *duplicateProfileInput = new SuggestDataInput(
        mergeCandidateListDefinition,
        [keptId = kept.guestBase.id](const QString &typed, const SuggestedRecordsCallback &answer) {
            fetchMergeCandidates(keptId, typed, answer);
        });
    const QVariantMap keptRow{{"name", kept.guestBase.name},
                              {"id_no", kept.guestBase.idNo},
                              {"mobile", kept.guestLinkBase.mobile},
                              {"sys_cat", kept.guestType.sysCat}};
    const auto confirmMerge = [=](const QVariantMap &, const CompletionHandler &merged) {
        const auto duplicateRow = duplicateProfileInput->selectedItem();
        GuestFile duplicate; // the id is enough, because the current version is fetched
        duplicate.guestBase.id = value(duplicateRow, "id").toDouble();
        const auto mergeProfiles = [=] { fetchAndMergeProfiles(guests, kept, duplicate, merged); };
        TheAlert::confirm(
            Language::text("profile_merge_question", profileSummaryText(keptRow), profileSummaryText(duplicateRow)) +
                blacklistEntryLossWarning(duplicateRow, kept.guestBase.idNo),
            // Without this context, the form wouldn't handle a failure of the merge.
            {duplicateProfileInput, bindToCallContext(mergeProfiles)});
    };
    auto *dialog = new FormDialog(
        "merge_files", QVariantMap{{"kept", profileSummaryText(keptRow)}, {"duplicate", QString()}},
        {{"duplicate",
          "profile_that_goes" /* "Merge and delete" */,
          duplicateProfileInput,
          {.check = required("profile_choose_other"), .unknownCodeError = "profile_choose_other"}},
         {"kept", "profile_that_stays", new QLabel}}, // the last field, because the list of duplicates opens upwards
        confirmMerge);
    dialog->open(done);
}
