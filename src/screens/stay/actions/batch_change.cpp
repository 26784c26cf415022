#include "screens/stay/actions/batch_change.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/room/room_demand.h"
#include "hotel/staff/rights_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/codes/code_lists.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/saving/for_each_stay.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/grids/grid.h"
#include "ui/panels/toast.h"
#include "ui/theme/theme.h"

namespace {

constexpr auto changeRateRight = "recept!chgrate";

// `error` is an error text or its key.
Fault createFaultOfStay(const FMasterDto &stay, const QString &error)
{
    return Fault::createLocalBusinessFault(stay.roomAndGuestName() + ": " + Language::text(error));
}

void saveChangedStay(const FMasterDto &stay, const FMasterDto &changedStay, const CompletionHandler &done,
                     const Callback<Fault> &failed)
{
    const auto handleSaved = [=](const FMasterDto &savedStay) {
        OutdatedCards::updateNoticesAfterStayChange(stay, savedStay);
        done();
    };
    const auto handleFault = [=](const Fault &fault) { failed(createFaultOfStay(stay, faultText(fault))); };
    auto *login = UserManager::sessionContext();
    // Only saves, because these stays already exist. New ones would be checked in.
    StayDesk::checkInOrSaveStay(changedStay, stay, {login, handleSaved}, {login, handleFault});
}

void applyChangeIfRoomIsFree(const FMasterDto &stay, const BatchStayChangeValues &change, const CompletionHandler &done,
                             const Callback<Fault> &failed)
{
    auto changedStay = stay;
    change.applyTo(changedStay);
    // The form of a single stay asks whether to save in spite of some errors. Here, each error prevents the change.
    const auto saveIfAvailable = [=](const QString &unavailableError, bool /*isSaveImpossible*/) {
        if (unavailableError.isEmpty())
            saveChangedStay(stay, changedStay, done, failed);
        else
            failed(createFaultOfStay(stay, unavailableError));
    };
    checkRoomAvailability(changedStay, stay, {UserManager::sessionContext(), saveIfAvailable});
}

void checkAndApplyChange(const FMasterDto &stay, const BatchStayChangeValues &change, const CompletionHandler &done,
                         const Callback<Fault> &failed)
{
    const auto refusalReason = change.refusalReason(stay);
    if (!refusalReason.isEmpty())
        return failed(createFaultOfStay(stay, refusalReason));
    const bool isPriceChanged = change.realRate.hasValue() && change.realRate != stay.masterBase.realRate;
    if (!isPriceChanged)
        return applyChangeIfRoomIsFree(stay, change, done, failed);
    const auto applyIfPriceIsAllowed = [=](bool isAllowed) {
        if (isAllowed)
            applyChangeIfRoomIsFree(stay, change, done, failed);
        else
            failed(createFaultOfStay(stay, "price_not_allow_beyond"));
    };
    const QDateTime anyDay;
    UserRatePrivilegeFacadeService::discounted(paidRmtype(stay), stay.masterBase.ratecode, anyDay, change.realRate,
                                               {UserManager::sessionContext(), applyIfPriceIsAllowed}, failed);
}

// Whether the stay is that of a co-guest whose main guest is among `ids`.
bool isCoGuestOfAnyMainGuest(const FMasterDto &stay, const QStringList &ids)
{
    return !stay.isMainGuest() && ids.contains(stay.masterBase.masterId.toString());
}

// Returns the additional rooms that the stay would need after the change. Each block is a number of rooms of one type
// for the same days.
QList<RsvSrc> additionalBlocks(const FMasterDto &stay, const BatchStayChangeValues &change)
{
    auto changedStay = stay;
    change.applyTo(changedStay);
    QList<RsvSrc> blocks;
    for (const auto &demand : additionalRoomDemand(changedStay, stay)) {
        RsvSrc block;
        block.rmtype = demand.rmtype;
        block.rsvArrDate = demand.from.startOfDay();
        block.rsvDepDate = demand.to.startOfDay();
        block.rmnum = demand.rooms;
        blocks.append(block);
    }
    return blocks;
}

// Decides whether the stays are changed in parallel or one by one. If there aren't enough free rooms for all changes,
// they are made one by one, so that at least the first stays get a room.
void chooseParallelOrSequentialCalls(const QStringList &ids, const BatchStayChangeValues &change,
                                     const Callback<CallOrder> &proceed)
{
    auto *login = UserManager::sessionContext();
    // An imaginary reservation of all additional rooms, because checkRoomAvailability() expects one.
    const auto neededRooms = std::make_shared<FMasterDto>();
    const auto addNeededRooms = [=](Num id, const CompletionHandler &done, const Callback<Fault> &) {
        const auto handleStay = [=](const std::optional<FMasterDto> &stay) {
            if (stay && !isCoGuestOfAnyMainGuest(*stay, ids))
                neededRooms->rsvSrcList.append(additionalBlocks(*stay, change));
            done();
        };
        const auto skipStay = [done](const Fault &) { done(); }; // the fault is shown when the stay is changed
        StayDesk::load(id, {login, handleStay}, {login, skipStay});
    };
    const auto chooseOrder = [proceed](const QString &unavailableError, bool /*isSaveImpossible*/) {
        proceed(unavailableError.isEmpty() ? CallOrder::Parallel : CallOrder::Sequential);
    };
    const auto checkNeededRooms = [=] {
        const FMasterDto noRoomsBefore;
        checkRoomAvailability(*neededRooms, noRoomsBefore, {login, chooseOrder});
    };
    callServerForEachStay(ids, addNeededRooms, {login, checkNeededRooms});
}

// Changes the main guests first. Then changes only the departure of their co-guests, because co-guests have the main
// guest's rate.
void changeMainGuestsThenCoGuests(const QStringList &ids, const BatchStayChangeValues &change,
                                  const CompletionHandler &done)
{
    auto *login = UserManager::sessionContext();
    const auto coGuestIds = std::make_shared<QStringList>();
    const auto changeUnlessCoGuest = [=](Num id, const CompletionHandler &stayDone, const Callback<Fault> &failed) {
        const auto handleStay = [=](const std::optional<FMasterDto> &stay) {
            if (!stay) // it no longer exists, so there is nothing to change
                return stayDone();
            if (!isCoGuestOfAnyMainGuest(*stay, ids))
                return checkAndApplyChange(*stay, change, stayDone, failed);
            coGuestIds->append(id.toString());
            stayDone();
        };
        StayDesk::load(id, {login, handleStay}, failed);
    };
    const auto changeCoGuests = [=] {
        if (coGuestIds->isEmpty() || !change.dep.isValid())
            done();
        else // this list contains no main guests, so the call changes all stays in it
            changeMainGuestsThenCoGuests(*coGuestIds, {.dep = change.dep}, done);
    };
    const auto changeAll = [=](CallOrder order) {
        callServerForEachStay(ids, changeUnlessCoGuest, {login, changeCoGuests}, order);
    };
    chooseParallelOrSequentialCalls(ids, change, {login, changeAll});
}

void submitBatchChangeForm(const QList<BatchModifyDto> &stays, const QVariantMap &input, const CompletionHandler &done)
{
    const auto text = [&](const char *name) { return input.value(name).toString(); };
    const auto rate = text("realRate");
    const BatchStayChangeValues change{.dep = input["dep"].toDateTime().date(),
                                       .realRate = rate.isEmpty() ? Money() : Money(rate.toDouble()),
                                       .dscReason = text("dscReason"),
                                       .market = text("market"),
                                       .src = text("src")};
    if (stays.isEmpty() || change.isEmpty()) // the dialog stays open
        return showToast(Language::text("not_find_modify"));
    QStringList ids;
    for (const auto &stay : stays)
        ids << stay.accnt.toString();
    changeMainGuestsThenCoGuests(ids, change, done);
}

} // namespace

