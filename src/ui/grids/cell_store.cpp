#include "ui/grids/cell_store.h"

#include "base/record.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "ui/forms/field_table.h"
#include "ui/panels/toast.h"

std::shared_ptr<CellStore> CellStore::of(const QString &sheet, SaveFunction send, FetchFunction now,
                                         const RowIdentity &identity, bool byRow)
{
    static QList<std::weak_ptr<CellStore>> known;
    known.removeIf([](const auto &store) { return store.expired(); });
    // What another login left behind is never answered.
    for (const auto &one : std::as_const(known))
        if (const auto store = one.lock();
            store->send == send && store->sheet == sheet && store->login == UserManager::sessionContext())
            return store;
    const std::shared_ptr<CellStore> fresh(new CellStore(sheet, send, now, identity, byRow));
    known += fresh;
    return fresh;
}

CellStore::CellStore(const QString &sheet, SaveFunction send, FetchFunction now, const RowIdentity &identity,
                     bool byRow)
    : sheet(sheet)
    , send(send)
    , fetchCurrent(now)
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
    for (auto &one : rows)
        if (identity(one) == name)
            setValue(one, field, value(row, field));
}

void CellStore::load(const QVariantList &newRows, int asked)
{
    rows = newRows;
    savedValues.removeIf([asked](const auto &figure) { return figure->version <= asked; });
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

// Those of one record leave one after another, or the second would take back the first.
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
                 {login, [=](const QVariant &colleagues) { self->confirmOrSend(key, colleagues); }});
}

void CellStore::confirmOrSend(const QString &key, const QVariant &colleagues)
{
    const auto &figure = pendingValues[key].cell;
    QVariant before;
    for (const auto &row : std::as_const(rows))
        if (this->key(row, figure.field) == key)
            before = value(row, figure.field);
    const Money theirs(colleagues.toDouble());
    if (!colleagues.isValid() || theirs == Money(before.toDouble()) ||
        theirs == Money(value(figure.row, figure.field).toDouble()))
        return save(key);
    const auto self = shared_from_this();
    confirmOverwrite(u'\n' + figure.name + ": " + theirs.toString(), {login, [=] { self->save(key); }},
                     {login, [=] { self->acceptServerValue(key, colleagues); }});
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
        // Rows that were never loaded have no former figure.
        for (const auto &one : std::as_const(rows))
            if (this->key(one, field) == key)
                row = one;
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

void CellStore::acceptServerValue(const QString &key, const QVariant &colleagues)
{
    auto figure = pendingValues.take(key).cell;
    setValue(figure.row, figure.field, colleagues);
    recordSaved(figure);
    sendNext();
    Q_EMIT changed(figure.row, figure.field);
    notifySaved();
}

// The hotel has it so.
void CellStore::recordSaved(const CellValue &figure)
{
    applyTo(rows, figure.row, figure.field);
    savedValues[key(figure.row, figure.field)] = {figure.row, figure.field, ++version};
}

void CellStore::notifySaved()
{
    if (pendingValues.isEmpty())
        for (const auto replies = std::exchange(waitingReplies, {}); const auto &go : replies)
            go(rows);
}

void CellStore::notifyWhenSaved(const Callback<QVariantList> &go)
{
    if (pendingValues.isEmpty())
        go(rows);
    else
        waitingReplies += go;
}
