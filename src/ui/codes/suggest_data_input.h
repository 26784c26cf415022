#pragma once

#include "remote/fault.h"
#include "ui/codes/suggest_data_grid.h"
#include "ui/codes/translate_input.h"
#include "ui/fields/drop_field.h"

#include <QDeadlineTimer>
#include <QTimer>

// The callback that receives the records for a code field. Converts to the callback of any remote method that returns a
// list.
class SuggestedRecordsCallback
{
public:
    SuggestedRecordsCallback(const QObject *owner, std::function<void(const SuggestedRecords &)> handler)
        : ownerObject(owner)
        , handler(std::move(handler))
    {}
    void operator()(const SuggestedRecords &rows) const
    {
        if (ownerObject)
            handler(rows);
    }
    const QObject *owner() const { return ownerObject; }
    operator Callback<QVariantList>() const { return {ownerObject, handler}; }
    template <IsRecord T>
    operator Callback<QList<T>>() const
    {
        return {ownerObject, handler};
    }

private:
    QPointer<const QObject> ownerObject; // the callback isn't called after this object is deleted
    std::function<void(const SuggestedRecords &)> handler;
};

// The function from which a code field gets its records. There are four kinds, which differ in their parameters: see
// the constructors. A function with a text parameter is called again when the typed text changes.
class SuggestSource
{
public:
    SuggestSource() = default;
    // For a function that returns the whole list at once.
    template <class F>
    requires std::is_invocable_r_v<SuggestedRecords, F> SuggestSource(F rows)
        : rowsForText([rows = std::move(rows)](const QString &) -> SuggestedRecords { return rows(); })
    {}
    // For a function that returns the records for the typed text at once.
    template <class F>
    requires std::is_invocable_r_v<SuggestedRecords, F, const QString &> SuggestSource(F rows)
        : rowsForText(std::move(rows))
        , dependsOnText(true)
    {}
    // For a function that fetches the whole list from the server.
    template <class F>
    requires std::is_invocable_v<F, const SuggestedRecordsCallback &> SuggestSource(F load)
        : fetch([load = std::move(load)](const QString &, const SuggestedRecordsCallback &answer) { load(answer); })
    {}
    // For a function that searches the server for the typed text.
    template <class F>
    requires std::is_invocable_v<F, const QString &, const SuggestedRecordsCallback &> SuggestSource(F search)
        : fetch(std::move(search))
        , dependsOnText(true)
    {}

private:
    friend class SuggestDataInput;
    // Only one of these functions is set, or none if the screen calls setSuggestedRecords().
    std::function<SuggestedRecords(const QString &text)> rowsForText;
    std::function<void(const QString &text, const SuggestedRecordsCallback &answer)> fetch;
    bool dependsOnText = false;
};

// Returns a source that queries a list that the server defines, such as `list_rsvtype_f`. `condition` is SQL, so it
// must not contain user input.
SuggestSource createServerListSource(const QString &list, const QString &condition = {});

// An input field for a code, with a list of suggestions below it and the description beside the code. Its first
// argument, from suggest_lists.h, defines the kind of code:
//
//     reason = new SuggestDataInput(SuggestDescReason, LocalDBUtil::getCodeReason);
//     type = new SuggestDataInput(SuggestRsvType, createServerListSource("list_rsvtype_f"));
//     room = new SuggestDataInput(SuggestRmno, [this](const SuggestedRecordsCallback &rooms) {
//         FRoomFacadeService::listByRoomQuery(query(), rooms);
//     });
//     rate = new SuggestDataInput(SuggestRateCode);       // call rate->setSuggestedRecords(rates) later
//
// If the typed text is itself a code, Enter accepts that code rather than the highlighted row. A code that isn't in the
// list is rejected when the focus leaves the field, and the last valid code is restored, except in fields for money
// (see CodeListDefinition::isForMoneyPosting). If the records are still being fetched, the code is validated when they
// arrive.
class SuggestDataInput : public DropField
{
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setText NOTIFY textChanged USER true)

public:
    explicit SuggestDataInput(const CodeListDefinition &list, SuggestSource source = {}, QWidget *parent = nullptr);
    ~SuggestDataInput() override;

    int delay = 0; // milliseconds between the last key press and the request to the server
    // Keeps the focus in this field until the record of the typed code has arrived, for example because the next field
    // depends on it. True by default if the server does the search.
    bool holdsFocusUntilLoaded;
    bool acceptsSingleMatch = false; // if the typed name matches only one record, accepts it even without Enter
    bool revertsSilently = false;    // after an invalid code, restores the last valid one without a message
    std::function<void()> preOpenWndFunction; // called before the list opens

    TranslateInput *const textInput; // the line edit in which the user types the code
    // Created on the first call.
    SuggestDataGrid *panel();

    void setText(const QString &text);
    QString translate() const { return textInput->translate(); } // returns the description beside the code
    // Returns the text that the field would show for these codes.
    QString displayText(const QString &codes) const;
    // Whether the text is empty, a code of the list, or allowed by the list's options.
    bool isEmptyOrAcceptedCode() const
    {
        const bool isEmptyOrAnyTextAllowed = text().isEmpty() || list.acceptsAnyText || list.acceptsUnlistedCodes;
        const bool isDisabledCode = text() == previousUnlistedCodes;
        const bool hasDescription = !translate().isEmpty(); // also if it was fetched for a code outside the list
        return isEmptyOrAnyTextAllowed || isDisabledCode || !selectedItems().isEmpty() || hasDescription;
    }

    // Replaces the records of the list. Called with each reply, and by screens that compute the records themselves.
    void setSuggestedRecords(const SuggestedRecords &rows);
    // Discards the records, because something that they depend on has changed. If the list is open, they are fetched
    // again at once, otherwise when they are needed.
    void invalidateSuggestedRecords();
    QVariantList suggestDatas() const { return searchableRecords.topLevelRows(); } // returns the records of the list

    // Returns the record whose code is in the field, also while the user is still typing.
    QVariant selectedItem() const { return selectedItems().value(0); }
    QVariantList selectedItems() const
    {
        const bool isUserTyping = hasUncommittedText;
        return isUserTyping ? searchableRecords.findAll(text()) : selectedRecords;
    }
    template <IsRecord T>
    T selectedItem() const
    {
        return toRecord<T>(selectedItem());
    }
    // The entered codes that aren't in the list.
    QStringList invalidCodes() const { return unlistedTypedCodes; }

    // Fetches and shows the records that match the text. Does nothing if the focus is in another field.
    void search(const QString &text);

    // Whether the typed code will be validated when the records arrive.
    bool isTypedCodePending() const { return isValidating; }
    // Also returns true if the program has set a code whose record hasn't arrived yet. In both cases, wait for
    // validated() before saving.
    bool isValidationPending() const override
    {
        const bool hasCommittedCode = !hasUncommittedText && !text().isEmpty();
        return isValidating || (hasCommittedCode && pendingRequestText && selectedRecords.isEmpty());
    }
    // Shows an error for the code `typed`. Call this if the code turns out to be invalid when the user is already in
    // another field.
    void showInvalidCodeError(const QString &typed);

