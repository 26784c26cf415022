#include "screens/sales/market_activity_quota_client.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/room/room_inventory_service.h"
#include "hotel/sales/market_activity_service.h"
#include "screens/sales/quota_log.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/dates/weekday_form.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLabel>

using namespace MarketActivityFacadeService;

// A quota is the number of rooms that can be sold each day in a marketing activity. The hotel has quotas for a single
// activity and for a group of activities. This struct contains what differs between them.
struct QuotaKindDefinition
{
    QByteArray begin, end; // names of the record's fields for the first and the last day
    bool hasPriceRules;
    std::function<void(const MarketActivity &activity, const ListCallback &answer)> fetchQuotas;
    std::function<void(const MarketActivity &activity, const Callback<QVariantList> &days)> fetchDailyQuotas;
    void (*save)(const MarketActivity &activity, const QVariantList &quotas, const Callback<> &saved);
};

namespace {

const QuotaKindDefinition singleActivityQuotaKindDefinition{
    .begin = "activityBeginDatetime",
    .end = "activityEndDatetime",
    .hasPriceRules = true,
    .fetchQuotas = findHotelLimits,
    .fetchDailyQuotas = findHotelLimitsDetail,
    .save = [](const MarketActivity &activity, const QVariantList &quotas, const Callback<> &saved) {
        auto records = toRecords<MarketActivityHotelLimit>(quotas);
        for (auto &record : records)
            record.activityCode = activity.code;
        saveOrUpdateHotelLimits(records, {}, {}, saved);
    }};
const QuotaKindDefinition activityGroupQuotaKindDefinition{
    .begin = "beginDatetime",
    .end = "endDatetime",
    .hasPriceRules = false,
    .fetchQuotas = findGroupLimits,
    .fetchDailyQuotas = findGroupLimitsDetail,
    .save = [](const MarketActivity &activity, const QVariantList &quotas, const Callback<> &saved) {
        auto records = toRecords<MarketActivityCodegroupLimit>(quotas);
        for (auto &record : records)
            record.codeGroup = activity.codeGroup;
        saveOrUpdateGroupLimits(records, saved);
    }};

const ChoiceBox::Choices openOrClosedChoices{{"T", "quota_open"}, {"F", "quota_closed"}};
const ChoiceBox::Choices rangeOrDatesChoices{{"range", "quota_by_range"}, {"dates", "quota_by_dates"}};

QByteArray weekdayFieldName(int day, const char *end) { return "w" + QByteArray::number(day) + end; }

bool hasOpenDayWithoutRooms(const QVariantMap &weekdays)
{
    for (int day = 0; day < 7; ++day)
        if (weekdays[weekdayFieldName(day, "Open")] == QVariant("T") &&
            weekdays[weekdayFieldName(day, "Num")].toInt() == 0)
            return true;
    return false;
}

} // namespace

MktHotelLimit::MktHotelLimit()
    : MarketActivityQuotaClient(singleActivityQuotaKindDefinition)
{}

MktGroupLimit::MktGroupLimit()
    : MarketActivityQuotaClient(activityGroupQuotaKindDefinition)
{}

MarketActivityQuotaClient::MarketActivityQuotaClient(const QuotaKindDefinition &quotaKind)
    : quotaKind(quotaKind)
    , title(new QLabel)
    , quotaListView(new ListView(
          {.source = [this, &quotaKind](const ListCallback &answer) { quotaKind.fetchQuotas(marketActivity, answer); },
           .columns = {}}))
    , roomTypeFilterInput(new SuggestDataInput(
          SuggestCodeDescript, [this](const SuggestedRecordsCallback &answer) { fetchRoomTypesWithQuota(answer); }))
    , quotaCalendar(new DatePad)
{
    setRefreshButtonEnabled(true);
    title->setWordWrap(true);
    QList<Action<QVariant>> quotaListActions{
        createAddAction([this](const CompletionHandler &done) { openQuotaForm({}, done); }),
        createModifyAction(
            [this](const QVariant &quota, const CompletionHandler &done) { openQuotaForm(quota, done); })};
    if (quotaKind.hasPriceRules)
        quotaListActions << Action<QVariant>{
            .caption = "log", .icon = "history", .execute = [this] { openQuotaLog(marketActivity); }};
    quotaListActions << Action<QVariant>{
        .caption = "back_label", .icon = "back", .execute = [] { Views::openClient(StaticConst::CLIENT_MKT_HOTEL); }};
    callNowAndOnLanguageChange(this, [this] {
        quotaListView->grid->setColumns(createQuotaListColumns(this->quotaKind.begin, this->quotaKind.end, "MM/DD"));
    });
    auto *actions = new SelectedRowActions(quotaListView, quotaListActions, "modify_label");
    connect(actions, &ActionList::actionFinished, this, &MarketActivityQuotaClient::refresh);
    connect(roomTypeFilterInput, &SuggestDataInput::textChanged, this, &MarketActivityQuotaClient::showDailyQuotas);
    Column{Row{noMargin, {title, 1}, new ActionBar(actions)},
           {quotaListView, 2},
           Row{noMargin, "room_type", roomTypeFilterInput, stretch},
           {quotaCalendar, 3}}
        .attachTo(this);
}

