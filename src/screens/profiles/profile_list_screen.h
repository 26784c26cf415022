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
        const bool isEditingWithoutChanges = form->isEditing() && !form->fields->isModified();
        if (isEditingWithoutChanges)
            form->discardEdits(); // ends the editing
        if (form->isEditing())
            form->fields->focusFirstField();
        else
            list->searchBar->fields->focusFirstField();
    }

protected:
    // An SQL condition that finds a profile, and the profile field that provides its value.
    struct LookupCondition
    {
        QByteArray condition, fieldName;
    };

    // `conditions` find the profile that the form shows. The first one must compare its name, because the name then
    // selects one of the profiles that were found.
    void setUpListAndForm(const ListView::Table &listDefinition, const typename Form::Table &formDefinition,
                          const QList<LookupCondition> &conditions)
    {
        idFieldName = formDefinition.recordStore.key;
        pageSize = listDefinition.pageSize;
        lookupConditions = conditions;
        ListWithFormScreen<T>::createListAndForm(listDefinition, formDefinition);
        constexpr auto actionOnEnterOrDoubleClick = "detail";
        form->bindToSelection(list->grid, actionOnEnterOrDoubleClick);
        this->connect(form, &ActionList::statesUpdated, list->searchBar, [this] { updateSearchBarAndEmptyList(); });
        this->connect(form, &ActionList::finishedWithUnknownOutcome, this, [this] { searchForUnconfirmedProfile(); });
        this->connect(form, &ActionList::actionFinished, this, [this](const QString &action) {
            const bool isSaved = action == u"save" && !form->isEditing(); // after a failure, the editing continues
            if (isSaved)
                selectSavedProfileAfterReload();
        });
        constexpr int fieldsPerRow = 3;
        Column{{list, 1}, form->page(fieldsPerRow)}.attachTo(this);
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
            form->show(profile); // also ends the editing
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
    Callback<QVariantMap> createExistingProfileHandler(const QString &enteredValue,
                                                       const ExistingProfileHandling &handling)
    {
        return {this, [=, this](const QVariantMap &found) { handleExistingProfile(found, enteredValue, handling); }};
    }

    // If the user has entered a wrong ID number or name for a new profile, the form may show an existing profile with
    // this value now. When the user corrects the value, the form returns to the new profile.
    void returnToNewProfileIfValueCorrected()
    {
        const auto replacement = newProfileReplacedByExisting; // a copy, because the member is reset below
        const auto shownId = value(QVariant::fromValue(form->shownRecord()), idFieldName);
        const bool isExistingProfileShown =
            replacement && form->isEditing() && shownId == value(replacement->existingProfile, idFieldName);
        if (!isExistingProfileShown) {
            newProfileReplacedByExisting.reset();
            return;
        }
        const auto enteredValue = form->fields->value(replacement->field);
        const bool isValueCorrected = enteredValue != value(replacement->existingProfile, replacement->field);
        if (!isValueCorrected)
            return;
        newProfileReplacedByExisting.reset();
        auto newProfile = QVariant::fromValue(replacement->newProfile);
        setValue(newProfile, replacement->field, enteredValue);              // the corrected value
        const QPointer<QWidget> focusedWidget = QApplication::focusWidget(); // edit() moves the focus
        form->edit(newProfile.template value<T>());
        if (focusedWidget)
            focusedWidget->setFocus(Qt::OtherFocusReason);
        showToast(Language::text("profile_new_again"));
    }

    using ListWithFormScreen<T>::list, ListWithFormScreen<T>::form;

private:
    // Hides the search bar while the user edits a profile, to make room for the list. If the list is empty after a
    // search for a profile, lists all profiles again when the editing ends.
    void updateSearchBarAndEmptyList()
    {
        list->searchBar->setHidden(form->isEditing());
        const bool isEmptyListShown = wasProfileNotFound && !form->isEditing();
        if (isEmptyListShown) {
            wasProfileNotFound = false;
            list->search();
        }
    }

    // After a lost reply, it is unknown whether the new profile was saved. Searches for the profile, so that the user
    // can see whether it exists. The form keeps the input.
    void searchForUnconfirmedProfile()
    {
        if (!form->fields->hasUnknownSaveOutcome())
            return;
        auto enteredProfile = form->shownRecord();
        form->fields->writeEditsTo(enteredProfile);
        searchAndSelectProfile(QVariant::fromValue(enteredProfile));
    }

    // Selects the saved profile, even if it doesn't match the current search. Does nothing if the user is already
    // entering the next profile.
    void selectSavedProfileAfterReload()
    {
        const auto selectSavedProfile = [this, saved = form->shownRecord()] { // the form still shows it
            if (!form->isEditing())
                selectProfileInList(saved);
        };
        runAfterNextReload(selectSavedProfile);
    }

    // The call is queued, because the list first selects a row of its own.
    void runAfterNextReload(const std::function<void()> &function)
    {
        this->connect(list, &ListView::displayedRowsChanged, this, function,
                      Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
    }

    void handleExistingProfile(const QVariantMap &found, const QString &enteredValue,
                               const ExistingProfileHandling &handling)
    {
        const bool isValueStillEntered = form->isEditing() && form->shownRecord().isNew() &&
                                         form->fields->text(handling.matchedFieldName) == enteredValue;
        if (!isValueStillEntered)
            return;
        const auto location = found["location"].toString(); // of the other profile; empty if there is none
        if (location == u"HOTEL") {
            const T existingProfile = handling.toProfile(found);
            if (UserManager::hasRights(handling.editPermission))
                editExistingProfile(existingProfile, handling.matchedFieldName);
            else
                selectProfileInList(existingProfile);
            TheAlert::show(Language::text(handling.foundInHotelMessage, enteredValue));
        } else if (location == u"GROUP") {
            TheAlert::confirm(Language::text(handling.foundInGroupMessage, enteredValue),
                              {this, [=] { handling.copyFromGroupCallback(found); }});
        }
    }

    // The user has entered a value in `field` that belongs to an existing profile. Switches the form from the new
    // profile to the existing one. Keeps the new profile for returnToNewProfileIfValueCorrected().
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

    void searchAndSelectProfile(const QVariant &profile)
    {
        list->searchBar->reset(); // the previous conditions may exclude the profile
        auto query = list->searchBar->query();
        for (const auto &[condition, fieldName] : lookupConditions)
            addCondition(query, condition, value(profile, fieldName));
        const auto name = value(profile, lookupConditions.first().fieldName);
        runAfterNextReload([this, name] { selectNewestProfile(name); });
        list->search(query);
    }

    void selectNewestProfile(const QVariant &name)
    {
        const auto &rows = list->fetchedRows();
        QVariant newestMatch;
        // If there are more pages, the profile may be on another one. Selecting nothing is better than selecting a
        // wrong profile.
        const bool isOnlyPage = rows.size() < pageSize;
        if (isOnlyPage)
            for (const auto &row : rows)
                if (value(row, "name") == name && value(row, "id").toDouble() > value(newestMatch, "id").toDouble())
                    newestMatch = row;
        list->grid->select(newestMatch); // an invalid value selects nothing
        wasProfileNotFound = rows.isEmpty();
    }

    QByteArray idFieldName;
    int pageSize = 0;
    bool wasProfileNotFound = false; // the last search for a profile found nothing
    QList<LookupCondition> lookupConditions;
};
