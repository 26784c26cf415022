#include "screens/sales/wechat_rmsum_client.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "hotel/sales/messaging_sales_service.h"
#include "hotel/sales/online_product.h"
#include "ui/dates/date_field.h"
#include "ui/dates/rp_date_pad.h"
#include "ui/dates/weekday_form.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QScrollArea>

using namespace WechatRmsumFacade;

namespace {

constexpr int productsPerPage = 21;

QString onlineRoomProductTitle(const QVariant &product)
{
    return value(product, "roomDescript").toString() + u' ' + value(product, "productName").toString();
}

// Saves the values of the weekdays. First asks the user if the values would set the number of rooms to 0 or reopen
// closed days. The initial values of the form do this, so the user may not have noticed it.
void confirmAndSaveWeekdayAvailability(bool editsOpenDays, const QVariant &product, const QVariantMap &typed,
                                       const CompletionHandler &saved)
{
    const auto begin = typed["beginDate"].toDateTime(), end = typed["endDate"].toDateTime();
    const auto rows = weekdayAvailabilityRecordsToSave(product, begin, end, editsOpenDays, typed);
    if (rows.isEmpty()) {
        TheAlert::show(Language::text("wjb_selectweed"));
        return;
    }
    const auto channel = value(product, "ota").toString();
    const auto confirmAndSend = [=](bool needsConfirmation, const char *question) {
        const auto sendChanges = [=] {
            const auto &sendRows = editsOpenDays ? updateRmsta : updateRmsum;
            sendRows(channel, value(product, "productType").toString(), rows, saved);
        };
        if (needsConfirmation)
            TheAlert::confirmDefaultNo(Language::text(question), {saved.owner(), sendChanges});
        else
            sendChanges();
    };
    if (editsOpenDays) {
        const auto checkClosedDays = [=](const QVariantList &days) {
            confirmAndSend(wouldResumeStoppedRoomSales(days, typed), "online_closed_question");
        };
        return listRmsum(channel, value(product, "productCode").toString(), begin, end,
                         {saved.owner(), checkClosedDays});
    }
    std::array<QString, 7> roomsPerWeekday;
    for (const auto &row : rows)
        roomsPerWeekday[row.weekDay.toUInt() - 1] = row.setNum;
    confirmAndSend(hasZeroOnAnyWeekday(roomsPerWeekday, begin, end), "online_none_question");
}

} // namespace

WechatRmsumClient::WechatRmsumClient()
    : productListView(new ListView(
          {.source = [](const ListQuery &query,
                        const ListCallback &answer) { page(std::max(1, query.page), productsPerPage, answer); },
           .columns = {{"productCode", "code", 70},
                       {"productName", "online_product", 110},
                       {"roomDescript", "room_type", 110},
                       {.field = "ota",
                        .title = "online_channel_codes",
                        .width = 95,
                        .text = [](const QVariant &product) { return salesChannelNamesOfProduct(product, {}); }},
                       {.field = "otasText",
                        .title = "saleschannel",
                        .width = 130,
                        .text =
                            [this](const QVariant &product) { return salesChannelNamesOfProduct(product, channels); }},
                       {.field = "payMethod",
                        .title = "online_pay",
                        .width = 90,
                        .text = [this](const QVariant &product) { return payMethodName(product, paymentMethodCodes); }},
                       {.field = "modifyDate",
                        .title = "online_changed",
                        .width = 85,
                        .text =
                            [](const QVariant &product) {
                                const auto modifiedAt = value(product, "modifyDate").toLongLong();
                                return modifiedAt ? DateUtils::formatTimestamp(modifiedAt, isoDateFormat) : QString();
                            }}},
           .identity = "productCode",
           .pageSize = productsPerPage}))
    , title(new QLabel)
    , availabilityCalendar(new RPDatePad)
{
    setRefreshButtonEnabled(true);
    setStyleClass(title, "title");
    availabilityCalendar->setMinimumHeight(Theme::size(15 * 32)); // two lines for each week
    payMethodDescript("", "PM", "", {this, [this](const QList<CodeRuleDto> &found) {
                                         paymentMethodCodes = found;
                                         productListView->refilterLoadedRows();
                                     }});
    otaDescript("", {this, [this](const QList<MetaOtaDto> &found) {
                         channels = found;
                         productListView->refilterLoadedRows();
                     }});
    const auto noRowSelectedError = [](const QVariant &product) {
        return product.isValid() ? "" : "select_one_record";
    };
    const auto createWeekdayAvailabilityAction = [=, this](const char *caption, const char *icon,
                                                           WeekdaySetting setting) {
        return Action<QVariant>{.caption = caption,
                                .icon = icon,
                                .refusalReason = noRowSelectedError,
                                .execute = [=, this](const QVariant &product, const CompletionHandler &done) {
                                    openWeekdayAvailabilityForm(setting, product, done);
                                }};
    };
    auto *actions = new SelectedRowActions(productListView,
                                           {createWeekdayAvailabilityAction("online_rooms", "edit", RoomsForSale),
                                            createWeekdayAvailabilityAction("online_days", "calendar", OpenOrClosed),
                                            createReturnToHomeScreenAction()});
    connect(productListView->grid, &Grid::rowSelectionChanged, this, &WechatRmsumClient::fetchAndShowDailyAvailability);
    connect(actions, &ActionList::actionFinished, this, &WechatRmsumClient::fetchAndShowDailyAvailability);
    auto *calendarFrame = new QFrame;
    setStyleClass(calendarFrame, "card");
    Column{title, {makeScrollArea(availabilityCalendar), 1}}.attachTo(calendarFrame);
    Column{new ActionBar(actions), {Row{noMargin, {productListView, 2}, {calendarFrame, 1}}, 1}}.attachTo(this);
}

