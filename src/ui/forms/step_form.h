#pragma once

#include "ui/panels/oc_container.h"

class FieldTable;
class QPushButton;
class QStackedWidget;

// One step of a long form. It opens each time it is shown and closes when the user leaves it.
class Step : public OCGroup
{
    Q_OBJECT

public:
    // A step that serves several forms gets its name and title from each.
    explicit Step(const QString &stepName = {}, const QString &titleKey = {}, QWidget *parent = nullptr);

    QString stepName;
    bool edited = false; // for the screen

    const QString &title() const { return titleKey; }
    void setTitle(const QString &textKey);

    // Whether what was typed is right; a wrong field is shown with check() or checkFields().
    virtual bool validate() { return true; }
    // Asked before the user goes on to the next step.
    virtual bool canLeave() { return validate(); }
    // What it can't be left without is on its way from the hotel.
    virtual bool isAwaitingReply() const { return false; }
    // Where its own key begins, when that isn't its first field.
    virtual bool setInitialFocus() { return false; }

Q_SIGNALS:
    void titleChanged();

protected:
    // Refuses the first field of these forms that isn't right.
    static bool validateForms(const QList<FieldTable *> &forms);

private:
    QString titleKey;
};

// A summary of a step that stands beside the form. A press on it goes to the step.
class StepPanel : public OCPanel
{
    Q_OBJECT

public:
    explicit StepPanel(const QString &stepName = {}, const QString &titleKey = {}, QWidget *parent = nullptr);

    QString stepName;

Q_SIGNALS:
    void pressed();

protected:
    void mouseReleaseEvent(QMouseEvent *event) override;
};

// Shows one step at a time. The user goes back freely, and on only when the step agrees: by Tab or Enter after its last
// field, or by a press on the next step's title.
class StepContainer : public OCContainer
{
    Q_OBJECT

public:
    // Without the titles of the steps around it, the panels lead to them.
    explicit StepContainer(QWidget *parent = nullptr, bool hasTitles = true);
    ~StepContainer() override;
    // The form that a step, or anything in it, belongs to.
    static StepContainer *of(const QWidget *inside);

    void setStepContent(const QList<Step *> &steps);
    const QList<Step *> &stepContent() const { return steps; }
    void addPanel(StepPanel *panel);

    QString selectedStepName() const;
    // Nothing happens for a disabled step.
    void setSelected(const QString &stepName);
    void showStepOf(const QWidget *inside);
    // For a key and what it does there: says so where the step can't be shown.
    void runInStep(const QString &stepName, const std::function<void()> &there = {});
    // By the step's own key: always to where it begins, mostly its first field, with the text selected.
    void goToStep(const QString &stepName);
    // Goes on at once, or when the shown step has what it can't be left without.
    void runWhenStepReady(const std::function<void()> &goOn);
    // To the next step, when this one agrees.
    void goToNextStep();
    void goToPreviousStep();
    // To the field of the shown step that had it last.
    void focusStep(Qt::FocusReason reason);
    // A step and its panel.
    void setEnabled(const QString &stepName, bool enabled);
    using OCContainer::setEnabled;

    // Goes there if it isn't valid.
    bool validate(Step *step);
    // Before saving
    bool validateAll();

Q_SIGNALS:
    void stepSelected(const QString &stepName);

protected:
    bool eventFilter(QObject *object, QEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    Step *step(const QString &name) const;
    QWidget *pageOf(Step *step);
    // A form that is open on the shown step closes with it, so its user may be asked first.
    void showStep(Step *step, const std::function<void()> &there = {});
    void open(Step *step);
    void showTitles();

    QList<Step *> steps;
    QList<StepPanel *> panels;
    Step *current = nullptr;
    const bool hasTitles;
    QPushButton *previousButton, *currentButton, *nextButton;
    QStackedWidget *pages;
};
