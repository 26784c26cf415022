/*
 * Answers the client's housekeeping calls from the test database. housekeepingCallHandlers() maps
 * the name of each remote method to a function, which gets the Call and then the client's
 * arguments; parameters of type Ignored skip arguments that the function doesn't use. The
 * functions reach the database, the business day and the translated messages through the Call and
 * keep no state of their own. Those that check a request do so before their first write, and throw
 * CallRejected to refuse it, so a refused request changes nothing.
 */
#include "practice_hotel.h"

#include "hotel/article/article_receipt.h"
#include "hotel/housekeeping/lost_found.h"
#include "hotel/housekeeping/rental.h"
#include "hotel/housekeeping/room_check.h"
#include "hotel/room/room.h"
#include "local/codes/code_tables.h"

// The practice hotel simulates the hotel's server for tests. This file contains its methods for housekeeping: lost
// items, cleaned rooms, rental items and stocks of articles.

namespace {

// Saves an item that was found (`swreg`) or reported as lost (`swrep`). A found item counts as returned as soon as the
// name of its recipient is entered.
LostAndFoundDto saveLostItem(Call &call, LostAndFoundDto item)
{
    // A call may contain either part, both or neither. Each part is saved on its own.
    if (item.swreg) {
        // The date is filled in only if the client sent none, so correcting the recipient's name
        // later doesn't move the date of an item that was already returned.
        if (!item.swreg->getName.isEmpty() && !item.swreg->getDate.isValid())
            item.swreg->getDate = QDateTime::currentDateTime();
        call.database.save(*item.swreg);
    }
    if (item.swrep)
        call.database.save(*item.swrep);
    // The reply is the changed copy, so the client sees the date that was set here.
    return item;
}

// Throws unless the entry is new or its stored row has the type 'user'. The stored row decides,
// not `entry.type`, because the client could send any type with an existing id. An id without a
// row is refused too.
void requireManualCleaningEntry(Call &call, const HouseKeepingLog &entry)
{
    if (entry.isNew())
        return;
    const bool isManualEntry =
        call.database.first<HouseKeepingLog>("id = ? and type = 'user'", {entry.id.toDouble()}).has_value();
    if (!isManualEntry)
        throw CallRejected{call.localized("系统生成的记录不能修改", "Entries of the system stay as they are")};
}

void saveCleaningEntry(Call &call, HouseKeepingLog entry)
{
    requireManualCleaningEntry(call, entry);
    // Keeps entries for unknown rooms out of the log.
    if (!call.database.queryBool("select 1 from room_no where code = ?", {entry.rmno}))
        throw CallRejected{call.localized("没有这个房间：", "There is no room ") + entry.rmno};
    call.database.save(entry);
}

// Writes a log entry for each room in the comma-separated list `rooms`, then sets the state of
// them all. With "101,102", the query finds the rooms 101 and 102; a code that isn't in room_now
// gets no entry.
void recordCleanedRooms(Call &call, Ignored, Ignored, const QString &rooms, const QString &state,
                        const QString &housekeeper)
{
    for (const auto &room :
         call.database.queryRowsWithFieldNames("select * from room_now where find_in_set(code, ?)", {rooms})) {
        const bool isOccupied = value(room, "occSta") == QVariant(RoomOccupancy::OCCUPIED);
        const QString cleaningKind = isOccupied ? "STAY" : "DEP"; // for a guest who stays on, or after a departure
        // The housekeeper's score for the room. In a certain period, an extra score is added.
        const auto score =
            call.database.queryValue("select base_score + "
                                     "    iif(date(biz_date) between date(extra_begin_date) and date(extra_end_date), "
                                     "        coalesce(extra_score, 0), 0) "
                                     "from house_keeping_scores, business_day "
                                     "where rmtype = ? and sta_chg = ? and coalesce(is_halt, '') <> 'T'",
                                     {value(room, "rmtype"), cleaningKind});
        HouseKeepingLog entry;
        entry.rmno = value(room, "code").toString();
        entry.staOld = value(room, "roomSta").toString();
        entry.staNew = state;
        // Cleaning doesn't change whether a room is occupied, so both fields get the same value.
        entry.staOccOld = entry.staOccNew = isOccupied ? RoomOccupancy::OCCUPIED : RoomOccupancy::VACANT;
        entry.houseKeeper = housekeeper;
        // With a base score of 2 and an extra score of 1, the score is 3 from the first to the
        // last day of the extra period, otherwise 2. If a date of the period is null, the
        // comparison isn't true and nothing is added. The text is empty if no active rule fits the
        // room type and the kind of cleaning.
        entry.score = score.toString();
        // Any type but "user" makes requireManualCleaningEntry() refuse later changes to the
        // entry.
        entry.type = "sys";
        call.database.save(entry);
    }
    // Has to come after the loop, because the entries record the state before the cleaning as
    // `staOld`.
    setRoomState(call, rooms, state);
}

// Saves an item that guests can rent, or a category of such items. The keys of the client's row are column names.
// Fields that it doesn't contain keep their values.
void operateRental(Call &call, const QString &action, int kind, const QVariantMap &row)
{
    const bool isNew = action == "add", isItem = kind == 1, isCategory = kind == 2;
    auto item = convertRowKeysToFieldNames(row);
    // Any kind other than 1 goes to the table of categories.
    const QString table = isItem ? "code_rental_plu" : "code_rental_sort";
    const auto idWithSameCode =
        call.database.queryValue("select id from " + table + " where code = ? collate nocase", {item["code"]});
    // Only for new records: a changed one would find its own row under this code. Case is ignored,
    // so "tv" is refused if there is "TV".
    if (isNew && !idWithSameCode.isNull())
        throw CallRejected{call.localized("代码已存在：", "There is a code already: ") + item["code"].toString()};
    // These values replace any that the client sent. rentalFacadeService.listCodeRentalSort
    // filters by both columns.
    if (isNew && isCategory)
        item.insert({{"codeType", CodeRentalSort::LentToGuests}, {"isHalt", "F"}});
    if (isNew && isItem)
        item["isHalt"] = "F";
    const auto existing =
        call.database.queryRowsWithFieldNames("select * from " + table + " where id = ?", {item["id"]});
    // Empty for a new record, so that only the client's fields are written.
    auto completeRow = toMap(existing.value(0));
    // The client's values win over the stored ones. If it sends only the id, the code and a new
    // name, a stored `isHalt` of "F" stays.
    completeRow.insert(item);
    call.database.upsert(table, completeRow);
}

void saveArticle(Call &call, CodeArticle article)
{
    const auto existing = call.database.first<CodeArticle>("code = ? collate nocase", {article.code});
    // An article may keep its own code, so only a match with a different id is refused. A new
    // article has no id yet and therefore differs from each stored one.
    if (existing && existing->id != article.id)
        throw CallRejected{call.localized("代码已存在：", "There is a code already: ") + article.code};
    call.database.save(article);
}

// Returns nothing if there is no receipt with this id. Lines with the same list_order are sorted
// by id, which keeps their order stable.
std::optional<ArticleReceiptDto> loadStockReceipt(Call &call, Ignored, Ignored, double id)
{
    const auto receiptData = call.database.first<ArticleReceiptMaster>("id = ?", {id});
    if (!receiptData)
        return {};
    ArticleReceiptDto receipt;
    receipt.articleReceiptMaster = *receiptData;
    receipt.articleReceiptDetails =
        call.database.find<ArticleReceiptDetail>("master_id = ? order by list_order, id", {id});
    return receipt;
}

// Replaces the receipt's lines as a whole: a stored line that the client leaves out is gone
// afterwards.
void saveStockReceipt(Call &call, ArticleReceiptDto receipt)
{
    auto &head = receipt.articleReceiptMaster;
    // Has to be checked before the head is saved, as saving gives it an id. An existing receipt
    // keeps the date that the client sent.
    if (head.isNew())
        head.bizDate = call.hotel.businessDate();
    call.database.save(head);
    call.database.run("delete from article_receipt_detail where master_id = ?", {head.id.toDouble()});
    for (auto line : receipt.articleReceiptDetails) {
        // The stored lines were just deleted, so each line is inserted as a new row. Its former id
        // is not kept.
        line.id = {};
        // For a new receipt, this id exists only since the head was saved above.
        line.masterId = head.id;
        line.bizDate = head.bizDate;
        call.database.save(line);
    }
}

// Uses only the id of `head`. The lines are deleted too, because they belong to the receipt only
// through master_id.
void deleteStockReceipt(Call &call, const ArticleReceiptMaster &head)
{
    call.database.run("delete from article_receipt_master where id = ?", {head.id.toDouble()});
    call.database.run("delete from article_receipt_detail where master_id = ?", {head.id.toDouble()});
}

// Returns the stock of each article at the end of a day, with the changes of that day and of its month. A null or empty
// criterion matches all articles.
QVariantList listStockBalances(Call &call, Ignored, Ignored, const ArticleReceiptQueryDto &query)
{
    // `document in ('', ta_no)` is true for each row if `document` is empty. The client expects
    // the misspelled name "mont_last_balance".
    return call.database.queryRowsWithFieldNames(
        "with wanted(day, article, transaction_code, document) as ("
        "    values (date(?1), coalesce(?2, ''), coalesce(?3, ''), coalesce(?4, ''))), "
        "moves as ("
        "    select stock_move.*, stock_move.day = wanted.day as is_today, "
        "        stock_move.day < wanted.day as is_before_today, "
        "        stock_move.day < date(wanted.day, 'start of month') as is_before_month "
        "    from stock_move, wanted "
        "    where stock_move.day <= wanted.day and document in ('', ta_no)) "
        "select article.code as article_code, article.descript, article.descript_en, article.unit, "
        "    total(iif(is_before_today, came - went, 0)) as day_last_balance, total(iif(is_today, came, 0)) as day_in, "
        "    total(iif(is_today, went, 0)) as day_out, total(came - went) as day_balance, "
        "    total(iif(is_before_month, came - went, 0)) as mont_last_balance, "
        "    total(iif(is_before_month, 0, came)) as month_in, total(iif(is_before_month, 0, went)) as month_out "
        "from moves "
        "join code_article article on article.code = moves.article_code, wanted "
        "where wanted.article in ('', article.code) and transaction_code in ('', article.ta_code) "
        "group by article.code "
        "order by article.code",
        {query.bizDate, query.articleCode, query.feeCode, query.taNo});
}

} // namespace

