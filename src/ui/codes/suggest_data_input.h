#pragma once

#include "ui/codes/suggest_data_grid.h"
#include "ui/codes/translate_input.h"
#include "ui/fields/drop_field.h"

#include <QTimer>

// Takes the records that a code field asked for: from a remote method as they come, or from a function.
class SuggestCallback
{
public:
    SuggestCallback(const QObject *owner, std::function<void(const SuggestDatas &)> take)
        : context(owner)
        , handler(std::move(take))
    {}
    void operator()(const SuggestDatas &rows) const
    {
        if (context)
            handler(rows);
    }
    const QObject *owner() const { return context; }
    operator Callback<QVariantList>() const { return {context, handler}; }
    template <IsRecord T>
    operator Callback<QList<T>>() const
    {
        return {context, handler};
    }

private:
    QPointer<const QObject> context;
    std::function<void(const SuggestDatas &)> handler;
};

// Where the records of a code field come from: from the workstation at once, or from the server, which is asked when it
// opens. Either gives the whole list, or again and again what goes with the typed text.
class SuggestSource
{
public:
    SuggestSource() = default;
    template <class F>
    requires std::is_invocable_r_v<SuggestDatas, F> SuggestSource(F rows)
        : rows([rows = std::move(rows)](const QString &) -> SuggestDatas { return rows(); })
    {}
    template <class F>
    requires std::is_invocable_r_v<SuggestDatas, F, const QString &> SuggestSource(F rows)
        : rows(std::move(rows))
        , dependsOnText(true)
    {}
    template <class F>
    requires std::is_invocable_v<F, const SuggestCallback &> SuggestSource(F load)
        : fetch([load = std::move(load)](const QString &, const SuggestCallback &answer) { load(answer); })
    {}
    template <class F>
    requires std::is_invocable_v<F, const QString &, const SuggestCallback &> SuggestSource(F search)
        : fetch(std::move(search))
        , dependsOnText(true)
    {}

private:
    friend class SuggestDataInput;
    std::function<SuggestDatas(const QString &text)> rows;
    std::function<void(const QString &text, const SuggestCallback &answer)> fetch;
    bool dependsOnText = false;
};

// A list that the server keeps under a name. The condition is the program's own.
SuggestSource serverList(const QString &list, const QString &condition = {});

// A field for codes, with the list of them below and the description beside. The row of suggest_lists.h says what kind
// of code it is:
//
//     reason = new SuggestDataInput(SuggestDescReason, LocalDBUtil::getCodeReason);
//     type = new SuggestDataInput(SuggestRsvType, serverList("list_rsvtype_f"));
//     room = new SuggestDataInput(SuggestRmno, [this](const SuggestCallback &rooms) {
//         FRoomFacadeService::listByRoomQuery(query(), rooms);
//     });
//     rate = new SuggestDataInput(SuggestRateCode);       // and rate->setSuggestDatas(rates) when they are there
//
// The exact code always wins over what the list highlights. A code that isn't in the list is refused when the focus
// leaves, and the last good one comes back. A typed code waits for records that are still on their way.
class SuggestDataInput : public DropField
{
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setText NOTIFY textChanged USER true)

