#include "initial_data.h"

#include "sql_codes.h"
#include "stays.h"

#include "hotel/article/article_receipt.h"
#include "hotel/audit/audit.h"
#include "hotel/bill/bill.h"
#include "hotel/cashier/accredit.h"
#include "hotel/commission/commission.h"
#include "hotel/company/company.h"
#include "hotel/doorcard/door_card.h"
#include "hotel/file/file.h"
#include "hotel/file/interface.h"
#include "hotel/folio/bursar.h"
#include "hotel/folio/folio.h"
#include "hotel/folio/offline_credit.h"
#include "hotel/guest/face_scan.h"
#include "hotel/guest/guest_profile.h"
#include "hotel/housekeeping/breakfast.h"
#include "hotel/housekeeping/lost_found.h"
#include "hotel/housekeeping/rental.h"
#include "hotel/housekeeping/room_check.h"
#include "hotel/invoice/invoice.h"
#include "hotel/invoice/receipt.h"
#include "hotel/message/message.h"
#include "hotel/price/rate_adjustment.h"
#include "hotel/rate/rate.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_entry.h"
#include "hotel/report/report.h"
#include "hotel/room/room.h"
#include "hotel/sales/budget.h"
#include "hotel/sales/market_activity.h"
#include "hotel/sales/sales_channel.h"
#include "hotel/sales/sales_man.h"
#include "hotel/staff/user.h"
#include "hotel/stay/stay_query.h"
#include "hotel/system/hotel.h"
#include "hotel/texts/language_service.h"
#include "local/codes/code_tables.h"

#include <QFile>

template <class... T>
static QList<const RecordType *> recordTypeList()
{
    return {&RecordType::of<T>()...};
}

// Reads a file of opening/, and replaces the names of codes in it. The files contain the default id of the hotel and
// the default weekend, which are replaced by those of this hotel.
static QByteArray readSqlFile(const char *part)
{
    QFile file(QStringLiteral(":/opening/%1.sql").arg(part));
    file.open(QFile::ReadOnly);
    return replaceCodeNames(QString::fromUtf8(file.readAll()))
        .toUtf8()
        .replace("hotel_id default 9", "hotel_id default " + QByteArray::number(hotelId))
        .replace("'5,6'", '\'' + weekendWeekdays + '\'');
}

static QByteArray initialDataSql()
{
    QByteArray sql;
    for (const auto *part :
         {"people", "codes", "options", "rooms", "stays", "doors", "members", "cards", "messages", "bills", "services",
          "sales", "profiles", "receivables", "reports", "housekeeping", "breakfast", "audit", "selling"})
        sql += readSqlFile(part);
    return sql + reportDefinitionsSql();
}

// The version of a database is the checksum of the SQL that has created it.
static quint16 currentDatabaseVersion() { return qChecksum(initialDataSql()); }

QString renameOutdatedDatabase(const QString &file)
{
    if (!QFile::exists(file))
        return file;
    const bool isCurrentVersion = HotelDatabase(file).queryValue("pragma user_version") == currentDatabaseVersion();
    if (isCurrentVersion)
        return file;
    const auto backupFile = file + ".old";
    QFile::remove(backupFile);
    QFile::rename(file, backupFile);
    qInfo().noquote() << "The hotel in" << file << "was made by another version. It is kept as" << backupFile;
    return file;
}

// Runs a statement for each text column of the database. In the statement, %1 is the table and %2 the column.
// `columnCondition` is SQL that selects the columns by `tables.name` and `columns.name`. Columns without a type can
// contain texts, too. The table code_cache is excluded, because its times must stay as they are.
static void runSqlForTextColumns(HotelDatabase &database, const QString &statement, const QVariantList &values = {},
                                 const QString &columnCondition = "1")
{
    for (const auto &column : database.queryRows("select tables.name as table_name, columns.name as column_name "
                                                 "from sqlite_master tables, pragma_table_info(tables.name) columns "
                                                 "where tables.type = 'table' and tables.name <> 'code_cache' and "
                                                 "lower(columns.type) in ('text', '') and " +
                                                 columnCondition))
        database.run(statement.arg(value(column, "table_name").toString(), value(column, "column_name").toString()),
                     values);
}