void BatchModifyMasterView::open(const QList<BatchModifyDto> &stays, const Callback<> &saved)
{
    auto *list = new Grid({{.field = {}, .width = 34, .kind = GridColumn::SelectionCheckBox},
                           {"rmno", "room_no", 75},
                           {"name", "guest_name", 170},
                           {"dep", "leaving_colon", 110, GridColumn::Text, DateUtils::dayAndTimeMask},
                           {"rateCode", "rate_code_gridColumn", 90},
                           {"realReat", "house_price", 75}, // the record's spelling of "rate"
                           {"market", "market", 65},
                           {"src", "simple_m_src", 65}});
    list->setRowIdentity("accnt");
    list->setSelectionMode(QAbstractItemView::MultiSelection);
    list->setRows(stays);
    list->selectAll();
    list->setMinimumSize(Theme::size(705), Theme::size(220));
    const auto createCodeInput = [](const char *codeTable) {
        return new SuggestDataInput(SuggestCodeBase,
                                    [codeTable] { return LocalDBUtil::getCodeBaseByParentCode(codeTable); });
    };
    const auto hasRate = [](const FieldTable &form) { return !form.text("realRate").isEmpty(); };
    auto *dialog = new FormDialog(
        "linked_change", QVariantMap(),
        {{"dep", "leaving_colon", new DateField},
         {"realRate",
          "house_price_colon",
          new OptionalAmountInput({.isNonNegative = true}),
          {.requiredPermission = changeRateRight}},
         {"dscReason",
          "preferential_reason",
          new SuggestDataInput(SuggestDescReason, createServerListSource("descReason")),
          {.check = required("houseprice_modify_choice_reason"),
           .requiredPermission = changeRateRight,
           .takesWholeRow = true,
           .isShown = hasRate}},
         {"market", "market", createCodeInput("market_code")},
         {"src", "simple_m_src", createCodeInput("src_code")}},
        [list](const QVariantMap &input, const CompletionHandler &done) {
            submitBatchChangeForm(list->selectedItems<BatchModifyDto>(), input, done);
        },
        TwoFieldsPerLine);
    dialog->insertAboveFields(list);
    dialog->open(saved);
}
