#include "screens/sales/mkt_limit_client.h"

#include "app/records/list_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/room/room_inventory_service.h"
#include "hotel/sales/market_activity_service.h"
#include "screens/sales/quota_log.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/dates/weekday_rows.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLabel>

using namespace MarketActivityFacadeService;

// A quota is the number of rooms that can be sold each day in a marketing activity. The hotel has quotas for a single
// activity and for a group of activities. This struct contains what differs between them.
struct QuotaKind
{
    QByteArray begin, end; // names of the record's fields for the first and the last day
    bool hasRules;
    void (*find)(const MarketActivity &activity, const ListCallback &answer);
    void (*findDays)(const MarketActivity &activity, const Callback<QVariantList> &days);
    void (*save)(const MarketActivity &activity, const QVariantList &quotas, const Callback<> &saved);
};

namespace {

const QuotaKind hotelQuotaKind{
    "activityBeginDatetime",
    "activityEndDatetime",
    true,
    [](const MarketActivity &activity, const ListCallback &answer) { findHotelLimits({}, activity, answer); },
    [](const MarketActivity &activity, const Callback<QVariantList> &days) {
        findHotelLimitsDetail({}, activity, days);
    },
    [](const MarketActivity &activity, const QVariantList &quotas, const Callback<> &saved) {
        auto records = toRecords<MarketActivityHotelLimit>(quotas);
        for (auto &record : records)
            record.activityCode = activity.code;
        saveOrUpdateHotelLimits(records, {}, {}, saved);
    }};
const QuotaKind groupQuotaKind{
    "beginDatetime",
    "endDatetime",
    false,
    [](const MarketActivity &activity, const ListCallback &answer) { findGroupLimits({}, activity, answer); },
    [](const MarketActivity &activity, const Callback<QVariantList> &days) {
        findGroupLimitsDetail({}, activity, days);
    },
    [](const MarketActivity &activity, const QVariantList &quotas, const Callback<> &saved) {
        auto records = toRecords<MarketActivityCodegroupLimit>(quotas);
        for (auto &record : records)
            record.codeGroup = activity.codeGroup;
        saveOrUpdateGroupLimits(records, saved);
    }};

const ChoiceBox::Choices openOrClosed{{"T", "quota_open"}, {"F", "quota_closed"}};
const ChoiceBox::Choices modes{{"range", "quota_by_range"}, {"dates", "quota_by_dates"}};

QByteArray weekdayField(int day, const char *end) { return "w" + QByteArray::number(day) + end; }

bool hasOpenDayWithoutRooms(const QVariantMap &weekdays)
{
    for (int day = 0; day < 7; ++day)
        if (weekdays[weekdayField(day, "Open")] == QVariant("T") && weekdays[weekdayField(day, "Num")].toInt() == 0)
            return true;
    return false;
}

} // namespace

MktHotelLimit::MktHotelLimit()
    : MktLimitClient(hotelQuotaKind)
{}

MktGroupLimit::MktGroupLimit()
    : MktLimitClient(groupQuotaKind)
{}

MktLimitClient::MktLimitClient(const QuotaKind &kind)
    : kind(kind)
    , title(new QLabel)
    , quotas(new ListView(
          {.source = [this, &kind](const ListQuery &, const ListCallback &answer) { kind.find(activity, answer); },
           .columns = {}}))
    , rmtype(
          new SuggestDataInput(SuggestCodeDescript, [this](const SuggestCallback &answer) { listRoomTypes(answer); }))
    , monthView(new DatePad)
{
    setRefreshEnable(true);
    title->setWordWrap(true);
    QList<Action<QVariant>> table{
        {.caption = "add_label",
         .icon = "add",
         .call = [this](const QVariant &, const CompletionHandler &done) { edit({}, done); }},
        {.caption = "modify_label",
         .icon = "edit",
         .isEnabled = &QVariant::isValid,
         .call = [this](const QVariant &quota, const CompletionHandler &done) { edit(quota, done); }}};
    if (kind.hasRules)
        table << Action<QVariant>{
            .caption = "log", .icon = "history", .call = [this](const QVariant &, const CompletionHandler &) {
                openQuotaLog(activity);
            }};
    table << Action<QVariant>{
        .caption = "back_label", .icon = "back", .call = [](const QVariant &, const CompletionHandler &) {
            Views::openClient(StaticConst::CLIENT_MKT_HOTEL);
        }};
    followLanguage(this, [this] { quotas->grid->setColumns(quotaColumns(this->kind.begin, this->kind.end, "MM/DD")); });
    auto *actions = new ListActions(quotas, table, "modify_label");
    connect(actions, &ActionList::done, this, &MktLimitClient::refresh);
    connect(rmtype, &SuggestDataInput::textChanged, this, &MktLimitClient::showDays);
    Column{Row{noMargin, {title, 1}, new ActionBar(actions)},
           {quotas, 2},
           Row{noMargin, "room_type", rmtype, stretch},
           {monthView, 3}}
        .attachTo(this);
}

