#pragma once

#include "app/records/action_views.h"
#include "app/window/module_area.h"
#include "base/user_action.h"
#include "screens/profiles/profile_field_definitions.h"
#include "screens/profiles/profile_stays_widget.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/layout.h"
#include "ui/forms/step_form.h"
#include "ui/forms/summary_lines.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/the_alert.h"

// Shows all data of a guest or company: summaries and the list of stays, beside a form that is divided into steps. The
// last step also contains the buttons for `Table::actionsForProfile`. HistroyClient is the base class of all screens.
template <class T>
class ProfileDetailScreen : public HistroyClient
{
public:
    struct StepDefinition
    {
        QLatin1String step;
        const char *title;
        QList<QByteArray> fields;
    };
    struct Table // defines the screen, either for guests or for companies
    {
        ProfileFieldDefinitions fields;
        QList<StepDefinition> stepDefinitions;
        const char *savePermission;                                   // the user right that is required for saving
        std::function<bool(const T &)> isProfileEditable;             // returns false for read-only profiles
        std::function<QString(const T &)> staysCondition;             // SQL condition for the profile's stays
        const char *staysFromDateCondition, *staysUntilDateCondition; // SQL conditions that limit the stays to a period
        RecordStore<T> profileRecordStore;
        QList<Action<T>> actionsForProfile{};
    };
    explicit ProfileDetailScreen(const Table &definition)
        : table(definition)
        , steps(new StepContainer)
        , staysWidget(new ProfileStaysWidget(table.staysFromDateCondition, table.staysUntilDateCondition))
        , saveOrCloseActions(new ContextActionList<T>(
              this,
              {{.caption = "save",
                .icon = "save",
                .shortcut = 'S',
                .isEnabled = table.isProfileEditable,
                .permission = table.savePermission,
                .execute = [this](const CompletionHandler &done) { saveProfile(done); }},
               {.caption = "close", .icon = "back", .execute = [this] { confirmAndCloseScreen(); }}},
              [this] { return profile; }))
        , profileActions(new ContextActionList<T>(this, table.actionsForProfile, [this] { return profile; }))
    {
        setRefreshButtonEnabled(true);
        createStepsAndLayout();
        // Called if the user leaves the screen and chooses to save the edits first. `next` then leaves the screen.
        const auto saveThenRun = [this](const Callback<> &next) {
            runAfterSave = next;
            saveOrCloseActions->run("save");
        };
        new UnsavedChanges(this, {.isModified = [this] { return hasUnsavedEdits(); },
                                  .discard = [this] { showProfile(profile); },
                                  .save = saveThenRun});
        connect(profileActions, &ActionList::actionFinished, this, [this] { refresh(); });
        connect(saveOrCloseActions, &ActionList::finishedWithUnknownOutcome, this,
                [this] { reloadProfile(KeepEdits); }); // the server may have saved the profile

        // Opens the log of changes. Its button is in the last step.
        bindShortcut(this, QKeySequence("Alt+F2"), [this] {
            const auto stepWithActions = table.stepDefinitions.last().step;
            steps->showStepAndRun(stepWithActions, [this] { profileActions->run("log"); });
        });
    }

    // `data` is the profile to show.
    void dealWithData(const QVariant &data) override
    {
        if (data.canConvert<T>())
            showProfile(data.value<T>());
    }
    void opened() override
    {
        showStepWithActions();
        stepForms.last()->focusFirstField(); // if this step was already selected, the focus hasn't moved there
        if (!profile.isNew())
            reloadProfile(KeepEdits); // the user may have edited the profile on another screen
    }
    void closed() override { staysWidget->clearSearchAndList(); }
    void refresh() override
    {
        reloadProfile(DiscardEdits);
        staysWidget->reload();
    }
    // If the user comes back to this screen, dealWithData() gets this profile.
    QVariant returnHistroyData() override { return QVariant::fromValue(profile); }

protected:
    enum UnsavedEdits { DiscardEdits, KeepEdits };

