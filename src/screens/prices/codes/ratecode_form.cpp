#include "screens/prices/codes/ratecode_form.h"

#include "app/records/record_form.h"
#include "base/constants.h"
#include "base/date_utils.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_service.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/check_box.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/theme.h"

namespace {

// Returns how many days from today a rate code may end at the latest.
int maxRatecodeEndDaysFromToday()
{
    bool isNumber = false;
    const int days = optionValue("ratecode", "max_days").toInt(&isNumber);
    return isNumber ? days : 365;
}

void saveRatecodeRecord(CodeRatecode ratecode, const RecordStore<CodeRatecode>::SaveCallback &saved)
{
    ratecode.code = ratecode.code.toUpper();
    const auto reportSavedRatecode = [=] { saved(ratecode); };
    RatecodeFacadeService::saveOrUpdateCodeRatecode(ratecode, {UserManager::sessionContext(), reportSavedRatecode});
}

const RecordStore<CodeRatecode> ratecodeRecordStore{
    .find = [](const CodeRatecode &ratecode,
               const auto &found) { RatecodeFacadeService::findCodeRatecode(ratecode.code, found); },
    .add = saveRatecodeRecord,
    .update = saveRatecodeRecord,
    .key = "code"};

// Returns a question that contains the code and the name of the rate code.
ConstantOrComputedText<CodeRatecode> createRatecodeQuestion(const char *question)
{
    return [question](const CodeRatecode &ratecode) {
        const auto name = LanguageUtil::localizedName(ratecode.descript, ratecode.descriptEn);
        return TheAlert::formatQuestionWithNames(Language::text(question), {ratecode.code + u' ' + name});
    };
}

void deleteRatecode(const CodeRatecode &ratecode, const CompletionHandler &done)
{
    const auto deleteHourPrices = [ratecode] {
        const TextOrNull allRoomTypes; // the second argument, despite the name of the method
        if (ratecode.isDayuse == u'T')
            FRoomFacadeService::deleteRoomDayUseDefineByRmtypeAndRateCode(ratecode.code, allRoomTypes);
    };
    RatecodeFacadeService::deleteCodeRatecode(ratecode, done.withReplyHandler(deleteHourPrices));
}

void letGroupManageRatecode(const CodeRatecode &ratecode, const CompletionHandler &done)
{
    constexpr int requiredByServer = 1;
    RatecodeFacadeService::updateControllerCodeRateCode(ratecode, requiredByServer, done);
}

} // namespace

RatecodeForm::RatecodeForm(SelectedRatecodePrices &selection)
    : selectedRateAndRoomType(selection)
    , rateCodeMaxDay(maxRatecodeEndDaysFromToday())
    , isX(new QLabel) // visible if `isHalt` is "X", that is, while the rate code waits for approval
    , managedByGroupOrHotelNote(new QLabel)
{
    setText(isX, "ar_weishenhe"); // "Not approved"
    setStyleClass(isX, "warning");
    setStyleClass(managedByGroupOrHotelNote, "muted");
    createDefinitionForm();
    connect(definitionForm, &ActionList::statesUpdated, this, &RatecodeForm::updateLocksAndNotes);
    connect(definitionForm, &ActionList::actionFinished, this, &RatecodeForm::handleActionFinished);
    connect(&selection, &SelectedRatecodePrices::ratecodeChanged, this, [this] {
        const bool isViewOpen = openFlag();
        if (isViewOpen && !definitionForm->isEditing())
            showSelectedRatecode();
    });
    Column{noMargin, {definitionForm->page(), 1}, Row{noMargin, isX, managedByGroupOrHotelNote, stretch}}.attachTo(
        this);
}

// Fields with the lock "saved" can only be edited in a new rate code.
QList<FormField> RatecodeForm::createFields()
{
    auto *categoryInput = new CodeBaseInput(StaticConst::RATECODE_CATEGROY);
    auto *packagesInput = new SuggestDataInput(SuggestMultCodeDescript, createServerListSource("list_code_packages_f"));
    auto *marketInput = new SuggestDataInput(SuggestCodeDescript, [categoryInput] {
        return SuggestedRecords(MivoUtil::filterMarketCode(categoryInput->text()));
    });
    auto *sourceInput = new CodeBaseInput(StaticConst::SRC);
    auto *haltBox = new CheckBoxX("stop_use");
    return {
        {"code", "code", new QLineEdit, FieldRules{.check = required("input_code"), .possibleLockReasons = {"saved"}}},
        {"category", "rates_category", categoryInput,
         FieldRules{.check = required("input_type"),
                    .unknownCodeError = "input_type",
                    .possibleLockReasons = {"saved"},
                    .onEdited = [marketInput] { marketInput->invalidateSuggestedRecords(); }}},
        {"descript", "descript", new QLineEdit, FieldRules{.check = required("input_descript"), .takesWholeRow = true}},
        {"descriptEn", "descript_en", new QLineEdit,
         FieldRules{.check = required("input_descript"), .takesWholeRow = true}},
        // Packages are extras in the price, such as breakfast. The market classifies guests by their origin.
        {"packages", "rates_packages", packagesInput,
         FieldRules{.unknownCodeError = "rates_packages_unknown", .takesWholeRow = true}},
        {"market", "market", marketInput, FieldRules{.unknownCodeError = "market_code_input_illeg"}},
        {"src", "rates_source", sourceInput, FieldRules{.unknownCodeError = "sourse_code_input_illeg"}},
        {"dateBegin", "begin_date", new DateField},
        {"dateEnd", "end_date", new DateField, FieldRules{.rangeStartField = {"dateBegin", "eff_ju_invalid"}}},
        {"listOrder", "rates_order", createListPositionField()},
        {"isHalt", noCaption, haltBox, FieldRules{.possibleLockReasons = {"waitingForApproval"}}},
        {"isNego", noCaption, new CheckBoxX("rates_negotiated")},
        {"isDayuse", noCaption, new CheckBoxX("hourroom")}, // for stays by the hour
    };
}

