#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/member/member_service.h"
#include "hotel/shared/constants.h"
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

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    QWidget window;
    std::unique_ptr<ShownStay> stay;
    std::unique_ptr<QWidget> form;
    RoomGuests *guests = nullptr;
    DocumentScanner *scanner = nullptr;
    QLineEdit *idNoField = nullptr;
    int shownGuestIndex = 0;

    void openForm(const FMasterDto &record, RoomGuests::Options options = {})
    {
        form = std::make_unique<QWidget>(&window);
        stay = std::make_unique<ShownStay>();
        options.writeInputToGuestsCallback = [] {};
        options.getEditedGuestIndex = [this] { return shownGuestIndex; };
        shownGuestIndex = 0;
        scanner = new DocumentScanner;
        scanner->setParent(form.get());
        guests = new RoomGuests(form.get(), *stay, scanner, options);
        idNoField = new QLineEdit(form.get());
        guests->connectIdNoAndCardFields(idNoField, new MemberCardNumberInput(form.get()),
                                         [this] { return shownGuestIndex; });
        form->show();
        stay->replaceRecord(record);
    }
    MasterGuest &shownGuest() { return guests->at(shownGuestIndex).masterGuest; }
    static QString nameNumberAndPhone(const MasterGuest &guest)
    {
        return guest.name + '/' + guest.idNo + '/' + guest.mobile;
    }
    QString allGuestNames() const
    {
        QStringList names;
        for (int i = 0; i < guests->count(); ++i)
            names << guests->at(i).masterGuest.name;
        return names.join(", ");
    }
    void typeName(const QString &typed)
    {
        shownGuest().name = typed;
        guests->handleNameEdited(shownGuestIndex);
    }
    void typeIdNo(const QString &typed)
    {
        shownGuest().idNo = typed;
        Q_EMIT idNoField->editingFinished();
    }
    void scanDocument(const ScannedGuest &document)
    {
        scanner->click();
        Q_EMIT scanner->documentScanned(document);
    }
    // The scanner reads a document of an unknown person, and the user closes the notice without a decision.
    void scanDocumentAndCloseNotice(const ScannedGuest &document)
    {
        Q_EMIT scanner->documentScanned(document);
        QTRY_VERIFY(visibleButton("add_one_house"));
        removeGuestReplacementQuestion();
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
    bool canSaveAfterAnswer(const char *answer = nullptr)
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
    static FMasterDto createStayRecord(const char *sta, const QString &name, const QString &idNo)
    {
        auto stay = DataUtil::generateInitFMasterDto();
        stay.masterBase.id = stay.masterBase.masterId = 7;
        stay.masterBase.rsvId = 6;
        stay.masterBase.sta = sta;
        stay.masterGuest.name = name;
        stay.masterGuest.idCode = "02";
        stay.masterGuest.idNo = idNo;
        stay.masterGuest.sex = StaticConst::SEX_MALE;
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
        hotel = startHotelAndLogIn(temporaryFolder.path());
        QVERIFY(hotel);
        QVERIFY(fetchCodeTables());
        hotel->database.run("insert into member(id, name, id_code, id_no, sex, nation, mobile, birth) values "
                            "(90, 'Li Wei', '02', 'P900', '2', 'CN', '13900009999', '1990-05-06 00:00:00')");
        hotel->database.run("insert into member_card(card_no, inner_card_no, member_id) values ('V90', 90, 90)");
        hotel->database.run("insert into guest_base(id, name, sex, birth, race, nation, id_code, id_no) values (30001, "
                            "'Wang Xiaoming', '1', '1970-01-01 00:00:00', 'HU', 'MY', '02', 'P300')");
        hotel->database.run("insert into guest_link_base(id, mobile) values (30001, '13900003000')");
        hotel->database.run(
            "insert into guest_type(guest_id, hotel_id, sys_cat, sta) select 30001, max(hotel_id), 'N', "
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

    // The user replaces the guest's name, and then adds a member's card. The card belongs to the new guest, so the save
    // doesn't ask whether this is a different person.
    void cardAfterTypedNameNeedsNoConfirmation_data()
    {
        QTest::addColumn<bool>("isScanned");
        QTest::addRow("scanned") << true;
        QTest::addRow("typed") << false;
    }
    void cardAfterTypedNameNeedsNoConfirmation()
    {
        QFETCH(bool, isScanned);
        NoticeBar bar(&window);
        openForm(createStayRecord(StaySta::IN_HOUSE.data(), "Zhang San", "P100"));
        typeName("Li Wei");
        if (isScanned)
            guests->assignMemberCard(guests->at(0), *callAndWait(CardFacadeService::findPersonWithCardByCardNo,
                                                                 QStringLiteral("V90"), QString("F")));
        else
            guests->assignMemberCard(guests->at(0), "self", "V90");
        waitForReplies();
        QCOMPARE(guests->at(0).masterBase.memberNo, "V90");
        QCOMPARE(nameNumberAndPhone(shownGuest()), "Li Wei/P900/13900009999");
        QVERIFY(!(shownGuest().profileId.orZero() > 0));
        QVERIFY(shownGuest().birth.date() != QDate(1980, 1, 2));
        QVERIFY(canSaveAfterAnswer());
    }

    void misreadCharacterKeepsDocumentData()
    {
        auto record = DataUtil::generateInitFMasterDto();
        record.masterGuest.name = "Main";
        record.masterGuest.sex = StaticConst::SEX_MALE;
        record.masterGuest.nation = "SE";
        record.masterGuest.race = "HA";
        openForm(record, {.showsOneLinePerGuest = true});
        QVERIFY(guests->addGuest());
        shownGuestIndex = 1;
        ScannedGuest document;
        document.name = "KIM YUNA";
        document.idType = "02";
        document.idNo = "M12O45678";
        document.sex = StaticConst::SEX_FEMALE;
        document.country = "KR";
        document.race = "CX";
        document.birth = QDate(1991, 2, 3);
        scanDocument(document);
        waitForReplies();
        QCOMPARE(shownGuest().name, "KIM YUNA");
        QCOMPARE(shownGuest().sex, StaticConst::SEX_FEMALE);
        QCOMPARE(shownGuest().nation, "KR");
        typeIdNo("M12045678");
        waitForReplies();
        QVERIFY(canSaveAfterAnswer());
        QCOMPARE(nameNumberAndPhone(shownGuest()), "KIM YUNA/M12045678/");
        QCOMPARE(shownGuest().sex, StaticConst::SEX_FEMALE);
        QCOMPARE(shownGuest().nation, "KR");
        QCOMPARE(shownGuest().race, "CX");
        QCOMPARE(shownGuest().birth.date(), document.birth);
    }

    // A sharer is restored from the tray and keeps all data. When the user then types another guest over the sharer,
    // none of the data is kept.
    void guestFromTrayKeepsData()
    {
        auto record = DataUtil::generateInitFMasterDto();
        record.isTray = true;
        record.masterGuest.name = "Main";
        auto sharer = createStayRecord(StaySta::IN_HOUSE.data(), "KIM YUNA", "M12045678");
        sharer.masterBase.id = 0;
        sharer.masterBase.memberNo = "V90";
        record.masterLiveList = {sharer};
        openForm(record, {.showsOneLinePerGuest = true});
        shownGuestIndex = 1;
        waitForReplies();
        QVERIFY(canSaveAfterAnswer());
        QCOMPARE(shownGuest().sex, StaticConst::SEX_MALE);
        QCOMPARE(shownGuest().nation, "SG");
        QCOMPARE(shownGuest().mobile, "13800001111");
        typeName("Ben Berg");
        typeIdNo("P200");
        waitForReplies();
        QVERIFY(canSaveAfterAnswer());
        QCOMPARE(nameNumberAndPhone(shownGuest()), "Ben Berg/P200/");
        QCOMPARE(guests->at(1).masterBase.memberNo, "");
        QVERIFY(!(shownGuest().profileId.orZero() > 0));
    }

    void correctedBookerNameKeepsBooker()
    {
        openForm(
            createStayRecord(StaySta::RESERVED.data(), "Wang Fan", "P100"),
            {.checksInOnSave = true, .isBookerOfSeveralRooms = [](const QString &name) { return name == "Wang Fan"; }});
        waitForReplies();
        typeName("Wang Fang");
        waitForReplies();
        QVERIFY(canSaveAfterAnswer("noLabel"));
        QCOMPARE(nameNumberAndPhone(shownGuest()), "Wang Fang/P100/13800001111");
        QCOMPARE(shownGuest().profileId.orZero(), 31.);
    }

    void guestReplacesBookerWithoutConfirmation()
    {
        openForm(
            createStayRecord(StaySta::RESERVED.data(), "Wang Fan", "P100"),
            {.checksInOnSave = true, .isBookerOfSeveralRooms = [](const QString &name) { return name == "Wang Fan"; }});
        waitForReplies();
        typeName("Ben Berg");
        waitForReplies();
        QVERIFY(canSaveAfterAnswer());
        QCOMPARE(nameNumberAndPhone(shownGuest()), "Ben Berg//");
    }

    // Two guests were saved with each other's document number by mistake. Both numbers are then scanned or typed
    // correctly.
    void swappedNumbersCanBeCorrected_data()
    {
        QTest::addColumn<bool>("isScanned");
        QTest::addRow("typed") << false;
        QTest::addRow("scanned") << true;
    }
    void swappedNumbersCanBeCorrected()
    {
        QFETCH(bool, isScanned);
        auto record = createStayRecord(StaySta::IN_HOUSE.data(), "Ben Berg", "P301");
        auto sharer = createStayRecord(StaySta::IN_HOUSE.data(), "Wang Xiaoming", "P300");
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
            if (isScanned)
                scanDocument(document);
            else
                typeIdNo(number);
            waitForReplies();
        };
        scanCorrectDocument("BERG BEN", "P300", QDate(1990, 1, 2));
        shownGuestIndex = isScanned ? 0 : 1;
        scanCorrectDocument("WANG XIAOMING", "P301", QDate(1980, 1, 2));
        QVERIFY(canSaveAfterAnswer());
        const auto summaryOf = [this](int index) {
            auto guest = guests->at(index).masterGuest;
            guest.name = guest.name.toLower();
            return nameNumberAndPhone(guest);
        };
        QCOMPARE(summaryOf(0), isScanned ? "berg ben/P300/13800001111" : "ben berg/P300/13800001111");
        QCOMPARE(summaryOf(1), "wang xiaoming/P301/13800002222");
    }

    void bothSwappedNumbersMustBeCorrected()
    {
        const auto inHouse = hotel->database.queryValue("select max(id) from master_base where sta = 'I'");
        hotel->database.run("update master_guest set id_no = 'P302' where id = " + inHouse.toString());
        auto record = createStayRecord(StaySta::IN_HOUSE.data(), "Ben Berg", "P301");
        auto sharer = createStayRecord(StaySta::IN_HOUSE.data(), "Cy Cole", "P302");
        sharer.masterBase.id = inHouse.toDouble();
        record.masterLiveList = {sharer};
        openForm(record);
        typeIdNo("P302");
        waitForReplies();
        QCOMPARE(QByteArray(guests->validateBeforeSave(0).text), "number_of_sharer");
        shownGuestIndex = 1;
        typeIdNo("P301");
        waitForReplies();
        QCOMPARE(guests->validateBeforeSave(0).field, nullptr);
    }

    void documentGoesToGuestOfSameName()
    {
        auto record = createStayRecord(StaySta::RESERVED.data(), "Mr Berg", "");
        auto sharer = createStayRecord(StaySta::RESERVED.data(), "Kim Yuna", "");
        sharer.masterBase.id = 8;
        record.masterLiveList = {sharer};
        openForm(record);
        QSignalSpy assignedDocuments(guests, &RoomGuests::requestedDocumentAssigned);
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        QCOMPARE(assignedDocuments.value(0).value(0), 1);
        QCOMPARE(nameNumberAndPhone(shownGuest()), "Mr Berg//13800001111");
        shownGuestIndex = 1;
        scanDocument(makeDocument("BERG BEN", "P200"));
        QCOMPARE(shownGuest().name, "KIM YUNA");
        QCOMPARE(shownGuest().idNo, "M12045678");
        QCOMPARE(guests->at(0).masterGuest.idNo, "P200");
        QCOMPARE(guests->at(0).masterGuest.mobile, "13800001111");
    }

    // Two guests were booked without document numbers. Their names are spelled differently in the documents, or a
    // stranger's document is scanned first.
    void documentsGoToGuestsOfSimilarNames_data()
    {
        QTest::addColumn<QStringList>("bookedNames");
        QTest::addColumn<QList<ScannedGuest>>("documents");
        QTest::addColumn<QByteArray>("answer");
        QTest::addColumn<QString>("expectedMainGuest");
        QTest::addColumn<QString>("expectedNames");
        const auto kimYuna = makeDocument("KIM YUNA", "M12045678");
        const auto benBerg = makeDocument("BERG BEN", "P200");

        QTest::addRow("only family names were booked") << QStringList{"Mr Berg", "Ms Kim"} << QList{kimYuna, benBerg}
                                                       << QByteArray() << "BERG BEN/P200/13800001111"
                                                       << "BERG BEN, KIM YUNA";

        // The sister's document is assigned by the sex.
        auto sistersDocument = makeDocument("李娜", "990101198803121226");
        sistersDocument.idType = "01";
        QTest::addRow("brother and sister were booked by family name and title")
            << QStringList{"李先生", "李女士"} << QList{sistersDocument} << QByteArray() << "李先生//13800001111"
            << "李先生, 李娜";

        // The stranger replaces the first guest. When the first guest's own document is scanned, the user can undo
        // this. The second guest is still expected.
        QTest::addRow("stranger's document is scanned first")
            << QStringList{"Kim Yuna", "Lee Jun"} << QList{benBerg, kimYuna} << QByteArray("yesLabel")
            << "KIM YUNA/M12045678/13800001111"
            << "KIM YUNA, Lee Jun";

        QTest::addRow("wrong character sounds the same")
            << QStringList{"张伟", "陈晶"} << QList{makeDocument("张伟", "P200"), makeDocument("陈静", "P201")}
            << QByteArray() << "张伟/P200/13800001111"
            << "张伟, 陈静";
    }
    void documentsGoToGuestsOfSimilarNames()
    {
        QFETCH(QStringList, bookedNames);
        QFETCH(QList<ScannedGuest>, documents);
        QFETCH(QByteArray, answer);
        QFETCH(QString, expectedMainGuest);
        QFETCH(QString, expectedNames);
        auto record = createStayRecord(StaySta::RESERVED.data(), bookedNames[0], "");
        auto sharer = createStayRecord(StaySta::RESERVED.data(), bookedNames[1], "");
        sharer.masterBase.id = 8;
        record.masterLiveList = {sharer};
        openForm(record);
        for (const auto &document : documents)
            scanDocument(document);
        if (!answer.isEmpty())
            visibleButton(answer)->click();
        QCOMPARE(nameNumberAndPhone(shownGuest()), expectedMainGuest);
        QCOMPARE(allGuestNames(), expectedNames);
    }

    // The user has added an empty line for a second guest.
    void documentGoesToEmptyLine()
    {
        openForm(createStayRecord(StaySta::IN_HOUSE.data(), "Zhang San", "P100"));
        QVERIFY(guests->addGuest());
        scanDocument(makeDocument("BERG BEN", "P200"));
        QCOMPARE(allGuestNames(), "Zhang San, BERG BEN");
    }

    // The names of twins differ in one character, like after a typing error. The second document must not silently
    // replace the first twin.
    void documentOfTwinNeedsConfirmation()
    {
        openForm(DataUtil::generateInitFMasterDto());
        scanDocument(makeDocument("王晓明", "P200"));
        scanDocument(makeDocument("王晓亮", "P201"));
        visibleButton("add_one_house")->click();
        QCOMPARE(allGuestNames(), "王晓明, 王晓亮");
    }

    // A document with another number is scanned for a guest who already has one. Its holder may replace the guest or
    // share the room, so the user has to decide.
    void replacingGuestWithNumberNeedsConfirmation_data()
    {
        QTest::addColumn<QByteArray>("sta");
        QTest::addColumn<bool>("isScanned");
        QTest::addRow("guest in house") << QByteArray(StaySta::IN_HOUSE.data()) << false;
        QTest::addRow("reserved guest") << QByteArray(StaySta::RESERVED.data()) << false;
        QTest::addRow("typed") << QByteArray() << false;
        QTest::addRow("scanned") << QByteArray() << true;
    }
    void replacingGuestWithNumberNeedsConfirmation()
    {
        QFETCH(QByteArray, sta);
        QFETCH(bool, isScanned);
        const auto openFormWithGuest = [&] {
            openForm(sta.isEmpty() ? DataUtil::generateInitFMasterDto() : createStayRecord(sta, "Zhang San", "P100"));
            if (isScanned)
                scanDocument(makeDocument("Zhang San", "P100"));
            else if (sta.isEmpty()) {
                typeName("Zhang San");
                typeIdNo("P100");
            }
            shownGuest().mobile = "13800001111";
        };
        openFormWithGuest();
        scanDocument(makeDocument("ZHANG SAN", "P101")); // a new document of the same guest
        QCOMPARE(nameNumberAndPhone(shownGuest()), "ZHANG SAN/P101/13800001111");
        for (const auto &[answer, expectedNames] :
             {std::pair("yesLabel", "BERG BEN"), {"add_one_house", "Zhang San, BERG BEN"}}) {
            openFormWithGuest();
            scanDocument(makeDocument("BERG BEN", "P200"));
            QCOMPARE(nameNumberAndPhone(shownGuest()), "Zhang San/P100/13800001111");
            visibleButton(answer)->click();
            QCOMPARE(allGuestNames(), expectedNames);
        }
        // The scanner may read a document although the user hasn't clicked its button. The user has to decide about
        // this document, too.
        NoticeBar bar(&window);
        openFormWithGuest();
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        QTRY_VERIFY(visibleButton("add_one_house"));
        QTest::qWait(500); // a new question ignores clicks at first
        visibleButton("add_one_house")->click();
        QCOMPARE(allGuestNames(), "Zhang San, BERG BEN");
    }

    // Two documents were scanned, but the user has closed the notices about them. The save asks about their holders,
    // because they wouldn't be registered otherwise.
    void unassignedDocumentBlocksSave()
    {
        NoticeBar bar(&window);
        for (const auto &[answer, expectedGuestCount] : {std::pair("add_one_house", 3), {"noLabel", 1}}) {
            openForm(DataUtil::generateInitFMasterDto());
            scanDocument(makeDocument("KIM YUNA", "M12045678"));
            for (const auto *idNo : {"P200", "P201"})
                scanDocumentAndCloseNotice(makeDocument("BERG BEN", idNo));
            QVERIFY(canSaveAfterAnswer(answer));
            QCOMPARE(guests->count(), expectedGuestCount);
        }
    }

    // A reservation without edits needs no save before its check-in. But if the user hasn't decided about a scanned
    // document, the reservation is saved first, because the save asks about the document.
    void unassignedDocumentBlocksCheckIn()
    {
        NoticeBar bar(&window);
        openForm(createStayRecord(StaySta::RESERVED.data(), "KIM YUNA", "M12045678"));
        QSignalSpy saveRequests(stay.get(), &ShownStay::saveRequested);
        bool isAllowed = false;
        stay->saveThenRun({form.get(), [&] { isAllowed = true; }});
        QVERIFY(std::exchange(isAllowed, false) && !stay->hasUnsavedEdits());
        scanDocumentAndCloseNotice(makeDocument("BERG BEN", "P200"));
        stay->saveThenRun({form.get(), [&] { isAllowed = true; }});
        QVERIFY(!isAllowed && saveRequests.count() == 1);
    }

    // The user starts the check-in, but leaves the form without a decision about the document. A notice remains, and
    // the next save of the form asks again.
    void leavingFormKeepsNoticeOfUnassignedDocument()
    {
        NoticeBar bar(&window);
        openForm(createStayRecord(StaySta::RESERVED.data(), "KIM YUNA", "M12045678"));
        scanDocumentAndCloseNotice(makeDocument("BERG BEN", "P200"));
        stay->saveThenRun({form.get(), [] { QFAIL("went on"); }});
        Q_EMIT stay->screenClosed();
        QTRY_VERIFY(NoticeBar::hasNotice("withoutStayP200"));
        QVERIFY(canSaveAfterAnswer("yesLabel") && !NoticeBar::hasNotice("withoutStayP200"));
        QCOMPARE(shownGuest().name, "BERG BEN");
    }

    // The user closes a new form while a scanned document is waiting to be processed. The question about it must not
    // appear any more, only the notice.
    void closedFormAsksNothingAboutWaitingDocument()
    {
        NoticeBar bar(&window);
        openForm(DataUtil::generateInitFMasterDto());
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        auto inputPause = TypeAhead::pauseInput(form.get());
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        Q_EMIT stay->screenClosed();
        inputPause.reset();
        QTRY_VERIFY(NoticeBar::hasNotice("withoutStayP200"));
        QVERIFY(!NoticeBar::hasNotice("document"));
    }

    // The user has typed the name in other letters than the document, or a short form of the first name. The user
    // confirms that the document belongs to this guest.
    void documentWithOtherSpellingCanBeConfirmed()
    {
        NoticeBar bar(&window);
        for (const auto &[typedName, documentName] : {std::pair("Xie Fei", "谢飞"), {"Bill Gray", "GRAY WILLIAM"}}) {
            openForm(DataUtil::generateInitFMasterDto());
            typeName(typedName);
            shownGuest().mobile = "13800002222";
            scanDocumentAndCloseNotice(makeDocument(documentName, "P200"));
            QVERIFY(canSaveAfterAnswer("yesLabel"));
            QCOMPARE(allGuestNames(), documentName);
        }
    }

    // A document is scanned while the form is hidden by another step. It must not replace the guest whom the user has
    // typed.
    void documentDoesNotReplaceGuestOfHiddenForm()
    {
        NoticeBar bar(&window);
        openForm(DataUtil::generateInitFMasterDto());
        typeName("Bill Gray");
        form->hide();
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        QTRY_VERIFY(visibleButton("add_one_house"));
        QCOMPARE(shownGuest().name, "Bill Gray");
    }

    // The user types a new name over that of a known guest, whose new document is then scanned. The known guest can be
    // added as a sharer.
    void replacedGuestCanBeAddedAsSharer()
    {
        NoticeBar bar(&window);
        openForm(createStayRecord(StaySta::IN_HOUSE.data(), "Zhang San", "P100"));
        typeName("Zhou Min");
        scanDocumentAndCloseNotice(makeDocument("ZHANG SAN", "P101"));
        QVERIFY(canSaveAfterAnswer("add_one_house"));
        QCOMPARE(allGuestNames(), "Zhou Min, ZHANG SAN");
    }

    // A second passport with the same name is scanned. The save doesn't ask about it, because it belongs to the same
    // guest.
    void secondPassportOfGuestDoesNotBlockSave()
    {
        NoticeBar bar(&window);
        openForm(DataUtil::generateInitFMasterDto());
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        Q_EMIT scanner->documentScanned(makeDocument("KIM YUNA", "M30099999"));
        QTRY_VERIFY(visibleButton("yesLabel"));
        QVERIFY(canSaveAfterAnswer());
    }

    // A document is scanned twice. After the user has discarded it once, the save doesn't ask about it again.
    void discardedDocumentDoesNotBlockSave()
    {
        NoticeBar bar(&window);
        openForm(createStayRecord(StaySta::IN_HOUSE.data(), "KIM YUNA", "M12045678"));
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        QTRY_VERIFY(visibleButton("add_one_house"));
        scanDocument(makeDocument("BERG BEN", "P200"));
        QTRY_VERIFY(visibleButton("cancelLabel"));
        QTest::qWait(500);
        visibleButton("cancelLabel")->click();
        QTRY_VERIFY(!visibleButton("add_one_house"));
        QVERIFY(canSaveAfterAnswer());
    }

    // A document is scanned while the stay is being saved. The question about it appears after the save.
    void documentDuringSaveIsAskedAboutAfterwards()
    {
        NoticeBar bar(&window);
        openForm(DataUtil::generateInitFMasterDto());
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        const auto saved = createStayRecord(StaySta::IN_HOUSE.data(), "KIM YUNA", "M12045678");
        guests->handleSaved(saved);
        stay->replaceRecord(saved);
        QTRY_VERIFY(visibleButton("yesLabel") && !visibleButton("add_one_house"));
        QTest::qWait(500); // a new question ignores clicks at first
        visibleButton("yesLabel")->click();
        QCOMPARE(guests->count(), 2);
    }

    // The question before the save replaces the notice about the scanned document. If the user cancels the question,
    // the notice is shown again, even if the user had closed it before.
    void documentQuestionReplacesNotice()
    {
        NoticeBar bar(&window);
        const auto cancelQuestion = [&] {
            guests->runSaveChecks({form.get(), [] { QFAIL("went on"); }});
            QVERIFY(QTest::qWaitFor([] { return visibleButton("cancelLabel"); }) && !NoticeBar::hasNotice("document"));
            visibleButton("cancelLabel")->click();
            QVERIFY(NoticeBar::hasNotice("document"));
        };
        openForm(DataUtil::generateInitFMasterDto());
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        QTRY_VERIFY(NoticeBar::hasNotice("document"));
        cancelQuestion();
        removeGuestReplacementQuestion();
        cancelQuestion();
        QTest::qWait(500); // a new question ignores clicks at first
        visibleButton("add_one_house")->click();
        QCOMPARE(guests->count(), 2);
        QVERIFY(canSaveAfterAnswer());
    }

    // A document is scanned while the program asks whether to check the guest in under the booker's name. Its holder
    // may replace the booker, share the room, or belong to another room.
    void documentDuringCheckInNeedsConfirmation()
    {
        // Only Kim Mina belongs to another room.
        const auto createSwitchToRoom = [](const ScannedGuest &document, const QString &) {
            const std::function<void()> switchToRoom = [] {};
            const std::function<void()> nothingToSwitch;
            return document.name == u"KIM MINA" ? switchToRoom : nothingToSwitch;
        };
        const RoomGuests::Options options{.createSwitchToRoomOfScannedGuest = createSwitchToRoom,
                                          .addsGuestPerScan = true};
        for (const auto &[name, answer, expectedNames] : {std::tuple("KIM MINA", "", "Lake Tours"),
                                                          {"BERG BEN", "yesLabel", "BERG BEN"},
                                                          {"BERG BEN", "add_one_house", "Lake Tours, BERG BEN"}}) {
            openForm(createStayRecord(StaySta::RESERVED.data(), "Lake Tours", ""), options);
            auto *question = TheAlert::show("Under this name?");
            Q_EMIT scanner->documentScanned(makeDocument(name, "P200"));
            auto inputPause = TypeAhead::pauseInput(form.get());
            question->closeWithoutAnswer();
            guests->requireConfirmationToReplaceGuests();
            QVERIFY(canSaveAfterAnswer(*answer ? answer : nullptr));
            QCOMPARE(allGuestNames(), expectedNames);
            inputPause.reset();
        }
    }

    void languageFollowsCountryOfNewGuest()
    {
        auto passport = makeDocument("BERG BEN", "P200");
        passport.country = "US";
        const auto newStay = DataUtil::generateInitFMasterDto();
        auto namelessStay = createStayRecord(StaySta::IN_HOUSE.data(), "", "");
        namelessStay.masterGuest.nation = "CN";
        auto agencyBooking = createStayRecord(StaySta::RESERVED.data(), "Lake Tours", ""), namedBooking = agencyBooking;
        agencyBooking.masterGuest.language = "";
        namedBooking.masterGuest.name = "Ben Berg";
        namedBooking.masterGuest.language = "K";
        for (const auto &[stay, language] :
             {std::pair(newStay, "E"), {namelessStay, "E"}, {agencyBooking, "E"}, {namedBooking, "K"}}) {
            openForm(stay);
            QVERIFY(!this->stay->hasUnsavedEdits());
            scanDocument(passport);
            QCOMPARE(shownGuest().name, "BERG BEN");
            QCOMPARE(shownGuest().language, language);
        }
        // The reservation contains only the guest's name. When the user enters the country at the check-in, the
        // language is derived from it.
        auto stayWithoutCountry = createStayRecord(StaySta::RESERVED.data(), "Ben Berg", "");
        stayWithoutCountry.masterGuest.nation = stayWithoutCountry.masterGuest.language = "";
        openForm(stayWithoutCountry);
        shownGuest().nation = "US";
        guests->handleCountryEdited(0);
        QCOMPARE(shownGuest().language, "E");
        // The user has chosen the main guest's language. A scanned document doesn't change it, and a sharer gets the
        // language of their own country.
        openForm(newStay);
        shownGuest().language = "K";
        scanDocument(passport);
        QVERIFY(guests->addGuest());
        shownGuestIndex = 1;
        typeName("陈静");
        shownGuest().nation = "CN";
        guests->handleCountryEdited(1);
        QCOMPARE(guests->at(0).masterGuest.language, "K");
        QCOMPARE(shownGuest().language, "C");
    }

    // A Chinese guest is added to a foreigner's room, so the form starts with the document type "passport". The typed
    // number is still recognised as a national ID, and its wrong last digit is reported.
    void nationalIdNumberIsValidated()
    {
        openForm(createStayRecord(StaySta::IN_HOUSE.data(), "Ben Berg", "P301"));
        QVERIFY(guests->addGuest());
        shownGuestIndex = 1;
        shownGuest().sex = StaticConst::SEX_FEMALE;
        typeName("陈静");
        typeIdNo("990101198803121220"); // the correct last digit is 6
        QTRY_COMPARE(QByteArray(guests->validateBeforeSave(1).text), "card_no_exception");
    }

    // The user has mistyped the birth date in the ID number. The scanned ID card with the same name corrects it,
    // without a question about a second guest.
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
        QCOMPARE(guests->count(), 1);
        QCOMPARE(shownGuest().idNo, "990101198803121226");
        QCOMPARE(shownGuest().birth.date(), card.birth);
    }

    // A document that is scanned during the save belongs to the next room, even if the save fails. One that is scanned
    // while the error message is open belongs to this room.
    void documentDuringRefusedSaveGoesToNextRoom()
    {
        openForm(createStayRecord(StaySta::RESERVED.data(), "KIM YUNA", ""),
                 {.isSaveRunning = [] { return true; }, .addsGuestPerScan = true});
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        auto inputPause = TypeAhead::pauseInput(form.get());
        Q_EMIT scanner->documentScanned(makeDocument("BERG BEN", "P200"));
        auto *refusal = TheAlert::show("The connection was lost.");
        Q_EMIT scanner->documentScanned(makeDocument("KIM MINA", "M300"));
        inputPause.reset();
        refusal->closeWithoutAnswer();
        waitForReplies();
        QCOMPARE(guests->count(), 2);
        QCOMPARE(guests->at(1).masterGuest.name, "KIM MINA");
        guests->handleSaved(guests->at(0));
        auto nextStay = createStayRecord(StaySta::RESERVED.data(), "", "");
        nextStay.masterBase.id = 8;
        stay->replaceRecord(nextStay);
        QTRY_COMPARE(shownGuest().name, "BERG BEN");
    }

    void swappedSharersKeepTheirData()
    {
        auto record = createStayRecord(StaySta::IN_HOUSE.data(), "Ben Berg", "P301");
        auto sharer = createStayRecord(StaySta::IN_HOUSE.data(), "Wang Xiaoming", "P300");
        sharer.masterBase.id = 8;
        record.masterLiveList = {sharer};
        openForm(record);
        typeName("Wang Xiaoming");
        typeIdNo("P300");
        waitForReplies();
        QCOMPARE(nameNumberAndPhone(shownGuest()), "Wang Xiaoming/P300/13900003000");
    }

    void bookerKeepsPhoneWhenScannedSecond()
    {
        openForm(createStayRecord(StaySta::RESERVED.data(), "Kim Yuna", ""));
        scanDocument(makeDocument("BERG BEN", "P200"));
        QCOMPARE(shownGuest().mobile, "");
        QVERIFY(guests->addGuest());
        shownGuestIndex = 1;
        scanDocument(makeDocument("KIM YUNA", "M12045678"));
        QCOMPARE(nameNumberAndPhone(shownGuest()), "KIM YUNA/M12045678/13800001111");
        scanDocument(makeDocument("LI WEI", "P201"));
        visibleButton("yesLabel")->click();
        QCOMPARE(nameNumberAndPhone(shownGuest()), "LI WEI/P201/");
        // Another person's document is scanned by mistake and replaces the booker. When the booker's own document is
        // scanned, the booker gets the phone number of the reservation back.
        for (const auto *booked : {"Kim Yuna", "Ms Kim"}) {
            openForm(createStayRecord(StaySta::RESERVED.data(), booked, ""));
            scanDocument(makeDocument("BERG BEN", "P200"));
            scanDocument(makeDocument("KIM YUNA", "M12045678"));
            visibleButton("yesLabel")->click();
            QCOMPARE(nameNumberAndPhone(shownGuest()), "KIM YUNA/M12045678/13800001111");
        }
        // Mr Smith has booked the room, but his wife's passport is scanned first. His phone number must not be assigned
        // to her.
        const auto makeSmithPassport = [](const char *name, const char *idNo, QLatin1String sex) {
            auto passport = makeDocument(name, idNo);
            passport.sex = sex;
            passport.birth = QDate(1980, 3, 5);
            return passport;
        };
        openForm(createStayRecord(StaySta::RESERVED.data(), "Mr Smith", ""));
        scanDocument(makeSmithPassport("SMITH MARY", "P500", StaticConst::SEX_FEMALE));
        QCOMPARE(nameNumberAndPhone(shownGuest()), "SMITH MARY/P500/");
        scanDocument(makeSmithPassport("SMITH JOHN", "P501", StaticConst::SEX_MALE));
        visibleButton("add_one_house")->click();
        QCOMPARE(nameNumberAndPhone(guests->at(1).masterGuest), "SMITH JOHN/P501/13800001111");
    }

    // The user types another guest's name over that of the booker. Sex and country are only required once the new guest
    // has a passport number.
    void replacementRequiresSexAndCountry()
    {
        openForm(createStayRecord(StaySta::RESERVED.data(), "Wang Fan", "P100"));
        typeName("Ben Berg");
        waitForReplies();
        QVERIFY(canSaveAfterAnswer());
        QCOMPARE(shownGuest().sex + shownGuest().nation + shownGuest().idNo, "");
        QCOMPARE(guests->validateBeforeSave(0).field, nullptr);
        typeIdNo("P200");
        waitForReplies();
        QVERIFY(canSaveAfterAnswer());
        QCOMPARE(guests->validateBeforeSave(0).field, "sex");
    }

    void numberBeforeNameReplacesGuest()
    {
        openForm(createStayRecord(StaySta::IN_HOUSE.data(), "Zhang San", ""));
        typeIdNo("P200");
        waitForReplies();
        typeName("Li Wei");
        waitForReplies();
        QString summary; // shown beside the form
        connect(stay.get(), &ShownStay::recordChanged, this, [&] { summary = nameNumberAndPhone(shownGuest()); });
        QVERIFY(canSaveAfterAnswer("yesLabel"));
        QCOMPARE(summary, "Li Wei/P200/");
        QCOMPARE(nameNumberAndPhone(shownGuest()), "Li Wei/P200/");
    }

    void newPassportKeepsGuest()
    {
        auto record = DataUtil::generateInitFMasterDto();
        record.masterGuest.idCode = "02";
        openForm(record);
        typeName("Wang");
        typeIdNo("P300");
        waitForReplies();
        QCOMPARE(shownGuest().name, "Wang Xiaoming");
        typeIdNo("P301");
        waitForReplies();
        QCOMPARE(nameNumberAndPhone(shownGuest()), "Wang Xiaoming/P301/13900003000");
        QCOMPARE(shownGuest().nation, "MY");
        QCOMPARE(shownGuest().race, "HU");
    }
};

QTEST_MAIN(GuestIdentityTest)
#include "guest_identity.moc"
