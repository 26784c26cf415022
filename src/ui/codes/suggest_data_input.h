#pragma once

#include "ui/codes/suggest_data_grid.h"
#include "ui/codes/translate_input.h"
#include "ui/fields/drop_field.h"

#include <QTimer>

// Takes the records that a code field asked for: from a remote method as they come, or from a function.
class SuggestAnswer
{
public:
    SuggestAnswer(const QObject *owner, std::function<void(const SuggestDatas &)> take)
        : asker(owner)
        , take(std::move(take))
    {}
    void operator()(const SuggestDatas &rows) const
    {
        if (asker)
            take(rows);
    }
    const QObject *owner() const { return asker; }
    operator Reply<QVariantList>() const { return {asker, take}; }
    template <IsRecord T>
    operator Reply<QList<T>>() const
    {
        return {asker, take};
    }

private:
    QPointer<const QObject> asker;
    std::function<void(const SuggestDatas &)> take;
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
        , byText(true)
    {}
    template <class F>
    requires std::is_invocable_v<F, const SuggestAnswer &> SuggestSource(F load)
        : ask([load = std::move(load)](const QString &, const SuggestAnswer &answer) { load(answer); })
    {}
    template <class F>
    requires std::is_invocable_v<F, const QString &, const SuggestAnswer &> SuggestSource(F search)
        : ask(std::move(search))
        , byText(true)
    {}

private:
    friend class SuggestDataInput;
    std::function<SuggestDatas(const QString &text)> rows;
    std::function<void(const QString &text, const SuggestAnswer &answer)> ask;
    bool byText = false;
};

// A list that the server keeps under a name. The condition is the program's own.
SuggestSource serverList(const QString &list, const QString &condition = {});

// A field for codes, with the list of them below and the description beside. The row of suggest_lists.h says what kind
// of code it is:
//
//     reason = new SuggestDataInput(SuggestDescReason, LocalDBUtil::getCodeReason);
//     type = new SuggestDataInput(SuggestRsvType, serverList("list_rsvtype_f"));
//     room = new SuggestDataInput(SuggestRmno, [this](const SuggestAnswer &rooms) {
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
    bool holdsKeys;
    bool takesOnlyOne = false; // however it is left, as by Enter, where part of the name has found no other
    bool isSilent = false;     // a code that isn't in the list gives way to the former one without a word
    std::function<void()> preOpenWndFunction;

    TranslateInput *const textInput;
    // The list; made when it first opens, or here.
    SuggestDataGrid *panel();

    void setText(const QString &text);
    QString translate() const { return textInput->translate(); }
    // How other codes would read here.
    QString reads(const QString &codes) const;
    // Whether the text can stay: an empty one, a code of the list, or any where the list only offers some.
    bool isKnown() const
    {
        return list.free || list.others || text().isEmpty() || text() == kept || !selectedItems().isEmpty() ||
               !translate().isEmpty();
    }

    void setSuggestDatas(const SuggestDatas &rows);
    // What the list depends on has changed: it is asked for again, an open one at once.
    void forgetSuggestDatas();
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
    QStringList invalidCodes() const { return invalid; }

    // Asks for the records that go with the text, and shows them.
    void search(const QString &text);

    // Typed, and its list isn't there yet.
    bool isAwaited() const { return settling; }
    // Whoever saves waits for settled(), also with a code that was there before its list.
    bool isSettling() const override { return settling || (asked && !isTyped && !text().isEmpty() && items.isEmpty()); }
    // The code turned out to be wrong when the user was elsewhere already.
    void refuse(const QString &typed);

Q_SIGNALS:
    void settled(bool isGood);
    // The code stands for another record, whoever changed it; changed() tells of the user's changes only.
    void selectedItemChanged();
    // The code isn't in the list; the screen may know why.
    void refused(const QString &code);

protected:
    QWidget *makePanel() override { return panel(); }
    void opening() override;
    bool keyPress(QKeyEvent *key) override;
    bool settledFor(const QKeyEvent &command) override;
    void left() override;
    void emptied() override;
    void givenUp() override { forgetTicks(); }
    // Once more, for a list that depends on more than the text.
    void ask();

private:
    void findRows();
    void offer();
    bool hasRows() const;
    void take();
    bool settle();
    void endSettling(bool isGood);
    void endAsking();
    void forgetTicks();
    void show(const QString &text, const QVariantList &rows);
    void setItems(const QVariantList &rows);
    void report();

    const CodeList list;
    const SuggestSource source;
    Candidates candidates;
    SuggestDataGrid *grid = nullptr;
    QTimer pause;
    Latest latest, latestTranslation;

    using Value = std::pair<QString, QVariantList>; // the text and its records
    Value lastGood;                                 // comes back after a code that is refused
    QString keyword;                                // was searched last
    std::optional<QString> asked{};                 // the text of the question that is still out
    std::optional<QString> answered{};              // the text that the records were given for
    QVariantList items;
    QStringList invalid;
    QString kept;                    // codes of the former value that the list has no longer
    std::pair<QString, bool> looked; // a text that the list lacks, and whether the hotel has such a code
    std::shared_ptr<void> held;      // keys, for the records
    bool isTyped = false;            // since the value was settled
    bool settling = false;           // waits for the records to tell whether the code is good
    bool entered = false;            // by Enter, which takes what is found
    bool isOld = false;              // the hotel has changed its codes since the records came
    Value reported;
};

// A code of one of the hotel's catalogues.
class CodeBaseInput : public SuggestDataInput
{
    Q_OBJECT

public:
    explicit CodeBaseInput(const QString &parentCode, QWidget *parent = nullptr);
};
