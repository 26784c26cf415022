#include "screens/stay/saving/stay_merge.h"

#include "base/date_utils.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/reservation/blocks.h"
#include "hotel/room/room_demand.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/codes/code_texts.h"
#include "ui/forms/field_table.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/texts.h"

namespace {

// The fields that users edit in the forms of a stay, with their captions. The guests' fields are added to these. All
// other fields are derived.
using FieldCaptions = QList<std::pair<const char *, const char *>>;

const FieldCaptions editableStayFields{{"masterBase.rmno", "room_no_colon"},
                                       {"masterBase.market", "market_colon"},
                                       {"masterBase.src", "source_colon"},
                                       {"masterBase.channel", "mem_channel"},
                                       {"masterBase.rsvType", "res_type_colon"},
                                       {"masterBase.mktactCode", "simple_m_active"},
                                       {"masterBase.promotion", "salespro_code_colon"},
                                       {"masterBase.payCode", "card_sale_paycode"},
                                       {"masterBase.salesman", "salesman_colon"},
                                       {"masterBase.cmscode", "commission_code_colon"},
                                       {"masterBase.groupCode", "resrv_group_code_colon"},
                                       {"masterBase.groupManager", "resrv_group_manager_colon"},
                                       {"masterBase.rsvMan", "res_p_colon"},
                                       {"masterBase.mobile", "cellphone_colon"},
                                       {"masterBase.cutoffDate", "resrv_hold_until_colon"}};
// A stay has arr and dep, the block of a reservation has rsvArrDate and rsvDepDate.
const FieldCaptions editableRoomFields{{"arr", "arriving_colon"},
                                       {"rsvArrDate", "arriving_colon"},
                                       {"dep", "leaving_colon"},
                                       {"rsvDepDate", "leaving_colon"},
                                       {"rmtype", "room_type_colon"},
                                       {"upRmtype", "house_uptype_colon"},
                                       {"upReason", "change_house_reason_colon"},
                                       {"ratecodeCategory", "room_rate_type"},
                                       {"ratecode", "room_rate_code_colon"},
                                       {"realRate", "house_price_colon"},
                                       {"dscReason", "preferential_reason"},
                                       {"packages", "packrate_colon"}};

// `name` consists of the record's id and the field's name.
struct FieldValue
{
    QByteArray name;
    QString caption;
    QVariant value;
};

// Returns the name of the stay's company, agency or source.
QString companyName(const MasterBase &base)
{
    QStringList names; // Mivo sets only one of the three, but other programs may set several
    for (const auto id : {base.companyId, base.agentId, base.sourceId})
        if (id > 0)
            names << MivoUtil::translateToLocalLanguage("company_base", id.toString());
    return names.join(u", ");
}

QList<FieldValue> editableFieldValues(const FMasterDto &stay)
{
    QList<FieldValue> fieldValues;
    const auto addValue = [&](Num id, QByteArray field, const QString &caption, const QVariant &value) {
        field.replace('.', ' '); // a name with dots would be searched in nested records
        fieldValues.append({id.toString().toLatin1() + ' ' + field, caption, value});
    };
    const auto addFields = [&](const auto &record, Num id, const FieldCaptions &fields, const QString &prefix = {}) {
        const auto row = QVariant::fromValue(record);
        for (const auto &[field, caption] : fields) {
            const auto fieldValue = value(row, field);
            if (fieldValue.isValid()) // invalid if this kind of record doesn't have the field
                addValue(id, field, prefix + captionWithoutColon(caption), fieldValue);
        }
    };
    const auto addGuest = [&](const FMasterDto &guest, const QString &prefix = {}) {
        const auto id = guest.masterBase.id;
        for (const auto &field : GuestMatching::guestFieldNames())
            if (const auto *caption = GuestMatching::fieldCaptionKey(field))
                addValue(id, field, prefix + captionWithoutColon(caption),
                         GuestMatching::guestFieldValue(guest, field));
        addFields(guest, id, {{"masterBase.remark", "remark"}}, prefix);
    };
    const auto &base = stay.masterBase;
    addGuest(stay);
    addFields(stay, base.id, editableStayFields);
    addValue(base.id, "company", captionWithoutColon("company"), companyName(base));
    for (const auto &sharer : stay.masterLiveList)
        addGuest(sharer, sharer.masterGuest.name + ", ");
    if (stay.rsvSrcList.isEmpty())
        addFields(base, base.id, editableRoomFields);
    for (const auto &block : stay.rsvSrcList) {
        const auto prefix = stay.rsvSrcList.size() > 1 ? block.rmtype + ", " : QString();
        addFields(block, block.id, editableRoomFields, prefix);
        const int roomCount = block.rmnum + countBlockRoomsWithGuestOrNumber(stay, block);
        addValue(block.id, "rooms", prefix + captionWithoutColon("resrv_rooms_colon"), roomCount);
    }
    return fieldValues;
}

QVariantMap editableValuesByRecordAndField(const FMasterDto &stay)
{
    QVariantMap values;
    for (const auto &entry : editableFieldValues(stay))
        values.insert(entry.name, entry.value);
    return values;
}

// Returns an error message if the user has edited a guest whom a colleague has removed or replaced meanwhile.
QString editedGuestGoneError(const FMasterDto &edited, FMasterDto loaded, FMasterDto current)
{
    for (const auto &guest : QList<FMasterDto>{edited} + edited.masterLiveList) {
        if (guest.isNew())
            continue;
        const auto id = guest.masterBase.id;
        const auto *loadedGuest = StayDesk::findGuestInStay(loaded, id);
        const bool hasUserEditedGuest = loadedGuest && StayDesk::isGuestEdited(guest, *loadedGuest) &&
                                        !GuestMatching::isDifferentGuest(guest, *loadedGuest);
        if (!hasUserEditedGuest)
            continue;
        const auto *currentGuest = StayDesk::findGuestInStay(current, id);
        const auto &name = loadedGuest->masterGuest.name;
        if (!currentGuest)
            return name + ": " + Language::text("stay_closed_meanwhile");
        if (StayDesk::isGuestReplacedOnServer(guest, *loadedGuest, *currentGuest))
            return Language::text("guest_replaced_meanwhile", name, currentGuest->masterGuest.name);
    }
    return {};
}

// Whether the stay ends before it begins, or is reserved for nights, but has none.
bool hasInvalidPeriod(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    const bool needsNight = base.sta == StaySta::RESERVED && !stay.isDayuse();
    const auto isInvalid = [needsNight](const QDateTime &arrival, const QDateTime &departure) {
        return departure < arrival || (needsNight && departure.date() == arrival.date());
    };
    const auto isBlockInvalid = [&](const RsvSrc &block) { return isInvalid(block.rsvArrDate, block.rsvDepDate); };
    return isInvalid(base.arr, base.dep) || std::ranges::any_of(stay.rsvSrcList, isBlockInvalid);
}

const QString preferenceKey("mergePreference");

// Returns the fault for a save that was cancelled after the user has read the reason. The form is then reloaded.
// `preferred` decides which value it shows if both the user and a colleague have changed a field.
Fault makeCancelledFault(MergePreference preferred)
{
    auto fault = Fault::createLocalBusinessFault({});
    fault.isUserInformed = true;
    fault.extendedData[preferenceKey] = int(preferred);
    return fault;
}

// The questions that the user has answered with Yes during a save. They aren't asked again when the edits are merged or
// sent once more.
struct ConfirmedQuestions
{
    QStringList texts;
    QVariantMap overwrittenValues; // the server's values when the user decided to overwrite them
};

} // namespace

