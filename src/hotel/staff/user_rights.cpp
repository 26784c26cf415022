#include "hotel/staff/user_rights.h"

// Returns the state of a category's check box. `allowedCount` of its `count` rights are checked.
static QString checkBoxStateCode(qsizetype allowedCount, qsizetype count)
{
    if (allowedCount == count)
        return QStringLiteral("checked");
    return allowedCount > 0 ? QStringLiteral("indeterminate") : QStringLiteral("unchecked");
}

QVariantList buildRightsTree(const QList<UserAuthAllowDto> &rights, const QVariantList &categories)
{
    const auto createRow = [](const QVariant &source, const QString &mark) {
        return QVariantMap{{"id", value(source, "code")},
                           {"descript", value(source, "descript")},
                           {"descriptEn", value(source, "descriptEn")},
                           {"mark", mark}};
    };
    QVariantList tree;
    for (const auto &category : categories) {
        const auto categoryCode = value(category, "code").toString();
        QVariantList children;
        int allowedCount = 0;
        for (const auto &right : rights) {
            const bool belongsToCategory =
                right.userAuth && !right.userAuth->parentCode.isEmpty() && right.userAuth->parentCode == categoryCode;
            if (!belongsToCategory)
                continue;
            if (right.isAllow)
                ++allowedCount;
            children << createRow(QVariant::fromValue(*right.userAuth),
                                  right.isAllow ? QStringLiteral("checked") : QStringLiteral("unchecked"));
        }
        if (children.isEmpty())
            continue;
        auto categoryRow = createRow(category, checkBoxStateCode(allowedCount, children.size()));
        categoryRow["children"] = children;
        tree << categoryRow;
    }
    return tree;
}

QString userRightCodesToSave(const QList<UserAuthAllowDto> &rights, const QVariantList &tree,
                             const QList<UserAuthAllowDto> &current)
{
    QHash<QString, bool> checkedRights, newStatesOfChangedRights; // by the code of the right
    for (const auto &category : tree)
        for (const auto &right : value(category, "children").toList())
            checkedRights[value(right, "id").toString()] = value(right, "mark") == QVariant("checked");
    for (const auto &right : rights)
        if (right.userAuth && checkedRights.value(right.userAuth->code, right.isAllow) != right.isAllow)
            newStatesOfChangedRights[right.userAuth->code] = !right.isAllow;
    QStringList codes;
    for (const auto &right : current)
        if (right.userAuth && newStatesOfChangedRights.value(right.userAuth->code, right.isAllow))
            codes << right.userAuth->code;
    return codes.join(u',');
}
