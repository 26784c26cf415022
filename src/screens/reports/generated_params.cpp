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

// Replaces placeholders such as "#USER_CODE#" in a report's definition. In an SQL query, the user's code is quoted.
QString replaceUserAndHotelPlaceholders(QString text)
{
    const auto user = UserManager::getUserCode();
    return text.replace(QLatin1String("#USER_CODE#"), isSqlSelectText(text) ? ' ' + quoteSqlText(user) + ' ' : user)
        .replace(QLatin1String("#HOTEL_GROUP_ID#"), UserManager::getHotelGroupId().toString() + ' ')
        .replace(QLatin1String("#HOTEL_ID#"), UserManager::getHotelId().toString() + ' ');
}

enum PromptKind { Text, Number, Day, DateTime, Code };
PromptKind promptKindOfJavaClass(const QString &className)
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

// Sets a field's value or its list of codes, as defined by the report. `text` contains the value itself, or a query
// that returns it.
void setFieldValueOrChoices(FormDialog *dialog, const QByteArray &name, PromptKind kind, const QString &property,
                            const QString &text)
{
    auto *codeInput = qobject_cast<SuggestDataInput *>(dialog->fields->control(name));
    const bool isDateField = kind == Day || kind == DateTime;
    const bool isCodeListProperty = property == u"suggestDatas";
    const bool isValueProperty = property.isEmpty() || property == (isDateField ? u"selectedDate" : u"text");
    if (text.isEmpty() || !(isValueProperty || (isCodeListProperty && codeInput)))
        return;
    const auto setFieldValue = [=](const QVariant &value) {
        const bool isDate = value.typeId() == QMetaType::QDateTime;
        if (!isDateField)
            return dialog->fields->set(name, isDate ? formatDateTime(value) : valueToText(value));
        const auto date = isDate ? value.toDateTime() : DateUtils::parseDateString(value.toString());
        dialog->fields->set(name, kind == Day ? DateUtils::cutDateTime(date) : date);
    };
    if (!isSqlSelectText(text)) {
        if (!isCodeListProperty)
            setFieldValue(replaceUserAndHotelPlaceholders(text));
        return;
    }
    FCommonFacadeService::listBySql(replaceUserAndHotelPlaceholders(text),
                                    {dialog, [=](const QVariantList &rows) {
                                         if (isCodeListProperty)
                                             return codeInput->setSuggestedRecords(rows);
                                         for (const auto &value : toMap(rows.value(0)))
                                             if (!value.toString().isEmpty() && value != QVariant(0))
                                                 setFieldValue(value);
                                     }});
}

} // namespace

ParamDialogSpec dialogSpecFromDefinition(const ReportParamDescriptors &data)
{
    ParamDialogSpec spec;
    // Uses numbers as keys, because a report's definition may contain the same parameter name twice.
    for (const auto &prompt : data) {
        const auto key = QByteArray::number(spec.params.size());
        if (!prompt.isPrompt) {
            spec.params << ParamField{.key = key, .initialValue = [value = prompt.defaultValue] { return value; }};
            continue;
        }
        const auto kind = promptKindOfJavaClass(prompt.className);
        auto *caption = new QLabel(LocaleUtil::getString(prompt.label));
        spec.params << ParamField{.key = key,
                                  .createControl = [kind] { return createPromptField(kind); },
                                  .rules = {.captionWidget = caption}};
    }
    spec.onOpened = [data](FormDialog *dialog) {
        int promptIndex = 0;
        for (const auto &prompt : data) {
            const auto key = QByteArray::number(promptIndex++);
            const auto kind = promptKindOfJavaClass(prompt.className);
            if (!prompt.isPrompt)
                continue;
            setFieldValueOrChoices(dialog, key, kind, {}, prompt.defaultValue);
            for (auto i = prompt.properties.begin(); i != prompt.properties.end(); ++i)
                setFieldValueOrChoices(dialog, key, kind, i.key(), i.value());
        }
    };
    spec.completeValues = [data](const FieldTable &, const QVariantMap &values, const Callback<QVariantMap> &ready) {
        QVariantMap namedValues;
        int promptIndex = 0;
        for (const auto &prompt : data)
            namedValues[prompt.paramName] = values[QString::number(promptIndex++)];
        ready(namedValues);
    };
    return spec;
}

