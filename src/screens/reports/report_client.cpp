#include "screens/reports/report_client.h"

#include "app/commands.h"
#include "app/records/record_form.h"
#include "app/rights.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/report/report_service.h"
#include "hotel/staff/session.h"
#include "hotel/system/code_service.h"
#include "local/language_util.h"
#include "screens/reports/report_util.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/check_box.h"
#include "ui/fields/choice_box.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/panels/the_alert.h"

#include <QKeyEvent>

namespace {

// The screen shows the rows of three lists: all reports, the reports to be audited, and the user's own reports. These
// tags tell to which list a row belongs.
constexpr QLatin1String allReportsListTag{"ALL"}, reportsToAuditListTag{"AUDIT"}, ownReportsListTag{"MY"};
constexpr auto reportActionOnEnter = "run"; // also run by a double click
const QStringList noTabsYet;
constexpr int maxReportTabWidth = 120;
enum ReportTab { AllReportsTab, ReportsToAuditTab, OwnReportsTab, FirstCategoryTab };

QString listTagOfRow(const QVariant &row) { return value(row, "list").toString(); }
QString reportCode(const QVariant &row)
{
    const bool isReportItself = listTagOfRow(row) == allReportsListTag; // the other lists refer to a report
    return value(row, isReportItself ? "code" : "report_code").toString();
}

QVariantList addListTagToRows(QLatin1String listTag, QVariantList rows)
{
    for (auto &row : rows)
        setValue(row, "list", QString(listTag));
    return rows;
}

QLatin1String listTagOfTab(int tab)
{
    if (tab == ReportsToAuditTab)
        return reportsToAuditListTag;
    if (tab == OwnReportsTab)
        return ownReportsListTag;
    return allReportsListTag; // also contains the reports of each category
}

QSet<QString> codesOfAllReports(const QVariantList &rows)
{
    QSet<QString> codes;
    for (const auto &row : rows)
        if (listTagOfRow(row) == allReportsListTag)
            codes << reportCode(row);
    return codes;
}

void fetchAllReports(const Callback<QVariantList> &answer)
{
    const HotelIds ids;
    const auto hotelCondition = bindSqlValues(u"center.hotel_group_id = ? and center.hotel_id = ?",
                                              {ids.group.toDouble(), ids.hotel.toDouble()});
    const auto fetchRows = [=](const std::optional<SysListMeta> &listDefinition) {
        constexpr int firstPage = 0;
        if (listDefinition) // otherwise, the screen stays empty
            CodeFacadeService::findListDataByMetaIdAndSql(listDefinition->id, firstPage, hotelCondition, answer);
    };
    CodeFacadeService::getSysListMetaByCode("reportCenter_f", {answer, fetchRows});
}

template <class T>
QVariant createRecordWithId(const QVariant &row)
{
    T record;
    record.id = value(row, "id").toDouble();
    return QVariant::fromValue(record);
}

QVariant createRecordToDelete(const QVariant &row)
{
    const auto listTag = listTagOfRow(row);
    if (listTag == allReportsListTag)
        return createRecordWithId<ReportCenter>(row);
    if (listTag == ownReportsListTag)
        return createRecordWithId<ReportMy>(row);
    return createRecordWithId<ReportAudit>(row);
}

void deleteReportOrListEntry(const QVariant &row, const CompletionHandler &done)
{
    constexpr auto allHotels = "*";
    if (UserManager::getLoginType() == LoginConstant::LOGIN_TYPE_GROUP)
        ReportFacadeService::deleteGroupData(createRecordToDelete(row), allHotels, done);
    else
        ReportFacadeService::deleteData(createRecordToDelete(row), done);
}

void runReport(const QVariant &row)
{
    const Num id = value(row, "id").toDouble();
    ReportUtil::RunParameters options;
    if (UserManager::getLoginType() == LoginConstant::LOGIN_TYPE_GROUP)
        options.hotelId = 0; // the hotel group as a whole
    if (listTagOfRow(row) == allReportsListTag)
        ReportUtil::previewByReportCenterId(id, options);
    else if (listTagOfRow(row) == ownReportsListTag)
        ReportUtil::previewByMyReportId(id, options);
    else
        ReportUtil::previewByReportAuditId(id); // always for the current hotel
}

// If the report has been deleted meanwhile, shows a message instead. The user's action then ends.
void fetchReportDefinition(const QVariant &row, const std::function<void(const ReportCenter &report)> &found)
{
    const auto passReportOrShowMessage = [found](const std::optional<ReportCenter> &report) {
        if (report)
            found(*report);
        else
            TheAlert::show(Language::text("record_gone"));
    };
    ReportFacadeService::getReportCenterByCode(reportCode(row),
                                               {UserManager::sessionContext(), passReportOrShowMessage});
}

ConstantOrComputedText<QVariant> createMissingPermissionText(const char *right, const char *refusal)
{
    return [=](const QVariant &) { return QString(UserManager::hasRights(right) ? "" : refusal); };
}

using SavedReportCallback = RecordStore<ReportCenter>::SaveCallback;

// Adds a report and gives every role the usual access to it. `form` owns the reply: nothing is saved if the user has
// closed the form meanwhile.
void addReportForAllRoles(const ReportCenter &report, const QObject *form, const SavedReportCallback &saved)
{
    const auto saveWithAccessLevels = [=](const QVariantList &roles) {
        constexpr auto usualAccessLevel = "3";
        QVariantMap accessLevelByRole;
        for (const auto &role : roles)
            accessLevelByRole[value(role, "code").toString()] = usualAccessLevel;
        FReportFacadeService::saveReportCenter(report, accessLevelByRole, saved);
    };
    const QString noCondition;
    FCommonFacadeService::listBySyslistMeta("roleGrid_f", noCondition, {form, saveWithAccessLevels});
}

void addOrUpdateReport(const ReportCenter &report, const QObject *form, const SavedReportCallback &saved)
{
    if (report.isNew())
        addReportForAllRoles(report, form, saved);
    else
        ReportFacadeService::updateData(QVariant::fromValue(report), saved);
}

// Saves the report unless another one already has its new code.
void checkCodeAndSaveReport(ReportCenter edited, const QString &previousCode, QLineEdit *codeInput,
                            const SavedReportCallback &saved)
{
    edited.modifyDatetime = DateUtils::serverTime();
    if (edited.isNew())
        edited.createDatetime = edited.modifyDatetime;
    if (edited.code == previousCode)
        return addOrUpdateReport(edited, codeInput, saved);
    const auto saveIfCodeIsUnused = [=](const std::optional<ReportCenter> &existing) {
        if (existing)
            rejectField(codeInput, Language::text("yet_exist_code_report", edited.code));
        else
            addOrUpdateReport(edited, codeInput, saved);
    };
    ReportFacadeService::getReportCenterByCode(edited.code, {codeInput, saveIfCodeIsUnused});
}

RecordStore<ReportCenter> createReportStore(QLineEdit *codeInput)
{
    return {.find = [](const ReportCenter &record,
                       const auto &found) { ReportFacadeService::getReportCenterByCode(record.code, found); },
            .add =
                [codeInput](const ReportCenter &report, const auto &saved) {
                    const QString noPreviousCode;
                    checkCodeAndSaveReport(report, noPreviousCode, codeInput, saved);
                },
            .update =
                [codeInput](const ReportCenter &edited, const ReportCenter &current, const SavedReportCallback &saved) {
                    checkCodeAndSaveReport(edited, current.code, codeInput, saved);
                }};
}

QPlainTextEdit *createReportDefinitionInput()
{
    auto *input = new QPlainTextEdit;
    input->setMinimumHeight(Theme::size(190));
    input->setTabChangesFocus(true);
    // Uses the whole width of the form.
    auto policy = input->sizePolicy();
    policy.setHorizontalStretch(1);
    input->setSizePolicy(policy);
    return input;
}

QList<FormField> createReportFields(const ReportCenter &report, QLineEdit *codeInput, bool isReadOnly)
{
    auto *systemReportNote = new QLabel;
    setText(systemReportNote, "system_report_not_modify");
    setStyleClass(systemReportNote, "muted");
    constexpr auto noFieldName = "";
    QList<FormField> fields{
        {"repCategory", "fen_cate",
         new SuggestDataInput(SuggestCodeDescript, createServerListSource("reportCenterCategory_f")),
         FieldRules{.check = required("report_type_not_null")}},
        {"descript", "descript", new QLineEdit, FieldRules{.check = required("zh_name_not_null")}},
        {"code", "report_code", codeInput, FieldRules{.check = required("code_not_null")}},
        {"descriptEn", "en_name", new QLineEdit},
        {"aliasCode", "report_alias" /* "Short code" */, new QLineEdit},
        {"paramWin", "qod_arg_set" /* "Parameters" */, new QLineEdit},
        {"repType", "report_mark", new QLineEdit},
        {"listOrder", "rates_order", new CusNumericStepper},
        {"isHalt", noCaption, new CheckBoxX("cm_halt_label" /* "Inactive" */)},
        {"isSys", noCaption, new CheckBoxX("report_is_system")},
        {"repDefine", "report_content", createReportDefinitionInput(), FieldRules{.takesWholeRow = true}},
        {"remark", "remark", new QLineEdit, FieldRules{.takesWholeRow = true}},
        {noFieldName, noCaption, systemReportNote,
         FieldRules{.takesWholeRow = true, .isShown = [isReadOnly] { return isReadOnly; }}}};
    if (!report.isNew())
        fields += createdAndModifiedFields(QVariant::fromValue(report));
    return fields;
}

void addToOwnReports(const ReportCenter &report, const CompletionHandler &added)
{
    auto entry = createRecordWithHotelIds<ReportMy>();
    entry.hotelId = report.hotelId; // may differ from the hotel of the login
    entry.reportCode = report.code;
    entry.reportUser = UserManager::getUserCode();
    ReportFacadeService::saveData(QVariant::fromValue(entry), added);
}

void addToReportsToAudit(const ReportCenter &report, const CompletionHandler &added)
{
    auto entry = createRecordWithHotelIds<ReportAudit>();
    entry.hotelId = report.hotelId; // may differ from the hotel of the login
    entry.reportCode = report.code;
    const auto addUnlessListed = [=](const QVariantList &existingEntries) {
        if (existingEntries.isEmpty())
            ReportFacadeService::saveData(QVariant::fromValue(entry), added);
        else
            TheAlert::show(Language::text("rep_audit_rep_hasExist")); // the dialog stays open
    };
    FCommonFacadeService::listBySql(
        bindSqlValues(u"SELECT id FROM report_audit WHERE hotel_group_id = ? AND hotel_id = ? AND report_code = ?",
                      {entry.hotelGroupId.toDouble(), entry.hotelId.toDouble(), entry.reportCode}),
        {UserManager::sessionContext(), addUnlessListed});
}

} // namespace

