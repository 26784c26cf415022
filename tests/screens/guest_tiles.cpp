#include "screens/checkin/one_page/guest_tiles.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "base/user_action.h"
#include "hotel/stay/new_stay_defaults.h"
#include "peers/device_fixture.h"
#include "peers/hotel_fixture.h"
#include "screens/checkin/one_page/master_live_item.h"
#include "screens/stay/guests/document_scanner.h"
#include "ui/forms/layout.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/the_alert.h"

#include <QLabel>
#include <QLineEdit>

class GuestTilesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    std::unique_ptr<PracticeDevices> devices;
    QWidget window;
    std::unique_ptr<ShownStay> stay;
    GuestTiles *tiles = nullptr;
    QLineEdit *fieldBelow = nullptr; // the next field of the form

    const MasterGuest &guest(int index)
    {
        tiles->getPageValues();
        return index == 0 ? (*stay)->masterGuest : (*stay)->masterLiveList[index - 1].masterGuest;
    }
    void typeNumber(const QString &idNo) { typeInto("id_card_no", idNo); }
    // Types into the field with this caption, in the line that has the focus.
    void typeInto(const char *caption, const QString &text)
    {
        for (auto *line : tiles->findChildren<QLineEdit *>())
            if (line->accessibleName() == Language::text(caption) &&
                line->parentWidget()->isAncestorOf(QApplication::focusWidget())) {
                UserAction::begin();
                line->setFocus();
                line->selectAll();
                QTest::keyClicks(line, text);
                return QTest::keyClick(line, Qt::Key_Tab);
            }
        QFAIL("no guest has the focus");
    }
    QString returningGuestsNumber() const
    {
        return hotel->store
            .cell("select g.id_no from master_guest g join master_base m on m.id = g.id where m.sta = 'O' and "
                  "g.id_code = '01' order by g.id")
            .toString();
    }
    static bool showsText(const QString &text)
    {
        const auto widgets = QApplication::allWidgets();
        return std::any_of(widgets.begin(), widgets.end(), [&](QWidget *widget) {
            return widget->isVisible() && widget->property("text").toString().contains(text);
        });
    }
    static bool press(const char *caption)
    {
        const auto isPressed = [&] {
            for (auto *widget : QApplication::allWidgets())
                if (auto *button = qobject_cast<QPushButton *>(widget);
                    button && button->isVisible() && button->text() == Language::text(caption)) {
                    button->click();
                    return true;
                }
            return false;
        };
        return QTest::qWaitFor(isPressed, 60000);
    }

