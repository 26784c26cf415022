#include "screens/reports/params.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/dates/date_time_input.h"
#include "ui/fields/choice_box.h"
#include "ui/fields/inputs.h"

namespace Params {

static QDateTime dayFrom(int from)
{
    const auto today = DateUtils::bizDate.value();
    return from == FirstOfMonth ? DateUtils::getFisrtDayOfMonth(today) : DateUtils::addDays(today, from);
}

Param day(const char *key, const char *caption, int from)
{
    Param param{.key = key, .caption = caption, .control = [] { return new DateField; }};
    if (from != NoDay)
        param.begin = [from] { return dayFrom(from); };
    return param;
}

Param moment(const char *key, const char *caption, int from, bool isEnd)
{
    Param param{.key = key, .caption = caption, .control = pastTimeField};
    if (from != NoDay)
        param.begin = [=] { return momentAt(dayFrom(from).date(), isEnd ? QTime(23, 59) : QTime(0, 0)); };
    return param;
}

Param masked(const char *key, const char *caption, const char *mask)
{
    return {.key = key,
            .caption = caption,
            .control = [=] { return new DateTimeInput(mask); },
            .begin = [=] { return DateUtils::format(DateUtils::bizDate.value(), mask); },
            .rules = {.check = [=](const QVariant &typed) {
                const auto month = typed.toString().section(u'-', 1);
                const bool isRight =
                    !typed.toString().contains(u'_') && (month.isEmpty() || (month.toInt() > 0 && month.toInt() <= 12));
                return QString(isRight ? "" : "qod_input_invalid");
            }}};
}

Param text(const char *key, const char *caption)
{
    return {.key = key, .caption = caption, .control = [] { return new QLineEdit; }};
}

Param number(const char *key, const char *caption, int begin)
{
    return {.key = key,
            .caption = caption,
            .control = [] { return new CusNumericStepper; },
            .begin = [begin] { return begin; }};
}

Param fixed(const char *key, std::function<QVariant()> value) { return {.key = key, .begin = std::move(value)}; }

SuggestSource listOf(const QString &list, ListOf of, const QString &condition)
{
    if (of == OfHotel)
        return serverList(list, condition);
    return [list](const SuggestAnswer &answer) {
        FCommonFacadeService::listBySyslistMeta(HotelIds(Num(), Num()), list, {}, answer);
    };
}

Param code(const char *key, const char *caption, const char *list, const char *nameKey, ListOf of,
           const char *condition)
{
    return {
        .key = key,
        .caption = caption,
        .control = [=] { return new SuggestDataInput(SuggestCodeDescript.orOthers(), listOf(list, of, condition)); },
        .nameKey = nameKey};
}

Param profile(const char *key, const char *caption)
{
    static constexpr CodeList profiles{.key = "id",
                                       .descript = "name|descriptEn",
                                       .match = {"name", "descriptEn"},
                                       .columns = {{{"id", "record_no", 80}, {"name|descriptEn", "name", 260}}},
                                       .hidesCode = true,
                                       .others = true};
    return {.key = key, .caption = caption, .control = [] {
                return new SuggestDataInput(profiles, listOf("list_company_f", OfAll));
            }};
}

static QVariantList rowsOf(const char *listText)
{
    QVariantList rows;
    for (const auto &row : Language::list(listText)) {
        const auto label = value(row, "label");
        rows << QVariantMap{{"code", plainText(value(row, "code"))},
                            {"label", label.isValid() ? label : value(row, "descript")}};
    }
    return rows;
}

Param choice(const char *key, const char *caption, const char *listText, int begin, const char *nameKey)
{
    return {.key = key,
            .caption = caption,
            .control = [=] { return new SuggestDataInput(SuggestCodeLabel, [=] { return rowsOf(listText); }); },
            .begin = [=] { return value(rowsOf(listText).value(begin), "code"); },
            .nameKey = nameKey};
}

Param oneOf(const char *key, const char *caption, const QList<std::pair<QString, QString>> &choices)
{
    return {.key = key,
            .caption = caption,
            .control = [=] { return new ChoiceBox(choices); },
            .begin = [=] { return choices.first().first; }};
}

Param user(const char *key, const char *caption, const char *nameKey, ListOf of, bool isSelf)
{
    Param param{.key = key,
                .caption = caption,
                .control = [=] { return new SuggestDataInput(SuggestUserList.orOthers(), listOf("list_user_f", of)); },
                .nameKey = nameKey};
    if (isSelf) {
        param.begin = [] { return UserManager::getUserCode(); };
        param.ownName = UserManager::getUserName;
    }
    return param;
}

Param shift(const char *key, const char *caption, const char *allText, AllShifts all, bool isOwn)
{
    Param param{.key = key, .caption = caption, .control = [=] {
                    return new SuggestDataInput(SuggestCodeLabel, [=] {
                        return QVariantList{QVariantMap{{"code", "0"}, {"label", Language::text(allText)}}} +
                               StaticVar::cashiers();
                    });
                }};
    if (isOwn)
        param.begin = [] {
            const int own = UserManager::getCashier();
            return own > 0 ? QString::number(own) : QString();
        };
    if (all == AsNothing)
        param.give = [](const QVariant &shift) { return shift == QVariant("0") ? QStringLiteral("") : shift; };
    return param;
}

Param transaction(const char *key, const char *caption, bool shownOnly)
{
    return {.key = key, .caption = caption, .control = [=] {
                return new SuggestDataInput(SuggestCodeDescript.orOthers(), [=] {
                    return LocalDBUtil::getCodeTransactionCharge(shownOnly) +
                           LocalDBUtil::getCodeTransactionPay(shownOnly);
                });
            }};
}

Param hotel(const char *key, const char *caption, const char *list, const char *nameKey)
{
    const bool isByCode = qstrcmp(list, "activeHotelList") == 0;
    const auto isOneHotel = [] { return UserManager::getLoginType() == LoginConstant::LOGIN_TYPE_HOTEL; };
    return {
        .key = key,
        .caption = caption,
        .control =
            [=] {
                auto *field = new SuggestDataInput(SuggestCodeDescript.orOthers(), [=](const SuggestAnswer &answer) {
                    HotelIds ids;
                    if (qstrcmp(list, "hotelGroupHelp") == 0)
                        ids.hotel = 0;
                    FCommonFacadeService::listBySyslistMeta(ids, list, {}, answer);
                });
                setLocked(field, "login", isOneHotel());
                return field;
            },
        .begin =
            [=] {
                return !isOneHotel() ? QString()
                       : isByCode    ? UserManager::getHotelCode()
                                     : UserManager::getHotelId().toString();
            },
        .nameKey = nameKey,
        .ownName =
            [] {
                return LanguageUtil::isChinese() ? UserManager::getHotelDescript() : UserManager::getHotelDescriptEn();
            }};
}

Param with(Param param, const FieldRules &rules)
{
    param.rules = rules;
    return param;
}

Param onlyFilled(Param param)
{
    param.onlyFilled = true;
    return param;
}

Param wholeDay(Param param)
{
    param.give = [](const QVariant &date) -> QVariant { return DateUtils::cutDateTime(date.toDateTime()); };
    return onlyFilled(param);
}

Param orAll(Param param)
{
    param.give = [](const QVariant &code) {
        return code.toString().compare(u"ALL", Qt::CaseInsensitive) == 0 ? QStringLiteral("") : code;
    };
    return param;
}

Param orElse(Param param, const QVariant &other)
{
    param.give = [other](const QVariant &value) { return value.toString().isEmpty() ? other : value; };
    return param;
}

FieldRules rangeFrom(const char *begin, int days, const char *tooLong)
{
    return {.check =
                [=](const QVariant &end, const FieldTable &form) {
                    const int length = DateUtils::dayDifference(form.value(begin).toDateTime(), end.toDateTime());
                    return QString(days > 0 && length > days ? tooLong : "");
                },
            .from = {begin}};
}

FieldRules limitedFrom(const char *begin)
{
    return {.check = [=](const QVariant &end, const FieldTable &form) {
        const auto from = form.value(begin).toDateTime(), to = end.toDateTime();
        if (!from.isValid() || !to.isValid())
            return QStringLiteral("card_select_dateBegin");
        const auto limit = SysOptionUtil::getStringSysOptionByCatalogAndItem("system", "repDateLimit", "30");
        return int(limit.toDouble()) < DateUtils::dayDifference(from, to)
                   ? LanguageUtil::getMessage(Language::text("report_range_limit"), limit)
                   : QString();
    }};
}

QVariant momentText(const QVariant &moment) { return DateUtils::format(moment, "YYYY-MM-DD JJ:NN:SS"); }

std::pair<QDateTime, QDateTime> monthOf(const QDateTime &day)
{
    const auto first = DateUtils::getFisrtDayOfMonth(day);
    return {first, first.addMonths(1).addDays(-1)};
}

} // namespace Params
