#pragma once

#include "ui/panels/oc_container.h"

class FieldTable;
class QPushButton;
class QStackedWidget;

// One page of a form that the user fills in step by step. opened() and closed() are called each time the step is shown
// and left.
class Step : public OCGroup
{
    Q_OBJECT

public:
    // A step class that is used in several forms gets a different name and title in each of them.
    explicit Step(const QString &stepName = {}, const QString &titleKey = {}, QWidget *parent = nullptr);

    QString stepName;
    bool edited = false; // for the screens; this class neither sets nor reads it

    const QString &title() const { return titleKey; } // the language key of the title
    void setTitleKey(const QString &textKey);

    // Returns whether the input is valid. Overrides call validateForms(), or validateFields() from field_error.h. Both
    // show the error beside the first invalid field.
    virtual bool validate() { return true; }
    // Called before the user goes on to the next step. Overrides also write the input into the record.
    virtual bool validateBeforeLeaving() { return validate(); }
    // Whether the user has to wait for a reply before they can leave the step.
    virtual bool isAwaitingReply() const { return false; }
    // Called when the user opens the step with its shortcut key. Override it to focus another field than the first one,
    // and return true.
    virtual bool focusPreferredInitialField() { return false; }

Q_SIGNALS:
    void titleChanged();

protected:
    // Rejects the first invalid field of these forms.
    static bool validateForms(const QList<FieldTable *> &forms);

private:
    QString titleKey;
};

// A summary of a step beside the form. A click on it opens the step.
class StepPanel : public OCPanel
{
    Q_OBJECT

public:
    explicit StepPanel(const QString &stepName = {}, const QString &titleKey = {}, QWidget *parent = nullptr);

    QString stepName; // the step that this panel summarizes

Q_SIGNALS:
    void clicked();

protected:
    void mouseReleaseEvent(QMouseEvent *event) override;
};

// Shows one step at a time. The user goes to the next step with Tab or Enter in the last field, or with a click on its
// title. That is possible only if the current step is valid. Going back is always possible.
class StepContainer : public OCContainer
{
    Q_OBJECT

public:
    // `hasTitles` adds a bar with the titles of the previous, current and next step. Without it, the user changes steps
    // by clicking the StepPanels beside the form.
    explicit StepContainer(QWidget *parent = nullptr, bool hasTitles = true);
    ~StepContainer() override;
    static StepContainer *findContaining(const QWidget *widget);

    void setSteps(const QList<Step *> &steps);
    const QList<Step *> &stepContent() const { return steps; } // all steps, in their order
    // Connects a panel beside the form with its step. The caller adds the panel to a layout.
    void addSummaryPanel(StepPanel *panel);

    QString selectedStepName() const;
    // Shows the step with this name, unless it is disabled.
    void setSelected(const QString &stepName);
    void showStepOf(const QWidget *widget);
    // Shows the step and runs `action`. For shortcut keys of functions that belong to a step. If the step can't be
    // shown, the user is told.
    void showStepAndRun(const QString &stepName, const std::function<void()> &action = {});
    // Shows the step, focuses its initial field and selects the text in it. For the step's shortcut key.
    void showAndFocusStep(const QString &stepName);
    // Calls `then` as soon as the current step has received the replies that it needs, for example the list that
    // contains a typed code.
    void runAfterStepRepliesReceived(const std::function<void()> &then);
    void goToNextStep();
    void goToPreviousStep();
    // Focuses the field of the current step that had the focus last.
    void restoreStepFocus(Qt::FocusReason reason);
    // Enables or disables a step and its panel.
    void setEnabled(const QString &stepName, bool enabled);
    using OCContainer::setEnabled;

    // Returns whether the step is valid. If it isn't, shows it with its error.
    bool validate(Step *step);
    bool validateAll();

Q_SIGNALS:
    void currentStepChanged(const QString &stepName);

protected:
    bool eventFilter(QObject *object, QEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    Step *step(const QString &name) const;
    QWidget *findOrCreateScrollArea(Step *step);
    // Leaving the current step closes a record form that is open on it. If that has unsaved edits, the user is asked
    // first.
    void showStep(Step *step, const std::function<void()> &action = {});
    void showStepWithoutAsking(Step *step);
    void updateStepButtons();

    QList<Step *> steps;
    QList<StepPanel *> summaryPanels;
    Step *currentStep = nullptr;
    const bool hasTitles;
    QPushButton *previousButton, *currentStepButton, *nextButton;
    QStackedWidget *pages;
};
