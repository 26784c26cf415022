#include "screens/reports/report_client.h"

#include "app/commands.h"
#include "app/records/record_form.h"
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
#include "ui/forms/button_bar.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

#include <QKeyEvent>

namespace {

// The screen combines three lists: all reports, those to be audited, and the user's own. Their tabs are in front of the
// tabs for the hotel's categories.
constexpr const char *all = "ALL", *audited = "AUDIT", *mine = "MY";

QString sourceList(const QVariant &row) { return value(row, "list").toString(); }
QString reportCode(const QVariant &row)
{
    return value(row, sourceList(row) == QLatin1String(all) ? "code" : "report_code").toString();
}

QVariantList tagWithList(const char *list, QVariantList rows)
{
    for (auto &row : rows)
        setValue(row, "list", QString::fromLatin1(list));
    return rows;
}

template <class T>
QVariant recordWithId(const QVariant &row)
{
    T record;
    record.id = value(row, "id").toDouble();
    return QVariant::fromValue(record);
}

void deleteEntry(const QVariant &row, const CompletionHandler &done)
{
    const auto record = sourceList(row) == QLatin1String(all)    ? recordWithId<ReportCenter>(row)
                        : sourceList(row) == QLatin1String(mine) ? recordWithId<ReportMy>(row)
                                                                 : recordWithId<ReportAudit>(row);
    if (UserManager::getLoginType() == LoginConstant::LOGIN_TYPE_GROUP)
        ReportFacadeService::deleteGroupData(record, "*", done);
    else
        ReportFacadeService::deleteData(record, done);
}

void previewReport(const QVariant &row, const CompletionHandler &)
{
    const Num id = value(row, "id").toDouble();
    ReportUtil::RunOptions ofGroup;
    if (UserManager::getLoginType() == LoginConstant::LOGIN_TYPE_GROUP)
        ofGroup.hotelId = 0;
    if (sourceList(row) == QLatin1String(all))
        ReportUtil::previewByReportCenterId(id, ofGroup);
    else if (sourceList(row) == QLatin1String(mine))
        ReportUtil::previewByMyReportId(id, ofGroup);
    else
        ReportUtil::previewByReportAuditId(id);
}

void fetchDefinition(const QVariant &row, std::function<void(const ReportCenter &report)> handleReport)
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

ActionText<QVariant> requirePermission(const char *right, const char *refusal)
{
    return [=](const QVariant &) { return QString(UserManager::checkAuth(right) == u"1" ? "" : refusal); };
}

// Enter runs the first report that matches the text. The arrow keys select another one.
class ReportSearch : public SelectAllInput
{
public:
    ReportSearch() { allowsInputMethod = true; }
    QWidget *list = nullptr;

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() != Qt::Key_Down && event->key() != Qt::Key_Up)
            return SelectAllInput::keyPressEvent(event);
        list->setFocus(Qt::OtherFocusReason);
        QCoreApplication::sendEvent(list, event);
    }
};

} // namespace

