#include "screens/settings/code_pages.h"

#include "app/records/record_form.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/file/interface.h"
#include "hotel/file/interface_service.h"
#include "hotel/rate/rate_service.h"
#include "hotel/room/room_inventory.h"
#include "hotel/room/room_inventory_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_query.h"
#include "hotel/system/code_service.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/fault_message.h"

const QList<CodeCatalogue> &codeCatalogues()
{
    static const QList<CodeCatalogue> table{
        {"building", "catalogue_building", CodeCatalogue::CodeBases},
        {"code_roomFloor", "catalogue_floor", CodeCatalogue::RoomFloors},
        {"code_rmtype", "catalogue_room_type", CodeCatalogue::RoomTypes},
        {"room_feature", "catalogue_feature", CodeCatalogue::CodeBases},
        {"code_rmno", "catalogue_room", CodeCatalogue::Rooms},
        {"code_charge", "catalogue_charge", CodeCatalogue::Transactions, "arrange_code < '9%'"},
        {"code_pay", "catalogue_pay", CodeCatalogue::Transactions, "arrange_code > '9%'"},
        {"market_code", "catalogue_market", CodeCatalogue::CodeBases},
        {"src_code", "catalogue_source", CodeCatalogue::CodeBases},
        {"channel", "catalogue_channel", CodeCatalogue::CodeBases},
        {"code_rsv_type", "catalogue_rsv_type", CodeCatalogue::RsvTypes},
        {"rmchg_reason", "catalogue_move_reason", CodeCatalogue::CodeBases},
        {"code_reason", "catalogue_discount_reason", CodeCatalogue::Reasons},
        {"resrv_cancel", "catalogue_cancel_reason", CodeCatalogue::CodeBases},
        {"phone_grade", "catalogue_phone_grade", CodeCatalogue::CodeBases},
        {"code_interface_map", "catalogue_interface", CodeCatalogue::Interfaces},
    };
    return table;
}

QVariantList withoutRoomFees(QVariantList codes, const QString &option)
{
    QStringList hidden;
    for (const auto &code : option.split(u',', Qt::SkipEmptyParts))
        hidden << code.trimmed();
    codes.removeIf([&](const QVariant &row) { return hidden.contains(value(row, "code").toString()); });
    return codes;
}