void MktLimitClient::dealWithData(const QVariant &data)
{
    if (data.isValid())
        activity = toRecord<MarketActivity>(data);
}

void MktLimitClient::opened()
{
    title->setText(QStringList{activity.descript, activity.remark}.join(u'\n').trimmed());
    monthView->setDisplayedMonth(std::max(activity.beginDatetime.date(), DateUtils::bizDate.value().date()));
    bounds = {};
    rules.clear();
    RoomFacadeService::countRoomNoHessian(
        {}, {openContext(), [this](Num rooms) { bounds = QuotaBounds::of(int(rooms.orZero()), activity); }});
    if (kind.hasRules)
        listMktactHotelLimitConfig(activity, {openContext(), [this](const QVariantList &found) { rules = found; }});
    refresh();
    quotas->setFocus();
}

void MktLimitClient::closed()
{
    quotas->clear();
    dayQuotas.clear();
    rmtype->setText({});
    showDays();
}

void MktLimitClient::refresh()
{
    quotas->reload();
    kind.findDays(activity, {openContext(), [this](const QVariantList &days) {
                                 dayQuotas = days;
                                 rmtype->invalidateSuggestDatas();
                                 // Selects the first room type that has a quota.
                                 if (rmtype->text().isEmpty())
                                     for (const auto &day : days)
                                         for (const auto &[type, text] : toMap(day).asKeyValueRange())
                                             if (rmtype->text().isEmpty() && QuotaDay::parse(text.toString()))
                                                 rmtype->setText(type);
                                 showDays();
                             }});
}

// Offers only room types with a quota.
void MktLimitClient::listRoomTypes(const SuggestCallback &answer)
{
    const auto offerRoomTypes = [this, answer](QVariantList types) {
        types.removeIf([this](const QVariant &type) {
            const auto code = value(type, "code").toString().toLatin1();
            return std::ranges::none_of(dayQuotas, [&](const QVariant &day) {
                return QuotaDay::parse(value(day, code).toString()).has_value();
            });
        });
        answer(types);
    };
    FCommonFacadeService::listBySyslistMeta({Num(), Num()}, "list_rmtype_f", {}, {this, offerRoomTypes});
}

void MktLimitClient::showDays()
{
    QHash<QDate, DayText> texts;
    auto date = activity.beginDatetime.date(); // `dayQuotas` has one row per day, starting here
    for (const auto &day : std::as_const(dayQuotas)) {
        if (const auto quota = QuotaDay::parse(value(day, rmtype->text().toLatin1()).toString()))
            texts[date] = {quota->soldText(), quota->isOpen ? QColor() : Theme::colour(Theme::Error)};
        date = date.addDays(1);
    }
    monthView->setTexts(texts);
}

// Creates a row for each weekday, with its number of rooms and its price rule.
WeekdayRows *MktLimitClient::createWeekdayRows(const QVariantMap &weekdayValues) const
{
    const auto roomCountError = [bounds = bounds](const QVariant &rooms) {
        return bounds.contains(rooms.toDouble())
                   ? QString()
                   : LanguageUtil::getMessage(Language::text("quota_beyond_rooms"), bounds.lower, bounds.upper);
    };
    const auto createWeekdayFields = [&](int day) {
        QList<FormField> fields;
        if (kind.hasRules) {
            auto *rule = new ChoiceBox(ChoiceBox::Choices{{"", "quota_no_rule"}});
            const auto addRule = [rule](const QString &text) {
                if (rule->findData(text) < 0)
                    rule->addItem(QString(text).remove(u'|'), text);
            };
            for (const auto &config : std::as_const(rules))
                addRule(QuotaInput::priceRule(config, "operation", "value"));
            // The group may no longer offer the rule of this quota.
            addRule(value(weekdayValues, weekdayField(day, "")).toString());
            fields << FormField{weekdayField(day, ""), nullptr, rule};
        }
        return fields << FormField{weekdayField(day, "Num"), nullptr, new CusNumericStepper,
                                   FieldRules{.check = roomCountError}}
                      << FormField{weekdayField(day, "Open"), nullptr, new ChoiceBox(openOrClosed)};
    };
    return new WeekdayRows(createWeekdayFields, {.first = 1});
}