ReportClient::ReportClient()
    : searchText(new ReportSearch)
    , tabs(new ButtonBar({}, 120))
{
    list = new ListView(
        {.source = [this](const ListQuery &, const ListCallback &answer) { loadLists(answer); },
         .columns = {{"alias_code", "code", 90},
                     {"descript|descript_en", "report", 420},
                     {.field = "rep_category",
                      .title = "report_type",
                      .width = 140,
                      .text = [this](const QVariant &row) -> QVariant {
                          for (const auto &category : categories)
                              if (category.code == value(row, "rep_category").toString())
                                  return LanguageUtil::localizedName(category.descript, category.descriptEn);
                          return {};
                      }}},
         .identity = [](const QVariant &row) { return sourceList(row) + valueToText(value(row, "id")); },
         .nameFields = "descript|descript_en",
         .arrangeRows = [this](const QVariantList &rows) { return filterRows(rows); }});
    actions = new ListActions<>(
        list,
        {{.caption = "run", .icon = "ok", .isEnabled = &QVariant::isValid, .call = previewReport},
         {.caption = "copy_report",
          .icon = "copy",
          .isEnabled = &QVariant::isValid,
          .call = [this](const QVariant &row, const CompletionHandler &done) { copy(row, done); }},
         {.caption = "add_label",
          .icon = "add",
          .refusalReason = requirePermission("rep!a", "no_new_report_lim"),
          .call = [this](const QVariant &,
                         const CompletionHandler &done) { edit(newHotelRecord<ReportCenter>(), done); }},
         {.caption = "modify_label",
          .icon = "edit",
          .isEnabled = &QVariant::isValid,
          .refusalReason = requirePermission("rep!m", "no_modify_report_lim"),
          .call =
              [this](const QVariant &row, const CompletionHandler &done) {
                  fetchDefinition(row, [this, done](const ReportCenter &report) { edit(report, done); });
              }},
         {.caption = "delete_label",
          .icon = "delete",
          .isEnabled = &QVariant::isValid,
          .refusalReason = requirePermission("rep!d", "no_delete_report_lim"),
          .question = "ok_want_delete_report",
          .call = deleteEntry},
         {.caption = "report_file_save",
          .icon = "download",
          .isEnabled = &QVariant::isValid,
          .call =
              [this](const QVariant &row, const CompletionHandler &) {
                  fetchDefinition(row, [this](const ReportCenter &report) { ReportUtil::exportReport(this, report); });
              },
          .isInMoreMenu = true},
         {.caption = "report_file_read",
          .icon = "upload",
          .refusalReason = requirePermission("rep!a", "no_new_report_lim"),
          .call =
              [this](const QVariant &, const CompletionHandler &done) {
                  ReportUtil::parseReport(this, {this, [=, this](const ReportCenter &report) { edit(report, done); }});
              },
          .isInMoreMenu = true},
         {.caption = "report_correct",
          .icon = "calculator",
          .isShown = [](const QVariant &) { return Views::hasClient(StaticConst::CLIENT_REPMODIFY); },
          .call = [](const QVariant &, const CompletionHandler &) { openScreen(StaticConst::CLIENT_REPMODIFY); },
          .isInMoreMenu = true},
         quitAction()},
        "run");
    setRefreshEnable(true);

    static_cast<ReportSearch *>(searchText)->list = list->grid;
    setPlaceholder(searchText, "search_label");
    searchText->setMinimumWidth(Theme::size(180)); // many categories are shortened to make room for it
    tabs->setMinimumWidth(Theme::size(180));
    connect(searchText, &QLineEdit::textChanged, this, [this] {
        list->updateRows();
        list->grid->selectRow(0);
    });
    connect(searchText, &QLineEdit::returnPressed, this, [this] { actions->run("run"); });
    connect(tabs, &ButtonBar::changed, list, &ListView::updateRows);
    connect(tabs, &ButtonBar::pressed, this, [this] { searchText->setFocus(Qt::OtherFocusReason); });
    connect(list, &ListView::filled, this, [this] {
        if (!list->grid->selectedItem().isValid() && list->grid->model()->rowCount() > 0)
            list->grid->selectRow(0);
    });
    followLanguage(this, [this] { showCategories(); });
    Column{new ActionBar(actions), Row{noMargin, tabs, {searchText, 1}}, {list, 1}}.attachTo(this);
}

void ReportClient::opened()
{
    searchText->clear();
    searchText->setFocus(Qt::OtherFocusReason);
    refresh();
}

void ReportClient::refresh()
{
    list->reload();
    ReportFacadeService::getReportCategoryList({this, [this](const QList<ReportCategory> &found) {
                                                    categories = found;
                                                    showCategories();
                                                    list->updateRows();
                                                    if (!found.isEmpty())
                                                        return;
                                                    list->clear();
                                                    TheAlert::show(Language::text("report_no_category"));
                                                }});
}

