#include "practice_hotel.h"

#include "base/program/config.h"
#include "base/timer.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/login.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/emergency_plan.h"
#include "local/codes/code_tables.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "remote/amf.h"
#include "remote/compress.h"
#include "remote/http.h"
#include "remote/remote.h"
#include "remote/remote_conn.h"

#include <QTemporaryDir>
#include <QTest>

// The remote methods that are needed for the login and the first calls. The client declares them elsewhere.
constexpr Remote<std::optional<UserDto>(LoginAppDto, QString)> loginAppById{"ssoAppFacadeService", "loginAppById",
                                                                            WithoutSession};
constexpr Remote<SessionDto(SessionDto)> resetSession{"ssoAppFacadeService", "resetSession", WithoutSession};
constexpr Remote<bool(QString)> unlockAPP{"superSystemFacadeService", "unlockAPP", WithoutSession};
constexpr Remote<QString(QVariantMap)> openAccount{"accountSubFacade", "openAccount"};
constexpr Remote<QByteArray(QVariant)> listCompressedCache{"codeCacheFacadeService", "listCompressedCache"};
constexpr Remote<QVariantList(HotelIds, QString, QString)> listBySyslistMeta{"superFCommonFacadeService",
                                                                             "listBySyslistMeta"};
constexpr Remote<QVariantMap(HotelIds)> statReserve1{"fMasterFacadeService", "statReserve1"};

class HotelTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    Fault fault;

    // Calls a method and waits for the reply. After an error, the result is empty and `fault` is set.
    template <class Answer, class... Types, class... Arguments>
    Answer callMethod(const Remote<Answer(Types...)> &method, const Arguments &...arguments)
    {
        Answer answer{};
        bool done = false;
        fault = {};
        method(arguments..., {this, [&](const Answer &got) { answer = got, done = true; }},
               {this, [&](const Fault &got) { fault = got, done = true; }});
        if (!QTest::qWaitFor([&] { return done; }, 60000))
            QTest::qFail("no answer", __FILE__, __LINE__);
        return answer;
    }

    QVariant callMethod(const QString &method, const QVariantList &arguments)
    {
        QVariant answer;
        bool done = false;
        fault = {};
        RemoteCall call;
        call.destination = method.section('.', 0, 0);
        call.operation = method.section('.', 1);
        call.arguments = arguments;
        call.successCallback = Callback<QVariant>{this, [&](const QVariant &got) { answer = got, done = true; }};
        call.failureCallback = {this, [&](const Fault &got) { fault = got, done = true; }};
        Service::send(call);
        if (!QTest::qWaitFor([&] { return done; }, 60000))
            QTest::qFail("no answer", __FILE__, __LINE__);
        return answer;
    }

    QString postForm(const QString &path, const Http::FormData &fields = {})
    {
        QString text;
        bool done = false;
        Http::postForm(QUrl(hotel->address() + path), fields,
                       {this, [&](const Http::Response &answer) { text = answer.text(), done = true; }});
        if (!QTest::qWaitFor([&] { return done; }, 60000))
            QTest::qFail("no answer", __FILE__, __LINE__);
        return text;
    }

    QString fetchLoginToken(const QString &user, const QString &password, const QString &locale = "en_US")
    {
        return postForm("varomivo/loginCenter", {{"userName", user},
                                                 {"password", password},
                                                 {"typeCode", "PRACTICE"},
                                                 {"type", "LOGIN_TYPE_HOTEL"},
                                                 {"pwdMod", "0"},
                                                 {"flex.messaging.request.language", locale}});
    }

    std::optional<UserDto> logIn(const QString &user)
    {
        LoginAppDto login;
        login.token = fetchLoginToken(user, "mivo");
        login.mac = "0A1B2C3D4E5F";
        login.computerName = "DESK";
        login.ip = "10.0.0.7";
        return callMethod(loginAppById, login, QString("1"));
    }

