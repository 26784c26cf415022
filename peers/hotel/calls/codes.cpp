#include "practice_hotel.h"

#include "local/codes/code_tables.h"
#include "remote/amf.h"

namespace {

// Compresses a value as plain zlib data, without the length that Qt adds at the beginning.
QByteArray compress(const QVariant &value) { return qCompress(amf::encode(value)).mid(4); }

// Returns the record that says when a code table was last changed.
CodeCache codeTableTimestamp(HotelDatabase &database, const RecordType &table)
{
    CodeCache stamp;
    const auto name = QString::fromLatin1(table.wireName);
    const auto rows = database.queryRows("select * from code_cache where entity_name = ?", {name});
    stamp.id = value(rows.value(0), "id").toDouble();
    stamp.hotelGroupId = groupId;
    stamp.hotelId = hotelId;
    stamp.entityName = name;
    stamp.modifyDatetime = value(rows.value(0), "modify_datetime").toDateTime();
    return stamp;
}

// Returns the code tables, such as the room types, that have changed since the client has copied them.
// `clientTimestamps` contains the timestamps of the client's copies. The timestamp of a returned table has the key
// "time." and the table's name.
QByteArray listCompressedCache(Call &call, const QVariantMap &clientTimestamps)
{
    QVariantMap changed;
    for (const auto *table : codeTableTypes()) {
        const auto stamp = codeTableTimestamp(call.database, *table);
        if (stamp.modifyDatetime <= clientTimestamps.value(stamp.entityName).toDateTime())
            continue;
        changed.insert(stamp.entityName, call.database.load(*table));
        changed.insert("time." + stamp.entityName, QVariant::fromValue(stamp));
    }
    return compress(changed);
}

QByteArray findCompressedCache(Call &call, Ignored, const QString &name)
{
    for (const auto *table : codeTableTypes())
        if (name == QLatin1String(table->wireName))
            return compress(call.database.load(*table));
    throw CallRejected{call.localized("没有这个代码表：", "There is no code table ") + name};
}

std::optional<SysOption> findSystemOption(Call &call, const QString &catalog, const QString &item)
{
    return call.database.first<SysOption>("catalog = ? and item = ?", {catalog, item});
}

void updateSystemOption(Call &call, Ignored, Ignored, const QString &catalog, const QString &item, const QString &value)
{
    call.database.run("update sys_option set set_value = ? where catalog = ? and item = ?", {value, catalog, item});
}

} // namespace

QString readHotelOption(Call &call, const char *catalog, const char *item)
{
    return call.database.queryValue("select set_value from sys_option where catalog = ? and item = ?", {catalog, item})
        .toString();
}

CallHandlers codeCallHandlers()
{
    return {
        {"codeCacheFacadeService.listCompressedCache", listCompressedCache},
        {"codeCacheFacadeService.findCompressedCache", findCompressedCache},
        {"superSysOptionFacadeService.findSysOptionByCatalogItem", findSystemOption},
        {"superSysOptionFacadeService.findSysOptionByCatalogItem1", findSystemOption},
        {"superSysOptionFacadeService.updateSysOptionByitem", updateSystemOption},
    };
}