namespace {

constexpr auto right = "sys!code";

// Who may not change codes is told so before they try, and whose they are.
QString noteOf(const QVariant &code)
{
    if (UserManager::checkAuth(right) != "1")
        return Language::text("catalogue_no_right");
    return value(code, "isGroup") == QVariant("T") ? Language::text("catalogue_of_group") : QString();
}

FormField note()
{
    auto *label = new QLabel;
    setLook(label, "muted");
    label->setWordWrap(true);
    return {"", nullptr, label,
            FieldRules{.text = noteOf, .wide = true, .shows = [label] { return !label->text().isEmpty(); }}};
}

FieldRules codeRules() { return FieldRules{.check = required("input_code"), .locks = {"saved"}}; }

QList<FormField> named(const char *noDescription = "input_descript")
{
    return {{"code", "code", new QLineEdit, codeRules()},
            {"descript", "descript", new QLineEdit, FieldRules{.check = required(noDescription)}},
            {"descriptEn", "descript_en", new QLineEdit}};
}

QList<FormField> ordered()
{
    return {{"listOrder", "rates_order", new CusNumericStepper}, {"isHalt", nullptr, new CheckBoxX("cm_halt_label")}};
}

const QList<GridColumn> codeColumns{
    {"code", "code", 90}, {"descript|descriptEn", "descript", 190}, {"isHalt", "cm_halt_label", 80, GridColumn::Tick}};

RoomNoOthDto roomOf(const QVariant &row)
{
    RoomNoOthDto room;
    room.roomNo = toRecord<RoomNo>(row);
    room.phoneExtno.extno = value(row, "extno").toString();
    room.phoneExtno.extnoLong = value(row, "extnoLong").toString();
    room.doorCardMap.lockNo = value(row, "lockNo").toString();
    return room;
}

// Ends an action that succeeded with a word that nobody has to answer.
Reply<> saying(const char *text, const Reply<> &done)
{
    return {UserManager::whileLoggedIn(), [=] {
                sayInPassing(Language::text(text));
                done();
            }};
}

// `remove` deletes the shown one.
template <class T>
Action<T> deleteAction(std::function<void(const T &, const Reply<> &)> remove, std::function<QString(const T &)> name)
{
    return {
        .caption = "delete_label",
        .icon = "delete",
        .works = [name](const T &code) { return !name(code).isEmpty(); },
        .right = right,
        .question =
            [name](const T &code) { return LanguageUtil::getMessage(Language::text("catalogue_delete"), name(code)); },
        .call = [remove = std::move(remove)](const T &code,
                                             const Done &done) { remove(code, saying("delete_successs", done)); }};
}

// The lock map names the card that opens the room now, which stays as the hotel has it.
void changeLock(const RoomNo &room, const QString &lockNo, const Reply<> &done)
{
    const auto change = [=](const std::optional<DoorcardMap> &known) {
        auto lock = known.value_or(DoorcardMap());
        lock.rmno = room.code;
        lock.building = room.building;
        lock.floor = room.floor;
        lock.lockNo = lockNo;
        DoorcardFacadeService::saveOrUpdateDoorCardMapByRmno(lock, {}, done, tellAndGoOn("door_lock_no", done));
    };
    DoorcardFacadeService::singalDoorcardRead(room.code, {UserManager::whileLoggedIn(), change},
                                              tellAndGoOn("door_lock_no", done));
}

void changeTelephone(const RoomNo &room, const QString &extno, const QString &extnoLong, const Reply<> &done)
{
    PhoneExtno telephone;
    telephone.rmno = room.code;
    telephone.extno = extno;
    telephone.extnoLong = extnoLong;
    telephone.extnoType = "A";
    telephone.siteName = QStringLiteral("客房");
    PhoneExtnoFacadeService::saveOrUpdatePhoneExtnoByRmno(telephone, {}, done, tellAndGoOn("extension_number", done));
}

// Rooms that are gone leave neither an extension nor a lock.
void clearRooms(QList<RoomNo> rooms, const Reply<> &done)
{
    if (rooms.isEmpty())
        return done();
    const auto room = rooms.takeFirst();
    const Reply<> next{UserManager::whileLoggedIn(), [=] { clearRooms(rooms, done); }};
    changeTelephone(room, "", "", {UserManager::whileLoggedIn(), [=] { changeLock(room, "", next); }});
}

void deleteRooms(const QVariantList &rows, const Reply<> &done)
{
    QList<RoomNo> rooms;
    for (const auto &row : rows)
        rooms << toRecord<RoomNo>(row);
    const Reply<> clear{UserManager::whileLoggedIn(), [=] { clearRooms(rooms, done); }};
    if (rooms.size() == 1)
        RoomFacadeService::deleteRoomNo(rooms[0], clear);
    else
        RoomFacadeService::deleteRoomNos(rooms, clear);
}

template <class T>
class PageOf : public CodePage
{
public:
    using Form = RecordForm<T>;
    struct Table
    {
        const char *list; // that the server defines; none where a method of its own answers the codes
        QList<FormField> (*fields)(const PageOf *page);
        std::function<void(const T &typed, const T &before, const Reply<> &saved)> save;
        QList<Action<T>> actions{};
        QList<GridColumn> columns = codeColumns;
        const char *identity = "code";
    };
    explicit PageOf(const Table &table)
        : list(new ListView(
              {.source = [this, code = table.list](const ListQuery &, const ListAnswer &answer) { ask(code, answer); },
               .columns = table.columns,
               .identity = QByteArray(table.identity).split('.').last().constData(),
               .severalSelected = std::is_same_v<T, RoomNoOthDto>}))
        , form(new Form(this, {.fields = QList<FormField>{note()} + table.fields(this),
                               .fresh = [this] { return fresh(); },
                               .addRight = right,
                               .editRight = right,
                               .actions = actionsOf(table),
                               .stored = storedOf(table),
                               .load = [](const QVariant &row, const auto &found) { found(codeOf(row)); },
                               .historyPart = std::is_same_v<T, RoomNoOthDto> ? "roomNo" : ""}))
    {
        form->follow(list);
        connect(form, &ActionList::refreshed, form->fields, &FieldTable::refresh); // shows the note of this record
        Row{noMargin, {list, 2}, {form->page(1), 3}}.attachTo(this);
    }

