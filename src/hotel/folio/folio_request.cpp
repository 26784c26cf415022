#include "hotel/folio/folio_request.h"

QString FolioRequest::listed(const QList<Num> &ids)
{
    QStringList texts;
    for (const auto id : ids)
        texts.append(id.toString());
    return texts.join(u',');
}

QList<Num> FolioRequest::ids(const QString &listed)
{
    QList<Num> ids;
    for (const auto &text : listed.split(u',', Qt::SkipEmptyParts))
        ids.append(text.toDouble());
    return ids;
}

AccountDto FolioRequest::dto() const
{
    AccountDto dto;
    dto.accnt = listed(accounts);
    dto.partString = listed(lines);
    dto.closeId = closeId.toString();
    dto.account = line;
    dto.account->balance = part;
    return dto;
}

FolioRequest FolioRequest::of(const AccountDto &dto)
{
    FolioRequest request{ids(dto.accnt), ids(dto.partString), dto.closeId.toDouble(), dto.account.value_or(Account())};
    request.part = request.line.balance;
    return request;
}
