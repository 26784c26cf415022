#include "screens/stay/actions/stay_records.h"

#include "base/constants.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_service.h"
#include "hotel/housekeeping/rental.h"
#include "hotel/housekeeping/rental_service.h"
#include "hotel/housekeeping/room_check.h"
#include "hotel/housekeeping/room_check_service.h"
#include "hotel/member/coupon.h"
#include "hotel/member/member_service.h"
#include "hotel/message/message_centre.h"
#include "hotel/message/message_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/lists/change_log.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

namespace {

// Returns a new record of this hotel and user.
template <class T>
T createRecordWithAuthor()
{
    auto row = createRecordWithHotelIds<T>();
    row.createUser = UserManager::getUserCode();
    row.createDatetime = DateUtils::serverTime();
    return row;
}

// Adapts a function for records of type T to StayRecordListDefinition, which passes the selected row.
template <class T, class Call>
StayRecordListDefinition::RowAction toRowAction(Call call)
{
    return [call](const FMasterDto &stay, const QVariant &row, const CompletionHandler &done) {
        call(stay, toRecord<T>(row), done);
    };
}

// Returns the current time of the hotel's server. Wake-up calls follow the clock of the server, and the clock of this
// workstation may be wrong. DateUtils::serverTime() would be too early: it is the time of the server's latest reply.
QDateTime currentHotelTime() { return DateUtils::toServerClockTime(DateUtils::localTime()); }

// Returns the next 7:00 as the default of a new call.
QDateTime defaultWakeUpTime()
{
    const auto now = currentHotelTime();
    const QTime defaultTime(7, 0);
    return QDateTime(now.time() < defaultTime ? now.date() : now.date().addDays(1), defaultTime);
}

QString pastWakeUpTimeError(const QVariant &time)
{
    return time.toDateTime() > currentHotelTime() ? QString() : "wakeup_past";
}

constexpr auto messageForGuest = "GST_MSG";

void fetchMessages(Num stay, const ListCallback &rows)
{
    auto filter = createRecordWithHotelIds<MessageLocator>();
    filter.accnt = stay;
    filter.msgType = messageForGuest;
    filter.accntType = ownerTypeStay;
    MessageLocatorFacadeService::list(filter, rows);
}

const RecordStore<MessageLocator> messageRecordStore{
    .find = createFetchRecordFromListFunction<MessageLocator>(
        [](const MessageLocator &record, const ListCallback &rows) { fetchMessages(record.accnt, rows); }),
    .add = MessageLocatorFacadeService::saveOrUpdateMsgLoc,
    .update = [](MessageLocator message, const auto &saved) {
        message.sta = MessageLocator::Pending; // because the guest only knows the old text
        MessageLocatorFacadeService::saveOrUpdateMsgLoc(message, saved);
    }};

// A wake-up call expires one day after its time.
qint64 wakeUpCallExpiryTime(const AlarmClock &call) { return call.times.addDays(1).toMSecsSinceEpoch(); }

void addWakeUpCall(const AlarmClock &call, const Callback<> &saved)
{
    const auto lifetime = wakeUpCallExpiryTime(call) - currentHotelTime().toMSecsSinceEpoch();
    const QString noRecipient;
    FAlarmClockFacadeService::saveNormalMessage(call.fromClient, noRecipient, call.header, call.body, call.accnt,
                                                DateUtils::format(call.times), QString::number(lifetime), saved);
}

// `roomAndGuest` is the current room and name, such as "301 Smith".
void fetchWakeUpCalls(Num stay, const QString &roomAndGuest, const ListCallback &rows)
{
    const auto showCalls = [=](QList<AlarmClock> calls) {
        for (auto &call : calls)
            call.updateRoomNumber(roomAndGuest);
        rows(toVariantRows(calls));
    };
    FAlarmClockFacadeService::findAlarmClockAllByAccnt(stay, {rows, showCalls});
}

const RecordStore<AlarmClock> wakeUpCallRecordStore{
    .find = createFetchRecordFromListFunction<AlarmClock>([](const AlarmClock &shownCall, const ListCallback &rows) {
        // Unless the user has rewritten it, the text of the call begins with the current room and name, too.
        const auto &roomAndGuest = shownCall.body;
        fetchWakeUpCalls(shownCall.accnt, roomAndGuest, rows);
    }),
    .add = addWakeUpCall,
    .update = [](AlarmClock call, const AlarmClock &before, const auto &saved) {
        // For a call that was already done, `timeToLive` is AsyncMessage::Done. So a new time also reactivates the
        // call.
        if (call.times != before.times) {
            const auto createdAt = call.timestamp.orZero();
            call.timeToLive = wakeUpCallExpiryTime(call) - createdAt;
        }
        FAlarmClockFacadeService::updateAlarmClockById(call, saved);
    }};

// Fetches the items that the guest has rented, and adds each item's name to its row.
void fetchRentals(Num stay, const ListCallback &rows)
{
    const auto showRentals = [rows](const QVariantList &rentalsWithItems) {
        QVariantList rowsWithNames;
        for (const auto &pair : rentalsWithItems) {
            const auto rental = pair.toList().value(0), item = pair.toList().value(1);
            auto row = toMap(rental);
            row["thing"] = localizedValue(item, "descript|descriptEn");
            rowsWithNames.append(row);
        }
        rows(rowsWithNames);
    };
    const auto alwaysEmpty = QStringLiteral("");
    RentalFacadeService::findRentalByAccntId(stay, alwaysEmpty, {UserManager::sessionContext(), showRentals});
}

const RecordStore<Rental> rentalRecordStore{
    .find = createFetchRecordFromListFunction<Rental>(
        [](const Rental &record, const ListCallback &rows) { fetchRentals(record.accnt, rows); }),
    .add = [](const Rental &rental, const auto &saved) { Rental::lendItem(rental, saved, saved.failureCallback()); },
    .update = RentalFacadeService::updateRental};

const RecordStore<FixedCharge> fixedChargeRecordStore{
    .find = createFetchRecordFromListFunction<FixedCharge>([](const FixedCharge &record, const ListCallback &rows) {
        AccountFacadeService::listFixedCharge(ownerTypeStay, record.accnt, rows);
    }),
    .add = [](const FixedCharge &charge,
              const auto &saved) { FolioChanges::addFixedCharge(charge, saved, saved.failureCallback()); },
    .update = AccountFacadeService::updateFixedCharge};

// Fetches the answers of housekeeping to the earlier checks of the stay's room.
void fetchPastRoomChecks(const FMasterDto &stay, const ListCallback &rows)
{
    const auto showChecksOfStay = [rows, id = stay.masterBase.id.toString()](QList<RoomCheckReportInfoDto> checks) {
        checks.removeIf([&](const RoomCheckReportInfoDto &check) { return check.accnt != id; });
        rows(toVariantRows(checks));
    };
    constexpr auto pastChecks = "s";
    const TextOrNull alwaysNull, anyDay;
    RoomCheckReportFacadeService::findRoomCheckReportInfoDtoBySql(alwaysNull, pastChecks, anyDay,
                                                                  {UserManager::sessionContext(), showChecksOfStay});
}

const RecordStore<RoomCheck> roomCheckRecordStore{.add = [](const RoomCheck &check, const auto &saved) {
    RoomCheckReportFacadeService::addRoomCheck({check}, saved);
}};

void fetchCoupons(const FMasterDto &stay, const ListCallback &rows)
{
    const auto &base = stay.masterBase;
    const bool hasCard = !base.memberNo.isEmpty() && base.innerCardId.orZero() > 0;
    if (!hasCard)
        return rows(QVariantList());
    const auto showCoupons = [rows](const Container &answer) { rows(answer.results); };
    constexpr int couponsOfCard = 2, validCoupons = 0;
    constexpr auto firstPage = "1", pageSize = "50";
    const QString anyStatus, anyCode;
    CouponFacadeService::findCouponDetailByMerMemberId(UserManager::getHotelGroupId(), base.innerCardId.toString(),
                                                       couponsOfCard, validCoupons, anyStatus, anyCode, firstPage,
                                                       pageSize, {UserManager::sessionContext(), showCoupons});
}

void checkAndUseCoupon(const FMasterDto &stay, const QVariant &coupon, const CompletionHandler &done)
{
    if (!UserManager::checkAuthAndAlert("coupon!useCoupon"))
        return;
    const auto number = value(coupon, "no").toString();
    const auto useCoupon = [=, base = stay.masterBase](const QVariantList &couponRows) {
        const auto error = CouponRules::couponUseError(couponRows, DateUtils::serverTime());
        if (!error.isEmpty()) {
            TheAlert::show(error);
            return;
        }
        const TextOrNull noDay;
        const QString noRemark, alwaysEmpty, alwaysBackUse("BACKUSE");
        CouponFacadeService::saveCouponUse({number}, value(coupon, "couponCode").toString(), base.memberNo, base.rmtype,
                                           base.ratecode, noDay, noRemark, alwaysEmpty, alwaysEmpty, alwaysBackUse,
                                           done);
    };
    FCommonFacadeService::listBySyslistMeta("listCouponDetailByCon", bindSqlValues(u"a.no = ?", {number}),
                                            {UserManager::sessionContext(), useCoupon}, done.failureCallback());
}

void refreshMessageCentre() { MessageCentre::getInstance().fetchMessages(); }

} // namespace

