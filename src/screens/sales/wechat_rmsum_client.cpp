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

using namespace WechatRmsumFacade; // the server's requests for rooms that are sold online, not only on WeChat

namespace {

constexpr int productsPerPage = 21;
constexpr int daysInAvailabilityCalendar = 90;

// What the user edits for each weekday: how many rooms can be sold, or whether the product is sold at all.
enum class WeekdaySetting { RoomsForSale, OpenOrClosed };

QString onlineRoomProductTitle(const QVariant &product)
{
    return value(product, "roomDescript").toString() + u' ' + value(product, "productName").toString();
}

void sendWeekdayAvailability(WeekdaySetting setting, const QVariant &product, const QList<RoomDailyDto> &records,
                             const CompletionHandler &saved)
{
    const auto &saveOpenOrClosed = updateRmsta, &saveNumberOfRooms = updateRmsum;
    const auto &sendRecords = setting == WeekdaySetting::OpenOrClosed ? saveOpenOrClosed : saveNumberOfRooms;
    // The records contain the code of the product.
    sendRecords(value(product, "ota").toString(), value(product, "productType").toString(), records, saved);
}

std::array<QString, 7> roomsForSaleByWeekday(const QList<RoomDailyDto> &records)
{
    std::array<QString, 7> rooms;
    for (const auto &record : records) {
        const auto weekday = record.weekDay.toUInt() - 1; // `weekDay` is "1" for Sunday, the first one in `rooms`
        rooms[weekday] = record.setNum;
    }
    return rooms;
}

// Saves the values of the weekdays. The form begins with 0 rooms or with open days, and the user may have overlooked
// such a value. So it first asks whether 0 rooms should be sold, or whether closed days should be opened.
void confirmAndSaveWeekdayAvailability(WeekdaySetting setting, const QVariant &product, const QVariantMap &typed,
                                       const CompletionHandler &saved)
{
    const auto begin = typed["beginDate"].toDateTime();
    const auto end = typed["endDate"].toDateTime();
    const bool changesSaleStop = setting == WeekdaySetting::OpenOrClosed;
    const auto records = weekdayAvailabilityRecordsToSave(product, begin, end, changesSaleStop, typed);
    const bool isNoWeekdayTicked = records.isEmpty();
    if (isNoWeekdayTicked) {
        TheAlert::show(Language::text("wjb_selectweed" /* "Select the weekdays." */));
        return; // the form stays open
    }
    const auto send = [=] { sendWeekdayAvailability(setting, product, records, saved); };
    if (setting == WeekdaySetting::RoomsForSale) {
        const bool isAnyDayWithoutRooms = hasZeroOnAnyWeekday(roomsForSaleByWeekday(records), begin, end);
        if (isAnyDayWithoutRooms)
            TheAlert::confirmDefaultNo(Language::text("online_none_question"), {saved.owner(), send});
        else
            send();
        return;
    }
    const auto sendUnlessClosedDaysReopen = [=](const QVariantList &days) {
        if (wouldResumeStoppedRoomSales(days, typed))
            TheAlert::confirmDefaultNo(Language::text("online_closed_question"), {saved.owner(), send});
        else
            send();
    };
    listRmsum(value(product, "ota").toString(), value(product, "productCode").toString(), begin, end,
              {saved.owner(), sendUnlessClosedDaysReopen});
}

QList<FormField> createWeekdaySettingField(WeekdaySetting setting, int weekday)
{
    const auto name = QByteArray::number(weekday);
    const ChoiceBox::Choices isClosedChoices{{"F", "quota_open"}, {"T", "quota_closed"}};
    if (setting == WeekdaySetting::OpenOrClosed)
        return {{name, noCaption, new ChoiceBox(isClosedChoices)}};
    return {{name, noCaption, new CusNumericStepper}};
}

void openWeekdayAvailabilityForm(WeekdaySetting setting, const QVariant &product, const CompletionHandler &done)
{
    auto *weekdays = new WeekdayForm([setting](int weekday) { return createWeekdaySettingField(setting, weekday); });
    auto *name = new QLabel(onlineRoomProductTitle(product));
    auto *begin = new DateField;
    auto *end = new DateField;
    const auto updateWeekdays = [=] { weekdays->showDatesFrom(begin->selectedDate()); };
    const auto today = DateUtils::cutDateTime(DateUtils::serverTime());
    auto *dialog = new FormDialog(
        setting == WeekdaySetting::OpenOrClosed ? "online_days" : "online_rooms",
        QVariantMap{{"beginDate", today}, {"endDate", today}},
        {{"", "online_product", name, FieldRules{.takesWholeRow = true}},
         {"beginDate", "begin_date", begin,
          FieldRules{.check = required("begin_date_not_null"), .onEdited = updateWeekdays}},
         {"endDate", "end_date", end,
          FieldRules{.check = required("end_date_not_null"), .rangeStartField = {"beginDate"}}},
         {"", noCaption, weekdays, FieldRules{.takesWholeRow = true, .innerForm = weekdays->fields}}},
        [=](const QVariantMap &typed, const CompletionHandler &saved) {
            confirmAndSaveWeekdayAvailability(setting, product, typed, saved);
        },
        TwoFieldsPerLine);
    updateWeekdays();
    dialog->open(done);
}

Action<QVariant> createWeekdayAvailabilityAction(const char *caption, const char *icon, WeekdaySetting setting)
{
    const auto noRowSelectedError = [](const QVariant &product) {
        return product.isValid() ? "" : "select_one_record";
    };
    const auto openForm = [setting](const QVariant &product, const CompletionHandler &done) {
        openWeekdayAvailabilityForm(setting, product, done);
    };
    return {.caption = caption, .icon = icon, .refusalReason = noRowSelectedError, .execute = openForm};
}

} // namespace

