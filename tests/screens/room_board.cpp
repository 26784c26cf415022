#include "app/window/busy_mask.h"
#include "app/window/module_area.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/room/quick_stays.h"
#include "hotel/shared/constants.h"
#include "peers/hotel_fixture.h"
#include "screens/profiles/company_input.h"
#include "screens/rooms/board/chart_container.h"
#include "screens/rooms/board/quick_booking_panel.h"
#include "screens/rooms/board/room_rate_editor.h"
#include "screens/rooms/board/room_state_change_panel.h"
#include "screens/rooms/board/room_status_view.h"
#include "screens/rooms/board/room_tool_tip.h"
#include "ui/dates/date_field.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_error.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>

class RoomBoardTest : public QObject
{
    Q_OBJECT

    static QPushButton *findButton(const RoomStatusView &board, const QString &textKey)
    {
        const auto buttons = board.findChildren<QPushButton *>();
        return *std::ranges::find_if(buttons, [&textKey](const QPushButton *button) {
            return button->isVisible() && button->property("key_text") == textKey;
        });
    }

private Q_SLOTS:
    void leavingBoardClearsSearch()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        RoomStatusView board;
        board.resize(1000, 600);
        const auto showsRoomCount = [&](int rooms) {
            const auto labels = board.findChildren<QLabel *>();
            return std::any_of(labels.begin(), labels.end(), [rooms](const QLabel *label) {
                return label->text() == Language::text("board_rooms_counted", rooms);
            });
        };
        board.show();
        QTRY_VERIFY(showsRoomCount(60));
        auto *search = board.findChild<TextInputEx *>();
        QTest::keyClicks(search, "805");
        QTest::keyClick(search, Qt::Key_Return);
        QTRY_VERIFY(showsRoomCount(1));
        board.hide();
        board.show();
        QTRY_VERIFY(showsRoomCount(60));
    }

    // A number that doesn't exist must not select a similar one.
    void typedNumbersSelectRooms_data()
    {
        QTest::addColumn<QString>("keys");
        QTest::addColumn<QString>("picked"); // "!" if the user has finished the selection
        QTest::addRow("one room") << "206\n"
                                  << "206";
        QTest::addRow("Enter again finishes") << "206\n\n"
                                              << "206!";
        QTest::addRow("two rooms") << "206\n305\n\n"
                                   << "206,305!";
        QTest::addRow("with spaces") << "206 305 \n"
                                     << "206,305!";
        QTest::addRow("same room typed again") << "206\n206\n"
                                               << "206!";
        QTest::addRow("typing error corrected") << "207\b6 "
                                                << "206";
        QTest::addRow("no such room") << "811 \n"
                                      << "";
        QTest::addRow("second room doesn't exist") << "206\n811\n"
                                                   << "206";
        QTest::addRow("filtered out") << "503 205\n"
                                      << "503";
        QTest::addRow("with a hyphen") << "8-02 "
                                       << "8-02";
        QTest::addRow("Enter finishes with the valid rooms") << "503 205 \n"
                                                             << "503!";
    }
    void typedNumbersSelectRooms()
    {
        ChartContainer chart;
        chart.resize(600, 400);
        RoomStaClass style;
        RoomBoard::replaceInvalidTileSizes(style);
        chart.setTileStyle(style);
        QList<RealTimeRoomSta> rooms;
        for (const auto *number : {"205", "206", "305", "503", "810", "2051", "8-02"}) {
            RealTimeRoomSta room;
            room.rmno = number;
            room.roomSta = RoomSta::DIRTY;
            room.occSta = rooms.isEmpty() ? RoomOccupancy::OCCUPIED : RoomOccupancy::VACANT;
            rooms << room;
        }
        chart.setRooms(rooms);
        RoomBoard::Filter dirty;
        dirty.setSelected(RoomBoard::Filter::RoomFlags, "dirtyRm", true);
        chart.setRoomFilter(dirty);
        chart.setMultiSelect(true);
        bool isFinished = false;
        connect(&chart, &ChartContainer::roomActivated, this, [&] { isFinished = true; });
        QFETCH(QString, keys);
        for (const auto key : keys)
            if (key == u'\n')
                QTest::keyClick(&chart, Qt::Key_Return);
            else
                QTest::keyClick(&chart, key.toLatin1());
        QTEST(chart.selectItems().join(u',') + (isFinished ? "!" : ""), "picked");
    }

    void roomNumberMayContainBlank()
    {
        RoomStateChangePanel panel([](const QString &typed) {
            const QStringList rooms{"101", "B 12", "B 13"};
            return rooms.value(rooms.indexOf(typed.toUpper()));
        });
        panel.openForChange(*RoomChanges::findCommand(RoomChanges::Clean));
        QStringList enteredRooms;
        connect(&panel, &RoomStateChangePanel::roomNumbersEdited, this,
                [&](const QStringList &rooms) { enteredRooms = rooms; });
        QTest::keyClicks(panel.findChild<QLineEdit *>(), "101 b 12 B 13, 101 900 901");
        QCOMPARE(enteredRooms.join(u'|'), "101|B 12|B 13|900|901");
    }

    // The user sets a room out of order for some days. A corrected start date must keep the number of nights, so that
    // the room isn't sold on the wrong days.
    void roomIsClosedForChosenPeriod()
    {
        RoomStateChangePanel panel([](const QString &) { return QString(); });
        panel.openForChange(*RoomChanges::findCommand(RoomChanges::StartOutOfOrder));
        QVERIFY(QTest::qWaitForWindowActive(&panel));
        const auto dateFields = panel.findChildren<DateField *>();
        QCOMPARE(dateFields.size(), 2);
        const auto today = DateUtils::serverTime().date();
        const auto typeDate = [&](int field, int day) {
            dateFields[field]->setFocus(Qt::TabFocusReason);
            QTest::keyClicks(QApplication::focusWidget(), today.addDays(day).toString("yyyyMMdd"));
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        };
        const auto nightCount = [&] { return dateFields[0]->selectedDate().daysTo(dateFields[1]->selectedDate()); };
        typeDate(0, 5);
        QCOMPARE(nightCount(), 1);
        typeDate(0, 2); // corrects a typing error
        QCOMPARE(nightCount(), 1);
        typeDate(1, 9);
        typeDate(0, 4);
        QCOMPARE(nightCount(), 5);
    }

    // Closing the quick booking panel only needs a confirmation if the user has typed a payer. Rooms are easily
    // selected again, but the payer would be lost.
    void discardingPayerNeedsConfirmation()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        QuickBookingPanel panel([](const QString &) { return false; });
        panel.start(QuickBookingPanel::Reserve);
        QVERIFY(!UnsavedChanges::find(&panel));
        panel.findChild<CompanyInput *>()->setText("Green");
        QVERIFY(UnsavedChanges::find(&panel));
        auto *nights = panel.findChild<CusNumericStepper *>();
        markFieldInvalid(nights, "number_again");
        panel.start(QuickBookingPanel::CheckIn);
        QVERIFY(!UnsavedChanges::find(&panel));
        QVERIFY(!nights->property("error").toBool());
    }

    // While the program waits for the price, Esc has the same effect as a click on "Cancel".
    void quickCheckInIsCancelledWhileWaiting()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel && fetchCodeTables());
        FullScreenMask::start();
        RoomStatusView board;
        board.resize(1000, 600);
        board.show();
        QVERIFY(QTest::qWaitForWindowActive(&board));
        auto *rooms = board.findChild<ChartContainer *>();
        const auto *price = board.findChild<RoomRateEditor *>();
        const auto guestsInHouse = [&] {
            return hotel->database.queryValue("select count(*) from master_base where sta = 'I'").toInt();
        };
        const int guestsBefore = guestsInHouse();
        for (const bool isByKey : {true, false}) {
            findButton(board, "quick_reg_model")->click();
            QTRY_VERIFY(rooms->findRoomByNumber("506"));
            QTest::keyClicks(rooms, "506 ");
            QTRY_VERIFY(price->currentRate() > Money(0));
            QTest::keyClick(board.windowHandle(), Qt::Key_Return);
            QVERIFY(FullScreenMask::hasMask());
            const auto *cancel = findButton(board, "cancelLabel");
            if (isByKey)
                QTest::keyClick(board.windowHandle(), Qt::Key_Escape);
            else
                QTest::mouseClick(board.windowHandle(), Qt::LeftButton, {},
                                  cancel->mapTo(&board, cancel->rect().center()));
            QVERIFY(!cancel->isVisible());
            QTRY_VERIFY(!FullScreenMask::hasMask());
        }
        QCOMPARE(guestsInHouse(), guestsBefore);
    }

    // The user has selected a room and presses Tab, to enter the number of nights or the housekeeper.
    void tabLeadsFromRoomsToNextField_data()
    {
        QTest::addColumn<QString>("action");
        QTest::addColumn<QByteArray>("nextField");
        QTest::newRow("check-in") << "quick_reg_model" << QByteArray("CusNumericStepper");
        QTest::newRow("clean room") << "clean_house" << QByteArray("SuggestDataInput");
    }
    void tabLeadsFromRoomsToNextField()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel && fetchCodeTables());
        RoomStatusView board;
        board.resize(1000, 600);
        board.show();
        QVERIFY(QTest::qWaitForWindowActive(&board));
        auto *rooms = board.findChild<ChartContainer *>();
        QTRY_VERIFY(rooms->findRoomByNumber("506"));
        QFETCH(QString, action);
        findButton(board, action)->click();
        QTest::keyClicks(rooms, "506 ");
        QTest::keyClick(rooms, Qt::Key_Tab);
        QFETCH(QByteArray, nextField);
        const auto *focused = QApplication::focusWidget(); // may be the line edit inside the field
        QVERIFY(focused->inherits(nextField) || focused->parentWidget()->inherits(nextField));
    }

    void emptyPriceIsRejected()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel && fetchCodeTables());
        RoomRateEditor rateEditor;
        rateEditor.queryRate(QuickStays::createDefaultStay(), "ST", 1);
        QTRY_VERIFY(rateEditor.currentRate() > Money(0));
        auto *price = rateEditor.findChild<QLineEdit *>();
        price->selectAll();
        QTest::keyClick(price, Qt::Key_Backspace);
        bool isSold = false;
        rateEditor.validateRate({&rateEditor, [&] { isSold = true; }});
        QTRY_VERIFY(isSold || price->property("error").toBool());
        QVERIFY(!isSold);
    }

    void roomToolTipIsNotCutOff()
    {
        Theme::apply(*qApp);
        const MiddleContent targets({{StaticConst::CLIENT_MASTER, createScreen<HistroyClient>},
                                     {StaticConst::CLIENT_RESRV, createScreen<HistroyClient>}});
        QWidget board;
        board.resize(1000, 600);
        board.show();
        RoomToolTip tip(&board);
        RealTimeRoomSta room;
        RoomToopTip details;
        details.feature = "Lake view, balcony, quiet, near the lift, with a bath and two armchairs";
        for (const auto *number : {"301", "302", "303"}) {
            room.rmno = number;
            tip.show(room, details, {0, 0, 80, 56}, board.rect());
            const auto parts = tip.findChildren<QWidget *>(Qt::FindDirectChildrenOnly);
            QVERIFY(parts.size() > 2);
            for (const auto *part : parts)
                QVERIFY2(tip.rect().contains(part->geometry()), number);
            for (const auto *button : tip.findChildren<QPushButton *>())
                QVERIFY2(button->parentWidget()->rect().contains(button->geometry()), number);
        }
    }
};

QTEST_MAIN(RoomBoardTest)
#include "room_board.moc"