MergePreference mergePreferenceAfterFailedSave(const Fault &fault)
{
    const auto preferred = fault.isUserInformed ? MergePreference::Theirs : MergePreference::Mine;
    return MergePreference(fault.extendedData.value(preferenceKey, int(preferred)).toInt());
}

FormEdits findEditedFields(const FMasterDto &edited, const FMasterDto &loaded)
{
    const auto loadedValues = editableValuesByRecordAndField(loaded);
    FormEdits changes;
    for (const auto &entry : editableFieldValues(edited)) {
        const bool isEdited = loadedValues.contains(entry.name) && entry.value != loadedValues[entry.name];
        if (isEdited)
            changes.edits.append({.form = {},
                                  .name = entry.name,
                                  .caption = entry.caption,
                                  .originalValue = loadedValues[entry.name],
                                  .editedValue = entry.value,
                                  .isCheckBox = false});
    }
    return changes;
}

QString lostEditsError(const FormEdits &edits, const FMasterDto &merged)
{
    const auto mergedValues = editableValuesByRecordAndField(merged);
    QStringList lostCaptions;
    for (const auto &edit : edits.edits) {
        const bool isRecordGone = !mergedValues.contains(edit.name);
        const bool isLost =
            isRecordGone || (merged.isWholeReservation() && mergedValues[edit.name] != edit.editedValue);
        if (isLost)
            lostCaptions << edit.caption;
    }
    return lostCaptions.isEmpty() ? QString() : Language::text("edit_overtaken", lostCaptions.join(", "));
}

