#pragma once

#include "app/records/record_form.h"
#include "ui/lists/list_search.h"
#include "ui/panels/toast.h"

// The files of guests or companies as a wide list, with a quick form for the selected one below.
template <class T>
class ProfileList : public RecordScreen<T>
{
public:
    using typename RecordScreen<T>::Form;
    void opened() override
    {
        if (form->isEdited() && !form->fields->isModified()) // left without a word
            form->discardEdits();
        (form->isEdited() ? form->fields : list->searchBar->fields)->focusFirst();
    }

protected:
    // A condition of the search, and the field of a file that answers it.
    using SearchKeys = QList<std::pair<QByteArray, QByteArray>>;

    void begin(const ListView::Table &rows, const typename Form::Table &table, const SearchKeys &keys)
    {
        identityField = table.stored.key;
        pageSize = rows.pageSize;
        searchKeys = keys;
        RecordScreen<T>::setUp(rows, table);
        form->bindToSelection(list->grid, "detail");
        // Nobody searches while a file is typed, and the list has their lines.
        this->connect(form, &ActionList::refreshed, list->searchBar, [this] {
            list->searchBar->setHidden(form->isEdited());
            if (!form->isEdited() && std::exchange(isSearchEmpty, false))
                list->search();
        });
        // Nobody knows whether there is a new one: the list tells, while it is still in the form.
        this->connect(form, &ActionList::outcomeUnknown, this, [this] {
            if (!form->fields->isOutcomeUnknown())
                return;
            auto typed = form->shownRecord();
            form->fields->writeTo(typed);
            searchFor(QVariant::fromValue(typed));
        });
        this->connect(form, &ActionList::done, this, [this](const QString &action) {
            if (action != u"save" || form->isEdited())
                return;
            // The saved profile may not have the words that are searched for; the next one may be typed by then.
            this->connect(
                list, &ListView::filled, this,
                [this, saved = form->shownRecord()] {
                    if (!form->isEdited())
                        showProfile(saved);
                },
                Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
        });
        Column{{list, 1}, form->page(3)}.attachTo(this);
    }

    // Shows a file that the list doesn't have. The hotel answers no id of a new one: the newest of those that say the
    // same is it.
    void showProfile(const T &file)
    {
        const auto record = QVariant::fromValue(file);
        const auto isFile = [id = value(record, identityField).toDouble()](const QVariant &row) {
            return value(row, "id").toDouble() == id;
        };
        if (form->isEdited())
            form->show(file);
        if (std::ranges::any_of(list->rows(), isFile))
            return list->grid->selectWhere(isFile);
        searchFor(record);
    }

    // Who is typed as new may have a file already, here or in another hotel of the group.
    struct ExistingProfileRule
    {
        QByteArray searchField;                  // the field that tells
        const char *permission;                  // to go on in that file
        const char *hotelMessage, *groupMessage; // what the user hears, with what was typed
        std::function<T(const QVariantMap &found)> toProfile;
        std::function<void(const QVariantMap &found)> copyFromGroup; // from the group
    };
    Callback<QVariantMap> handleExistingProfile(const QString &typed, const ExistingProfileRule &known)
    {
        return {this, [=, this](const QVariantMap &found) {
                    if (!form->isEdited() || !form->shownRecord().isNew() || form->fields->text(known.searchField) != typed)
                        return;
                    const auto where = found["location"].toString();
                    if (where == u"HOTEL") {
                        const T file = known.toProfile(found);
                        UserManager::checkAuth(known.permission) == u"1" ? editExistingProfile(file, known.searchField)
                                                                    : showProfile(file);
                        TheAlert::show(LanguageUtil::getMessage(Language::text(known.hotelMessage), typed));
                    } else if (where == u"GROUP") {
                        TheAlert::confirm(LanguageUtil::getMessage(Language::text(known.groupMessage), typed),
                                          {this, [=] { known.copyFromGroup(found); }});
                    }
                }};
    }

    // Who then corrects what led there has somebody else in mind, and gets the new file back.
    void restoreNewProfile()
    {
        const auto before = std::exchange(replacedDraft, std::nullopt);
        if (!before || !form->isEdited() ||
            value(QVariant::fromValue(form->shownRecord()), identityField) != value(before->known, identityField))
            return;
        const auto typed = form->fields->value(before->field);
        if (typed == value(before->known, before->field)) {
            replacedDraft = before;
            return;
        }
        auto record = QVariant::fromValue(before->typed);
        setValue(record, before->field, typed);
        const QPointer<QWidget> here = QApplication::focusWidget();
        form->edit(record.template value<T>());
        if (here)
            here->setFocus(Qt::OtherFocusReason);
        showToast(Language::text("profile_new_again"));
    }

    using RecordScreen<T>::list, RecordScreen<T>::form;

private:
    // The user goes on in the file that is known by this field.
    void editExistingProfile(const T &known, const QByteArray &field)
    {
        T typed = form->shownRecord();
        form->fields->writeAllTo(typed);
        replacedDraft = {typed, QVariant::fromValue(known), field};
        form->edit(known);
    }

    struct ReplacedDraft
    {
        T typed;
        QVariant known;
        QByteArray field;
    };
    std::optional<ReplacedDraft> replacedDraft;

    void searchFor(const QVariant &record)
    {
        list->searchBar->reset(); // the next search looks for somebody else
        auto query = list->searchBar->query();
        for (const auto &[condition, field] : searchKeys)
            addCondition(query, condition, value(record, field));
        this->connect(
            list, &ListView::filled, this,
            [this, name = value(record, searchKeys.first().second)] {
                QVariant newest;
                if (list->rows().size() < pageSize) // else it may be on another, and none is better than a wrong one
                    for (const auto &row : list->rows())
                        if (value(row, "name") == name && value(row, "id").toDouble() > value(newest, "id").toDouble())
                            newest = row;
                list->grid->select(newest);
                isSearchEmpty = list->rows().isEmpty();
            },
            Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection)); // the list selects its first row
        list->search(query);
    }

    QByteArray identityField;
    int pageSize = 0;
    bool isSearchEmpty = false; // who was looked for; nothing else is in the list
    SearchKeys searchKeys;
};
