#include "ui/grids/cell_store.h"

#include "base/record.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/staff/session.h"
#include "ui/forms/field_table.h"
#include "ui/panels/toast.h"

// Doesn't own the stores. A store exists as long as its sheet or a callback of one of its saves.
static QList<std::weak_ptr<CellStore>> existingCellStores;
static int failedCellSaveCount = 0;

std::shared_ptr<CellStore> CellStore::findOrCreateForSheet(const QString &sheet, SaveFunction saveOnServer,
                                                           FetchCurrentValueFunction fetchCurrent,
                                                           const RowIdentityFunction &identity, bool isRecordPerRow)
{
    existingCellStores.removeIf([](const auto &store) { return store.expired(); });
    // Uses only stores of the current login. Calls from an earlier login never get a reply, so its stores would wait
    // forever.
    for (const auto &entry : std::as_const(existingCellStores)) {
        const auto store = entry.lock(); // not null, because the expired ones have just been removed
        // Different tables may have a sheet with the same name, such as "2026". Their functions for saving differ.
        const bool isSameSheet = store->saveOnServer == saveOnServer && store->sheetName == sheet;
        if (isSameSheet && store->loginSession == UserManager::sessionContext())
            return store;
    }
    const std::shared_ptr<CellStore> newStore(
        new CellStore(sheet, saveOnServer, fetchCurrent, identity, isRecordPerRow));
    existingCellStores += newStore;
    return newStore;
}

CellStore::CellStore(const QString &sheet, SaveFunction saveOnServer, FetchCurrentValueFunction fetchCurrent,
                     const RowIdentityFunction &identity, bool isRecordPerRow)
    : sheetName(sheet)
    , saveOnServer(saveOnServer)
    , fetchCurrentValue(fetchCurrent)
    , identity(identity)
    , isRecordPerRow(isRecordPerRow)
    , loginSession(UserManager::sessionContext())
{}

QString CellStore::valueKeyOf(const QVariant &row, const QByteArray &field) const
{
    return identity(row) + u'/' + QString::fromUtf8(field);
}

// Returns a text that identifies the server's record to which the value belongs: that of the whole row, or one for this
// value only.
QString CellStore::serverRecordKey(const CellValue &cellValue) const
{
    return isRecordPerRow ? identity(cellValue.row) : valueKeyOf(cellValue.row, cellValue.field);
}

void CellStore::copyValueToMatchingRow(QVariantList &rows, const QVariant &row, const QByteArray &field) const
{
    const auto rowId = identity(row);
    for (auto &otherRow : rows)
        if (identity(otherRow) == rowId)
            setValue(otherRow, field, value(row, field));
}

void CellStore::setLoadedRows(const QVariantList &newRows, int savedCountAtRequest)
{
    rows = newRows;
    const auto wasSavedBeforeRequest = [=](const auto &hashIterator) {
        return hashIterator->saveNumber <= savedCountAtRequest;
    };
    valuesSavedSinceLoad.removeIf(wasSavedBeforeRequest); // the new rows contain these values
    for (const auto &savedValue : std::as_const(valuesSavedSinceLoad))
        copyValueToMatchingRow(rows, savedValue.row, savedValue.field);
}

QVariantList CellStore::allRowsIncludingPendingValues() const
{
    auto rowsToShow = rows;
    for (const auto &pending : pendingValues)
        copyValueToMatchingRow(rowsToShow, pending.editedCell.row, pending.editedCell.field);
    return rowsToShow;
}

void CellStore::enqueueSave(const CellValue &cellValue)
{
    hideNotSavedToast(); // shown if the user has kept a colleague's change of an earlier value
    const auto valueKey = valueKeyOf(cellValue.row, cellValue.field);
    if (pendingValues.isEmpty())
        saveErrorTexts.clear(); // a new series of saves begins
    pendingValues[valueKey].editedCell = cellValue;
    Q_EMIT valueChanged(cellValue.row, cellValue.field);
    sendWaitingValues();
}

// Sends the next values. If several values belong to the same record, they are sent one after another. Otherwise, the
// second call would overwrite the value of the first one.
void CellStore::sendWaitingValues()
{
    QSet<QString> busyRecords;
    for (const auto &pending : std::as_const(pendingValues))
        if (pending.isBeingSent())
            busyRecords << serverRecordKey(pending.editedCell);
    for (const auto &valueKey : pendingValues.keys()) { // a copy of the keys, because a save may end at once
        const auto record = serverRecordKey(pendingValues[valueKey].editedCell);
        if (busyRecords.contains(record))
            continue;
        busyRecords << record;
        fetchCurrentAndSave(valueKey);
    }
}

// Calls handleFailure() if a remote call fails that was sent while the returned object existed.
BackgroundCallScope CellStore::createScopeHandlingFailure(const QString &valueKey)
{
    const auto self = shared_from_this();
    return BackgroundCallScope({loginSession, [=](const Fault &fault) { self->handleFailure(valueKey, fault); }});
}

void CellStore::fetchCurrentAndSave(const QString &valueKey)
{
    auto &pending = pendingValues[valueKey];
    pending.sentValue = value(pending.editedCell.row, pending.editedCell.field); // marks it as being sent
    if (!fetchCurrentValue) {
        save(valueKey);
        return;
    }
    const auto self = shared_from_this();
    const auto failureScope = createScopeHandlingFailure(valueKey); // for the call below
    const auto cellValue = pending.editedCell; // a copy, because the pending value may be removed meanwhile
    fetchCurrentValue(cellValue, {loginSession, [=](const QVariant &serverValue) {
                                      self->saveUnlessInConflict(valueKey, serverValue);
                                  }});
}