// The field that filters the reports. Enter runs the first report that matches the text. The arrow keys move to the
// list, where the user can select another report.
class ReportSearchField : public SelectAllInput
{
public:
    ReportSearchField() { allowsInputMethod = true; } // for the Chinese names of reports
    QWidget *reportGrid = nullptr;

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() != Qt::Key_Down && event->key() != Qt::Key_Up)
            return SelectAllInput::keyPressEvent(event);
        reportGrid->setFocus(Qt::OtherFocusReason);
        QCoreApplication::sendEvent(reportGrid, event);
    }
};

ReportClient::ReportClient()
    : searchText(new ReportSearchField)
    , tabs(new SingleChoiceButtonBar(noTabsYet, maxReportTabWidth))
{
    reportListView = createReportList();
    actions = createActions();
    setRefreshButtonEnabled(true);
    setPlaceholder(searchText, "search_label");
    searchText->setMinimumWidth(Theme::size(180)); // if there are many categories, their tabs are shortened instead
    tabs->setMinimumWidth(Theme::size(180));
    connectSearchFieldAndTabs();
    callNowAndOnLanguageChange(this, [this] { showCategoryTabs(); });
    Column{new ActionBar(actions), Row{noMargin, tabs, {searchText, 1}}, {reportListView, 1}}.attachTo(this);
}

