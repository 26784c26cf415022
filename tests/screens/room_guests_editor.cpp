#include "screens/checkin/one_page/room_guests_editor.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "base/user_action.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/new_stay_defaults.h"
#include "peers/device_fixture.h"
#include "peers/hotel_fixture.h"
#include "screens/checkin/one_page/master_live_item.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/member_card_reader_button.h"
#include "ui/forms/layout.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/the_alert.h"

#include <QLabel>
#include <QLineEdit>

class RoomGuestsEditorTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    std::unique_ptr<PracticeDevices> practiceDevices;
    QWidget window;
    std::unique_ptr<ShownStay> stay;
    RoomGuestsEditor *guestsEditor = nullptr;
    QLineEdit *nextFormField = nullptr;
    const QString readDocumentCommand = "101|E|10"; // the command for the document scanner

    const MasterGuest &enteredGuest(int index)
    {
        guestsEditor->writeEditsToGuests();
        return index == 0 ? (*stay)->masterGuest : (*stay)->masterLiveList[index - 1].masterGuest;
    }
    void typeIdNo(const QString &idNo) { typeIntoField("id_card_no", idNo); }
    // Types into the field with this caption, in the row of the guest that has the focus.
    void typeIntoField(const char *caption, const QString &text)
    {
        for (auto *field : guestsEditor->findChildren<QLineEdit *>())
            if (field->accessibleName() == Language::text(caption) &&
                field->parentWidget()->isAncestorOf(QApplication::focusWidget())) {
                UserActionId::begin();
                field->setFocus();
                field->selectAll();
                QTest::keyClicks(field, text);
                return QTest::keyClick(field, Qt::Key_Tab);
            }
        QFAIL("no guest has the focus");
    }
    QString idNoOfReturningGuest() const
    {
        return hotel->database
            .queryValue("select g.id_no from master_guest g join master_base m on m.id = g.id where m.sta = 'O' and "
                        "g.id_code = '01' order by g.id")
            .toString();
    }
    static bool isTextVisible(const QString &text)
    {
        const auto widgets = QApplication::allWidgets();
        return std::any_of(widgets.begin(), widgets.end(), [&](QWidget *widget) {
            return widget->isVisible() && widget->property("text").toString().contains(text);
        });
    }
    static bool clickButton(const char *caption)
    {
        const auto findAndClick = [&] {
            for (auto *widget : QApplication::allWidgets())
                if (auto *button = qobject_cast<QPushButton *>(widget);
                    button && button->isVisible() && button->text() == Language::text(caption)) {
                    button->click();
                    return true;
                }
            return false;
        };
        return QTest::qWaitFor(findAndClick, 60000);
    }