void RatecodeForm::createDefinitionForm()
{
    const auto canGroupTakeOver = [this](const CodeRatecode &ratecode) {
        return existsInHotelGroup && ratecode.isGroup != u'T';
    };
    definitionForm = new RecordForm<CodeRatecode>(
        this, {.fields = createFields(),
               .createRecord = [this] { return createDefaultRatecode(); },
               .addPermission = "ratecode!add",
               .editPermission = "ratecode!edit",
               // A rate code with a parent is calculated from the prices of another one.
               .isRecordEditable = [](const CodeRatecode &ratecode) { return ratecode.parentCode.isEmpty(); },
               .additionalActions =
                   {
                       {.caption = "delete_label",
                        .icon = "delete",
                        .isEnabled = [](const CodeRatecode &ratecode) { return !ratecode.isNew(); },
                        .permission = "ratecode!delete",
                        .refusalReason =
                            [](const CodeRatecode &ratecode) {
                                const bool isManagedByHotel = ratecode.isGroup == u'F'; // not if it is unset
                                return isManagedByHotel ? "" : "rates_group_owns";
                            },
                        .question = createRatecodeQuestion("yes_delete_this_house_price_code"),
                        .execute = deleteRatecode,
                        .successMessage = "delete_successs"},
                       {.caption = "rates_apply",
                        .icon = "building",
                        .isShown = canGroupTakeOver,
                        .permission = "ratecode!controller!apply",
                        .question = createRatecodeQuestion("rates_apply_question"),
                        .execute = letGroupManageRatecode},
                   },
               .recordStore = ratecodeRecordStore,
               .revertToSavedRecord = [this] { revertToSavedRatecode(); }});
}

void RatecodeForm::revertToSavedRatecode()
{
    const bool closesView = closesOnCancel; // showSelectedRatecode() resets it
    showSelectedRatecode();
    if (closesView)
        Q_EMIT leaveRequested();
}

void RatecodeForm::handleActionFinished()
{
    const bool hasSaveFailed = definitionForm->isEditing();
    if (hasSaveFailed) {
        closesOnCancel = true; // leaving the view reloads the prices, which may have been saved after all
        Q_EMIT saveFailedOrReplyLost();
        return;
    }
    // Selects a new rate code, so that the user can set its prices next. If the rate code was deleted, the screen
    // doesn't find it any more, and selects the first one.
    selectedRateAndRoomType.selectRatecode(definitionForm->shownRecord().code);
    Q_EMIT pricesSaved(); // reloads the prices of all rate codes
}

void RatecodeForm::showSelectedRatecode()
{
    closesOnCancel = false;
    definitionForm->show(selectedRateAndRoomType.ratecode().value_or(CodeRatecode()));
    checkRatecodeExistsInGroup();
}

CodeRatecode RatecodeForm::createDefaultRatecode() const
{
    CodeRatecode ratecode;
    ratecode.roundTail = "NORMAL"; // these two say how prices are rounded, and are always the same
    ratecode.roundSize = "0.00";
    ratecode.listOrder = 0;
    ratecode.dateBegin = DateUtils::cutDateTime(DateUtils::serverTime());
    ratecode.dateEnd = DateUtils::addDays(ratecode.dateBegin, rateCodeMaxDay);
    return ratecode;
}

void RatecodeForm::startNewRatecode()
{
    definitionForm->edit(createDefaultRatecode());
    closesOnCancel = true; // the view was opened only for the new rate code
}

void RatecodeForm::updateLocksAndNotes()
{
    const bool isWaitingForApproval = definitionForm->shownRecord().isHalt == CodeRatecode::WaitingForApproval;
    definitionForm->fields->lock("waitingForApproval", isWaitingForApproval);
    isX->setVisible(isWaitingForApproval);
    managedByGroupOrHotelNote->setVisible(!definitionForm->isEditing());
    auto *endDateField = static_cast<DateField *>(definitionForm->fields->control("dateEnd"));
    const auto todayOnThisComputer = QDate::currentDate(); // can differ from the server's date
    endDateField->selectableRange.rangeEnd = todayOnThisComputer.addDays(rateCodeMaxDay);
}

// Finds out whether the hotel group also has this rate code. If so, shows whether the group or the hotel manages it.
void RatecodeForm::checkRatecodeExistsInGroup()
{
    existsInHotelGroup = false;
    managedByGroupOrHotelNote->clear();
    definitionForm->refresh();
    if (!selectedRateAndRoomType.ratecode()) {
        latestGroupRatecodeRequest.discardPending();
        return;
    }
    const auto showWhoManagesRatecode = [this](const std::optional<CodeRatecode> &found) {
        existsInHotelGroup = found && !found->isNew(); // the server may also return an empty record
        const bool isManagedByGroup = definitionForm->shownRecord().isGroup == u'T';
        if (existsInHotelGroup)
            setText(managedByGroupOrHotelNote, isManagedByGroup ? "rates_group_manages" : "rates_hotel_manages");
        definitionForm->refresh();
    };
    const HotelIds hotelGroup(UserManager::getHotelGroupId(), 0); // rate codes of the group have the hotel id 0
    const auto findRatecodeOfGroup = RatecodeFacadeService::findCodeRatecode.forHotel(hotelGroup);
    const LookupScope lookupScope(this); // doesn't block the user's input
    findRatecodeOfGroup(selectedRateAndRoomType.ratecode()->code,
                        {this, latestGroupRatecodeRequest(showWhoManagesRatecode)});
}
