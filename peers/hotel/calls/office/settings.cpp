#include "practice_hotel.h"

#include "hotel/bill/bill.h"
#include "hotel/texts/language_service.h"

// The practice hotel simulates the hotel's server for tests.

// Saves a record of the settings screen that is neither a code nor an option.
static void saveRow(Call &call, const char *table, const QVariant &record)
{
    auto row = toMap(record);
    const bool isSaved = row["id"].toDouble() > 0;
    if (!isSaved)
        row.remove("id");
    call.database.upsert(table, row);
}

CallHandlers settingCallHandlers()
{
    const auto savePrinter = [](Call &call, const BillPrinter &printer) {
        saveRow(call, "bill_printer", QVariant::fromValue(printer));
    };
    return {
        {"billFacadeService.saveData", savePrinter},
        {"billFacadeService.updateData", savePrinter},
        {"billFacadeService.deleteData",
         [](Call &call, const BillPrinter &printer) {
             call.database.run("delete from bill_printer where id = ?", {printer.id.toDouble()});
         }},
        {"billFacadeService.updateBillSceneLink",
         [](Call &call, const BillSceneLink &link) { saveRow(call, "bill_scene_link", QVariant::fromValue(link)); }},
        // ?1 and ?2 are the ids of the hotel group and the hotel.
        {"billFacadeService.updateBillDefineWithTemplate",
         runSql("update bill_define set template = ?4 where code = ?3")},
        {"superLangFacadeService.saveOrUpdate",
         [](Call &call, const Lang &text) { saveRow(call, "lang", QVariant::fromValue(text)); }},
        // Returns the translation of a Chinese text.
        {"superLangFacadeService.getThreadString",
         [](Call &call, const QString &text) {
             const auto texts = call.database.queryRows("select * from lang where zh_cn = ? order by id desc", {text});
             const auto languageColumn = call.locale.toLower().toLatin1(); // such as "en_us"
             return value(texts.value(0), languageColumn).toString();
         }},
        // The client has already saved the changed texts in its own files.
        {"propertiesLoaderFacade.compareAndStoreXmlLanguages", [](Call &) {}},
    };
}