    void show(const CodeCatalogue &now) override
    {
        catalogue = &now;
        list->clear();
        form->show(T());
        form->fields->refresh();
        list->search();
    }
    void reload() override { list->reload(); }
    bool is(const char *code) const { return catalogue && qstrcmp(catalogue->code, code) == 0; }

private:
    // Rooms are deleted several at a time.
    QList<Action<T>> actionsOf(const Table &table)
    {
        auto actions = table.actions;
        if constexpr (std::is_same_v<T, RoomNoOthDto>)
            for (const bool isOne : {true, false}) {
                auto remove =
                    deleteAction<T>([this](const T &, const Reply<> &done) { deleteRooms(list->selected(), done); },
                                    [this](const T &) {
                                        QStringList rooms;
                                        for (const auto &row : list->selected())
                                            rooms << value(row, "code").toString();
                                        return rooms.join(QStringLiteral(", "));
                                    });
                if (!isOne)
                    remove.caption = "batch_delete";
                remove.shows = [this, isOne](const T &) { return (list->selected().size() < 2) == isOne; };
                actions << remove;
            }
        return actions;
    }
    Stored<T> storedOf(const Table &table) const
    {
        using Saved = typename Stored<T>::Saved;
        const auto find = [this, table](const T &one, const Reply<std::optional<T>> &now) {
            const auto key = value(QVariant::fromValue(one), table.identity);
            ask(table.list, Reply<Container>{this, [=](const Container &codes) {
                                                 for (const auto &row : codes.results)
                                                     if (const auto code = codeOf(row);
                                                         value(QVariant::fromValue(code), table.identity) == key)
                                                         return now(code);
                                                 now(std::nullopt);
                                             }});
        };
        const auto save = [table](const T &typed, const T &before, const Saved &saved) {
            table.save(typed, before, saying("comm_save_success", saved));
        };
        return {.find = find,
                .add = [save](const T &typed, const Saved &saved) { save(typed, T(), saved); },
                .change = save,
                .key = table.identity,
                .isSentUnchanged = std::is_same_v<T, RoomType>};
    }

    static T codeOf(const QVariant &row)
    {
        if constexpr (std::is_same_v<T, RoomNoOthDto>)
            return roomOf(row);
        else
            return toRecord<T>(row);
    }

    T fresh() const
    {
        T code;
        if constexpr (std::is_same_v<T, CodeBase>)
            code.parentCode = QString::fromLatin1(catalogue->code);
        if constexpr (std::is_same_v<T, CodeTransaction>) {
            code.codeTag = "0000";
            if (is("code_pay")) {
                code.arrangeCode = "98";
                code.catDept = code.catBal = "F";
            }
        }
        // The next one is often beside the last.
        if constexpr (std::is_same_v<T, RoomNoOthDto>) {
            const auto &last = form->shown().roomNo;
            code.roomNo.building = last.building;
            code.roomNo.floor = last.floor;
            code.roomNo.rmtype = last.rmtype;
            code.roomNo.rmclass = last.rmclass;
        }
        const HotelIds hotel;
        if constexpr (requires { code.hotelId; }) {
            code.hotelGroupId = hotel.group;
            code.hotelId = hotel.hotel;
        }
        return code;
    }

    void ask(const char *code, const ListAnswer &answer) const
    {
        if constexpr (std::is_same_v<T, CodeBase>) {
            CodeFacadeService::getCodeBaseByParentCodeGroup(QString::fromLatin1(catalogue->code), {}, answer);
        } else if constexpr (std::is_same_v<T, InterfaceMap>) {
            InterfaceMap example;
            const HotelIds hotel;
            example.hotelGroupId = hotel.group;
            example.hotelId = hotel.hotel;
            InterfaceMapFacadeService::listInterfaceMap(example, answer);
        } else if constexpr (std::is_same_v<T, CodeTransaction>) {
            FCommonFacadeService::listBySyslistMeta(
                {}, code, catalogue->condition,
                {this, [answer](const QVariantList &rows) {
                     answer(withoutRoomFees(rows, option("audit", "ta_code_for_room_fee")));
                 }});
        } else {
            FCommonFacadeService::listBySyslistMeta({}, code, catalogue->condition, answer);
        }
    }

