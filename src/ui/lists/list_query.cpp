#include "ui/lists/list_query.h"

#include "base/column_names.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"

#include <QAbstractButton>
#include <QMetaProperty>
#include <QRegularExpression>

static bool isEmptySearchValue(const QVariant &value)
{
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
        return !value.isValid() || (value.metaType() == QMetaType::fromType<Num>() && !value.value<Num>().hasValue());
    }
}

void addCondition(ListQuery &query, const QString &condition, const QVariant &value)
{
    if (isEmptySearchValue(value))
        return;
    const bool isText = value.typeId() == QMetaType::QString;
    const auto text = value.toString().trimmed();
    static const QRegularExpression fieldNamePattern(QStringLiteral("^\\w+$")), placeholder(QStringLiteral("%?\\?%?"));
    if (fieldNamePattern.match(condition).hasMatch()) {
        query.fields[condition] = isText ? QVariant(text) : value;
        return;
    }
    QVariantList values;
    for (auto found = placeholder.globalMatch(condition); found.hasNext();) {
        const auto matchedText = found.next().captured();
        // "?%" or "%?%" searches for a part of a text. A plain "?" is compared exactly, so its value is a number or
        // code. An input method may have typed full-width characters there, which are replaced by normal ones.
        if (matchedText != u"?")
            values << QString(matchedText).replace(u'?', text);
        else if (isText)
            values << text.normalized(QString::NormalizationForm_KC);
        else
            values << value;
    }
    query.condition += (query.condition.isEmpty() ? "(" : " AND (") +
                       bindSqlValues(QString(condition).replace(placeholder, QStringLiteral("?")), values) + u')';
}

ListQuery createSearchQuery(const QList<SearchFieldDefinition> &fields)
{
    ListQuery query;
    for (const auto &search : fields) {
        const auto *checkBox = qobject_cast<QAbstractButton *>(search.field);
        const bool isUnchecked = checkBox && !checkBox->isChecked();
        const bool isHidden = search.rules.isShown && search.field->isHidden();
        if (!search.conditionTemplate.isEmpty() && !isUnchecked && !isHidden)
            addCondition(query, search.conditionTemplate,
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
    return Callback<Container>{answer, [show = Callback<Container>(answer)](Container page) {
                                   for (auto &row : page.results)
                                       row = convertRowKeysToFieldNames(row);
                                   show(page);
                               }};
}

void fetchList(const QString &list, const ListQuery &query, const ListCallback &answer, const Callback<Fault> &failed)
{
    if (query.pageSize > 0)
        FCommonFacadeService::findBizObjBySyslistMetaCode(
            list, QString::number(query.page), QString::number(query.pageSize), query.condition, answer, failed);
    else
        FCommonFacadeService::listBySyslistMeta(list, query.condition, answer, failed);
}

ListSource::ListSource(const char *list, const QString &fixedCondition)
    : fetch([code = QString::fromLatin1(list), fixedCondition](ListQuery query, const ListCallback &show) {
        if (!fixedCondition.isEmpty())
            query.condition += (query.condition.isEmpty() ? QString() : QStringLiteral(" AND ")) + fixedCondition;
        fetchList(code, query, show);
    })
{}
