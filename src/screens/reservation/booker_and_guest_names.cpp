#include "screens/reservation/booker_and_guest_names.h"

#include "base/text/string_utils.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/guest/name_split.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "ui/forms/control.h"
#include "ui/forms/layout.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

// Whether the new text corrects a typing error in the former text. Completing the name or changing its capitals or
// spaces counts as a correction, too.
static bool isTypoCorrection(const QString &text, const QString &former)
{
    return text.simplified().startsWith(former.simplified(), Qt::CaseInsensitive) ||
           GuestMatching::differsByOneTypo(text, former);
}

// Returns the reservation's key in valuesCopiedToGuestByReservation. A new reservation has no id yet, so its serial
// number is the key.
static qint64 reservationIdOrSerial(const FMasterDto &stay)
{
    return (stay.isNew() ? stay.localId() : stay.masterBase.id).toId();
}

BookerAndGuestNameFields::BookerAndGuestNameFields(ShownStay &stay)
    : QObject(&stay)
    , resrvName(new QLineEdit)
    , guestName(new QLineEdit)
    , stay(stay)
{
    latinNameTimeoutTimer.setSingleShot(true);
    connect(&latinNameTimeoutTimer, &QTimer::timeout, this, [this] { saveDelayTokenForLatinName.reset(); });
    connect(&stay, &ShownStay::recordReplaced, this, &BookerAndGuestNameFields::handleRecordReplaced);
}

void BookerAndGuestNameFields::handleRecordReplaced()
{
    latestLatinNameRequest.discardPending(); // the reply would belong to the previous record
    saveDelayTokenForLatinName.reset();
    confirmedGuestName.clear();
    // A reservation gets its id when it is saved for the first time. The copied values are then stored under this id.
    const FMasterDto &current = *stay, &previous = stayWithLastCheckedGuestName;
    const auto copiedValues = valuesCopiedToGuestByReservation.value(reservationIdOrSerial(previous));
    const bool isSameGuest = copiedValues.name == current.masterGuest.name;
    const bool wasFirstSave = previous.isNew() && !current.isNew() && isSameGuest;
    if (wasFirstSave)
        valuesCopiedToGuestByReservation[reservationIdOrSerial(current)] = copiedValues;
    stayWithLastCheckedGuestName = current;
}

QString BookerAndGuestNameFields::guestMobileNumberError(const QVariant &number)
{
    const auto text = number.toString();
    if (text.isEmpty()) {
        const bool isNumberRequired = isOptionOn("reserve", "mobile_mode_f");
        return isNumberRequired ? "cellphone_not_null" : "";
    }
    const bool mustBeChineseNumber = LanguageUtil::isChinese();
    const bool isInvalid = mustBeChineseNumber && !StringUtils::isMobileNO(text);
    return isInvalid ? "edit_vip_mobile_error" : ""; // "Invalid mobile number."
}

void BookerAndGuestNameFields::handleBookerNameEdited()
{
    if (prefillGuestFieldFromBooker(resrvName, guestName))
        handleGuestNameChanged();
}

bool BookerAndGuestNameFields::prefillGuestFieldFromBooker(const QLineEdit *bookerField, QLineEdit *guestField)
{
    const auto text = bookerField->text();
    auto &copiedValues = valuesCopiedToGuestByReservation[reservationIdOrSerial(*stay)];
    const bool isNameField = guestField == guestName;
    auto &copiedText = isNameField ? copiedValues.name : copiedValues.mobile;
    // `NoName` stands for a guest whose name isn't known yet.
    const bool isGuestFieldEmpty = guestField->text().isEmpty() || guestField->text() == StaticConst::NoName;
    const bool isCopyCorrected =
        !copiedText.isEmpty() && guestField->text() == copiedText && isTypoCorrection(text, copiedText);
    const bool isCopyNeeded = isGuestFieldEmpty || isCopyCorrected;
    if (text.isEmpty() || !isCopyNeeded)
        return false;
    copiedText = text;
    guestField->setText(text);
    if (!guestField->hasFocus())
        return true;
    if (isGuestFieldEmpty)
        selectWholeText(guestField); // even after a click, so that the user can type the name of another guest
    else
        guestField->selectAll(); // a click removes this selection again, and places the cursor
    return true;
}

