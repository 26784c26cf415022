#include "screens/rooms/housekeeping/house_keeping_client.h"

#include "app/commands.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/housekeeping/housekeepers.h"
#include "hotel/housekeeping/room_check.h"
#include "hotel/housekeeping/room_check_service.h"
#include "hotel/room/room.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/staff/user_service.h"
#include "local/codes/code_texts.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

namespace {

constexpr auto roomStatusChangeCatalogueCode = "house_keep"; // changes of a room's state
constexpr auto enteredByUser = "user";                       // a value of HouseKeepingLog::type
constexpr CodeListDefinition severalHousekeepersList{.descript = "descript",
                                                     .searchedFields = {"descript"},
                                                     .columns = {{{"code", "code", 90}, {"descript", "name", 160}}},
                                                     .acceptsMultipleCodes = true};

SuggestDataInput *createHousekeeperInput(const CodeListDefinition &list)
{
    return new SuggestDataInput(list, fetchHousekeepers);
}

// Returns a text that describes how the state of a room has changed, such as "VD → VC" (from vacant and dirty to vacant
// and clean). Only some rows contain a code for the change. For the others, the text is derived from the states before
// and after it.
QVariant roomStatusChangeText(const QVariant &row)
{
    const auto text = [&](const char *field) { return value(row, field).toString(); };
    if (const auto code = text("staChg"); !code.isEmpty()) {
        const auto changeDescription = MivoUtil::codeBaseCodeToDescript(roomStatusChangeCatalogueCode, code);
        return changeDescription.isEmpty() ? code : changeDescription;
    }
    const bool isCleaned = text("staOld") == RoomSta::DIRTY && text("staNew") == RoomSta::CLEAN;
    if (!isCleaned)
        return {};
    if (text("staOccOld") == RoomOccupancy::VACANT)
        return Language::text("house_keep_sta_chg_1"); // "VD → VC": a vacant room was cleaned
    if (text("staOccOld") == RoomOccupancy::OCCUPIED)
        return Language::text("house_keep_sta_chg_2"); // "OD → OC": an occupied room was cleaned
    return {};
}

// An empty score is displayed as 0.00.
GridColumn createCleaningScoreColumn(const QByteArray &field, const QString &title, int width)
{
    return {.field = field, .title = title, .width = width, .text = [field](const QVariant &row) {
                return QVariant::fromValue(Money(value(row, field).toDouble()));
            }};
}

const RecordStore<HouseKeepingLog> cleaningLogRecordStore{
    .find = [](const HouseKeepingLog &record,
               const auto &found) { HouseKeepingLogFacadeService::findHouseKeepingLogById(record.id, found); },
    .add = HouseKeepingLogFacadeService::saveOrUpdateHouseKeepingLog,
    .update = HouseKeepingLogFacadeService::saveOrUpdateHouseKeepingLog};

const RecordStore<HouseKeepingScores> cleaningScoreRuleRecordStore{
    .find = [](const HouseKeepingScores &record,
               const auto &found) { HouseKeepingScoresFacadeService::findHouseKeepingScoresById(record.id, found); },
    .add = HouseKeepingScoresFacadeService::saveOrUpdateHouseKeepingScores,
    .update = HouseKeepingScoresFacadeService::saveOrUpdateHouseKeepingScores};

struct CleaningLogListScreen : ListScreen<>
{
    CleaningLogListScreen()
        : ListScreen(
              {.source = fetchLogEntries,
               .columns = {{"rmno", "room_no", 80},
                           {.title = "house_keep_sta_chg", .width = 150, .text = roomStatusChangeText},
                           {"houseKeeper", "house_keeper", 110},
                           createCleaningScoreColumn("score", "house_keep_score", 70),
                           {"taRemark", "remark", 180},
                           {"createUser", "create_user", 90},
                           {"createDatetime", "datetime", 130, GridColumn::Text, DateUtils::dateAndTimeMask}},
               .search = {{.caption = "begin_date",
                           .field = new DateField,
                           .conditionOrFieldName = "beginDate", // here, a field of HouseKeepingSearchDto
                           .initialValue = [] { return QVariant(DateUtils::bizDate.value()); }},
                          {"end_date", new DateField, "endDate", FieldRules{.rangeStartField = {"beginDate"}}},
                          {"house_keeper", createHousekeeperInput(severalHousekeepersList), "houseKeeper"}}},
              {createAddAction([](const CompletionHandler &done) {
                   openLogEntryForm(createRecordWithHotelIds<HouseKeepingLog>(), done);
               }),
               {.caption = "modify_label",
                .icon = "edit",
                .isEnabled = &QVariant::isValid,
                .refusalReason = [](const QVariant &row) { return isManualEntry(row) ? "" : "cleaning_not_yours"; },
                .execute = cleaningLogRecordStore.createRowAction(openLogEntryForm)},
               {.caption = "delete_label",
                .icon = "delete",
                .isEnabled = &QVariant::isValid,
                .refusalReason =
                    [](const QVariant &row) { return isManualEntry(row) ? "" : "cleaning_not_yours_delete"; },
                .execute = deleteLogEntry,
                .successMessage = "delete_successs"},
               createReturnToHomeScreenAction()},
              "modify_label") // the action for Enter and a double click
    {
        list->setFocusProxy(list->grid); // the screen opens with the focus in the list, not in the search fields
        connect(list, &ListView::displayedRowsChanged, this, &CleaningLogListScreen::showTotalScore);
    }

private:
    static void fetchLogEntries(const ListQuery &query, const ListCallback &answer)
    {
        // The server names the fields of these rows like the columns of its database.
        FCommonFacadeService::listBySyslistMeta("house_keeping_log_f",
                                                query.record<HouseKeepingSearchDto>().toSqlCondition(),
                                                createColumnRenamingCallback(answer));
    }

