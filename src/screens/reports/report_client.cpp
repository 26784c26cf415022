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
constexpr const char *allReportsListTag = "ALL", *reportsToAuditListTag = "AUDIT", *ownReportsListTag = "MY";
enum ReportTab { AllReportsTab, ReportsToAuditTab, OwnReportsTab, FirstCategoryTab };

QString listTagOfRow(const QVariant &row) { return value(row, "list").toString(); }
QString reportCode(const QVariant &row)
{
    return value(row, listTagOfRow(row) == QLatin1String(allReportsListTag) ? "code" : "report_code").toString();
}

QVariantList addListTagToRows(const char *list, QVariantList rows)
{
    for (auto &row : rows)
        setValue(row, "list", QString::fromLatin1(list));
    return rows;
}

template <class T>
QVariant createRecordWithId(const QVariant &row)
{
    T record;
    record.id = value(row, "id").toDouble();
    return QVariant::fromValue(record);
}

void deleteReportOrListEntry(const QVariant &row, const CompletionHandler &done)
{
    auto record = createRecordWithId<ReportAudit>(row);
    if (listTagOfRow(row) == QLatin1String(allReportsListTag))
        record = createRecordWithId<ReportCenter>(row);
    else if (listTagOfRow(row) == QLatin1String(ownReportsListTag))
        record = createRecordWithId<ReportMy>(row);
    constexpr auto allHotels = "*";
    if (UserManager::getLoginType() == LoginConstant::LOGIN_TYPE_GROUP)
        ReportFacadeService::deleteGroupData(record, allHotels, done);
    else
        ReportFacadeService::deleteData(record, done);
}

void runReport(const QVariant &row)
{
    const Num id = value(row, "id").toDouble();
    ReportUtil::RunParameters options;
    if (UserManager::getLoginType() == LoginConstant::LOGIN_TYPE_GROUP)
        options.hotelId = 0;
    if (listTagOfRow(row) == QLatin1String(allReportsListTag))
        ReportUtil::previewByReportCenterId(id, options);
    else if (listTagOfRow(row) == QLatin1String(ownReportsListTag))
        ReportUtil::previewByMyReportId(id, options);
    else
        ReportUtil::previewByReportAuditId(id);
}

void fetchReportDefinition(const QVariant &row, std::function<void(const ReportCenter &report)> handleReport)
{
    ReportFacadeService::getReportCenterByCode(
        reportCode(row), {UserManager::sessionContext(),
                          [handleReport = std::move(handleReport)](const std::optional<ReportCenter> &report) {
                              if (report)
                                  handleReport(*report);
                              else
                                  TheAlert::show(Language::text("record_gone"));
                          }});
}

ConstantOrComputedText<QVariant> createMissingPermissionText(const char *right, const char *refusal)
{
    return [=](const QVariant &) { return QString(UserManager::hasRights(right) ? "" : refusal); };
}

// The field that filters the reports. Enter runs the first report that matches the text. The arrow keys move to the
// list, where the user can select another report.
class ReportSearchField : public SelectAllInput
{
public:
    ReportSearchField() { allowsInputMethod = true; }
    QWidget *reportListView = nullptr;

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() != Qt::Key_Down && event->key() != Qt::Key_Up)
            return SelectAllInput::keyPressEvent(event);
        reportListView->setFocus(Qt::OtherFocusReason);
        QCoreApplication::sendEvent(reportListView, event);
    }
};

} // namespace

