#include "screens/stay/record/shown_stay.h"

#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/company/company_search.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_text.h"
#include "remote/call_context.h"
#include "ui/panels/oc_container.h"
#include "ui/panels/the_alert.h"

void ShownStay::replaceRecord(const FMasterDto &record, const std::optional<FMasterDto> &baseVersion)
{
    editedStay = std::make_shared<FMasterDto>(record);
    MivoUtil::translatePageValues(*editedStay); // fills in the descriptions of codes
    loadedStay = baseVersion.value_or(*editedStay);
    loadedStay.selectedStepName = editedStay->selectedStepName; // the screen opens on this step
    Q_EMIT recordReplaced();
    fetchCompanyName();
}

void ShownStay::fetchCompanyName()
{
    const auto showName = [this](const QString &name) {
        if (!name.isEmpty() && name != editedStay->companyDes)
            applyServerChange([name](FMasterDto &stay) { stay.companyDes = name; });
    };
    MivoUtil::fetchCompanyName(*editedStay, {this, latestCompanyNameRequest(showName)});
}

std::function<bool()> ShownStay::makeStillShownCheck(const OCContainer *screen) const
{
    // Compares the serial numbers, because a new stay has no id.
    return [self = QPointer(this), screen, serialNumber = editedStay->localId()] {
        if (!self)
            return false;
        const bool isScreenOpen = screen->openFlag(); // `self` belongs to the screen, so this exists, too
        const bool isSameStayShown = self->editedStay->localId() == serialNumber;
        return isScreenOpen && isSameStayShown;
    };
}

void ShownStay::applyServerChange(const std::function<void(FMasterDto &)> &change)
{
    change(*editedStay);
    change(loadedStay);
    Q_EMIT recordChanged();
}

void ShownStay::applyServerChange(Num guest, const std::function<void(FMasterDto &)> &change)
{
    applyServerChange([&](FMasterDto &stay) {
        if (auto *found = StayDesk::findGuestInStay(stay, guest))
            change(*found);
    });
}

void ShownStay::fetchAndMerge(const Callback<FMasterDto> &then, const Fault &failedSave)
{
    const auto id = editedStay->masterBase.id;
    const auto mergeCurrent = [=, this](const std::optional<FMasterDto> &current) {
        const bool isOtherStayShown = id != editedStay->masterBase.id;
        if (!current || isOtherStayShown)
            return;
        merge(*current, failedSave);
        then(*current);
    };
    StayDesk::load(id, editedStay->isHistory(), {this, mergeCurrent});
}

void ShownStay::fetchAndMergeIfChanged(const Callback<FMasterDto> &proceed)
{
    const auto id = editedStay->masterBase.id;
    const auto handleReply = [=, this](const std::optional<FMasterDto> &current) {
        const bool isOtherStayShown = id != editedStay->masterBase.id;
        if (isOtherStayShown)
            return;
        if (!current) {
            TheAlert::show(Language::text("stay_gone"));
            return;
        }
        // Compares in both directions, because isStayEdited() always returns false if its first argument is a stay that
        // was cancelled or has ended.
        const bool isChangedOnServer =
            StayDesk::isStayEdited(loadedStay, *current) || StayDesk::isStayEdited(*current, loadedStay);
        if (isChangedOnServer)
            merge(*current);
        proceed(*current);
    };
    StayDesk::load(id, editedStay->isHistory(), {this, handleReply});
}

void ShownStay::fetchNotes()
{
    latestNotesRequest.discardPending(); // may be for the previous stay
    if (editedStay->isNew())
        return;
    const auto &base = editedStay->masterBase;
    const auto storeNotes = [this](const QVariantList &rows) {
        if (rows.isEmpty())
            return;
        applyServerChange([&](FMasterDto &stay) {
            for (const auto *field : {"message", "wakeup", "rent", "fixedCharge"})
                stay.valueMap[field] = value(rows.first(), field);
        });
    };
    const IgnoreFailuresScope backgroundCallScope;
    constexpr auto notesProcedure = "p_list_master_others"; // stored on the server
    FCommonFacadeService::listByFunction(notesProcedure,
                                         {base.hotelGroupId.toDouble(), base.hotelId.toDouble(), base.id.toDouble()},
                                         {this, latestNotesRequest(storeNotes)});
}

bool ShownStay::hasUnsavedEdits() const { return StayDesk::isStayEdited(*editedStay, loadedStay); }
