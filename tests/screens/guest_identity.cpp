#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/member/member_service.h"
#include "hotel/stay/new_stay_defaults.h"
#include "peers/hotel_fixture.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/room_guests.h"
#include "ui/fields/inputs.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/the_alert.h"

#include <QApplication>
#include <QLineEdit>
#include <QPushButton>

// The user may enter name, document number, member card and document in any order.
class GuestIdentityTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    QWidget window;
    std::unique_ptr<ShownStay> stay;
    std::unique_ptr<QWidget> form;
    RoomGuests *guests = nullptr;
    DocumentScanner *scanner = nullptr;
    QLineEdit *numberField = nullptr;
    int shownGuest = 0;

    void open(const FMasterDto &record, RoomGuests::Options ways = {})
    {
        form = std::make_unique<QWidget>(&window);
        stay = std::make_unique<ShownStay>();
        ways.applyInput = [] {};
        ways.currentGuest = [this] { return shownGuest; };
        shownGuest = 0;
        scanner = new DocumentScanner;
        scanner->setParent(form.get());
        guests = new RoomGuests(form.get(), *stay, scanner, ways);
        numberField = new QLineEdit(form.get());
        guests->attachFields(numberField, new CardNumberInput(form.get()), [this] { return shownGuest; });
        form->show();
        stay->replace(record);
    }
    MasterGuest &person() { return guests->at(shownGuest).masterGuest; }
    void name(const QString &typed)
    {
        person().name = typed;
        guests->handleNameEdited(shownGuest);
    }
    void typeNumber(const QString &typed)
    {
        person().idNo = typed;
        Q_EMIT numberField->editingFinished();
    }
    void scanDocument(const ScannedGuest &document)
    {
        scanner->click();
        Q_EMIT scanner->documentScanned(document);
    }
    static ScannedGuest document(const char *name, const char *idNo)
    {
        ScannedGuest document;
        document.name = name;
        document.idType = "02";
        document.idNo = idNo;
        return document;
    }
    static QPushButton *button(const char *caption)
    {
        for (auto *widget : QApplication::allWidgets())
            if (auto *button = qobject_cast<QPushButton *>(widget);
                button && button->isVisible() && button->text() == Language::text(caption))
                return button;
        return nullptr;
    }
    // Clicks `answer` in a question that appears. Returns whether the form may be saved.
    bool trySave(const char *answer = nullptr)
    {
        bool isAllowed = false;
        guests->confirm({form.get(), [&] { isAllowed = true; }});
        return QTest::qWaitFor(
            [&] {
                if (auto *pressed = answer && !isAllowed ? button(answer) : nullptr)
                    pressed->click();
                return isAllowed;
            },
            60000);
    }
    void waitUntilSettled() { QTest::qWait(300); }
    static FMasterDto knownStay(const char *sta, const QString &name, const QString &idNo)
    {
        auto stay = DataUtil::generateInitFMasterDto();
        stay.masterBase.id = stay.masterBase.masterId = 7;
        stay.masterBase.rsvId = 6;
        stay.masterBase.sta = sta;
        stay.masterGuest.name = name;
        stay.masterGuest.idCode = "02";
        stay.masterGuest.idNo = idNo;
        stay.masterGuest.sex = "1";
        stay.masterGuest.nation = "SG";
        stay.masterGuest.mobile = "13800001111";
        if (idNo.isEmpty())
            return stay;
        stay.masterGuest.profileId = 31;
        stay.masterGuest.birth = QDate(1980, 1, 2).startOfDay();
        return stay;
    }