ReportClient::ReportClient()
    : searchText(new ReportSearchField)
    , tabs(new SingleChoiceButtonBar({}, 120))
{
    reportListView = new ListView(
        {.source = [this](const ListCallback &answer) { fetchAllReportLists(answer); },
         .columns = {{"alias_code", "code", 90},
                     {"descript|descript_en", "report", 420},
                     {.field = "rep_category",
                      .title = "report_type",
                      .width = 140,
                      .text = [this](const QVariant &row) -> QVariant {
                          for (const auto &category : reportCategories)
                              if (category.code == value(row, "rep_category").toString())
                                  return LanguageUtil::localizedName(category.descript, category.descriptEn);
                          return {};
                      }}},
         .identity = [](const QVariant &row) { return listTagOfRow(row) + valueToText(value(row, "id")); },
         .rowNameFields = "descript|descript_en",
         .filterOrSortRows = [this](const QVariantList &rows) { return filterByTabAndText(rows); }});
    actions = new SelectedRowActions<>(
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
              [this](const CompletionHandler &done) { editReport(createRecordWithHotelIds<ReportCenter>(), done); }},
         {.caption = "modify_label",
          .icon = "edit",
          .isEnabled = &QVariant::isValid,
          .refusalReason = createMissingPermissionText("rep!m", "no_modify_report_lim"),
          .execute =
              [this](const QVariant &row, const CompletionHandler &done) {
                  fetchReportDefinition(row, [this, done](const ReportCenter &report) { editReport(report, done); });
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
                  ReportUtil::parseReport(this,
                                          {this, [=, this](const ReportCenter &report) { editReport(report, done); }});
              },
          .isInMoreMenu = true},
         {.caption = "report_correct",
          .icon = "calculator",
          .isShown = [](const QVariant &) { return Views::hasScreen(StaticConst::CLIENT_REPMODIFY); },
          .execute = [] { openScreenIfPermitted(StaticConst::CLIENT_REPMODIFY); },
          .isInMoreMenu = true},
         createReturnToHomeScreenAction()},
        "run");
    setRefreshButtonEnabled(true);

    static_cast<ReportSearchField *>(searchText)->reportListView = reportListView->grid;
    setPlaceholder(searchText, "search_label");
    searchText->setMinimumWidth(Theme::size(180)); // if there are many categories, their tabs are shortened instead
    tabs->setMinimumWidth(Theme::size(180));
    connect(searchText, &QLineEdit::textChanged, this, [this] {
        reportListView->refilterLoadedRows();
        reportListView->grid->selectRow(0);
    });
    connect(searchText, &QLineEdit::returnPressed, this, [this] { actions->run("run"); });
    connect(tabs, &SingleChoiceButtonBar::changedByUser, reportListView, &ListView::refilterLoadedRows);
    connect(tabs, &SingleChoiceButtonBar::selectionFinished, this,
            [this] { searchText->setFocus(Qt::OtherFocusReason); });
    connect(reportListView, &ListView::displayedRowsChanged, this, [this] {
        if (!reportListView->grid->selectedItem().isValid() && reportListView->grid->model()->rowCount() > 0)
            reportListView->grid->selectRow(0);
    });
    callNowAndOnLanguageChange(this, [this] { showCategoryTabs(); });
    Column{new ActionBar(actions), Row{noMargin, tabs, {searchText, 1}}, {reportListView, 1}}.attachTo(this);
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
    ReportFacadeService::getReportCategoryList({this, [this](const QList<ReportCategory> &found) {
                                                    reportCategories = found;
                                                    showCategoryTabs();
                                                    reportListView->refilterLoadedRows();
                                                    if (!found.isEmpty())
                                                        return;
                                                    reportListView->clear();
                                                    TheAlert::show(Language::text("report_no_category"));
                                                }});
}

void ReportClient::showCategoryTabs()
{
    if (reportCategories.isEmpty())
        return tabs->setTexts({});
    QStringList captions{"all_report", "rep_audit_catalog", "my_report"};
    for (const auto &category : std::as_const(reportCategories))
        captions << LanguageUtil::localizedName(category.descript, category.descriptEn);
    tabs->setTexts(captions);
}