private Q_SLOTS:
    void initTestCase()
    {
        hotel = std::make_unique<PracticeHotel>(temporaryFolder.filePath("hotel.db"));
        QVERIFY(hotel->listen(0));
        RemoteConn::setEndpoint(hotel->address() + "varomivo/messagebroker/amf");
        Service::hotelIdsProvider = [] { return HotelIds(groupId, hotelId); };
        Service::session_invalid = false;
    }
    void init()
    {
        if (hotel->sessions.isEmpty())
            logIn("LIN");
    }

    void wrongLoginIsRefusedWithReason_data()
    {
        QTest::addColumn<QString>("user");
        QTest::addColumn<QString>("password");
        QTest::addColumn<QString>("locale");
        QTest::addColumn<QString>("reason");
        QTest::addRow("wrong password") << "LIN"
                                        << "Mivo"
                                        << "en_US"
                                        << "The user or the password is wrong";
        QTest::addRow("SQL as user name") << "' or 1 --"
                                          << "mivo"
                                          << "zh_CN"
                                          << "用户名或密码不正确";
        QTest::addRow("inactive user") << "WU"
                                       << "mivo"
                                       << "en_US"
                                       << "This user is inactive";
    }
    void wrongLoginIsRefusedWithReason()
    {
        QFETCH(QString, user);
        QFETCH(QString, password);
        QFETCH(QString, locale);
        QTEST(fetchLoginToken(user, password, locale).section("faultCode=1;faultDetail=", 1), "reason");
    }

    void validPasswordLogsIn()
    {
        QVERIFY(!callMethod(loginAppById, LoginAppDto{}, QString("1")));
        const auto login = logIn("LIN");
        QVERIFY(login && login->user && login->workStation);
        QCOMPARE(login->hotel->descriptEn, "Lakeside Practice Hotel");
        QCOMPARE(login->workStation->computerInfo, "DESK[10.0.0.7]");
        QCOMPARE(login->bizDate.date(), QDate::currentDate());
        QVERIFY(login->authCode.split(',').contains("recept!fit!ci"));
        QVERIFY(!login->authCode.contains("sys!code"));
        QCOMPARE(callMethod(openAccount, QVariantMap{{"cashier", 2}}), "登录成功");
        QVERIFY(callMethod(openAccount, QVariantMap{{"cashier", 7}}) != "登录成功");
    }

    void onlyChangedCodeTablesAreSent()
    {
        const auto changedTables = [&](const QVariant &knownVersions) {
            return amf::decode(SimpleBytesCompress::uncompress(callMethod(listCompressedCache, knownVersions)))
                .value.toMap();
        };
        const auto allTables = changedTables({});
        QCOMPARE(allTables.size(), 2 * codeTableTypes().size());
        QVariantMap knownVersions;
        for (const auto *table : codeTableTypes())
            knownVersions.insert(table->wireName, value(allTables["time." + table->wireName], "modifyDatetime"));
        QCOMPARE(changedTables(knownVersions).size(), 0);
        QTest::qWait(2);
        hotel->database.run("update sys_option set set_value = 'T' where item = 'resrveSimple'");
        QCOMPARE(changedTables(knownVersions).keys(),
                 QStringList({"com.ostrel.entity.SysOption", "time.com.ostrel.entity.SysOption"}));
    }

    void listsAreFilteredByCondition_data()
    {
        QTest::addColumn<QString>("list");
        QTest::addColumn<QString>("condition");
        QTest::addColumn<int>("rows"); // number of rows; -1 if the condition is rejected
        QTest::addRow("no condition") << "list_rmtype_f"
                                      << "" << 6;
        QTest::addRow("table alias") << "list_company_f"
                                     << " and a.sys_cat = 'C' and ((a.valid_begin IS NULL || NOW() >= a.valid_begin))"
                                     << 4;
        QTest::addRow("quoted text") << "list_company_f"
                                     << "b.name = 'O''Brien || Co'" << 0;
        QTest::addRow("set of codes") << "list_ratecode_f"
                                      << "FIND_IN_SET(a.code, 'RACK,CORP')" << 2;
        QTest::addRow("lower case") << "ListMemberCard"
                                    << "c.card_no = 'v80001'" << 1;
        QTest::addRow("digit in a number") << "findMasterAr_f"
                                           << "t.arno like '%3%'" << 1;
        QTest::addRow("dates")
            << "list_ratecode_detail_f"
            << "a.code = 'RACK' and a.rmtype = 'SK' and a.date >= now() and a.date < datetime(now(), '+3 days')" << 3;
        QTest::addRow("other tables are refused") << "list_rmtype_f"
                                                  << "code in (select hash from password)" << -1;
        QTest::addRow("unknown list") << "no_such_list"
                                      << "" << -1;
    }
    void listsAreFilteredByCondition()
    {
        QFETCH(QString, list);
        QFETCH(QString, condition);
        QFETCH(int, rows);
        const auto answer = callMethod(listBySyslistMeta, list, condition);
        QCOMPARE(fault.faultString.isEmpty() ? int(answer.size()) : -1, rows);
        const auto page = callMethod("superFCommonFacadeService.findBizObjBySyslistMetaCode",
                                     {groupId, hotelId, list, "1", "20", condition});
        QCOMPARE(fault.faultString.isEmpty() ? int(value(page, "results").toList().size()) : -1, rows);
    }
    void everyListCanBeRead()
    {
        QFile file(":/lists.sql");
        QVERIFY(file.open(QFile::ReadOnly));
        const auto lists = QString::fromUtf8(file.readAll()).split("\n-- ").sliced(1);
        for (const auto &list : lists) {
            const auto code = list.section(u'\n', 0, 0);
            callMethod(listBySyslistMeta, code, QString("1=1"));
            QVERIFY2(fault.faultString.isEmpty(), qPrintable(code + ": " + fault.faultString));
        }
    }

    void homeScreenQueriesReturnData_data()
    {
        const auto today = QDate::currentDate().toString(Qt::ISODate);
        QTest::addColumn<QVariantList>("arguments");
        QTest::addColumn<QString>("field"); // a field of the result, or of its first row
        QTest::addColumn<QVariant>("content");
        const auto addRow = [](const char *method, const QVariantList &arguments, const char *field,
                               const QVariant &content) { QTest::newRow(method) << arguments << field << content; };
        addRow("fMasterFacadeService.statReserve1", {groupId, hotelId}, "stat2", 9);
        addRow("fMasterFacadeService.listReserve1", {groupId, hotelId, {}, 1, -1, 2, {}}, "totalRows", 9);
        addRow("fMasterFacadeService.findByMasterId", {groupId, hotelId, 10002}, "masterBase.rmno", "202");
        addRow("fRoomFacadeService.selectRoomIndex", {groupId, hotelId}, "rmno", 3);
        addRow("fRoomFacadeService.selectRoomTypeIndex", {groupId, hotelId, -1}, "rmno", 18);
        addRow("fRoomFacadeService.selectCodeRateCodeCategoryIndex", {groupId, hotelId}, "names", "R");
        addRow("fRoomFacadeService.selectCodeRateRmtypeIndex", {groupId, hotelId, 0}, "names", "标准大床房");
        addRow("fRoomFacadeService.findHouseStatus", {{}, today, groupId, hotelId}, "value1", "60");
        addRow("fRoomFacadeService.findRoomStaClass", {groupId, hotelId}, "width", 80);
        addRow("fAccountFacade.findPreAccountInfo", {10002}, "", "500.00,1,0.00,0,490.00,990.00");
        addRow("accountCashierLogFacadeService.findOpenCashierStatus", {groupId, hotelId, "LIN"}, "", true);
        addRow("fAlarmClockFacadeService.findAlarmClockEffective", {groupId, hotelId, ""}, "header", "叫醒");
        addRow("messageLocatorFacadeService.auditMessageNotConvey", {groupId, hotelId}, "sta", "I");
        addRow("asyncMessageFacadeService.getMessagesByDate", {groupId, hotelId, {}}, "header", "交接");
        addRow("superSystemFacadeService.findSearchCondition", {"O'Brien"}, "lm.rmno", {});
        addRow("userAuthTempFacadeService.findUserAuthByCode", {"act!adjust"}, "authFlag", "1");
        addRow("fMasterFacadeService.danceOnTheRoof", {}, "fault", "fMasterFacadeService.danceOnTheRoof");
    }
    void homeScreenQueriesReturnData()
    {
        QFETCH(QVariantList, arguments);
        QFETCH(QString, field);
        QFETCH(QVariant, content);
        auto answer = callMethod(QTest::currentDataTag(), arguments);
        if (field == "fault") {
            QVERIFY2(fault.faultString.contains(content.toString()), "the error must name the unknown method");
            return;
        }
        QVERIFY2(fault.faultString.isEmpty(), qPrintable(fault.faultString));
        if (answer.typeId() == QMetaType::QVariantList)
            answer = answer.toList().value(0);
        QCOMPARE((field.isEmpty() ? answer : value(answer, field.toLatin1())).toString(), content.toString());
    }

    // Numbers may be formatted differently from the typed text, and names can be typed in Latin letters.
    void searchIgnoresFormatting_data()
    {
        QTest::addColumn<QString>("field"); // the search field of a list; empty for the quick search
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("found");
        const auto row = [](const char *field, const char *typed, const char *found) {
            QTest::addRow("%s: %s", field, typed) << field << typed << found;
        };
        row("", "１３９ ０００１－０００２", "10002");
        row("", "p5010005", "10005");
        row("", "10101", "10101");
        row("", "r10101", "10101");
        row("", "R10108", "10108 10003");            // the group comes before its rooms
        row("", "zhangqiuyue", "10001 10102 10006"); // the booker, her guest, and one who has left
        row("", "201", "10001");                     // the previous guest of the room isn't found
        row("", "305", "10015");
        row("", "501", "10021 10013"); // the main guest comes first
        row("", "+86 139 0001 0101", "10101");
        row("", "lindqvist", "10005 10105"); // includes a guest who arrives after the night audit
        row("", "%", "");
        row("", " - ", "");
        row("gname", "ZHANG qiu", "10102");
        row("rsvNo", "10102", "10102");
        row("gname", "-", "10103");
        row("rsvNo", "-", "");
        row("mobile", "139-0001 0102", "10102");
    }
    void searchIgnoresFormatting()
    {
        QFETCH(QString, field);
        QFETCH(QString, typed);
        hotel->database.runAll("update master_guest set mobile = '139 0001-0002' where id = 10002;"
                               "update master_base set rsv_man = 'Zhang Qiuyue' where id = 10102;"
                               "update master_guest set name2 = 'Zhang Qiuyue' where id = 10006;"
                               "update master_guest set name = '-' where id = 10103;"
                               "update master_base set rsv_no = 'R10108' where id = 10003;"
                               "update master_base set rmno = '201' where id = 10006;"
                               "update master_base set rmno = '501', master_id = 10021 where id = 10013;"
                               "update master_base set sta = 'N', arr = datetime(arr, '-1 day') where id = 10105");
        const auto rows =
            field.isEmpty()
                ? value(callMethod("superSystemFacadeService.findSearchCondition", {typed}), "lm").toList()
                : value(callMethod("fMasterFacadeService.listReserve1",
                                   {groupId, hotelId, QVariantMap{{field, typed}, {"rsvClass", "F"}}, 1, 0, 11, {}}),
                        "results")
                      .toList();
        QStringList found;
        for (const auto &stay : rows)
            // In the results of a search, the number of the stay follows a letter.
            found << (field.isEmpty() ? value(stay, "id").toString().mid(1) : value(stay, "accnt").toString());
        QTEST(found.join(u' '), "found");
    }

    // The first page contains the newest stays, or follows the sort order that the user has selected.
    void pagesAreSorted()
    {
        const auto firstStay = [this](const QVariant &sorting) {
            return value(callMethod("fMasterFacadeService.listReserve1", {groupId, hotelId, {}, 1, 5, 12, sorting}),
                         "results")
                .toList()
                .value(0);
        };
        const auto highest = [this](const char *column) {
            return hotel->database.queryValue(
                QStringLiteral("select max(%1) from front_desk where sta in ('I', 'O', 'S')").arg(column));
        };
        QCOMPARE(value(firstStay({}), "arr"), highest("arr"));
        const auto stayWithHighestBalance = firstStay(" 1=1 order by a.charge-a.pay desc");
        QCOMPARE(value(stayWithHighestBalance, "charge").toDouble() - value(stayWithHighestBalance, "pay").toDouble(),
                 highest("charge - pay").toDouble());
    }

    void incompleteRecordsAreRejected_data()
    {
        QTest::addColumn<QString>("method");
        QTest::addColumn<QVariantList>("arguments");
        QTest::addColumn<QString>("reason");
        const QVariantMap line{{"accnt", 10002}, {"taCode", "9000"}, {"pay", 5}};
        auto lineWithUnknownField = line;
        lineWithUnknownField["colour"] = "red";
        QTest::addRow("null in a statement") << "fAccountFacade.updateTaremark" << QVariantList{1, {}} << "null";
        QTest::addRow("null as a text") << "fAccountFacade.scanAndCharge" << QVariantList{line, {}} << "null";
        QTest::addRow("unknown field") << "fAccountFacade.saveAccount" << QVariantList{lineWithUnknownField}
                                       << "colour";
    }
    void incompleteRecordsAreRejected()
    {
        QFETCH(QString, method);
        QFETCH(QVariantList, arguments);
        QFETCH(QString, reason);
        callMethod(method, arguments);
        QVERIFY2(fault.faultString.contains(reason), qPrintable(fault.faultString));
    }

    // Because of the option ReadOnly, the client would send this call again if its reply is lost.
    void changeByRepeatableCallIsRejected()
    {
        constexpr Remote<QString(QVariantMap)> repeatableOpenAccount{"accountSubFacade", "openAccount", ReadOnly};
        callMethod("superSysOptionFacadeService.findBizDate", {}); // leaves a connection that the next call reuses
        callMethod(repeatableOpenAccount, QVariantMap{{"cashier", 2}});
        QVERIFY2(fault.faultString.contains("readonly"), qPrintable(fault.faultString));
    }

    // The server sets the user and ignores the one in the record.
    void recordIsSavedWithLoggedInUser()
    {
        const auto line =
            callMethod("fAccountFacade.saveAccount",
                       {QVariantMap{{"accnt", 10002}, {"taCode", "9000"}, {"pay", 5}, {"createUser", "ZHOU"}}});
        QCOMPARE(hotel->database.queryValue("select create_user || ' ' || hotel_id from account where id = ?", {line}),
                 "LIN 9");
        hotel->database.run("delete from account where id = ?", {line});
    }

    void changesToMissingRecordsAreRejected()
    {
        const auto today = QDateTime::currentDateTime();
        for (const auto &[call, arguments] :
             {std::pair("fRoomFacadeService.updateRoomSta", QVariantList{"999", "D"}),
              {"fRoomFacadeService.saveRoomStaTMP", {"999", "01", ""}},
              {"fRoomFacadeService.saveRoomStaOS", {"999", today, today.addDays(1), "OOO", "12", ""}}}) {
            callMethod(call, arguments);
            QVERIFY2(fault.kind == Fault::Business, call);
        }
        const auto cleanRoom = hotel->database.queryValue("select code from room_no where room_sta = 'R'");
        callMethod("fRoomFacadeService.updateRoomStaTMPForCancel", {cleanRoom, "D"}); // there is no temporary state
        QCOMPARE(hotel->database.queryValue("select room_sta from room_no where code = ?", {cleanRoom}), "R");

        const auto printer = hotel->database.upsert("bill_printer", {{"billCode", "205"}});
        callMethod("billFacadeService.deleteData", {QVariantMap{{"id", printer}}});
        QVERIFY(hotel->database.queryValue("select 1 from bill_printer where id = ?", {printer}).isNull());
    }

    void rentalsAndVouchersAreFoundByStay()
    {
        // The guest in one of two linked rooms has borrowed an item. It is found through the other room.
        const auto linkedRoom =
            hotel->database.queryRows("select id, link_id from master_base where link_id > 0 and id <> link_id")
                .value(0);
        hotel->database.run("insert into rental(accnt, sta) values (?, 'I')", {value(linkedRoom, "id")});
        const QVariantMap query{{"accnt", value(linkedRoom, "link_id")}, {"sta", "I"}};
        QCOMPARE(callMethod("rentalFacadeService.countRental", {false, query}).toInt(), 0);
        QCOMPARE(callMethod("rentalFacadeService.countRental", {true, query}).toInt(), 1);
        callMethod("rentalFacadeService.returnRentals", {true, query});
        QCOMPARE(callMethod("rentalFacadeService.countRental", {true, query}).toInt(), 0);

        // The server returns the next voucher number, and the next payment gets this number.
        const auto nextVoucher =
            value(callMethod("superSystemFacadeService.findSysExtraId", {groupId, hotelId, "TANO"}), "posCur").toInt() +
            1;
        const auto line =
            callMethod("fAccountFacade.updateAccountTano", {hotel->database.queryValue("select max(id) from account")});
        QCOMPARE(value(line, "taNo").toString().mid(6).toInt(), nextVoucher);

        // The initial data also contains a settlement for each guest who has already left.
        const auto departedGuest =
            hotel->database.queryValue("select id from master_base where sta = 'O' and charge > 0");
        QCOMPARE(callMethod("fAccountFacade.listAccountClose", {departedGuest}).toList().size(), 1);

        // A reservation with a room number is cancelled and then restored. It gets the same room again.
        const auto reservedRoom =
            hotel->database.queryRows("select rsv_id, rmno from master_base where sta = 'R' and rmno <> ''").value(0);
        const auto isReserved = [&] {
            return hotel->database
                .queryValue("select 1 from master_base where rmno = ? and sta = 'R'", {value(reservedRoom, "rmno")})
                .toBool();
        };
        callMethod("fMasterFacadeService.cancelResrv", {groupId, hotelId, value(reservedRoom, "rsv_id")});
        QVERIFY(!isReserved());
        callMethod("fMasterFacadeService.recoverResrv", {groupId, hotelId, value(reservedRoom, "rsv_id")});
        QVERIFY(isReserved());
    }

    void correctedGuestDataReachesProfile()
    {
        // A corrected document number also changes the guest's profile.
        const auto guest =
            hotel->database.queryRows("select id, profile_id from master_guest where profile_id > 0").value(0);
        hotel->database.run("update master_guest set id_no = 'P7' where id = ?", {value(guest, "id")});
        QCOMPARE(hotel->database.queryValue("select id from guest_base where id_no = 'P7'"),
                 value(guest, "profile_id"));
        // A corrected name also changes the guest's profile, unless the profile already has a different name.
        const auto renameGuest = [&](const char *name) {
            hotel->database.run("update master_guest set name = ? where id = ?", {name, value(guest, "id")});
            return hotel->database.queryValue("select name from guest_base where id = ?", {value(guest, "profile_id")});
        };
        QCOMPARE(renameGuest("Nora Berg"), "Nora Berg");
        hotel->database.run("update guest_base set name = 'Nora Holm' where id = ?", {value(guest, "profile_id")});
        QCOMPARE(renameGuest("Nora Beck"), "Nora Holm");
        // The type of the document changes together with its number. The profile isn't changed, because the document
        // may belong to another person.
        hotel->database.run("update master_guest set id_no = 'P8', id_code = 'X' where id = ?", {value(guest, "id")});
        QCOMPARE(hotel->database.queryValue("select count(*) from guest_base where id_no = 'P8'"), 0);
        // The document numbers of two guests who share a room were mixed up, and are corrected.
        hotel->database.run("update master_base set master_id = 10010 where id = 10022");
        const auto idNoOfFirstGuest = hotel->database.queryValue("select id_no from master_guest where id = 10010");
        const auto idNoOfSecondGuest = hotel->database.queryValue("select id_no from master_guest where id = 10022");
        hotel->database.run("update master_guest set id_no = ? where id = 10010", {idNoOfSecondGuest});
        hotel->database.run("update master_guest set id_no = ? where id = 10022", {idNoOfFirstGuest});
        const auto guestsWithMatchingProfile = [&] {
            return hotel->database.queryValue(
                "select count(*) from master_guest g join guest_base b on b.id = g.profile_id and "
                "b.id_no = g.id_no and b.name = g.name join guest_link_base l on l.id = b.id and "
                "l.mobile = g.mobile where g.id in (10010, 10022)");
        };
        QCOMPARE(guestsWithMatchingProfile(), 2);
        // The first guest's number was entered for the second one, and is then corrected.
        hotel->database.run("update master_guest set id_no = '', profile_id = 0 where id in (10010, 10022)");
        for (const auto &[id, number] : {std::pair(10022, "P5"), {10010, "P5"}, {10022, ""}})
            hotel->database.run("update master_guest set id_no = ? where id = ?", {number, id});
        QCOMPARE(guestsWithMatchingProfile(), 1);
        hotel->database.run("update master_guest set id_no = 'P6' where id = 10022");
        QCOMPARE(guestsWithMatchingProfile(), 2);
        // Guests without a document number have no profile.
        hotel->database.run("update master_guest set id_no = '' where id in (10010, 10022)");
        hotel->database.run("insert into guest_base(name, id_no) select name, '' from master_guest where id = 10010");
        hotel->database.run("update master_guest set id_no = 'P9' where id = 10010");
        QCOMPARE(hotel->database.queryValue(
                     "select count(*) from guest_base b join master_guest g on g.id = 10010 and g.name = "
                     "b.name where b.id_no = ''"),
                 1);
    }

    // If there is a profile with the document number, a new stay is linked to it, even if the number is entered later.
    void returningGuestIsFoundByDocument()
    {
        const auto guestField = [&](const char *field, const QVariant &guest) {
            return hotel->database.queryValue(QStringLiteral("select %1 from master_guest where id = ?").arg(field),
                                              {guest});
        };
        const auto addGuest = [&](const char *number) {
            return hotel->database.queryValue(
                "insert into master_guest(name, id_no, mobile) values ('Ida Again', ?, '555') returning id", {number});
        };
        const auto profile = guestField("profile_id", addGuest("P55x"));
        QVERIFY(profile.toInt() > 0);
        hotel->database.run("update guest_type set vip = '2' where guest_id = ?", {profile});
        QCOMPARE(guestField("profile_id || ' ' || vip", addGuest("P55X")), profile.toString() + " 2");
        const auto guestWithoutDocument = addGuest("");
        QCOMPARE(guestField("profile_id", guestWithoutDocument), 0);
        hotel->database.run("update master_guest set id_no = 'P55X' where id = ?", {guestWithoutDocument});
        QCOMPARE(guestField("profile_id || ' ' || vip", guestWithoutDocument), profile.toString() + " 2");
        const auto searchResult = [&](const char *name) {
            const auto rows =
                callMethod("guestInfoFacadeService.findByGuestSearchDtoMIVO", {QVariantMap{{"name", name}}}).toList();
            return rows.size() == 1 ? value(rows[0], "id").toString() + ' ' + value(rows[0], "mobile").toString() : "";
        };
        QCOMPARE(searchResult("Ida"), profile.toString() + " 555");
        callMethod("guestInfoFacadeService.deleteGuestProfile", {profile});
        QCOMPARE(searchResult("Ida"), "0 555");
        QCOMPARE(searchResult("潘北辰"), "20002 13900020002"); // this guest has a profile but no stay yet
        QVERIFY(guestField("profile_id", addGuest("P55X")).toInt() > profile.toInt());
    }

    // A returning guest has a new mobile number or passport. Numbers of other people don't reach the profile.
    void newNumbersOfReturningGuestReachProfile_data()
    {
        QTest::addColumn<QVariantMap>("stay");
        QTest::addColumn<QVariantMap>("guest");
        QTest::addColumn<QString>("profile");
        const QString unchanged("13900020001 P5550001");
        QTest::newRow("new numbers") << QVariantMap() << QVariantMap{{"mobile", "555"}, {"idNo", "P44"}} << "555 P44";
        QTest::newRow("no number") << QVariantMap() << QVariantMap{{"mobile", ""}, {"idNo", ""}} << unchanged;
        QTest::newRow("another document")
            << QVariantMap() << QVariantMap{{"idCode", "03"}, {"idNo", "P44"}} << unchanged;
        QTest::newRow("passport of another guest") << QVariantMap() << QVariantMap{{"idNo", "p5550003"}} << unchanged;
        QTest::newRow("guest with the same name")
            << QVariantMap()
            << QVariantMap{{"mobile", "555"}, {"idNo", "P44"}, {"birth", QDate(1990, 1, 1).startOfDay()}} << unchanged;
        QTest::newRow("booker's number") << QVariantMap{{"rsvMan", "Ann"}, {"mobile", "555"}}
                                         << QVariantMap{{"mobile", "555"}} << unchanged;
        QTest::newRow("company's number")
            << QVariantMap{{"companyId", 2}} << QVariantMap{{"mobile", "13900030002"}} << unchanged;
        QTest::newRow("number on the member's card")
            << QVariantMap() << QVariantMap{{"mobile", "13900020002"}, {"idNo", "990101197911050336"}}
            << "13900020001 990101197911050336";
    }
    void newNumbersOfReturningGuestReachProfile()
    {
        QFETCH(QVariantMap, stay);
        QFETCH(QVariantMap, guest);
        QFETCH(QString, profile);
        hotel->database.run("update guest_base set id_no = 'P5550001' where id = 20001");
        hotel->database.run("update guest_link_base set mobile = '13900020001' where id = 20001");
        stay.insert({{"rmno", "506"},
                     {"rmtype", "ST"},
                     {"ratecode", "RACK"},
                     {"arr", QDateTime::currentDateTime()},
                     {"dep", QDateTime::currentDateTime().addDays(1)}});
        QVariantMap savedGuest{{"profileId", 20001}, {"name", "杨建国"}, {"idCode", "02"}, {"idNo", "P5550001"}};
        savedGuest.insert(guest);
        const auto saved =
            callMethod("fMasterFacadeService.saveWalkIn",
                       {groupId, hotelId, QVariantMap{{"masterBase", stay}, {"masterGuest", savedGuest}}});
        QVERIFY2(value(saved, "masterBase.id").toInt() > 0, qPrintable(fault.faultString));
        hotel->database.run("update master_base set sta = 'D' where id = ?", {value(saved, "masterBase.id")});
        QCOMPARE(hotel->database.queryValue(
                     "select mobile || ' ' || id_no from guest_base join guest_link_base using (id) where id = 20001"),
                 profile);
    }

    void walkInIsSaved()
    {
        const QVariantMap stay{
            {"masterBase", QVariantMap{{"rmno", "210"},
                                       {"rmtype", "AC"},
                                       {"ratecode", "RACK"},
                                       {"packages", "BF1"},
                                       {"realRate", 388},
                                       {"negoRate", 388},
                                       {"arr", QDateTime::currentDateTime()},
                                       {"dep", QDateTime::currentDateTime().addDays(2)}}},
            {"masterGuest", QVariantMap{{"name", "O'Neil"}}},
            {"masterLiveList", QVariantList{QVariantMap{{"masterBase", QVariantMap{{"rmno", "210"}}},
                                                        {"masterGuest", QVariantMap{{"name", "何"}}}}}}};
        callMethod("fMasterFacadeService.saveWalkIn", {groupId, hotelId, stay});
        QCOMPARE(fault.kind, Fault::Business); // the room is occupied
        hotel->database.run("update master_base set sta = 'O' where rmno = '210'");

        const auto saved = callMethod("fMasterFacadeService.saveWalkIn", {groupId, hotelId, stay});
        const auto id = value(saved, "masterBase.id");
        QVERIFY2(id.toInt() > 0, qPrintable(fault.faultString));
        QCOMPARE(value(saved, "masterBase.masterId"), id);
        QCOMPARE(value(saved, "masterBase.sta"), "I");
        const auto sharer = value(saved, "masterLiveList").toList().value(0);
        QCOMPARE(value(sharer, "masterGuest.name"), "何");
        QCOMPARE(value(sharer, "masterBase.rmno"), "210");
        QCOMPARE(callMethod("fMasterFacadeService.listRsvRate", {groupId, hotelId, id, "AC", "RACK"}).toList().size(),
                 2);

        // Guests who arrive before 6:00 have breakfast on the same day.
        QCOMPARE(hotel->database.queryValue("select count(*) from meal_today where accnt = ?", {id.toString()}),
                 int(QTime::currentTime() < QTime(6, 0)));

        QVERIFY(
            callMethod("fAccountFacade.saveAccount", {QVariantMap{{"accnt", id}, {"taCode", "9000"}, {"pay", 500.5}}})
                .toInt() > 0);
        QCOMPARE(callMethod("fAccountFacade.findPreAccountInfo", {id}), "500.50,1,0.00,0,-500.50,0.00");
        QCOMPARE(value(callMethod("fAccountFacade.listAccountByAccntWithPage", {id, true, true, 0, 100}), "totalRows"),
                 1);

        hotel->database.run("update business_day set biz_date = datetime(biz_date, '-2 days')");
        PracticeHotel reopenedHotel(temporaryFolder.filePath("hotel.db"));
        QCOMPARE(reopenedHotel.businessDate().date(), QDate::currentDate());
        const auto departure =
            reopenedHotel.database.queryValue("select dep from master_base where id = ?", {id}).toDateTime();
        QVERIFY2(departure.date() == QDate::currentDate().addDays(4),
                 "the departure must move together with the business date");
    }

    void uploadedFilesAreStored()
    {
        const QByteArray picture("\x89PNG\r\n\r\n--\0x", 13);
        QByteArray id, downloadedFile;
        Http::postFile(QUrl(hotel->address() + "varomivo/fileupload?a=1&serviceName=MasterGuest"), "guest.png", picture,
                       {this, [&](const Http::Response &answer) { id = answer.body; }});
        QTRY_VERIFY(id.toInt() > 0);
        Http::get(QUrl(hotel->address() + "varomivo/filedownload?id=" + id),
                  {this, [&](const Http::Response &answer) { downloadedFile = answer.body; }});
        QTRY_COMPARE(downloadedFile, picture);

        // The first character of a company's flags is the number of its files, or "*" if there are more than nine.
        for (const auto &[files, flag] : {std::pair("1", "1"), {"9", "9"}, {"10", "*"}}) {
            callMethod("superCompanyProfileFacadeService.updateExtraFlag", {"1", "1", files, groupId, hotelId});
            QCOMPARE(hotel->database.queryValue("select substr(extra_flag, 1, 1) from company_type where id = 1"),
                     flag);
        }
    }

    void lostSessionIsResumed()
    {
        const auto login = logIn("LIN");
        QVERIFY(!callMethod(statReserve1).isEmpty());
        postForm("practice/lose-sessions");
        callMethod(statReserve1);
        QVERIFY(fault.isSessionLost());
        SessionDto session;
        session.userId = login->user->id.toString();
        QCOMPARE(callMethod(resetSession, session).bizDateStr, login->bizDateStr);
        QVERIFY(!callMethod(unlockAPP, QString("wrong")));
        callMethod(statReserve1);
        QVERIFY2(fault.isSessionLost(), "the session must stay locked until the password is typed");
        QVERIFY(callMethod(unlockAPP, QString("mivo")));
        QVERIFY(!callMethod(statReserve1).isEmpty());
    }

    void emergencyListsAreServed()
    {
        setStorageFolder(temporaryFolder.path());
        LoadConfig::load();
        StaticVar::setServerUrl(hotel->address());
        UserManager::setToken("any");
        UserManager::setLoginReply(*logIn("LIN"));
        EncryptedLocalStoreUtil::setItem(EmergencyPlanUtil::getEmergency_treatment("PRACTICE", false), "5");
        const auto path = EmergencyPlanUtil::archivePath("PRACTICE", false);
        EmergencyPlanUtil::getInstance().start();
        TimerUtil::timer()->start(0); // simulates the next tick of the timer
        QTRY_VERIFY(QFile::exists(path));
        TimerUtil::timer()->stop();
        EmergencyPlanUtil::getInstance().stop();
        const auto lists = EmergencyPlanUtil::decryptoFile(path);
        QCOMPARE(EmergencyPlanUtil::titleOfListFile(lists.names().value(0)), "当前在住客人清单");
        QVERIFY(lists.content("ol_sql_a.sql.csv")->contains("204,"));
        QVERIFY(!lists.content("OL_SQL_A.sql.csv"));

        QFile file(path);
        QVERIFY(file.open(QFile::ReadWrite));
        QVERIFY2(!file.readAll().contains("204,"), "the emergency lists must be encrypted");
        LoadConfig::emergencyGuestListDecryptionKey[0] = 'x';
        QVERIFY(EmergencyPlanUtil::decryptoFile(path).names().isEmpty());
        LoadConfig::load();
        file.resize(file.size() / 32 * 16); // half of the file; its encryption uses blocks of 16 bytes
        QVERIFY(EmergencyPlanUtil::decryptoFile(path).names().isEmpty());
    }

    void englishHotelHasEnglishData()
    {
        const auto file = temporaryFolder.filePath("english.db");
        isEnglishHotel = true;
        PracticeHotel(file).database.run("update guest_base set remark = 'mine' where name = 'Yang Jianguo'");
        isEnglishHotel = false;
        PracticeHotel hotel(file); // opens the existing database
        QVERIFY(!hotel.database.queryRows("select 1 from guest_base where remark = 'mine'").isEmpty());
        QCOMPARE(hotel.database.queryValue(
                     "select group_concat(text) from (select name as text from master_guest union select "
                     "name from guest_base union select name from member union select rsv_man from "
                     "master_base union select header || body from async_message union select header || "
                     "body from alarm_clock union select content from message_locator union select "
                     "descript from room_type) where text glob "
                     "'*[一-龥]*'"),
                 QVariant());
        hotel.database.run("update master_base set remark = 'late' where id = (select min(id) from master_base)");
        QCOMPARE(hotel.database.queryValue("select group_concat(descript) from change_log"), "Remark");
        // The names of countries stay Chinese, because document readers return them in Chinese.
        QCOMPARE(hotel.database.queryValue("select code from code_country where descript = '美国'"), "US");
    }

    void simulatedFailuresAreApplied_data()
    {
        QTest::addColumn<Fault::Kind>("kind");
        QTest::addRow("fail") << Fault::UnexpectedServerError;
        QTest::addRow("refuse") << Fault::Business;
        QTest::addRow("cut") << Fault::Transport;
        QTest::addRow("garbage") << Fault::Transport;
        QTest::addRow("error") << Fault::Transport;
    }
    void simulatedFailuresAreApplied()
    {
        QFETCH(Fault::Kind, kind);
        postForm(QString("practice/trouble?call=statReserve1&kind=") + QTest::currentDataTag());
        callMethod(statReserve1);
        QCOMPARE(fault.kind, kind);
        QVERIFY(!callMethod(statReserve1).isEmpty());
    }
};

QTEST_GUILESS_MAIN(HotelTest)
#include "hotel.moc"