static void translateDatabaseToEnglish(HotelDatabase &database)
{
    const QVariantList noValues;
    // A dictionary of Chinese texts, from the records that have a name in both languages and from english.sql.
    database.runAll("create temp table word(chinese text primary key, english text)");
    runSqlForTextColumns(database, "insert or ignore into word select name, %2 from `%1` where %2 <> ''", noValues,
                         "columns.name in ('name2', 'name_en')");
    database.runAll(readSqlFile("english"));
    runSqlForTextColumns(database, "update `%1` set `%2` = english from word where chinese = `%2`");
    database.runAll("drop table word");
    // The Chinese user interface shows `descript`, and the English one `descript_en`. In an English hotel, both contain
    // the English text. The excluded tables stay Chinese, because the program compares them with scanned documents.
    runSqlForTextColumns(database, "update `%1` set `%2` = `%2_en` where `%2_en` <> ''", noValues,
                         "tables.name not in ('code_base', 'code_country') and "
                         "    columns.name || '_en' in (select name from pragma_table_info(tables.name))");
    database.run("update code_base set descript = descript_en "
                 "where descript_en <> '' and parent_code not in ('idcode', 'race')");
    database.run("create trigger log_in_english after insert on change_log begin "
                 "update change_log set descript = descript_en "
                 "where id = new.id; "
                 "end");
}

// Adds `count` codes to 50 new lists of codes.
static void addCodesForSpeedTests(HotelDatabase &database, int count)
{
    if (count <= 0)
        return;
    database.run("with recursive numbers(number) as ("
                 "    select 1 union all select number + 1 from numbers where number < ?) "
                 "insert into code_base(parent_code, code, descript, descript_en) "
                 "select 'speed_' || number % 50, 'X' || number, '代码' || number, 'Code ' || number from numbers",
                 {count});
}

// Triggers update the sums of a stay after each change of its folio. `charge` is the total of all charges. `pay` is set
// so that `charge - pay` is the balance of the open lines: it exceeds `charge` if the guest has paid in advance.
static void createFolioTriggers(HotelDatabase &database)
{
    for (const auto &[name, event, accounts] :
         {std::tuple("posted", "insert", "new.accnt"),
          {"deleted", "delete", "old.accnt"},
          {"changed", "update of accnt, charge, pay, close_flag", "old.accnt, new.accnt"}})
        database.run(
            QStringLiteral("create trigger folio_%1 after %2 on account begin "
                           "update master_base set (charge, pay) = "
                           "    (select round(charged, 2), round(charged - open_balance, 2) "
                           "     from (select total(charge) as charged, "
                           "               total(iif(coalesce(close_flag, '') = '', charge - pay, 0)) as open_balance "
                           "           from account "
                           "           where accnt = master_base.id)) "
                           "where id in (%3); "
                           "end")
                .arg(QLatin1String(name), QLatin1String(event), QLatin1String(accounts)));
}

// Triggers update the timestamp of a code table after each change, also if another program makes it.
static void createCodeTableTriggers(HotelDatabase &database)
{
    database.runAll("create table code_cache(id integer primary key, entity_name text unique, modify_datetime text)");
    for (const auto *table : codeTableTypes()) {
        const auto *currentTimeSql = "strftime('%Y-%m-%d %H:%M:%f', 'now', 'localtime')";
        database.run(
            QStringLiteral("insert into code_cache(entity_name, modify_datetime) values (?, %1)").arg(currentTimeSql),
            {QString::fromLatin1(table->wireName)});
        for (const auto *change : {"insert", "update", "delete"})
            database.run(QStringLiteral("create trigger %1_%2 after %2 on %1 begin "
                                        "update code_cache set modify_datetime = %3 "
                                        "where entity_name = '%4'; "
                                        "end")
                             .arg(fieldToColumnName(table->name), QLatin1String(change), currentTimeSql,
                                  QLatin1String(table->wireName)));
    }
}

static void createInitialData(PracticeHotel &hotel, const QList<const RecordType *> &tables, int additionalCodeCount)
{
    auto &database = hotel.database;
    database.runAll(initialDataSql());
    database.runAll("pragma user_version = " + QByteArray::number(currentDatabaseVersion()));
    // Another hotel of the group also needs another code and another name. Its id is appended to both.
    database.run("update hotel set id = ?1, code = code || ?1, descript = descript || ?1, "
                 "    descript_en = descript_en || ' ' || ?1 "
                 "where id <> ?1",
                 {hotelId});
    if (isEnglishHotel)
        translateDatabaseToEnglish(database);
    for (const auto &user : database.find<User>())
        hotel.setPassword(user.code, defaultPassword);
    addCodesForSpeedTests(database, additionalCodeCount);
    for (const auto *table : tables)
        if (table->field("hotelId"))
            database.run(QStringLiteral("update `%1` set hotel_group_id = ?, hotel_id = ? where hotel_id is null")
                             .arg(fieldToColumnName(table->name)),
                         {groupId, hotelId});

    addReportsToAudit(database, hotel.businessDate().addDays(-1)); // as if the last night had just been audited
    createFolioTriggers(database);
    createCodeTableTriggers(database);
}