void WechatRmsumClient::opened()
{
    availabilityCalendar->setVisibleDays(DateUtils::bizDate.value().date(), 90);
    refresh();
    productListView->setFocus();
}

void WechatRmsumClient::refresh()
{
    productListView->reload();
    fetchAndShowDailyAvailability();
}

void WechatRmsumClient::fetchAndShowDailyAvailability()
{
    const auto product = productListView->grid->selectedItem();
    title->setText(product.isValid() ? onlineRoomProductTitle(product) : QString());
    availabilityCalendar->addPriceToDatePad({});
    latestAvailabilityRequest.discardPending();
    if (!product.isValid())
        return;
    const LookupScope lookupScope(this);
    listRmsum(value(product, "ota").toString(), value(product, "productCode").toString(),
              availabilityCalendar->startDate().startOfDay(), availabilityCalendar->lastDisplayedDay().startOfDay(),
              {this, latestAvailabilityRequest([this](const QVariantList &rows) {
                   availabilityCalendar->addPriceToDatePad(createAvailabilityCalendarEntries(rows));
               })});
}

void WechatRmsumClient::openWeekdayAvailabilityForm(WeekdaySetting setting, const QVariant &product,
                                                    const CompletionHandler &done)
{
    const bool editsOpenDays = setting == OpenOrClosed;
    const auto createWeekdayField = [editsOpenDays](int day) -> QList<FormField> {
        const auto name = QByteArray::number(day);
        if (editsOpenDays)
            return {{name, nullptr, new ChoiceBox({{"F", "quota_open"}, {"T", "quota_closed"}})}};
        return {{name, nullptr, new CusNumericStepper}};
    };
    auto *weekdays = new WeekdayForm(createWeekdayField);
    auto *name = new QLabel(onlineRoomProductTitle(product));
    auto *begin = new DateField, *end = new DateField;
    const auto updateWeekdays = [=] { weekdays->showDatesFrom(begin->selectedDate()); };
    auto *dialog = new FormDialog(
        editsOpenDays ? "online_days" : "online_rooms", QVariantMap(),
        {{"", "online_product", name, FieldRules{.takesWholeRow = true}},
         {"beginDate", "begin_date", begin,
          FieldRules{.check = required("begin_date_not_null"), .onEdited = updateWeekdays}},
         {"endDate", "end_date", end,
          FieldRules{.check = required("end_date_not_null"), .rangeStartField = {"beginDate"}}},
         {"", nullptr, weekdays, FieldRules{.takesWholeRow = true, .innerForm = weekdays->fields}}},
        [=](const QVariantMap &typed, const CompletionHandler &saved) {
            confirmAndSaveWeekdayAvailability(editsOpenDays, product, typed, saved);
        },
        TwoFieldsPerLine);
    const auto today = DateUtils::cutDateTime(DateUtils::serverTime());
    dialog->fields->show(QVariantMap{{"beginDate", today}, {"endDate", today}});
    updateWeekdays();
    dialog->open(done);
}
