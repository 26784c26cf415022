#include "base/entity.h"

#include "base/date_utils.h"

#include "moc_entity.cpp"

RECORDS(BaseEntity, EntityInfo, OperationInfo, BaseDto, Container, ROResult, CompressedResult)

static QString byWhom(const QString &user, const QDateTime &time)
{
    return (user + u' ' + DateUtils::format(time)).trimmed();
}

QString OperationInfo::created() const { return byWhom(createUser, createDatetime); }

QString OperationInfo::modified() const { return byWhom(modifyUser, modifyDatetime); }