void shiftDates(HotelDatabase &database, int days)
{
    // Dates before the last three years are birthdays.
    runSqlForTextColumns(database,
                         "update `%1` set `%2` = datetime(`%2`, ?) "
                         "where `%2` like '____-__-__ __:__:__' and `%2` > date('now', '-3 years')",
                         {QStringLiteral("%1 days").arg(days)});
}

// If the practice hotel wasn't used for some days, shifts all dates, so that the business date is today. Until 6 a.m.,
// the business date may also be yesterday, because the night audit may still be pending.
static void shiftDatesToToday(HotelDatabase &database)
{
    const auto days =
        database.queryValue("select julianday(date('now', 'localtime')) - julianday(biz_date) from business_day")
            .toInt();
    const bool isNightAuditPending = days == 1 && QTime::currentTime() < QTime(6, 0);
    if (days > 0 && !isNightAuditPending)
        shiftDates(database, days);
}

// Creates the records that the night audits of the past days would have made. The table business_day has a single row
// with the current date.
static void createAuditHistory(HotelDatabase &database)
{
    database.run("insert into rep_jour_history_custom(hotel_group_id, hotel_id, biz_date, code, descript, descript_en, "
                 "                                    list_order, day, month, year, is_show) "
                 "select ?, ?, day_journal.biz_date, code, descript, descript_en, list_order, day, month, year, 'T' "
                 "from day_journal, business_day "
                 "where day_journal.biz_date < business_day.biz_date",
                 {groupId, hotelId});
    database.run("insert into bursar_out_history(bs_code, bs_item, remark, dc, amount, biz_date) "
                 "select day_voucher.* from day_voucher, business_day "
                 "where day_voucher.biz_date < business_day.biz_date and "
                 "    day_voucher.biz_date >= (select min(biz_date) from account)");
    recordCommissions(database);
}

void createOrUpdateDatabase(PracticeHotel &hotel, int additionalCodeCount)
{
    auto &database = hotel.database;
    const bool isNewHotel = !database.queryBool("select 1 from sqlite_master where name = 'hotel'");
    const auto tables =
        codeTableTypes() +
        recordTypeList<
            HotelGroup, Hotel, App, WorkStation, User, UserDept, UserRole, UserAuth, UserAuthTemp, UserAuthCacheCustom,
            UserRatePrivilege, RoomDayuseDefine, CodeRatecodeDetailAdjust, CodeRatecodeDetailAdjustSub, TaobaoInvoice,
            TaobaoFacescan, InterfaceMap, CodeCms, CodeCmsDetail, CmsList, CmsPay, ReportCenter, ReportCategory,
            ReportMy, ReportAudit, RepAudit, LostFoundReg, LostFoundRep, RoomCheck, HouseKeepingLog, HouseKeepingScores,
            CodeRentalSort, ArticleReceiptMaster, ArticleReceiptDetail, PosBfStation, PosBfCost, ArMaster,
            ArMasterGuest, ArAccount, ArAccountSub, ArApplyDetailDto, GuestBase, GuestType, GuestLinkBase,
            GuestLinkAddr, GuestPrefer, GuestBlack, Contact, CompanyBase, CompanyType, CompanyPrefer, AuditStep,
            AuditProcess, RepJourHistoryCustom, BursarCode, BursarDef, BursarItem, BillPrinter, Lang, SalesMan,
            SalesManBusiness, SalesGroup, BudgetEnter, Budget, MarketActivity, MarketActivityHotelLimit,
            MarketActivityCodegroupLimit, ChannelLog, ChannelRmtypeLog, ChannelItemLog, OfflineCreditExtend>();
    database.runAll("begin");
    for (const auto *table : tables)
        database.ensureTable(*table);
    if (isNewHotel)
        createInitialData(hotel, tables, additionalCodeCount);
    else
        shiftDatesToToday(database);
    // opening/*.sql has created these tables. Only their missing columns are added.
    for (const auto *table :
         recordTypeList<MasterBase, MasterGuest, MasterStalog, MasterSub, RsvSrc, RsvRate, Account, Accredit,
                        AccountArticle, FixedCharge, Rental, CodeRentalPlu, MessageLocator, AlarmClock, Receipt,
                        UploadFile, DoorcardManagerLog, CodeRatecode, RoomNo, RoomFloor, CodeRsvType>())
        database.ensureTable(*table);
    // The log of the quotas of promotions has the same columns as the quotas themselves.
    database.ensureTable(RecordType::of<MarketActivityHotelLimit>(), "mktact_limit_log");
    database.runAll(readSqlFile("views"));
    updateDisplayedPrices(database);
    if (isNewHotel) {
        // upsert() can only detect that a record is outdated if the record has a timestamp.
        database.run("update rsv_src set modify_datetime = biz_date from business_day");
        createAuditHistory(database);
        database.run("delete from change_log"); // the initial data isn't a change
    }
    database.runAll("commit");
}