StayRecordListDefinition guestMessageListDefinition()
{
    // The form shows the whole text, so a narrow column is enough.
    return {
        .columns = {{"activeBegin", "date_time_gridColumn", 100, GridColumn::Text, DateUtils::dayAndTimeMask},
                    {"createUser", "user", 60},
                    {"content", "content_gridColumn", 120}},
        .rowNameFields = "content",
        .fetchRows = [](const FMasterDto &stay, const ListCallback &rows) { fetchMessages(stay.masterBase.id, rows); },
        .fields = {{"content", "content_colon", new QLineEdit, {.check = required("guest_message_missing")}}},
        .createPrefilledRow =
            [](const FMasterDto &stay) {
                auto message = createRecordWithAuthor<MessageLocator>();
                message.accnt = stay.masterBase.id;
                message.msgType = messageForGuest;
                message.accntType = ownerTypeStay;
                message.activeBegin = DateUtils::serverTime();
                message.activeEnd = stay.masterBase.dep;
                return QVariant::fromValue(message);
            },
        .recordStore = messageRecordStore,
        .removeRow = toRowAction<MessageLocator>(
            [](const FMasterDto &, const MessageLocator &message, const CompletionHandler &done) {
                MessageLocatorFacadeService::deleteMsgLoc(message.id, done);
            }),
        .extraActionTextKey = "guest_message_told",
        .runExtraAction = toRowAction<MessageLocator>(
            [](const FMasterDto &, const MessageLocator &message, const CompletionHandler &done) {
                MessageLocatorFacadeService::conveyMessage(message.id, done);
            }),
        .onChanged = refreshMessageCentre};
}