// Saves the value. If a colleague has changed it since the sheet was loaded, asks the user first.
void CellStore::saveUnlessInConflict(const QString &valueKey, const QVariant &serverValue)
{
    const auto &cellValue = pendingValues[valueKey].editedCell;
    QVariant loadedValue;
    for (const auto &row : std::as_const(rows))
        if (valueKeyOf(row, cellValue.field) == valueKey)
            loadedValue = value(row, cellValue.field);
    // All values of a sheet are numbers. The server sends some of them as texts, so "12.00" has to equal 12.
    const Money serverAmount(serverValue.toDouble()), loadedAmount(loadedValue.toDouble());
    const Money typedAmount(value(cellValue.row, cellValue.field).toDouble());
    const bool isInConflict = serverValue.isValid() && serverAmount != loadedAmount && serverAmount != typedAmount;
    if (!isInConflict) {
        save(valueKey);
        return;
    }
    const auto self = shared_from_this();
    const auto overwrite = [=] { self->save(valueKey); };
    const auto keepColleaguesValue = [=] { self->completeWithServerValue(valueKey, serverValue); };
    const QString colleaguesValueForQuestion = u'\n' + cellValue.name + ": " + serverAmount.toString();
    confirmOverwritingServerChanges(colleaguesValueForQuestion, {loginSession, overwrite},
                                    {loginSession, keepColleaguesValue});
}

void CellStore::save(const QString &valueKey)
{
    auto &pending = pendingValues[valueKey];
    // The user may have edited the value again since fetchCurrentAndSave().
    pending.sentValue = value(pending.editedCell.row, pending.editedCell.field);
    const auto self = shared_from_this();
    const auto failureScope = createScopeHandlingFailure(valueKey); // for the call below
    const auto cellValue = pending.editedCell; // a copy, because the pending value may be removed meanwhile
    saveOnServer(cellValue, {loginSession, [=] { self->handleSaved(valueKey); }});
}

void CellStore::handleSaved(const QString &valueKey)
{
    const auto pending = pendingValues[valueKey];
    if (pending.isEditedSinceSent()) {
        auto savedCell = pending.editedCell;
        setValue(savedCell.row, savedCell.field, pending.sentValue);
        rememberSavedValue(savedCell);
        fetchCurrentAndSave(valueKey); // saves the newer value
    } else {
        completeWithServerValue(valueKey, pending.sentValue);
    }
}

void CellStore::handleFailure(const QString &valueKey, const Fault &fault)
{
    if (pendingValues[valueKey].isEditedSinceSent()) { // the rejected value doesn't matter any more
        fetchCurrentAndSave(valueKey);
        return;
    }
    auto cellValue = pendingValues.take(valueKey).editedCell;
    sendWaitingValues();
    ++failedCellSaveCount;
    // Restores the last saved value. If the row isn't among the loaded ones, that value is unknown, and the typed one
    // stays visible.
    for (const auto &savedRow : std::as_const(rows))
        if (valueKeyOf(savedRow, cellValue.field) == valueKey)
            cellValue.row = savedRow;
    const bool isCertainlyNotSaved = PendingRequest::isCertainlyNotProcessed(fault);
    // If the value may have been saved, the message must not say that it wasn't.
    const QString errorFormat =
        isCertainlyNotSaved ? Language::text("sheet_not_stored") /* "{0} wasn't saved, ..." */ : "{0}: {1}";
    saveErrorTexts += LanguageUtil::getMessage(errorFormat, cellValue.name, faultText(fault));
    showToast(saveErrorTexts.join(u'\n'), ToastKind::Error);
    Q_EMIT valueChanged(cellValue.row, cellValue.field);
    if (!isCertainlyNotSaved)
        Q_EMIT saveReplyLost();
    notifyIfAllSaved();
}

// Ends the saving of a value. From now on, the sheet shows the value that the server has.
void CellStore::completeWithServerValue(const QString &valueKey, const QVariant &serverValue)
{
    auto cellValue = pendingValues.take(valueKey).editedCell;
    setValue(cellValue.row, cellValue.field, serverValue);
    rememberSavedValue(cellValue);
    sendWaitingValues();
    Q_EMIT valueChanged(cellValue.row, cellValue.field);
    notifyIfAllSaved();
}

void CellStore::rememberSavedValue(const CellValue &cellValue)
{
    copyValueToMatchingRow(rows, cellValue.row, cellValue.field);
    ++savedCount;
    valuesSavedSinceLoad[valueKeyOf(cellValue.row, cellValue.field)] = {cellValue.row, cellValue.field, savedCount};
}

void CellStore::notifyIfAllSaved()
{
    if (!pendingValues.isEmpty())
        return;
    const auto callbacks = std::exchange(callbacksAfterAllSaved, {});
    for (const auto &callback : callbacks)
        callback(rows);
}

void CellStore::runWhenAllStoresSaved(const Callback<> &then)
{
    auto *currentSession = UserManager::sessionContext();
    for (const auto &entry : std::as_const(existingCellStores)) {
        const auto store = entry.lock(); // null if the store was deleted
        if (!store || store->loginSession != currentSession || store->pendingValues.isEmpty())
            continue;
        // Waits for this store, and then checks all of them again.
        store->runWhenAllSaved({currentSession, [then](const QVariantList &) { runWhenAllStoresSaved(then); }});
        return;
    }
    then();
}

int CellStore::failedSaveCount() { return failedCellSaveCount; }

void CellStore::runWhenAllSaved(const Callback<QVariantList> &then)
{
    if (pendingValues.isEmpty())
        then(rows);
    else
        callbacksAfterAllSaved += then;
}
