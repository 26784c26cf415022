/*
 * Shows and edits the daily room quotas of a marketing activity or an activity group. Both kinds
 * share one client, which takes their differences from a QuotaKindDefinition. dealWithData()
 * stores the activity; opened() then resets what belonged to the previous one and requests the
 * room limits, the price rules and, through refresh(), the quotas. The calendar is drawn from the
 * daily rows and the room type in the filter, so a change of either one redraws it. The form's
 * values become records in saveQuota() and go to the server through the definition's save
 * function, and a finished action calls refresh() again.
 */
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

using namespace MarketActivityFacadeService; // the server's requests for marketing activities

// A quota is the number of rooms that can be sold each day in a marketing activity. The hotel has quotas for a single
// activity and for a group of activities. This struct contains what differs between them. The server's methods call a
// quota "limit".
struct QuotaKindDefinition
{
    const char *formTitle;
    QByteArray beginField, endField; // the record's fields with the first and the last day
    // Price rules need both a request in opened() and a box for each weekday in the form; this one
    // flag controls both. The other decides whether there is a log action.
    bool hasPriceRules, hasLog;
    // The rows fill the list and are also what the form edits, so they must contain `beginField`,
    // `endField` and "rmtypes".
    std::function<void(const MarketActivity &activity, const ListCallback &answer)> fetchQuotas;
    // The rows must come in date order and without gaps, because showDailyQuotas() works out each
    // date from the position of the row.
    std::function<void(const MarketActivity &activity, const Callback<QVariantList> &days)> fetchDailyQuotas;
    // This is a plain function pointer, so a lambda given here can't capture anything. The
    // activity therefore has to be an argument.
    void (*save)(const MarketActivity &activity, const QVariantList &quotas, const Callback<> &saved);
};