ListView *ReportClient::createReportList()
{
    return new ListView(
        {.source = [this](const ListCallback &answer) { fetchAllReportLists(answer); },
         .columns = {{"alias_code", "code", 90},
                     {"descript|descript_en", "report", 420},
                     {.field = "rep_category",
                      .title = "report_type",
                      .width = 140,
                      .text = [this](const QVariant &row) { return categoryName(row); }}},
         .identity = [](const QVariant &row) { return listTagOfRow(row) + valueToText(value(row, "id")); },
         .rowNameFields = "descript|descript_en",
         .filterOrSortRows = [this](const QVariantList &rows) { return filterByTabAndText(rows); }});
}

ActionList *ReportClient::createActions()
{
    return new SelectedRowActions<>(
        reportListView,
        {{.caption = "run", .icon = "ok", .isEnabled = &QVariant::isValid, .execute = runReport},
         {.caption = "copy_report",
          .icon = "copy",
          .isEnabled = &QVariant::isValid,
          .execute = [this](const QVariant &row,
                            const CompletionHandler &done) { addReportToOwnOrAuditList(row, done); }},
         {.caption = "add_label",
          .icon = "add",
          .refusalReason = createMissingPermissionText("rep!a", "no_new_report_lim"),
          .execute =
              [this](const CompletionHandler &done) {
                  openReportForm(createRecordWithHotelIds<ReportCenter>(), done);
              }},
         {.caption = "modify_label",
          .icon = "edit",
          .isEnabled = &QVariant::isValid,
          .refusalReason = createMissingPermissionText("rep!m", "no_modify_report_lim"),
          .execute =
              [this](const QVariant &row, const CompletionHandler &done) {
                  fetchReportDefinition(row,
                                        [this, done](const ReportCenter &report) { openReportForm(report, done); });
              }},
         {.caption = "delete_label",
          .icon = "delete",
          .isEnabled = &QVariant::isValid,
          .refusalReason = createMissingPermissionText("rep!d", "no_delete_report_lim"),
          .question = "ok_want_delete_report",
          .execute = deleteReportOrListEntry},
         {.caption = "report_file_save",
          .icon = "download",
          .isEnabled = &QVariant::isValid,
          .execute =
              [this](const QVariant &row) {
                  fetchReportDefinition(row,
                                        [this](const ReportCenter &report) { ReportUtil::exportReport(this, report); });
              },
          .isInMoreMenu = true},
         {.caption = "report_file_read",
          .icon = "upload",
          .refusalReason = createMissingPermissionText("rep!a", "no_new_report_lim"),
          .execute =
              [this](const CompletionHandler &done) {
                  ReportUtil::parseReport(
                      this, {this, [=, this](const ReportCenter &report) { openReportForm(report, done); }});
              },
          .isInMoreMenu = true},
         {.caption = "report_correct",
          .icon = "calculator",
          .isShown = [](const QVariant &) { return Views::hasScreen(StaticConst::CLIENT_REPMODIFY); },
          .execute = [] { openScreenIfPermitted(StaticConst::CLIENT_REPMODIFY); },
          .isInMoreMenu = true},
         createReturnToHomeScreenAction()},
        reportActionOnEnter);
}

