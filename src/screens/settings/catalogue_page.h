#pragma once

#include "app/records/record_form.h"
#include "hotel/calls/common_service.h"
#include "hotel/staff/session.h"
#include "screens/settings/code_pages.h"

class SuggestDataInput;

// What the pages of the code catalogues share.
namespace Catalogue {

inline constexpr auto right = "sys!code";
extern const QList<GridColumn> columns;

// Tells who may not change codes so before they try, and others which codes are the hotel group's.
FormField note(bool tellsGroup);
FieldRules codeRules();
QList<FormField> named(const char *noDescription = "input_descript");
QList<FormField> ordered();
SuggestDataInput *codes(const char *list, const char *condition = nullptr);

// Ends an action that succeeded with a word that nobody has to answer.
Reply<> saying(const char *text, const Reply<> &done);

// `remove` deletes the shown one, which has a name while it may go.
template <class T>
Action<T> deleteAction(std::function<void(const T &, const Reply<> &)> remove, std::function<QString(const T &)> name)
{
    return {
        .caption = "delete_label",
        .icon = "delete",
        .works = [name](const T &code) { return !name(code).isEmpty(); },
        .question =
            [name](const T &code) { return LanguageUtil::getMessage(Language::text("catalogue_delete"), name(code)); },
        .call = [remove = std::move(remove)](const T &code,
                                             const Done &done) { remove(code, saying("delete_successs", done)); }};
}

// Of this hotel.
template <class T>
T fresh()
{
    T code;
    const HotelIds hotel;
    code.hotelGroupId = hotel.group;
    code.hotelId = hotel.hotel;
    return code;
}

using Source = std::function<void(const CodeCatalogue &, const ListAnswer &)>;
// A list that the server defines.
Source serverCodes(const char *list);

// The buttons are grey for whoever may not change codes; the note above the fields says so.
template <class T>
struct Form : RecordForm<T>
{
    using RecordForm<T>::RecordForm;

protected:
    QList<ActionState> computed() const override
    {
        auto states = RecordForm<T>::computed();
        for (auto &state : states)
            state.enabled &= UserManager::checkAuth(right) == "1";
        return states;
    }
};

template <class T>
class Page : public CodePage
{
public:
    struct Table
    {
        Source codes;
        QList<FormField> fields;
        std::function<void(const T &typed, const T &before, const Reply<> &saved)> save;
        QList<Action<T>> actions;
        std::function<T()> fresh;
        QList<GridColumn> columns = Catalogue::columns;
        const char *identity = "code";
        std::function<T(const QVariant &row)> codeOf = toRecord<T>;
        bool isSentUnchanged = false, severalSelected = false, tellsGroup = true;
        const char *historyPart = "";
    };
    // What is in the table may ask the page later what it shows.
    explicit Page(const std::function<Table(const Page *)> &make)
        : table(make(this))
        , list(new ListView(
              {.source = [this](const ListQuery &, const ListAnswer &answer) { table.codes(*catalogue, answer); },
               .columns = table.columns,
               .identity = QByteArray(table.identity).split('.').last().constData(),
               .severalSelected = table.severalSelected}))
        , form(new Form<T>(this, {.fields = QList<FormField>{note(table.tellsGroup)} + table.fields,
                                  .fresh = table.fresh,
                                  .actions = table.actions,
                                  .stored = stored(),
                                  .load = [this](const QVariant &row, const auto &found) { found(table.codeOf(row)); },
                                  .historyPart = table.historyPart}))
    {
        form->showSelectedOf(list);
        this->connect(form, &ActionList::refreshed, form->fields, &FieldTable::refresh); // the note of this record
        Row{noMargin, {list, 2}, {form->page(1), 3}}.attachTo(this);
    }

    void show(const CodeCatalogue &now) override
    {
        catalogue = &now;
        list->clear();
        form->show(T());
        form->fields->refresh();
        list->search();
    }
    void reload() override { form->reload(); }
    bool is(const char *code) const { return catalogue && qstrcmp(catalogue->code, code) == 0; }
    const char *code() const { return catalogue->code; }
    const T &shown() const { return form->shown(); }
    QVariantList selected() const { return list->selected(); }

private:
    Stored<T> stored() const
    {
        using Saved = typename Stored<T>::Saved;
        const auto find = [this](const T &one, const Reply<std::optional<T>> &now) {
            const auto key = value(QVariant::fromValue(one), table.identity);
            table.codes(*catalogue,
                        Reply<Container>{this, [=, this](const Container &codes) {
                                             for (const auto &row : codes.results)
                                                 if (const auto code = table.codeOf(row);
                                                     value(QVariant::fromValue(code), table.identity) == key)
                                                     return now(code);
                                             now(std::nullopt);
                                         }});
        };
        const auto save = [save = table.save](const T &typed, const T &before, const Saved &saved) {
            save(typed, before, saying("comm_save_success", saved));
        };
        return {.find = find,
                .add = [save](const T &typed, const Saved &saved) { save(typed, T(), saved); },
                .change = save,
                .key = table.identity,
                .isSentUnchanged = table.isSentUnchanged};
    }

    const CodeCatalogue *catalogue = nullptr; // the fields ask for it as soon as they are made
    const Table table;
    ListView *const list;
    Form<T> *const form;
};

CodePage *roomPage();
CodePage *roomTypePage();

} // namespace Catalogue