ParamDialogSpec externalReportDialogSpec(const ReportParamDescriptors &data)
{
    const auto remoteSettings = std::make_shared<QVariantMap>();
    ParamDialogSpec spec{.params = {hotelChoiceParam("hotelId", "hotel_colon", "activeHotelIdList"),
                                    dateTimeParam("START_DATE", "begin_date", -1),
                                    dateTimeParam("END_DATE", "end_date", 0, EndOfDay)}};
    spec.params[1].toReportValue = spec.params[2].toReportValue = formatDateTime;
    spec.params[2].rules = limitedDateRangeRules("START_DATE");
    spec.onOpened = [=](FormDialog *dialog) {
        for (const auto &prompt : data)
            if (prompt.paramName == u"remoteUrl")
                for (auto i = prompt.properties.begin(); i != prompt.properties.end(); ++i) {
                    if (!isSqlSelectText(*i))
                        remoteSettings->insert(i.key(), *i);
                    else
                        FCommonFacadeService::listBySql(replaceUserAndHotelPlaceholders(*i),
                                                        {dialog, [=, name = i.key()](const QVariantList &rows) {
                                                             remoteSettings->insert(name,
                                                                                    toMap(rows.value(0)).value(name));
                                                         }});
                }
    };
    spec.completeValues = [=](const FieldTable &, QVariantMap values, const Callback<QVariantMap> &ready) {
        for (const auto &[setting, missingError] :
             {std::pair("remoteUrl", "report_no_remote_url"), std::pair("remoteMode", "report_no_remote_mode")})
            if (remoteSettings->value(setting).toString().isEmpty()) {
                TheAlert::show(Language::text(missingError));
                return;
            }
        values.insert({{"REMOTE_URL", remoteSettings->value("remoteUrl")},
                       {"REMOTE_DATA_SOURCE", remoteSettings->value("remoteMode")},
                       {"PAGE_SIZE", remoteSettings->value("pageSize")}});
        ready(values);
    };
    return spec;
}

ParamDialogSpec closedShiftDialogSpec(const ReportParamDescriptors &)
{
    static constexpr CodeListDefinition closedShiftList{
        .columns = {{{"code", "code", 60}, {"opened", "books_open", 150}, {"closed", "books_close", 150}}}};
    const auto selectedShift = std::make_shared<QVariant>();
    const auto selectedDay = std::make_shared<QDateTime>(DateUtils::cutDateTime(DateUtils::serverTime()));
    const auto fetchClosedShiftsOfDay = [selectedDay](const SuggestedRecordsCallback &answer) {
        if (!selectedDay->isValid())
            return answer(QVariantList());
        FCommonFacadeService::listBySyslistMeta(
            "listCloseCashier_f",
            bindSqlValues(u"close_user = ? and close_datetime >= ? and close_datetime <= ?",
                          {UserManager::getUserCode(), *selectedDay, selectedDay->addDays(1)}),
            {answer, [answer](const QVariantList &rows) {
                 QVariantList shiftRows;
                 for (const auto &row : rows) {
                     const auto time = [&row](const char *field) { return value(row, field).toDateTime(); };
                     const auto hours = DateUtils::format(time("open_datetime"), DateUtils::timeMask) + " - " +
                                        DateUtils::format(time("close_datetime"), DateUtils::timeMask);
                     shiftRows << QVariantMap{{"code", QString::number(shiftRows.size() + 1)},
                                              {"opened", formatDateTime(time("open_datetime"))},
                                              {"closed", formatDateTime(time("close_datetime"))},
                                              {"open_datetime", time("open_datetime")},
                                              {"close_datetime", time("close_datetime")},
                                              {"descript", hours},
                                              {"descriptEn", hours}};
                 }
                 answer(shiftRows);
             }});
    };
    // The fields don't display seconds. If the user hasn't edited a time, sends the exact time of the shift.
    // Otherwise, the report could omit postings of the shift's last minute.
    const auto exactShiftTime = [selectedShift](const char *timeField) {
        return [=](const QVariant &fieldTime) {
            const auto shiftTime = value(*selectedShift, timeField).toDateTime();
            const bool isShiftTimeUnedited = shiftTime.isValid() && shiftTime.toSecsSinceEpoch() / 60 ==
                                                                        fieldTime.toDateTime().toSecsSinceEpoch() / 60;
            return formatDateTime(isShiftTimeUnedited ? shiftTime : fieldTime);
        };
    };
    ParamDialogSpec spec{.params = {{.key = "_date",
                                     .caption = "date_colon",
                                     .createControl = [] { return new DateField; },
                                     .initialValue = [selectedDay] { return *selectedDay; }},
                                    {.key = "_shift",
                                     .caption = "classes_colon",
                                     .createControl =
                                         [fetchClosedShiftsOfDay] {
                                             return new SuggestDataInput(closedShiftList, fetchClosedShiftsOfDay);
                                         }},
                                    dateTimeParam("BIZ_DATE_START", "begin_date", NoDay),
                                    dateTimeParam("BIZ_DATE_END", "end_date", NoDay),
                                    userParam("USER_CODE", "user", "USER_NAME", CodesOfCurrentHotel, CurrentUser)}};
    spec.initialFocusField = "_shift";
    spec.params[2].toReportValue = exactShiftTime("open_datetime");
    spec.params[3].toReportValue = exactShiftTime("close_datetime");
    spec.params[3].rules = limitedDateRangeRules("BIZ_DATE_START");
    spec.onOpened = [=](FormDialog *dialog) {
        auto *fields = dialog->fields;
        auto *shiftInput = qobject_cast<SuggestDataInput *>(fields->control("_shift"));
        QObject::connect(fields, &FieldTable::edited, dialog, [=](const QByteArray &name) {
            if (name == "_date") {
                *selectedDay = DateUtils::cutDateTime(fields->value("_date").toDateTime());
                fields->set("_shift", {}); // the shifts depend on the day
                shiftInput->invalidateSuggestedRecords();
            }
            if (name == "_shift" && shiftInput->selectedItem().isValid())
                *selectedShift = shiftInput->selectedItem();
            else if (name == "_date" && !selectedDay->isValid())
                *selectedShift = {};
            else
                return;
            fields->set("BIZ_DATE_START", value(*selectedShift, "open_datetime"));
            fields->set("BIZ_DATE_END", value(*selectedShift, "close_datetime"));
        });
    };
    return spec;
}

