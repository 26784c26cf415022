#include "screens/reports/generated_params.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "screens/reports/params.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/panels/the_alert.h"

namespace Params {

namespace {

bool isSqlSelectText(const QString &text)
{
    return text.trimmed().startsWith(QLatin1String("select"), Qt::CaseInsensitive);
}

// Replaces placeholders such as "#USER_CODE#" in a report's definition. In an SQL query, the user's code is quoted, and
// spaces separate the values from the next word.
QString replaceUserAndHotelPlaceholders(QString text)
{
    QString user = UserManager::getUserCode();
    if (isSqlSelectText(text))
        user = ' ' + quoteSqlText(user) + ' ';
    return text.replace(QLatin1String("#USER_CODE#"), user)
        .replace(QLatin1String("#HOTEL_GROUP_ID#"), UserManager::getHotelGroupId().toString() + ' ')
        .replace(QLatin1String("#HOTEL_ID#"), UserManager::getHotelId().toString() + ' ');
}

// A prompt is a parameter that the user enters. Its kind determines the field.
enum PromptKind { Text, Number, Day, DateTime, Code };
// `className` is the Java class of the value, or the class of the input field.
PromptKind promptKindOfClass(const QString &className)
{
    static const QHash<QString, PromptKind> kinds{{"java.lang.Integer", Number},    {"java.lang.Byte", Number},
                                                  {"java.lang.Double", Number},     {"java.lang.Long", Number},
                                                  {"java.lang.Short", Number},      {"java.lang.Number", Number},
                                                  {"java.lang.Float", Number},      {"java.math.BigDecimal", Number},
                                                  {"java.util.Date", Day},          {"DateField", Day},
                                                  {"java.sql.Timestamp", DateTime}, {"java.util.Time", DateTime},
                                                  {"SuperTextInput", Code},         {"CodeInputEx", Code}};
    return kinds.value(className, Text);
}

QWidget *createPromptField(PromptKind kind)
{
    switch (kind) {
    case Number:
        return new NumericTextinput({.isMoney = false});
    case Day:
        return new DateField;
    case DateTime: {
        auto *field = new DateField;
        field->setFormatString(DateUtils::dateAndSecondsMask);
        return field;
    }
    case Code:
        return new SuggestDataInput(SuggestCodeDescript.copyAcceptingUnlistedCodes());
    case Text:
        break;
    }
    return new QLineEdit;
}

bool isDateKind(PromptKind kind) { return kind == Day || kind == DateTime; }

void setPromptValue(FieldTable *fields, const QByteArray &key, PromptKind kind, const QVariant &value)
{
    const bool isDateValue = value.typeId() == QMetaType::QDateTime;
    if (!isDateKind(kind)) {
        fields->set(key, isDateValue ? formatDateTime(value) : valueToText(value));
        return;
    }
    const auto date = isDateValue ? value.toDateTime() : DateUtils::parseDateString(value.toString());
    fields->set(key, kind == Day ? DateUtils::cutDateTime(date) : date);
}

// Sets the value of a field, or fetches it if `valueOrQuery` is an SQL query.
void setOrFetchPromptValue(FormDialog *dialog, const QByteArray &key, PromptKind kind, const QString &valueOrQuery)
{
    const auto completedText = replaceUserAndHotelPlaceholders(valueOrQuery);
    if (!isSqlSelectText(valueOrQuery))
        return setPromptValue(dialog->fields, key, kind, completedText);
    // The query returns one row with one value.
    const auto setNonEmptyResult = [=](const QVariantList &rows) {
        for (const auto &value : toMap(rows.value(0))) {
            const bool isEmpty = value.toString().isEmpty() || value == QVariant(0);
            if (!isEmpty)
                setPromptValue(dialog->fields, key, kind, value);
        }
    };
    FCommonFacadeService::listBySql(completedText, {dialog, setNonEmptyResult});
}

void fetchPromptCodes(FormDialog *dialog, SuggestDataInput *codeInput, const QString &query)
{
    FCommonFacadeService::listBySql(
        replaceUserAndHotelPlaceholders(query),
        {dialog, [codeInput](const QVariantList &codes) { codeInput->setSuggestedRecords(codes); }});
}

// Applies a property of a field, as defined by the report: its value or its list of codes. Ignores all others.
void applyPromptProperty(FormDialog *dialog, const QByteArray &key, PromptKind kind, const QString &property,
                         const QString &text)
{
    if (text.isEmpty())
        return;
    // The report's definition calls the value differently for each kind of field, or doesn't name it.
    const auto *valueProperty = isDateKind(kind) ? u"selectedDate" : u"text";
    const bool isValue = property.isEmpty() || property == valueProperty;
    if (isValue)
        setOrFetchPromptValue(dialog, key, kind, text);
    auto *codeInput = qobject_cast<SuggestDataInput *>(dialog->fields->control(key));
    const bool isCodeListQuery = property == u"suggestDatas" && isSqlSelectText(text);
    if (codeInput && isCodeListQuery)
        fetchPromptCodes(dialog, codeInput, text);
}

// The keys are numbers, because a report's definition may contain the same parameter name twice.
QByteArray promptKey(qsizetype index) { return QByteArray::number(index); }

void initializePrompts(FormDialog *dialog, const ReportParamDescriptors &descriptors)
{
    for (qsizetype index = 0; index < descriptors.size(); ++index) {
        const auto &prompt = descriptors[index];
        if (!prompt.isPrompt)
            continue;
        const auto key = promptKey(index);
        const auto kind = promptKindOfClass(prompt.className);
        if (!prompt.defaultValue.isEmpty())
            setOrFetchPromptValue(dialog, key, kind, prompt.defaultValue);
        for (const auto &[property, text] : prompt.properties.asKeyValueRange())
            applyPromptProperty(dialog, key, kind, property, text);
    }
}

} // namespace

ParamDialogSpec dialogSpecFromDefinition(const ReportParamDescriptors &descriptors)
{
    ParamDialogSpec spec;
    for (const auto &prompt : descriptors) {
        const auto key = promptKey(spec.params.size()); // the index in `descriptors`
        if (!prompt.isPrompt) {
            spec.params << constantParam(key, [value = prompt.defaultValue] { return value; });
            continue;
        }
        const auto kind = promptKindOfClass(prompt.className);
        auto *caption = new QLabel(LocaleUtil::getString(prompt.label));
        spec.params << ParamField{.key = key,
                                  .createControl = [kind] { return createPromptField(kind); },
                                  .rules = {.captionWidget = caption}};
    }
    spec.onOpened = [descriptors](FormDialog *dialog) { initializePrompts(dialog, descriptors); };
    spec.completeValues = [descriptors](const FieldTable &, const QVariantMap &values,
                                        const Callback<QVariantMap> &ready) {
        // Replaces the numbers by the names of the parameters. If a name occurs twice, the last value counts.
        QVariantMap namedValues;
        for (qsizetype index = 0; index < descriptors.size(); ++index) {
            const auto key = QString::fromLatin1(promptKey(index));
            namedValues[descriptors[index].paramName] = values[key];
        }
        ready(namedValues);
    };
    return spec;
}

// Collects the address and the mode of the other server in `settings`. Both are properties of one parameter in the
// report's definition, which contains each of them or a query that returns it.
static void fetchRemoteSettings(FormDialog *dialog, const ReportParamDescriptor &definition,
                                const std::shared_ptr<QVariantMap> &settings)
{
    for (const auto &[name, valueOrQuery] : definition.properties.asKeyValueRange()) {
        if (!isSqlSelectText(valueOrQuery)) {
            settings->insert(name, valueOrQuery);
            continue;
        }
        const auto insertResult = [settings, name = name](const QVariantList &rows) {
            settings->insert(name, toMap(rows.value(0)).value(name));
        };
        FCommonFacadeService::listBySql(replaceUserAndHotelPlaceholders(valueOrQuery), {dialog, insertResult});
    }
}

ParamDialogSpec externalReportDialogSpec(const ReportParamDescriptors &descriptors)
{
    const auto remoteSettings = std::make_shared<QVariantMap>();
    ParamDialogSpec spec{
        .params = {
            hotelChoiceParam("hotelId", "hotel_colon", IdOfActiveHotel),
            withReportValue(dateTimeParam("START_DATE", "begin_date", Yesterday), formatDateTime),
            withReplacedRules(withReportValue(dateTimeParam("END_DATE", "end_date", Today, EndOfDay), formatDateTime),
                              requiredDateRangeRules("START_DATE"))}};
    spec.onOpened = [=](FormDialog *dialog) {
        for (const auto &prompt : descriptors)
            if (prompt.paramName == u"remoteUrl")
                fetchRemoteSettings(dialog, prompt, remoteSettings);
    };
    spec.completeValues = [=](const FieldTable &, QVariantMap values, const Callback<QVariantMap> &ready) {
        const auto isMissing = [&](const char *setting) { return remoteSettings->value(setting).toString().isEmpty(); };
        if (isMissing("remoteUrl")) {
            TheAlert::show(Language::text("report_no_remote_url"));
            return; // without calling `ready`, so that the dialog stays open
        }
        if (isMissing("remoteMode")) {
            TheAlert::show(Language::text("report_no_remote_mode"));
            return;
        }
        values.insert({{"REMOTE_URL", remoteSettings->value("remoteUrl")},
                       {"REMOTE_DATA_SOURCE", remoteSettings->value("remoteMode")},
                       {"PAGE_SIZE", remoteSettings->value("pageSize")}});
        ready(values);
    };
    return spec;
}

static QVariantMap createClosedShiftChoice(const QVariant &row, const QString &code)
{
    const auto opened = value(row, "open_datetime").toDateTime(), closed = value(row, "close_datetime").toDateTime();
    const auto hours =
        DateUtils::format(opened, DateUtils::timeMask) + " - " + DateUtils::format(closed, DateUtils::timeMask);
    return {{"code", code},
            {"opened", formatDateTime(opened)}, // for the list of shifts
            {"closed", formatDateTime(closed)},
            {"open_datetime", opened}, // for the fields that get the times of the selected shift
            {"close_datetime", closed},
            {"descript", hours},
            {"descriptEn", hours}};
}

static void fetchClosedShifts(const QDateTime &day, const SuggestedRecordsCallback &answer)
{
    const auto answerWithChoices = [answer](const QVariantList &rows) {
        QVariantList choices;
        for (const auto &row : rows)
            choices << createClosedShiftChoice(row, QString::number(choices.size() + 1));
        answer(choices);
    };
    FCommonFacadeService::listBySyslistMeta(
        "listCloseCashier_f",
        bindSqlValues(u"close_user = ? and close_datetime >= ? and close_datetime <= ?",
                      {UserManager::getUserCode(), day, day.addDays(1)}),
        {answer, answerWithChoices});
}

static bool isInSameMinute(const QDateTime &a, const QDateTime &b)
{
    return a.toSecsSinceEpoch() / 60 == b.toSecsSinceEpoch() / 60;
}

// The fields don't display seconds. If the user hasn't edited a time, returns the exact time of the shift. Otherwise,
// the report could omit postings of the shift's last minute.
static QVariant exactShiftTime(const QVariant &shift, const char *timeField, const QVariant &fieldTime)
{
    const auto shiftTime = value(shift, timeField).toDateTime();
    const bool isUnedited = shiftTime.isValid() && isInSameMinute(shiftTime, fieldTime.toDateTime());
    return formatDateTime(isUnedited ? shiftTime : fieldTime);
}

// Keeps `selectedShift`, `selectedDay` and the fields for the times up to date when the user selects a shift or a day.
static void connectShiftAndDayFields(FormDialog *dialog, const std::shared_ptr<QVariant> &selectedShift,
                                     const std::shared_ptr<QDateTime> &selectedDay)
{
    auto *fields = dialog->fields;
    auto *shiftInput = qobject_cast<SuggestDataInput *>(fields->control("_shift"));
    const auto selectShift = [=](const QVariant &shift) {
        *selectedShift = shift;
        fields->set("BIZ_DATE_START", value(shift, "open_datetime"));
        fields->set("BIZ_DATE_END", value(shift, "close_datetime"));
    };
    const auto offerShiftsOfEnteredDay = [=] {
        *selectedDay = DateUtils::cutDateTime(fields->value("_date").toDateTime());
        fields->set("_shift", {});
        shiftInput->invalidateSuggestedRecords();
        const QVariant noShift;
        if (!selectedDay->isValid()) // otherwise, the times remain until the user selects a shift of this day
            selectShift(noShift);
    };
    QObject::connect(fields, &FieldTable::edited, dialog, [=](const QByteArray &name) {
        if (name == "_shift" && shiftInput->selectedItem().isValid())
            selectShift(shiftInput->selectedItem());
        else if (name == "_date")
            offerShiftsOfEnteredDay();
    });
}

ParamDialogSpec closedShiftDialogSpec(const ReportParamDescriptors &)
{
    static constexpr CodeListDefinition closedShiftList{
        .columns = {{{"code", "code", 60}, {"opened", "books_open", 150}, {"closed", "books_close", 150}}}};
    // The fields share these two values. connectShiftAndDayFields() updates them.
    const auto selectedShift = std::make_shared<QVariant>();
    const auto selectedDay = std::make_shared<QDateTime>(DateUtils::cutDateTime(DateUtils::serverTime()));
    const auto fetchShiftsOfSelectedDay = [selectedDay](const SuggestedRecordsCallback &answer) {
        if (selectedDay->isValid())
            fetchClosedShifts(*selectedDay, answer);
        else
            answer(QVariantList());
    };
    const auto toExactBeginning = [selectedShift](const QVariant &fieldTime) {
        return exactShiftTime(*selectedShift, "open_datetime", fieldTime);
    };
    const auto toExactEnd = [selectedShift](const QVariant &fieldTime) {
        return exactShiftTime(*selectedShift, "close_datetime", fieldTime);
    };
    // The values of "_date" and "_shift" aren't sent to the report.
    ParamDialogSpec spec{
        .params = {{.key = "_date",
                    .caption = "date_colon",
                    .createControl = [] { return new DateField; },
                    .initialValue = [selectedDay] { return *selectedDay; }},
                   {.key = "_shift",
                    .caption = "classes_colon" /* "Shift" */,
                    .createControl =
                        [fetchShiftsOfSelectedDay] {
                            return new SuggestDataInput(closedShiftList, fetchShiftsOfSelectedDay);
                        }},
                   withReportValue(dateTimeParam("BIZ_DATE_START", "begin_date", NoDay), toExactBeginning),
                   withReplacedRules(withReportValue(dateTimeParam("BIZ_DATE_END", "end_date", NoDay), toExactEnd),
                                     requiredDateRangeRules("BIZ_DATE_START")),
                   userParam("USER_CODE", "user", "USER_NAME", CodesOfCurrentHotel, CurrentUser)}};
    spec.initialFocusField = "_shift";
    spec.onOpened = [=](FormDialog *dialog) { connectShiftAndDayFields(dialog, selectedShift, selectedDay); };
    return spec;
}

// Returns the end of the day, so that the report includes everything that was sold on this day.
static QVariant endOfDay(const QVariant &day)
{
    const auto date = day.toDateTime();
    return date.isValid() ? QDateTime(date.date(), QTime(23, 59, 59)) : date;
}

// Offers the levels of the selected card type. `selectedCardType` is the type for which `fetchLevels` fetches them.
static void connectCardTypeToLevel(FormDialog *dialog, const std::shared_ptr<QString> &selectedCardType,
                                   const std::function<void(const SuggestedRecordsCallback &answer)> &fetchLevels)
{
    auto *fields = dialog->fields;
    auto *cardLevelInput = qobject_cast<SuggestDataInput *>(fields->control("CARD_LEVEL"));
    QObject::connect(fields, &FieldTable::edited, dialog, [=](const QByteArray &name) {
        if (name != "CARD_TYPE")
            return;
        *selectedCardType = fields->text("CARD_TYPE");
        cardLevelInput->invalidateSuggestedRecords();
        // Another card type has other levels. Its first one replaces the level that the user has selected.
        const auto selectFirstLevel = [fields](const SuggestedRecords &levels) {
            fields->set("CARD_LEVEL", value(levels.rows.value(0), "code").toString());
        };
        const bool isLevelSelected = !fields->text("CARD_LEVEL").isEmpty();
        if (selectedCardType->isEmpty())
            fields->set("CARD_LEVEL", {});
        else if (isLevelSelected)
            fetchLevels({dialog, selectFirstLevel});
    });
}

ParamDialogSpec memberCardRevenueDialogSpec(const ReportParamDescriptors &)
{
    constexpr int maxDaysBetween = 89;
    constexpr int allChannels = -1;
    constexpr auto activeSalesmen = "b.sta = 'I'";
    const auto today = DateUtils::localTime();
    const auto selectedCardType = std::make_shared<QString>(); // shared by the fields for the type and the level
    const auto fetchLevelsOfCardType = [selectedCardType](const SuggestedRecordsCallback &answer) {
        SuggestLists::fetchCardLevels(*selectedCardType, answer);
    };
    ParamField cardLevelParam{
        .key = "CARD_LEVEL", .caption = "VIP_grade_colom" /* "Card level" */, .createControl = [fetchLevelsOfCardType] {
            return new SuggestDataInput(SuggestCodeDescript.copyAcceptingUnlistedCodes(), fetchLevelsOfCardType);
        }};
    ParamField cardSourceParam{.key = "CARD_SRC",
                               .caption = "create_card_source_colon",
                               .createControl = [] { return new CodeBaseInput("card_src"); },
                               .descriptionParamKey = "CARD_SRC_DES"};
    return {
        .params = {{.key = "BEGIN_DATE",
                    .caption = "begin_date",
                    .createControl = [] { return new DateField; },
                    .initialValue = [=] { return DateUtils::getFisrtDayOfMonth(today); }},
                   {.key = "END_DATE",
                    .caption = "time_end_colon",
                    .createControl = [] { return new DateField; },
                    .initialValue = [=] { return today; },
                    .toReportValue = endOfDay,
                    .rules =
                        dateRangeRules("BEGIN_DATE", maxDaysBetween,
                                       "date_interval_large_error" /* "The period must be shorter than 90 days." */)},
                   codeParam("CARD_TYPE", cardTypeCaption, "card_type_f"),
                   cardLevelParam,
                   textFieldParam("CARD_NO", "vip_no_colon" /* "Member no." */),
                   cardSourceParam,
                   codeParam("CARD_SALE", "salesman_colon", "list_salesman_f", "CARD_SALE_DES", CodesOfCurrentHotel,
                             activeSalesmen),
                   withFallback(codeParam("CARD_ISS", "hotel_colon", "activeHotelList", "CARD_ISS_DES"), allHotelsCode),
                   codeParam("RATECODE", "room_rate_code_colon", "ratecodeGroupHelp", "RATECODE_DES"),
                   codeParam("MARKET", "market_code_colon", "marketCodeWithFlag", "MARKET_DES"),
                   codeParam("SRC", "sourse_code_colon", "src_code_f", "SRC_DES"),
                   withFallback(translatedChoicesParam("SALE_CHANNEL", "reserve_channel_colon" /* "Booked via" */,
                                                       "resve_type_arr", NoInitialChoice, "CHANNEL_DES"),
                                allChannels)},
        .title = "set_report_condition",
        .fieldsPerLine = 2,
        .onOpened = [=](FormDialog *dialog) {
            connectCardTypeToLevel(dialog, selectedCardType, fetchLevelsOfCardType);
        }};
}

} // namespace Params