StayRecordListDefinition wakeUpCallListDefinition()
{
    auto *timeInput = new DateTimeField;
    return {.columns = {{"times", "date_time_gridColumn", 100, GridColumn::Text, DateUtils::dayAndTimeMask},
                        {"body", "content_gridColumn", 90},
                        {.field = "timeToLive",
                         .title = "status",
                         .width = 60,
                         .text = [](const QVariant &call) -> QVariant {
                             // Once the call is done, this code replaces its lifetime.
                             const bool isDone = value(call, "timeToLive").value<Num>() == AsyncMessage::Done;
                             return isDone ? Language::text("wakeup_done") : QString();
                         }}},
            .rowNameFields = "times body",
            .fetchRows =
                [timeInput](const FMasterDto &stay, const ListCallback &rows) {
                    // Only allows dates until the departure. Otherwise, a user who enters the time 0630 into the date
                    // field would order a call for June 30 of next year. The proposed time is always allowed.
                    const auto lastTime = std::max(stay.masterBase.dep, defaultWakeUpTime());
                    timeInput->ddf->selectableRange = {currentHotelTime().date(), lastTime.date()};
                    fetchWakeUpCalls(stay.masterBase.id, stay.roomAndGuestName(), rows);
                },
            .fields = {{"times", "wakeup_time", timeInput, {.check = pastWakeUpTimeError}},
                       {"body", "content_colon", new QLineEdit}},
            .createPrefilledRow =
                [](const FMasterDto &stay) {
                    auto call = createRecordWithAuthor<AlarmClock>();
                    call.accnt = stay.masterBase.id;
                    call.fromClient = call.createUser;
                    call.header = Language::text("wakeup");
                    call.body = stay.roomAndGuestName();
                    call.times = defaultWakeUpTime();
                    return QVariant::fromValue(call);
                },
            .recordStore = wakeUpCallRecordStore,
            .removeRow =
                toRowAction<AlarmClock>([](const FMasterDto &, const AlarmClock &call, const CompletionHandler &done) {
                    // Marks the call as done, so that nobody is reminded of it. It stays in the list.
                    FAlarmClockFacadeService::updateAsyncMessageFalse(call.id, done);
                }),
            .onChanged = refreshMessageCentre};
}

