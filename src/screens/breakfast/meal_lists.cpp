#include "screens/breakfast/meal_lists.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "hotel/housekeeping/breakfast_service.h"

using namespace PosInterfaceQuellanFacadeService;

namespace {

const GridColumn roomNumberColumn{"rmno", "room_no", 70};

// Shows the field as a number, because the server sends it as text.
GridColumn createNumberColumn(const QByteArray &field, const QString &title, int width)
{
    return {.field = field, .title = title, .width = width, .text = [field](const QVariant &row) -> QVariant {
                return value(row, field).toDouble();
            }};
}

ListSummaryDefinition createMealSummaryDefinition(const char *caption, const char *field)
{
    return {caption, [field](const QVariantList &rows) {
                double sum = 0;
                for (const auto &row : rows)
                    sum += value(row, field).toDouble();
                return QVariant(sum);
            }};
}

} // namespace

ListView::Table entitledMealsTableDefinition(const ListSource &source)
{
    return {.source = source,
            .columns = {roomNumberColumn,
                        {"descript|descriptEn", "descript", 150},
                        {"name", "guest_name", 130},
                        createNumberColumn("quantity", "meal_granted", 80),
                        createNumberColumn("quantityUsed", "vuz_hasbeen_used", 80),
                        createNumberColumn("quantityleft", "vuz_surplus" /* "Left" */, 80),
                        {"startingTime", "meal_from", 70},
                        {"closingTime", "meal_until", 70}},
            .summaries = {createMealSummaryDefinition("vuz_total", "quantity"),
                          createMealSummaryDefinition("vuz_hasbeen_used", "quantityUsed"),
                          createMealSummaryDefinition("vuz_surplus", "quantityleft")}};
}

QVariantList toMealRows(QList<PackageBfDetail> meals)
{
    for (auto &meal : meals)
        meal.quantityleft = remainingQuantityText(meal.quantity, meal.quantityUsed); // not set by the server
    return toVariantRows(meals);
}

ListView::Table todaysConsumedMealsTableDefinition(const QString &sta)
{
    const auto fetchConsumedMeals = [sta](const ListQuery &query, const ListCallback &answer) {
        const QString anyStay;
        breakFastCostList(anyStay, query.fields["rmno"].toString(), sta, answer);
    };
    return {.source = fetchConsumedMeals,
            .columns = {roomNumberColumn,
                        {"descript", "descript", 150},
                        createNumberColumn("quantity", "vuz_hasbeen_used", 70),
                        {"createUser", "create_user", 90},
                        {"createDatetime", "datetime", 110, GridColumn::Text, DateUtils::dayAndTimeMask}},
            .rowNameFields = "rmno descript"};
}

QWidget *createAllRoomsMealsPage()
{
    const auto fetchMealsOfAllRooms = [](const ListCallback &answer) {
        const auto answerWithRows = [answer](const QList<PackageBfDetail> &meals) { answer(toMealRows(meals)); };
        breakFastInfoAll({answer, answerWithRows}); // the first `answer` stands for its owner
    };
    auto table = entitledMealsTableDefinition(fetchMealsOfAllRooms);
    table.loadsWhenOpened = true;
    return new ListView(table);
}

QWidget *createConsumedMealsPage(const ListView::Table &table, const Callback<> &mealCancelled)
{
    const auto cancelMeal = [](const QVariant &meal, const CompletionHandler &done) {
        breakFastCancel(toRecord<PosBfCost>(meal), done);
    };
    auto *list = new ListView(table);
    auto *actions = new SelectedRowActions(list, {{.caption = "meal_take_back",
                                                   .icon = "undo",
                                                   .isEnabled = &QVariant::isValid,
                                                   .question = "meal_take_back_question",
                                                   .execute = cancelMeal}});
    QObject::connect(actions, &ActionList::actionFinished, list, [mealCancelled] { mealCancelled(); });
    auto *page = new OCContainer;
    Column{noMargin, {list, 1}, new ActionBar(actions)}.attachTo(page);
    return page;
}