private Q_SLOTS:
    void initTestCase()
    {
        hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        QVERIFY(fetchCodes());
        hotel->store.run("insert into member(id, name, id_code, id_no, sex, nation, mobile, birth) values "
                         "(90, 'Li Wei', '02', 'P900', '2', 'CN', '13900009999', '1990-05-06 00:00:00')");
        hotel->store.run("insert into member_card(card_no, inner_card_no, member_id) values ('V90', 90, 90)");
        hotel->store.run("insert into guest_base(id, name, sex, birth, race, nation, id_code, id_no) values (30001, "
                         "'Wang Xiaoming', '1', '1970-01-01 00:00:00', 'HU', 'MY', '02', 'P300')");
        hotel->store.run("insert into guest_link_base(id, mobile) values (30001, '13900003000')");
        hotel->store.run("insert into guest_type(guest_id, hotel_id, sys_cat, sta) select 30001, max(hotel_id), 'N', "
                         "'I' from guest_type");
        window.resize(600, 300);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
    }
    void cleanup()
    {
        for (auto *widget : QApplication::topLevelWidgets())
            if (widget != &window)
                widget->close();
        form.reset();
        stay.reset();
    }

    // The card belongs to the guest whose name was just typed.
    void cardAfterTypedNameNeedsNoConfirmation_data()
    {
        QTest::addColumn<bool>("isRead");
        QTest::addRow("read") << true;
        QTest::addRow("number is typed") << false;
    }
    void cardAfterTypedNameNeedsNoConfirmation()
    {
        QFETCH(bool, isRead);
        NoticeBar bar(&window);
        open(knownStay(StaySta::IN_HOUSE.data(), "Zhang San", "P100"));
        name("Li Wei");
        if (isRead)
            guests->applyCard(guests->at(0), *callAndWait(CardFacadeService::findPersonWithCardByCardNo,
                                                          QStringLiteral("V90"), QString("F")));
        else
            guests->applyCard(guests->at(0), "self", "V90");
        waitUntilSettled();
        QCOMPARE(guests->at(0).masterBase.memberNo, "V90");
        QCOMPARE(person().name + person().idNo + person().mobile, "Li WeiP90013900009999");
        QVERIFY(!(person().profileId.orZero() > 0));
        QVERIFY(person().birth.date() != QDate(1980, 1, 2));
        QVERIFY(trySave());
    }

    void misreadCharacterKeepsDocumentData()
    {
        auto record = DataUtil::generateInitFMasterDto();
        record.masterGuest.name = "Main";
        record.masterGuest.sex = "1";
        record.masterGuest.nation = "SE";
        record.masterGuest.race = "HA";
        open(record, {.isOneLinePerGuest = true});
        QVERIFY(guests->add());
        shownGuest = 1;
        ScannedGuest document;
        document.name = "KIM YUNA";
        document.idType = "02";
        document.idNo = "M12O45678";
        document.sex = "2";
        document.country = "KR";
        document.race = "CX";
        document.birth = QDate(1991, 2, 3);
        scanDocument(document);
        waitUntilSettled();
        QCOMPARE(person().name + person().sex + person().nation, "KIM YUNA2KR");
        typeNumber("M12045678");
        waitUntilSettled();
        QVERIFY(trySave());
        QCOMPARE(person().name + person().idNo + person().sex + person().nation + person().race,
                 "KIM YUNAM120456782KRCX");
        QCOMPARE(person().birth.date(), document.birth);
    }

    // If another guest is typed after the form was reopened from the tray, none of the data is kept.
    void guestFromTrayKeepsData()
    {
        auto record = DataUtil::generateInitFMasterDto();
        record.isTray = true;
        record.masterGuest.name = "Main";
        auto sharer = knownStay(StaySta::IN_HOUSE.data(), "KIM YUNA", "M12045678");
        sharer.masterBase.id = 0;
        sharer.masterBase.memberNo = "V90";
        record.masterLiveList = {sharer};
        open(record, {.isOneLinePerGuest = true});
        shownGuest = 1;
        waitUntilSettled();
        QVERIFY(trySave());
        QCOMPARE(person().sex + person().nation + person().mobile, "1SG13800001111");
        name("Ben Berg");
        typeNumber("P200");
        waitUntilSettled();
        QVERIFY(trySave());
        QCOMPARE(person().name + person().idNo + person().mobile + guests->at(1).masterBase.memberNo, "Ben BergP200");
        QVERIFY(!(person().profileId.orZero() > 0));
    }

    void correctedBookerNameKeepsBooker()
    {
        open(knownStay(StaySta::RESERVED.data(), "Wang Fan", "P100"),
             {.checksInOnSave = true, .isMultiRoomBooker = [](const QString &name) { return name == "Wang Fan"; }});
        waitUntilSettled();
        name("Wang Fang");
        waitUntilSettled();
        QVERIFY(trySave("noLabel"));
        QCOMPARE(person().name + person().idNo + person().mobile, "Wang FangP10013800001111");
        QCOMPARE(person().profileId.orZero(), 31.);
    }

    void guestReplacesBookerWithoutConfirmation()
    {
        open(knownStay(StaySta::RESERVED.data(), "Wang Fan", "P100"),
             {.checksInOnSave = true, .isMultiRoomBooker = [](const QString &name) { return name == "Wang Fan"; }});
        waitUntilSettled();
        name("Ben Berg");
        waitUntilSettled();
        QVERIFY(trySave());
        QCOMPARE(person().name + person().idNo + person().mobile, "Ben Berg");
    }

    // Two guests had each other's document number, also on the server.
    void swappedNumbersCanBeCorrected_data()
    {
        QTest::addColumn<bool>("isRead");
        QTest::addRow("typed") << false;
        QTest::addRow("read") << true;
    }
    void swappedNumbersCanBeCorrected()
    {
        QFETCH(bool, isRead);
        auto record = knownStay(StaySta::IN_HOUSE.data(), "Ben Berg", "P301");
        auto sharer = knownStay(StaySta::IN_HOUSE.data(), "Wang Xiaoming", "P300");
        sharer.masterBase.id = 8;
        sharer.masterGuest.mobile = "13800002222";
        sharer.masterGuest.birth = QDate(1990, 1, 2).startOfDay();
        record.masterLiveList = {sharer};
        open(record);
        const auto correct = [&](const char *name, const char *number, const QDate &birth) {
            ScannedGuest document;
            document.name = name;
            document.idType = "02";
            document.idNo = number;
            document.birth = birth;
            isRead ? scanDocument(document) : this->typeNumber(number);
            waitUntilSettled();
        };
        correct("BERG BEN", "P300", QDate(1990, 1, 2));
        shownGuest = isRead ? 0 : 1;
        correct("WANG XIAOMING", "P301", QDate(1980, 1, 2));
        QVERIFY(trySave());
        const auto summaryOf = [this](int guest) {
            const auto &person = guests->at(guest).masterGuest;
            return person.name.toLower() + person.idNo + person.mobile;
        };
        QCOMPARE(summaryOf(0), isRead ? "berg benP30013800001111" : "ben bergP30013800001111");
        QCOMPARE(summaryOf(1), "wang xiaomingP30113800002222");
    }

    void bothSwappedNumbersMustBeCorrected()
    {
        const auto inHouse = hotel->store.cell("select max(id) from master_base where sta = 'I'");
        hotel->store.run("update master_guest set id_no = 'P302' where id = " + inHouse.toString());
        auto record = knownStay(StaySta::IN_HOUSE.data(), "Ben Berg", "P301");
        auto sharer = knownStay(StaySta::IN_HOUSE.data(), "Cy Cole", "P302");
        sharer.masterBase.id = inHouse.toDouble();
        record.masterLiveList = {sharer};
        open(record);
        typeNumber("P302");
        waitUntilSettled();
        QCOMPARE(QByteArray(guests->validateGuest(0).text), "number_of_sharer");
        shownGuest = 1;
        typeNumber("P301");
        waitUntilSettled();
        QCOMPARE(guests->validateGuest(0).field, nullptr);
    }

    void documentGoesToGuestOfSameName()
    {
        auto record = knownStay(StaySta::RESERVED.data(), "Mr Berg", "");
        auto sharer = knownStay(StaySta::RESERVED.data(), "Kim Yuna", "");
        sharer.masterBase.id = 8;
        record.masterLiveList = {sharer};
        open(record);
        QSignalSpy came(guests, &RoomGuests::guestScanned);
        scanDocument(document("KIM YUNA", "M12045678"));
        QCOMPARE(came.value(0).value(0), 1);
        QCOMPARE(person().name + person().idNo + person().mobile, "Mr Berg13800001111");
        shownGuest = 1;
        scanDocument(document("BERG BEN", "P200"));
        QCOMPARE(person().name + person().idNo, "KIM YUNAM12045678");
        QCOMPARE(guests->at(0).masterGuest.idNo + guests->at(0).masterGuest.mobile, "P20013800001111");

        // Both guests match by a part of their names, and neither has a document yet.
        record.masterLiveList[0].masterGuest.name = "Ms Kim";
        open(record);
        scanDocument(document("KIM YUNA", "M12045678"));
        scanDocument(document("BERG BEN", "P200"));
        QCOMPARE(person().name + person().idNo + person().mobile, "BERG BENP20013800001111");
        QCOMPARE(guests->at(1).masterGuest.name, "KIM YUNA");

        // A brother and a sister with the same family name.
        record.masterGuest.name = "李先生";
        record.masterLiveList[0].masterGuest.name = "李女士";
        open(record);
        auto sister = document("李娜", "990101198803121226");
        sister.idType = "01";
        scanDocument(sister);
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "李先生李娜");

        // Another guest's document was read by mistake, while the second guest is still expected.
        record.masterGuest.name = "Kim Yuna";
        record.masterLiveList[0].masterGuest.name = "Lee Jun";
        open(record);
        scanDocument(document("BERG BEN", "P200"));
        scanDocument(document("KIM YUNA", "M12045678"));
        button("yesLabel")->click();
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "KIM YUNALee Jun");

        // The booked name has a wrong character of the same sound.
        record.masterGuest.name = "张伟";
        record.masterLiveList[0].masterGuest.name = "陈晶";
        open(record);
        scanDocument(document("张伟", "P200"));
        scanDocument(document("陈静", "P201"));
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "张伟陈静");

        // The first guest was typed, and the second one has only an empty line.
        open(knownStay(StaySta::IN_HOUSE.data(), "Zhang San", "P100"));
        QVERIFY(guests->add());
        scanDocument(document("BERG BEN", "P200"));
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "Zhang SanBERG BEN");

        // Twins have the same birthday, and their names may differ in one character.
        open(DataUtil::generateInitFMasterDto());
        scanDocument(document("王晓明", "P200"));
        scanDocument(document("王晓亮", "P201"));
        button("add_one_house")->click();
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "王晓明王晓亮");
    }

    // The document may belong to another guest who joins the first one.
    void replacingGuestWithNumberNeedsConfirmation_data()
    {
        QTest::addColumn<QByteArray>("sta");
        QTest::addColumn<bool>("isRead");
        QTest::addRow("guest in house") << QByteArray(StaySta::IN_HOUSE.data()) << false;
        QTest::addRow("reserved guest") << QByteArray(StaySta::RESERVED.data()) << false;
        QTest::addRow("typed") << QByteArray() << false;
        QTest::addRow("read") << QByteArray() << true;
    }
    void replacingGuestWithNumberNeedsConfirmation()
    {
        QFETCH(QByteArray, sta);
        QFETCH(bool, isRead);
        const auto begin = [&] {
            open(sta.isEmpty() ? DataUtil::generateInitFMasterDto() : knownStay(sta, "Zhang San", "P100"));
            if (isRead)
                scanDocument(document("Zhang San", "P100"));
            else if (sta.isEmpty()) {
                name("Zhang San");
                typeNumber("P100");
            }
            person().mobile = "13800001111";
        };
        begin();
        scanDocument(document("ZHANG SAN", "P101")); // a new document of the same guest
        QCOMPARE(person().idNo + person().mobile, "P10113800001111");
        for (const auto &[answer, there] :
             {std::pair("yesLabel", "BERG BEN"), {"add_one_house", "Zhang San, BERG BEN"}}) {
            begin();
            scanDocument(document("BERG BEN", "P200"));
            QCOMPARE(person().name + person().mobile, "Zhang San13800001111");
            button(answer)->click();
            QStringList names;
            for (int i = 0; i < guests->count(); ++i)
                names << guests->at(i).masterGuest.name;
            QCOMPARE(names.join(", "), there);
        }
        // A document that is scanned without a request also needs a decision.
        NoticeBar bar(&window);
        begin();
        Q_EMIT scanner->documentScanned(document("BERG BEN", "P200"));
        QTRY_VERIFY(button("add_one_house"));
        QTest::qWait(500); // a new question ignores clicks at first
        button("add_one_house")->click();
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "Zhang SanBERG BEN");
    }

    // The user may overlook the notice about the document. Without a decision, the guest wouldn't be registered.
    void unassignedDocumentBlocksSave()
    {
        NoticeBar bar(&window);
        for (const auto &[answer, guestsThere] : {std::pair("add_one_house", 3), {"noLabel", 1}}) {
            open(DataUtil::generateInitFMasterDto());
            scanDocument(document("KIM YUNA", "M12045678"));
            for (const auto *idNo : {"P200", "P201"}) {
                Q_EMIT scanner->documentScanned(document("BERG BEN", idNo));
                QTRY_VERIFY(button("add_one_house"));
                removeScanNotice();
            }
            QVERIFY(trySave(answer));
            QCOMPARE(guests->count(), guestsThere);
        }
        // An unchanged reservation can't be checked in without the decision either.
        open(knownStay(StaySta::RESERVED.data(), "KIM YUNA", "M12045678"));
        QSignalSpy asked(stay.get(), &ShownStay::saveRequested);
        bool isAllowed = false;
        stay->runWhenSaved({form.get(), [&] { isAllowed = true; }});
        QVERIFY(std::exchange(isAllowed, false) && !stay->isChanged());
        Q_EMIT scanner->documentScanned(document("BERG BEN", "P200"));
        QTRY_VERIFY(button("add_one_house"));
        removeScanNotice();
        stay->runWhenSaved({form.get(), [&] { isAllowed = true; }});
        QVERIFY(!isAllowed && asked.count() == 1);
        // Leaving the form shows a notice. After returning, the user is asked again.
        Q_EMIT stay->screenClosed();
        QTRY_VERIFY(NoticeBar::hasNotice("unreadP200"));
        QVERIFY(trySave("yesLabel") && !NoticeBar::hasNotice("unreadP200"));
        QCOMPARE(person().name, "BERG BEN");
        // Leaving a new form must close its question.
        open(DataUtil::generateInitFMasterDto());
        scanDocument(document("KIM YUNA", "M12045678"));
        auto busy = TypeAhead::pauseInput(form.get());
        Q_EMIT scanner->documentScanned(document("BERG BEN", "P200"));
        Q_EMIT stay->screenClosed();
        busy.reset();
        QTRY_VERIFY(NoticeBar::hasNotice("unreadP200"));
        QVERIFY(!NoticeBar::hasNotice("document"));
        // A name typed in other letters, or with another form of the first name, is the same guest.
        for (const auto &[typed, read] : {std::pair("Xie Fei", "谢飞"), {"Bill Gray", "GRAY WILLIAM"}}) {
            open(DataUtil::generateInitFMasterDto());
            name(typed);
            person().mobile = "13800002222";
            Q_EMIT scanner->documentScanned(document(read, "P200"));
            QTRY_VERIFY(button("add_one_house"));
            removeScanNotice();
            QVERIFY(trySave("yesLabel"));
            QCOMPARE(person().name + QString::number(guests->count()), read + QString("1"));
        }
        // A scanned document doesn't replace a typed guest while another step is shown.
        open(DataUtil::generateInitFMasterDto());
        name("Bill Gray");
        form->hide();
        Q_EMIT scanner->documentScanned(document("BERG BEN", "P200"));
        QTRY_VERIFY(button("add_one_house"));
        QCOMPARE(person().name, "Bill Gray");
        // The document belongs to the guest whose name was overwritten, and who now shares the room.
        open(knownStay(StaySta::IN_HOUSE.data(), "Zhang San", "P100"));
        name("Zhou Min");
        Q_EMIT scanner->documentScanned(document("ZHANG SAN", "P101"));
        QTRY_VERIFY(button("add_one_house"));
        removeScanNotice();
        QVERIFY(trySave("add_one_house"));
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "Zhou MinZHANG SAN");
        // A second passport in the same name belongs to the same guest.
        open(DataUtil::generateInitFMasterDto());
        scanDocument(document("KIM YUNA", "M12045678"));
        Q_EMIT scanner->documentScanned(document("KIM YUNA", "M30099999"));
        QTRY_VERIFY(button("yesLabel"));
        QVERIFY(trySave());
        // The user has already discarded this document.
        open(knownStay(StaySta::IN_HOUSE.data(), "KIM YUNA", "M12045678"));
        Q_EMIT scanner->documentScanned(document("BERG BEN", "P200"));
        QTRY_VERIFY(button("add_one_house"));
        scanDocument(document("BERG BEN", "P200"));
        QTRY_VERIFY(button("cancelLabel"));
        QTest::qWait(500);
        button("cancelLabel")->click();
        QTRY_VERIFY(!button("add_one_house"));
        QVERIFY(trySave());
        // If the document is scanned during the save, the question appears after it.
        open(DataUtil::generateInitFMasterDto());
        scanDocument(document("KIM YUNA", "M12045678"));
        Q_EMIT scanner->documentScanned(document("BERG BEN", "P200"));
        const auto saved = knownStay(StaySta::IN_HOUSE.data(), "KIM YUNA", "M12045678");
        guests->handleSaved(saved);
        stay->replace(saved);
        QTRY_VERIFY(button("yesLabel") && !button("add_one_house"));
        QTest::qWait(500); // a new question ignores clicks at first
        button("yesLabel")->click();
        QCOMPARE(guests->count(), 2);
    }

    // If the user cancels the question, the notice is shown again, even if it was closed before.
    void documentQuestionReplacesNotice()
    {
        NoticeBar bar(&window);
        const auto cancels = [&] {
            guests->confirm({form.get(), [] { QFAIL("went on"); }});
            QVERIFY(QTest::qWaitFor([] { return button("cancelLabel"); }) && !NoticeBar::hasNotice("document"));
            button("cancelLabel")->click();
            QVERIFY(NoticeBar::hasNotice("document"));
        };
        open(DataUtil::generateInitFMasterDto());
        scanDocument(document("KIM YUNA", "M12045678"));
        Q_EMIT scanner->documentScanned(document("BERG BEN", "P200"));
        QTRY_VERIFY(NoticeBar::hasNotice("document"));
        cancels();
        removeScanNotice();
        cancels();
        QTest::qWait(500); // a new question ignores clicks at first
        button("add_one_house")->click();
        QCOMPARE(guests->count(), 2);
        QVERIFY(trySave());
    }

    // The document may be the booker's, or belong to a guest who is expected in the next room.
    void documentDuringCheckInNeedsConfirmation()
    {
        const RoomGuests::Options ways{
            .findRoomSwitch = [](const ScannedGuest &document, const QString &) -> std::function<void()> {
                return document.name == u"KIM MINA" ? [] {} : std::function<void()>();
            },
            .isSequentialScan = true};
        for (const auto &[name, answer, there] : {std::tuple("KIM MINA", "", "Lake Tours"),
                                                  {"BERG BEN", "yesLabel", "BERG BEN"},
                                                  {"BERG BEN", "add_one_house", "Lake Tours, BERG BEN"}}) {
            open(knownStay(StaySta::RESERVED.data(), "Lake Tours", ""), ways);
            auto *question = TheAlert::show("Under this name?");
            Q_EMIT scanner->documentScanned(document(name, "P200"));
            auto busy = TypeAhead::pauseInput(form.get());
            question->dismiss();
            guests->keepNamedGuests();
            QVERIFY(trySave(*answer ? answer : nullptr));
            QStringList names;
            for (int i = 0; i < guests->count(); ++i)
                names << guests->at(i).masterGuest.name;
            QCOMPARE(names.join(", "), there);
            busy.reset();
        }
    }

    void languageFollowsCountryOfNewGuest()
    {
        auto passport = document("BERG BEN", "P200");
        passport.country = "US";
        const auto fresh = DataUtil::generateInitFMasterDto();
        auto sold = knownStay(StaySta::IN_HOUSE.data(), "", "");
        sold.masterGuest.nation = "CN";
        auto booked = knownStay(StaySta::RESERVED.data(), "Lake Tours", ""), regular = booked;
        booked.masterGuest.language = "";
        regular.masterGuest.name = "Ben Berg";
        regular.masterGuest.language = "K";
        for (const auto &[stay, language] : {std::pair(fresh, "E"), {sold, "E"}, {booked, "E"}, {regular, "K"}}) {
            open(stay);
            QVERIFY(!this->stay->isChanged());
            scanDocument(passport);
            QCOMPARE(person().name + person().language, QString("BERG BEN") + language);
        }
        // If only the name was known, the nationality is entered at check-in, and sets the language.
        auto named = knownStay(StaySta::RESERVED.data(), "Ben Berg", "");
        named.masterGuest.nation = named.masterGuest.language = "";
        open(named);
        person().nation = "US";
        guests->handleCountryEdited(0);
        QCOMPARE(person().language, "E");
        // A language that the user has chosen is kept, but not copied to a sharer.
        open(fresh);
        person().language = "K";
        scanDocument(passport);
        QVERIFY(guests->add());
        shownGuest = 1;
        name("陈静");
        person().nation = "CN";
        guests->handleCountryEdited(1);
        QCOMPARE(guests->at(0).masterGuest.language + person().language, "KC");
    }

    // A guest who is added to a foreigner's room starts with the document type "passport", which accepts any number.
    void nationalIdNumberIsValidated()
    {
        open(knownStay(StaySta::IN_HOUSE.data(), "Ben Berg", "P301"));
        QVERIFY(guests->add());
        shownGuest = 1;
        person().sex = "2";
        name("陈静");
        typeNumber("990101198803121220"); // the correct last digit is 6
        QTRY_COMPARE(QByteArray(guests->validateGuest(1).text), "card_no_exception");
    }

    // The user isn't asked whether the card belongs to another guest of the same name.
    void scannedCardCorrectsBirthDate()
    {
        open(DataUtil::generateInitFMasterDto());
        name("陈静");
        typeNumber("990101198803211226"); // the correct day is the 12th
        waitUntilSettled();
        auto card = document("陈静", "990101198803121226");
        card.idType = "01";
        card.birth = QDate(1988, 3, 12);
        scanDocument(card);
        QCOMPARE(person().idNo + QString::number(guests->count()), "9901011988031212261");
        QCOMPARE(person().birth.date(), card.birth);
    }

    // A document that is scanned during the save belongs to the next room, even if the save fails. One that is scanned
    // while the error message is open belongs to this room.
    void documentDuringRefusedSaveGoesToNextRoom()
    {
        open(knownStay(StaySta::RESERVED.data(), "KIM YUNA", ""),
             {.isSaving = [] { return true; }, .isSequentialScan = true});
        scanDocument(document("KIM YUNA", "M12045678"));
        auto busy = TypeAhead::pauseInput(form.get());
        Q_EMIT scanner->documentScanned(document("BERG BEN", "P200"));
        auto *refusal = TheAlert::show("The connection was lost.");
        Q_EMIT scanner->documentScanned(document("KIM MINA", "M300"));
        busy.reset();
        refusal->dismiss();
        waitUntilSettled();
        QCOMPARE(guests->count(), 2);
        QCOMPARE(guests->at(1).masterGuest.name, "KIM MINA");
        guests->handleSaved(guests->at(0));
        auto next = knownStay(StaySta::RESERVED.data(), "", "");
        next.masterBase.id = 8;
        stay->replace(next);
        QTRY_COMPARE(person().name, "BERG BEN");
    }

    void swappedSharersKeepTheirData()
    {
        auto record = knownStay(StaySta::IN_HOUSE.data(), "Ben Berg", "P301");
        auto sharer = knownStay(StaySta::IN_HOUSE.data(), "Wang Xiaoming", "P300");
        sharer.masterBase.id = 8;
        record.masterLiveList = {sharer};
        open(record);
        name("Wang Xiaoming");
        typeNumber("P300");
        waitUntilSettled();
        QCOMPARE(person().name + person().mobile, "Wang Xiaoming13900003000");
    }

    void bookerKeepsPhoneWhenScannedSecond()
    {
        open(knownStay(StaySta::RESERVED.data(), "Kim Yuna", ""));
        scanDocument(document("BERG BEN", "P200"));
        QCOMPARE(person().mobile, "");
        QVERIFY(guests->add());
        shownGuest = 1;
        scanDocument(document("KIM YUNA", "M12045678"));
        QCOMPARE(person().name + person().idNo + person().mobile, "KIM YUNAM1204567813800001111");
        scanDocument(document("LI WEI", "P201"));
        button("yesLabel")->click();
        QCOMPARE(person().name + person().idNo + person().mobile, "LI WEIP201");
        // The first document was read by mistake, and the booker replaces its owner.
        for (const auto *booked : {"Kim Yuna", "Ms Kim"}) {
            open(knownStay(StaySta::RESERVED.data(), booked, ""));
            scanDocument(document("BERG BEN", "P200"));
            scanDocument(document("KIM YUNA", "M12045678"));
            button("yesLabel")->click();
            QCOMPARE(person().name + person().idNo + person().mobile, "KIM YUNAM1204567813800001111");
        }
        // His wife has the same family name, but not his phone.
        const auto smith = [](const char *name, const char *idNo, const char *sex) {
            auto passport = document(name, idNo);
            passport.sex = sex;
            passport.birth = QDate(1980, 3, 5);
            return passport;
        };
        open(knownStay(StaySta::RESERVED.data(), "Mr Smith", ""));
        scanDocument(smith("SMITH MARY", "P500", "2"));
        QCOMPARE(person().name + person().mobile, "SMITH MARY");
        scanDocument(smith("SMITH JOHN", "P501", "1"));
        button("add_one_house")->click();
        QCOMPARE(guests->at(1).masterGuest.name + guests->at(1).masterGuest.mobile, "SMITH JOHN13800001111");
    }

    // A guest who is only named needs neither. A guest with a passport needs both.
    void replacementRequiresSexAndCountry()
    {
        open(knownStay(StaySta::RESERVED.data(), "Wang Fan", "P100"));
        name("Ben Berg");
        waitUntilSettled();
        QVERIFY(trySave());
        QCOMPARE(person().sex + person().nation + person().idNo, "");
        QCOMPARE(guests->validateGuest(0).field, nullptr);
        typeNumber("P200");
        waitUntilSettled();
        QVERIFY(trySave());
        QCOMPARE(guests->validateGuest(0).field, "sex");
    }

    void numberBeforeNameReplacesGuest()
    {
        open(knownStay(StaySta::IN_HOUSE.data(), "Zhang San", ""));
        typeNumber("P200");
        waitUntilSettled();
        name("Li Wei");
        waitUntilSettled();
        QString summary; // shown beside the form
        connect(stay.get(), &ShownStay::changed, this, [&] { summary = person().name + person().mobile; });
        QVERIFY(trySave("yesLabel"));
        QCOMPARE(summary, "Li Wei");
        QCOMPARE(person().name + person().idNo + person().mobile, "Li WeiP200");
    }

    void newPassportKeepsGuest()
    {
        auto record = DataUtil::generateInitFMasterDto();
        record.masterGuest.idCode = "02";
        open(record);
        name("Wang");
        typeNumber("P300");
        waitUntilSettled();
        QCOMPARE(person().name, "Wang Xiaoming");
        typeNumber("P301");
        waitUntilSettled();
        QCOMPARE(person().name + person().idNo + person().mobile + person().nation + person().race,
                 "Wang XiaomingP30113900003000MYHU");
    }
};

QTEST_MAIN(GuestIdentityTest)
#include "guest_identity.moc"