void ReportClient::showCategories()
{
    if (categories.isEmpty())
        return tabs->setTexts({});
    QStringList captions{"all_report", "rep_audit_catalog", "my_report"};
    for (const auto &category : std::as_const(categories))
        captions << LanguageUtil::localizedName(category.descript, category.descriptEn);
    tabs->setTexts(captions);
}

// Loads all three lists together, so that every tab is up to date.
void ReportClient::loadLists(const ListCallback &answer)
{
    const auto lists = std::make_shared<QList<QVariantList>>();
    const auto collect = [=, this](const char *list) {
        return Callback<QVariantList>{this, [=](const QVariantList &rows) {
                                          *lists << tagWithList(list, rows);
                                          if (lists->size() == 3)
                                              answer(lists->at(0) + lists->at(1) + lists->at(2));
                                      }};
    };
    const HotelIds hotel;
    const auto here = bindSqlValues(u"center.hotel_group_id = ? and center.hotel_id = ?",
                                    {hotel.group.toDouble(), hotel.hotel.toDouble()});
    CodeFacadeService::getSysListMetaByCode("reportCenter_f", {this, [=](const std::optional<SysListMeta> &found) {
                                                                   if (found)
                                                                       CodeFacadeService::findListDataByMetaIdAndSql(
                                                                           found->id, 0, here, collect(all));
                                                               }});
    const auto own = bindSqlValues(u"a.report_user = ?", {UserManager::getUserCode()});
    FCommonFacadeService::listBySyslistMeta({}, "reportMy_f", own, collect(mine));
    FCommonFacadeService::listBySyslistMeta({}, "list_report_audit_f", {}, collect(audited));
}

QVariantList ReportClient::filterRows(const QVariantList &rows) const
{
    const int tab = tabs->selectedIndex();
    const auto *wanted = tab == 1 ? audited : tab == 2 ? mine : all;
    const auto category = categories.value(tab - 3).code;
    const auto typed = searchText->text().trimmed();
    QSet<QString> known;
    for (const auto &row : rows)
        if (sourceList(row) == QLatin1String(all))
            known << reportCode(row);
    QVariantList matches;
    for (const auto &row : rows) {
        const auto has = [&](const char *field) {
            return value(row, field).toString().contains(typed, Qt::CaseInsensitive);
        };
        if (sourceList(row) == QLatin1String(wanted) && known.contains(reportCode(row)) &&
            (category.isEmpty() || value(row, "rep_category") == category) &&
            (has("alias_code") || has("descript") || has("descript_en")))
            matches << row;
    }
    // Reports whose short code starts with the typed text come first.
    std::stable_partition(matches.begin(), matches.end(), [&typed](const QVariant &row) {
        return value(row, "alias_code").toString().startsWith(typed, Qt::CaseInsensitive);
    });
    return matches;
}

