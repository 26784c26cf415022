#include "initial_data.h"

#include "hotel/system/hotel.h"
#include "hotel/workstation/emergency_plan.h"
#include "local/server_url.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QDir>
#include <QTextStream>

// Registers a workstation, as a receptionist does with the hotel's registration code.
static void registerHotelOnWorkstation(const QString &workstation, PracticeHotel &hotel, const QString &language)
{
    const auto address = hotel.address();
    using namespace EncryptedLocalStoreUtil;
    setStorageFolder(workstation);
    const auto hotelRecord = hotel.database.first<Hotel>("id = ?", {hotelId}).value_or(Hotel());
    storeHotelRegistration({hotelRecord.code, hotelRecord.descript, "", "", address}); // without province and city
    constexpr int unknownSpeed = 0;
    setServerItem(hotelRecord.code, address, unknownSpeed);
    if (getItem(HOTEL_OR_GROUP_CODE).isEmpty())
        setItem(HOTEL_OR_GROUP_CODE, hotelRecord.code);
    if (getItem("language").isEmpty() && !language.isEmpty())
        setItem("language", language);
    // Also stores the lists for emergencies. A workstation that is in use would have received them from the server.
    constexpr bool isTraining = false;
    const auto downloadIntervalKey = EmergencyPlanUtil::getEmergency_treatment(hotelRecord.code, isTraining);
    if (getItem(downloadIntervalKey).isEmpty())
        setItem(downloadIntervalKey, "5"); // minutes
    QFile lists(EmergencyPlanUtil::archivePath(hotelRecord.code, isTraining));
    if (QDir().mkpath(QFileInfo(lists).path()) && lists.open(QFile::WriteOnly))
        lists.write(createEmergencyArchive(hotel.database));
}

int main(int count, char **arguments)
{
    QCoreApplication application(count, arguments);
    QCoreApplication::setApplicationName("mivo-hotel");
    QCommandLineParser parser;
    parser.setApplicationDescription("A practice hotel for Mivo: a server with made-up rooms and guests.");
    parser.addHelpOption();
    parser.addOptions(
        {{"port", "Port on this machine; 0 selects a free port.", "number", "8080"},
         {"database", "The hotel's database. It is created if it doesn't exist.", "file", "practice-hotel.db"},
         {"number", "Id of the hotel. Another number creates another hotel of the same group.", "number", "9"},
         {"weekend", "Weekdays with higher room rates in a new hotel; 0 is Sunday.", "days", weekendWeekdays},
         {"files", "Folder with updates for the program: update.xml, resource.xml and the files that they list.",
          "folder"},
         {"workstation", "Registers the hotel in this storage folder of Mivo.", "folder"},
         {"language", "Language of Mivo on that workstation, such as en_US, unless the user has selected one.", "code"},
         {"english", "Creates a new hotel with English names and texts."},
         {"set", "Changes or adds an option of the hotel, such as account/ta_no_mode=F.", "catalog/item=value"},
         {"rows", "Number of additional code rows in a new hotel, for speed tests.", "count", "0"},
         {"quiet", "Prints only the address."}});
    parser.process(application);

    hotelId = parser.value("number").toInt();
    weekendWeekdays = parser.value("weekend").toLatin1();
    isEnglishHotel = parser.isSet("english");
    try {
        PracticeHotel hotel(parser.value("database"), parser.value("rows").toInt());
        for (const auto &setting : parser.values("set")) {
            const auto name = setting.section('=', 0, 0);
            const QVariantList catalogAndItem{name.section('/', 0, 0), name.section('/', 1)};
            hotel.database.run("delete from sys_option where catalog = ? and item = ?", catalogAndItem);
            hotel.database.run(
                "insert into sys_option(catalog, item, set_value, lic_code, is_halt, hotel_group_id, hotel_id) "
                "values (?, ?, ?, 'MIVO', 'F', ?, ?)",
                catalogAndItem + QVariantList{setting.section('=', 1), groupId, hotelId});
        }
        hotel.updateFolder = parser.value("files");
        if (!hotel.listen(parser.value("port").toUShort()))
            throw std::runtime_error(hotel.error().toStdString());
        if (parser.isSet("workstation"))
            registerHotelOnWorkstation(parser.value("workstation"), hotel, parser.value("language"));
        QTextStream out(stdout);
        out << hotel.address() << Qt::endl;
        if (!parser.isSet("quiet"))
            out << "Hotel PRACTICE, user LIN at the front desk, ADMIN in the back office. Their password, and that "
                   "of new users, is "
                << defaultPassword << Qt::endl;
        return QCoreApplication::exec();
    } catch (const std::exception &error) {
        QTextStream(stderr) << "mivo-hotel: " << error.what() << Qt::endl;
        return 1;
    }
}