    void showTotalScore()
    {
        Money totalScore = 0; // scores have two decimal places, like amounts
        const auto rows = list->grid->rows();
        for (const auto &row : rows)
            totalScore += value(row, "score").toDouble();
        list->showTextBelowList(Language::text("house_total", rows.size(), totalScore));
    }

    // The user can't change the entries that the system has made.
    static bool isManualEntry(const QVariant &row) { return value(row, "type") == QVariant(enteredByUser); }

    // The request needs only the ids and the type of the entry.
    static void deleteLogEntry(const QVariant &row, const CompletionHandler &done)
    {
        auto entry = createRecordWithHotelIds<HouseKeepingLog>();
        entry.id = value(row, "id").toDouble();
        entry.type = enteredByUser;
        HouseKeepingLogFacadeService::deleteHouseKeepingLog(entry, done);
    }

    static void openLogEntryForm(HouseKeepingLog entry, const CompletionHandler &done)
    {
        entry.type = enteredByUser;
        (new FormDialog(entry.isNew() ? "cleaning_add" : "cleaning_modify", entry,
                        {{"rmno", "room_no", new QLineEdit, FieldRules{.check = required("write_roomno")}},
                         {"staChg", "house_keep_sta_chg", new CodeBaseInput(roomStatusChangeCatalogueCode)},
                         {"houseKeeper", "house_keeper", createHousekeeperInput(SuggestUserList),
                          FieldRules{.check = required("house_selKeeper")}},
                         {"score", "house_keep_score", new OptionalAmountInput,
                          FieldRules{.check = required("house_keep_chose_score")}},
                         {"taRemark", "remark", new QLineEdit}},
                        cleaningLogRecordStore))
            ->open(done);
    }
};

struct HousekeeperListScreen : ListScreen<>
{
    HousekeeperListScreen()
        : ListScreen(
              {.source = fetchHousekeepers,
               .columns = {{"code", "house_keep_user_code", 110},
                           {"descript|descriptEn", "name", 180},
                           {.title = "sex_gridColumn", .width = 70, .text = sexText},
                           {"deptCode", "house_keep_cur_dept", 110},
                           createCodeDescriptionColumn("job", "a_job_vy_user_list", 160, StaticConst::HOTEL_JOB)},
               .identity = "code"},
              {{.caption = "house_keep_changeSet",
                .icon = "settings",
                .permission = "hs!clean!keeper",
                .execute = openHousekeeperDefinitionSetting},
               {.caption = "house_keep_to_auth",
                .icon = "users",
                .isShown = [](const QVariant &) { return Views::hasScreen(StaticConst::CLIENT_AUTH); },
                .execute = [] { openScreenIfPermitted(StaticConst::CLIENT_AUTH); }},
               createReturnToHomeScreenAction()})
    {}

private:
    static QVariant sexText(const QVariant &user)
    {
        const auto sex = value(user, "sex").toString();
        return sex.isEmpty() ? QString() : Language::text(sex == StaticConst::SEX_FEMALE ? "woman" : "man");
    }

    // Loads and edits the department and the job by which the program recognises housekeepers.
    static void openHousekeeperDefinitionSetting(const CompletionHandler &done)
    {
        const auto openForm = [done](const HousekeeperDeptAndJob &current) { openDeptAndJobForm(current, done); };
        HousekeeperDeptAndJob::fetchFromHotelSettings({UserManager::sessionContext(), openForm});
    }

