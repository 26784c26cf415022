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

constexpr auto maxMergeCandidates = "50";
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
                 {"sys_cat", "guest_info1_type", 75, guestProfileCategoryTextOfRow},
                 {"times_in", "check_in_times", 60}}},
    .isServerSearch = true,
    .inputHidesCode = true};

QString profileSummaryText(const QVariant &row)
{
    QStringList parts;
    for (const auto *field : {"name", "id_no", "mobile"})
        if (const auto text = value(row, field).toString(); !text.isEmpty())
            parts << text;
    if (value(row, "sys_cat") == "B")
        parts << MivoUtil::guestProfileCategoryText("B");
    return parts.join(QStringLiteral(" · "));
}

// Returns a warning if the merge would lose a blacklist entry. The merge deletes the duplicate profile and its ID
// number. If the duplicate is blacklisted under another number than the target's, the program will no longer recognize
// this number.
QString blacklistEntryLossWarning(const QVariant &duplicate, const QString &targetIdNo)
{
    const auto idNo = value(duplicate, "id_no").toString();
    if (value(duplicate, "sys_cat") != "B" || idNo.isEmpty() || targetIdNo.isEmpty() || idNo == targetIdNo)
        return {};
    return u'\n' + Language::text("profile_merge_unwanted", value(duplicate, "name"), idNo);
}

void fetchMergeCandidates(Num targetId, const QString &typed, const SuggestedRecordsCallback &answer)
{
    FCommonFacadeService::findBizObjBySyslistMetaCode(
        {}, "list_guest_f", "1", maxMergeCandidates,
        bindSqlValues("a.sta = 'I' AND b.id <> ? AND (b.name LIKE ? OR " + phoneConditionWithPlaceholder("c.mobile") +
                          " OR b.id_no = ?)",
                      {targetId.orZero(), typed + '%', typed, typed}),
        {answer, [answer](const Container &page) { answer(page.results); }});
}

} // namespace

void openProfileMergeForm(const RecordStore<GuestFile> &guests, const GuestFile &target, const CompletionHandler &done)
{
    const auto targetId = target.guestBase.id;
    auto *duplicateProfileInput = new SuggestDataInput(
        mergeCandidateListDefinition, [targetId](const QString &typed, const SuggestedRecordsCallback &answer) {
            fetchMergeCandidates(targetId, typed, answer);
        });
    const QVariantMap targetRow{{"name", target.guestBase.name},
                                {"id_no", target.guestBase.idNo},
                                {"mobile", target.guestLinkBase.mobile},
                                {"sys_cat", target.guestType.sysCat}};
    auto *dialog = new FormDialog(
        "merge_files", QVariantMap{{"kept", profileSummaryText(targetRow)}, {"other", QString()}},
        {{"other",
          "profile_that_goes",
          duplicateProfileInput,
          {.check = required("profile_choose_other"), .unknownCodeError = "profile_choose_other"}},
         {"kept", "profile_that_stays", new QLabel}}, // second row, because the list of the first field opens upwards
        [=](const QVariantMap &, const CompletionHandler &merged) {
            const auto duplicate = duplicateProfileInput->selectedItem();
            GuestFile duplicateProfile;
            duplicateProfile.guestBase.id = value(duplicate, "id").toDouble();
            TheAlert::confirm(
                Language::text("profile_merge_question", profileSummaryText(targetRow), profileSummaryText(duplicate)) +
                    blacklistEntryLossWarning(duplicate, target.guestBase.idNo),
                {duplicateProfileInput, bindToCallContext([=] {
                     guests.fetchCurrent(target, [=](const GuestFile &currentTarget) {
                         guests.fetchCurrent(duplicateProfile, [=](const GuestFile &currentSource) {
                             auto mergedProfile = currentTarget;
                             mergedProfile.fillEmptyFieldsFrom(currentSource);
                             GuestInfoFacadeService::updateMergedProfiles(mergedProfile.profileToSave(currentTarget),
                                                                          currentSource.guestBase.id, merged);
                         });
                     });
                 })});
        });
    dialog->open(done);
}
