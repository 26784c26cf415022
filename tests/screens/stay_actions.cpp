#include "screens/stay/actions/stay_actions.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/stay/linked_stays.h"
#include "peers/hotel_fixture.h"
#include "screens/reservation/reservation_actions.h"
#include "screens/stay/actions/stay_records.h"
#include "screens/stay/actions/stay_records_tile.h"
#include "ui/forms/unsaved_changes.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTest>

class StayActionsTest : public QObject
{
    Q_OBJECT

    static FMasterDto createStayRecord(const QString &sta)
    {
        FMasterDto stay;
        stay.masterBase.id = stay.masterBase.masterId = 7;
        stay.masterBase.sta = sta;
        stay.masterBase.rsvClass = StayClass::ORDINARY;
        return stay;
    }
    static FMasterDto createStayInRoom(double id, double room, const QString &name,
                                       const QString &sta = StaySta::IN_HOUSE)
    {
        auto guest = createStayRecord(sta);
        guest.masterBase.id = id;
        guest.masterBase.masterId = room;
        guest.masterGuest.name = name;
        return guest;
    }

private Q_SLOTS:
    void actionsFollowStateOfStay_data()
    {
        QTest::addColumn<QString>("sta");
        QTest::addColumn<QString>("change"); // changed field of the stay, as "FIELD=VALUE"
        QTest::addColumn<QString>("offered");
        QTest::addColumn<QString>("hidden");
        QTest::newRow("reserved") << "R"
                                  << ""
                                  << "in_live message remark door_card resrv_cancel in_group"
                                  << "change_house_title wakeup cancel_inlive re_in_live renew_res";
        QTest::newRow("in house") << "I"
                                  << ""
                                  << "change_house_title wakeup message cyc_recieve_cost cancel_inlive e_coupons"
                                  << "in_live resrv_cancel renew_res out_group linked_change part_time";
        QTest::newRow("reserved before") << "I"
                                         << "masterBase.rsvId=5"
                                         << "renew_res"
                                         << "";
        QTest::newRow("departed") << "O"
                                  << ""
                                  << "re_in_live remark door_card"
                                  << "message wakeup in_group cyc_recieve_cost join_house";
        QTest::newRow("cancelled") << "X"
                                   << ""
                                   << "account log"
                                   << "re_in_live remark in_group door_card join_house";
        QTest::newRow("history") << "O"
                                 << "msType=history"
                                 << "account remark log things_rental"
                                 << "re_in_live door_card join_house message change_house_title";
        QTest::newRow("house account") << "I"
                                       << "masterBase.rsvClass=H"
                                       << "remark"
                                       << "message wakeup door_card cyc_recieve_cost";
        QTest::newRow("group") << "I"
                               << "masterBase.grpAccnt=9"
                               << "out_group"
                               << "in_group join_house";
        QTest::newRow("credit stay") << "R"
                                     << "masterSub.webClass=TAOBAO_FACE"
                                     << "in_live"
                                     << "resrv_cancel in_group";
        QTest::newRow("member") << "I"
                                << "masterBase.memberNo=V1"
                                << "list_mem_point_label"
                                << "";
    }
    void actionsFollowStateOfStay()
    {
        QFETCH(QString, sta);
        QFETCH(QString, change);
        auto row = QVariant::fromValue(createStayRecord(sta));
        const auto text = change.section(u'=', 1);
        if (!change.isEmpty())
            setValue(row, change.section(u'=', 0, 0).toLatin1(), text.toInt() > 0 ? QVariant(text.toDouble()) : text);
        ShownStay shown;
        const auto record = toRecord<FMasterDto>(row);
        const auto actions = enabledActionCaptions(stayActions(shown), {record, record.isHistory()});
        QFETCH(QString, offered);
        for (const auto &action : offered.split(u' ', Qt::SkipEmptyParts))
            QVERIFY2(actions.contains(action), qPrintable(action));
        QFETCH(QString, hidden);
        for (const auto &action : hidden.split(u' ', Qt::SkipEmptyParts))
            QVERIFY2(!actions.contains(action), qPrintable(action));
    }

    // The question before a cancellation mentions the deposits, but not those of guests who are already in the house.
    void cancellationMentionsDeposits()
    {
        auto reservation = createStayRecord(StaySta::RESERVED);
        reservation.masterBase.rsvId = 7;
        reservation.masterBase.pay = 300;
        for (const auto sta : {StaySta::RESERVED, StaySta::IN_HOUSE}) {
            auto room = createStayInRoom(8, 8, "Ann", sta);
            room.masterBase.pay = 20;
            room.masterLiveList = {room};
            reservation.masterLinkList << room;
        }
        ResrvListDto room;
        room.sta = StaySta::RESERVED;
        room.pay = 20;
        const auto questionOf = [&](const QString &caption, bool areAllRoomsSelected) {
            const SelectedRooms selectedRooms{.reservation = std::make_shared<FMasterDto>(reservation),
                                              .rooms = {room},
                                              .areAllRoomsSelectedAndReserved = areAllRoomsSelected};
            ShownStay shownStay;
            for (const auto &action : selectedRoomActions() + reservationActions(shownStay, {}))
                if (caption == QLatin1String(action.caption))
                    return action.question(selectedRooms);
            return QString();
        };
        QVERIFY(questionOf("resrv_cancel", false).contains("340.00"));
        QVERIFY(questionOf("resrv_cancel_rooms", true).contains("340.00"));
        QVERIFY(questionOf("resrv_cancel_rooms", false).contains("20.00"));
        reservation.masterLinkList.clear();
        reservation.masterBase.charge = 300;
        QVERIFY(!questionOf("resrv_cancel", false).contains(".00"));
    }

