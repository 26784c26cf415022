#pragma once

#include "app/records/record_form.h"
#include "ui/lists/list_search.h"
#include "ui/panels/toast.h"

// Lists the profiles of guests or companies, with a short form for the selected profile.
template <class T>
class ProfileList : public RecordScreen<T>
{
public:
    using typename RecordScreen<T>::Form;
    void opened() override
    {
        if (form->isEdited() && !form->fields->isModified()) // the user left the screen without changing anything
            form->discardEdits();
        (form->isEdited() ? form->fields : list->searchBar->fields)->focusFirst();
    }

protected:
    // Each pair contains a search condition and the profile field that provides its value.
    using SearchKeys = QList<std::pair<QByteArray, QByteArray>>;

    void begin(const ListView::Table &rows, const typename Form::Table &table, const SearchKeys &keys)
    {
        identityField = table.stored.key;
        pageSize = rows.pageSize;
        searchKeys = keys;
        RecordScreen<T>::setUp(rows, table);
        form->bindToSelection(list->grid, "detail");
        // Hides the search bar while a profile is edited, to make room for the list.
        this->connect(form, &ActionList::refreshed, list->searchBar, [this] {
            list->searchBar->setHidden(form->isEdited());
            if (!form->isEdited() && std::exchange(isSearchEmpty, false))
                list->search();
        });
        // After a lost reply, it is unknown whether the new profile was saved. Searches for the profile, so that the
        // user can see whether it exists. The form keeps the input.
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
            // Selects the saved profile after the list was loaded again, even if the profile doesn't match the current
            // search. Does nothing if the user is already entering the next profile.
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

    // Selects the profile in the list. If it isn't listed, searches for it first. The server doesn't return the id of a
    // new profile, so the newest match is selected.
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

    // Defines what happens if the user enters a new guest or company that already has a profile, in this hotel or in
    // another hotel of the group.
    struct ExistingProfileRule
    {
        QByteArray searchField;                  // the field by which the existing profile was found
        const char *permission;                  // the user right for editing the existing profile instead
        const char *hotelMessage, *groupMessage; // keys of messages with a placeholder for the entered value
        std::function<T(const QVariantMap &found)> toProfile;
        std::function<void(const QVariantMap &found)> copyFromGroup;
    };
    Callback<QVariantMap> handleExistingProfile(const QString &typed, const ExistingProfileRule &known)
    {
        return {this, [=, this](const QVariantMap &found) {
                    if (!form->isEdited() || !form->shownRecord().isNew() ||
                        form->fields->text(known.searchField) != typed)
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

    // Reverts editExistingProfile() after a typing error. For example, the user entered a wrong ID number, and the form
    // switched to the existing profile with that number. When the user corrects the number, the form returns to the new
    // profile.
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
    // Switches the form from the new profile to the existing one that has the same value in `field`. Remembers the new
    // profile for restoreNewProfile().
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
        list->searchBar->reset(); // the previous conditions may exclude the profile
        auto query = list->searchBar->query();
        for (const auto &[condition, field] : searchKeys)
            addCondition(query, condition, value(record, field));
        this->connect(
            list, &ListView::filled, this,
            [this, name = value(record, searchKeys.first().second)] {
                QVariant newest;
                // If there are more pages, the profile may be on another one. Selecting nothing is better than
                // selecting a wrong profile.
                if (list->rows().size() < pageSize)
                    for (const auto &row : list->rows())
                        if (value(row, "name") == name && value(row, "id").toDouble() > value(newest, "id").toDouble())
                            newest = row;
                list->grid->select(newest);
                isSearchEmpty = list->rows().isEmpty();
            },
            Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection)); // after the first row is selected
        list->search(query);
    }

    QByteArray identityField;
    int pageSize = 0;
    bool isSearchEmpty = false; // the search for a profile found nothing
    SearchKeys searchKeys;
};