StayRecordListDefinition rentalListDefinition()
{
    auto *itemInput = new SuggestDataInput(SuggestCodeDescript, FMasterFacadeService::findCodeRentalPluAll);
    const auto withPriceOfItem = [itemInput](Rental rental) {
        const auto item = itemInput->selectedItem<CodeRentalPlu>();
        if (item.code == rental.pluCode) // otherwise, the rental keeps its price
            rental.rackAmount = rental.realAmount = item.price.toDouble() * rental.quantity;
        return rental;
    };
    const auto isLentOut = [](const QVariant &row) { return value(row, "sta").toString() == Rental::WithGuest; };
    auto store = rentalRecordStore;
    store.add = [withPriceOfItem](const Rental &rental, const auto &saved) {
        Rental::lendItem(withPriceOfItem(rental), saved, saved.failureCallback());
    };
    store.update = [withPriceOfItem](const Rental &rental, const auto &saved) {
        RentalFacadeService::updateRental(withPriceOfItem(rental), saved);
    };
    return {
        .columns = {{"thing", "rental_thing", 85},
                    {"quantity", "count", 45},
                    {"beginDatetime", "date_time_gridColumn", 92, GridColumn::Text, DateUtils::dayAndTimeMask},
                    {.field = "sta",
                     .title = "status",
                     .width = 78,
                     .text = [isLentOut](const QVariant &row) -> QVariant {
                         return Language::text(isLentOut(row) ? "rental_out" : "rental_back");
                     }}},
        .fetchRows = [](const FMasterDto &stay, const ListCallback &rows) { fetchRentals(stay.masterBase.id, rows); },
        .fields = {{"pluCode", "rental_thing", itemInput, {.check = required("rental_thing_missing")}},
                   {"quantity", "count", new CusNumericStepper(1, 99)},
                   {"remark", "remark", new QLineEdit}},
        .createPrefilledRow =
            [](const FMasterDto &stay) {
                auto rental = createRecordWithAuthor<Rental>();
                rental.accntType = ownerTypeStay;
                rental.accnt = stay.masterBase.id;
                rental.sta = Rental::WithGuest;
                rental.quantity = 1;
                rental.bizDate = DateUtils::bizDate;
                rental.beginDatetime = createUniqueTimestamp(); // so that a repeated request isn't recorded twice
                rental.endDatetime = stay.masterBase.dep;
                rental.linkman = stay.masterGuest.name;
                rental.phone = stay.masterGuest.mobile;
                return QVariant::fromValue(rental);
            },
        .recordStore = store,
        .extraActionTextKey = "rental_return",
        .isExtraActionEnabled = isLentOut,
        .runExtraAction =
            [](const FMasterDto &, const QVariant &row, const CompletionHandler &done) {
                const auto markReturned = [](Rental &rental) {
                    if (rental.sta != Rental::Returned)
                        rental.endDatetime = DateUtils::serverTime();
                    rental.sta = Rental::Returned;
                };
                rentalRecordStore.modify(row, markReturned, done);
            }};
}

