#pragma once

#include "base/callback.h"
#include "remote/fault.h"
#include "ui/grids/record_model.h"

// A figure that leaves for the hotel.
struct CellValue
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
class CellStore : public QObject, public std::enable_shared_from_this<CellStore>
{
    Q_OBJECT

public:
    // A plain function, since it outlives the screen.
    using SaveFunction = void (*)(const CellValue &figure, const Callback<> &stored);
    // What the hotel has there by now; nothing where it has none.
    using FetchFunction = void (*)(const CellValue &figure, const Callback<QVariant> &now);
    // There is one for a sheet of this name as long as it is in use.
    static std::shared_ptr<CellStore> of(const QString &sheet, SaveFunction send, FetchFunction now,
                                         const RowIdentity &identity, bool byRow);

    const QString sheet;

    // The hotel's rows. What was stored since they were asked for is newer, and so is what is on its way.
    int currentVersion() const { return version; }
    void load(const QVariantList &rows, int asked);
    QVariantList rowsWithPending() const;

    void set(const CellValue &figure);
    bool isPending(const QVariant &row, const QByteArray &field) const
    {
        return pendingValues.contains(key(row, field));
    }
    // The rows as the hotel has them, once nothing is on its way any more.
    void notifyWhenSaved(const Callback<QVariantList> &go);

Q_SIGNALS:
    // The row shows another figure, or the same one that is stored now.
    void changed(const QVariant &row, const QByteArray &field);
    // Nobody knows what became of a figure.
    void outcomeUnknown();

private:
    struct PendingValue
    {
        CellValue cell;       // may have been typed since
        QVariant sentValue{}; // nothing while another one of its record is on its way
    };
    struct SavedValue
    {
        QVariant row;
        QByteArray field;
        int version;
    };
    CellStore(const QString &sheet, SaveFunction send, FetchFunction now, const RowIdentity &identity, bool byRow);
    QString key(const QVariant &row, const QByteArray &field) const;
    QString recordKey(const CellValue &figure) const
    {
        return isRecordPerRow ? identity(figure.row) : key(figure.row, figure.field);
    }
    void applyTo(QVariantList &rows, const QVariant &row, const QByteArray &field) const;
    void checkAndSend(const QString &key);
    void confirmOrSend(const QString &key, const QVariant &colleagues);
    void save(const QString &key);
    void acceptServerValue(const QString &key, const QVariant &colleagues);
    void recordSaved(const CellValue &figure);
    void notifySaved();
    void sendNext();
    void handleReply(const QString &key, const Fault *fault);

    const SaveFunction send;
    const FetchFunction fetchCurrent;
    const RowIdentity identity;
    const bool isRecordPerRow;
    const QPointer<QObject> login;
    QVariantList rows;
    QHash<QString, PendingValue> pendingValues;
    QHash<QString, SavedValue> savedValues;
    QList<Callback<QVariantList>> waitingReplies;
    QStringList errors; // since something was last typed in peace
    int version = 0;
};