void BookerAndGuestNameFields::handleGuestNameChanged()
{
    const auto name = guestName->text();
    const bool willAskBeforeSave = hasDataOfIdentifiedGuest(); // in askIfRenamedGuestIsAnotherPerson()
    if (!willAskBeforeSave)
        clearFormerGuestDataIfReplaced(name);
    const auto setLatinName = latestLatinNameRequest([this](const QString &latin) {
        stay->masterGuest.name2 = latin;
        saveDelayTokenForLatinName.reset();
    });
    const auto &loaded = stay.loadedRecord().masterGuest;
    if (name == loaded.name)
        return setLatinName(loaded.name2);
    if (name.isEmpty())
        return setLatinName(QString());
    stay->masterGuest.name2 = ""; // removes the Latin form of the previous name
    saveDelayTokenForLatinName = createSubmitDelayToken(guestName);
    latinNameTimeoutTimer.start(std::chrono::seconds(10));
    // The request isn't part of the action that is running now, if any. Otherwise, a save would wait for its reply even
    // after the ten seconds.
    const ActionCallScope noAction(nullptr);
    NameSplitUtil::splitName(
        name, {this, [setLatinName](const TextInputEvent &nameParts) { setLatinName(nameParts.latinName()); }});
}

void BookerAndGuestNameFields::clearFormerGuestDataIfReplaced(const QString &name)
{
    if (name.isEmpty()) // the user has cleared the field to enter the new name
        return;
    auto renamedStay = *stay;
    renamedStay.masterGuest.name = name;
    const bool wasGuestReplaced =
        GuestMatching::clearReplacedGuestAndSetDefaults(renamedStay, stayWithLastCheckedGuestName);
    if (wasGuestReplaced)
        stay->masterGuest = renamedStay.masterGuest;
    stayWithLastCheckedGuestName = renamedStay;
}

bool BookerAndGuestNameFields::hasDataOfIdentifiedGuest() const
{
    if (stay.editedRecord()->isNew())
        return false;
    const auto &current = stay.editedRecord()->masterGuest, &loaded = stay.loadedRecord().masterGuest;
    return GuestMatching::hasIdNoOrProfile(loaded) && current.idNo == loaded.idNo &&
           current.profileId.orZero() == loaded.profileId.orZero();
}

void BookerAndGuestNameFields::askIfRenamedGuestIsAnotherPerson(const Callback<> &next)
{
    const bool wasAlreadyAsked = stay->masterGuest.name == confirmedGuestName;
    if (!hasDataOfIdentifiedGuest() || wasAlreadyAsked)
        return next();
    const auto applyAnswer = [this, next](const FMasterDto &renamedStay) {
        confirmedGuestName = renamedStay.masterGuest.name;
        stay->masterGuest = renamedStay.masterGuest;
        stayWithLastCheckedGuestName = *stay;
        next();
    };
    askIfGuestWasReplaced(*stay, stay.loadedRecord(), {this, applyAnswer});
}

void BookerAndGuestNameFields::askIfGuestWasReplaced(const FMasterDto &renamedStay, const FMasterDto &formerStay,
                                                     const Callback<FMasterDto> &renamed, const Callback<> &cancelled)
{
    auto withoutFormerData = renamedStay; // the next function removes the data of the former guest from this copy
    const auto &formerGuest = formerStay.masterGuest;
    const bool isNameOfOtherGuest = GuestMatching::clearReplacedGuestAndSetDefaults(withoutFormerData, formerStay);
    if (!isNameOfOtherGuest || !GuestMatching::hasIdNoOrProfile(formerGuest))
        return renamed(withoutFormerData);
    const auto handleAnswer = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::CANCEL)
            cancelled();
        else
            renamed(pressed == TheAlert::YES ? withoutFormerData : renamedStay);
    };
    const bool isTypo = GuestMatching::differsByOneTypo(renamedStay.masterGuest.name, formerGuest.name);
    TheAlert::ask(Language::text("guest_is_another", renamedStay.masterGuest.name, formerGuest.name),
                  TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, {UserManager::sessionContext(), handleAnswer},
                  {.defaultButtonFlag = isTypo ? TheAlert::NO : TheAlert::YES});
}