// Charges that are posted every night, such as for a parking space.
StayRecordListDefinition fixedChargeListDefinition()
{
    return {
        .columns = {{"taCode", "code", 55},
                    {"amount", "amount", 65},
                    {"quantity", "count", 50},
                    {"beginDatetime", "board_out_from", 60, GridColumn::Text, "MM-DD"},
                    {"endDatetime", "board_out_until", 60, GridColumn::Text, "MM-DD"}},
        .rowNameFields = "taCode amount",
        .fetchRows =
            [](const FMasterDto &stay, const ListCallback &rows) {
                AccountFacadeService::listFixedCharge(ownerTypeStay, stay.masterBase.id, rows);
            },
        .fields = {{"taCode",
                    "code",
                    new SuggestDataInput(
                        transactionCodeListDefinition,
                        [] { return LocalDBUtil::getCodeTransactionCharge({.scope = StaticConst::APP_SCOPE_FRONT}); }),
                    {.check = required("fixed_charge_code_missing")}},
                   {"amount", "amount", new NumericTextinput, {.check = required("fixed_charge_amount_missing")}},
                   {"quantity", "count", new NumericTextinput({.isMoney = false}), {.check = required("not_is_null")}},
                   {"beginDatetime", "fixed_charge_from", new CDateInput},
                   {"endDatetime", "fixed_charge_until", new CDateInput, {.rangeStartField = {"beginDatetime"}}}},
        .createPrefilledRow =
            [](const FMasterDto &stay) {
                auto charge = createRecordWithAuthor<FixedCharge>();
                charge.accnt = stay.masterBase.id;
                charge.quantity = 1;
                charge.beginDatetime = DateUtils::bizDate.value().date().startOfDay();
                charge.endDatetime = stay.masterBase.dep.date().startOfDay();
                return QVariant::fromValue(charge);
            },
        .recordStore = fixedChargeRecordStore,
        .removeRow =
            toRowAction<FixedCharge>([](const FMasterDto &, const FixedCharge &charge, const CompletionHandler &done) {
                AccountFacadeService::deleteFixedCharge(charge, done);
            })};
}

// Asks housekeeping to check the room, and lists their answers.
StayRecordListDefinition roomCheckListDefinition()
{
    return {.columns = {{"createDatetime", "date_time_gridColumn", 100, GridColumn::Text, DateUtils::dayAndTimeMask},
                        {"remarkAsk", "room_check_asked", 90},
                        {"remarkAnswer", "room_check_answer", 100},
                        {"answerUser", "user", 60}},
            .fetchRows = fetchPastRoomChecks,
            .fields = {{"remarkAsk", "room_check_asked", new QLineEdit}},
            .createPrefilledRow =
                [](const FMasterDto &stay) {
                    return QVariant::fromValue(RoomCheck::forDeparture(stay.masterBase.rmno, stay.masterBase.id));
                },
            .recordStore = roomCheckRecordStore,
            .areRowsEditable = false};
}