void MktLimitClient::edit(const QVariant &quota, const CompletionHandler &done)
{
    const auto weekdayValues = quota.isValid() ? QuotaInput::toWeekdays(quota) : QVariantMap();
    auto *weekdays = this->createWeekdayRows(weekdayValues);
    auto *mode = new ChoiceBox(modes);
    auto *dates = new QLineEdit;
    dates->setPlaceholderText(Language::text("quota_dates_hint"));
    auto *begin = new DateField, *end = new DateField;
    const auto isMode = [](const char *mode) {
        return [=](const FieldTable &form) { return form.text("mode") == QLatin1String(mode); };
    };
    const auto enableWeekdays = [=] {
        if (mode->value() == u"range")
            weekdays->setAvailableDays(begin->selectedDate().date(), end->selectedDate().date());
        else
            weekdays->setAvailableDays(parseQuotaDates(dates->text()).value_or(QList<QDate>()));
    };
    const auto activityEnd = activity.endDatetime.date();
    const auto activityEndError = [=](const QDate &day) {
        return day <= activityEnd ? QString()
                                  : LanguageUtil::getMessage(Language::text("quota_beyond_activity"),
                                                             DateUtils::formatDate(activityEnd.startOfDay()));
    };
    const auto datesError = [=](const QVariant &text) {
        const auto days = parseQuotaDates(text.toString());
        return days ? activityEndError(*std::ranges::max_element(*days))
                    : LanguageUtil::getMessage(Language::text("quota_dates_wrong"), Language::text("quota_dates_hint"));
    };
    const auto endError = [=](const QVariant &day) {
        return day.toDateTime().isValid() ? activityEndError(day.toDate()) : QStringLiteral("end_date_not_null");
    };
    auto *dialog = new FormDialog(
        kind.hasRules ? "quota_of_hotel" : "quota_of_group", QVariantMap(),
        {{"mode", "quota_period", mode, FieldRules{.onEdited = enableWeekdays}},
         {"begin", "begin_date", begin,
          FieldRules{.check = required("begin_date_not_null"), .onEdited = enableWeekdays, .isShown = isMode("range")}},
         {"end", "end_date", end,
          FieldRules{
              .check = endError, .rangeBegin = {"begin"}, .onEdited = enableWeekdays, .isShown = isMode("range")}},
         {"dates", "quota_by_dates", dates,
          FieldRules{.check = datesError, .onEdited = enableWeekdays, .wide = true, .isShown = isMode("dates")}},
         {"rmtypes", "rates_room_types", new SuggestDataInput(SuggestMultRoomType, serverList("list_rmtype_f")),
          FieldRules{.check = required("choise_house_type"), .wide = true}},
         {"", nullptr, weekdays, FieldRules{.wide = true, .innerForm = weekdays->fields}}},
        [=, this](const QVariantMap &typed, const CompletionHandler &saved) {
            QuotaInput input{typed["rmtypes"].toString(), {}, typed};
            if (typed["mode"] == QVariant("range"))
                input.periods = {{typed["begin"].toDate(), typed["end"].toDate()}};
            else
                for (const auto &day : parseQuotaDates(typed["dates"].toString()).value_or(QList<QDate>()))
                    input.periods.append({day, day});
            const auto records = input.toRecords(kind.begin, kind.end);
            if (records.isEmpty())
                return void(TheAlert::show(Language::text("wjb_selectweed")));
            const auto send = [=, this] { kind.save(activity, records, saved); };
            if (hasOpenDayWithoutRooms(typed))
                TheAlert::confirmDefaultNo(Language::text("online_none_question"), {saved.owner(), send});
            else
                send();
        },
        2);
    const auto firstDay = quota.isValid() ? value(quota, kind.begin) : DateUtils::cutDateTime(activity.beginDatetime);
    const auto lastDay = quota.isValid() ? value(quota, kind.end) : DateUtils::cutDateTime(activity.endDatetime);
    dialog->fields->show(QVariantMap{
        {"mode", "range"}, {"begin", firstDay}, {"end", lastDay}, {"rmtypes", value(quota, "rmtypes").toString()}});
    enableWeekdays();
    if (quota.isValid())
        weekdays->show(weekdayValues);
    dialog->open(done);
}