namespace {

// Each client keeps a reference to its definition and doesn't copy it, so a definition must
// outlive the client. At namespace scope it does.
const QuotaKindDefinition singleActivityQuotaKindDefinition{
    .formTitle = "quota_of_hotel",
    .beginField = "activityBeginDatetime",
    .endField = "activityEndDatetime",
    .hasPriceRules = true,
    .hasLog = true,
    .fetchQuotas = findHotelLimits,
    .fetchDailyQuotas = findHotelLimitsDetail,
    .save = [](const MarketActivity &activity, const QVariantList &quotas, const Callback<> &saved) {
        // QuotaFormData isn't told which activity the quotas are for, so the code is filled in
        // here, on every record, before they are sent.
        auto records = toRecords<MarketActivityHotelLimit>(quotas);
        for (auto &record : records)
            record.activityCode = activity.code;
        const QVariant alwaysNull;
        saveOrUpdateHotelLimits(records, alwaysNull, alwaysNull, saved);
    }};

const QuotaKindDefinition activityGroupQuotaKindDefinition{
    .formTitle = "quota_of_group",
    .beginField = "beginDatetime",
    .endField = "endDatetime",
    .hasPriceRules = false,
    .hasLog = false,
    .fetchQuotas = findGroupLimits,
    .fetchDailyQuotas = findGroupLimitsDetail,
    .save = [](const MarketActivity &activity, const QVariantList &quotas, const Callback<> &saved) {
        // The quotas of a group belong to its `codeGroup`, not to the code of a single activity.
        auto records = toRecords<MarketActivityCodegroupLimit>(quotas);
        for (auto &record : records)
            record.codeGroup = activity.codeGroup;
        saveOrUpdateGroupLimits(records, saved);
    }};

// The first text of each pair is the value in the form's data. hasOpenWeekdayWithoutRooms()
// compares with "T", so the two must change together.
const ChoiceBox::Choices openOrClosedChoices{{"T", "quota_open"}, {"F", "quota_closed"}};
// The user enters either the first and the last day of a period, or a list of single days.
constexpr QLatin1String rangeMode{"range"}, datesMode{"dates"};
// The mode matters only inside the form. quotaPeriodsToSave() turns both modes into the same kind
// of list.
const ChoiceBox::Choices periodModeChoices{{rangeMode, "quota_by_range"}, {datesMode, "quota_by_dates"}};
bool isRangeMode(const FieldTable &form) { return form.text("mode") == rangeMode; }
bool isDatesMode(const FieldTable &form) { return form.text("mode") == datesMode; }

// Names of the form's fields for a weekday; 0 is Sunday. QuotaFormData explains them.
QByteArray priceRuleField(int weekday) { return "w" + QByteArray::number(weekday); }
// For weekday 1, the three names are "w1", "w1Num" and "w1Open". The form's fields, the present
// values and the typed values are all looked up by these names.
QByteArray roomCountField(int weekday) { return priceRuleField(weekday) + "Num"; }
QByteArray openOrClosedField(int weekday) { return priceRuleField(weekday) + "Open"; }

// Ignores unticked weekdays, because `typed` doesn't contain their fields.
bool hasOpenWeekdayWithoutRooms(const QVariantMap &typed)
{
    for (int weekday = 0; weekday < 7; ++weekday) {
        const bool isOpen = typed[openOrClosedField(weekday)] == QVariant("T");
        // toInt() also returns 0 for a missing value or one that it can't convert, so these count
        // as no rooms too.
        if (isOpen && typed[roomCountField(weekday)].toInt() == 0)
            return true;
    }
    return false;
}

// In dates mode, "2026-05-01|2026-05-08" gives two periods, one from May 1 to May 1 and one from
// May 8 to May 8. In range mode there is exactly one period.
QList<std::pair<QDate, QDate>> quotaPeriodsToSave(const QVariantMap &typed)
{
    if (typed["mode"] == QVariant(rangeMode))
        return {{typed["begin"].toDate(), typed["end"].toDate()}};
    QList<std::pair<QDate, QDate>> singleDays; // a single day is saved as a period that begins and ends on it
    // A text that can't be parsed gives no periods here. The field's check, quotaDatesError(), is
    // what reports it to the user.
    for (const auto &day : parseQuotaDates(typed["dates"].toString()).value_or(QList<QDate>()))
        singleDays.append({day, day});
    return singleDays;
}

// An empty result means that there is no error. The last day of the activity itself is allowed: if
// it ends on May 31, May 31 passes and June 1 gives the message.
QString quotaAfterActivityError(const QDate &lastDay, const QDate &activityEnd)
{
    if (lastDay <= activityEnd)
        return {};
    return Language::text("quota_beyond_activity", DateUtils::formatDate(activityEnd.startOfDay()));
}

QString lastQuotaDayError(const QVariant &day, const QDate &activityEnd)
{
    // This has to come first. An invalid QDate is less than every valid one, so the comparison
    // with the end of the activity would accept a missing day.
    if (!day.toDateTime().isValid())
        return QStringLiteral("end_date_not_null");
    return quotaAfterActivityError(day.toDate(), activityEnd);
}

// Checks a list of days such as "2026-05-01|2026-05-08".
QString quotaDatesError(const QVariant &text, const QDate &activityEnd)
{
    const auto days = parseQuotaDates(text.toString());
    if (!days) // also if the text is empty
        return Language::text("quota_dates_wrong", Language::text("quota_dates_hint"));
    // The days can be typed in any order, so the latest one is searched for; if it is within the
    // activity, no other day can be after the end. The dereference needs a list with at least one
    // day.
    const auto lastDay = *std::ranges::max_element(*days);
    return quotaAfterActivityError(lastDay, activityEnd);
}

// `day` is a row of the server with a text for each room type.
std::optional<QuotaDay> quotaOfRoomType(const QVariant &day, const QString &roomType)
{
    // The code of the room type is also the name of the field in the row. An empty result means
    // that the room type has no quota on that day, which is different from a closed quota.
    return QuotaDay::parseServerText(value(day, roomType.toLatin1()).toString());
}

} // namespace

// The subclasses only choose the definition. All behaviour stays in the base class.
MktHotelLimit::MktHotelLimit()
    : MarketActivityQuotaClient(singleActivityQuotaKindDefinition)
{}

MktGroupLimit::MktGroupLimit()
    : MarketActivityQuotaClient(activityGroupQuotaKindDefinition)
{}

