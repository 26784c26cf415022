#include "app/records/list_screen.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/texts/language_service.h"
#include "hotel/texts/screen_texts.h"
#include "local/language_util.h"
#include "screens/settings/settings_tabs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"

namespace {

constexpr auto screenTextsPermission = "sys_language!all";

// The columns are the name, the parent and the type of a text, whether it can be edited, and the text in each language.
QList<GridColumn> createScreenTextColumns()
{
    QList<GridColumn> columns{{"name", "ar_client_name", 140},
                              {"parentValue", "pa_node" /* "Parent" */, 80},
                              {"type", "rsv_type2_gridColumn" /* "Type" */, 60},
                              {"editable", "yesno_can_edited", 70, GridColumn::CheckBox}};
    for (const auto &language : LanguageUtil::getLocales())
        columns << GridColumn{language.code.toUtf8(), language.label, 160};
    return columns;
}

void openScreenTextForm(const QVariant &row, const CompletionHandler &done)
{
    QList<FormField> fields;
    const auto languages = LanguageUtil::getLocales();
    for (const auto &language : languages) {
        auto *caption = new QLabel(language.label); // the name of a language isn't translated
        fields << FormField{language.code.toUtf8(), "", new TextAreaCanEnter,
                            FieldRules{.takesWholeRow = true, .captionWidget = caption}};
    }
    const auto currentTexts = row.toMap();
    const auto saveTexts = [currentTexts](const QVariantMap &editedTexts, const CompletionHandler &completion) {
        const bool isSaved = ScreenTexts::saveTranslationsToLocaleFiles(editedTexts, currentTexts);
        if (isSaved)
            return completion();
        const auto handleFailure = completion.failureCallback();
        handleFailure(Fault::createLocalBusinessFault(Language::text("settings_text_not_written")));
    };
    auto *dialog = new FormDialog("settings_texts", currentTexts, fields, saveTexts);
    dialog->open(done);
}

// `fromClause` is the SQL that selects the translations.
void fetchPageOfTranslations(const QString &fromClause, const ListQuery &query, int totalRows,
                             const Callback<Container> &show)
{
    const int rowsToFetch = query.pageSize > 0 ? query.pageSize : totalRows;
    const int firstRow = (query.page - 1) * rowsToFetch;
    const auto showPage = [totalRows, show](const QVariantList &rows) {
        Container page;
        page.totalRows = totalRows;
        page.results = rows;
        show(page);
    };
    // Without sorting, two pages could contain the same translation.
    const auto sortAndLimitClause = bindSqlValues(u" ORDER BY a.id limit ?, ?", {firstRow, rowsToFetch});
    FCommonFacadeService::listBySql(
        "SELECT a.id,a.zh_cn zhCn, a.zh_tw zhTw, a.en_us enUs, a.ko_kr koKr, a.ja_jp jaJp " + fromClause +
            sortAndLimitClause,
        {show, showPage});
}

// Counts the translations that the hotel group has defined, and then fetches a page of them.
void fetchTranslations(const ListQuery &query, const Callback<Container> &show)
{
    // The list is also fetched after each change, and the cached translations are outdated then.
    LangFacadeService::clearLocalTranslationCache();
    QString condition = "(1=1) "; // always true, in case the user searches for nothing
    if (!query.condition.isEmpty())
        condition += "AND " + query.condition;
    // The server replaces the name between the # signs.
    const QString fromClause =
        "FROM lang a WHERE a.hotel_group_id = #HOTEL_GROUP_ID# AND a.hotel_id = 0 AND " + condition;
    const auto fetchPage = [=](const QVariantList &count) {
        const int totalRows = value(count.value(0), "num").toInt();
        fetchPageOfTranslations(fromClause, query, totalRows, show);
    };
    FCommonFacadeService::listBySql("SELECT COUNT(1) num " + fromClause, {show, fetchPage});
}

Lang assignToHotelGroup(Lang text)
{
    text.hotelGroupId = HotelIds().group;
    text.hotelId = 0; // belongs to the whole group
    return text;
}

const RecordStore<Lang> groupDefinedTranslationRecordStore{
    .find =
        [](const Lang &record, const Callback<std::optional<Lang>> &current) {
            const auto handleRows = [=](const QVariantList &rows) {
                if (rows.isEmpty())
                    current(std::nullopt); // deleted meanwhile
                else
                    current(assignToHotelGroup(toRecord<Lang>(rows.first()))); // these rows have no hotel ids
            };
            FCommonFacadeService::listBySql(
                bindSqlValues(u"SELECT a.id, a.zh_cn zhCn, a.zh_tw zhTw, a.en_us enUs, a.ko_kr koKr, a.ja_jp jaJp, "
                              u"a.is_halt isHalt, a.create_user createUser, a.create_datetime createDatetime, "
                              u"a.modify_user modifyUser, a.modify_datetime modifyDatetime FROM lang a WHERE a.id = ?",
                              {QVariant::fromValue(record.id)}),
                {UserManager::sessionContext(), handleRows});
        },
    .add = LangFacadeService::saveOrUpdate,
    .update = LangFacadeService::saveOrUpdate};

// Korean and Japanese can't be edited here. They are saved unchanged.
void openTranslationForm(const Lang &text, const CompletionHandler &done)
{
    auto *dialog = new FormDialog(
        "settings_translations", text,
        {{"zhCn", "settings_zh_cn", new TextAreaCanEnter,
          FieldRules{.check = required("settings_no_zh_cn"), .possibleLockReasons = {"saved"}, .takesWholeRow = true}},
         {"zhTw", "settings_zh_tw", new TextAreaCanEnter, FieldRules{.takesWholeRow = true}},
         {"enUs", "settings_en_us", new TextAreaCanEnter, FieldRules{.takesWholeRow = true}}},
        groupDefinedTranslationRecordStore);
    dialog->fields->lock("saved", !text.isNew()); // a translation is found by its Chinese text, so that stays the same
    dialog->open(done);
}

} // namespace

QWidget *createScreenTextsTab()
{
    auto *searchField = new QLineEdit;
    return new ListScreen<>({.source = [](const ListCallback &answer) { answer(ScreenTexts::listTranslationRows()); },
                             .columns = createScreenTextColumns(),
                             .identity = "name",
                             .search = {{"settings_find", searchField}},
                             .filterOrSortRows =
                                 [searchField](const QVariantList &texts) {
                                     return ScreenTexts::find(texts, searchField->text().trimmed());
                                 }},
                            {{.caption = "modify_label",
                              .icon = "edit",
                              .isEnabled = [](const QVariant &text) { return value(text, "editable").toBool(); },
                              .permission = screenTextsPermission,
                              .execute = openScreenTextForm}},
                            modifyRowOnEnter);
}

QWidget *createNameTranslationsTab()
{
    return new ListScreen<>(
        {.source = fetchTranslations,
         .columns = {{"zhCn", "settings_zh_cn", 240}, {"zhTw", "settings_zh_tw", 240}, {"enUs", "settings_en_us", 300}},
         .search = {{.caption = "settings_find_zh",
                     .field = new QLineEdit,
                     .conditionOrFieldName = "a.zh_cn LIKE ?", // the user can type "%" for any text
                     .searchesOnEdit = true}},
         .pageSize = 20},
        {createAddAction([](const CompletionHandler &done) { openTranslationForm(assignToHotelGroup({}), done); }),
         createModifyAction([](const QVariant &row, const CompletionHandler &done) {
             openTranslationForm(assignToHotelGroup(toRecord<Lang>(row)), done);
         })},
        modifyRowOnEnter);
}
