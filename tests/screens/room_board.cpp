#include "app/window/module_area.h"
#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "peers/open_hotel.h"
#include "screens/rooms/board/room_status_view.h"
#include "screens/rooms/board/room_tip.h"
#include "ui/fields/inputs.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>

class RoomBoardTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    // Whoever comes back sees the whole house.
    void aSearchEndsWithTheVisit()
    {
        const QTemporaryDir folder;
        const auto hotel = openHotel(folder.path());
        QVERIFY(hotel);
        RoomStatusView board;
        board.resize(1000, 600);
        const auto counts = [&](int rooms) {
            const auto labels = board.findChildren<QLabel *>();
            return std::any_of(labels.begin(), labels.end(), [rooms](const QLabel *label) {
                return label->text() == LanguageUtil::getMessage(Language::text("board_rooms_counted"), rooms);
            });
        };
        board.show();
        QTRY_VERIFY(counts(60));
        auto *search = board.findChild<TextInputEx *>();
        QTest::keyClicks(search, "805");
        QTest::keyClick(search, Qt::Key_Return);
        QTRY_VERIFY(counts(1));
        board.hide();
        board.show();
        QTRY_VERIFY(counts(60));
    }

    void everyRoomIsShownWhole()
    {
        Theme::apply(*qApp);
        const MiddleContent ways(
            {{StaticConst::CLIENT_MASTER, make<HistroyClient>}, {StaticConst::CLIENT_RESRV, make<HistroyClient>}});
        QWidget board;
        board.resize(1000, 600);
        board.show();
        RoomToolTip tip(&board);
        RealTimeRoomSta room;
        RoomToopTip known;
        known.feature = "Lake view, balcony, quiet, near the lift, with a bath and two armchairs";
        for (const auto *number : {"301", "302", "303"}) {
            room.rmno = number;
            tip.show(room, known, {0, 0, 80, 56}, board.rect());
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
