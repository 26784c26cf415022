#include "opening.h"

#include "hotel/hotel.h"
#include "hotel/user.h"
#include "local/code_tables.h"

#include <QFile>

template <class... T>
static QList<const RecordType *> types()
{
    return {&RecordType::of<T>()...};
}

static QByteArray file(const QString &name)
{
    QFile file(QStringLiteral(":/opening/%1.sql").arg(name));
    file.open(QFile::ReadOnly);
    return file.readAll();
}

// A new hotel. The business day is the day it is made.
static void fill(PracticeHotel &hotel, const QList<const RecordType *> &tables, int extraCodes)
{
    auto &store = hotel.store;
    for (const auto *part : {"people", "codes", "options", "rooms", "stays", "messages"})
        store.runAll(file(QString::fromLatin1(part)));
    for (const auto &user : store.find<User>())
        hotel.setPassword(user.code, practicePassword);
    store.run("with recursive n(i) as (select 1 union all select i + 1 from n where i < ?) "
              "insert into code_base(parent_code, code, descript, descript_en) "
              "select 'speed_' || i % 50, 'X' || i, '代码' || i, 'Code ' || i from n where ? > 0",
              {extraCodes, extraCodes});
    for (const auto *table : tables)
        if (table->field("hotelId"))
            store.run(QStringLiteral("update `%1` set hotel_group_id = ?, hotel_id = ? where hotel_id is null")
                          .arg(columnName(table->name)),
                      {groupId, hotelId});

    // Whoever changes a code table, this program or another, leaves a new stamp on it.
    store.runAll("create table code_cache(id integer primary key, entity_name text unique, modify_datetime text)");
    for (const auto *table : codeTables()) {
        const auto now = "strftime('%Y-%m-%d %H:%M:%f', 'now', 'localtime')";
        store.run(QStringLiteral("insert into code_cache(entity_name, modify_datetime) values (?, %1)").arg(now),
                  {QString::fromLatin1(table->wireName)});
        for (const auto *change : {"insert", "update", "delete"})
            store.run(QStringLiteral("create trigger %1_%2 after %2 on %1 begin update code_cache set "
                                     "modify_datetime = %3 where entity_name = '%4'; end")
                          .arg(columnName(table->name), QLatin1String(change), now, QLatin1String(table->wireName)));
    }
}

void openBooks(PracticeHotel &hotel, int extraCodes)
{
    auto &store = hotel.store;
    const bool fresh = store.rows("select 1 from sqlite_master where name = 'hotel'").isEmpty();
    const auto tables = codeTables() + types<HotelGroup, Hotel, App, WorkStation, User, UserDept, UserRole, UserAuth,
                                             UserAuthTemp, UserRatePrivilege>();
    store.runAll("begin");
    for (const auto *table : tables)
        store.prepare(*table);
    if (fresh)
        fill(hotel, tables, extraCodes);
    store.runAll(file("views"));
    store.runAll("commit");
}