    const CodeCatalogue *catalogue = nullptr; // the fields ask for it as soon as they are made
    ListView *const list;
    Form *const form;
};

// The same for all codes that the general destination keeps.
template <class T>
void saveCode(const T &typed, const T &before, const Reply<> &saved)
{
    (before.isNew() ? CodeFacadeService::saveCode : CodeFacadeService::updateCode)(QVariant::fromValue(typed), {},
                                                                                   saved);
}

template <class T>
Action<T> deleteCode()
{
    const auto name = [](const T &code) {
        if constexpr (std::is_same_v<T, CodeTransaction>)
            if (code.isGroup == u"T") // which only the group deletes
                return QString();
        return code.code;
    };
    return deleteAction<T>(
        [](const T &code, const Reply<> &done) { CodeFacadeService::deleteCode(QVariant::fromValue(code), {}, done); },
        name);
}

SuggestDataInput *codes(const char *list, const char *condition = "")
{
    return new SuggestDataInput(SuggestCodeDescript, serverList(list, condition));
}

QList<FormField> codeBaseFields(const PageOf<CodeBase> *page)
{
    const auto of = [page](const char *code) { return [page, code] { return page->is(code); }; };
    const auto flags = [] {
        QVariantList rows;
        for (const auto &[code, text] : {std::pair("HSE", "catalogue_flag_house"),
                                         {"COM", "catalogue_flag_free"},
                                         {"LON", "catalogue_flag_long"},
                                         {"HRS", "catalogue_flag_hours"}})
            rows << QVariantMap{
                {"code", code}, {"descript", Language::text(text)}, {"descriptEn", Language::text(text)}};
        return SuggestDatas(rows);
    };
    constexpr auto unknown = "catalogue_not_valid";
    return named() +
           QList<FormField>{
               {"flag", "market_flag_label", new SuggestDataInput(SuggestCodeDescript, flags),
                FieldRules{.unknown = unknown, .shows = of("market_code")}},
               {"codeCategory", "market_category_label",
                new SuggestDataInput(
                    SuggestMultCodeDescript,
                    [] { return SuggestDatas(LocalDBUtil::getCodeBaseByParentCode(StaticConst::RATECODE_CATEGROY)); }),
                FieldRules{.check = required("catalogue_no_category"), .unknown = unknown, .shows = of("market_code")}},
               {"codeCategory", "catalogue_source_group", new CodeBaseInput("src_cat"),
                FieldRules{.check = required("catalogue_no_group"), .unknown = unknown, .shows = of("src_code")}},
           } +
           ordered();
}

QList<FormField> roomTypeFields(const PageOf<RoomType> *)
{
    auto *name = new QLineEdit, *nameEn = new QLineEdit, *brief = new QLineEdit, *briefEn = new QLineEdit;
    // Until somebody shortens it.
    const auto follows = [](QLineEdit *whole, QLineEdit *brief) {
        return [whole, brief] { brief->setText(whole->text()); };
    };
    return QList<FormField>{
               {"code", "code", new QLineEdit, codeRules()},
               {"descript", "descript", name,
                FieldRules{.check = required("input_descript"), .edited = follows(name, brief)}},
               {"descriptEn", "descript_en", nameEn, FieldRules{.edited = follows(nameEn, briefEn)}},
               {"descriptShort", "descript_short", brief, FieldRules{.check = required("catalogue_no_short")}},
               {"descriptShortEn", "descript_shortEn", briefEn, FieldRules{.check = required("catalogue_no_short_en")}},
               {"rmclass", "room_class", codes("code_room_class", " a.is_halt = 'F' "),
                FieldRules{.check = required("catalogue_no_class"), .unknown = "catalogue_not_valid"}},
               {"rate", "price", new NumericTextinput}} +
           ordered();
}

void saveRoomType(const RoomType &typed, const RoomType &, const Reply<> &done)
{
    auto type = typed;
    type.codeType = "1";
    type.tag = "K";
    if (type.isGroup.isEmpty())
        type.isGroup = "F";
    const HotelIds hotel;
    const auto price = [type, done] {
        RatecodeFacadeService::updateRackRateCodeDetail(type.code, Num(type.rate.toDouble()), "1", {}, done,
                                                        tellAndGoOn("price", done));
    };
    RoomFacadeService::saveOrUpdateRoomTypeByPms(type, hotel.hotel, hotel.group, {UserManager::whileLoggedIn(), price});
}

void deleteRoomType(const RoomType &type, const Reply<> &done)
{
    const auto answered = [type, done](const QVariant &isUsed) {
        if (isUsed == QVariant(true))
            TheAlert::show(LanguageUtil::getMessage(Language::text("catalogue_type_used"), type.code));
        else
            RoomFacadeService::deleteRoomType(type, done);
    };
    RoomFacadeService::isRoomTypeUse(type, {UserManager::whileLoggedIn(), answered});
}

QList<FormField> transactionFields(const PageOf<CodeTransaction> *page)
{
    const auto pays = [page] { return page->is("code_pay"); };
    const auto charges = [page] { return page->is("code_charge"); };
    const auto field = [](const QByteArray &name, const char *caption, const char *catalogue, const char *missing,
                          const std::function<bool()> &shows) {
        return FormField{name, caption, new CodeBaseInput(catalogue),
                         FieldRules{.check = missing ? required(missing) : nullptr,
                                    .unknown = "catalogue_not_valid",
                                    .shows = shows}};
    };
    return named("catalogue_no_descript") +
           QList<FormField>{
               field("appScope", "applicable_scope", "userange", "catalogue_no_scope", {}),
               field("categoryCode", "cost_category", "revenue_category", "catalogue_no_charge_type", charges),
               field("catDept", "operating_department", "accnt_dept", "catalogue_no_department", charges),
               field("catPosting", "accounting_category", "posting_category", "catalogue_no_posting", charges),
               field("catBal", "balance_table", "balance_category", "catalogue_no_balance", charges),
               field("catSum", "performance_statistics", "production_category", "catalogue_no_production", charges),
               field("categoryCode", "pay_category", "payment_category", "catalogue_no_pay_type", pays),
               field("catPosting", "internal_code", "payment_flag", nullptr, pays),
               {"extraCategroy3", "catalogue_refund_code", codes("refund_code"), FieldRules{.shows = pays}},
               {"catDept", nullptr, new CheckBoxX("catalogue_bank_card"), FieldRules{.shows = pays}},
               {"catBal", nullptr, new CheckBoxX("catalogue_at_check_out"), FieldRules{.shows = pays}},
               {"isShow", nullptr, new CheckBoxX("is_show")},
           } +
           ordered();
}

// The hotel's journal follows its charges.
Reply<> thenJournal(const CodeTransaction &code, const Reply<> &done)
{
    if (code.arrangeCode.startsWith(u'9'))
        return done;
    return {UserManager::whileLoggedIn(), [code, done] {
                RepJourRuleFacadeService::updateRepJourRuleByCodeTransaction(
                    {}, code, done, tellAndGoOn("catalogue_report_rules", done));
            }};
}

Action<CodeTransaction> haltAction(bool halts)
{
    return {.caption = halts ? "catalogue_stop" : "start_use",
            .icon = halts ? "lock" : "unlock",
            .shows = [halts](const CodeTransaction &code) { return (code.isHalt == u"T") != halts; },
            .works = [](const CodeTransaction &code) { return !code.isNew(); },
            .right = right,
            .call =
                [halts](const CodeTransaction &shown, const Done &done) {
                    const auto told = saying(halts ? "catalogue_stopped" : "catalogue_started", done);
                    const auto halt = [=](const QVariantList &now) {
                        auto code = now.isEmpty() ? shown : toRecord<CodeTransaction>(now[0]);
                        code.isHalt = halts ? "T" : "F";
                        CodeFacadeService::updateCode(QVariant::fromValue(code), {}, thenJournal(code, told));
                    };
                    FCommonFacadeService::listBySyslistMeta({}, "transaction_code_yun",
                                                            sqlText(u"a.id = ?", {QVariant::fromValue(shown.id)}),
                                                            {UserManager::whileLoggedIn(), halt});
                }};
}

QList<FormField> roomFields(const PageOf<RoomNoOthDto> *)
{
    const auto field = [](const QByteArray &name, const char *caption, const char *list, const char *missing) {
        return FormField{name, caption, codes(list),
                         FieldRules{.check = required(missing), .unknown = "catalogue_not_valid"}};
    };
    auto *type = codes("list_rmtype_f");
    auto *clazz = new QLineEdit;
    setLocked(clazz, "type");
    const auto follow = [=] { clazz->setText(value(type->selectedItem(), "rmclass").toString()); };
    return {
        {"roomNo.code", "room_no", new QLineEdit, FieldRules{.check = required("write_roomno"), .locks = {"saved"}}},
        field("roomNo.building", "building", "building", "catalogue_no_building"),
        field("roomNo.floor", "floor", "floor", "catalogue_no_floor"),
        {"roomNo.rmtype", "room_type", type,
         FieldRules{.check = required("choise_house_type"), .unknown = "catalogue_not_valid", .edited = follow}},
        {"roomNo.rmclass", "room_class", clazz},
        {"roomNo.bedNum", "bed_num", new CusNumericStepper(1)},
        {"roomNo.feature", "catalogue_feature",
         new SuggestDataInput(SuggestMultCodeDescript, serverList("list_room_feature_f"))},
        {"phoneExtno.extno", "extension_number", new QLineEdit},
        {"phoneExtno.extnoLong", "catalogue_phone_long", new QLineEdit},
        {"doorCardMap.lockNo", "door_lock_no", new QLineEdit},
        {"roomNo.listOrder", "rates_order", new CusNumericStepper},
        {"roomNo.remark", "remark", new TextAreaCanEnter, FieldRules{.wide = true}}};
}

// The room first; its lock and its telephone follow where something of them has changed.
void saveRoom(const RoomNoOthDto &typed, const RoomNoOthDto &before, const Reply<> &done)
{
    auto room = typed;
    const HotelIds hotel;
    room.roomNo.hotelGroupId = hotel.group;
    room.roomNo.hotelId = hotel.hotel;
    room.roomNo.codeInner = room.roomNo.code;
    const auto place = [](const RoomNoOthDto &of) {
        return QStringList{of.doorCardMap.lockNo, of.roomNo.building, of.roomNo.floor};
    };
    const auto numbers = [](const RoomNoOthDto &of) {
        return QStringList{of.phoneExtno.extno, of.phoneExtno.extnoLong};
    };
    const bool hasNewLock = place(typed) != place(before); // each room has one, with a number or without
    const bool hasNewTelephone = numbers(typed) != numbers(before);
    const Reply<> lock{UserManager::whileLoggedIn(),
                       [=] { hasNewLock ? changeLock(room.roomNo, room.doorCardMap.lockNo, done) : done(); }};
    const Reply<> telephone{UserManager::whileLoggedIn(), [=] {
                                if (!hasNewTelephone)
                                    return lock();
                                changeTelephone(room.roomNo, room.phoneExtno.extno, room.phoneExtno.extnoLong, lock);
                            }};
    (before.roomNo.isNew() ? RoomFacadeService::saveRoomNo : RoomFacadeService::updateRoomNo)(room.roomNo, telephone);
}

// Says how many it will make before it makes them.
void addRooms(const Done &done)
{
    MultiAddRoomNoDto many;
    many.rmnoBegin = "01";
    auto *count = new QLabel;
    count->setWordWrap(true);
    const auto code = [](const QByteArray &name, const char *caption, const char *list, const char *missing) {
        return FormField{name, caption, codes(list),
                         FieldRules{.check = required(missing), .unknown = "catalogue_not_valid"}};
    };
    const auto fits = [](const QVariant &, const FieldTable &form) {
        MultiAddRoomNoDto typed;
        typed.rmnoBegin = form.text("rmnoBegin");
        typed.rmnoEnd = form.text("rmnoEnd");
        typed.rmnoFilter = form.text("rmnoFilter");
        return roomNumbers(typed).isEmpty() ? QStringLiteral("catalogue_rooms_none") : QString();
    };
    auto *dialog =
        new FormDialog("catalogue_rooms_add", many,
                       {code("building", "building", "building", "catalogue_no_building"),
                        code("floor", "floor", "floor", "catalogue_no_floor"),
                        code("rmtype", "room_type", "list_rmtype_f", "choise_house_type"),
                        {"rmnoPrefix", "catalogue_rooms_prefix", new QLineEdit},
                        {"rmnoBegin", "catalogue_rooms_from", new QLineEdit},
                        {"rmnoEnd", "catalogue_rooms_to", new QLineEdit, FieldRules{.check = fits, .beside = true}},
                        {"rmnoFilter", "catalogue_rooms_skip", new QLineEdit},
                        {"phonePrefix", "catalogue_phone_prefix", new QLineEdit},
                        {"doorPrefix", "catalogue_lock_prefix", new QLineEdit},
                        {"", nullptr, count, FieldRules{.wide = true}}},
                       [](const MultiAddRoomNoDto &many, const Done &made) {
                           const Reply<> done = made;
                           const auto opened = [done] {
                               RoomFacadeService::updateRoomStautsDep("opean", "", HotelIds().hotel, done,
                                                                      tellAndGoOn("house_status", done));
                           };
                           RoomFacadeService::updateMultiAddRoomNo(many, {}, {UserManager::whileLoggedIn(), opened});
                       });
    const auto tell = [dialog, count] {
        MultiAddRoomNoDto typed;
        dialog->fields->takeAll(typed);
        const auto numbers = roomNumbers(typed);
        count->setText(numbers.isEmpty()
                           ? QString()
                           : LanguageUtil::getMessage(Language::text("catalogue_rooms_count"), numbers.size(),
                                                      typed.rmnoPrefix + numbers.first() + QStringLiteral(" – ") +
                                                          typed.rmnoPrefix + numbers.last()));
    };
    QObject::connect(dialog->fields, &FieldTable::edited, dialog, tell);
    dialog->open(done);
}

template <class T>
QList<FormField> plainFields(const PageOf<T> *)
{
    return named() + ordered();
}

template <class T>
CodePage *plainPage(const char *list, QList<FormField> (*fields)(const PageOf<T> *) = plainFields<T>)
{
    return new PageOf<T>({list, fields, saveCode<T>, {deleteCode<T>()}});
}

QList<FormField> interfaceFields(const PageOf<InterfaceMap> *)
{
    return {
        {"bizpoint", "catalogue_point", new QLineEdit, FieldRules{.check = required("catalogue_no_point")}},
        {"intCode", "catalogue_interface_code", new QLineEdit, FieldRules{.check = required("catalogue_no_interface")}},
        {"argsList", "catalogue_arguments", new QLineEdit},
        {"isHalt", nullptr, new CheckBoxX("cm_halt_label")}};
}

} // namespace

