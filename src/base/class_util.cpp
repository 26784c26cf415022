#include "base/class_util.h"

QString ClassUtil::getClassName(const QVariant &recordOrName)
{
    const auto *type = RecordType::of(recordOrName.metaType());
    QString name = type ? QString::fromLatin1(type->wireName) : recordOrName.toString();
    if (const auto colons = name.indexOf(QLatin1String("::")); colons >= 0)
        name.replace(colons, 2, u'.');
    return name;
}

QString ClassUtil::getClassShortName(const QVariant &recordOrName)
{
    return getClassName(recordOrName).section(u'.', -1);
}

const RecordType *ClassUtil::getClassByName(const QString &name)
{
    const bool hasPackage = name.contains(PACKAGE_NAME, Qt::CaseInsensitive);
    const QString fullName = hasPackage ? name : PACKAGE_NAME + u'.' + name;
    return RecordType::findByName(getClassName(fullName).toLatin1());
}

QVariant ClassUtil::generateInstance(const QString &name, const QString &parameters)
{
    const auto *type = RecordType::findByName(getClassName(name).toLatin1()); // without adding a missing package
    if (!type)
        return {};
    QVariant record(type->type);
    for (const auto &assignment : parameters.split(u'&', Qt::SkipEmptyParts)) { // such as "count=2"
        const QByteArray field = assignment.section(u'=', 0, 0).toLatin1();
        const QString text = assignment.section(u'=', 1, 1);
        const bool isTextAccepted = setValue(record, field, text);
        if (!isTextAccepted) // an amount, for example, can only be set as a number
            setValue(record, field, text.toDouble());
    }
    return record;
}

void BeanUtils::copyProperties(const QVariant &source, QVariant &target, const QStringList &except)
{
    const auto fields = toMap(source);
    for (auto field = fields.begin(); field != fields.end(); ++field)
        if (!except.contains(field.key()))
            setValue(target, field.key().toLatin1(), *field);
}