void ReportClient::connectSearchFieldAndTabs()
{
    searchText->reportGrid = reportListView->grid;
    connect(searchText, &QLineEdit::textChanged, this, [this] {
        reportListView->refilterLoadedRows();
        reportListView->grid->selectRow(0);
    });
    connect(searchText, &QLineEdit::returnPressed, this, [this] { actions->run(reportActionOnEnter); });
    connect(tabs, &SingleChoiceButtonBar::changedByUser, reportListView, &ListView::refilterLoadedRows);
    connect(tabs, &SingleChoiceButtonBar::selectionFinished, this,
            [this] { searchText->setFocus(Qt::OtherFocusReason); });
    // Always selects a report, so that Enter in the search field can run it.
    connect(reportListView, &ListView::displayedRowsChanged, this, [this] {
        const bool isReportSelected = reportListView->grid->selectedItem().isValid();
        const bool isListEmpty = reportListView->grid->model()->rowCount() == 0;
        if (!isReportSelected && !isListEmpty)
            reportListView->grid->selectRow(0);
    });
}

void ReportClient::opened()
{
    searchText->clear();
    searchText->setFocus(Qt::OtherFocusReason);
    refresh();
}

void ReportClient::refresh()
{
    reportListView->reload();
    ReportFacadeService::getReportCategoryList({this, &ReportClient::setCategories});
}

void ReportClient::setCategories(const QList<ReportCategory> &categories)
{
    reportCategories = categories;
    showCategoryTabs();
    reportListView->refilterLoadedRows();
    if (reportCategories.isEmpty()) {
        reportListView->clear();
        TheAlert::show(Language::text("report_no_category"));
    }
}

void ReportClient::showCategoryTabs()
{
    if (reportCategories.isEmpty()) // not loaded yet, or the server has none
        return tabs->setTexts({});
    QStringList captions{"all_report", "rep_audit_catalog", "my_report"};
    for (const auto &category : std::as_const(reportCategories))
        captions << LanguageUtil::localizedName(category.descript, category.descriptEn);
    tabs->setTexts(captions);
}

