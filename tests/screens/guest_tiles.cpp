#include "screens/onepage/guest_tiles.h"

#include "../peers/open_hotel.h"
#include "base/language.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_query.h"
#include "local/store/key_value_store.h"
#include "practice_devices.h"
#include "screens/checkin/document_scanner.h"
#include "screens/onepage/master_live_item.h"
#include "ui/panels/the_alert.h"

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

    const MasterGuest &guest(int index)
    {
        tiles->getPageValues();
        return index == 0 ? (*stay)->masterGuest : (*stay)->masterLiveList[index - 1].masterGuest;
    }
    // The number of their document, below the caption.
    void typeNumber(const QString &idNo)
    {
        for (auto *line : tiles->findChildren<QLineEdit *>())
            if (line->accessibleName() == Language::text("id_card_no") &&
                line->parentWidget()->isAncestorOf(QApplication::focusWidget())) {
                line->setFocus();
                line->selectAll();
                QTest::keyClicks(line, idNo);
                return QTest::keyClick(line, Qt::Key_Tab);
            }
        QFAIL("nobody is typed in");
    }
    TheAlert *message()
    {
        for (auto *box : window.findChildren<TheAlert *>())
            if (box->isOpen())
                return box;
        return nullptr;
    }

private Q_SLOTS:
    void initTestCase()
    {
        hotel = openHotel(folder.path());
        QVERIFY(hotel);
        devices = std::make_unique<PracticeDevices>(folder.filePath("prints"));
        QVERIFY(devices->listen(QHostAddress::LocalHost));
        DeviceChannel::pause = std::chrono::milliseconds(20);
        EncryptedLocalStoreUtil::setItem("fserver_scan", QString("127.0.0.1:%1").arg(devices->serverPort()));
        window.resize(1000, 300);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
    }
    void init()
    {
        stay = std::make_unique<ShownStay>();
        stay->replace(DataUtil::generateInitFMasterDto());
        tiles = new GuestTiles(*stay);
        tiles->setParent(&window);
        tiles->setGeometry(window.rect());
        tiles->setPageValues();
        tiles->show();
        tiles->focusFirst();
    }
    void cleanup() { delete tiles; }

    // Each lays theirs down as soon as the one before has it back, and photos take their time.
    void documentsAndPhotosFindTheirGuests()
    {
        auto *scanner = tiles->findChild<DocumentScanner *>();
        QSignalSpy offered(scanner, &DocumentScanner::offered);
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
};

QTEST_MAIN(GuestTilesTest)
#include "guest_tiles.moc"
