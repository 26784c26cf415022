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

using FieldCaptions = QList<std::pair<const char *, const char *>>; // names of fields, with the keys of their captions

// The fields that users edit in the forms of a stay, besides those of the guests and rooms.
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
                                       {"masterBase.rsvMan", "res_p_colon"}, // "Booker"
                                       {"masterBase.mobile", "cellphone_colon"},
                                       {"masterBase.cutoffDate", "resrv_hold_until_colon"}};
// A stay has arr and dep, the block of a reservation has rsvArrDate and rsvDepDate.
const FieldCaptions editableRoomFields{{"arr", "arriving_colon"},
                                       {"rsvArrDate", "arriving_colon"},
                                       {"dep", "leaving_colon"},
                                       {"rsvDepDate", "leaving_colon"},
                                       {"rmtype", "room_type_colon"},
                                       {"upRmtype", "house_uptype_colon"}, // the room type whose price the guest pays
                                       {"upReason", "change_house_reason_colon"},
                                       {"ratecodeCategory", "room_rate_type"},
                                       {"ratecode", "room_rate_code_colon"},
                                       {"realRate", "house_price_colon"},
                                       {"dscReason", "preferential_reason"},
                                       {"packages", "packrate_colon"}};

// `name` consists of the record's id and the field's name, for example "4711 masterBase rmno".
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
    const auto addFieldsOfRecord = [&](const auto &record, Num id, const FieldCaptions &fields,
                                       const QString &captionPrefix = {}) {
        const auto row = QVariant::fromValue(record);
        for (const auto &[field, caption] : fields) {
            const auto fieldValue = value(row, field);
            if (fieldValue.isValid()) // invalid if this kind of record doesn't have the field
                addValue(id, field, captionPrefix + captionWithoutColon(caption), fieldValue);
        }
    };
    const auto addFieldsOfGuest = [&](const FMasterDto &guest, const QString &captionPrefix = {}) {
        const auto id = guest.masterBase.id;
        for (const auto &field : GuestMatching::guestFieldNames())
            if (const auto *caption = GuestMatching::fieldCaptionKey(field))
                addValue(id, field, captionPrefix + captionWithoutColon(caption),
                         GuestMatching::guestFieldValue(guest, field));
        addFieldsOfRecord(guest, id, {{"masterBase.remark", "remark"}}, captionPrefix);
    };
    const auto &base = stay.masterBase;
    addFieldsOfGuest(stay);
    addFieldsOfRecord(stay, base.id, editableStayFields);
    addValue(base.id, "company", captionWithoutColon("company"), companyName(base));
    for (const auto &sharer : stay.masterLiveList)
        addFieldsOfGuest(sharer, sharer.masterGuest.name + ", ");
    if (stay.rsvSrcList.isEmpty()) // the dates and the price belong to the stay, and not to blocks of rooms
        addFieldsOfRecord(base, base.id, editableRoomFields);
    for (const auto &block : stay.rsvSrcList) {
        const auto captionPrefix = stay.rsvSrcList.size() > 1 ? block.rmtype + ", " : QString();
        addFieldsOfRecord(block, block.id, editableRoomFields, captionPrefix);
        const int roomsWithoutGuestOrNumber = block.rmnum;
        const int roomCount = roomsWithoutGuestOrNumber + countBlockRoomsWithGuestOrNumber(stay, block);
        addValue(block.id, "rooms", captionPrefix + captionWithoutColon("resrv_rooms_colon"), roomCount);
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

// Returns an error message if the user has edited a guest whom a colleague has removed or replaced meanwhile. `loaded`
// and `current` are copies, because findGuestInStay() doesn't accept const stays.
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
        const bool hasNoNight = departure.date() == arrival.date();
        return departure < arrival || (needsNight && hasNoNight);
    };
    const auto isBlockInvalid = [&](const RsvSrc &block) { return isInvalid(block.rsvArrDate, block.rsvDepDate); };
    return isInvalid(base.arr, base.dep) || std::ranges::any_of(stay.rsvSrcList, isBlockInvalid);
}

const QString preferenceKey("mergePreference");

// Returns the fault for a save that was cancelled after the user has read the reason. The form is then reloaded.
// `preferred` decides which value it shows if both the user and a colleague have changed a field.
Fault makeCancelledFault(MergePreference preferred)
{
    const QString noReason; // the user has read it already
    auto fault = Fault::createLocalBusinessFault(noReason);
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
    const auto preferred = fault.extendedData.value(preferenceKey);
    if (preferred.isValid())
        return MergePreference(preferred.toInt());
    // Besides a cancelled save, there is only one fault of which the user is informed: they have just sent an earlier
    // save again, and the server has processed it. The form then shows the saved values.
    const bool isEarlierSaveProcessed = fault.isUserInformed;
    return isEarlierSaveProcessed ? MergePreference::Theirs : MergePreference::Mine;
}