// The lambdas for the list and the suggestions read the members when they are called, not now.
// That is why the same client can show one activity after another.
MarketActivityQuotaClient::MarketActivityQuotaClient(const QuotaKindDefinition &quotaKind)
    : quotaKind(quotaKind)
    , title(new QLabel)
    , quotaListView(new ListView(
          {.source = [this, &quotaKind](const ListCallback &answer) { quotaKind.fetchQuotas(marketActivity, answer); },
           .columns = {}})) // set below
    , roomTypeFilterInput(new SuggestDataInput(
          SuggestCodeDescript, [this](const SuggestedRecordsCallback &answer) { fetchRoomTypesWithQuota(answer); }))
    , quotaCalendar(new DatePad)
{
    setRefreshButtonEnabled(true);
    title->setWordWrap(true);
    // The titles of the columns contain names of weekdays.
    callNowAndOnLanguageChange(this, [this] {
        // `this->` is necessary: the plain name would mean the constructor's parameter, which this
        // lambda doesn't capture.
        quotaListView->grid->setColumns(
            createQuotaListColumns(this->quotaKind.beginField, this->quotaKind.endField, "MM/DD"));
    });
    auto *actions = createActions();
    // A saved quota changes both the list and the calendar, and refresh() loads the data of both.
    connect(actions, &ActionList::actionFinished, this, &MarketActivityQuotaClient::refresh);
    // The text is used directly as the room type's code. While it matches no field of the daily
    // rows, the calendar has no texts.
    connect(roomTypeFilterInput, &SuggestDataInput::textChanged, this, &MarketActivityQuotaClient::showDailyQuotas);
    Column{Row{noMargin, {title, 1}, new ActionBar(actions)},
           {quotaListView, 2},
           Row{noMargin, "room_type", roomTypeFilterInput, stretch},
           {quotaCalendar, 3}}
        .attachTo(this);
}

ActionList *MarketActivityQuotaClient::createActions()
{
    const auto addQuota = [this](const CompletionHandler &done) {
        const QVariant newQuota;
        openQuotaForm(newQuota, done);
    };
    const auto modifyQuota = [this](const QVariant &quota, const CompletionHandler &done) {
        openQuotaForm(quota, done);
    };
    QList<Action<QVariant>> actions{createAddAction(addQuota), createModifyAction(modifyQuota)};
    if (quotaKind.hasLog)
        actions << Action<QVariant>{
            .caption = "log", .icon = "history", .execute = [this] { openQuotaLog(marketActivity); }};
    actions << Action<QVariant>{
        .caption = "back_label", .icon = "back", .execute = [] { Views::openClient(StaticConst::CLIENT_MKT_HOTEL); }};
    constexpr auto actionOnEnter = "modify_label"; // also run by a double click
    return new SelectedRowActions(quotaListView, actions, actionOnEnter);
}

void MarketActivityQuotaClient::dealWithData(const QVariant &activity)
{
    // Without a valid value, the activity from the last time is kept.
    if (activity.isValid())
        marketActivity = toRecord<MarketActivity>(activity);
}

void MarketActivityQuotaClient::opened()
{
    // If the description or the remark is empty, join() leaves a line break at that end, and
    // trimmed() removes it.
    title->setText(QStringList{marketActivity.descript, marketActivity.remark}.join(u'\n').trimmed());
    // The later of the two dates decides. For an activity that began in March, the calendar starts
    // at May if the business date is in May; for one that begins in July, it starts at July.
    quotaCalendar->setDisplayedMonth(std::max(marketActivity.beginDatetime.date(), DateUtils::bizDate.value().date()));
    // Both are reset before the requests, so that the limits and rules of the previous activity
    // aren't used while the answers are on their way.
    allowedRoomCountRange = {};
    selectablePriceRules.clear();
    const auto setAllowedRoomCountRange = [this](Num roomsOfHotel) {
        allowedRoomCountRange = RoomQuotaLimits::forActivity(int(roomsOfHotel.orZero()), marketActivity);
    };
    const auto &countRoomsOfHotel = RoomFacadeService::countRoomNoHessian;
    countRoomsOfHotel({contextWhileOpen(), setAllowedRoomCountRange});
    if (quotaKind.hasPriceRules)
        listMktactHotelLimitConfig(
            marketActivity, {contextWhileOpen(), [this](const QVariantList &found) { selectablePriceRules = found; }});
    // This doesn't wait for the two requests above, because loading the quotas needs neither of
    // their results.
    refresh();
    quotaListView->setFocus();
}

