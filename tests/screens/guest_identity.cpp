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
    QLineEdit *idNoField = nullptr;
    int shownGuest = 0;

    void openForm(const FMasterDto &record, RoomGuests::Options options = {})
    {
        form = std::make_unique<QWidget>(&window);
        stay = std::make_unique<ShownStay>();
        options.writeInputToGuests = [] {};
        options.currentGuestIndex = [this] { return shownGuest; };
        shownGuest = 0;
        scanner = new DocumentScanner;
        scanner->setParent(form.get());
        guests = new RoomGuests(form.get(), *stay, scanner, options);
        idNoField = new QLineEdit(form.get());
        guests->connectFields(idNoField, new CardNumberInput(form.get()), [this] { return shownGuest; });
        form->show();
        stay->replaceRecord(record);
    }
    MasterGuest &person() { return guests->at(shownGuest).masterGuest; }
    void typeName(const QString &typed)
    {
        person().name = typed;
        guests->handleNameEdited(shownGuest);
    }
    void typeIdNo(const QString &typed)
    {
        person().idNo = typed;
        Q_EMIT idNoField->editingFinished();
    }
    void scanDocument(const ScannedGuest &document)
    {
        scanner->click();
        Q_EMIT scanner->documentScanned(document);
    }
    static ScannedGuest makeDocument(const char *name, const char *idNo)
    {
        ScannedGuest document;
        document.name = name;
        document.idType = "02";
        document.idNo = idNo;
        return document;
    }
    static QPushButton *visibleButton(const char *caption)
    {
        for (auto *widget : QApplication::allWidgets())
            if (auto *button = qobject_cast<QPushButton *>(widget);
                button && button->isVisible() && button->text() == Language::text(caption))
                return button;
        return nullptr;
    }
    // Clicks `answer` in a question that appears. Returns whether the form may be saved.
    bool answerAndCheckSave(const char *answer = nullptr)
    {
        bool isAllowed = false;
        guests->runSaveChecks({form.get(), [&] { isAllowed = true; }});
        return QTest::qWaitFor(
            [&] {
                if (auto *pressed = answer && !isAllowed ? visibleButton(answer) : nullptr)
                    pressed->click();
                return isAllowed;
            },
            60000);
    }
    void waitForReplies() { QTest::qWait(300); }
    static FMasterDto makeStay(const char *sta, const QString &name, const QString &idNo)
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
        openForm(makeStay(StaySta::IN_HOUSE.data(), "Zhang San", "P100"));
        typeName("Li Wei");
        if (isRead)
            guests->applyCard(guests->at(0), *callAndWait(CardFacadeService::findPersonWithCardByCardNo,
                                                          QStringLiteral("V90"), QString("F")));
        else
            guests->applyCard(guests->at(0), "self", "V90");
        waitForReplies();
        QCOMPARE(guests->at(0).masterBase.memberNo, "V90");
        QCOMPARE(person().name + person().idNo + person().mobile, "Li WeiP90013900009999");
        QVERIFY(!(person().profileId.orZero() > 0));
        QVERIFY(person().birth.date() != QDate(1980, 1, 2));
        QVERIFY(answerAndCheckSave());
    }

    void misreadCharacterKeepsDocumentData()
    {
        auto record = DataUtil::generateInitFMasterDto();
        record.masterGuest.name = "Main";
        record.masterGuest.sex = "1";
        record.masterGuest.nation = "SE";
        record.masterGuest.race = "HA";
        openForm(record, {.isOneLinePerGuest = true});
        QVERIFY(guests->addGuest());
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
        waitForReplies();
        QCOMPARE(person().name + person().sex + person().nation, "KIM YUNA2KR");
        typeIdNo("M12045678");
        waitForReplies();
        QVERIFY(answerAndCheckSave());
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
        auto sharer = makeStay(StaySta::IN_HOUSE.data(), "KIM YUNA", "M12045678");
        sharer.masterBase.id = 0;
        sharer.masterBase.memberNo = "V90";
        record.masterLiveList = {sharer};
        openForm(record, {.isOneLinePerGuest = true});
        shownGuest = 1;
        waitForReplies();
        QVERIFY(answerAndCheckSave());
        QCOMPARE(person().sex + person().nation + person().mobile, "1SG13800001111");
        typeName("Ben Berg");
        typeIdNo("P200");
        waitForReplies();
        QVERIFY(answerAndCheckSave());
        QCOMPARE(person().name + person().idNo + person().mobile + guests->at(1).masterBase.memberNo, "Ben BergP200");
        QVERIFY(!(person().profileId.orZero() > 0));
    }

    void correctedBookerNameKeepsBooker()
    {
        openForm(makeStay(StaySta::RESERVED.data(), "Wang Fan", "P100"),
                 {.checksInOnSave = true, .isMultiRoomBooker = [](const QString &name) { return name == "Wang Fan"; }});
        waitForReplies();
        typeName("Wang Fang");
        waitForReplies();
        QVERIFY(answerAndCheckSave("noLabel"));
        QCOMPARE(person().name + person().idNo + person().mobile, "Wang FangP10013800001111");
        QCOMPARE(person().profileId.orZero(), 31.);
    }

    void guestReplacesBookerWithoutConfirmation()
    {
        openForm(makeStay(StaySta::RESERVED.data(), "Wang Fan", "P100"),
                 {.checksInOnSave = true, .isMultiRoomBooker = [](const QString &name) { return name == "Wang Fan"; }});
        waitForReplies();
        typeName("Ben Berg");
        waitForReplies();
        QVERIFY(answerAndCheckSave());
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
        auto record = makeStay(StaySta::IN_HOUSE.data(), "Ben Berg", "P301");
        auto sharer = makeStay(StaySta::IN_HOUSE.data(), "Wang Xiaoming", "P300");
        sharer.masterBase.id = 8;
        sharer.masterGuest.mobile = "13800002222";
        sharer.masterGuest.birth = QDate(1990, 1, 2).startOfDay();
        record.masterLiveList = {sharer};
        openForm(record);
        const auto scanCorrectDocument = [&](const char *name, const char *number, const QDate &birth) {
            ScannedGuest document;
            document.name = name;
            document.idType = "02";
            document.idNo = number;
            document.birth = birth;
            isRead ? scanDocument(document) : this->typeIdNo(number);
            waitForReplies();
        };
        scanCorrectDocument("BERG BEN", "P300", QDate(1990, 1, 2));
        shownGuest = isRead ? 0 : 1;
        scanCorrectDocument("WANG XIAOMING", "P301", QDate(1980, 1, 2));
        QVERIFY(answerAndCheckSave());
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
        auto record = makeStay(StaySta::IN_HOUSE.data(), "Ben Berg", "P301");
        auto sharer = makeStay(StaySta::IN_HOUSE.data(), "Cy Cole", "P302");
        sharer.masterBase.id = inHouse.toDouble();
        record.masterLiveList = {sharer};
        openForm(record);
        typeIdNo("P302");
        waitForReplies();
        QCOMPARE(QByteArray(guests->validateGuest(0).text), "number_of_sharer");
        shownGuest = 1;
        typeIdNo("P301");
        waitForReplies();
        QCOMPARE(guests->validateGuest(0).field, nullptr);
    }

    void documentGoesToGuestOfSameName()
    {
        auto record = makeStay(StaySta::RESERVED.data(), "Mr Berg", "");
        auto sharer = makeStay(StaySta::RESERVED.data(), "Kim Yuna", "");
        sharer.masterBase.id = 8;
        record.masterLiveList = {sharer};
        openForm(record);
        QSignalSpy assignedDocuments(guests, &RoomGuests::guestScanned);
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        QCOMPARE(assignedDocuments.value(0).value(0), 1);
        QCOMPARE(person().name + person().idNo + person().mobile, "Mr Berg13800001111");
        shownGuest = 1;
        scanDocument(makeDocument("BERG BEN", "P200"));
        QCOMPARE(person().name + person().idNo, "KIM YUNAM12045678");
        QCOMPARE(guests->at(0).masterGuest.idNo + guests->at(0).masterGuest.mobile, "P20013800001111");

        // Both guests match by a part of their names, and neither has a document yet.
        record.masterLiveList[0].masterGuest.name = "Ms Kim";
        openForm(record);
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        scanDocument(makeDocument("BERG BEN", "P200"));
        QCOMPARE(person().name + person().idNo + person().mobile, "BERG BENP20013800001111");
        QCOMPARE(guests->at(1).masterGuest.name, "KIM YUNA");

        // A brother and a sister with the same family name.
        record.masterGuest.name = "李先生";
        record.masterLiveList[0].masterGuest.name = "李女士";
        openForm(record);
        auto sister = makeDocument("李娜", "990101198803121226");
        sister.idType = "01";
        scanDocument(sister);
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "李先生李娜");

        // Another guest's document was read by mistake, while the second guest is still expected.
        record.masterGuest.name = "Kim Yuna";
        record.masterLiveList[0].masterGuest.name = "Lee Jun";
        openForm(record);
        scanDocument(makeDocument("BERG BEN", "P200"));
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        visibleButton("yesLabel")->click();
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "KIM YUNALee Jun");

        // The booked name has a wrong character of the same sound.
        record.masterGuest.name = "张伟";
        record.masterLiveList[0].masterGuest.name = "陈晶";
        openForm(record);
        scanDocument(makeDocument("张伟", "P200"));
        scanDocument(makeDocument("陈静", "P201"));
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "张伟陈静");

        // The first guest was typed, and the second one has only an empty line.
        openForm(makeStay(StaySta::IN_HOUSE.data(), "Zhang San", "P100"));
        QVERIFY(guests->addGuest());
        scanDocument(makeDocument("BERG BEN", "P200"));
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "Zhang SanBERG BEN");

        // Twins have the same birthday, and their names may differ in one character.
        openForm(DataUtil::generateInitFMasterDto());
        scanDocument(makeDocument("王晓明", "P200"));
        scanDocument(makeDocument("王晓亮", "P201"));
        visibleButton("add_one_house")->click();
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
            openForm(sta.isEmpty() ? DataUtil::generateInitFMasterDto() : makeStay(sta, "Zhang San", "P100"));
            if (isRead)
                scanDocument(makeDocument("Zhang San", "P100"));
            else if (sta.isEmpty()) {
                typeName("Zhang San");
                typeIdNo("P100");
            }
            person().mobile = "13800001111";
        };
        begin();
        scanDocument(makeDocument("ZHANG SAN", "P101")); // a new document of the same guest
        QCOMPARE(person().idNo + person().mobile, "P10113800001111");
        for (const auto &[answer, there] :
             {std::pair("yesLabel", "BERG BEN"), {"add_one_house", "Zhang San, BERG BEN"}}) {
            begin();
            scanDocument(makeDocument("BERG BEN", "P200"));
            QCOMPARE(person().name + person().mobile, "Zhang San13800001111");
            visibleButton(answer)->click();
            QStringList names;
            for (int i = 0; i < guests->count(); ++i)
                names << guests->at(i).masterGuest.name;
            QCOMPARE(names.join(", "), there);
        }
        // A document that is scanned without a request also needs a decision.
        NoticeBar bar(&window);
        begin();
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        QTRY_VERIFY(visibleButton("add_one_house"));
        QTest::qWait(500); // a new question ignores clicks at first
        visibleButton("add_one_house")->click();
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "Zhang SanBERG BEN");
    }

    // The user may overlook the notice about the document. Without a decision, the guest wouldn't be registered.
    void unassignedDocumentBlocksSave()
    {
        NoticeBar bar(&window);
        for (const auto &[answer, guestsThere] : {std::pair("add_one_house", 3), {"noLabel", 1}}) {
            openForm(DataUtil::generateInitFMasterDto());
            scanDocument(makeDocument("KIM YUNA", "M12045678"));
            for (const auto *idNo : {"P200", "P201"}) {
                Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", idNo));
                QTRY_VERIFY(visibleButton("add_one_house"));
                removeScanNotice();
            }
            QVERIFY(answerAndCheckSave(answer));
            QCOMPARE(guests->count(), guestsThere);
        }
        // An unchanged reservation can't be checked in without the decision either.
        openForm(makeStay(StaySta::RESERVED.data(), "KIM YUNA", "M12045678"));
        QSignalSpy asked(stay.get(), &ShownStay::saveRequested);
        bool isAllowed = false;
        stay->runWhenSaved({form.get(), [&] { isAllowed = true; }});
        QVERIFY(std::exchange(isAllowed, false) && !stay->isChanged());
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        QTRY_VERIFY(visibleButton("add_one_house"));
        removeScanNotice();
        stay->runWhenSaved({form.get(), [&] { isAllowed = true; }});
        QVERIFY(!isAllowed && asked.count() == 1);
        // Leaving the form shows a notice. After returning, the user is asked again.
        Q_EMIT stay->screenClosed();
        QTRY_VERIFY(NoticeBar::hasNotice("unreadP200"));
        QVERIFY(answerAndCheckSave("yesLabel") && !NoticeBar::hasNotice("unreadP200"));
        QCOMPARE(person().name, "BERG BEN");
        // Leaving a new form must close its question.
        openForm(DataUtil::generateInitFMasterDto());
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        auto busy = TypeAhead::pauseInput(form.get());
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        Q_EMIT stay->screenClosed();
        busy.reset();
        QTRY_VERIFY(NoticeBar::hasNotice("unreadP200"));
        QVERIFY(!NoticeBar::hasNotice("document"));
        // A name typed in other letters, or with another form of the first name, is the same guest.
        for (const auto &[typed, read] : {std::pair("Xie Fei", "谢飞"), {"Bill Gray", "GRAY WILLIAM"}}) {
            openForm(DataUtil::generateInitFMasterDto());
            typeName(typed);
            person().mobile = "13800002222";
            Q_EMIT scanner->documentScanned(makeDocument(read, "P200"));
            QTRY_VERIFY(visibleButton("add_one_house"));
            removeScanNotice();
            QVERIFY(answerAndCheckSave("yesLabel"));
            QCOMPARE(person().name + QString::number(guests->count()), read + QString("1"));
        }
        // A scanned document doesn't replace a typed guest while another step is shown.
        openForm(DataUtil::generateInitFMasterDto());
        typeName("Bill Gray");
        form->hide();
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        QTRY_VERIFY(visibleButton("add_one_house"));
        QCOMPARE(person().name, "Bill Gray");
        // The document belongs to the guest whose name was overwritten, and who now shares the room.
        openForm(makeStay(StaySta::IN_HOUSE.data(), "Zhang San", "P100"));
        typeName("Zhou Min");
        Q_EMIT scanner->documentScanned(makeDocument("ZHANG SAN", "P101"));
        QTRY_VERIFY(visibleButton("add_one_house"));
        removeScanNotice();
        QVERIFY(answerAndCheckSave("add_one_house"));
        QCOMPARE(person().name + guests->at(1).masterGuest.name, "Zhou MinZHANG SAN");
        // A second passport in the same name belongs to the same guest.
        openForm(DataUtil::generateInitFMasterDto());
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        Q_EMIT scanner->documentScanned(makeDocument("KIM YUNA", "M30099999"));
        QTRY_VERIFY(visibleButton("yesLabel"));
        QVERIFY(answerAndCheckSave());
        // The user has already discarded this document.
        openForm(makeStay(StaySta::IN_HOUSE.data(), "KIM YUNA", "M12045678"));
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        QTRY_VERIFY(visibleButton("add_one_house"));
        scanDocument(makeDocument("BERG BEN", "P200"));
        QTRY_VERIFY(visibleButton("cancelLabel"));
        QTest::qWait(500);
        visibleButton("cancelLabel")->click();
        QTRY_VERIFY(!visibleButton("add_one_house"));
        QVERIFY(answerAndCheckSave());
        // If the document is scanned during the save, the question appears after it.
        openForm(DataUtil::generateInitFMasterDto());
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        const auto saved = makeStay(StaySta::IN_HOUSE.data(), "KIM YUNA", "M12045678");
        guests->handleSaved(saved);
        stay->replaceRecord(saved);
        QTRY_VERIFY(visibleButton("yesLabel") && !visibleButton("add_one_house"));
        QTest::qWait(500); // a new question ignores clicks at first
        visibleButton("yesLabel")->click();
        QCOMPARE(guests->count(), 2);
    }

    // If the user cancels the question, the notice is shown again, even if it was closed before.
    void documentQuestionReplacesNotice()
    {
        NoticeBar bar(&window);
        const auto cancels = [&] {
            guests->runSaveChecks({form.get(), [] { QFAIL("went on"); }});
            QVERIFY(QTest::qWaitFor([] { return visibleButton("cancelLabel"); }) && !NoticeBar::hasNotice("document"));
            visibleButton("cancelLabel")->click();
            QVERIFY(NoticeBar::hasNotice("document"));
        };
        openForm(DataUtil::generateInitFMasterDto());
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        QTRY_VERIFY(NoticeBar::hasNotice("document"));
        cancels();
        removeScanNotice();
        cancels();
        QTest::qWait(500); // a new question ignores clicks at first
        visibleButton("add_one_house")->click();
        QCOMPARE(guests->count(), 2);
        QVERIFY(answerAndCheckSave());
    }

    // The document may be the booker's, or belong to a guest who is expected in the next room.
    void documentDuringCheckInNeedsConfirmation()
    {
        const RoomGuests::Options options{
            .findRoomSwitch = [](const ScannedGuest &document, const QString &) -> std::function<void()> {
                return document.name == u"KIM MINA" ? [] {} : std::function<void()>();
            },
            .isSequentialScan = true};
        for (const auto &[name, answer, there] : {std::tuple("KIM MINA", "", "Lake Tours"),
                                                  {"BERG BEN", "yesLabel", "BERG BEN"},
                                                  {"BERG BEN", "add_one_house", "Lake Tours, BERG BEN"}}) {
            openForm(makeStay(StaySta::RESERVED.data(), "Lake Tours", ""), options);
            auto *question = TheAlert::show("Under this name?");
            Q_EMIT scanner->documentScanned(makeDocument(name, "P200"));
            auto busy = TypeAhead::pauseInput(form.get());
            question->dismiss();
            guests->keepNamedGuests();
            QVERIFY(answerAndCheckSave(*answer ? answer : nullptr));
            QStringList names;
            for (int i = 0; i < guests->count(); ++i)
                names << guests->at(i).masterGuest.name;
            QCOMPARE(names.join(", "), there);
            busy.reset();
        }
    }

    void languageFollowsCountryOfNewGuest()
    {
        auto passport = makeDocument("BERG BEN", "P200");
        passport.country = "US";
        const auto newStay = DataUtil::generateInitFMasterDto();
        auto namelessStay = makeStay(StaySta::IN_HOUSE.data(), "", "");
        namelessStay.masterGuest.nation = "CN";
        auto agencyBooking = makeStay(StaySta::RESERVED.data(), "Lake Tours", ""), namedBooking = agencyBooking;
        agencyBooking.masterGuest.language = "";
        namedBooking.masterGuest.name = "Ben Berg";
        namedBooking.masterGuest.language = "K";
        for (const auto &[stay, language] :
             {std::pair(newStay, "E"), {namelessStay, "E"}, {agencyBooking, "E"}, {namedBooking, "K"}}) {
            openForm(stay);
            QVERIFY(!this->stay->isChanged());
            scanDocument(passport);
            QCOMPARE(person().name + person().language, QString("BERG BEN") + language);
        }
        // If only the name was known, the nationality is entered at check-in, and sets the language.
        auto stayWithoutCountry = makeStay(StaySta::RESERVED.data(), "Ben Berg", "");
        stayWithoutCountry.masterGuest.nation = stayWithoutCountry.masterGuest.language = "";
        openForm(stayWithoutCountry);
        person().nation = "US";
        guests->handleCountryEdited(0);
        QCOMPARE(person().language, "E");
        // A language that the user has chosen is kept, but not copied to a sharer.
        openForm(newStay);
        person().language = "K";
        scanDocument(passport);
        QVERIFY(guests->addGuest());
        shownGuest = 1;
        typeName("陈静");
        person().nation = "CN";
        guests->handleCountryEdited(1);
        QCOMPARE(guests->at(0).masterGuest.language + person().language, "KC");
    }

    // A guest who is added to a foreigner's room starts with the document type "passport", which accepts any number.
    void nationalIdNumberIsValidated()
    {
        openForm(makeStay(StaySta::IN_HOUSE.data(), "Ben Berg", "P301"));
        QVERIFY(guests->addGuest());
        shownGuest = 1;
        person().sex = "2";
        typeName("陈静");
        typeIdNo("990101198803121220"); // the correct last digit is 6
        QTRY_COMPARE(QByteArray(guests->validateGuest(1).text), "card_no_exception");
    }

    // The user isn't asked whether the card belongs to another guest of the same name.
    void scannedCardCorrectsBirthDate()
    {
        openForm(DataUtil::generateInitFMasterDto());
        typeName("陈静");
        typeIdNo("990101198803211226"); // the correct day is the 12th
        waitForReplies();
        auto card = makeDocument("陈静", "990101198803121226");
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
        openForm(makeStay(StaySta::RESERVED.data(), "KIM YUNA", ""),
                 {.isSaving = [] { return true; }, .isSequentialScan = true});
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        auto busy = TypeAhead::pauseInput(form.get());
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        auto *refusal = TheAlert::show("The connection was lost.");
        Q_EMIT scanner->documentScanned(makeDocument("KIM MINA", "M300"));
        busy.reset();
        refusal->dismiss();
        waitForReplies();
        QCOMPARE(guests->count(), 2);
        QCOMPARE(guests->at(1).masterGuest.name, "KIM MINA");
        guests->handleSaved(guests->at(0));
        auto next = makeStay(StaySta::RESERVED.data(), "", "");
        next.masterBase.id = 8;
        stay->replaceRecord(next);
        QTRY_COMPARE(person().name, "BERG BEN");
    }

    void swappedSharersKeepTheirData()
    {
        auto record = makeStay(StaySta::IN_HOUSE.data(), "Ben Berg", "P301");
        auto sharer = makeStay(StaySta::IN_HOUSE.data(), "Wang Xiaoming", "P300");
        sharer.masterBase.id = 8;
        record.masterLiveList = {sharer};
        openForm(record);
        typeName("Wang Xiaoming");
        typeIdNo("P300");
        waitForReplies();
        QCOMPARE(person().name + person().mobile, "Wang Xiaoming13900003000");
    }

    void bookerKeepsPhoneWhenScannedSecond()
    {
        openForm(makeStay(StaySta::RESERVED.data(), "Kim Yuna", ""));
        scanDocument(makeDocument("BERG BEN", "P200"));
        QCOMPARE(person().mobile, "");
        QVERIFY(guests->addGuest());
        shownGuest = 1;
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        QCOMPARE(person().name + person().idNo + person().mobile, "KIM YUNAM1204567813800001111");
        scanDocument(makeDocument("LI WEI", "P201"));
        visibleButton("yesLabel")->click();
        QCOMPARE(person().name + person().idNo + person().mobile, "LI WEIP201");
        // The first document was read by mistake, and the booker replaces its owner.
        for (const auto *booked : {"Kim Yuna", "Ms Kim"}) {
            openForm(makeStay(StaySta::RESERVED.data(), booked, ""));
            scanDocument(makeDocument("BERG BEN", "P200"));
            scanDocument(makeDocument("KIM YUNA", "M12045678"));
            visibleButton("yesLabel")->click();
            QCOMPARE(person().name + person().idNo + person().mobile, "KIM YUNAM1204567813800001111");
        }
        // His wife has the same family name, but not his phone.
        const auto makeSmithPassport = [](const char *name, const char *idNo, const char *sex) {
            auto passport = makeDocument(name, idNo);
            passport.sex = sex;
            passport.birth = QDate(1980, 3, 5);
            return passport;
        };
        openForm(makeStay(StaySta::RESERVED.data(), "Mr Smith", ""));
        scanDocument(makeSmithPassport("SMITH MARY", "P500", "2"));
        QCOMPARE(person().name + person().mobile, "SMITH MARY");
        scanDocument(makeSmithPassport("SMITH JOHN", "P501", "1"));
        visibleButton("add_one_house")->click();
        QCOMPARE(guests->at(1).masterGuest.name + guests->at(1).masterGuest.mobile, "SMITH JOHN13800001111");
    }

    // A guest who is only named needs neither. A guest with a passport needs both.
    void replacementRequiresSexAndCountry()
    {
        openForm(makeStay(StaySta::RESERVED.data(), "Wang Fan", "P100"));
        typeName("Ben Berg");
        waitForReplies();
        QVERIFY(answerAndCheckSave());
        QCOMPARE(person().sex + person().nation + person().idNo, "");
        QCOMPARE(guests->validateGuest(0).field, nullptr);
        typeIdNo("P200");
        waitForReplies();
        QVERIFY(answerAndCheckSave());
        QCOMPARE(guests->validateGuest(0).field, "sex");
    }

    void numberBeforeNameReplacesGuest()
    {
        openForm(makeStay(StaySta::IN_HOUSE.data(), "Zhang San", ""));
        typeIdNo("P200");
        waitForReplies();
        typeName("Li Wei");
        waitForReplies();
        QString summary; // shown beside the form
        connect(stay.get(), &ShownStay::changed, this, [&] { summary = person().name + person().mobile; });
        QVERIFY(answerAndCheckSave("yesLabel"));
        QCOMPARE(summary, "Li Wei");
        QCOMPARE(person().name + person().idNo + person().mobile, "Li WeiP200");
    }

    void newPassportKeepsGuest()
    {
        auto record = DataUtil::generateInitFMasterDto();
        record.masterGuest.idCode = "02";
        openForm(record);
        typeName("Wang");
        typeIdNo("P300");
        waitForReplies();
        QCOMPARE(person().name, "Wang Xiaoming");
        typeIdNo("P301");
        waitForReplies();
        QCOMPARE(person().name + person().idNo + person().mobile + person().nation + person().race,
                 "Wang XiaomingP30113900003000MYHU");
    }
};

QTEST_MAIN(GuestIdentityTest)
#include "guest_identity.moc"