Q_SIGNALS:
    // Nothing is pending any more: see isValidationPending().
    void validated(bool isValid);
    // The field's code now stands for another record. Unlike changedByUser(), this is also emitted when the program has
    // set the code.
    void selectedItemChanged();
    // The typed code isn't in the list. A screen that knows the reason can show it.
    void codeRejected(const QString &code);

protected:
    QWidget *createDropDownPanel() override { return panel(); }
    void fillDropDown() override;
    bool handleKeyPress(QKeyEvent *key) override;
    bool commitBeforeShortcut(const QKeyEvent &command) override;
    void commitText() override;
    void clearValue() override;
    void handleClosedByEscape() override { updateHighlightInClosedList(); }
    // Fetches the records for the current text. Call it again if the records also depend on something else that has
    // changed.
    void fetchRows();

private:
    void updateSuggestions(); // for the current text: highlights its row, and fetches the rows if necessary
    void updateListVisibility();
    bool hasRowsForCurrentText() const;
    void acceptSelection();
    QStringList disabledCodesToKeep() const;
    void selectFirstRowOfOpenedList();
    bool hasSeveralUnreadMatches(bool wasEnterQueued) const;
    bool handleEnter(const QKeyEvent &key, bool wasQueued);
    void askServerWhetherCodeExists(const QString &typedCode, const QKeyEvent &enter);
    void handleFetchedRows(const SuggestedRecords &rows);
    void handleFetchFailure();
    void closeDropDownAfterFailure(const Fault &fault);
    bool commitTypedCode();
    bool commitBeforeTab();
    bool rejectUnconfirmedRow();
    bool canAcceptSingleMatch() const;
    bool acceptOrRejectTypedText(const QString &typedText, const QVariantList &rows);
    QString correctCaseOfListedCodes(const QString &typedText) const;
    void restoreLastValidCode();
    enum ValidationResult { Invalid, Valid };
    void endPendingValidation(ValidationResult result); // does nothing if no code is being validated
    void markRequestFinished();
    void highlightRowOfText();
    void updateHighlightInClosedList();
    void setValidValue(const QString &text, const QVariantList &rows);
    void setSelectedItems(const QVariantList &rows);
    void emitIfChanged();

    const CodeListDefinition list;
    const SuggestSource source;
    SearchableCodeRecords searchableRecords;
    SuggestDataGrid *grid = nullptr;
    QTimer searchTimer;
    StaleReplyFilter latestRequest, latestDescriptionRequest; // ignore the replies to older requests

    struct TextAndRecords
    {
        QString text;
        QVariantList records; // the records of the codes in the text
        friend bool operator==(const TextAndRecords &a, const TextAndRecords &b) = default;
    };
    TextAndRecords findCodesOfTypedText(const QString &typedText);

    TextAndRecords lastValidValue;                  // the value that is restored when a code is rejected
    QString lastSearchText;                         // search() does nothing if it gets the same text again
    std::optional<QString> pendingRequestText{};    // the text of the pending request
    std::optional<QString> searchTextOfLastFetch{}; // the text for which the records were fetched
    QDeadlineTimer recordsUnreadUntil;              // the user needs this time to read the records that have arrived
    QVariantList selectedRecords;                   // the records of the value, not of a text that is still being typed
    QStringList unlistedTypedCodes;                 // see invalidCodes()
    QString previousUnlistedCodes;                  // disabled codes that were in the field before, and stay in it
    struct
    {
        QString code;
        bool exists = false;
    } lastExistenceCheck;                             // an unlisted code, and whether the server knows it
    std::shared_ptr<void> inputPauseTokenDuringFetch; // while set, new keys wait until the records have arrived
    bool hasUncommittedText = false;                  // the text was edited since the last validation
    bool isValidating = false;                        // the typed code will be validated when its records arrive
    bool wasEnterPressed = false;                     // the user has pressed Enter, so a single match is accepted
    bool haveCodeTablesChanged = false;               // the code tables have changed since the records were fetched
    TextAndRecords reportedValue;                     // the value when changedByUser() was last emitted
};

// A field for the codes of one of the hotel's catalogues: new CodeBaseInput("market_code").
class CodeBaseInput : public SuggestDataInput
{
    Q_OBJECT

public:
    explicit CodeBaseInput(const QString &parentCode, QWidget *parent = nullptr);
};