void MarketActivityQuotaClient::dealWithData(const QVariant &data)
{
    if (data.isValid())
        marketActivity = toRecord<MarketActivity>(data);
}

void MarketActivityQuotaClient::opened()
{
    title->setText(QStringList{marketActivity.descript, marketActivity.remark}.join(u'\n').trimmed());
    quotaCalendar->setDisplayedMonth(std::max(marketActivity.beginDatetime.date(), DateUtils::bizDate.value().date()));
    allowedRoomCountRange = {};
    selectablePriceRules.clear();
    RoomFacadeService::countRoomNoHessian({contextWhileOpen(), [this](Num rooms) {
                                               allowedRoomCountRange =
                                                   RoomQuotaLimits::forActivity(int(rooms.orZero()), marketActivity);
                                           }});
    if (quotaKind.hasPriceRules)
        listMktactHotelLimitConfig(
            marketActivity, {contextWhileOpen(), [this](const QVariantList &found) { selectablePriceRules = found; }});
    refresh();
    quotaListView->setFocus();
}

void MarketActivityQuotaClient::closed()
{
    quotaListView->clear();
    dayQuotas.clear();
    roomTypeFilterInput->setText({});
    showDailyQuotas();
}

void MarketActivityQuotaClient::refresh()
{
    quotaListView->reload();
    quotaKind.fetchDailyQuotas(marketActivity,
                               {contextWhileOpen(), [this](const QVariantList &days) {
                                    dayQuotas = days;
                                    roomTypeFilterInput->invalidateSuggestedRecords();
                                    // Selects the first room type that has a quota.
                                    if (roomTypeFilterInput->text().isEmpty())
                                        for (const auto &day : days)
                                            for (const auto &[type, text] : toMap(day).asKeyValueRange())
                                                if (roomTypeFilterInput->text().isEmpty() &&
                                                    QuotaDay::parseServerText(text.toString()))
                                                    roomTypeFilterInput->setText(type);
                                    showDailyQuotas();
                                }});
}

void MarketActivityQuotaClient::fetchRoomTypesWithQuota(const SuggestedRecordsCallback &answer)
{
    const auto offerRoomTypesOfActivity = [this, answer](QVariantList types) {
        types.removeIf([this](const QVariant &type) {
            const auto code = value(type, "code").toString().toLatin1();
            return std::ranges::none_of(dayQuotas, [&](const QVariant &day) {
                return QuotaDay::parseServerText(value(day, code).toString()).has_value();
            });
        });
        answer(types);
    };
    FCommonFacadeService::listBySyslistMeta.forHotel({Num(), Num()})("list_rmtype_f", {},
                                                                     {this, offerRoomTypesOfActivity});
}

void MarketActivityQuotaClient::showDailyQuotas()
{
    QHash<QDate, DayText> texts;
    auto date = marketActivity.beginDatetime.date(); // `dayQuotas` has one row per day, starting here
    for (const auto &day : std::as_const(dayQuotas)) {
        if (const auto quota = QuotaDay::parseServerText(value(day, roomTypeFilterInput->text().toLatin1()).toString()))
            texts[date] = {quota->soldAndTotalText(), quota->isOpen ? QColor() : Theme::colour(Theme::Error)};
        date = date.addDays(1);
    }
    quotaCalendar->setDayTexts(texts);
}

// Creates a row for each weekday, with its number of rooms and its price rule.
WeekdayForm *MarketActivityQuotaClient::createWeekdayQuotaForm(const QVariantMap &weekdayValues) const
{
    const auto validateRoomCount = [quotaBounds = allowedRoomCountRange](const QVariant &rooms) {
        return quotaBounds.contains(rooms.toDouble())
                   ? QString()
                   : Language::text("quota_beyond_rooms", quotaBounds.lower, quotaBounds.upper);
    };
    const auto createWeekdayFields = [&](int day) {
        QList<FormField> fields;
        if (quotaKind.hasPriceRules) {
            auto *priceRuleBox = new ChoiceBox(ChoiceBox::Choices{{"", "quota_no_rule"}});
            const auto addPriceRule = [priceRuleBox](const QString &text) {
                if (priceRuleBox->findData(text) < 0)
                    priceRuleBox->addItem(QString(text).remove(u'|'), text);
            };
            for (const auto &config : std::as_const(selectablePriceRules))
                addPriceRule(QuotaFormData::encodePriceRule(config, "operation", "value"));
            // Also adds the rule that the quota has now, because the hotel group may no longer offer it.
            addPriceRule(value(weekdayValues, weekdayFieldName(day, "")).toString());
            fields << FormField{weekdayFieldName(day, ""), nullptr, priceRuleBox};
        }
        return fields << FormField{weekdayFieldName(day, "Num"), nullptr, new CusNumericStepper,
                                   FieldRules{.check = validateRoomCount}}
                      << FormField{weekdayFieldName(day, "Open"), nullptr, new ChoiceBox(openOrClosedChoices)};
    };
    return new WeekdayForm(createWeekdayFields, {.firstRowWeekday = 1});
}