    const T &loadedProfile() const { return profile; }
    void showProfile(const T &newProfile, UnsavedEdits edits = DiscardEdits)
    {
        profile = newProfile;
        for (auto *form : stepForms) {
            if (edits == KeepEdits)
                form->showChangesMadeOutsideForm(profile);
            else
                form->show(profile);
            constexpr auto readOnlyProfile = "read", savedProfile = "saved"; // reasons to lock fields
            form->lockAllFields(readOnlyProfile, !table.isProfileEditable(profile));
            form->lock(savedProfile, !profile.isNew()); // the fields that have this reason in their rules
        }
        showSummaries();
        staysWidget->setStaysCondition(table.staysCondition(profile));
        saveOrCloseActions->refresh();
        profileActions->refresh();
    }
    void showSummaries()
    {
        const auto record = QVariant::fromValue(profile);
        for (int i = 0; i < stepSummaries.size(); ++i) {
            const auto &fieldNames = table.stepDefinitions[i].fields;
            for (int line = 0; line < fieldNames.size(); ++line)
                stepSummaries[i].setText(line, table.fields.displayText(fieldNames[line], record));
        }
    }
    // Returns null if no step contains the field.
    FieldTable *findFormWithField(QByteArrayView field) const
    {
        const auto found =
            std::ranges::find_if(stepForms, [&](const FieldTable *form) { return form->control(field); });
        return found == stepForms.end() ? nullptr : *found;
    }
    // Calls `done` even if the profile was deleted meanwhile.
    void reloadProfile(UnsavedEdits edits, const Callback<> &done = {})
    {
        const auto showReloadedProfile = [=, this](const std::optional<T> &reloadedProfile) {
            if (reloadedProfile) {
                showProfile(*reloadedProfile, edits);
                // The user may already work on another step, which must stay open.
                const bool hasUserClickedOrTyped = !UserActionId::current().isLatest(); // since the request
                const bool hasUserContinued = hasUserClickedOrTyped || TypeAhead::queuesNewInput();
                if (edits == DiscardEdits && !hasUserContinued)
                    showStepWithActions();
            } else {
                TheAlert::show(
                    Language::text("find_fault_data_exists" /* "Record not found. It may have been deleted." */));
            }
            done();
        };
        table.profileRecordStore.find(profile, {this, latestProfileRequest(showReloadedProfile)});
    }

private:
    void showStepWithActions() { steps->setSelected(table.stepDefinitions.last().step); }
    // Creates a form and a summary for each step. The summaries are in two columns, above the list of stays.
    void createStepsAndLayout()
    {
        QList<Step *> stepWidgets;
        Column leftSummaries{noMargin}, rightSummaries{noMargin};
        for (int i = 0; i < table.stepDefinitions.size(); ++i) {
            const auto &definition = table.stepDefinitions[i];
            const bool isLastStep = i == table.stepDefinitions.size() - 1;
            stepWidgets << createFormStep(definition, isLastStep);
            auto *summaryPanel = new StepPanel(definition.step, definition.title);
            stepSummaries << SummaryPanelRows(summaryPanel->content(), table.fields.captions(definition.fields));
            const bool isOnLeft = i == 0 || i == 2; // gives both columns about the same height
            const auto &summaryColumn = isOnLeft ? leftSummaries : rightSummaries;
            summaryColumn->addWidget(summaryPanel);
            steps->addSummaryPanel(summaryPanel);
        }
        steps->setSteps(stepWidgets);
        leftSummaries->addStretch(1);
        rightSummaries->addStretch(1);
        const Row summaries{noMargin, {leftSummaries, 1}, {rightSummaries, 1}};
        const Column overview{noMargin, summaries, {staysWidget, 1}};
        const Column editor{noMargin, {steps, 1}, new ActionBar(saveOrCloseActions)};
        Row{{overview, 7}, {editor, 4}}.attachTo(this);
    }
    Step *createFormStep(const StepDefinition &definition, bool isLastStep)
    {
        auto *formStep = new Step(definition.step, definition.title);
        auto *form = new FieldTable(formStep, table.fields.createFormFields(definition.fields));
        stepForms << form;
        // Also updates the summaries.
        connect(form, &FieldTable::serverValueAccepted, this, [this] { reloadProfile(KeepEdits); });
        Column column{noMargin, form->form()};
        constexpr int tilesPerRow = 3;
        if (isLastStep)
            column->addWidget(new ActionBoard(profileActions, tilesPerRow));
        column->addStretch(1);
        column.attachTo(formStep);
        return formStep;
    }
    bool hasUnsavedEdits() const
    {
        return std::ranges::any_of(stepForms, [](const FieldTable *form) { return form->isModified(); });
    }
    void confirmAndCloseScreen()
    {
        const auto showPreviousScreen = [this] { container()->pop(); };
        UnsavedChanges::confirmLeave(this, {this, showPreviousScreen});
    }
    void saveProfile(const CompletionHandler &done)
    {
        auto store = table.profileRecordStore;
        store.unchangedMessage = "not_find_modify" /* "Nothing was changed." */;
        const auto next = std::exchange(runAfterSave, {}); // applies only to this save, even if it fails
        const auto reloadAfterSave = [=, this](const T &) {
            done();
            reloadProfile(DiscardEdits, next);
        };
        store.save(stepForms, {this, reloadAfterSave}); // the forms also contain the profile that they show
    }

    const Table table;
    StepContainer *const steps;
    ProfileStaysWidget *const staysWidget;
    QList<FieldTable *> stepForms;
    QList<SummaryPanelRows> stepSummaries; // in the order of `table.stepDefinitions`
    ContextActionList<T> *const saveOrCloseActions, *const profileActions;
    T profile;
    Callback<> runAfterSave;               // runs after the next successful save, for example to leave the screen
    StaleReplyFilter latestProfileRequest; // ignores the replies to earlier requests
};