void ReportClient::edit(ReportCenter report, const CompletionHandler &done)
{
    if (report.isHalt.isEmpty())
        report.isHalt = "F";
    const bool isSystem = report.isSys == u"T" && !report.isNew();
    auto *code = new QLineEdit;
    auto *definition = new QPlainTextEdit;
    definition->setMinimumHeight(Theme::size(190));
    definition->setTabChangesFocus(true);
    auto policy = definition->sizePolicy();
    policy.setHorizontalStretch(1);
    definition->setSizePolicy(policy);
    auto *note = new QLabel;
    setText(note, "system_report_not_modify");
    setLook(note, "muted");
    const auto save = [code](ReportCenter typed, const ReportCenter &before,
                             const RecordStore<ReportCenter>::SaveCallback &saved) {
        typed.modifyDatetime = DateUtils::serverTime();
        if (typed.isNew())
            typed.createDatetime = typed.modifyDatetime;
        const auto store = [=] {
            if (!typed.isNew())
                return ReportFacadeService::updateData(QVariant::fromValue(typed), saved);
            // Gives every role the usual rights for the new report.
            FCommonFacadeService::listBySyslistMeta({}, "roleGrid_f", {},
                                                    {code, [=](const QVariantList &roles) {
                                                         QVariantMap levels;
                                                         for (const auto &role : roles)
                                                             levels[value(role, "code").toString()] = "3";
                                                         FReportFacadeService::saveReportCenter(typed, levels, saved);
                                                     }});
        };
        if (typed.code == before.code)
            return store();
        // The code must be unique.
        ReportFacadeService::getReportCenterByCode(
            typed.code,
            {code, [=](const std::optional<ReportCenter> &known) {
                 if (known)
                     rejectField(code, LanguageUtil::getMessage(Language::text("yet_exist_code_report"), typed.code));
                 else
                     store();
             }});
    };
    const RecordStore<ReportCenter> stored{
        .find = [](const ReportCenter &record,
                   const auto &current) { ReportFacadeService::getReportCenterByCode(record.code, current); },
        .add = [save](const ReportCenter &typed, const auto &saved) { save(typed, {}, saved); },
        .change = save};
    auto *dialog = new FormDialog(
        report.isNew() ? "add_report" : "edite_report", report,
        QList<FormField>{{"repCategory", "fen_cate",
                          new SuggestDataInput(SuggestCodeDescript, serverList("reportCenterCategory_f")),
                          FieldRules{.check = required("report_type_not_null")}},
                         {"descript", "descript", new QLineEdit, FieldRules{.check = required("zh_name_not_null")}},
                         {"code", "report_code", code, FieldRules{.check = required("code_not_null")}},
                         {"descriptEn", "en_name", new QLineEdit},
                         {"aliasCode", "report_alias", new QLineEdit},
                         {"paramWin", "qod_arg_set", new QLineEdit},
                         {"repType", "report_mark", new QLineEdit},
                         {"listOrder", "rates_order", new CusNumericStepper},
                         {"isHalt", nullptr, new CheckBoxX("cm_halt_label")},
                         {"isSys", nullptr, new CheckBoxX("report_is_system")},
                         {"repDefine", "report_content", definition, FieldRules{.wide = true}},
                         {"remark", "remark", new QLineEdit, FieldRules{.wide = true}},
                         {"", nullptr, note, FieldRules{.wide = true, .isShown = [isSystem] { return isSystem; }}}} +
            (report.isNew() ? QList<FormField>() : createdAndModifiedFields(QVariant::fromValue(report))),
        stored, 2);
    dialog->fields->lockAll("system", isSystem);
    dialog->open(done);
    dialog->defaultButton()->setEnabled(!isSystem);
}

void ReportClient::copy(const QVariant &row, const CompletionHandler &done)
{
    const auto store = [row](const QString &target, const CompletionHandler &copied) {
        fetchDefinition(row, [=](const ReportCenter &report) {
            if (target == QLatin1String(mine)) {
                auto entry = newHotelRecord<ReportMy>();
                entry.hotelId = report.hotelId;
                entry.reportCode = report.code;
                entry.reportUser = UserManager::getUserCode();
                return ReportFacadeService::saveData(QVariant::fromValue(entry), copied);
            }
            auto entry = newHotelRecord<ReportAudit>();
            entry.hotelId = report.hotelId;
            entry.reportCode = report.code;
            FCommonFacadeService::listBySql(
                bindSqlValues(
                    u"SELECT id FROM report_audit WHERE hotel_group_id = ? AND hotel_id = ? AND report_code = ?",
                    {entry.hotelGroupId.toDouble(), entry.hotelId.toDouble(), entry.reportCode}),
                {UserManager::sessionContext(), [=](const QVariantList &known) {
                     if (known.isEmpty())
                         ReportFacadeService::saveData(QVariant::fromValue(entry), copied);
                     else
                         TheAlert::show(Language::text("rep_audit_rep_hasExist"));
                 }});
        });
    };
    auto *dialog = new FormDialog(
        "copy_report", QVariantMap{{"target", mine}},
        {{"target", "copy_to_colon", new ChoiceBox({{mine, "my_report"}, {audited, "rep_audit_catalog"}})}},
        [store](const QVariantMap &chosen, const CompletionHandler &copied) {
            store(chosen["target"].toString(), copied);
        });
    dialog->open(done);
}