// The rooms that are linked with this one, for example those of a family. Their folios can be viewed and settled
// together.
StayRecordListDefinition linkedRoomListDefinition()
{
    static constexpr CodeListDefinition roomsInHouse{
        .key = "rmno",
        .descript = "name",
        .searchedFields = {"name"},
        .columns = {
            {{"rmno", "room_no", 70}, {"name", "guest_name", 150}, {"sta", "status", 76, FrontDesk::stayStatusText}}}};
    constexpr auto mainGuestsWithRoomCondition = "a.master_id = a.id and a.rmno <> ''";
    auto *roomInput =
        new SuggestDataInput(roomsInHouse, createServerListSource("list_master_cur_f", mainGuestsWithRoomCondition));
    // A room is identified by the stay of its main guest. The record of the form contains this id, too, but
    // roomLinkError() only gets the entered room number. Set when the form is shown.
    const auto shownRoomId = std::make_shared<Num>();
    const auto roomLinkError = [roomInput, shownRoomId](const QVariant &rmno) -> QString {
        if (rmno.toString().isEmpty())
            return "house_no_not_null";
        const bool isShownRoom = value(roomInput->selectedItem(), "id").toDouble() == *shownRoomId;
        return isShownRoom ? "room_link_itself" : "";
    };
    const auto linkRooms = [roomInput](const QVariantMap &link, const auto &saved) {
        const Num otherRoomId = value(roomInput->selectedItem(), "id").toDouble();
        FMasterFacadeService::updateAddMasterLink(link["shownRoomId"].toDouble(), otherRoomId, saved);
    };
    return {.columns = {{"masterBase.rmno", "room_no", 75},
                        {"masterGuest.name", "guest_name", 120},
                        {.field = "masterBase.sta", .title = "status", .width = 76, .text = FrontDesk::stayStatusText},
                        {"masterBase.dep", "leaving_colon", 95, GridColumn::Text, DateUtils::dayAndTimeMask}},
            .rowNameFields = "masterBase.rmno masterGuest.name",
            .identity = "masterBase.id",
            .fetchRows =
                [](const FMasterDto &stay, const ListCallback &rows) {
                    const auto isShownRoom = [&stay](const FMasterDto &linkedRoom) {
                        return linkedRoom.masterBase.masterId == stay.masterBase.masterId;
                    };
                    auto otherRooms = stay.masterLinkList;
                    otherRooms.removeIf(isShownRoom);
                    rows(toVariantRows(otherRooms));
                },
            .fields = {{"rmno", "room_link_with", roomInput, {.check = roomLinkError}}},
            .createPrefilledRow =
                [shownRoomId](const FMasterDto &stay) {
                    *shownRoomId = stay.masterBase.masterId;
                    return QVariant(QVariantMap{{"rmno", ""}, {"shownRoomId", shownRoomId->toDouble()}});
                },
            .recordStore = RecordStore<QVariantMap>{.add = linkRooms},
            .removeRow = toRowAction<FMasterDto>(
                [](const FMasterDto &stay, const FMasterDto &other, const CompletionHandler &done) {
                    FMasterFacadeService::updateDeleteMasterLink(stay.masterBase.masterId, other.masterBase.id, done);
                }),
            .areRowsEditable = false,
            .reloadsStayAfterChange = true};
}

// The coupons of the member's card. Using one invalidates it, and may post a payment to the folio.
StayRecordListDefinition couponListDefinition()
{
    const bool canOnlyHotelGroupUseCoupons = isOptionOn("coupon", "only_group_Use"); // and not a single hotel
    return {.columns = {{"couponCode", "code", 70},
                        {"couponName", "coupon", 150},
                        {"no", "couponno", 110},
                        {"eDate", "board_out_until", 80}},
            .fetchRows = fetchCoupons,
            .extraActionTextKey = canOnlyHotelGroupUseCoupons ? nullptr : "coupon_use",
            .runExtraAction = checkAndUseCoupon,
            .onChanged = [] {
                const QList<Num> unknownLines; // if a payment was posted, its id isn't known here
                EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, unknownLines);
            }};
}

StayRecordListDefinition changeLogListDefinition()
{
    return {.columns = ChangeLog::columns(), .fetchRows = [](const FMasterDto &stay, const ListCallback &rows) {
                ChangeLog::load(ownerTypeStay, stay.masterBase.id.toString(), rows);
            }};
}