static void showMergeErrorAndFail(const QString &error, MergePreference preferred, const Callback<Fault> &failed)
{
    const auto failAfterMessage = [=](TheAlert::Button) {
        failed(makeCancelledFault(preferred));
        showNotSavedToast(); // the user's other edits aren't saved either
    };
    TheAlert::showThen(error, {UserManager::sessionContext(), failAfterMessage});
}

// Three-way merge: applies the user's edits since `loaded` to the server's current version. `proceed` receives the
// merged stay and the server's version. If a colleague has changed the same field, asks which value to keep. Always
// starts from the user's own edits: a merged stay also contains changes that follow from them, such as the departures
// of co-guests, and these must not overwrite a colleague's change.
static void mergeStayWithServer(const FMasterDto &edited, const FMasterDto &loaded,
                                const std::shared_ptr<ConfirmedQuestions> &confirmedQuestions,
                                const Callback<FMasterDto, FMasterDto> &proceed, const Callback<Fault> &failed)
{
    const auto checkMergedStay = [=](const FMasterDto &merged, const FMasterDto &current) {
        auto editedStay = edited, originalStay = loaded;
        StayDesk::prepareReplacedGuestsForMerge(editedStay, originalStay, current);
        auto edits = findEditedFields(editedStay, originalStay);
        const auto guestError = editedGuestGoneError(editedStay, originalStay, current);
        if (!guestError.isEmpty())
            return showMergeErrorAndFail(guestError, MergePreference::Theirs, failed);
        const auto editsError = lostEditsError(edits, merged);
        if (!editsError.isEmpty())
            return showMergeErrorAndFail(editsError, MergePreference::Mine, failed);
        // For example, a colleague has moved the stay to the next week, and the user has shortened it.
        const bool isOnlyMergedPeriodInvalid =
            hasInvalidPeriod(merged) && !hasInvalidPeriod(edited) && !hasInvalidPeriod(current);
        if (isOnlyMergedPeriodInvalid)
            return showMergeErrorAndFail(Language::text("outhotel_no_lg_inlivetime"), MergePreference::Mine, failed);

        // A value that the user has decided to overwrite is no conflict any more.
        for (auto &edit : edits.edits)
            edit.originalValue = confirmedQuestions->overwrittenValues.value(edit.name, edit.originalValue);
        const auto currentValues = editableValuesByRecordAndField(current);
        const auto proceedWithMerged = [=](const QVariant &) { proceed(merged, current); };
        const auto keepServerValues = [failed] { failed(makeCancelledFault(MergePreference::Theirs)); };
        const auto overwriteAndMergeAgain = [=](const FormEdits &) {
            confirmedQuestions->overwrittenValues = currentValues;
            mergeStayWithServer(edited, loaded, confirmedQuestions, proceed, failed);
        };
        auto *login = UserManager::sessionContext();
        edits.mergeOrAskOnConflict(currentValues, {login, proceedWithMerged}, {login, keepServerValues},
                                   {login, overwriteAndMergeAgain});
    };
    StayDesk::fetchAndMergeStay(edited, loaded, {UserManager::sessionContext(), checkMergedStay}, failed);
}

// Asks a question whose default answer is No. If the user refuses, calls `failed` with a fault that is marked as
// already explained to the user. A question in `confirmedQuestions` isn't asked again.
static void confirmOrFail(const QString &question, const std::shared_ptr<ConfirmedQuestions> &confirmedQuestions,
                          const Callback<> &proceed, const Callback<Fault> &failed)
{
    hideNotSavedToast();
    if (question.isEmpty() || confirmedQuestions->texts.contains(question))
        return proceed();
    const auto answered = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES) {
            confirmedQuestions->texts.append(question);
            return proceed();
        }
        failed(makeCancelledFault(MergePreference::Mine));
        // Tells the user that the stay isn't saved, because they may have closed the question without reading it.
        showNotSavedToast();
    };
    TheAlert::ask(question, TheAlert::YES | TheAlert::CANCEL, {UserManager::sessionContext(), answered},
                  {.defaultButtonFlag = TheAlert::CANCEL});
}