    // Two umbrellas are rented right after each other, without a reply in between that updates the server time. The two
    // rentals must still have different times.
    void identicalRentalsAreSeparate()
    {
        ShownStay shown;
        const auto list = rentalListDefinition();
        const StayRecordListTile tile(shown, list);
        DateUtils::setServerTimestamp(QDateTime::currentMSecsSinceEpoch());
        QVERIFY(value(list.createPrefilledRow({}), "beginDatetime") !=
                value(list.createPrefilledRow({}), "beginDatetime"));
    }

    // A record is saved, and its list is still loading. A correction that is typed now couldn't be saved. When the list
    // is loaded, the next key may open another step, and must not be stopped by a question about unsaved input.
    void savedRecordIsLockedUntilListIsLoaded()
    {
        ShownStay shown;
        StayRecordListDefinition list;
        ListCallback showRows{Callback<Container>()};
        bool acceptsKeysWhileLoading = false;
        list.fetchRows = [&](const FMasterDto &, const ListCallback &rows) {
            showRows = rows;
            acceptsKeysWhileLoading = BackgroundCallScope::current();
        };
        list.fields = {{"remark", "remark", new QLineEdit}};
        list.createPrefilledRow = [](const FMasterDto &) { return QVariantMap{{"remark", "late bus"}}; };
        list.recordStore.isNew = [](const QVariant &) { return true; };
        list.recordStore.add = [](const QVariant &record, const Callback<QVariant> &saved) { saved(record); };
        StayRecordListTile tile(shown, list);
        tile.show();
        tile.openApp();
        auto *remark = tile.findChild<QLineEdit *>();
        QTRY_COMPARE(remark->text(), "late bus");
        QVERIFY(remark->isEnabled());
        QVERIFY(acceptsKeysWhileLoading);
        QTest::keyClicks(remark, "!");
        QVERIFY(UnsavedChanges::find(&tile));
        for (auto *button : tile.findChildren<QPushButton *>())
            if (button->text() == Language::text("okLabel"))
                button->click();
        QTRY_VERIFY(!remark->isEnabled());
        QVERIFY2(!acceptsKeysWhileLoading, "the next keys are meant for the list");
        QVERIFY2(tile.focusWidget(), "Esc can't close the form");
        showRows(QVariantList{QVariantMap{{"remark", "late bus!"}}});
        QVERIFY(!UnsavedChanges::find(&tile));
    }

    // A wake-up call is moved to a later time, and a delivered message gets a new text.
    void changedMessageIsUnreadAgain()
    {
        const QTemporaryDir folder;
        const auto hotel = startHotelAndLogIn(folder.path());
        QVERIFY(hotel);
        hotel->database.runAll("update alarm_clock set time_to_live = 0; update message_locator set sta = 'O'");
        const auto changeFirstRow = [&](const StayRecordListDefinition &list, const char *table, const char *field,
                                        const QVariant &value) {
            const auto accnt = hotel->database.queryValue(QString("select accnt from %1").arg(table)).toDouble();
            FMasterDto guest;
            guest.masterBase.id = accnt;
            QVariant row;
            list.fetchRows(guest,
                           Callback<Container>(this, [&](const Container &rows) { row = rows.results.value(0); }));
            QTRY_VERIFY(row.isValid());
            auto editedRow = row;
            setValue(editedRow, field, value);
            bool isSaved = false;
            list.recordStore.update(editedRow, row, {this, [&](const QVariant &) { isSaved = true; }});
            QTRY_VERIFY(isSaved);
        };
        const auto newTime = QDateTime::currentDateTime().addDays(3);
        changeFirstRow(wakeUpCallListDefinition(), "alarm_clock", "times", newTime);
        changeFirstRow(guestMessageListDefinition(), "message_locator", "content", "Call back at 5");
        QCOMPARE(hotel->database.queryValue("select timestamp + time_to_live from alarm_clock").toLongLong() / 1000,
                 newTime.addDays(1).toSecsSinceEpoch());
        QCOMPARE(hotel->database.queryValue("select sta from message_locator where content like 'Call%'"), "I");
    }

    // The main guest's stay is linked with another room and with a stay that has ended, which can't be changed any
    // more.
    void partyChangeListsOneRowPerRoom()
    {
        auto main = createStayInRoom(7, 7, "Ann");
        main.masterLiveList = {createStayInRoom(8, 7, "Bo")};
        main.masterLinkList = {createStayInRoom(20, 20, "Cy"), createStayInRoom(21, 20, "Di"),
                               createStayInRoom(30, 30, "Eve", StaySta::CHECKED_OUT)};
        QStringList names;
        for (const auto &row : BatchModifyDto::createRowsForLinkedStays(main))
            names << row.name;
        QCOMPARE(names, QStringList({"Ann/Bo", "Cy/Di"}));
    }
};

QTEST_MAIN(StayActionsTest)
#include "stay_actions.moc"
