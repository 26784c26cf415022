#pragma once

#include "base/callback.h"
#include "remote/call_context.h"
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
    using FetchCurrentValueFunction = void (*)(const CellValue &cellValue,
                                               const Callback<QVariant> &handleCurrentValue);
    // Returns the existing store for this sheet, or creates one. `isRecordPerRow` tells whether the server stores a
    // whole row as one record, instead of one record for each value.
    static std::shared_ptr<CellStore> findOrCreateForSheet(const QString &sheet, SaveFunction saveOnServer,
                                                           FetchCurrentValueFunction fetchCurrent,
                                                           const RowIdentityFunction &identity, bool isRecordPerRow);

    const QString sheetName;

    // Returns how many values have been saved so far.
    int savedValueCount() const { return savedCount; }
    // Sets the rows that the server has returned. Keeps the values that were saved after the request, because the rows
    // don't contain them. `savedCountAtRequest` is the savedValueCount() when the rows were requested.
    void setLoadedRows(const QVariantList &rows, int savedCountAtRequest);
    QVariantList allRowsIncludingPendingValues() const;

    // Saves the value on the server. If another value of the same record is being saved, waits until that is done.
    void enqueueSave(const CellValue &cellValue);
    bool hasUnsavedValue(const QVariant &row, const QByteArray &field) const
    {
        return pendingValues.contains(valueKeyOf(row, field));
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
        QVariant sentValue{};
        // False while this value has to wait until another value of the same record is saved. A sent value is always
        // valid, because an emptied cell contains zero.
        bool isBeingSent() const { return sentValue.isValid(); }
        bool isEditedSinceSent() const { return value(editedCell.row, editedCell.field) != sentValue; }
    };
    struct SavedValue
    {
        QVariant row;
        QByteArray field;
        int saveNumber; // 1 for the first value that was saved, 2 for the next one
    };
    CellStore(const QString &sheet, SaveFunction saveOnServer, FetchCurrentValueFunction fetchCurrent,
              const RowIdentityFunction &identity, bool isRecordPerRow);
    // Returns a text that identifies a value of the sheet by its row and field.
    QString valueKeyOf(const QVariant &row, const QByteArray &field) const;
    QString serverRecordKey(const CellValue &cellValue) const;
    void copyValueToMatchingRow(QVariantList &rows, const QVariant &row, const QByteArray &field) const;
    BackgroundCallScope createScopeHandlingFailure(const QString &valueKey);

    // The steps of a save, in this order:
    void sendWaitingValues();
    void fetchCurrentAndSave(const QString &valueKey);
    void saveUnlessInConflict(const QString &valueKey, const QVariant &serverValue);
    void save(const QString &valueKey);
    void handleSaved(const QString &valueKey);
    void handleFailure(const QString &valueKey, const Fault &fault); // instead of handleSaved()
    void completeWithServerValue(const QString &valueKey, const QVariant &serverValue);
    void rememberSavedValue(const CellValue &cellValue);
    void notifyIfAllSaved();

    const SaveFunction saveOnServer;
    const FetchCurrentValueFunction fetchCurrentValue; // may be null
    const RowIdentityFunction identity;
    const bool isRecordPerRow;            // whether the server stores a whole row as one record
    const QPointer<QObject> loginSession; // callbacks with this owner aren't called after the logout
    QVariantList rows;
    QHash<QString, PendingValue> pendingValues;      // by valueKeyOf()
    QHash<QString, SavedValue> valuesSavedSinceLoad; // by valueKeyOf()
    QList<Callback<QVariantList>> callbacksAfterAllSaved;
    QStringList saveErrorTexts; // the errors of the current series of saves, which are shown together
    int savedCount = 0;
};