FormEdits findEditedFields(const FMasterDto &edited, const FMasterDto &loaded)
{
    const auto loadedValues = editableValuesByRecordAndField(loaded);
    const QPointer<FieldTable> noForm; // FormEdits can also describe edits that were found by comparing records
    FormEdits changes;
    for (const auto &entry : editableFieldValues(edited)) {
        const bool isNewRecord = !loadedValues.contains(entry.name); // for example a guest whom the user has added
        const bool isEdited = !isNewRecord && entry.value != loadedValues[entry.name];
        if (isEdited)
            changes.edits.append({.form = noForm,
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
        // Only a reservation has blocks. The merge ignores edits of a block whose rooms were assigned meanwhile.
        const bool isIgnoredByMerge = merged.isWholeReservation() && mergedValues[edit.name] != edit.editedValue;
        if (isRecordGone || isIgnoredByMerge)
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

// Asks a question whose default answer is No. If the user refuses, calls `failed` with a fault that is marked as
// already explained to the user. A question in `confirmedQuestions` isn't asked again.
static void confirmOrFail(const QString &question, const std::shared_ptr<ConfirmedQuestions> &confirmedQuestions,
                          const Callback<> &proceed, const Callback<Fault> &failed)
{
    hideNotSavedToast(); // of an earlier attempt
    if (question.isEmpty() || confirmedQuestions->texts.contains(question))
        return proceed();
    const auto handleAnswer = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES) {
            confirmedQuestions->texts.append(question);
            return proceed();
        }
        failed(makeCancelledFault(MergePreference::Mine));
        // Tells the user that the stay isn't saved, because they may have closed the question without reading it.
        showNotSavedToast();
    };
    TheAlert::ask(question, TheAlert::YES | TheAlert::CANCEL, {UserManager::sessionContext(), handleAnswer},
                  {.defaultButtonFlag = TheAlert::CANCEL});
}

namespace {

// Merges the user's edits into the server's current stay, and asks the questions about the result. The functions stand
// in the order in which they run. Each callback has a copy of this object.
struct StayEditsMerge
{
    void mergeWithServer();
    void checkMergedStay();
    void askOnConflict(FormEdits edits);
    void startConfirmations();
    void confirmPastDeparture() const;
    void checkRooms() const;
    void confirmOverbooking(const QString &unavailableRoomsMessage, bool isRoomOccupied) const;
    void proceedOrMergeAgain();

    FMasterDto edited, loaded;
    std::shared_ptr<ConfirmedQuestions> confirmedQuestions;
    Callback<FMasterDto, FMasterDto> proceed; // receives the merged stay and the server's version
    Callback<Fault> failed;                   // the stay can't be saved, or the user keeps a colleague's value
    Callback<Fault> declined;                 // the user doesn't confirm the departure or the overbooking

    // The result of the latest merge.
    FMasterDto merged{}, current{};
    QList<RoomDemand> additionalRooms{};
    qsizetype previouslyConfirmedCount = 0; // number of questions that the user had confirmed before this merge
};

} // namespace

// Three-way merge: applies the user's edits since `loaded` to the server's current version. Always starts from the
// user's own edits: a merged stay also contains changes that follow from them, such as the departures of co-guests, and
// these must not overwrite a colleague's change.
void StayEditsMerge::mergeWithServer()
{
    if (edited.isNew()) { // the server has no version yet
        merged = edited;
        current = loaded;
        return startConfirmations();
    }
    const auto handleMerged = [merge = *this](const FMasterDto &merged, const FMasterDto &current) mutable {
        merge.merged = merged;
        merge.current = current;
        merge.checkMergedStay();
    };
    StayDesk::fetchAndMergeStay(edited, loaded, {UserManager::sessionContext(), handleMerged}, failed);
}

void StayEditsMerge::checkMergedStay()
{
    auto editedStay = edited, originalStay = loaded;
    StayDesk::prepareReplacedGuestsForMerge(editedStay, originalStay, current);
    const auto edits = findEditedFields(editedStay, originalStay);
    // After an error, the form shows these values if the user and a colleague have changed the same field.
    constexpr auto userValues = MergePreference::Mine, colleagueValues = MergePreference::Theirs;
    const auto guestError = editedGuestGoneError(editedStay, originalStay, current);
    if (!guestError.isEmpty()) // the user's values belong to a guest who isn't in the room any more
        return showMergeErrorAndFail(guestError, colleagueValues, failed);
    const auto editsError = lostEditsError(edits, merged);
    if (!editsError.isEmpty())
        return showMergeErrorAndFail(editsError, userValues, failed);
    // For example, a colleague has moved the stay to the next week, and the user has shortened it.
    const bool isOnlyMergedPeriodInvalid =
        hasInvalidPeriod(merged) && !hasInvalidPeriod(edited) && !hasInvalidPeriod(current);
    const auto departureBeforeArrivalError = Language::text("outhotel_no_lg_inlivetime");
    if (isOnlyMergedPeriodInvalid)
        return showMergeErrorAndFail(departureBeforeArrivalError, userValues, failed);
    askOnConflict(edits);
}

// If a colleague has changed the same field, asks which value to keep.
void StayEditsMerge::askOnConflict(FormEdits edits)
{
    // A value that the user has decided to overwrite is no conflict any more.
    for (auto &edit : edits.edits)
        edit.originalValue = confirmedQuestions->overwrittenValues.value(edit.name, edit.originalValue);
    const auto currentValues = editableValuesByRecordAndField(current);
    // Ignores the merged field values, because `merged` already contains them.
    const auto continueWithoutConflict = [merge = *this](const QVariant &) mutable { merge.startConfirmations(); };
    const auto keepServerValues = [failed = failed] { failed(makeCancelledFault(MergePreference::Theirs)); };
    const auto overwriteAndMergeAgain = [merge = *this, currentValues](const FormEdits &) mutable {
        merge.confirmedQuestions->overwrittenValues = currentValues;
        merge.mergeWithServer();
    };
    auto *login = UserManager::sessionContext();
    edits.mergeOrAskOnConflict(currentValues, {login, continueWithoutConflict}, {login, keepServerValues},
                               {login, overwriteAndMergeAgain});
}

void StayEditsMerge::startConfirmations()
{
    previouslyConfirmedCount = confirmedQuestions->texts.size();
    additionalRooms = additionalRoomDemand(merged, current);
    confirmPastDeparture();
}

void StayEditsMerge::confirmPastDeparture() const
{
    const auto proceedToRooms = [merge = *this] { merge.checkRooms(); };
    const auto declineAtDeparture = [declined = declined](Fault fault) {
        fault.extendedData["field"] = "dep"; // the form then moves the focus to the departure
        declined(fault);
    };
    auto *login = UserManager::sessionContext();
    confirmOrFail(pastDepartureTimeQuestion(merged.masterBase, current.masterBase), confirmedQuestions,
                  {login, proceedToRooms}, {login, declineAtDeparture});
}

void StayEditsMerge::checkRooms() const
{
    const auto handleAvailability = [merge = *this](const QString &unavailableRoomsMessage, bool isRoomOccupied) {
        merge.confirmOverbooking(unavailableRoomsMessage, isRoomOccupied);
    };
    checkRoomAvailability(merged, current, {UserManager::sessionContext(), handleAvailability});
}

void StayEditsMerge::confirmOverbooking(const QString &unavailableRoomsMessage, bool isRoomOccupied) const
{
    // checkRoomAvailability() has fetched the business date again. After a night audit, it is a day later, and the
    // first night of `additionalRooms` may be over.
    const auto today = DateUtils::bizDate.value().date();
    const bool needsPastNights =
        std::ranges::any_of(additionalRooms, [&](const RoomDemand &rooms) { return rooms.from < today; });
    const auto arrivalBeforeBusinessDateError = Language::text("inlive_datetime_not_g_now_datetime");
    if (needsPastNights)
        return declined(Fault::createLocalBusinessFault(arrivalBeforeBusinessDateError));
    if (isRoomOccupied)
        return declined(Fault::createLocalBusinessFault(unavailableRoomsMessage));
    const auto question =
        unavailableRoomsMessage.isEmpty() ? QString() : Language::text("rooms_sold_out", unavailableRoomsMessage);
    const auto handleConfirmed = [merge = *this]() mutable { merge.proceedOrMergeAgain(); };
    confirmOrFail(question, confirmedQuestions, {UserManager::sessionContext(), handleConfirmed}, declined);
}

void StayEditsMerge::proceedOrMergeAgain()
{
    // During a question, a colleague may have changed the stay.
    const bool hasAsked = confirmedQuestions->texts.size() > previouslyConfirmedCount;
    if (hasAsked && !merged.isNew())
        mergeWithServer();
    else
        proceed(merged, current);
}

void mergeAndSendEdits(const FMasterDto &edited, const FMasterDto &loaded, const SendMergedStay &send,
                       const Callback<Fault> &failed, const Callback<Fault> &declined)
{
    auto *login = UserManager::sessionContext();
    const auto confirmedQuestions = std::make_shared<ConfirmedQuestions>();
    // Runs a second time if a colleague saves the stay between the merge and the request.
    const auto mergeAndSend = [=](const Callback<Fault> &sendFailed) {
        const auto sendMerged = [=](const FMasterDto &merged, const FMasterDto &current) {
            send(merged, current, sendFailed);
        };
        StayEditsMerge merge{.edited = edited,
                             .loaded = loaded,
                             .confirmedQuestions = confirmedQuestions,
                             .proceed = {login, sendMerged},
                             .failed = sendFailed,
                             .declined = declined};
        merge.mergeWithServer();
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
    const auto &declined = failed; // the caller needn't distinguish them
    mergeAndSendEdits(edited, loaded, {UserManager::sessionContext(), send}, failed, declined);
}