void MarketActivityQuotaClient::openQuotaForm(const QVariant &quota, const CompletionHandler &done)
{
    const auto weekdayValues = quota.isValid() ? QuotaFormData::weekdayValuesFromQuota(quota) : QVariantMap();
    auto *weekdays = this->createWeekdayQuotaForm(weekdayValues);
    auto *periodModeBox = new ChoiceBox(rangeOrDatesChoices);
    auto *datesInput = new QLineEdit;
    datesInput->setPlaceholderText(Language::text("quota_dates_hint"));
    auto *begin = new DateField, *end = new DateField;
    const auto isModeSelectedRule = [](const char *mode) {
        return [=](const FieldTable &form) { return form.text("mode") == QLatin1String(mode); };
    };
    const auto enableWeekdaysInPeriod = [=] {
        if (periodModeBox->value() == u"range")
            weekdays->setAvailableDays(begin->selectedDate().date(), end->selectedDate().date());
        else
            weekdays->setAvailableDays(parseQuotaDates(datesInput->text()).value_or(QList<QDate>()));
    };
    const auto activityEnd = marketActivity.endDatetime.date();
    const auto validateDayInActivity = [=](const QDate &day) {
        return day <= activityEnd
                   ? QString()
                   : Language::text("quota_beyond_activity", DateUtils::formatDate(activityEnd.startOfDay()));
    };
    const auto validateDates = [=](const QVariant &text) {
        const auto days = parseQuotaDates(text.toString());
        return days ? validateDayInActivity(*std::ranges::max_element(*days))
                    : Language::text("quota_dates_wrong", Language::text("quota_dates_hint"));
    };
    const auto validateLastDay = [=](const QVariant &day) {
        return day.toDateTime().isValid() ? validateDayInActivity(day.toDate()) : QStringLiteral("end_date_not_null");
    };
    auto *dialog = new FormDialog(
        quotaKind.hasPriceRules ? "quota_of_hotel" : "quota_of_group", QVariantMap(),
        {{"mode", "quota_period", periodModeBox, FieldRules{.onEdited = enableWeekdaysInPeriod}},
         {"begin", "begin_date", begin,
          FieldRules{.check = required("begin_date_not_null"),
                     .onEdited = enableWeekdaysInPeriod,
                     .isShown = isModeSelectedRule("range")}},
         {"end", "end_date", end,
          FieldRules{.check = validateLastDay,
                     .rangeStartField = {"begin"},
                     .onEdited = enableWeekdaysInPeriod,
                     .isShown = isModeSelectedRule("range")}},
         {"dates", "quota_by_dates", datesInput,
          FieldRules{.check = validateDates,
                     .onEdited = enableWeekdaysInPeriod,
                     .takesWholeRow = true,
                     .isShown = isModeSelectedRule("dates")}},
         {"rmtypes", "rates_room_types",
          new SuggestDataInput(SuggestMultRoomType, createServerListSource("list_rmtype_f")),
          FieldRules{.check = required("choise_house_type"), .takesWholeRow = true}},
         {"", nullptr, weekdays, FieldRules{.takesWholeRow = true, .innerForm = weekdays->fields}}},
        [=, this](const QVariantMap &typed, const CompletionHandler &saved) {
            QuotaFormData input{typed["rmtypes"].toString(), {}, typed};
            if (typed["mode"] == QVariant("range"))
                input.periods = {{typed["begin"].toDate(), typed["end"].toDate()}};
            else
                for (const auto &day : parseQuotaDates(typed["dates"].toString()).value_or(QList<QDate>()))
                    input.periods.append({day, day});
            const auto quotaRecords = input.toRecords(quotaKind.begin, quotaKind.end);
            if (quotaRecords.isEmpty()) {
                TheAlert::show(Language::text("wjb_selectweed"));
                return;
            }
            const auto sendQuotas = [=, this] { quotaKind.save(marketActivity, quotaRecords, saved); };
            if (hasOpenDayWithoutRooms(typed))
                TheAlert::confirmDefaultNo(Language::text("online_none_question"), {saved.owner(), sendQuotas});
            else
                sendQuotas();
        },
        TwoFieldsPerLine);
    const auto firstDay =
        quota.isValid() ? value(quota, quotaKind.begin) : DateUtils::cutDateTime(marketActivity.beginDatetime);
    const auto lastDay =
        quota.isValid() ? value(quota, quotaKind.end) : DateUtils::cutDateTime(marketActivity.endDatetime);
    dialog->fields->show(QVariantMap{
        {"mode", "range"}, {"begin", firstDay}, {"end", lastDay}, {"rmtypes", value(quota, "rmtypes").toString()}});
    enableWeekdaysInPeriod();
    if (quota.isValid())
        weekdays->show(weekdayValues);
    dialog->open(done);
}
