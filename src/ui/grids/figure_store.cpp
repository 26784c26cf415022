#include "ui/grids/figure_store.h"

#include "base/record.h"
#include "base/text/language.h"
#include "hotel/calls/underway.h"
#include "hotel/staff/session.h"
#include "remote/background.h"
#include "ui/forms/field_table.h"
#include "ui/panels/passing_note.h"

std::shared_ptr<FigureStore> FigureStore::of(const QString &sheet, Send send, Now now, const RowIdentity &identity,
                                             bool byRow)
{
    static QList<std::weak_ptr<FigureStore>> known;
    known.removeIf([](const auto &store) { return store.expired(); });
    // What another login left behind is never answered.
    for (const auto &one : std::as_const(known))
        if (const auto store = one.lock();
            store->send == send && store->sheet == sheet && store->login == UserManager::whileLoggedIn())
            return store;
    const std::shared_ptr<FigureStore> fresh(new FigureStore(sheet, send, now, identity, byRow));
    known += fresh;
    return fresh;
}

FigureStore::FigureStore(const QString &sheet, Send send, Now now, const RowIdentity &identity, bool byRow)
    : sheet(sheet)
    , send(send)
    , now(now)
    , identity(identity)
    , byRow(byRow)
    , login(UserManager::whileLoggedIn())
{}

QString FigureStore::key(const QVariant &row, const QByteArray &field) const
{
    return identity(row) + u'/' + QString::fromUtf8(field);
}

void FigureStore::layOver(QVariantList &rows, const QVariant &row, const QByteArray &field) const
{
    const auto name = identity(row);
    for (auto &one : rows)
        if (identity(one) == name)
            setValue(one, field, value(row, field));
}

void FigureStore::load(const QVariantList &newRows, int asked)
{
    rows = newRows;
    stored.removeIf([asked](const auto &figure) { return figure->moment <= asked; });
    for (const auto &figure : std::as_const(stored))
        layOver(rows, figure.row, figure.field);
}

QVariantList FigureStore::shown() const
{
    auto shown = rows;
    for (const auto &figure : underway)
        layOver(shown, figure.wanted.row, figure.wanted.field);
    return shown;
}

void FigureStore::set(const Figure &figure)
{
    endNotSaved();
    const auto at = key(figure.row, figure.field);
    if (underway.isEmpty())
        refusals.clear();
    underway[at].wanted = figure;
    Q_EMIT changed(figure.row, figure.field);
    sendNext();
}

// Those of one record leave one after another, or the second would take back the first.
void FigureStore::sendNext()
{
    QSet<QString> busy;
    for (const auto &figure : std::as_const(underway))
        if (figure.sent.isValid())
            busy << recordOf(figure.wanted);
    for (const auto &at : underway.keys())
        if (const auto record = recordOf(underway[at].wanted); !busy.contains(record)) {
            busy << record;
            sendNow(at);
        }
}

void FigureStore::sendNow(const QString &key)
{
    auto &figure = underway[key];
    figure.sent = value(figure.wanted.row, figure.wanted.field);
    if (!now)
        return store(key);
    const auto self = shared_from_this();
    const Background quiet({login, [=](const Fault &fault) { self->answered(key, &fault); }});
    now(Figure(figure.wanted), {login, [=](const QVariant &colleagues) { self->askOrSend(key, colleagues); }});
}

void FigureStore::askOrSend(const QString &key, const QVariant &colleagues)
{
    const auto &figure = underway[key].wanted;
    QVariant before;
    for (const auto &row : std::as_const(rows))
        if (this->key(row, figure.field) == key)
            before = value(row, figure.field);
    const Money theirs(colleagues.toDouble());
    if (!colleagues.isValid() || theirs == Money(before.toDouble()) ||
        theirs == Money(value(figure.row, figure.field).toDouble()))
        return store(key);
    const auto self = shared_from_this();
    askOver(u'\n' + figure.name + ": " + theirs.toString(), {login, [=] { self->store(key); }},
            {login, [=] { self->giveWay(key, colleagues); }});
}

void FigureStore::store(const QString &key)
{
    auto &figure = underway[key];
    figure.sent = value(figure.wanted.row, figure.wanted.field);
    const auto self = shared_from_this();
    const Background quiet({login, [=](const Fault &fault) { self->answered(key, &fault); }});
    send(Figure(figure.wanted), {login, [=] { self->answered(key, nullptr); }});
}

void FigureStore::answered(const QString &key, const Fault *fault)
{
    auto figure = underway[key];
    auto &row = figure.wanted.row;
    const auto &field = figure.wanted.field;
    const auto wanted = value(row, field);
    if (!fault) {
        setValue(row, field, figure.sent);
        take(figure.wanted);
    }
    if (wanted != figure.sent)
        return sendNow(key);

    underway.remove(key);
    sendNext();
    if (fault) {
        // Rows that were never loaded have no former figure.
        for (const auto &one : std::as_const(rows))
            if (this->key(one, field) == key)
                row = one;
        refusals +=
            LanguageUtil::getMessage(Underway::isRefused(*fault) ? Language::text("sheet_not_stored") : "{0}: {1}",
                                     figure.wanted.name, faultText(*fault));
        sayInPassing(refusals.join(u'\n'), Passing::Fault);
    }
    Q_EMIT changed(row, field);
    if (fault && !Underway::isRefused(*fault))
        Q_EMIT doubtful();
    tellStored();
}

void FigureStore::giveWay(const QString &key, const QVariant &colleagues)
{
    auto figure = underway.take(key).wanted;
    setValue(figure.row, figure.field, colleagues);
    take(figure);
    sendNext();
    Q_EMIT changed(figure.row, figure.field);
    tellStored();
}

// The hotel has it so.
void FigureStore::take(const Figure &figure)
{
    layOver(rows, figure.row, figure.field);
    stored[key(figure.row, figure.field)] = {figure.row, figure.field, ++moment};
}

void FigureStore::tellStored()
{
    if (underway.isEmpty())
        for (const auto replies = std::exchange(waiting, {}); const auto &go : replies)
            go(rows);
}

void FigureStore::whenStored(const Reply<QVariantList> &go)
{
    if (underway.isEmpty())
        go(rows);
    else
        waiting += go;
}