// Loads all three lists together, so that every tab is up to date.
void ReportClient::fetchAllReportLists(const ListCallback &answer)
{
    const auto loadedLists = std::make_shared<QList<QVariantList>>();
    const auto createListCollector = [=, this](const char *list) {
        return Callback<QVariantList>{this, [=](const QVariantList &rows) {
                                          *loadedLists << addListTagToRows(list, rows);
                                          if (loadedLists->size() == 3)
                                              answer(loadedLists->at(0) + loadedLists->at(1) + loadedLists->at(2));
                                      }};
    };
    const HotelIds hotel;
    const auto hotelCondition = bindSqlValues(u"center.hotel_group_id = ? and center.hotel_id = ?",
                                              {hotel.group.toDouble(), hotel.hotel.toDouble()});
    CodeFacadeService::getSysListMetaByCode("reportCenter_f", {this, [=](const std::optional<SysListMeta> &found) {
                                                                   if (found)
                                                                       CodeFacadeService::findListDataByMetaIdAndSql(
                                                                           found->id, 0, hotelCondition,
                                                                           createListCollector(allReportsListTag));
                                                               }});
    const auto userCondition = bindSqlValues(u"a.report_user = ?", {UserManager::getUserCode()});
    FCommonFacadeService::listBySyslistMeta("reportMy_f", userCondition, createListCollector(ownReportsListTag));
    FCommonFacadeService::listBySyslistMeta("list_report_audit_f", {}, createListCollector(reportsToAuditListTag));
}

QVariantList ReportClient::filterByTabAndText(const QVariantList &rows) const
{
    const int tab = tabs->selectedIndex();
    const auto *selectedList = allReportsListTag;
    if (tab == ReportsToAuditTab)
        selectedList = reportsToAuditListTag;
    else if (tab == OwnReportsTab)
        selectedList = ownReportsListTag;
    const auto category = reportCategories.value(tab - FirstCategoryTab).code;
    const auto typedText = searchText->text().trimmed();
    QSet<QString> availableCodes;
    for (const auto &row : rows)
        if (listTagOfRow(row) == QLatin1String(allReportsListTag))
            availableCodes << reportCode(row);
    QVariantList matches;
    for (const auto &row : rows) {
        const auto containsText = [&](const char *field) {
            return value(row, field).toString().contains(typedText, Qt::CaseInsensitive);
        };
        if (listTagOfRow(row) == QLatin1String(selectedList) && availableCodes.contains(reportCode(row)) &&
            (category.isEmpty() || value(row, "rep_category") == category) &&
            (containsText("alias_code") || containsText("descript") || containsText("descript_en")))
            matches << row;
    }
    // Reports whose short code begins with the typed text come first.
    std::stable_partition(matches.begin(), matches.end(), [&typedText](const QVariant &row) {
        return value(row, "alias_code").toString().startsWith(typedText, Qt::CaseInsensitive);
    });
    return matches;
}