// The three calls for lost items share one function, because saving works for new and existing
// records alike.
CallHandlers housekeepingCallHandlers()
{
    return {
        {"lostAndFoundFacadeService.saveLostAndFoundDto", saveLostItem},
        {"lostAndFoundFacadeService.updateLostAndFoundDto", saveLostItem},
        {"lostAndFoundFacadeService.saveOrUpdateLostAndFoundDtoHistory", saveLostItem},

        {"fRoomFacadeService.updateRoomStaHouseKeeping", recordCleanedRooms},
        {"houseKeepingLogFacadeService.findHouseKeepingLogById",
         [](Call &call, double id) { return call.database.first<HouseKeepingLog>("id = ?", {id}); }},
        {"houseKeepingLogFacadeService.saveOrUpdateHouseKeepingLog", saveCleaningEntry},
        {"houseKeepingLogFacadeService.deleteHouseKeepingLog",
         [](Call &call, const HouseKeepingLog &entry) {
             // Throws for entries that recordCleanedRooms() wrote, so the deletion is never
             // reached for them.
             requireManualCleaningEntry(call, entry);
             call.database.run("delete from house_keeping_log where id = ?", {entry.id.toDouble()});
         }},
        {"houseKeepingScoresFacadeService.findHouseKeepingScoresById",
         [](Call &call, double id) { return call.database.first<HouseKeepingScores>("id = ?", {id}); }},
        {"houseKeepingScoresFacadeService.saveOrUpdateHouseKeepingScores",
         [](Call &call, HouseKeepingScores rule) { call.database.save(rule); }},
        // ?1 and ?2 are the ids of the hotel group and the hotel.
        {"houseKeepingScoresFacadeService.deleteHouseKeepingScoresById",
         runSql("delete from house_keeping_scores where id = ?3")},

        {"rentalFacadeService.operateRental", operateRental},
        {"rentalFacadeService.listCodeRentalSort",
         [](Call &call, const CodeRentalSort &searchCriteria) {
             // Both criteria have to be filled in. Unlike in listStockBalances(), an empty one
             // doesn't match everything.
             return call.database.find<CodeRentalSort>("code_type = ? and is_halt = ? order by code",
                                                       {searchCriteria.codeType, searchCriteria.isHalt});
         }},

        {"codeArticleFacadeService.findCodeArticleByCode",
         [](Call &call, const QString &code) { return call.database.first<CodeArticle>("code = ?", {code}); }},
        {"codeArticleFacadeService.saveOrUpdateCodeArticle", saveArticle},
        {"codeArticleFacadeService.deleteCodeArticle",
         [](Call &call, const CodeArticle &article) {
             // The article also disappears from listStockBalances(), which joins the stock moves
             // with code_article.
             call.database.run("delete from code_article where id = ?", {article.id.toDouble()});
         }},
        {"articleReceiptFacadeService.findArticleReceiptDtoByAccnt", loadStockReceipt},
        {"articleReceiptFacadeService.saveOrUpdateArticleReceiptDto", saveStockReceipt},
        {"articleReceiptFacadeService.deleteArticleReceiptMasterAndDetail", deleteStockReceipt},
        {"articleReceiptFacadeService.findArticleReceiptBalanceByQueryDto", listStockBalances},
    };
}