public:
    explicit SuggestDataInput(const CodeList &list, SuggestSource source = {}, QWidget *parent = nullptr);
    ~SuggestDataInput() override;

    int delay = 0; // milliseconds without a key before the server is asked
    // What comes next depends on the record of this code: nobody goes on before it is known. So it is with whomever the
    // server finds.
    bool waitsForRecord;
    bool acceptsSingleMatch = false; // however it is left, as by Enter, where part of the name has found no other
    bool revertsSilently = false;    // a code that isn't in the list gives way to the former one without a word
    std::function<void()> preOpenWndFunction;

    TranslateInput *const textInput;
    // The list; made when it first opens, or here.
    SuggestDataGrid *panel();

    void setText(const QString &text);
    QString translate() const { return textInput->translate(); }
    // How other codes would read here.
    QString displayText(const QString &codes) const;
    // Whether the text can stay: an empty one, a code of the list, or any where the list only offers some.
    bool isValidCode() const
    {
        return list.acceptsAnyText || list.acceptsUnlisted || text().isEmpty() || text() == unlistedCodes ||
               !selectedItems().isEmpty() || !translate().isEmpty();
    }

    void setSuggestDatas(const SuggestDatas &rows);
    // What the list depends on has changed: it is asked for again, an open one at once.
    void invalidateSuggestDatas();
    QVariantList suggestDatas() const { return candidates.rows(); }

    // What the text stands for, also while it is being typed.
    QVariant selectedItem() const { return selectedItems().value(0); }
    QVariantList selectedItems() const { return isTyped ? candidates.find(text(), nullptr) : items; }
    template <IsRecord T>
    T selectedItem() const
    {
        return toRecord<T>(selectedItem());
    }
    // Of several codes those that aren't in the list.
    QStringList invalidCodes() const { return unknownCodes; }

    // Asks for the records that go with the text, and shows them.
    void search(const QString &text);

    // FormEdits, and its list isn't there yet.
    bool isAwaitingList() const { return isValidating; }
    // Whoever saves waits for settled(), also with a code that was there before its list.
    bool isValidationPending() const override
    {
        return isValidating || (requestedText && !isTyped && !text().isEmpty() && items.isEmpty());
    }
    // The code turned out to be wrong when the user was elsewhere already.
    void showInvalidCode(const QString &typed);

Q_SIGNALS:
    void validated(bool isGood);
    // The code stands for another record, whoever changed it; changed() tells of the user's changes only.
    void selectedItemChanged();
    // The code isn't in the list; the screen may know why.
    void codeRejected(const QString &code);

protected:
    QWidget *makePanel() override { return panel(); }
    void fillPanel() override;
    bool keyPress(QKeyEvent *key) override;
    bool commitBeforeCommand(const QKeyEvent &command) override;
    void commitText() override;
    void clearValue() override;
    void cancelled() override { resetTicks(); }
    // Once more, for a list that depends on more than the text.
    void fetchRows();

private:
    void updateSuggestions();
    void updateListVisibility();
    bool hasCurrentRows() const;
    void acceptSelection();
    bool commitTypedCode();
    void finishValidation(bool isGood);
    void finishFetching();
    void resetTicks();
    void showValue(const QString &text, const QVariantList &rows);
    void setItems(const QVariantList &rows);
    void notifyChanged();

    const CodeList list;
    const SuggestSource source;
    CodeLookup candidates;
    SuggestDataGrid *grid = nullptr;
    QTimer searchTimer;
    StaleReplyFilter latest, latestTranslation;

    using Value = std::pair<QString, QVariantList>; // the text and its records
    Value lastValidValue;                           // comes back after a code that is refused
    QString keyword;                                // was searched last
    std::optional<QString> requestedText{};         // the text of the question that is still out
    std::optional<QString> loadedForText{};         // the text that the records were given for
    QVariantList items;
    QStringList unknownCodes;
    QString unlistedCodes;                // codes of the former value that the list has no longer
    std::pair<QString, bool> checkedCode; // a text that the list lacks, and whether the hotel has such a code
    std::shared_ptr<void> heldKeys;       // keys, for the records
    bool isTyped = false;                 // since the value was settled
    bool isValidating = false;            // waits for the records to tell whether the code is good
    bool isCommittedByEnter = false;      // by Enter, which takes what is found
    bool isOutdated = false;              // the hotel has changed its codes since the records came
    Value reportedValue;
};

// A code of one of the hotel's catalogues.
class CodeBaseInput : public SuggestDataInput
{
    Q_OBJECT

public:
    explicit CodeBaseInput(const QString &parentCode, QWidget *parent = nullptr);
};