// Returns the end of the day, so that the report includes everything that was sold on this day.
QVariant endOfDay(const QVariant &day)
{
    const auto date = day.toDateTime();
    return date.isValid() ? QDateTime(date.date(), QTime(23, 59, 59)) : date;
}

ParamDialogSpec memberCardRevenueDialogSpec(const ReportParamDescriptors &)
{
    const auto today = DateUtils::localTime();
    const auto selectedCardType = std::make_shared<QString>();
    const auto fetchLevelsOfCardType = [selectedCardType](const SuggestedRecordsCallback &answer) {
        SuggestLists::fetchCardLevels(*selectedCardType, answer);
    };
    ParamField cardLevelParam{
        .key = "CARD_LEVEL", .caption = "VIP_grade_colom", .createControl = [fetchLevelsOfCardType] {
            return new SuggestDataInput(SuggestCodeDescript.copyAcceptingUnlistedCodes(), fetchLevelsOfCardType);
        }};
    ParamField cardSourceParam{.key = "CARD_SRC",
                               .caption = "create_card_source_colon",
                               .createControl = [] { return new CodeBaseInput("card_src"); },
                               .descriptionParamKey = "CARD_SRC_DES"};
    return {.params = {{.key = "BEGIN_DATE",
                        .caption = "begin_date",
                        .createControl = [] { return new DateField; },
                        .initialValue = [=] { return DateUtils::getFisrtDayOfMonth(today); }},
                       {.key = "END_DATE",
                        .caption = "time_end_colon",
                        .createControl = [] { return new DateField; },
                        .initialValue = [=] { return today; },
                        .toReportValue = endOfDay,
                        .rules = dateRangeRules("BEGIN_DATE", 89, "date_interval_large_error")},
                       codeParam("CARD_TYPE", "vip_plan_colon", "card_type_f"),
                       cardLevelParam,
                       textFieldParam("CARD_NO", "vip_no_colon"),
                       cardSourceParam,
                       codeParam("CARD_SALE", "salesman_colon", "list_salesman_f", "CARD_SALE_DES", CodesOfCurrentHotel,
                                 "b.sta = 'I'"),
                       withFallback(codeParam("CARD_ISS", "hotel_colon", "activeHotelList", "CARD_ISS_DES"), "-1"),
                       codeParam("RATECODE", "room_rate_code_colon", "ratecodeGroupHelp", "RATECODE_DES"),
                       codeParam("MARKET", "market_code_colon", "marketCodeWithFlag", "MARKET_DES"),
                       codeParam("SRC", "sourse_code_colon", "src_code_f", "SRC_DES"),
                       withFallback(translatedChoicesParam("SALE_CHANNEL", "reserve_channel_colon", "resve_type_arr",
                                                           -1, "CHANNEL_DES"),
                                    -1)},
            .title = "set_report_condition",
            .fieldsPerLine = 2,
            .onOpened = [=](FormDialog *dialog) {
                auto *fields = dialog->fields;
                auto *cardLevelInput = qobject_cast<SuggestDataInput *>(fields->control("CARD_LEVEL"));
                QObject::connect(fields, &FieldTable::edited, dialog, [=](const QByteArray &name) {
                    if (name != "CARD_TYPE")
                        return;
                    *selectedCardType = fields->text("CARD_TYPE");
                    cardLevelInput->invalidateSuggestedRecords();
                    // Another card type has other levels, so its first level is selected.
                    if (selectedCardType->isEmpty())
                        fields->set("CARD_LEVEL", {});
                    else if (!fields->text("CARD_LEVEL").isEmpty())
                        fetchLevelsOfCardType({dialog, [=](const SuggestedRecords &available) {
                                                   fields->set("CARD_LEVEL",
                                                               value(available.rows.value(0), "code").toString());
                                               }});
                });
            }};
}

} // namespace Params