CodePage *CodePage::make(CodeCatalogue::Kind kind)
{
    switch (kind) {
    case CodeCatalogue::CodeBases:
        return plainPage<CodeBase>(nullptr, codeBaseFields);
    case CodeCatalogue::RoomFloors:
        return plainPage<RoomFloor>("room_floor_yun");
    case CodeCatalogue::RsvTypes:
        return plainPage<CodeRsvType>("resrvType_code_yun");
    case CodeCatalogue::Reasons:
        return plainPage<CodeReason>("offerReason_code_yun");
    case CodeCatalogue::Transactions:
        return new PageOf<CodeTransaction>(
            {"transaction_code_yun",
             transactionFields,
             [](const CodeTransaction &typed, const CodeTransaction &before, const auto &saved) {
                 saveCode(typed, before, thenJournal(typed, saved));
             },
             {haltAction(true), haltAction(false), deleteCode<CodeTransaction>()}});
    case CodeCatalogue::RoomTypes:
        return new PageOf<RoomType>(
            {"roomType_code_yun",
             roomTypeFields,
             saveRoomType,
             {deleteAction<RoomType>(deleteRoomType, [](const RoomType &type) { return type.code; })}});
    case CodeCatalogue::Rooms:
        return new PageOf<RoomNoOthDto>({"roomNo_code_yun",
                                         roomFields,
                                         saveRoom,
                                         {{.caption = "catalogue_rooms_add",
                                           .icon = "add",
                                           .right = right,
                                           .call = [](const RoomNoOthDto &, const Done &done) { addRooms(done); }}},
                                         {{"code", "room_no", 76},
                                          {"rmtype", "room_type", 87},
                                          {"floor", "floor", 55},
                                          {"building", "building", 78}},
                                         "roomNo.code"});
    case CodeCatalogue::Interfaces:
        return new PageOf<InterfaceMap>({nullptr,
                                         interfaceFields,
                                         [](const InterfaceMap &typed, const InterfaceMap &, const auto &saved) {
                                             InterfaceMapFacadeService::saveOrUpdateInterfaceMap(typed, saved);
                                         },
                                         {deleteAction<InterfaceMap>(
                                             [](const InterfaceMap &map, const Reply<> &done) {
                                                 InterfaceMapFacadeService::deleteInterfaceMap(map, done);
                                             },
                                             [](const InterfaceMap &map) { return map.bizpoint; })},
                                         {{"bizpoint", "catalogue_point", 120},
                                          {"intCode", "catalogue_interface_code", 120},
                                          {"isHalt", "cm_halt_label", 80, GridColumn::Tick}},
                                         "id"});
    }
    return nullptr;
}
