#pragma once

#include "base/callback.h"
#include "remote/fault.h"
#include "ui/grids/record_model.h"

// A value of a sheet that the user has edited, and that has to be sent to the server.
struct CellValue
{
    QString sheetName; // the name of the sheet, such as the year "2026"
    QVariant row;      // the whole row, with the new value
    QByteArray field;  // the field of the value in the row, such as "value3"
    QString name;      // describes the value in messages to the user
};

// Saves the edited values of an AutoSaveSheet one by one. It exists until all of them are saved, even if the sheet is
// closed meanwhile. If the server rejects a value, the user is told, and the sheet shows the last saved value again. If
// a colleague has changed the same value, the user is asked whether to overwrite it.
class CellStore : public QObject, public std::enable_shared_from_this<CellStore>
{
    Q_OBJECT

public:
    // Saves a value. This is a function pointer, so that it can't capture anything from the screen, which may be closed
    // before the value is saved.
    using SaveFunction = void (*)(const CellValue &cellValue, const Callback<> &saved);
    // Fetches the value that the server has now; an invalid QVariant if there is none.
    using FetchCurrentValueFunction = void (*)(const CellValue &cellValue, const Callback<QVariant> &current);
    // Returns the existing store for this sheet, or creates one. `isRecordPerRow` tells whether the server stores a row
    // as one record.
    static std::shared_ptr<CellStore> findOrCreateForSheet(const QString &sheet, SaveFunction saveOnServer,
                                                           FetchCurrentValueFunction fetchCurrent,
                                                           const RowIdentityFunction &identity, bool isRecordPerRow);

    const QString sheetName;

    // Increases with each saved value.
    int latestSaveVersion() const { return saveVersion; }
    // Sets the rows that the server has returned. `requestVersion` is the latestSaveVersion() at the time when the rows
    // were requested. Values that were saved after that are newer than the rows, and are kept.
    void setLoadedRows(const QVariantList &rows, int requestVersion);
    QVariantList allRowsIncludingPendingValues() const;

    // Saves the value on the server. If another value of the same record is being saved, waits until that is done.
    void enqueueSave(const CellValue &cellValue);
    bool hasUnsavedValue(const QVariant &row, const QByteArray &field) const
    {
        return pendingValues.contains(key(row, field));
    }
    // Calls `then` with all rows as soon as no value is waiting to be saved.
    void runWhenAllSaved(const Callback<QVariantList> &then);
    // Calls `then` as soon as no value of any sheet is waiting to be saved.
    static void runWhenAllStoresSaved(const Callback<> &then);
    // Returns how many values of all sheets couldn't be saved since the program was started.
    static int failedSaveCount();

Q_SIGNALS:
    // The value of this field has changed, or has been saved.
    void valueChanged(const QVariant &row, const QByteArray &field);
    // The reply to a save was lost, so it is unknown whether the value was saved. The sheet has to be reloaded.
    void saveReplyLost();

private:
    struct PendingValue
    {
        CellValue editedCell; // the latest value; the user may have edited it again since it was sent
        // The value that is being sent. Invalid while this value has to wait until another value of the same record is
        // saved.
        QVariant sentValue{};
        bool isEditedSinceSent() const { return value(editedCell.row, editedCell.field) != sentValue; }
    };
    struct SavedValue
    {
        QVariant row;
        QByteArray field;
        int version; // the latestSaveVersion() after it was saved
    };
    CellStore(const QString &sheet, SaveFunction saveOnServer, FetchCurrentValueFunction fetchCurrent,
              const RowIdentityFunction &identity, bool isRecordPerRow);
    QString key(const QVariant &row, const QByteArray &field) const;
    QString serverRecordKey(const CellValue &cellValue) const
    {
        return isRecordPerRow ? identity(cellValue.row) : key(cellValue.row, cellValue.field);
    }
    void copyValueToMatchingRow(QVariantList &rows, const QVariant &row, const QByteArray &field) const;
    void fetchCurrentAndSave(const QString &key);
    void saveUnlessInConflict(const QString &key, const QVariant &serverValue);
    void save(const QString &key);
    void completeWithServerValue(const QString &key, const QVariant &serverValue);
    void rememberSavedValue(const CellValue &cellValue);
    void notifyIfAllSaved();
    void sendWaitingValues();
    void handleSaved(const QString &key);
    void handleFailure(const QString &key, const Fault &fault);

    const SaveFunction saveOnServer;
    const FetchCurrentValueFunction fetchCurrentValue;
    const RowIdentityFunction identity;
    const bool isRecordPerRow;
    const QPointer<QObject> loginSession;
    QVariantList rows;
    QHash<QString, PendingValue> pendingValues;
    QHash<QString, SavedValue> valuesSavedSinceLoad;
    QList<Callback<QVariantList>> callbacksAfterAllSaved;
    QStringList saveErrorTexts; // the errors of the current series of saves, which are shown together
    int saveVersion = 0;
};
