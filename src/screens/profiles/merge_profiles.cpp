#include "screens/profiles/merge_profiles.h"

#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/guest/guest_file.h"
#include "hotel/guest/guest_service.h"
#include "hotel/texts/row_texts.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

namespace {

constexpr auto candidateLimit = "50";
QVariant kind(const QVariant &row) { return MivoUtil::guestKindText(value(row, "sys_cat")); }

constexpr CodeList SuggestGuestFile{.key = "id",
                                    .descript = "name",
                                    .columns = {{{"name", "name", 130},
                                                 {"id_no", "id_no_gridColumn", 160},
                                                 {"mobile", "cellphone", 110},
                                                 {"sys_cat", "guest_info1_type", 75, kind},
                                                 {"times_in", "check_in_times", 60}}},
                                    .isServerSearch = true,
                                    .hidesCode = true};

QString profileSummary(const QVariant &row)
{
    QStringList known;
    for (const auto *field : {"name", "id_no", "mobile"})
        if (const auto text = value(row, field).toString(); !text.isEmpty())
            known << text;
    if (value(row, "sys_cat") == "B")
        known << MivoUtil::guestKindText("B");
    return known.join(QStringLiteral(" · "));
}

// Returns a warning if the profile that will be removed has a blacklisted ID number. This number would be lost, because
// the remaining profile has another one.
QString blacklistWarning(const QVariant &goes, const QString &keptNumber)
{
    const auto idNo = value(goes, "id_no").toString();
    if (value(goes, "sys_cat") != "B" || idNo.isEmpty() || keptNumber.isEmpty() || idNo == keptNumber)
        return {};
    return u'\n' +
           LanguageUtil::getMessage(Language::text("profile_merge_unwanted"), value(goes, "name").toString(), idNo);
}

void findMergeCandidates(Num guest, const QString &typed, const SuggestCallback &answer)
{
    FCommonFacadeService::findBizObjBySyslistMetaCode(
        {}, "list_guest_f", "1", candidateLimit,
        bindSqlValues("a.sta = 'I' AND b.id <> ? AND (b.name LIKE ? OR " + phoneCondition("c.mobile") +
                          " OR b.id_no = ?)",
                      {guest.orZero(), typed + '%', typed, typed}),
        {answer, [answer](const Container &page) { answer(page.results); }});
}

} // namespace

void mergeProfiles(const RecordStore<GuestFile> &guests, const GuestFile &target, const CompletionHandler &done)
{
    const auto id = target.guestBase.id;
    auto *other = new SuggestDataInput(SuggestGuestFile, [id](const QString &typed, const SuggestCallback &answer) {
        findMergeCandidates(id, typed, answer);
    });
    const QVariantMap kept{{"name", target.guestBase.name},
                           {"id_no", target.guestBase.idNo},
                           {"mobile", target.guestLinkBase.mobile},
                           {"sys_cat", target.guestType.sysCat}};
    auto *dialog =
        new FormDialog("merge_files", QVariantMap{{"kept", profileSummary(kept)}, {"other", QString()}},
                       {{"other",
                         "profile_that_goes",
                         other,
                         {.check = required("profile_choose_other"), .unknownCodeError = "profile_choose_other"}},
                        {"kept", "profile_that_stays", new QLabel}}, // below the other field, whose list opens upwards
                       [=](const QVariantMap &, const CompletionHandler &merged) {
                           const auto goes = other->selectedItem();
                           GuestFile source;
                           source.guestBase.id = value(goes, "id").toDouble();
                           TheAlert::confirm(LanguageUtil::getMessage(Language::text("profile_merge_question"),
                                                                      profileSummary(kept), profileSummary(goes)) +
                                                 blacklistWarning(goes, target.guestBase.idNo),
                                             {other, inCallContext([=] {
                                                  guests.fetchCurrent(target, [=](const GuestFile &currentTarget) {
                                                      guests.fetchCurrent(source, [=](const GuestFile &currentSource) {
                                                          auto mergedProfile = currentTarget;
                                                          mergedProfile.mergeFrom(currentSource);
                                                          GuestInfoFacadeService::updateMergedProfiles(
                                                              mergedProfile.toProfile(currentTarget),
                                                              currentSource.guestBase.id, merged);
                                                      });
                                                  });
                                              })});
                       });
    dialog->open(done);
}