WechatRmsumClient::WechatRmsumClient()
    : productListView(createProductListView())
    , productTitle(new QLabel)
    , availabilityCalendar(new RPDatePad)
{
    setRefreshButtonEnabled(true);
    setStyleClass(productTitle, "title");
    constexpr int calendarRows = 15;      // up to 14 weeks, and the names of the weekdays
    constexpr int calendarRowHeight = 32; // enough for two lines of text
    availabilityCalendar->setMinimumHeight(Theme::size(calendarRows * calendarRowHeight));
    fetchPaymentMethodsAndChannels();
    auto *actions = new SelectedRowActions(
        productListView, {createWeekdayAvailabilityAction("online_rooms", "edit", WeekdaySetting::RoomsForSale),
                          createWeekdayAvailabilityAction("online_days", "calendar", WeekdaySetting::OpenOrClosed),
                          createReturnToHomeScreenAction()});
    connect(productListView->grid, &Grid::rowSelectionChanged, this, &WechatRmsumClient::fetchAndShowDailyAvailability);
    connect(actions, &ActionList::actionFinished, this, &WechatRmsumClient::fetchAndShowDailyAvailability);
    auto *calendarFrame = new QFrame;
    setStyleClass(calendarFrame, "card");
    Column{productTitle, {makeScrollArea(availabilityCalendar), 1}}.attachTo(calendarFrame);
    Column{new ActionBar(actions), {Row{noMargin, {productListView, 2}, {calendarFrame, 1}}, 1}}.attachTo(this);
}

ListView *WechatRmsumClient::createProductListView()
{
    const auto fetchPage = [](const ListQuery &query, const ListCallback &answer) {
        WechatRmsumFacade::page(query.page, productsPerPage, answer);
    };
    const auto channelCodes = [](const QVariant &product) {
        const QList<MetaOtaDto> noChannelNames; // without names, the text contains the codes
        return salesChannelNamesOfProduct(product, noChannelNames);
    };
    const auto channelNames = [this](const QVariant &product) { return salesChannelNamesOfProduct(product, channels); };
    const auto paymentMethod = [this](const QVariant &product) { return payMethodName(product, paymentMethodCodes); };
    const auto modificationDate = [](const QVariant &product) {
        const auto modifiedAt = value(product, "modifyDate").toLongLong();
        return modifiedAt ? DateUtils::formatTimestamp(modifiedAt, isoDateFormat) : QString();
    };
    return new ListView(
        {.source = fetchPage,
         .columns = {{"productCode", "code", 70},
                     {"productName", "online_product", 110},
                     {"roomDescript", "room_type", 110},
                     // OTA stands for "online travel agency", a kind of sales channel.
                     {.field = "ota", .title = "online_channel_codes", .width = 95, .text = channelCodes},
                     {.field = "otasText", .title = "saleschannel", .width = 130, .text = channelNames},
                     {.field = "payMethod", .title = "online_pay", .width = 90, .text = paymentMethod},
                     {.field = "modifyDate", .title = "online_changed", .width = 85, .text = modificationDate}},
         .identity = "productCode",
         .pageSize = productsPerPage});
}

// The list shows the codes until the names have arrived. Then refilterLoadedRows() shows the same rows with the names.
void WechatRmsumClient::fetchPaymentMethodsAndChannels()
{
    const auto showPaymentMethods = [this](const QList<CodeRuleDto> &found) {
        paymentMethodCodes = found;
        productListView->refilterLoadedRows();
    };
    const auto showChannels = [this](const QList<MetaOtaDto> &found) {
        channels = found;
        productListView->refilterLoadedRows();
    };
    constexpr auto paymentMethods = "PM", any = "", allChannels = ""; // what the server should return
    payMethodDescript(any, paymentMethods, any, {this, showPaymentMethods});
    otaDescript(allChannels, {this, showChannels});
}

void WechatRmsumClient::opened()
{
    availabilityCalendar->setVisibleDays(DateUtils::bizDate.value().date(), daysInAvailabilityCalendar);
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
    productTitle->setText(product.isValid() ? onlineRoomProductTitle(product) : QString());
    const QList<RPVo> noTexts;
    availabilityCalendar->addPriceToDatePad(noTexts); // replaces the previous texts
    latestAvailabilityRequest.discardPending();
    if (!product.isValid())
        return;
    const LookupScope lookupScope(this);
    // The calendar is made for prices, but here it shows numbers of rooms.
    const auto showAvailability = [this](const QVariantList &rows) {
        availabilityCalendar->addPriceToDatePad(createAvailabilityCalendarEntries(rows));
    };
    listRmsum(value(product, "ota").toString(), value(product, "productCode").toString(),
              availabilityCalendar->startDate().startOfDay(), availabilityCalendar->lastDisplayedDay().startOfDay(),
              {this, latestAvailabilityRequest(showAvailability)});
}