QVariant ReportClient::categoryName(const QVariant &row) const
{
    for (const auto &category : reportCategories)
        if (category.code == value(row, "rep_category").toString())
            return LanguageUtil::localizedName(category.descript, category.descriptEn);
    return {};
}

// Loads all three lists together, so that every tab is up to date.
void ReportClient::fetchAllReportLists(const ListCallback &answer)
{
    const auto loadedLists = std::make_shared<QList<QVariantList>>(); // in the order of the replies
    const auto addList = [=](QLatin1String listTag, const QVariantList &rows) {
        *loadedLists << addListTagToRows(listTag, rows);
        const bool areAllListsLoaded = loadedLists->size() == 3;
        if (areAllListsLoaded)
            answer(loadedLists->at(0) + loadedLists->at(1) + loadedLists->at(2));
    };
    fetchAllReports({this, [=](const QVariantList &rows) { addList(allReportsListTag, rows); }});
    const auto userCondition = bindSqlValues(u"a.report_user = ?", {UserManager::getUserCode()});
    FCommonFacadeService::listBySyslistMeta(
        "reportMy_f", userCondition, {this, [=](const QVariantList &rows) { addList(ownReportsListTag, rows); }});
    const QString noCondition;
    FCommonFacadeService::listBySyslistMeta(
        "list_report_audit_f", noCondition,
        {this, [=](const QVariantList &rows) { addList(reportsToAuditListTag, rows); }});
}

QVariantList ReportClient::filterByTabAndText(const QVariantList &rows) const
{
    const int tab = tabs->selectedIndex();
    QString category; // empty: all categories
    if (tab >= FirstCategoryTab)
        category = reportCategories.value(tab - FirstCategoryTab).code;
    const auto typedText = searchText->text().trimmed();
    const auto enabledReportCodes = codesOfAllReports(rows);
    QVariantList matches;
    for (const auto &row : rows) {
        const auto containsTypedText = [&](const char *field) {
            return value(row, field).toString().contains(typedText, Qt::CaseInsensitive);
        };
        const bool isInCategory = category.isEmpty() || value(row, "rep_category") == category;
        const bool isInTab = isInCategory && listTagOfRow(row) == listTagOfTab(tab);
        // The user's own reports and those to be audited may have been disabled meanwhile.
        const bool isEnabled = enabledReportCodes.contains(reportCode(row));
        const bool matchesText =
            containsTypedText("alias_code") || containsTypedText("descript") || containsTypedText("descript_en");
        if (isInTab && isEnabled && matchesText)
            matches << row;
    }
    // Reports whose short code begins with the typed text come first.
    std::stable_partition(matches.begin(), matches.end(), [&typedText](const QVariant &row) {
        return value(row, "alias_code").toString().startsWith(typedText, Qt::CaseInsensitive);
    });
    return matches;
}

void ReportClient::openReportForm(ReportCenter report, const CompletionHandler &done)
{
    if (report.isHalt.isEmpty()) // a new report
        report.isHalt = "F";
    const bool isReadOnly = report.isSys == u"T" && !report.isNew();
    auto *codeInput = new QLineEdit;
    auto *dialog = new FormDialog(report.isNew() ? "add_report" : "edite_report", report,
                                  createReportFields(report, codeInput, isReadOnly), createReportStore(codeInput),
                                  TwoFieldsPerLine);
    dialog->fields->lockAllFields("system", isReadOnly);
    dialog->open(done);
    dialog->defaultButton()->setEnabled(!isReadOnly);
}

void ReportClient::addReportToOwnOrAuditList(const QVariant &row, const CompletionHandler &done)
{
    const auto addToSelectedList = [row](const QVariantMap &formValues, const CompletionHandler &added) {
        const bool isForOwnList = formValues["target"].toString() == ownReportsListTag;
        fetchReportDefinition(row, [=](const ReportCenter &report) {
            if (isForOwnList)
                addToOwnReports(report, added);
            else
                addToReportsToAudit(report, added);
        });
    };
    auto *dialog = new FormDialog(
        "copy_report", QVariantMap{{"target", ownReportsListTag}},
        {{"target", "copy_to_colon",
          new ChoiceBox({{ownReportsListTag, "my_report"}, {reportsToAuditListTag, "rep_audit_catalog"}})}},
        addToSelectedList);
    dialog->open(done);
}