// The screen may be opened for another activity the next time.
void MarketActivityQuotaClient::closed()
{
    quotaListView->clear();
    // The rows are removed before the filter's text changes, so a redraw caused by that change
    // finds nothing to show.
    dailyQuotas.clear();
    // An empty filter also makes the next refresh() select a room type again, which suits the next
    // activity.
    roomTypeFilterInput->setText({});
    // This clears the calendar even if the filter was already empty and its text therefore didn't
    // change.
    showDailyQuotas();
}

void MarketActivityQuotaClient::refresh()
{
    quotaListView->reload();
    const auto showQuotas = [this](const QVariantList &days) {
        dailyQuotas = days;
        // The suggestions are filtered by `dailyQuotas`, so the ones found with the old rows may
        // be wrong now.
        roomTypeFilterInput->invalidateSuggestedRecords();
        // A room type that is already in the filter survives a refresh, for example after a quota
        // was saved.
        if (roomTypeFilterInput->text().isEmpty())
            selectFirstRoomTypeWithQuota();
        // This is needed even if the filter keeps its text, because the rows are new.
        showDailyQuotas();
    };
    quotaKind.fetchDailyQuotas(marketActivity, {contextWhileOpen(), showQuotas});
}

// The earliest day with a quota decides, and a closed quota counts too. If no text can be parsed,
// the filter stays empty.
void MarketActivityQuotaClient::selectFirstRoomTypeWithQuota()
{
    for (const auto &day : std::as_const(dailyQuotas))
        for (const auto &[roomType, quotaText] : toMap(day).asKeyValueRange())
            if (QuotaDay::parseServerText(quotaText.toString())) {
                roomTypeFilterInput->setText(roomType);
                return;
            }
}

void MarketActivityQuotaClient::fetchRoomTypesWithQuota(const SuggestedRecordsCallback &answer)
{
    const auto hasNoQuota = [this](const QVariant &roomType) {
        const auto code = value(roomType, "code").toString();
        // One day with a quota is enough to keep a room type. While `dailyQuotas` is empty,
        // none_of() is true for each room type, so nothing is suggested.
        return std::ranges::none_of(dailyQuotas,
                                    [&](const QVariant &day) { return quotaOfRoomType(day, code).has_value(); });
    };
    // The filter runs when the server has answered, and so uses the daily rows of that moment. The
    // list is taken by value because removeIf() changes it.
    const auto answerWithRoomTypesOfActivity = [answer, hasNoQuota](QVariantList roomTypes) {
        roomTypes.removeIf(hasNoQuota);
        answer(roomTypes);
    };
    const HotelIds hotelOfLogin{Num(), Num()}; // for unset ids, the server uses those of the login
    const auto fetchServerList = FCommonFacadeService::listBySyslistMeta.forHotel(hotelOfLogin);
    const QString noCondition;
    fetchServerList("list_rmtype_f", noCondition, {this, answerWithRoomTypesOfActivity});
}

void MarketActivityQuotaClient::showDailyQuotas()
{
    // The texts are built from nothing each time, so no day keeps the text of the room type shown
    // before.
    QHash<QDate, DayText> texts;
    auto date = marketActivity.beginDatetime.date(); // `dailyQuotas` has one row per day, starting here
    for (const auto &day : std::as_const(dailyQuotas)) {
        const auto quota = quotaOfRoomType(day, roomTypeFilterInput->text());
        // A closed day is shown in the error colour. The default QColor is invalid, which stands
        // for no special colour.
        if (quota)
            texts[date] = {quota->soldAndTotalText(), quota->isOpen ? QColor() : Theme::colour(Theme::Error)};
        // The date also advances after a day without a quota, or the later texts would move to
        // earlier days. If the activity begins on May 1, the third row is for May 3, whatever the
        // first two contain.
        date = date.addDays(1);
    }
    quotaCalendar->setDayTexts(texts);
}