void ReportClient::editReport(ReportCenter report, const CompletionHandler &done)
{
    if (report.isHalt.isEmpty())
        report.isHalt = "F";
    const bool isSystem = report.isSys == u"T" && !report.isNew();
    auto *codeInput = new QLineEdit;
    auto *definitionInput = new QPlainTextEdit;
    definitionInput->setMinimumHeight(Theme::size(190));
    definitionInput->setTabChangesFocus(true);
    auto policy = definitionInput->sizePolicy();
    policy.setHorizontalStretch(1);
    definitionInput->setSizePolicy(policy);
    auto *systemReportNote = new QLabel;
    setText(systemReportNote, "system_report_not_modify");
    setStyleClass(systemReportNote, "muted");
    const auto saveReport = [codeInput](ReportCenter edited, const ReportCenter &loaded,
                                        const RecordStore<ReportCenter>::SaveCallback &saved) {
        edited.modifyDatetime = DateUtils::serverTime();
        if (edited.isNew())
            edited.createDatetime = edited.modifyDatetime;
        const auto storeReport = [=] {
            if (!edited.isNew())
                return ReportFacadeService::updateData(QVariant::fromValue(edited), saved);
            // Gives every role the usual rights for the new report.
            FCommonFacadeService::listBySyslistMeta(
                "roleGrid_f", {}, {codeInput, [=](const QVariantList &roles) {
                                       QVariantMap accessLevelByRole;
                                       for (const auto &role : roles)
                                           accessLevelByRole[value(role, "code").toString()] = "3";
                                       FReportFacadeService::saveReportCenter(edited, accessLevelByRole, saved);
                                   }});
        };
        if (edited.code == loaded.code)
            return storeReport();
        // Another report may already have the new code.
        ReportFacadeService::getReportCenterByCode(
            edited.code, {codeInput, [=](const std::optional<ReportCenter> &existing) {
                              if (existing)
                                  rejectField(codeInput, Language::text("yet_exist_code_report", edited.code));
                              else
                                  storeReport();
                          }});
    };
    const RecordStore<ReportCenter> reportStore{
        .find = [](const ReportCenter &record,
                   const auto &current) { ReportFacadeService::getReportCenterByCode(record.code, current); },
        .add = [saveReport](const ReportCenter &edited, const auto &saved) { saveReport(edited, {}, saved); },
        .update = saveReport};
    auto *dialog = new FormDialog(
        report.isNew() ? "add_report" : "edite_report", report,
        QList<FormField>{{"repCategory", "fen_cate",
                          new SuggestDataInput(SuggestCodeDescript, createServerListSource("reportCenterCategory_f")),
                          FieldRules{.check = required("report_type_not_null")}},
                         {"descript", "descript", new QLineEdit, FieldRules{.check = required("zh_name_not_null")}},
                         {"code", "report_code", codeInput, FieldRules{.check = required("code_not_null")}},
                         {"descriptEn", "en_name", new QLineEdit},
                         {"aliasCode", "report_alias", new QLineEdit},
                         {"paramWin", "qod_arg_set", new QLineEdit},
                         {"repType", "report_mark", new QLineEdit},
                         {"listOrder", "rates_order", new CusNumericStepper},
                         {"isHalt", nullptr, new CheckBoxX("cm_halt_label")},
                         {"isSys", nullptr, new CheckBoxX("report_is_system")},
                         {"repDefine", "report_content", definitionInput, FieldRules{.takesWholeRow = true}},
                         {"remark", "remark", new QLineEdit, FieldRules{.takesWholeRow = true}},
                         {"", nullptr, systemReportNote,
                          FieldRules{.takesWholeRow = true, .isShown = [isSystem] { return isSystem; }}}} +
            (report.isNew() ? QList<FormField>() : createdAndModifiedFields(QVariant::fromValue(report))),
        reportStore, 2);
    dialog->fields->lockAllFields("system", isSystem);
    dialog->open(done);
    dialog->defaultButton()->setEnabled(!isSystem);
}

void ReportClient::addReportToOwnOrAuditList(const QVariant &row, const CompletionHandler &done)
{
    const auto copyReportToList = [row](const QString &target, const CompletionHandler &copied) {
        fetchReportDefinition(row, [=](const ReportCenter &report) {
            if (target == QLatin1String(ownReportsListTag)) {
                auto entry = createRecordWithHotelIds<ReportMy>();
                entry.hotelId = report.hotelId;
                entry.reportCode = report.code;
                entry.reportUser = UserManager::getUserCode();
                return ReportFacadeService::saveData(QVariant::fromValue(entry), copied);
            }
            auto entry = createRecordWithHotelIds<ReportAudit>();
            entry.hotelId = report.hotelId;
            entry.reportCode = report.code;
            FCommonFacadeService::listBySql(
                bindSqlValues(
                    u"SELECT id FROM report_audit WHERE hotel_group_id = ? AND hotel_id = ? AND report_code = ?",
                    {entry.hotelGroupId.toDouble(), entry.hotelId.toDouble(), entry.reportCode}),
                {UserManager::sessionContext(), [=](const QVariantList &existing) {
                     if (existing.isEmpty())
                         ReportFacadeService::saveData(QVariant::fromValue(entry), copied);
                     else
                         TheAlert::show(Language::text("rep_audit_rep_hasExist"));
                 }});
        });
    };
    auto *dialog = new FormDialog(
        "copy_report", QVariantMap{{"target", ownReportsListTag}},
        {{"target", "copy_to_colon",
          new ChoiceBox({{ownReportsListTag, "my_report"}, {reportsToAuditListTag, "rep_audit_catalog"}})}},
        [copyReportToList](const QVariantMap &formValues, const CompletionHandler &copied) {
            copyReportToList(formValues["target"].toString(), copied);
        });
    dialog->open(done);
}
