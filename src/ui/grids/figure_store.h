#pragma once

#include "base/reply.h"
#include "remote/fault.h"
#include "ui/grids/record_model.h"

// A figure that leaves for the hotel.
struct Figure
{
    QString sheet;    // what its rows are about: "2026"
    QVariant row;     // with the figure in it
    QByteArray field; // "value3"
    QString name;     // as the user knows it
};

// The figures of a sheet that the hotel stores one by one. It keeps what the hotel has beside what is on its way there,
// and lives as long as something is, also when its sheet was closed or shows other rows. A figure that is refused goes
// back to the last one that the hotel took, and the user is told which it was. Who types over what a colleague has
// typed meanwhile is asked.
class FigureStore : public QObject, public std::enable_shared_from_this<FigureStore>
{
    Q_OBJECT

public:
    // A plain function, since it outlives the screen.
    using Send = void (*)(const Figure &figure, const Reply<> &stored);
    // What the hotel has there by now; nothing where it has none.
    using Now = void (*)(const Figure &figure, const Reply<QVariant> &now);
    // There is one for a sheet of this name as long as it is in use.
    static std::shared_ptr<FigureStore> of(const QString &sheet, Send send, Now now, const RowIdentity &identity,
                                           bool byRow);

    const QString sheet;

    // The hotel's rows. What was stored since they were asked for is newer, and so is what is on its way.
    int askedNow() const { return moment; }
    void load(const QVariantList &rows, int asked);
    QVariantList shown() const;

    void set(const Figure &figure);
    bool isUnderway(const QVariant &row, const QByteArray &field) const { return underway.contains(key(row, field)); }
    // The rows as the hotel has them, once nothing is on its way any more.
    void whenStored(const Reply<QVariantList> &go);

Q_SIGNALS:
    // The row shows another figure, or the same one that is stored now.
    void changed(const QVariant &row, const QByteArray &field);
    // Nobody knows what became of a figure.
    void doubtful();

private:
    struct Leaving
    {
        Figure wanted;   // may have been typed since
        QVariant sent{}; // nothing while another one of its record is on its way
    };
    struct Stored
    {
        QVariant row;
        QByteArray field;
        int moment;
    };
    FigureStore(const QString &sheet, Send send, Now now, const RowIdentity &identity, bool byRow);
    QString key(const QVariant &row, const QByteArray &field) const;
    QString recordOf(const Figure &figure) const
    {
        return byRow ? identity(figure.row) : key(figure.row, figure.field);
    }
    void layOver(QVariantList &rows, const QVariant &row, const QByteArray &field) const;
    void sendNow(const QString &key);
    void askOrSend(const QString &key, const QVariant &colleagues);
    void store(const QString &key);
    void giveWay(const QString &key, const QVariant &colleagues);
    void take(const Figure &figure);
    void tellStored();
    void sendNext();
    void answered(const QString &key, const Fault *fault);

    const Send send;
    const Now now;
    const RowIdentity identity;
    const bool byRow;
    const QPointer<QObject> login;
    QVariantList rows;
    QHash<QString, Leaving> underway;
    QHash<QString, Stored> stored;
    QList<Reply<QVariantList>> waiting;
    QStringList refusals; // since something was last typed in peace
    int moment = 0;
};