private Q_SLOTS:
    void initTestCase()
    {
        hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        QVERIFY(fetchCodes());
        devices = startDevices(folder.filePath("prints"), "fserver_scan");
        DeviceChannel::commandInterval = std::chrono::milliseconds(20);
        window.resize(1000, 300);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
    }
    void init()
    {
        stay = std::make_unique<ShownStay>();
        stay->replace(DataUtil::generateInitFMasterDto());
        tiles = new GuestTiles(*stay);
        Column{tiles, fieldBelow = new QLineEdit}.attachTo(&window);
        tiles->setPageValues();
        tiles->show();
        fieldBelow->show();
        tiles->focusFirst();
    }
    void cleanup()
    {
        delete tiles;
        delete fieldBelow;
    }

    void openingManyStaysDoesNotSlowDown()
    {
        const auto open = [this](int stays) {
            const auto begun = std::clock();
            while (stays-- > 0)
                stay->replace(DataUtil::generateInitFMasterDto());
            return std::clock() - begun;
        };
        const auto first = open(50);
        open(900);
        QCOMPARE_LT(open(50), 5 * first);
    }

    // The next document is scanned at once, while photos arrive later.
    void documentsAndPhotosAreAssignedToTheirGuests()
    {
        auto *scanner = tiles->findChild<DocumentScanner *>();
        QSignalSpy offered(scanner, &DocumentScanner::documentsFound);
        QTRY_COMPARE(offered.size(), 1);
        QCOMPARE(guest(0).name, ""); // a document that was already on the scanner isn't assigned
        const std::pair<const char *, QRgb> people[] = {
            {"周敏", 0x3b6ea5}, {"郑伟", 0x4a5568}, {"SMITH JOHN", 0x2f7d5b}};
        for (int i = 0; i < 3; ++i) {
            if (i > 0)
                tiles->addGuest();
            scanner->click();
            QTRY_COMPARE(guest(i).name, people[i].first);
        }
        const auto hasPhoto = [&](int i) {
            const auto photo = QImage::fromData(tiles->documents().value(guest(i).idNo).pic);
            return !photo.isNull() &&
                   photo.pixel(photo.width() / 2, photo.height() - 5) == (0xff000000 | people[i].second);
        };
        for (int i = 0; i < 3; ++i) {
            QCOMPARE(guest(i).name, people[i].first);
            QTRY_VERIFY2(hasPhoto(i), people[i].first);
        }
    }

    // The documents may be requested before, each time, or not at all.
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
        tiles->addGuest();
        QTest::keyClicks(QApplication::focusWidget(), "cy"); // a name without a document
        tiles->addGuest();
        tiles->focusFirst();
        auto *scanner = tiles->findChild<DocumentScanner *>();
        const auto ask = [scanner](int times) {
            while (times-- > 0)
                scanner->click();
        };
        ask(askedBefore);
        for (const char *name : {"Ann", "Bo", "Cy", "Bo"}) {
            ask(askedEachTime);
            ScannedGuest document;
            document.name = name;
            document.idNo = QString("P77%1").arg(name);
            Q_EMIT scanner->documentScanned(document);
        }
        QCOMPARE(guest(0).name + guest(1).name + guest(2).name, "AnnCyBo");
    }

    void unknownDocumentReplacesNoGuest()
    {
        auto *scanner = tiles->findChild<DocumentScanner *>();
        const auto scanDocument = [&](const char *name) {
            ScannedGuest document;
            document.name = name;
            document.idNo = QString("P77%1").arg(name);
            Q_EMIT scanner->documentScanned(document);
        };
        scanDocument("Ann");
        scanDocument("Dee");
        QCOMPARE(guest(0).name, "Ann");
        scanner->click(); // the user requests a document
        scanDocument("Dee");
        QVERIFY(press("yesLabel"));
        QCOMPARE(guest(0).name, "Dee");
        // A new sharer gets no data of a deleted one.
        tiles->addGuest();
        typeInto("cellphone", "13800002222");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete, Qt::AltModifier);
        scanDocument("Eve");
        tiles->addGuest();
        QCOMPARE(guest(1).name + guest(1).mobile, "Eve");
        // The guest in the next line gets no data of a deleted one either.
        NoticeBar bar(&window);
        scanDocument("Fay");
        QTest::qWait(500); // a new question ignores clicks at first
        QVERIFY(press("noLabel"));
        tiles->addGuest();
        tiles->findChildren<MasterLiveItem *>()[1]->focusName();
        typeInto("cellphone", "");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Backtab);
        QTest::keyClicks(QApplication::focusWidget(), "13800002222");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete, Qt::AltModifier);
        QCOMPARE(guest(1).mobile, "");
    }

    // The reply arrives when the user is already typing the next guest.
    void idNumberFindsMember()
    {
        typeNumber("990101198803121226");
        tiles->addGuest();
        QTRY_COMPARE((*stay)->masterBase.memberNo, "V80001");
        QCOMPARE(guest(0).name, "沈若兰");
        QCOMPARE(guest(0).birth.date(), QDate(1988, 3, 12));
        QCOMPARE(guest(1).name, "");
        QVERIFY(showsText("金卡"));
    }

    // Sex and country are invisible here but reported to the police, so they must be right even without a reply.
    void idNumberSetsSexAndCountry()
    {
        (*stay)->masterGuest.sex = "2";
        (*stay)->masterGuest.nation = "SE";
        tiles->addGuest();
        typeNumber("990101198404120031");
        QCOMPARE(guest(0).sex + guest(1).sex + guest(1).nation, "21CN");
    }

    // The police require the country.
    void typedPassportRequiresCountry()
    {
        (*stay)->masterGuest.name = "Main";
        (*stay)->masterGuest.idCode = "02";
        tiles->setPageValues();
        tiles->addGuest();
        typeInto("name", "Ann Abel");
        typeNumber("P7654321");
        const auto saves = [this] {
            bool isAllowed = false;
            tiles->confirm({this, [&] { isAllowed = true; }});
            return QTest::qWaitFor([&] { return isAllowed; }, 60000) && tiles->validate();
        };
        QVERIFY(!saves());
        QVERIFY(showsText(Language::text("choise_true_nation")));
        QTest::keyClicks(QApplication::focusWidget(), "SE");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        QVERIFY(saves());
        QCOMPARE(guest(1).nation, "SE");
    }

    // Invisible fields follow the main guest, whose country was changed in between.
    void correctedNameKeepsGuest()
    {
        (*stay)->masterGuest.nation = "SE";
        tiles->addGuest();
        typeInto("name", "Ann Abel");
        typeNumber("P7654321");
        typeInto("name", "Ann Able");
        (*stay)->masterGuest.nation = "KR";
        bool isAllowed = false;
        tiles->confirm({this, [&] { isAllowed = true; }});
        QTRY_VERIFY(isAllowed);
        QCOMPARE(guest(1).name + guest(1).idNo + guest(1).nation, "Ann AbleP7654321KR");
        typeInto("name", "Ben Berg"); // too different for a typing error
        tiles->confirm({});
        QVERIFY(press("noLabel"));
    }

    // The question appears beside the form.
    void ambiguousMemberNeedsSelection()
    {
        hotel->store.run("insert into member(id, name, id_no) values (90, 'Twin', 'P7007'), (91, 'Twin', 'P7007')");
        hotel->store.run(
            "insert into member_card(card_no, inner_card_no, member_id) values ('V90', 90, 90), ('V91', 91, 91)");
        NoticeBar bar(&window);
        typeNumber("P7007");
        auto *next = QApplication::focusWidget();
        QTRY_VERIFY(showsText(Language::text("members_with_id_no")));
        QVERIFY(next->hasFocus());
        QVERIFY((*stay)->masterBase.memberNo.isEmpty());
        typeNumber("P7008"); // the first number was a typing error
        QVERIFY(!showsText(Language::text("members_with_id_no")));
    }

    // The user is already typing the phone number.
    void returningGuestIsAnnounced()
    {
        const auto left = returningGuestsNumber();
        typeNumber(left);
        QTest::keyClicks(QApplication::focusWidget(), "138");
        QTRY_VERIFY(showsText(LanguageUtil::getMessage(Language::text("guest_was_here"), left)));
        QTest::keyClicks(QApplication::focusWidget(), "00002222");
        QCOMPARE(guest(0).mobile, "13800002222");
        QVERIFY(!guest(0).name.isEmpty());
        for (const auto *label : tiles->findChildren<QLabel *>())
            if (label->accessibleName() == Language::text("check_in_times") && label->isVisible())
                QCOMPARE(label->text(), "1");
    }

    // The typed phone number is newer than the one from the previous stay.
    void typedPhoneIsNotOverwritten()
    {
        typeNumber(returningGuestsNumber());
        QTRY_VERIFY(!guest(0).mobile.isEmpty());
        const auto before = guest(0).mobile;
        typeNumber("990101198803121226"); // belongs to another guest
        QTRY_COMPARE(guest(0).name, "沈若兰");
        QVERIFY(guest(0).mobile != before);
        typeInto("cellphone", "13800002222");
        const auto name = guest(0).name;
        typeNumber(returningGuestsNumber());
        QTRY_VERIFY(guest(0).name != name);
        QCOMPARE(guest(0).mobile, "13800002222");
    }

    // A typing error in the document number found another guest.
    void correctedNumberClearsWrongGuest()
    {
        typeNumber(returningGuestsNumber());
        QTRY_VERIFY(!guest(0).mobile.isEmpty());
        typeNumber("P7654321");
        QVERIFY(!guest(0).mobile.isEmpty()); // the phone is kept, as the guest may just have another document
        typeInto("name", "Ben Berg");
        QCOMPARE(guest(0).mobile, "");
        QCOMPARE(guest(0).idNo, "P7654321");
    }

    void correctedNumberRestoresTypedGuest()
    {
        typeInto("name", "Ben Berg");
        typeInto("cellphone", "13800002222");
        typeNumber("990101198803121226");
        QTRY_COMPARE(guest(0).name, "沈若兰");
        typeNumber("P7654321");
        QCOMPARE(guest(0).name + guest(0).sex + guest(0).nation + guest(0).mobile, "Ben Berg1CN13800002222");
        QVERIFY(!guest(0).birth.isValid() && (*stay)->masterBase.memberNo.isEmpty());
    }

    // The new name may be a correction or another guest.
    void changedNameNeedsConfirmationOnce()
    {
        NoticeBar bar(&window);
        const QString number("990101198803121226");
        typeInto("name", "Ann Able");
        typeNumber(number);
        QTRY_COMPARE(guest(0).name, "沈若兰");
        QVERIFY(showsText(LanguageUtil::getMessage(Language::text("number_of_another"), number, "沈若兰", "Ann Able")));
        int allowed = 0;
        const auto confirm = [&](const char *answer = nullptr) {
            tiles->confirm({this, [&] { ++allowed; }});
            QVERIFY(!answer || press(answer));
        };
        typeInto("name", "Ann Able");
        confirm("cancelLabel");
        QCOMPARE(allowed, 0);
        confirm("noLabel");
        QTRY_COMPARE(allowed, 1);
        confirm(); // isn't asked again
        QTRY_COMPARE(allowed, 2);
        QCOMPARE(guest(0).idNo, number);
        typeInto("name", "Ben Berg");
        typeInto("cellphone", "13800002222");
        confirm("yesLabel");
        QTRY_COMPARE(allowed, 3);
        QCOMPARE(guest(0).name + guest(0).idNo + guest(0).mobile, "Ben Berg13800002222");
        QVERIFY(!guest(0).birth.isValid() && (*stay)->masterBase.memberNo.isEmpty());
        // A missing passport number is accepted, but only after a warning.
        (*stay)->masterGuest.idCode = "02";
        tiles->setPageValues();
        QVERIFY(!tiles->validate() && showsText(Language::text("dax_ID_No_not_null")));
        QVERIFY(tiles->validate());
    }

    // After a power failure, only the stored record is left of the scanned data.
    void restoredSharerKeepsIdentity()
    {
        auto restored = DataUtil::generateInitFMasterDto();
        restored.isTray = true;
        restored.masterLiveList = {restored.cloneEx()};
        restored.masterGuest.name = "周敏";
        restored.masterGuest.sex = "2";
        auto &sharer = restored.masterLiveList[0].masterGuest;
        sharer.name = "郑伟";
        sharer.sex = "1";
        stay->replace(restored);
        tiles->setPageValues();
        bool isAllowed = false;
        tiles->confirm({this, [&] { isAllowed = true; }});
        QTRY_VERIFY(isAllowed);
        QCOMPARE(guest(0).sex + guest(1).sex, "21");
    }

    // The preferences were loaded by the document number of the reservation.
    void loadedPreferencesAreNotAnEdit()
    {
        const auto known = hotel->store
                               .rows("select g.id_no, b.id from master_guest g join guest_base b on b.id_no = "
                                     "g.id_no join master_base m on m.id = g.id where m.sta = 'R'")
                               .value(0);
        hotel->store.run("insert into guest_prefer(guest_id, amenity, prefer_front) values (?, 'PIL', 'quiet')",
                         {value(known, "id")});
        hotel->store.run("insert into guest_black(guest_id, black_type) values (?, '1')", {value(known, "id")});
        NoticeBar bar(&window);
        auto booked = DataUtil::generateInitFMasterDto();
        booked.masterBase.id = 7;
        booked.masterBase.sta = StaySta::RESERVED;
        booked.masterBase.amenities = "EXT";
        booked.masterGuest.name = "Ida";
        booked.masterGuest.idNo = value(known, "id_no").toString();
        stay->replace(booked);
        tiles->setPageValues();
        QTRY_COMPARE(guest(0).interest, "quiet");
        QCOMPARE((*stay)->masterBase.amenities, "EXT");
        QVERIFY(!stay->isChanged());
        // The loaded preferences must not look like a colleague's change either.
        (*stay)->masterGuest.interest = "high floor";
        tiles->confirm({});
        QCOMPARE((*stay)->masterGuest.interest + '/' + stay->loaded().masterGuest.interest, "high floor/");
        const auto warning = "blacklist" + guest(0).idNo;
        QVERIFY(NoticeBar::hasNotice(warning));
        // After check-in, only the preferences are shown, and no blacklist warning.
        NoticeBar::removeNotice(warning);
        booked.masterBase.id = 8;
        booked.masterBase.sta = StaySta::IN_HOUSE;
        stay->replace(booked);
        tiles->setPageValues();
        QTRY_COMPARE(guest(0).interest, "quiet");
        QVERIFY(!NoticeBar::hasNotice(warning));
    }

    // The room was booked by a tour operator. The guest's number may be typed first, and the name may be corrected.
    void guestReplacesBooker()
    {
        auto booked = DataUtil::generateInitFMasterDto();
        booked.masterBase.id = 7;
        booked.masterBase.rsvId = 6;
        booked.masterBase.sta = StaySta::RESERVED;
        booked.masterGuest.name = "Lake Tours";
        booked.masterGuest.idNo = "P1";
        booked.masterGuest.mobile = "13800002222";
        stay->replace(booked);
        tiles->setPageValues();
        tiles->focusFirst();
        typeNumber("P7654321");
        for (const auto *name : {"Lin Xao", "Lin Xiao"}) {
            typeInto("name", name);
            QCOMPARE(guest(0).idNo, "P7654321");
            QCOMPARE(guest(0).mobile, "");
        }
    }

    // The number may belong to a member, whose card and rate are applied until it is corrected.
    void wrongNumberKeepsBookersCard()
    {
        for (const QString own : {"", "V80002"}) {
            auto booked = DataUtil::generateInitFMasterDto();
            booked.masterBase.id = 7;
            booked.masterBase.sta = StaySta::RESERVED;
            booked.masterBase.ratecodeCategory = own.isEmpty() ? "R" : "M";
            booked.masterBase.setCard(own);
            booked.masterGuest.name = "Ida";
            booked.masterGuest.idNo = "P1";
            booked.masterGuest.sex = "2";
            booked.masterGuest.nation = "CN";
            stay->replace(booked);
            tiles->setPageValues();
            tiles->focusFirst();
            typeNumber("990101198803121226");
            QTRY_COMPARE((*stay)->masterBase.memberNo, "V80001");
            QCOMPARE(guest(0).sex + guest(0).nation, "2CN");
            (*stay)->masterBase.ratecodeCategory = "M";
            typeNumber("P1");
            QCOMPARE(guest(0).name, "Ida");
            QCOMPARE((*stay)->masterBase.memberNo, own);
        }
    }

    void lateReplyKeepsTypedCard()
    {
        typeNumber(returningGuestsNumber());
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        QTest::keyClicks(QApplication::focusWidget(), "V8");
        QTRY_VERIFY(!guest(0).name.isEmpty());
        QTest::keyClicks(QApplication::focusWidget(), "0001");
        QCOMPARE(static_cast<QLineEdit *>(QApplication::focusWidget())->text(), "V80001");
    }

    void duplicateDocumentNumberIsRefused()
    {
        const auto usedNumber =
            hotel->store.cell("select g.id_no from master_guest g join master_base m on m.id = g.id where "
                              "m.sta = 'I' and g.id_code = '01' and m.member_no = '' order by g.id");
        typeNumber(usedNumber.toString());
        // The notice doesn't interrupt typing.
        QTRY_VERIFY(showsText(Language::text("no_one_ucard_to_more_house")));
        QTest::keyClicks(QApplication::focusWidget(), "13800002222");
        QTRY_VERIFY(!guest(0).name.isEmpty());
        QCOMPARE(guest(0).mobile, "13800002222");
        QVERIFY(!tiles->validate());
        QVERIFY(showsText(Language::text("no_one_ucard_to_more_house")));

        typeNumber("990101199005170220");
        QTRY_COMPARE(guest(0).idNo, "990101199005170220");
        QCOMPARE(guest(0).name, ""); // the name came from the other document number
        typeInto("name", "Ann Able");
        QVERIFY(tiles->validate());
    }

    void guestCheckedInByColleagueIsDetected()
    {
        const auto idNo = returningGuestsNumber();
        typeNumber(idNo);
        QTRY_VERIFY(!guest(0).name.isEmpty());
        QVERIFY(tiles->validate());
        const QString change =
            "update master_base set sta = ? where id = (select id from master_guest where id_no = ?)";
        hotel->store.run(change, {"I", idNo});
        bool isKnown = false;
        tiles->confirm({this, [&] { isKnown = true; }});
        QTRY_VERIFY(isKnown);
        QVERIFY(!tiles->validate());
        hotel->store.run(change, {"O", idNo});

        // If the server doesn't reply, the check is skipped after a timeout.
        QTRY_VERIFY(tiles->validate());
        simulateFailure(*hotel, "listBySyslistMeta", "stall");
        isKnown = false;
        tiles->confirm({this, [&] { isKnown = true; }});
        QTRY_VERIFY_WITH_TIMEOUT(isKnown, 8000);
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
        stay->replace(booked);
        tiles->setPageValues();
        Q_EMIT tiles->findChild<DocumentScanner *>()->documentScanned(
            {.name = "李明", .idNo = "990101199005170220", .idType = "01", .birth = {1990, 5, 17}});
        QTRY_VERIFY(showsText(
            LanguageUtil::getMessage(Language::text("document_in_place"), "李明", "李明 990101198803121226")));
    }

    // The notice doesn't prevent saving.
    void duplicatePassportIsOnlyReported()
    {
        NoticeBar bar(&window);
        const auto known = hotel->store.cell("select g.id_no from master_guest g join master_base m on m.id = g.id "
                                             "where m.sta = 'I' and g.id_code = '02' order by g.id");
        typeNumber(known.toString());
        QTRY_VERIFY(showsText(Language::text("note_produce_rema")));
        QTRY_COMPARE(guest(0).idCode, "02"); // from the guest's profile
        QTRY_VERIFY(!showsText(Language::text("system_set_no_one_card_to_more_house")));
        QVERIFY(!showsText(Language::text("no_one_ucard_to_more_house")));
        QVERIFY(tiles->validate());
    }

    // A guest who is already checked in to another room needs no notice.
    void documentScannedDuringSaveIsReported()
    {
        NoticeBar bar(&window);
        const auto elsewhere = hotel->store
                                   .cell("select g.id_no from master_guest g join master_base m on m.id = g.id where "
                                         "m.sta = 'I' and g.id_no <> '' order by g.id")
                                   .toString();
        TheAlert::confirm("Sure?", {});
        for (const auto &idNo : {QString("P7700"), elsewhere}) {
            ScannedGuest document;
            document.name = "Ann";
            document.idNo = idNo;
            Q_EMIT tiles->findChild<DocumentScanner *>()->documentScanned(document);
        }
        auto busy = TypeAhead::pauseInput(tiles); // the save is still running
        QVERIFY(press("noLabel"));
        FMasterDto saved = **stay;
        saved.masterBase.id = 8;
        saved.masterBase.sta = StaySta::IN_HOUSE;
        tiles->handleSaved(saved);
        stay->replace(saved);
        QTRY_VERIFY(NoticeBar::hasNotice("unreadP7700"));
        QVERIFY(!NoticeBar::hasNotice("unread" + elsewhere));
        busy.reset();
        QTRY_VERIFY(!TypeAhead::isQueueing());
    }

    void threeSharersAreAdded()
    {
        for (const char *name : {"A", "B", "C"}) {
            tiles->addGuest();
            QTest::keyClicks(QApplication::focusWidget(), name);
        }
        for (int field = 0; field < 5; ++field) {
            QVERIFY(!fieldBelow->hasFocus());
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        }
        QVERIFY(fieldBelow->hasFocus());
        tiles->addGuest();
        QVERIFY(press("okLabel"));
        QCOMPARE((*stay)->masterLiveList.size(), 3);
        // A guest who was only typed is deleted without a question.
        const auto lines = tiles->findChildren<MasterLiveItem *>();
        for (const int line : {0, 2}) { // the main guest can't be deleted
            lines[line]->focusName();
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete, Qt::AltModifier);
        }
        QCOMPARE(guest(1).name + guest(2).name, "AC");
        QVERIFY(lines[0]->isAncestorOf(QApplication::focusWidget()));
        QVERIFY(lines[2]->isVisible() && !lines[3]->isVisible());
    }

    // An earlier request is still pending.
    void saveWaitsForDocumentBeingRead()
    {
        const auto usual = std::exchange(DocumentScanner::timeout, std::chrono::milliseconds(1000));
        const auto restore = qScopeGuard([usual] { DocumentScanner::timeout = usual; });
        auto *scanner = tiles->findChild<DocumentScanner *>();
        QSignalSpy offered(scanner, &DocumentScanner::documentsFound);
        QTRY_COMPARE(offered.size(), 1);
        devices->setSimulatedState("101", "stall");
        scanner->click();
        QTest::qWait(600);
        scanner->click();
        QElapsedTimer asked;
        asked.start();
        bool isAllowed = false;
        tiles->confirm({this, [&] { isAllowed = true; }});
        QTRY_VERIFY(isAllowed);
        devices->setSimulatedState("101", "works");
        QVERIFY(asked.elapsed() > 900);
    }

    // The photo arrives when the next guest's form already needs the scanner.
    void latePhotoReachesClosedForm()
    {
        auto *scanner = tiles->findChild<DocumentScanner *>();
        QSignalSpy offered(scanner, &DocumentScanner::documentsFound);
        QTRY_COMPARE(offered.size(), 1);
        connect(scanner, &DocumentScanner::documentScanned, tiles, &QWidget::hide);
        scanner->click();
        QTRY_VERIFY(tiles->isHidden());
        QTRY_VERIFY(!tiles->documents().value(guest(0).idNo).pic.isEmpty());
        QTRY_VERIFY(!devices->setSimulatedState("101", "lay")); // the scanner is free again
    }

    // The device doesn't say which guest the photo belongs to.
    void missingPhotoIsNotAssignedToNextGuest()
    {
        const auto usual = std::exchange(DocumentScanner::timeout, std::chrono::milliseconds(1000));
        const auto restore = qScopeGuard([usual] { DocumentScanner::timeout = usual; });
        DocumentScanner scanner;
        QStringList read;
        connect(&scanner, &DocumentScanner::documentScanned, this, [&](const ScannedGuest &document) {
            read << document.idNo;
            scanner.queuePhoto(document.idNo);
        });
        devices->receivedCommands.clear(); // from previous tests
        scanner.open(&window);
        QTRY_VERIFY(devices->receivedCommands.contains("101|E|10"));
        QTest::qWait(50);
        devices->setSimulatedState("101", "blind");
        devices->setSimulatedState("101", "lay");
        QTRY_COMPARE(read.size(), 1);
        QTRY_VERIFY(!devices->receivedCommands.filter("101|F|" + read[0]).isEmpty());
        devices->setSimulatedState("101", "works");
        devices->setSimulatedState("101", "lay");
        QTRY_COMPARE(read.size(), 2);
        FMasterDto pair = **stay;
        pair.masterGuest.idNo = read[0];
        FMasterDto other;
        other.masterGuest.idNo = read[1];
        pair.masterLiveList = {other};
        QTRY_VERIFY(!scanner.documentsOf(pair)[read[1]].pic.isEmpty());
        QVERIFY(scanner.documentsOf(pair)[read[0]].pic.isEmpty());
    }
};

QTEST_MAIN(GuestTilesTest)
#include "guest_tiles.moc"