// Asks for confirmation if the departure has already passed, or if too few rooms are free.
static void confirmPastDepartureOrOverbooking(const FMasterDto &stay, const FMasterDto &current,
                                              const std::shared_ptr<ConfirmedQuestions> &confirmedQuestions,
                                              const Callback<> &proceed, const Callback<Fault> &failed)
{
    // Doesn't contain nights before the business date. But checkRoomAvailability() refreshes this date, and the first
    // of these nights may then be over.
    const auto additionalRooms = additionalRoomDemand(stay, current);
    const auto confirmOverbooking = [=](const QString &soldOut, bool isRoomOccupied) {
        const auto today = DateUtils::bizDate.value().date();
        const bool needsPastNights =
            std::ranges::any_of(additionalRooms, [&](const RoomDemand &rooms) { return rooms.from < today; });
        if (needsPastNights)
            return failed(Fault::createLocalBusinessFault(Language::text("inlive_datetime_not_g_now_datetime")));
        if (isRoomOccupied)
            return failed(Fault::createLocalBusinessFault(soldOut));
        const auto question = soldOut.isEmpty() ? QString() : Language::text("rooms_sold_out", soldOut);
        confirmOrFail(question, confirmedQuestions, proceed, failed);
    };
    auto *login = UserManager::sessionContext();
    const auto checkRooms = [=] { checkRoomAvailability(stay, current, {login, confirmOverbooking}); };
    const auto failAtDeparture = [failed](Fault fault) {
        fault.extendedData["field"] = "dep"; // the form then moves the focus to the departure
        failed(fault);
    };
    confirmOrFail(pastDepartureTimeQuestion(stay.masterBase, current.masterBase), confirmedQuestions,
                  {login, checkRooms}, {login, failAtDeparture});
}

// Merges the edits and asks the questions. After a question, merges again, because a colleague may have changed the
// stay meanwhile.
static void mergeAndConfirmEdits(const FMasterDto &edited, const FMasterDto &loaded,
                                 const std::shared_ptr<ConfirmedQuestions> &confirmedQuestions,
                                 const Callback<FMasterDto, FMasterDto> &proceed, const Callback<Fault> &failed,
                                 const Callback<Fault> &declined)
{
    auto *login = UserManager::sessionContext();
    const auto confirm = [=](const FMasterDto &stay, const FMasterDto &current) {
        const auto proceedOrMergeAgain = [=, questionCount = confirmedQuestions->texts.size()] {
            const bool hasAsked = confirmedQuestions->texts.size() > questionCount;
            if (hasAsked && !stay.isNew())
                mergeAndConfirmEdits(edited, loaded, confirmedQuestions, proceed, failed, declined);
            else
                proceed(stay, current);
        };
        confirmPastDepartureOrOverbooking(stay, current, confirmedQuestions, {login, proceedOrMergeAgain}, declined);
    };
    if (edited.isNew())
        confirm(edited, loaded);
    else
        mergeStayWithServer(edited, loaded, confirmedQuestions, {login, confirm}, failed);
}

void mergeAndSendEdits(const FMasterDto &edited, const FMasterDto &loaded, const SendMergedStay &send,
                       const Callback<Fault> &failed, const Callback<Fault> &declined)
{
    auto *login = UserManager::sessionContext();
    const auto confirmedQuestions = std::make_shared<ConfirmedQuestions>();
    const auto mergeAndSend = [=](const Callback<Fault> &sendFailed) {
        const auto sendMerged = [=](const FMasterDto &stay, const FMasterDto &current) {
            send(stay, current, sendFailed);
        };
        mergeAndConfirmEdits(edited, loaded, confirmedQuestions, {login, sendMerged}, sendFailed, declined);
    };
    StayDesk::retryAfterConflict({login, mergeAndSend}, failed);
}

void mergeAndSaveEdits(const FMasterDto &edited, const FMasterDto &loaded, const Callback<FMasterDto> &saved,
                       const Callback<Fault> &failed, const Callback<FMasterDto, FMasterDto> &beforeSending)
{
    hideNotSavedToast();
    const auto send = [=](const FMasterDto &stay, const FMasterDto &current, const Callback<Fault> &sendFailed) {
        beforeSending(stay, current);
        StayDesk::checkInOrSaveMergedStay(stay, current, saved, sendFailed);
    };
    mergeAndSendEdits(edited, loaded, {UserManager::sessionContext(), send}, failed, failed);
}