    static void openDeptAndJobForm(const HousekeeperDeptAndJob &current, const CompletionHandler &done)
    {
        const auto saveSetting = [](const QVariantMap &input, const CompletionHandler &saved) {
            const HousekeeperDeptAndJob newSetting{input["dept"].toString(), input["job"].toString()};
            newSetting.saveToHotelSettings(saved);
        };
        auto *dialog = new FormDialog(
            "house_keeper", QVariantMap{{"dept", current.dept}, {"job", current.job}},
            {{"dept", "house_keep_cur_dept",
              new SuggestDataInput(SuggestCodeDescript, FUserAuthFacadeService::listUserDept),
              FieldRules{.check = required("choise_true_par_code"), .unknownCodeError = "choise_true_par_code"}},
             {"job", "job_colon", new CodeBaseInput(StaticConst::HOTEL_JOB),
              FieldRules{.check = required("house_chose_job"), .unknownCodeError = "house_chose_job"}}},
            saveSetting);
        dialog->open(done);
    }
};

// Lists how many points a housekeeper gets for each task. In a certain period, there can be extra points.
struct CleaningScoreRuleListScreen : ListScreen<>
{
    CleaningScoreRuleListScreen()
        : ListScreen(
              {.source = fetchScoreRules,
               .columns = {{"rmtype", "house_keep_rmtype", 90},
                           {.title = "house_keep_sta_chg", .width = 170, .text = roomStatusChangeText},
                           createCleaningScoreColumn("baseScore", "house_keep_score", 80),
                           createCleaningScoreColumn("extraScore", "cleaning_extra", 90),
                           {"extraBeginDate", "begin_date", 100},
                           {"extraEndDate", "end_date", 100},
                           {"extraRemark", "remark", 150},
                           {"isHalt", "cm_halt_label", 80, GridColumn::CheckBox}}},
              {createAddAction(addScoreRule, "hs!clean!para"),
               createModifyAction(cleaningScoreRuleRecordStore.createRowAction(openScoreRuleForm), "hs!clean!para"),
               {.caption = "delete_label",
                .icon = "delete",
                .isEnabled = &QVariant::isValid,
                .permission = "hs!clean!para",
                .execute = deleteScoreRule},
               createReturnToHomeScreenAction()},
              "modify_label") // the action for Enter and a double click
    {}

private:
    static void fetchScoreRules(const ListCallback &answer)
    {
        const QString noCondition;
        FCommonFacadeService::listBySyslistMeta("list_house_keeping_scores", noCondition,
                                                createColumnRenamingCallback(answer));
    }

    static void deleteScoreRule(const QVariant &row, const CompletionHandler &done)
    {
        HouseKeepingScoresFacadeService::deleteHouseKeepingScoresById(value(row, "id").toDouble(), done);
    }

    static void addScoreRule(const CompletionHandler &done)
    {
        auto rule = createRecordWithHotelIds<HouseKeepingScores>();
        rule.isHalt = "F";
        openScoreRuleForm(rule, done);
    }

    static void openScoreRuleForm(const HouseKeepingScores &rule, const CompletionHandler &done)
    {
        (new FormDialog(rule.isNew() ? "cleaning_score_add" : "cleaning_score_modify", rule,
                        {{"rmtype", "house_keep_rmtype",
                          new SuggestDataInput(SuggestCodeDescript, createServerListSource("list_rmtype_f")),
                          FieldRules{.check = required("commission_no_room_type")}},
                         {"staChg", "house_keep_sta_chg", new CodeBaseInput(roomStatusChangeCatalogueCode)},
                         {"baseScore", "house_keep_score", new NumericTextinput,
                          FieldRules{.check = required("house_keep_chose_score")}},
                         {"extraScore", "cleaning_extra", new NumericTextinput},
                         {"extraBeginDate", "begin_date", new DateField},
                         {"extraEndDate", "end_date", new DateField, FieldRules{.rangeStartField = {"extraBeginDate"}}},
                         {"extraRemark", "remark", new QLineEdit},
                         {"isHalt", noCaption, new CheckBoxX("cm_halt_label")}},
                        cleaningScoreRuleRecordStore))
            ->open(done);
    }
};

} // namespace

HouseKeepingClient::HouseKeepingClient()
    : TabbedScreen({{"house_keep_log", [] { return new CleaningLogListScreen; }},
                    {"house_keeper_list", [] { return new HousekeeperListScreen; }},
                    {"house_keeping_set", [] { return new CleaningScoreRuleListScreen; }}})
{}
