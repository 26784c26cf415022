#include "hotel/folio/folio_operation_parameters.h"

QString FolioOperationParameters::joinIds(const QList<Num> &ids)
{
    QStringList texts;
    for (const auto id : ids)
        texts.append(id.toString());
    return texts.join(u',');
}

QList<Num> FolioOperationParameters::parseIds(const QString &listed)
{
    QList<Num> ids;
    for (const auto &text : listed.split(u',', Qt::SkipEmptyParts))
        ids.append(text.toDouble());
    return ids;
}

AccountDto FolioOperationParameters::toAccountDto() const
{
    AccountDto dto;
    dto.accnt = joinIds(accounts);
    dto.partString = joinIds(lineIds);
    dto.closeId = closeId.toString();
    dto.account = lineToSplit;
    dto.account->balance = splitAmount; // the server expects it in this field
    return dto;
}

FolioOperationParameters FolioOperationParameters::fromAccountDto(const AccountDto &dto)
{
    FolioOperationParameters request{.accounts = parseIds(dto.accnt),
                                     .lineIds = parseIds(dto.partString),
                                     .closeId = dto.closeId.toDouble(),
                                     .lineToSplit = dto.account.value_or(Account())};
    request.splitAmount = request.lineToSplit.balance;
    return request;
}