QList<FormField> MarketActivityQuotaClient::createWeekdayQuotaFields(int weekday,
                                                                     const QVariantMap &weekdayValues) const
{
    // The range is copied when the form is created. If the number of rooms arrives later, a form
    // that is already open keeps its old range.
    const auto roomCountError = [allowedRange = allowedRoomCountRange](const QVariant &rooms) {
        return allowedRange.contains(rooms.toDouble())
                   ? QString()
                   : Language::text("quota_beyond_rooms", allowedRange.lower, allowedRange.upper);
    };
    QList<FormField> fields;
    if (quotaKind.hasPriceRules) {
        // The box needs the present rule when it is created, so that the rule is among its choices
        // when showRecord() fills the form.
        const auto currentRule = value(weekdayValues, priceRuleField(weekday)).toString();
        fields << FormField{priceRuleField(weekday), noCaption, createPriceRuleBox(currentRule)};
    }
    fields << FormField{roomCountField(weekday), noCaption, new CusNumericStepper, FieldRules{.check = roomCountError}}
           << FormField{openOrClosedField(weekday), noCaption, new ChoiceBox(openOrClosedChoices)};
    return fields;
}

ChoiceBox *MarketActivityQuotaClient::createPriceRuleBox(const QString &currentRule) const
{
    // The empty value means no rule. Because it is already a choice, addRule() ignores the empty
    // `currentRule` of a new quota.
    auto *box = new ChoiceBox(ChoiceBox::Choices{{"", "quota_no_rule"}});
    const auto addRule = [box](const QString &rule) {
        // The present rule is usually among the selectable ones, and two configurations may give
        // the same text. Each rule is listed once.
        const bool isNew = box->findData(rule) < 0;
        if (isNew)
            box->addItem(QString(rule).remove(u'|'), rule); // "*|0.9" is shown as "*0.9"
    };
    for (const auto &config : std::as_const(selectablePriceRules))
        addRule(QuotaFormData::encodePriceRule(config, "operation", "value"));
    addRule(currentRule); // the hotel group may no longer offer it
    return box;
}

