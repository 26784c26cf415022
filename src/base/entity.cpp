#include "base/entity.h"

#include "base/date_utils.h"

#include "moc_entity.cpp"

RECORDS(BaseEntity, EntityInfo, OperationInfo, BaseDto, Container, ROResult, CompressedResult)

static QString userAndTimeText(const QString &user, const QDateTime &time)
{
    return (user + u' ' + DateUtils::format(time)).trimmed();
}

QString OperationInfo::createdText() const { return userAndTimeText(createUser, createDatetime); }

QString OperationInfo::modifiedText() const { return userAndTimeText(modifyUser, modifyDatetime); }
