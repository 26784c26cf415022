#pragma once

#include "app/records/record_form.h"
#include "app/rights.h"
#include "ui/lists/list_search_bar.h"
#include "ui/panels/toast.h"

// Lists the profiles of guests or companies, with a short form for the selected profile.
template <class T>
class ProfileListScreen : public ListWithFormScreen<T>
{
public:
    using typename ListWithFormScreen<T>::Form;
    void opened() override
    {
        if (form->isEditing() && !form->fields->isModified()) // the user left the screen without changing anything
            form->discardEdits();
        (form->isEditing() ? form->fields : list->searchBar->fields)->focusFirstField();
    }

protected:
    // Each pair contains a search condition and the profile field that provides its value.
    using ProfileLookupConditions = QList<std::pair<QByteArray, QByteArray>>;

    void setUpListAndForm(const ListView::Table &listDefinition, const typename Form::Table &formDefinition,
                          const ProfileLookupConditions &conditions)
    {
        idFieldName = formDefinition.recordStore.key;
        pageSize = listDefinition.pageSize;
        profileLookupConditions = conditions;
        ListWithFormScreen<T>::createListAndForm(listDefinition, formDefinition);
        form->bindToSelection(list->grid, "detail");
        // Hides the search bar while the user edits a profile, to make room for the list.
        this->connect(form, &ActionList::statesUpdated, list->searchBar, [this] {
            list->searchBar->setHidden(form->isEditing());
            if (form->isEditing() || !wasProfileNotFound)
                return;
            wasProfileNotFound = false;
            list->search();
        });
        // After a lost reply, it is unknown whether the new profile was saved. Searches for the profile, so that the
        // user can see whether it exists. The form keeps the input.
        this->connect(form, &ActionList::finishedWithUnknownOutcome, this, [this] {
            if (!form->fields->hasUnknownSaveOutcome())
                return;
            auto enteredProfile = form->shownRecord();
            form->fields->writeEditsTo(enteredProfile);
            searchAndSelectProfile(QVariant::fromValue(enteredProfile));
        });
        this->connect(form, &ActionList::actionFinished, this, [this](const QString &action) {
            if (action != u"save" || form->isEditing())
                return;
            // Selects the saved profile after the list was loaded again, even if the profile doesn't match the current
            // search. Does nothing if the user is already entering the next profile.
            this->connect(
                list, &ListView::displayedRowsChanged, this,
                [this, saved = form->shownRecord()] {
                    if (!form->isEditing())
                        selectProfileInList(saved);
                },
                Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
        });
        Column{{list, 1}, form->page(3)}.attachTo(this);
    }

    // Selects the profile in the list. If the list doesn't contain the profile, searches for it first. The server
    // doesn't return the id of a new profile, so the newest match is selected.
    void selectProfileInList(const T &profile)
    {
        const auto record = QVariant::fromValue(profile);
        const auto isSameProfile = [id = value(record, idFieldName).toDouble()](const QVariant &row) {
            return value(row, "id").toDouble() == id;
        };
        if (form->isEditing())
            form->show(profile);
        if (std::ranges::any_of(list->fetchedRows(), isSameProfile))
            return list->grid->selectMatchingRows(isSameProfile);
        searchAndSelectProfile(record);
    }

    // Defines what happens if the user enters a new guest or company that already has a profile, in this hotel or in
    // another hotel of the group.
    struct ExistingProfileHandling
    {
        QByteArray matchedFieldName; // the field by which the existing profile was found
        const char *editPermission;  // the user right that is required for editing the existing profile
        const char *foundInHotelMessage, *foundInGroupMessage; // keys of texts with a placeholder for the entered value
        std::function<T(const QVariantMap &found)> toProfile;
        std::function<void(const QVariantMap &found)> copyFromGroupCallback;
    };
    Callback<QVariantMap> createExistingProfileHandler(const QString &enteredValue, const ExistingProfileHandling &rule)
    {
        return {this, [=, this](const QVariantMap &found) {
                    if (!form->isEditing() || !form->shownRecord().isNew() ||
                        form->fields->text(rule.matchedFieldName) != enteredValue)
                        return;
                    const auto location = found["location"].toString();
                    if (location == u"HOTEL") {
                        const T existingProfile = rule.toProfile(found);
                        if (UserManager::hasRights(rule.editPermission))
                            editExistingProfile(existingProfile, rule.matchedFieldName);
                        else
                            selectProfileInList(existingProfile);
                        TheAlert::show(Language::text(rule.foundInHotelMessage, enteredValue));
                    } else if (location == u"GROUP") {
                        TheAlert::confirm(Language::text(rule.foundInGroupMessage, enteredValue),
                                          {this, [=] { rule.copyFromGroupCallback(found); }});
                    }
                }};
    }

    // Reverts editExistingProfile() after a typing error. For example, the user entered a wrong ID number, and the form
    // switched to the existing profile with that number. When the user corrects the number, the form returns to the new
    // profile.
    void switchBackToNewProfile()
    {
        const auto newProfileDraft = std::exchange(newProfileReplacedByExisting, std::nullopt);
        if (!newProfileDraft || !form->isEditing() ||
            value(QVariant::fromValue(form->shownRecord()), idFieldName) !=
                value(newProfileDraft->existingProfile, idFieldName))
            return;
        const auto enteredValue = form->fields->value(newProfileDraft->field);
        if (enteredValue == value(newProfileDraft->existingProfile, newProfileDraft->field)) {
            newProfileReplacedByExisting = newProfileDraft;
            return;
        }
        auto record = QVariant::fromValue(newProfileDraft->newProfile);
        setValue(record, newProfileDraft->field, enteredValue);
        const QPointer<QWidget> focusedWidget = QApplication::focusWidget();
        form->edit(record.template value<T>());
        if (focusedWidget)
            focusedWidget->setFocus(Qt::OtherFocusReason);
        showToast(Language::text("profile_new_again"));
    }

    using ListWithFormScreen<T>::list, ListWithFormScreen<T>::form;

private:
    // The user has entered a value in `field` that belongs to an existing profile. Switches the form from the new
    // profile to the existing one. Keeps the new profile for switchBackToNewProfile().
    void editExistingProfile(const T &existingProfile, const QByteArray &field)
    {
        T newProfile = form->shownRecord();
        form->fields->writeAllFieldsTo(newProfile);
        newProfileReplacedByExisting = {newProfile, QVariant::fromValue(existingProfile), field};
        form->edit(existingProfile);
    }

    struct NewProfileReplacedByExisting
    {
        T newProfile;
        QVariant existingProfile;
        QByteArray field;
    };
    std::optional<NewProfileReplacedByExisting> newProfileReplacedByExisting;

    void searchAndSelectProfile(const QVariant &record)
    {
        list->searchBar->reset(); // the previous conditions may exclude the profile
        auto query = list->searchBar->query();
        for (const auto &[condition, field] : profileLookupConditions)
            addCondition(query, condition, value(record, field));
        this->connect(
            list, &ListView::displayedRowsChanged, this,
            [this, name = value(record, profileLookupConditions.first().second)] {
                QVariant newestMatch;
                // If there are more pages, the profile may be on another one. Selecting nothing is better than
                // selecting a wrong profile.
                if (list->fetchedRows().size() < pageSize)
                    for (const auto &row : list->fetchedRows())
                        if (value(row, "name") == name &&
                            value(row, "id").toDouble() > value(newestMatch, "id").toDouble())
                            newestMatch = row;
                list->grid->select(newestMatch);
                wasProfileNotFound = list->fetchedRows().isEmpty();
            },
            // Queued, because the list itself first selects a row.
            Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
        list->search(query);
    }

    QByteArray idFieldName;
    int pageSize = 0;
    bool wasProfileNotFound = false; // the last search for a profile found nothing
    ProfileLookupConditions profileLookupConditions;
};