void MarketActivityQuotaClient::openQuotaForm(const QVariant &quota, const CompletionHandler &done)
{
    const bool isExistingQuota = quota.isValid();
    const auto weekdayValues = isExistingQuota ? QuotaFormData::weekdayValuesFromQuota(quota) : QVariantMap();
    constexpr int monday = 1;
    // The lambda refers to local variables, so WeekdayForm may call it only while this method is
    // running.
    auto *weekdays = new WeekdayForm([&](int weekday) { return createWeekdayQuotaFields(weekday, weekdayValues); },
                                     {.firstRowWeekday = monday});
    auto *periodModeBox = new ChoiceBox(periodModeChoices);
    auto *datesInput = new QLineEdit;
    datesInput->setPlaceholderText(Language::text("quota_dates_hint"));
    auto *begin = new DateField;
    auto *end = new DateField;
    // Unlike the lambda above, this one copies the pointers to the inputs, because it runs on
    // later edits, when this method has already returned.
    const auto enableWeekdaysInPeriod = [=] {
        // The inputs of the other mode keep their values but are ignored. A list of days that is
        // still incomplete can't be parsed and counts as no days.
        if (periodModeBox->value() == rangeMode)
            weekdays->setAvailableDays(begin->selectedDate().date(), end->selectedDate().date());
        else
            weekdays->setAvailableDays(parseQuotaDates(datesInput->text()).value_or(QList<QDate>()));
    };
    const auto activityEnd = marketActivity.endDatetime.date();
    const auto datesError = [activityEnd](const QVariant &text) { return quotaDatesError(text, activityEnd); };
    const auto lastDayError = [activityEnd](const QVariant &day) { return lastQuotaDayError(day, activityEnd); };
    const auto initialValues = isExistingQuota ? periodAndRoomTypesOfQuota(quota) : defaultPeriodOfNewQuota();
    // The inputs of both modes are always part of the form, and `isShown` selects which of them
    // are visible. `innerForm` adds the weekday fields, so that saveQuota() gets them in the same
    // map as the period and the room types.
    auto *dialog = new FormDialog(
        quotaKind.formTitle, initialValues,
        {{"mode", "quota_period", periodModeBox, FieldRules{.onEdited = enableWeekdaysInPeriod}},
         {"begin", "begin_date", begin,
          FieldRules{
              .check = required("begin_date_not_null"), .onEdited = enableWeekdaysInPeriod, .isShown = isRangeMode}},
         {"end", "end_date", end,
          FieldRules{.check = lastDayError,
                     .rangeStartField = {"begin"},
                     .onEdited = enableWeekdaysInPeriod,
                     .isShown = isRangeMode}},
         {"dates", "quota_by_dates", datesInput,
          FieldRules{
              .check = datesError, .onEdited = enableWeekdaysInPeriod, .takesWholeRow = true, .isShown = isDatesMode}},
         {"rmtypes", "rates_room_types",
          new SuggestDataInput(SuggestMultRoomType, createServerListSource("list_rmtype_f")),
          FieldRules{.check = required("choise_house_type"), .takesWholeRow = true}},
         {"", noCaption, weekdays, FieldRules{.takesWholeRow = true, .innerForm = weekdays->fields}}},
        [this](const QVariantMap &typed, const CompletionHandler &saved) { saveQuota(typed, saved); },
        TwoFieldsPerLine);
    // `onEdited` covers only later edits, so the initial period is applied here. This reads the
    // inputs and must therefore follow the creation of the dialog, which receives the initial
    // values.
    enableWeekdaysInPeriod();
    if (isExistingQuota)
        weekdays->showRecord(weekdayValues);
    dialog->open(done);
}

QVariantMap MarketActivityQuotaClient::periodAndRoomTypesOfQuota(const QVariant &quota) const
{
    // An existing quota has a first and a last day, so it is edited as a range, even if it was
    // entered as a single day. One for May 8 then begins and ends on May 8.
    return {{"mode", rangeMode},
            {"begin", value(quota, quotaKind.beginField)},
            {"end", value(quota, quotaKind.endField)},
            {"rmtypes", value(quota, "rmtypes").toString()}};
}

// At first, a new quota is for the whole time of the activity.
QVariantMap MarketActivityQuotaClient::defaultPeriodOfNewQuota() const
{
    return {{"mode", rangeMode},
            {"begin", DateUtils::cutDateTime(marketActivity.beginDatetime)},
            {"end", DateUtils::cutDateTime(marketActivity.endDatetime)},
            {"rmtypes", QString()}};
}

void MarketActivityQuotaClient::saveQuota(const QVariantMap &typed, const CompletionHandler &saved)
{
    const QuotaFormData input{
        .rmtypes = typed["rmtypes"].toString(), .periods = quotaPeriodsToSave(typed), .weekdayQuotaValues = typed};
    // The two kinds name their date fields differently, so the names come from the definition.
    const auto quotaRecords = input.toRecords(quotaKind.beginField, quotaKind.endField);
    const bool isNoWeekdayTicked = quotaRecords.isEmpty();
    if (isNoWeekdayTicked) {
        TheAlert::show(Language::text("wjb_selectweed" /* "Select the weekdays." */));
        return; // the form stays open
    }
    // The question below is answered after this method has returned, so the lambda holds copies of
    // the records and of `saved`.
    const auto sendQuotas = [=, this] { quotaKind.save(marketActivity, quotaRecords, saved); };
    // An open weekday with 0 rooms is allowed but has to be confirmed. Without a yes, nothing is
    // sent to the server.
    if (hasOpenWeekdayWithoutRooms(typed))
        TheAlert::confirmDefaultNo(
            Language::text("online_none_question" /* "Some weekdays get 0 rooms. Save anyway?" */),
            {saved.owner(), sendQuotas});
    else
        sendQuotas();
}