private Q_SLOTS:
    void initTestCase()
    {
        hotel = startHotelAndLogIn(temporaryFolder.path());
        QVERIFY(hotel);
        QVERIFY(fetchCodeTables());
        practiceDevices = startPracticeDevices(temporaryFolder.filePath("prints"), "fserver_scan");
        DeviceChannel::commandInterval = std::chrono::milliseconds(20);
        window.resize(1000, 300);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
    }
    void init()
    {
        stay = std::make_unique<ShownStay>();
        stay->replaceRecord(DataUtil::generateInitFMasterDto());
        guestsEditor = new RoomGuestsEditor(*stay);
        Column{guestsEditor, nextFormField = new QLineEdit}.attachTo(&window);
        guestsEditor->showGuests();
        guestsEditor->show();
        nextFormField->show();
        guestsEditor->focusMainGuestName();
    }
    void cleanup()
    {
        delete guestsEditor;
        delete nextFormField;
    }

    void openingManyStaysDoesNotSlowDown()
    {
        const auto measureOpening = [this](int stays) {
            const auto startTime = std::clock();
            while (stays-- > 0)
                stay->replaceRecord(DataUtil::generateInitFMasterDto());
            return std::clock() - startTime;
        };
        const auto timeAtFirst = measureOpening(50);
        measureOpening(900);
        QCOMPARE_LT(measureOpening(50), 5 * timeAtFirst);
    }

    // Three documents are scanned one after the other. The photo of each may arrive after the next document was
    // scanned.
    void documentsAndPhotosAreAssignedToTheirGuests()
    {
        auto *scanner = guestsEditor->findChild<DocumentScanner *>();
        QSignalSpy scanReplies(scanner, &DocumentScanner::documentsFound);
        QTRY_COMPARE(scanReplies.size(), 1);
        QCOMPARE(enteredGuest(0).name, ""); // a document that was already on the scanner isn't assigned
        const std::pair<const char *, QRgb> people[] = {
            {"周敏", 0x3b6ea5}, {"郑伟", 0x4a5568}, {"SMITH JOHN", 0x2f7d5b}};
        for (int i = 0; i < 3; ++i) {
            if (i > 0)
                guestsEditor->addGuest();
            scanner->click();
            QTRY_COMPARE(enteredGuest(i).name, people[i].first);
        }
        const auto hasPhoto = [&](int i) {
            const auto photo = QImage::fromData(guestsEditor->scannedGuestsByIdNo().value(enteredGuest(i).idNo).pic);
            return !photo.isNull() &&
                   photo.pixel(photo.width() / 2, photo.height() - 5) == (0xff000000 | people[i].second);
        };
        for (int i = 0; i < 3; ++i) {
            QCOMPARE(enteredGuest(i).name, people[i].first);
            QTRY_VERIFY2(hasPhoto(i), people[i].first);
        }
    }

    // The user opens another step of the form before the scanner replies. The document on it may belong to the previous
    // guest.
    void documentLeftOnSlowScannerIsNotAssigned()
    {
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "slow");
        auto *scanner = guestsEditor->findChild<DocumentScanner *>();
        QSignalSpy scanReplies(scanner, &DocumentScanner::documentsFound);
        scanner->readAlreadyPlacedDocuments();
        practiceDevices->receivedCommands.clear();
        QTRY_VERIFY(practiceDevices->receivedCommands.contains(readDocumentCommand));
        scanner->readAlreadyPlacedDocuments();
        QTest::qWait(100);
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "done");
        QTRY_VERIFY(!scanReplies.isEmpty());
        QTest::qWait(100);
        QCOMPARE(enteredGuest(0).name, "");
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "works");
    }

    // An empty scanner hasn't replied to the request that is sent when the form opens.
    void firstClickScansAfterUnansweredRequest()
    {
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "stall");
        practiceDevices->receivedCommands.clear();
        auto *scanner = guestsEditor->findChild<DocumentScanner *>();
        QSignalSpy scanned(scanner, &DocumentScanner::documentScanned);
        QTRY_COMPARE(practiceDevices->receivedCommands.count(readDocumentCommand), 1);
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "works");
        scanner->click();
        QTRY_COMPARE(scanned.size(), 1);
    }

    // While the scanner is reading the document, the user types the guest's name. The document replaces it.
    void restOfTypedNameIsIgnoredAfterScan()
    {
        const auto originalPause = std::exchange(TypeAhead::screenReadingPause, std::chrono::milliseconds(10000));
        const auto restore = qScopeGuard([originalPause] { TypeAhead::screenReadingPause = originalPause; });
        auto *scanner = guestsEditor->findChild<DocumentScanner *>();
        QSignalSpy scanReplies(scanner, &DocumentScanner::documentsFound);
        QTRY_COMPARE(scanReplies.size(), 1);
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "slow");
        practiceDevices->receivedCommands.clear();
        scanner->click();
        QTRY_VERIFY(practiceDevices->receivedCommands.contains(readDocumentCommand));
        const auto *nameField = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        QVERIFY(nameField);
        const auto typeText = [this](const QString &text) {
            for (const auto letter : text)
                QTest::sendKeyEvent(QTest::Click, window.windowHandle(), Qt::Key_unknown, letter, Qt::NoModifier);
        };
        typeText("Zheng");
        QSignalSpy scanned(scanner, &DocumentScanner::documentScanned);
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "done");
        QTRY_COMPARE(scanned.size(), 1);
        const auto scannedName = scanned[0][0].value<ScannedGuest>().name;
        QTRY_COMPARE(nameField->text(), scannedName);
        typeText(" Wei");
        QCOMPARE(nameField->text(), scannedName);
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "works");
    }

    // The user may request all documents before the first scan, request each one separately, or scan them without a
    // request.
    void nextDocumentGoesToGuestWithoutOne_data()
    {
        QTest::addColumn<int>("askedBefore");
        QTest::addColumn<int>("askedEachTime");
        QTest::addRow("scanned without a request") << 0 << 0;
        QTest::addRow("all requested before the scan") << 3 << 0;
        QTest::addRow("each requested") << 0 << 1;
    }
    void nextDocumentGoesToGuestWithoutOne()
    {
        QFETCH(int, askedBefore);
        QFETCH(int, askedEachTime);
        guestsEditor->addGuest();
        QTest::keyClicks(QApplication::focusWidget(), "cy"); // a name without a document
        guestsEditor->addGuest();
        guestsEditor->focusMainGuestName();
        auto *scanner = guestsEditor->findChild<DocumentScanner *>();
        const auto startScan = [scanner](int times) {
            while (times-- > 0)
                scanner->click();
        };
        startScan(askedBefore);
        for (const char *name : {"Ann", "Bo", "Cy", "Bo"}) {
            startScan(askedEachTime);
            ScannedGuest document;
            document.name = name;
            document.idNo = QString("P77%1").arg(name);
            Q_EMIT scanner->documentScanned(document);
        }
        QCOMPARE(enteredGuest(0).name + ' ' + enteredGuest(1).name + ' ' + enteredGuest(2).name, "Ann Cy Bo");
    }

    void unknownDocumentReplacesNoGuest()
    {
        auto *scanner = guestsEditor->findChild<DocumentScanner *>();
        const auto scanDocument = [&](const char *name) {
            ScannedGuest document;
            document.name = name;
            document.idNo = QString("P77%1").arg(name);
            Q_EMIT scanner->documentScanned(document);
        };
        scanDocument("Ann");
        scanDocument("Dee");
        QCOMPARE(enteredGuest(0).name, "Ann");
        scanner->click(); // the user requests a document
        scanDocument("Dee");
        QVERIFY(clickButton("yesLabel"));
        QCOMPARE(enteredGuest(0).name, "Dee");
        // A sharer is deleted, and another one is added. The new sharer must not get the deleted sharer's phone number.
        guestsEditor->addGuest();
        typeIntoField("cellphone", "13800002222");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete, Qt::AltModifier);
        scanDocument("Eve");
        guestsEditor->addGuest();
        QCOMPARE(enteredGuest(1).name, "Eve");
        QCOMPARE(enteredGuest(1).mobile, "");
        // A sharer is deleted while the next line contains another guest. This guest must not get the deleted sharer's
        // phone number either.
        NoticeBar bar(&window);
        scanDocument("Fay");
        QTest::qWait(500); // a new question ignores clicks at first
        QVERIFY(clickButton("noLabel"));
        guestsEditor->addGuest();
        guestsEditor->findChildren<MasterLiveItem *>()[1]->focusNameField();
        typeIntoField("cellphone", "");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Backtab);
        QTest::keyClicks(QApplication::focusWidget(), "13800002222");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete, Qt::AltModifier);
        QCOMPARE(enteredGuest(1).mobile, "");
    }

    // The server finds a member by the main guest's ID number. Its reply arrives after the user has added another
    // guest, and must only change the main guest.
    void idNumberFindsMember()
    {
        typeIdNo("990101198803121226");
        guestsEditor->addGuest();
        QTRY_COMPARE((*stay)->masterBase.memberNo, "V80001");
        QCOMPARE(enteredGuest(0).name, "沈若兰");
        QCOMPARE(enteredGuest(0).birth.date(), QDate(1988, 3, 12));
        QCOMPARE(enteredGuest(1).name, "");
        QVERIFY(isTextVisible("金卡"));
    }

    // The form doesn't show the sex and the country, but they are reported to the police. So they are derived from the
    // ID number, without waiting for the server.
    void idNumberSetsSexAndCountry()
    {
        (*stay)->masterGuest.sex = StaticConst::SEX_FEMALE;
        (*stay)->masterGuest.nation = "SE";
        guestsEditor->addGuest();
        typeIdNo("990101198404120031");
        QCOMPARE(enteredGuest(0).sex, StaticConst::SEX_FEMALE);
        QCOMPARE(enteredGuest(1).sex, StaticConst::SEX_MALE);
        QCOMPARE(enteredGuest(1).nation, "CN");
    }

    // The user has typed a passport number, but no country. The police require the country of foreign guests, so the
    // save is refused.
    void typedPassportRequiresCountry()
    {
        (*stay)->masterGuest.name = "Main";
        (*stay)->masterGuest.idCode = "02";
        guestsEditor->showGuests();
        guestsEditor->addGuest();
        typeIntoField("name", "Ann Abel");
        typeIdNo("P7654321");
        const auto isSaveAllowed = [this] {
            bool isAllowed = false;
            guestsEditor->runSaveChecks({this, [&] { isAllowed = true; }});
            return QTest::qWaitFor([&] { return isAllowed; }, 60000) && guestsEditor->validate();
        };
        QVERIFY(!isSaveAllowed());
        QVERIFY(isTextVisible(Language::text("choise_true_nation")));
        QTest::keyClicks(QApplication::focusWidget(), "SE");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        QVERIFY(isSaveAllowed());
        QCOMPARE(enteredGuest(1).nation, "SE");
    }

    // The user corrects a typing error in the sharer's name, which keeps the passport number. The hidden country is
    // copied from the main guest again, because it has changed there.
    void correctedNameKeepsGuest()
    {
        (*stay)->masterGuest.nation = "SE";
        guestsEditor->addGuest();
        typeIntoField("name", "Ann Abel");
        typeIdNo("P7654321");
        typeIntoField("name", "Ann Able");
        (*stay)->masterGuest.nation = "KR";
        bool isAllowed = false;
        guestsEditor->runSaveChecks({this, [&] { isAllowed = true; }});
        QTRY_VERIFY(isAllowed);
        QCOMPARE(enteredGuest(1).name, "Ann Able");
        QCOMPARE(enteredGuest(1).idNo, "P7654321");
        QCOMPARE(enteredGuest(1).nation, "KR");
        typeIntoField("name", "Ben Berg"); // too different for a typing error
        guestsEditor->runSaveChecks({});
        QVERIFY(clickButton("noLabel"));
    }

    // Two members have the typed ID number. A notice reports this without moving the focus, and no card is applied
    // until the user selects one.
    void ambiguousMemberNeedsSelection()
    {
        hotel->database.run("insert into member(id, name, id_no) values (90, 'Twin', 'P7007'), (91, 'Twin', 'P7007')");
        hotel->database.run(
            "insert into member_card(card_no, inner_card_no, member_id) values ('V90', 90, 90), ('V91', 91, 91)");
        NoticeBar bar(&window);
        typeIdNo("P7007");
        auto *nextField = QApplication::focusWidget();
        QTRY_VERIFY(isTextVisible(Language::text("members_with_id_no")));
        QVERIFY(nextField->hasFocus());
        QVERIFY((*stay)->masterBase.memberNo.isEmpty());
        typeIdNo("P7008"); // the first number was a typing error
        QVERIFY(!isTextVisible(Language::text("members_with_id_no")));
    }

    // The notice about a returning guest appears while the user is typing the phone number, and must not interrupt
    // that.
    void returningGuestIsAnnounced()
    {
        const auto idNo = idNoOfReturningGuest();
        typeIdNo(idNo);
        QTest::keyClicks(QApplication::focusWidget(), "138");
        QTRY_VERIFY(isTextVisible(Language::text("guest_was_here", idNo)));
        QTest::keyClicks(QApplication::focusWidget(), "00002222");
        QCOMPARE(enteredGuest(0).mobile, "13800002222");
        QVERIFY(!enteredGuest(0).name.isEmpty());
        for (const auto *label : guestsEditor->findChildren<QLabel *>())
            if (label->accessibleName() == Language::text("check_in_times") && label->isVisible())
                QCOMPARE(label->text(), "1");
    }

    // The server finds a returning guest whose previous stay contains a phone number. The number that the user has
    // typed is newer, so it is kept.
    void typedPhoneIsNotOverwritten()
    {
        typeIdNo(idNoOfReturningGuest());
        QTRY_VERIFY(!enteredGuest(0).mobile.isEmpty());
        const auto previousPhone = enteredGuest(0).mobile;
        typeIdNo("990101198803121226"); // belongs to another guest
        QTRY_COMPARE(enteredGuest(0).name, "沈若兰");
        QVERIFY(enteredGuest(0).mobile != previousPhone);
        typeIntoField("cellphone", "13800002222");
        const auto name = enteredGuest(0).name;
        typeIdNo(idNoOfReturningGuest());
        QTRY_VERIFY(enteredGuest(0).name != name);
        QCOMPARE(enteredGuest(0).mobile, "13800002222");
    }

    // The user mistypes the ID number, and the server fills in the data of another guest. This data is removed when the
    // user corrects the number and the name.
    void correctedNumberClearsWrongGuest()
    {
        typeIdNo(idNoOfReturningGuest());
        QTRY_VERIFY(!enteredGuest(0).mobile.isEmpty());
        typeIdNo("P7654321");
        QVERIFY(!enteredGuest(0).mobile.isEmpty()); // the phone is kept, as the guest may just have another document
        typeIntoField("name", "Ben Berg");
        QCOMPARE(enteredGuest(0).mobile, "");
        QCOMPARE(enteredGuest(0).idNo, "P7654321");
    }

    void correctedNumberRestoresTypedGuest()
    {
        typeIntoField("name", "Ben Berg");
        typeIntoField("cellphone", "13800002222");
        typeIdNo("990101198803121226");
        QTRY_COMPARE(enteredGuest(0).name, "沈若兰");
        typeIdNo("P7654321");
        QCOMPARE(enteredGuest(0).name, "Ben Berg");
        QCOMPARE(enteredGuest(0).sex, StaticConst::SEX_MALE);
        QCOMPARE(enteredGuest(0).nation, "CN");
        QCOMPARE(enteredGuest(0).mobile, "13800002222");
        QVERIFY(!enteredGuest(0).birth.isValid() && (*stay)->masterBase.memberNo.isEmpty());
    }

    // After the server has found a guest by the ID number, the user types another name. The next save asks whether that
    // is a different guest, but only once.
    void changedNameNeedsConfirmationOnce()
    {
        NoticeBar bar(&window);
        const QString number("990101198803121226");
        typeIntoField("name", "Ann Able");
        typeIdNo(number);
        QTRY_COMPARE(enteredGuest(0).name, "沈若兰");
        QVERIFY(isTextVisible(Language::text("number_of_another", number, "沈若兰", "Ann Able")));
        int allowedSaves = 0;
        const auto runChecksAndAnswer = [&](const char *answer = nullptr) {
            guestsEditor->runSaveChecks({this, [&] { ++allowedSaves; }});
            QVERIFY(!answer || clickButton(answer));
        };
        typeIntoField("name", "Ann Able");
        runChecksAndAnswer("cancelLabel");
        QCOMPARE(allowedSaves, 0);
        runChecksAndAnswer("noLabel");
        QTRY_COMPARE(allowedSaves, 1);
        runChecksAndAnswer(); // isn't asked again
        QTRY_COMPARE(allowedSaves, 2);
        QCOMPARE(enteredGuest(0).idNo, number);
        typeIntoField("name", "Ben Berg");
        typeIntoField("cellphone", "13800002222");
        runChecksAndAnswer("yesLabel");
        QTRY_COMPARE(allowedSaves, 3);
        QCOMPARE(enteredGuest(0).name, "Ben Berg");
        QCOMPARE(enteredGuest(0).idNo, "");
        QCOMPARE(enteredGuest(0).mobile, "13800002222");
        QVERIFY(!enteredGuest(0).birth.isValid() && (*stay)->masterBase.memberNo.isEmpty());
        // The guest has no passport number. The first validation fails with a warning, the second one succeeds.
        (*stay)->masterGuest.idCode = "02";
        guestsEditor->showGuests();
        QVERIFY(!guestsEditor->validate() && isTextVisible(Language::text("dax_ID_No_not_null")));
        QVERIFY(guestsEditor->validate());
    }

    // Two guests were scanned before a power failure. The form is restored from the tray, which only contains the
    // record, not the scanned documents.
    void restoredSharerKeepsIdentity()
    {
        auto restored = DataUtil::generateInitFMasterDto();
        restored.isTray = true;
        restored.masterLiveList = {restored.cloneEx()};
        restored.masterGuest.name = "周敏";
        restored.masterGuest.sex = StaticConst::SEX_FEMALE;
        auto &sharer = restored.masterLiveList[0].masterGuest;
        sharer.name = "郑伟";
        sharer.sex = StaticConst::SEX_MALE;
        stay->replaceRecord(restored);
        guestsEditor->showGuests();
        bool isAllowed = false;
        guestsEditor->runSaveChecks({this, [&] { isAllowed = true; }});
        QTRY_VERIFY(isAllowed);
        QCOMPARE(enteredGuest(0).sex, StaticConst::SEX_FEMALE);
        QCOMPARE(enteredGuest(1).sex, StaticConst::SEX_MALE);
    }

    // When a reservation is opened, the guest's preferences are loaded by the ID number. They are shown, but don't
    // count as an unsaved edit.
    void loadedPreferencesAreNotAnEdit()
    {
        const auto guestWithPreferences =
            hotel->database
                .queryRows("select g.id_no, b.id from master_guest g join guest_base b on b.id_no = "
                           "g.id_no join master_base m on m.id = g.id where m.sta = 'R'")
                .value(0);
        hotel->database.run("insert into guest_prefer(guest_id, amenity, prefer_front) values (?, 'PIL', 'quiet')",
                            {value(guestWithPreferences, "id")});
        hotel->database.run("insert into guest_black(guest_id, black_type) values (?, '1')",
                            {value(guestWithPreferences, "id")});
        NoticeBar bar(&window);
        auto booked = DataUtil::generateInitFMasterDto();
        booked.masterBase.id = 7;
        booked.masterBase.sta = StaySta::RESERVED;
        booked.masterBase.amenities = "EXT";
        booked.masterGuest.name = "Ida";
        booked.masterGuest.idNo = value(guestWithPreferences, "id_no").toString();
        stay->replaceRecord(booked);
        guestsEditor->showGuests();
        QTRY_COMPARE(enteredGuest(0).interest, "quiet");
        QCOMPARE((*stay)->masterBase.amenities, "EXT");
        QVERIFY(!stay->hasUnsavedEdits());
        // The user replaces the loaded preferences. They come from the guest's profile, not from the stay, so they are
        // removed from the loaded version of the stay. Otherwise, the next save would report a conflict.
        (*stay)->masterGuest.interest = "high floor";
        guestsEditor->runSaveChecks({});
        QCOMPARE((*stay)->masterGuest.interest + '/' + stay->loadedRecord().masterGuest.interest, "high floor/");
        const auto warning = "blacklist" + enteredGuest(0).idNo;
        QVERIFY(NoticeBar::hasNotice(warning));
        // When the stay of a guest in the house is opened, the preferences are shown, but not the warning about the
        // blacklist.
        NoticeBar::removeNotice(warning);
        booked.masterBase.id = 8;
        booked.masterBase.sta = StaySta::IN_HOUSE;
        stay->replaceRecord(booked);
        guestsEditor->showGuests();
        QTRY_COMPARE(enteredGuest(0).interest, "quiet");
        QVERIFY(!NoticeBar::hasNotice(warning));
    }

    // A tour operator has booked the room. The user types the guest's ID number first, then the name, and then corrects
    // the name. The guest replaces the tour operator, and keeps the ID number.
    void guestReplacesBooker()
    {
        auto booked = DataUtil::generateInitFMasterDto();
        booked.masterBase.id = 7;
        booked.masterBase.rsvId = 6;
        booked.masterBase.sta = StaySta::RESERVED;
        booked.masterGuest.name = "Lake Tours";
        booked.masterGuest.idNo = "P1";
        booked.masterGuest.mobile = "13800002222";
        stay->replaceRecord(booked);
        guestsEditor->showGuests();
        guestsEditor->focusMainGuestName();
        typeIdNo("P7654321");
        for (const auto *name : {"Lin Xao", "Lin Xiao"}) {
            typeIntoField("name", name);
            QCOMPARE(enteredGuest(0).idNo, "P7654321");
            QCOMPARE(enteredGuest(0).mobile, "");
        }
    }

    // The user mistypes the booker's ID number as that of a member, whose card is then applied. After the correction,
    // the booker has the previous card again, or none.
    void correctedIdNumberRestoresBookersCard()
    {
        for (const QString previousCard : {"", "V80002"}) {
            auto booked = DataUtil::generateInitFMasterDto();
            booked.masterBase.id = 7;
            booked.masterBase.sta = StaySta::RESERVED;
            booked.masterBase.ratecodeCategory = previousCard.isEmpty() ? "R" : "M";
            booked.masterBase.setMemberCard(previousCard);
            booked.masterGuest.name = "Ida";
            booked.masterGuest.idNo = "P1";
            booked.masterGuest.sex = StaticConst::SEX_FEMALE;
            booked.masterGuest.nation = "CN";
            stay->replaceRecord(booked);
            guestsEditor->showGuests();
            guestsEditor->focusMainGuestName();
            typeIdNo("990101198803121226");
            QTRY_COMPARE((*stay)->masterBase.memberNo, "V80001");
            QCOMPARE(enteredGuest(0).sex, StaticConst::SEX_FEMALE);
            QCOMPARE(enteredGuest(0).nation, "CN");
            (*stay)->masterBase.ratecodeCategory = "M";
            typeIdNo("P1");
            QCOMPARE(enteredGuest(0).name, "Ida");
            QCOMPARE((*stay)->masterBase.memberNo, previousCard);
        }
    }

    void lateReplyKeepsTypedCard()
    {
        typeIdNo(idNoOfReturningGuest());
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        QTest::keyClicks(QApplication::focusWidget(), "V8");
        QTRY_VERIFY(!enteredGuest(0).name.isEmpty());
        QTest::keyClicks(QApplication::focusWidget(), "0001");
        QCOMPARE(static_cast<QLineEdit *>(QApplication::focusWidget())->text(), "V80001");
    }

    void duplicateDocumentNumberIsRefused()
    {
        const auto usedNumber =
            hotel->database.queryValue("select g.id_no from master_guest g join master_base m on m.id = g.id where "
                                       "m.sta = 'I' and g.id_code = '01' and m.member_no = '' order by g.id");
        typeIdNo(usedNumber.toString());
        // The notice about the duplicate number appears while the user is typing the phone number, and must not
        // interrupt that.
        QTRY_VERIFY(isTextVisible(Language::text("no_one_ucard_to_more_house")));
        QTest::keyClicks(QApplication::focusWidget(), "13800002222");
        QTRY_VERIFY(!enteredGuest(0).name.isEmpty());
        QCOMPARE(enteredGuest(0).mobile, "13800002222");
        QVERIFY(!guestsEditor->validate());
        QVERIFY(isTextVisible(Language::text("no_one_ucard_to_more_house")));

        typeIdNo("990101199005170220");
        QTRY_COMPARE(enteredGuest(0).idNo, "990101199005170220");
        QCOMPARE(enteredGuest(0).name, ""); // the name came from the other document number
        typeIntoField("name", "Ann Able");
        QVERIFY(guestsEditor->validate());
    }

    // By mistake, another guest in the house was registered with the same number. The next document belongs to a third
    // person, who must not replace the guest without a question.
    void duplicateNumberDoesNotReplaceGuestInHouse()
    {
        const auto usedNumber = hotel->database.queryValue("select id_no from master_guest g join master_base m using "
                                                           "(id) where m.sta = 'I' and id_code = '01' order by id");
        auto inHouse = **stay;
        inHouse.masterBase.id = 7;
        inHouse.masterBase.sta = StaySta::IN_HOUSE;
        inHouse.masterGuest.name = "Ann Able";
        stay->replaceRecord(inHouse);
        guestsEditor->showGuests();
        auto *scanner = guestsEditor->findChild<DocumentScanner *>();
        Q_EMIT scanner->documentScanned({.name = "Ann Able", .idNo = usedNumber.toString(), .idType = "01"});
        QTRY_VERIFY(isTextVisible(Language::text("no_one_ucard_to_more_house")));
        Q_EMIT scanner->documentScanned({.name = "Dee", .idNo = "P77Dee"});
        QCOMPARE(enteredGuest(0).name, "Ann Able");
    }

    void guestCheckedInByColleagueIsDetected()
    {
        const auto idNo = idNoOfReturningGuest();
        typeIdNo(idNo);
        QTRY_VERIFY(!enteredGuest(0).name.isEmpty());
        QVERIFY(guestsEditor->validate());
        const QString updateStatusSql =
            "update master_base set sta = ? where id = (select id from master_guest where id_no = ?)";
        hotel->database.run(updateStatusSql, {"I", idNo});
        bool areChecksDone = false;
        guestsEditor->runSaveChecks({this, [&] { areChecksDone = true; }});
        QTRY_VERIFY(areChecksDone);
        QVERIFY(!guestsEditor->validate());
        hotel->database.run(updateStatusSql, {"O", idNo});

        // The server doesn't reply to the check for other stays. After a timeout, the save continues without the check.
        QTRY_VERIFY(guestsEditor->validate());
        failNextCall(*hotel, "listBySyslistMeta", "stall");
        areChecksDone = false;
        guestsEditor->runSaveChecks({this, [&] { areChecksDone = true; }});
        QTRY_VERIFY_WITH_TIMEOUT(areChecksDone, 8000);
    }

    void namesakesAreDistinguishedByNumber()
    {
        NoticeBar bar(&window);
        auto booked = **stay;
        booked.masterBase.id = 7;
        booked.masterBase.sta = StaySta::RESERVED;
        booked.masterGuest.name = "李明";
        booked.masterGuest.idNo = "990101198803121226";
        booked.masterGuest.birth = QDate(1988, 3, 12).startOfDay();
        stay->replaceRecord(booked);
        guestsEditor->showGuests();
        Q_EMIT guestsEditor->findChild<DocumentScanner *>()->documentScanned(
            {.name = "李明", .idNo = "990101199005170220", .idType = "01", .birth = {1990, 5, 17}});
        QTRY_VERIFY(isTextVisible(Language::text("document_in_place", "李明", "李明 990101198803121226")));
    }

    // Another guest in the house has the same passport number. Unlike for ID cards, this only causes a notice, and the
    // stay can be saved.
    void duplicatePassportIsOnlyReported()
    {
        NoticeBar bar(&window);
        const auto usedPassportNumber =
            hotel->database.queryValue("select g.id_no from master_guest g join master_base m on m.id = g.id "
                                       "where m.sta = 'I' and g.id_code = '02' order by g.id");
        typeIdNo(usedPassportNumber.toString());
        QTRY_VERIFY(isTextVisible(Language::text("note_produce_rema")));
        QTRY_COMPARE(enteredGuest(0).idCode, "02"); // from the guest's profile
        QTRY_VERIFY(!isTextVisible(Language::text("system_set_no_one_card_to_more_house")));
        QVERIFY(!isTextVisible(Language::text("no_one_ucard_to_more_house")));
        QVERIFY(guestsEditor->validate());
    }

    // Two documents are scanned while the stay is being saved. A notice reports the person who isn't registered, but
    // not the guest of another room.
    void documentScannedDuringSaveIsReported()
    {
        NoticeBar bar(&window);
        const auto idNoInOtherRoom =
            hotel->database
                .queryValue("select g.id_no from master_guest g join master_base m on m.id = g.id where "
                            "m.sta = 'I' and g.id_no <> '' order by g.id")
                .toString();
        TheAlert::confirm("Sure?", {});
        for (const auto &idNo : {QString("P7700"), idNoInOtherRoom}) {
            ScannedGuest document;
            document.name = "Ann";
            document.idNo = idNo;
            Q_EMIT guestsEditor->findChild<DocumentScanner *>()->documentScanned(document);
        }
        auto inputPause = TypeAhead::pauseInput(guestsEditor); // the save is still running
        QVERIFY(clickButton("noLabel"));
        FMasterDto saved = **stay;
        saved.masterBase.id = 8;
        saved.masterBase.sta = StaySta::IN_HOUSE;
        guestsEditor->handleSaved(saved);
        stay->replaceRecord(saved);
        QTRY_VERIFY(NoticeBar::hasNotice("withoutStayP7700"));
        QVERIFY(!NoticeBar::hasNotice("withoutStay" + idNoInOtherRoom));
        inputPause.reset();
        QTRY_VERIFY(!TypeAhead::queuesNewInput());
    }

    void threeSharersAreAdded()
    {
        for (const char *name : {"A", "B", "C"}) {
            guestsEditor->addGuest();
            QTest::keyClicks(QApplication::focusWidget(), name);
        }
        for (int field = 0; field < 5; ++field) {
            QVERIFY(!nextFormField->hasFocus());
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        }
        QVERIFY(nextFormField->hasFocus());
        guestsEditor->addGuest();
        QVERIFY(clickButton("okLabel"));
        QCOMPARE((*stay)->masterLiveList.size(), 3);
        // The sharers were typed, but not saved yet. They are deleted without a question.
        const auto lines = guestsEditor->findChildren<MasterLiveItem *>();
        for (const int line : {0, 2}) { // the main guest can't be deleted
            lines[line]->focusNameField();
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete, Qt::AltModifier);
        }
        QCOMPARE(enteredGuest(1).name + enteredGuest(2).name, "AC");
        QVERIFY(lines[0]->isAncestorOf(QApplication::focusWidget()));
        QVERIFY(lines[2]->isVisible() && !lines[3]->isVisible());
    }

    // The scanner doesn't reply, and the user requests the document again. A save waits for the second request until
    // its timeout, not only for the first.
    void saveWaitsForDocumentBeingRead()
    {
        const auto originalTimeout = std::exchange(DocumentScanner::maxReplyWait, std::chrono::milliseconds(1000));
        const auto restore = qScopeGuard([originalTimeout] { DocumentScanner::maxReplyWait = originalTimeout; });
        auto *scanner = guestsEditor->findChild<DocumentScanner *>();
        QSignalSpy scanReplies(scanner, &DocumentScanner::documentsFound);
        QTRY_COMPARE(scanReplies.size(), 1);
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "stall");
        scanner->click();
        QTest::qWait(600);
        scanner->click();
        QElapsedTimer timeSinceSave;
        timeSinceSave.start();
        bool isAllowed = false;
        guestsEditor->runSaveChecks({this, [&] { isAllowed = true; }});
        QTRY_VERIFY(isAllowed);
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "works");
        QVERIFY(timeSinceSave.elapsed() > 900);
    }

    // The form is closed before the photo of the scanned document has arrived. The photo is still assigned to the
    // guest, and the scanner is then released.
    void latePhotoReachesClosedForm()
    {
        auto *scanner = guestsEditor->findChild<DocumentScanner *>();
        QSignalSpy scanReplies(scanner, &DocumentScanner::documentsFound);
        QTRY_COMPARE(scanReplies.size(), 1);
        connect(scanner, &DocumentScanner::documentScanned, guestsEditor, &QWidget::hide);
        scanner->click();
        QTRY_VERIFY(guestsEditor->isHidden());
        QTRY_VERIFY(!guestsEditor->scannedGuestsByIdNo().value(enteredGuest(0).idNo).pic.isEmpty());
        QTRY_VERIFY(!practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "lay")); // the scanner is free again
    }

    // The first document's photo never arrives. The device sends photos without an ID number, so the next photo could
    // be assigned to the wrong guest.
    void missingPhotoIsNotAssignedToNextGuest()
    {
        const auto originalTimeout = std::exchange(DocumentScanner::maxReplyWait, std::chrono::milliseconds(1000));
        const auto restore = qScopeGuard([originalTimeout] { DocumentScanner::maxReplyWait = originalTimeout; });
        DocumentScanner scanner;
        QStringList scannedIdNos;
        connect(&scanner, &DocumentScanner::documentScanned, this, [&](const ScannedGuest &document) {
            scannedIdNos << document.idNo;
            scanner.queuePhotoRequest(document.idNo);
        });
        practiceDevices->receivedCommands.clear(); // from previous tests
        scanner.connectScanner(&window);
        QTRY_VERIFY(practiceDevices->receivedCommands.contains(readDocumentCommand));
        QTest::qWait(50);
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "blind");
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "lay");
        QTRY_COMPARE(scannedIdNos.size(), 1);
        QTRY_VERIFY(!practiceDevices->receivedCommands.filter("101|F|" + scannedIdNos[0]).isEmpty());
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "works");
        practiceDevices->setSimulatedState(IntSocketUtil::SCAN, "lay");
        QTRY_COMPARE(scannedIdNos.size(), 2);
        FMasterDto pair = **stay;
        pair.masterGuest.idNo = scannedIdNos[0];
        FMasterDto other;
        other.masterGuest.idNo = scannedIdNos[1];
        pair.masterLiveList = {other};
        QTRY_VERIFY(!scanner.scannedGuestsOfStay(pair)[scannedIdNos[1]].pic.isEmpty());
        QVERIFY(scanner.scannedGuestsOfStay(pair)[scannedIdNos[0]].pic.isEmpty());
    }

    // The form has opened before the card reader was switched on.
    void firstClickReadsCardAlthoughReaderWasOff()
    {
        EncryptedLocalStoreUtil::setItem("fserver_membercard",
                                         QString("127.0.0.1:%1").arg(practiceDevices->serverPort()));
        practiceDevices->setSimulatedState(IntSocketUtil::MEMCARD, "stall");
        MemberCardReaderButton reader;
        QSignalSpy cardsRead(&reader, &MemberCardReaderButton::cardRead);
        reader.connectReader(&reader);
        QTRY_VERIFY(!practiceDevices->receivedCommands.filter("208|4").isEmpty()); // a request to read the card
        practiceDevices->setSimulatedState(IntSocketUtil::MEMCARD, "works");
        reader.click();
        QTRY_COMPARE(cardsRead.size(), 1);
    }
};

QTEST_MAIN(RoomGuestsEditorTest)
#include "room_guests_editor.moc"
