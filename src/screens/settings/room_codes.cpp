#include "hotel/doorcard/door_card_service.h"
#include "hotel/rate/rate_service.h"
#include "hotel/room/room_inventory.h"
#include "hotel/room/room_inventory_service.h"
#include "hotel/staff/session.h"
#include "screens/settings/catalogue_page.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/fault_message.h"

namespace {

QList<FormField> createRoomTypeFields(const Catalogue::Page<RoomType> *page)
{
    auto *name = new QLineEdit, *nameEn = new QLineEdit, *shortName = new QLineEdit, *shortNameEn = new QLineEdit;
    // After an edit of the name, copies it into the short name, which the user can then shorten. A short name that is
    // already stored is kept.
    const auto copyNameToShortName = [=] {
        if (page->shownRecord().descriptShort.isEmpty())
            shortName->setText(name->text());
    };
    const auto copyNameEnToShortNameEn = [=] {
        if (page->shownRecord().descriptShortEn.isEmpty())
            shortNameEn->setText(nameEn->text());
    };
    return QList<FormField>{
               {"code", "code", new QLineEdit, Catalogue::createRulesForCodeField()},
               {"descript", "descript", name,
                FieldRules{.check = required("input_descript"), .onEdited = copyNameToShortName}},
               {"descriptEn", "descript_en", nameEn, FieldRules{.onEdited = copyNameEnToShortNameEn}},
               {"descriptShort", "descript_short", shortName, FieldRules{.check = required("catalogue_no_short")}},
               {"descriptShortEn", "descript_shortEn", shortNameEn,
                FieldRules{.check = required("catalogue_no_short_en")}},
               {"rmclass", "room_class", Catalogue::createCodeInput("code_room_class", " a.is_halt = 'F' "),
                FieldRules{.check = required("catalogue_no_class"), .unknownCodeError = "catalogue_not_valid"}},
               {"rate", "price", new NumericTextinput({.isNonNegative = true})}} +
           Catalogue::createSortAndHaltFields();
}

void saveRoomType(const RoomType &input, const RoomType &, const Callback<> &done)
{
    auto type = input;
    // All room types have these values on the server.
    type.codeType = "1";
    type.tag = "K";
    if (type.isGroup.isEmpty())
        type.isGroup = "F";
    const HotelIds currentHotel;
    const auto savePrice = [type, done] { // the normal price of the room type, its "rack rate"
        constexpr auto always1 = "1";
        RatecodeFacadeService::updateRackRateCodeDetail(type.code, Num(type.rate.toDouble()), always1, done,
                                                        createFaultThenContinueCallback("price", done));
    };
    RoomFacadeService::saveOrUpdateRoomTypeByPms(type, currentHotel.hotel, currentHotel.group,
                                                 {UserManager::sessionContext(), savePrice});
}

void deleteRoomType(const RoomType &type, const Callback<> &done)
{
    const auto deleteIfUnused = [type, done](const QVariant &isUsed) {
        if (isUsed == QVariant(true))
            TheAlert::show(Language::text("catalogue_type_used", type.code));
        else
            RoomFacadeService::deleteRoomType(type, done);
    };
    RoomFacadeService::isRoomTypeUse(type, {UserManager::sessionContext(), deleteIfUnused});
}

RoomNoOthDto rowToRoom(const QVariant &row)
{
    RoomNoOthDto room;
    room.roomNo = toRecord<RoomNo>(row);
    room.phoneExtno.extno = value(row, "extno").toString();
    room.phoneExtno.extnoLong = value(row, "extnoLong").toString();
    room.doorCardMap.lockNo = value(row, "lockNo").toString();
    return room;
}

// Saves the number of a room's lock. Keeps the lock's other data, such as the card that currently opens the room.
void saveLockNumber(const RoomNo &room, const QString &lockNo, const Callback<> &done)
{
    const auto updateLock = [=](const std::optional<DoorcardMap> &currentLock) {
        auto lock = currentLock.value_or(DoorcardMap());
        lock.rmno = room.code;
        lock.building = room.building;
        lock.floor = room.floor;
        lock.lockNo = lockNo;
        DoorcardFacadeService::saveOrUpdateDoorCardMapByRmno(lock, done,
                                                             createFaultThenContinueCallback("door_lock_no", done));
    };
    // Despite its name, this method returns the room's lock.
    DoorcardFacadeService::singalDoorcardRead(room.code, {UserManager::sessionContext(), updateLock},
                                              createFaultThenContinueCallback("door_lock_no", done));
}

void saveExtensionNumbers(const RoomNo &room, const QString &extno, const QString &extnoLong, const Callback<> &done)
{
    PhoneExtno telephone;
    telephone.rmno = room.code;
    telephone.extno = extno;
    telephone.extnoLong = extnoLong;
    constexpr auto guestRoomExtension = "A";
    telephone.extnoType = guestRoomExtension;
    telephone.siteName = QStringLiteral("客房"); // "guest room"
    PhoneExtnoFacadeService::saveOrUpdatePhoneExtnoByRmno(telephone, done,
                                                          createFaultThenContinueCallback("extension_number", done));
}

// Clears the numbers of all rooms, one room after the other.
void clearLockAndExtensionNumbers(const QList<RoomNo> &rooms, const Callback<> &done)
{
    if (rooms.isEmpty())
        return done();
    const auto room = rooms.first();
    const Callback<> clearRemainingRooms{UserManager::sessionContext(),
                                         [=] { clearLockAndExtensionNumbers(rooms.mid(1), done); }};
    constexpr auto noNumber = "";
    const auto clearLockNumber = [=] { saveLockNumber(room, noNumber, clearRemainingRooms); };
    saveExtensionNumbers(room, noNumber, noNumber, {UserManager::sessionContext(), clearLockNumber});
}

void deleteRooms(const QVariantList &rows, const Callback<> &done)
{
    const auto rooms = toRecords<RoomNo>(rows);
    const Callback<> clearNumbers{UserManager::sessionContext(), [=] { clearLockAndExtensionNumbers(rooms, done); }};
    if (rooms.size() == 1)
        RoomFacadeService::deleteRoomNo(rooms[0], clearNumbers);
    else
        RoomFacadeService::deleteRoomNos(rooms, clearNumbers);
}

FormField createRequiredCodeField(const QByteArray &name, const char *caption, const char *list,
                                  const char *errorIfEmpty)
{
    return {name, caption, Catalogue::createCodeInput(list),
            FieldRules{.check = required(errorIfEmpty), .unknownCodeError = "catalogue_not_valid"}};
}

QList<FormField> createHotelRoomFields()
{
    auto *roomTypeInput = Catalogue::createCodeInput("list_rmtype_f");
    auto *roomClassField = new QLineEdit;
    const QByteArray isSetByRoomType("type"); // the reason for the lock
    setLocked(roomClassField, isSetByRoomType);
    const auto showRoomClass = [=] {
        roomClassField->setText(value(roomTypeInput->selectedItem(), "rmclass").toString());
    };
    return {{"roomNo.code", "room_no", new QLineEdit,
             FieldRules{.check = required("write_roomno"), .possibleLockReasons = {"saved"}}},
            createRequiredCodeField("roomNo.building", "building", "building", "catalogue_no_building"),
            createRequiredCodeField("roomNo.floor", "floor", "floor", "catalogue_no_floor"),
            {"roomNo.rmtype", "room_type", roomTypeInput,
             FieldRules{.check = required("choise_house_type"),
                        .unknownCodeError = "catalogue_not_valid",
                        .onEdited = showRoomClass}},
            {"roomNo.rmclass", "room_class", roomClassField},
            {"roomNo.bedNum", "bed_num", new CusNumericStepper(1)},
            {"roomNo.feature", "catalogue_feature",
             new SuggestDataInput(SuggestMultCodeDescript, createServerListSource("list_room_feature_f"))},
            {"phoneExtno.extno", "extension_number", new QLineEdit},
            {"phoneExtno.extnoLong", "catalogue_phone_long", new QLineEdit},
            {"doorCardMap.lockNo", "door_lock_no", new QLineEdit},
            {"roomNo.listOrder", "rates_order", new CusNumericStepper},
            {"roomNo.remark", "remark", new TextAreaCanEnter, FieldRules{.takesWholeRow = true}}};
}

void saveLockIfChanged(const RoomNoOthDto &room, const RoomNoOthDto &before, const Callback<> &done)
{
    const auto lockNumberAndPlace = [](const RoomNoOthDto &record) {
        return QStringList{record.doorCardMap.lockNo, record.roomNo.building, record.roomNo.floor};
    };
    // A new room always differs, because it has a building and a floor.
    const bool isChanged = lockNumberAndPlace(room) != lockNumberAndPlace(before);
    if (isChanged)
        saveLockNumber(room.roomNo, room.doorCardMap.lockNo, done);
    else
        done();
}

void saveExtensionsIfChanged(const RoomNoOthDto &room, const RoomNoOthDto &before, const Callback<> &done)
{
    const bool isChanged =
        room.phoneExtno.extno != before.phoneExtno.extno || room.phoneExtno.extnoLong != before.phoneExtno.extnoLong;
    if (isChanged)
        saveExtensionNumbers(room.roomNo, room.phoneExtno.extno, room.phoneExtno.extnoLong, done);
    else
        done();
}

void saveExtensionsAndLockIfChanged(const RoomNoOthDto &room, const RoomNoOthDto &before, const Callback<> &done)
{
    const auto saveLock = [=] { saveLockIfChanged(room, before, done); };
    saveExtensionsIfChanged(room, before, {UserManager::sessionContext(), saveLock});
}

// Saves the room, then its telephone numbers, and then its lock.
void saveRoom(const RoomNoOthDto &input, const RoomNoOthDto &before, const Callback<> &done)
{
    auto room = input;
    const HotelIds currentHotel;
    room.roomNo.hotelGroupId = currentHotel.group;
    room.roomNo.hotelId = currentHotel.hotel;
    room.roomNo.codeInner = room.roomNo.code; // the server stores the room number in both fields
    const Callback<> saveExtensionsAndLock{UserManager::sessionContext(),
                                           [=] { saveExtensionsAndLockIfChanged(room, before, done); }};
    if (before.roomNo.isNew())
        RoomFacadeService::saveRoomNo(room.roomNo, saveExtensionsAndLock);
    else
        RoomFacadeService::updateRoomNo(room.roomNo, saveExtensionsAndLock);
}

void saveNewRooms(const MultiAddRoomNoDto &newRooms, const CompletionHandler &done)
{
    const auto markRoomsAsUsable = [done] {
        constexpr auto usable = "opean"; // the server expects this spelling
        constexpr auto alwaysEmpty = "";
        RoomFacadeService::updateRoomStautsDep(usable, alwaysEmpty, HotelIds().hotel, done,
                                               createFaultThenContinueCallback("house_status", done));
    };
    RoomFacadeService::updateMultiAddRoomNo(newRooms, {UserManager::sessionContext(), markRoomsAsUsable});
}

QString newRoomsText(const MultiAddRoomNoDto &newRooms)
{
    const auto numbers = generateRoomNumbersInRange(newRooms);
    if (numbers.isEmpty())
        return {};
    const auto firstRoom = newRooms.rmnoPrefix + numbers.first(), lastRoom = newRooms.rmnoPrefix + numbers.last();
    return Language::text("catalogue_rooms_count", numbers.size(), firstRoom + QStringLiteral(" – ") + lastRoom);
}

// Opens a dialog that creates several rooms at once. Before the user confirms, it shows how many rooms it will create.
void openCreateHotelRoomsForm(const CompletionHandler &done)
{
    MultiAddRoomNoDto newRooms;
    newRooms.rmnoBegin = "01";
    auto *roomCountLabel = new QLabel;
    roomCountLabel->setWordWrap(true);
    const auto validateRoomNumbers = [](const QVariant &, const FieldTable &form) {
        MultiAddRoomNoDto input;
        input.rmnoBegin = form.text("rmnoBegin");
        input.rmnoEnd = form.text("rmnoEnd");
        input.rmnoFilter = form.text("rmnoFilter");
        return generateRoomNumbersInRange(input).isEmpty() ? QStringLiteral("catalogue_rooms_none") : QString();
    };
    auto *dialog = new FormDialog("catalogue_rooms_add", newRooms,
                                  {createRequiredCodeField("building", "building", "building", "catalogue_no_building"),
                                   createRequiredCodeField("floor", "floor", "floor", "catalogue_no_floor"),
                                   createRequiredCodeField("rmtype", "room_type", "list_rmtype_f", "choise_house_type"),
                                   {"rmnoPrefix", "catalogue_rooms_prefix", new QLineEdit},
                                   {"rmnoBegin", "catalogue_rooms_from", new QLineEdit},
                                   {"rmnoEnd", "catalogue_rooms_to", new QLineEdit,
                                    FieldRules{.check = validateRoomNumbers, .isBesidePreviousField = true}},
                                   {"rmnoFilter", "catalogue_rooms_skip", new QLineEdit},
                                   {"phonePrefix", "catalogue_phone_prefix", new QLineEdit},
                                   {"doorPrefix", "catalogue_lock_prefix", new QLineEdit},
                                   {"", noCaption, roomCountLabel, FieldRules{.takesWholeRow = true}}},
                                  saveNewRooms);
    const auto showRoomCount = [dialog, roomCountLabel] {
        MultiAddRoomNoDto input;
        dialog->fields->writeAllFieldsTo(input);
        roomCountLabel->setText(newRoomsText(input));
    };
    QObject::connect(dialog->fields, &FieldTable::edited, dialog, showRoomCount);
    dialog->open(done);
}

Action<RoomNoOthDto> createDeleteSelectedRoomsAction(const Catalogue::Page<RoomNoOthDto> *page)
{
    const auto deleteSelected = [page](const RoomNoOthDto &, const Callback<> &done) {
        deleteRooms(page->selected(), done);
    };
    const auto selectedRoomNumbers = [page](const RoomNoOthDto &) {
        QStringList rooms;
        for (const auto &row : page->selected())
            rooms << value(row, "code").toString();
        return rooms.join(QStringLiteral(", "));
    };
    return Catalogue::createDeleteAction<RoomNoOthDto>(deleteSelected, selectedRoomNumbers);
}

Catalogue::Page<RoomNoOthDto>::Config createRoomPageConfig(const Catalogue::Page<RoomNoOthDto> *page)
{
    // A new room gets the building, the floor and the type of the displayed room, because it is often next to that
    // room.
    const auto createRoom = [page] {
        const auto &displayedRoom = page->shownRecord().roomNo;
        RoomNoOthDto room;
        room.roomNo.building = displayedRoom.building;
        room.roomNo.floor = displayedRoom.floor;
        room.roomNo.rmtype = displayedRoom.rmtype;
        room.roomNo.rmclass = displayedRoom.rmclass;
        room.roomNo.codeLink = ""; // the server expects the same two values for every room
        room.roomNo.rate = "0.00";
        return room;
    };
    // The page shows one of two buttons for the same action. Their captions differ.
    const auto areSeveralSelected = [page](const RoomNoOthDto &) { return page->selected().size() > 1; };
    auto deleteRoomAction = createDeleteSelectedRoomsAction(page);
    deleteRoomAction.isShown = std::not_fn(areSeveralSelected);
    auto deleteSeveralRoomsAction = createDeleteSelectedRoomsAction(page);
    deleteSeveralRoomsAction.caption = "batch_delete";
    deleteSeveralRoomsAction.isShown = areSeveralSelected;
    return {.fetchCodes = Catalogue::createServerCodeSource("roomNo_code_yun"),
            .fields = createHotelRoomFields(),
            .save = saveRoom,
            .actions = {{.caption = "catalogue_rooms_add", .icon = "add", .execute = openCreateHotelRoomsForm},
                        deleteRoomAction,
                        deleteSeveralRoomsAction},
            .createRecord = createRoom,
            .columns = {{"code", "room_no", 76},
                        {"rmtype", "room_type", 87},
                        {"floor", "floor", 55},
                        {"building", "building", 78}},
            .identity = "roomNo.code",
            .rowToRecord = rowToRoom,
            .allowsMultiSelection = true,
            .changeInfoRecordName = "roomNo"}; // contains the users who created and changed the room
}

Catalogue::Page<RoomType>::Config createRoomTypePageConfig(const Catalogue::Page<RoomType> *page)
{
    return {.fetchCodes = Catalogue::createServerCodeSource("roomType_code_yun"),
            .fields = createRoomTypeFields(page),
            .save = saveRoomType,
            .actions = {Catalogue::createDeleteAction<RoomType>(deleteRoomType,
                                                                [](const RoomType &type) { return type.code; })},
            .createRecord = createRecordWithHotelIds<RoomType>,
            .savesUnchangedRecords = true,    // a save also sends the price to the price list
            .showsNoteForGroupCodes = false}; // room types belong to the hotel, not to the group
}

} // namespace

CodePage *Catalogue::createRoomPage() { return new Page<RoomNoOthDto>(createRoomPageConfig); }

CodePage *Catalogue::createRoomTypePage() { return new Page<RoomType>(createRoomTypePageConfig); }
