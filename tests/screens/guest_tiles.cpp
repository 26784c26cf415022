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

// The guests of a room on one page: whose the documents, photos, members and refusals are.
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
    // Below the caption.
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
        QFAIL("nobody is typed in");
    }
    // The number of somebody who was here before.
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

    // Who was shown leaves nothing that the next one waits for.
    void openingStayStaysFast()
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

    // Each lays theirs down as soon as the one before has it back, and photos take their time.
    void documentsAndPhotosAreAssignedToTheirGuests()
    {
        auto *scanner = tiles->findChild<DocumentScanner *>();
        QSignalSpy offered(scanner, &DocumentScanner::documentsFound);
        QTRY_COMPARE(offered.size(), 1);
        QCOMPARE(guest(0).name, ""); // what lay there before is nobody's yet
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

    // A family lays theirs down, one after the other, whenever they were asked for.
    void nextDocumentGoesToGuestWithoutOne_data()
    {
        QTest::addColumn<int>("askedBefore");
        QTest::addColumn<int>("askedEachTime");
        QTest::addRow("laid down") << 0 << 0;
        QTest::addRow("all at once") << 3 << 0;
        QTest::addRow("each") << 0 << 1;
    }
    void nextDocumentGoesToGuestWithoutOne()
    {
        QFETCH(int, askedBefore);
        QFETCH(int, askedEachTime);
        tiles->addGuest();
        QTest::keyClicks(QApplication::focusWidget(), "cy"); // is known by name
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
        const auto lay = [&](const char *name) {
            ScannedGuest document;
            document.name = name;
            document.idNo = QString("P77%1").arg(name);
            Q_EMIT scanner->documentScanned(document);
        };
        lay("Ann");
        lay("Dee");
        QCOMPARE(guest(0).name, "Ann");
        scanner->click(); // somebody asks for it
        lay("Dee");
        QVERIFY(press("yesLabel"));
        QCOMPARE(guest(0).name, "Dee");
        // Who joins them has nothing of who was deleted.
        tiles->addGuest();
        typeInto("cellphone", "13800002222");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete, Qt::AltModifier);
        lay("Eve");
        tiles->addGuest();
        QCOMPARE(guest(1).name + guest(1).mobile, "Eve");
        // Nor has whoever stands in the next line.
        NoticeBar bar(&window);
        lay("Fay");
        QTest::qWait(500); // who has only just seen the question hasn't read it
        QVERIFY(press("noLabel"));
        tiles->addGuest();
        tiles->findChildren<MasterLiveItem *>()[1]->focusName();
        typeInto("cellphone", "");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Backtab);
        QTest::keyClicks(QApplication::focusWidget(), "13800002222");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete, Qt::AltModifier);
        QCOMPARE(guest(1).mobile, "");
    }

    // The hotel answers when the user is with the next guest already.
    void aNumberFindsTheMember()
    {
        typeNumber("990101198803121226");
        tiles->addGuest();
        QTRY_COMPARE((*stay)->masterBase.memberNo, "V80001");
        QCOMPARE(guest(0).name, "沈若兰");
        QCOMPARE(guest(0).birth.date(), QDate(1988, 3, 12));
        QCOMPARE(guest(1).name, "");
        QVERIFY(showsText("金卡"));
    }

    // Nobody sees it on this page, and the police are told, also when the hotel doesn't answer.
    void idNumberSetsSexAndCountry()
    {
        (*stay)->masterGuest.sex = "2";
        (*stay)->masterGuest.nation = "SE";
        tiles->addGuest();
        typeNumber("990101198404120031");
        QCOMPARE(guest(0).sex + guest(1).sex + guest(1).nation, "21CN");
    }

    // Of any country, and the police are told.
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

    // Nobody is asked who that is. What isn't seen is as with the main guest, who was another one at first.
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
        typeInto("name", "Ben Berg"); // is nobody's slip
        tiles->confirm({});
        QVERIFY(press("noLabel"));
    }

    // Which of them is asked beside the form.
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
        typeNumber("P7008"); // it was a slip
        QVERIFY(!showsText(Language::text("members_with_id_no")));
    }

    // Told in passing: the mobile number is being typed already.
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

    // A typed number is newer than that of the stay before.
    void typedPhoneIsNotOverwritten()
    {
        typeNumber(returningGuestsNumber());
        QTRY_VERIFY(!guest(0).mobile.isEmpty());
        const auto before = guest(0).mobile;
        typeNumber("990101198803121226"); // of somebody else
        QTRY_COMPARE(guest(0).name, "沈若兰");
        QVERIFY(guest(0).mobile != before);
        typeInto("cellphone", "13800002222");
        const auto name = guest(0).name;
        typeNumber(returningGuestsNumber());
        QTRY_VERIFY(guest(0).name != name);
        QCOMPARE(guest(0).mobile, "13800002222");
    }

    // A slip in the number has brought somebody else.
    void correctedNumberClearsWrongGuest()
    {
        typeNumber(returningGuestsNumber());
        QTRY_VERIFY(!guest(0).mobile.isEmpty());
        typeNumber("P7654321");
        QVERIFY(!guest(0).mobile.isEmpty()); // who has another document only keeps their telephone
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

    // A letter was wrong, or somebody else has come: asked once for each name, before anything is saved.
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
        confirm(); // not again
        QTRY_COMPARE(allowed, 2);
        QCOMPARE(guest(0).idNo, number);
        typeInto("name", "Ben Berg");
        typeInto("cellphone", "13800002222");
        confirm("yesLabel");
        QTRY_COMPARE(allowed, 3);
        QCOMPARE(guest(0).name + guest(0).idNo + guest(0).mobile, "Ben Berg13800002222");
        QVERIFY(!guest(0).birth.isValid() && (*stay)->masterBase.memberNo.isEmpty());
        // With a passport they may come without a number, but not unseen.
        (*stay)->masterGuest.idCode = "02";
        tiles->setPageValues();
        QVERIFY(!tiles->validate() && showsText(Language::text("dax_ID_No_not_null")));
        QVERIFY(tiles->validate());
    }

    // After a power failure the record is all that is left of what was read.
    void restoredSharerKeepsIdentity()
    {
        auto parked = DataUtil::generateInitFMasterDto();
        parked.isTray = true;
        parked.masterLiveList = {parked.cloneEx()};
        parked.masterGuest.name = "周敏";
        parked.masterGuest.sex = "2";
        auto &sharer = parked.masterLiveList[0].masterGuest;
        sharer.name = "郑伟";
        sharer.sex = "1";
        stay->replace(parked);
        tiles->setPageValues();
        bool goesOn = false;
        tiles->confirm({this, [&] { goesOn = true; }});
        QTRY_VERIFY(goesOn);
        QCOMPARE(guest(0).sex + guest(1).sex, "21");
    }

    // Whoever reserved hasn't typed the number here.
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
        // Nor has a colleague taken away what was never there.
        (*stay)->masterGuest.interest = "high floor";
        tiles->confirm({});
        QCOMPARE((*stay)->masterGuest.interest + '/' + stay->loaded().masterGuest.interest, "high floor/");
        const auto warning = "blacklist" + guest(0).idNo;
        QVERIFY(NoticeBar::hasNotice(warning));
        // Once the guest is here, only the wishes are of interest.
        NoticeBar::removeNotice(warning);
        booked.masterBase.id = 8;
        booked.masterBase.sta = StaySta::IN_HOUSE;
        stay->replace(booked);
        tiles->setPageValues();
        QTRY_COMPARE(guest(0).interest, "quiet");
        QVERIFY(!NoticeBar::hasNotice(warning));
    }

    // The room of a tour waits for its guest, whose number may be typed first, and whose name is mended at last.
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

    // A slip may be the number of a member, whose card and rate come with it.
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

    // Nor does an answer take away the card that is being typed.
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
        const auto taken =
            hotel->store.cell("select g.id_no from master_guest g join master_base m on m.id = g.id where "
                              "m.sta = 'I' and g.id_code = '01' and m.member_no = '' order by g.id");
        typeNumber(taken.toString());
        // Told in passing, too.
        QTRY_VERIFY(showsText(Language::text("no_one_ucard_to_more_house")));
        QTest::keyClicks(QApplication::focusWidget(), "13800002222");
        QTRY_VERIFY(!guest(0).name.isEmpty());
        QCOMPARE(guest(0).mobile, "13800002222");
        QVERIFY(!tiles->validate());
        QVERIFY(showsText(Language::text("no_one_ucard_to_more_house")));

        typeNumber("990101199005170220");
        QTRY_COMPARE(guest(0).idNo, "990101199005170220");
        QCOMPARE(guest(0).name, ""); // whom only the other number had named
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

        // A hotel that doesn't say holds up nobody.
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

    // Which is told, and no more.
    void duplicatePassportIsOnlyReported()
    {
        NoticeBar bar(&window);
        const auto known = hotel->store.cell("select g.id_no from master_guest g join master_base m on m.id = g.id "
                                             "where m.sta = 'I' and g.id_code = '02' order by g.id");
        typeNumber(known.toString());
        QTRY_VERIFY(showsText(Language::text("note_produce_rema")));
        QTRY_COMPARE(guest(0).idCode, "02"); // by the guest's profile
        QTRY_VERIFY(!showsText(Language::text("system_set_no_one_card_to_more_house")));
        QVERIFY(!showsText(Language::text("no_one_ucard_to_more_house")));
        QVERIFY(tiles->validate());
    }

    // Whoever lives in another room has been checked in.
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
        auto keysWait = TypeAhead::pause(tiles); // for the save that goes on
        QVERIFY(press("noLabel"));
        FMasterDto saved = **stay;
        saved.masterBase.id = 8;
        saved.masterBase.sta = StaySta::IN_HOUSE;
        tiles->handleSaved(saved);
        stay->replace(saved);
        QTRY_VERIFY(NoticeBar::hasNotice("unreadP7700"));
        QVERIFY(!NoticeBar::hasNotice("unread" + elsewhere));
        keysWait.reset();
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
        // Who was only typed goes without a question.
        const auto lines = tiles->findChildren<MasterLiveItem *>();
        for (const int line : {0, 2}) { // the main guest stays
            lines[line]->focusName();
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Delete, Qt::AltModifier);
        }
        QCOMPARE(guest(1).name + guest(2).name, "AC");
        QVERIFY(lines[0]->isAncestorOf(QApplication::focusWidget()));
        QVERIFY(lines[2]->isVisible() && !lines[3]->isVisible());
    }

    // The one before was asked for a moment ago, and is there.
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
        bool goesOn = false;
        tiles->confirm({this, [&] { goesOn = true; }});
        QTRY_VERIFY(goesOn);
        devices->setSimulatedState("101", "works");
        QVERIFY(asked.elapsed() > 900);
    }

    // The next guest is in another form by then, where their own document shall be read.
    void latePhotoReachesFormThatWasLeft()
    {
        auto *scanner = tiles->findChild<DocumentScanner *>();
        QSignalSpy offered(scanner, &DocumentScanner::documentsFound);
        QTRY_COMPARE(offered.size(), 1);
        connect(scanner, &DocumentScanner::documentScanned, tiles, &QWidget::hide);
        scanner->click();
        QTRY_VERIFY(tiles->isHidden());
        QTRY_VERIFY(!tiles->documents().value(guest(0).idNo).pic.isEmpty());
        QTRY_VERIFY(!devices->setSimulatedState("101", "lay")); // nobody holds it any more
    }

    // The device doesn't say whose photo it sends.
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
        devices->receivedCommands.clear(); // of the tests before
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
