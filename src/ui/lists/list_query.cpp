#include "ui/lists/list_query.h"

#include "base/column_names.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"

#include <QAbstractButton>
#include <QMetaProperty>
#include <QRegularExpression>

static bool isEmptySearchValue(const QVariant &value)
{
    if (value.metaType() == QMetaType::fromType<Num>()) // a number that may be unset
        return !value.value<Num>().hasValue();
    switch (value.typeId()) {
    case QMetaType::QString:
        return value.toString().trimmed().isEmpty();
    case QMetaType::QDateTime:
        return !value.toDateTime().isValid();
    case QMetaType::Double:
        return std::isnan(value.toDouble());
    case QMetaType::Int: // 0 means that the user hasn't entered a number
        return value.toInt() == 0;
    default:
        return !value.isValid();
    }
}

// Returns the value to insert for a placeholder, which is "?", "?%" or "%?%".
static QVariant placeholderValue(const QString &placeholder, const QVariant &searchValue)
{
    const bool isText = searchValue.typeId() == QMetaType::QString;
    const auto text = searchValue.toString().trimmed();
    if (placeholder != u"?") // searches for a part of a text: "%?%" becomes "%Zhou%"
        return QString(placeholder).replace(u'?', text);
    // A plain "?" is compared exactly, so its value is a number or code. An input method may have typed wide
    // characters: ７０３ is room 703.
    return isText ? QVariant(text.normalized(QString::NormalizationForm_KC)) : searchValue;
}

static void appendWithAnd(QString &conditions, const QString &newCondition)
{
    if (!conditions.isEmpty())
        conditions += " AND ";
    conditions += newCondition;
}

void addCondition(ListQuery &query, const QString &conditionOrFieldName, const QVariant &value)
{
    if (isEmptySearchValue(value))
        return;
    static const QRegularExpression fieldNamePattern(QStringLiteral("^\\w+$"));
    const bool isFieldName = fieldNamePattern.match(conditionOrFieldName).hasMatch();
    if (isFieldName) {
        const bool isText = value.typeId() == QMetaType::QString;
        query.fields[conditionOrFieldName] = isText ? QVariant(value.toString().trimmed()) : value;
        return;
    }
    static const QRegularExpression placeholderPattern(QStringLiteral("%?\\?%?"));
    QVariantList values;
    for (auto placeholders = placeholderPattern.globalMatch(conditionOrFieldName); placeholders.hasNext();)
        values << placeholderValue(placeholders.next().captured(), value);
    const auto sql = QString(conditionOrFieldName).replace(placeholderPattern, QStringLiteral("?"));
    appendWithAnd(query.condition, u'(' + bindSqlValues(sql, values) + u')');
}

ListQuery createSearchQuery(const QList<SearchFieldDefinition> &fields)
{
    ListQuery query;
    for (const auto &search : fields) {
        const auto *checkBox = qobject_cast<QAbstractButton *>(search.field);
        const bool isUnchecked = checkBox && !checkBox->isChecked();
        const bool isHiddenByRule = search.rules.isShown && search.field->isHidden();
        if (!search.conditionOrFieldName.isEmpty() && !isUnchecked && !isHiddenByRule)
            addCondition(query, search.conditionOrFieldName,
                         search.field->metaObject()->userProperty().read(search.field));
    }
    return query;
}

void ListCallback::operator()(const QVariantList &rows) const
{
    Container container;
    container.totalRows = int(rows.size());
    container.results = rows;
    show(container);
}

ListCallback createColumnRenamingCallback(const ListCallback &answer)
{
    const Callback<Container> showPage = answer;
    const auto renameAndShow = [showPage](Container page) {
        for (auto &row : page.results)
            row = convertRowKeysToFieldNames(row);
        showPage(page);
    };
    return Callback<Container>{showPage, renameAndShow};
}

void fetchList(const QString &list, const ListQuery &query, const ListCallback &answer, const Callback<Fault> &failed)
{
    const bool fetchesOnePage = query.pageSize > 0;
    // A "syslist meta" is the server's definition of a list.
    if (fetchesOnePage)
        FCommonFacadeService::findBizObjBySyslistMetaCode(
            list, QString::number(query.page), QString::number(query.pageSize), query.condition, answer, failed);
    else
        FCommonFacadeService::listBySyslistMeta(list, query.condition, answer, failed);
}

ListSource::ListSource(const char *list, const QString &fixedCondition)
    : fetch([code = QString::fromLatin1(list), fixedCondition](ListQuery query, const ListCallback &show) {
        if (!fixedCondition.isEmpty())
            appendWithAnd(query.condition, fixedCondition);
        fetchList(code, query, show);
    })
{}
