#include "ui/grids/cell_store.h"

#include "base/record.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "ui/forms/field_table.h"
#include "ui/panels/toast.h"

std::shared_ptr<CellStore> CellStore::of(const QString &sheet, SaveFunction send, FetchFunction fetchCurrent,
                                         const RowIdentity &identity, bool byRow)
{
    static QList<std::weak_ptr<CellStore>> stores;
    stores.removeIf([](const auto &store) { return store.expired(); });
    // Uses only stores of the current login. Calls from an earlier login never get a reply, so its stores would wait
    // forever.
    for (const auto &entry : std::as_const(stores))
        if (const auto store = entry.lock();
            store->send == send && store->sheet == sheet && store->login == UserManager::sessionContext())
            return store;
    const std::shared_ptr<CellStore> fresh(new CellStore(sheet, send, fetchCurrent, identity, byRow));
    stores += fresh;
    return fresh;
}

CellStore::CellStore(const QString &sheet, SaveFunction send, FetchFunction fetchCurrent, const RowIdentity &identity,
                     bool byRow)
    : sheet(sheet)
    , send(send)
    , fetchCurrent(fetchCurrent)
    , identity(identity)
    , isRecordPerRow(byRow)
    , login(UserManager::sessionContext())
{}

QString CellStore::key(const QVariant &row, const QByteArray &field) const
{
    return identity(row) + u'/' + QString::fromUtf8(field);
}

void CellStore::applyTo(QVariantList &rows, const QVariant &row, const QByteArray &field) const
{
    const auto name = identity(row);
    for (auto &other : rows)
        if (identity(other) == name)
            setValue(other, field, value(row, field));
}

void CellStore::load(const QVariantList &newRows, int requestVersion)
{
    rows = newRows;
    savedValues.removeIf([requestVersion](const auto &figure) { return figure->version <= requestVersion; });
    for (const auto &figure : std::as_const(savedValues))
        applyTo(rows, figure.row, figure.field);
}

QVariantList CellStore::rowsWithPending() const
{
    auto shown = rows;
    for (const auto &figure : pendingValues)
        applyTo(shown, figure.cell.row, figure.cell.field);
    return shown;
}

void CellStore::set(const CellValue &figure)
{
    hideNotSavedToast();
    const auto at = key(figure.row, figure.field);
    if (pendingValues.isEmpty())
        errors.clear();
    pendingValues[at].cell = figure;
    Q_EMIT changed(figure.row, figure.field);
    sendNext();
}

// Sends the next values. If several values belong to the same record, they are sent one after another. Otherwise, the
// second call would overwrite the value of the first one.
void CellStore::sendNext()
{
    QSet<QString> busy;
    for (const auto &figure : std::as_const(pendingValues))
        if (figure.sentValue.isValid())
            busy << recordKey(figure.cell);
    for (const auto &at : pendingValues.keys())
        if (const auto record = recordKey(pendingValues[at].cell); !busy.contains(record)) {
            busy << record;
            checkAndSend(at);
        }
}

void CellStore::checkAndSend(const QString &key)
{
    auto &figure = pendingValues[key];
    figure.sentValue = value(figure.cell.row, figure.cell.field);
    if (!fetchCurrent)
        return save(key);
    const auto self = shared_from_this();
    const BackgroundScope quiet({login, [=](const Fault &fault) { self->handleReply(key, &fault); }});
    fetchCurrent(CellValue(figure.cell),
                 {login, [=](const QVariant &serverValue) { self->confirmOrSend(key, serverValue); }});
}

void CellStore::confirmOrSend(const QString &key, const QVariant &serverValue)
{
    const auto &figure = pendingValues[key].cell;
    QVariant before;
    for (const auto &row : std::as_const(rows))
        if (this->key(row, figure.field) == key)
            before = value(row, figure.field);
    const Money theirs(serverValue.toDouble());
    if (!serverValue.isValid() || theirs == Money(before.toDouble()) ||
        theirs == Money(value(figure.row, figure.field).toDouble()))
        return save(key);
    const auto self = shared_from_this();
    confirmOverwrite(u'\n' + figure.name + ": " + theirs.toString(), {login, [=] { self->save(key); }},
                     {login, [=] { self->acceptServerValue(key, serverValue); }});
}

void CellStore::save(const QString &key)
{
    auto &figure = pendingValues[key];
    figure.sentValue = value(figure.cell.row, figure.cell.field);
    const auto self = shared_from_this();
    const BackgroundScope quiet({login, [=](const Fault &fault) { self->handleReply(key, &fault); }});
    send(CellValue(figure.cell), {login, [=] { self->handleReply(key, nullptr); }});
}

void CellStore::handleReply(const QString &key, const Fault *fault)
{
    auto figure = pendingValues[key];
    auto &row = figure.cell.row;
    const auto &field = figure.cell.field;
    const auto wanted = value(row, field);
    if (!fault) {
        setValue(row, field, figure.sentValue);
        recordSaved(figure.cell);
    }
    if (wanted != figure.sentValue)
        return checkAndSend(key);

    pendingValues.remove(key);
    sendNext();
    if (fault) {
        // Restores the last saved value. If the row isn't among the loaded ones, that value is unknown.
        for (const auto &other : std::as_const(rows))
            if (this->key(other, field) == key)
                row = other;
        errors += LanguageUtil::getMessage(PendingRequest::isNotProcessed(*fault) ? Language::text("sheet_not_stored")
                                                                                  : "{0}: {1}",
                                           figure.cell.name, faultText(*fault));
        showToast(errors.join(u'\n'), ToastKind::Error);
    }
    Q_EMIT changed(row, field);
    if (fault && !PendingRequest::isNotProcessed(*fault))
        Q_EMIT outcomeUnknown();
    notifySaved();
}

void CellStore::acceptServerValue(const QString &key, const QVariant &serverValue)
{
    auto figure = pendingValues.take(key).cell;
    setValue(figure.row, figure.field, serverValue);
    recordSaved(figure);
    sendNext();
    Q_EMIT changed(figure.row, figure.field);
    notifySaved();
}

void CellStore::recordSaved(const CellValue &figure)
{
    applyTo(rows, figure.row, figure.field);
    savedValues[key(figure.row, figure.field)] = {figure.row, figure.field, ++version};
}

void CellStore::notifySaved()
{
    if (pendingValues.isEmpty())
        for (const auto replies = std::exchange(waitingReplies, {}); const auto &then : replies)
            then(rows);
}

void CellStore::notifyWhenSaved(const Callback<QVariantList> &then)
{
    if (pendingValues.isEmpty())
        then(rows);
    else
        waitingReplies += then;
}
