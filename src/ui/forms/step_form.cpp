#include "ui/forms/step_form.h"

#include "base/text/language.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_table.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QFocusEvent>
#include <QPushButton>
#include <QScrollArea>
#include <QStackedWidget>

// Whether the widget itself is disabled, and not only one of its parents.
static bool isDisabledItself(const QWidget *widget) { return widget->testAttribute(Qt::WA_ForceDisabled); }

Step::Step(const QString &stepName, const QString &titleKey, QWidget *parent)
    : OCGroup(parent)
    , stepName(stepName)
    , titleKey(titleKey)
{}

void Step::setTitleKey(const QString &textKey)
{
    titleKey = textKey;
    Q_EMIT titleChanged();
}

bool Step::validateForms(const QList<FieldTable *> &forms)
{
    return std::ranges::all_of(forms, [](FieldTable *form) { return form->validate(); });
}

StepPanel::StepPanel(const QString &stepName, const QString &titleKey, QWidget *parent)
    : OCPanel(parent)
    , stepName(stepName)
{
    setStyleClass(this, "card");
    setTitleKey(titleKey);
    setCursor(Qt::PointingHandCursor);
}

void StepPanel::mouseReleaseEvent(QMouseEvent *) { Q_EMIT clicked(); }

StepContainer::StepContainer(QWidget *parent, bool hasTitles)
    : OCContainer(parent)
    , hasTitles(hasTitles)
    , previousButton(new QPushButton)
    , currentStepButton(new QPushButton)
    , nextButton(new QPushButton)
    , pages(new QStackedWidget(this))
{
    for (auto *button : {previousButton, currentStepButton, nextButton}) {
        setStyleClass(button, "side");
        button->hide();
    }
    previousButton->setIcon(icon("up"));
    nextButton->setIcon(icon("down"));
    // This button only shows the title of the current step. It can't be pressed.
    currentStepButton->setCheckable(true);
    currentStepButton->setChecked(true);
    currentStepButton->setFocusPolicy(Qt::NoFocus);
    currentStepButton->setAttribute(Qt::WA_TransparentForMouseEvents);
    connect(previousButton, &QPushButton::clicked, this, &StepContainer::goToPreviousStep);
    nextButton->installEventFilter(this); // opens the next step when Tab reaches the button
    connect(nextButton, &QPushButton::clicked, this, &StepContainer::goToNextStep);

    Column containerLayout{noMargin, previousButton, currentStepButton, {pages, 1}, nextButton};
    containerLayout->setSpacing(0);
    containerLayout.attachTo(this);
}

StepContainer::~StepContainer()
{
    for (auto *step : std::as_const(steps)) {
        const bool wasNeverShown = !step->parentWidget(); // so no parent will delete it
        if (wasNeverShown)
            delete step;
    }
}

StepContainer *StepContainer::findContaining(const QWidget *widget)
{
    for (auto *ancestor = widget->parentWidget(); ancestor; ancestor = ancestor->parentWidget())
        if (auto *container = qobject_cast<StepContainer *>(ancestor))
            return container;
    return nullptr;
}

void StepContainer::setSteps(const QList<Step *> &newSteps)
{
    steps = newSteps;
    for (auto *step : newSteps)
        connect(step, &Step::titleChanged, this, &StepContainer::updateStepButtons);
}

// Returns the scroll area around the step. A step is only added to the form when this is first called for it, because
// applying the style sheet to all steps at once would delay the opening of the form.
QWidget *StepContainer::findOrCreateScrollArea(Step *step)
{
    if (!step->parentWidget()) {
        pages->addWidget(makeScrollArea(step, pages));
        setTabOrderByLayout(this);
    }
    const auto *viewport = step->parentWidget();
    return viewport->parentWidget();
}

void StepContainer::addSummaryPanel(StepPanel *panel)
{
    summaryPanels.append(panel);
    connect(panel, &StepPanel::clicked, this, [this, panel] { setSelected(panel->stepName); });
    connect(panel, &QObject::destroyed, this, [this, panel] { summaryPanels.removeOne(panel); });
}

Step *StepContainer::step(const QString &name) const
{
    const auto matchingStep =
        std::find_if(steps.begin(), steps.end(), [&](const Step *step) { return step->stepName == name; });
    return matchingStep == steps.end() ? nullptr : *matchingStep;
}

QString StepContainer::selectedStepName() const { return currentStep ? currentStep->stepName : QString(); }

void StepContainer::setSelected(const QString &stepName) { showStep(step(stepName)); }

void StepContainer::showStepOf(const QWidget *widget)
{
    for (auto *step : std::as_const(steps))
        if (step->isAncestorOf(widget)) {
            setEnabled(step->stepName, true); // a disabled step can't be shown
            return showStep(step);
        }
}

void StepContainer::showStepAndRun(const QString &stepName, const std::function<void()> &action)
{
    showStep(step(stepName), [=, this] {
        const bool isStepShown = currentStep->stepName == stepName && currentStep->isEnabled();
        if (!isStepShown)
            TypeAhead::reportUnavailableAction(Language::text(step(stepName)->title()));
        else if (action)
            action();
    });
}

void StepContainer::showAndFocusStep(const QString &stepName)
{
    showStepAndRun(stepName, [this] {
        if (currentStep->focusPreferredInitialField())
            return;
        auto *field = findNextInputField(currentStep, currentStep);
        if (!field)
            return restoreStepFocus(Qt::TabFocusReason);
        field->setFocus(Qt::TabFocusReason);
        selectWholeText(field);
    });
}

void StepContainer::setEnabled(const QString &stepName, bool enabled)
{
    if (auto *found = step(stepName))
        found->setEnabled(enabled);
    for (auto *panel : std::as_const(summaryPanels))
        if (panel->stepName == stepName)
            panel->setEnabled(enabled);
}

void StepContainer::showStep(Step *next, const std::function<void()> &action)
{
    if (!next)
        return;
    const bool changesStep = next != currentStep && next->isEnabledTo(this);
    const bool wouldLoseInput = changesStep && isVisible() && currentStep && UnsavedChanges::find(currentStep);
    if (wouldLoseInput)
        return UnsavedChanges::confirmLeave(currentStep, {next, [=, this] { showStep(next, action); }});
    if (changesStep)
        showStepWithoutAsking(next);
    if (action)
        action();
}

void StepContainer::showStepWithoutAsking(Step *next)
{
    currentStep = next;
    updateStepButtons();
    for (auto *panel : std::as_const(summaryPanels))
        ::setSelected(panel, panel->stepName == next->stepName); // highlights it

    // QStackedWidget moves the focus to the new page, but doesn't select the text of the focused field.
    // restoreStepFocus() does both. It isn't needed if setFocus() was already called for a field of the new step.
    const bool hasFocusInside = next->isAncestorOf(window()->focusWidget());
    pages->setCurrentWidget(findOrCreateScrollArea(next));
    if (isVisible() && !hasFocusInside)
        restoreStepFocus(Qt::TabFocusReason);
    Q_EMIT currentStepChanged(next->stepName);
}

void StepContainer::restoreStepFocus(Qt::FocusReason reason)
{
    auto *field = currentStep->focusWidget(); // the one that had the focus last
    if (!field)
        field = findFirstFocusableWidget(currentStep);
    (field ? field : this)->setFocus(reason);
    // After a save, for example, the user goes on typing at the cursor of a text. In all other cases, the content of
    // the field is selected, so that typing replaces it.
    const bool isText = qobject_cast<QLineEdit *>(field) && !qobject_cast<SelectAllInput *>(field);
    const bool continuesTyping = isText && reason != Qt::TabFocusReason;
    if (field && !continuesTyping)
        selectWholeText(field);
}

// Shows the titles of the previous, current and next step. Hides them if the form is disabled or has only one step.
void StepContainer::updateStepButtons()
{
    const auto index = steps.indexOf(currentStep);
    const std::pair<QPushButton *, qsizetype> buttons[] = {
        {previousButton, index - 1}, {currentStepButton, index}, {nextButton, index + 1}};
    const bool showsTitles = hasTitles && steps.size() > 1 && currentStep && !isDisabledItself(this);
    for (const auto &[button, stepIndex] : buttons) {
        const bool isTitleShown = showsTitles && stepIndex >= 0 && stepIndex < steps.size();
        if (isTitleShown)
            setText(button, steps[stepIndex]->title());
        button->setVisible(isTitleShown);
    }
}

void StepContainer::changeEvent(QEvent *event)
{
    OCContainer::changeEvent(event);
    if (event->type() == QEvent::EnabledChange)
        updateStepButtons();
}

void StepContainer::goToPreviousStep()
{
    auto *previous = steps.value(steps.indexOf(currentStep) - 1); // null before the first step
    showStep(previous);
}

void StepContainer::runAfterStepRepliesReceived(const std::function<void()> &then)
{
    // The user also has to wait if the list with a typed code isn't loaded yet.
    const bool mustWait = currentStep && (currentStep->isAwaitingReply() ||
                                          std::ranges::any_of(currentStep->findChildren<SuggestDataInput *>(),
                                                              &SuggestDataInput::isValidationPending));
    if (mustWait)
        FieldTable::finishEdits(currentStep, {currentStep, then});
    else
        then();
}

void StepContainer::goToNextStep()
{
    auto *next = steps.value(steps.indexOf(currentStep) + 1); // null after the last step
    runAfterStepRepliesReceived([this, leftStep = currentStep, next] {
        if (currentStep != leftStep) // another step was opened during the wait
            return;
        const bool isValid = leftStep->validateBeforeLeaving();
        const bool hasValidationOpenedStep = currentStep != leftStep;
        if (isValid && !hasValidationOpenedStep)
            showStep(next);
    });
}

bool StepContainer::validate(Step *step)
{
    findOrCreateScrollArea(step); // the step may not have been shown yet
    const bool wasEnabled = !isDisabledItself(step);
    // An invalid field can take the focus only in an enabled step. The step then stays enabled.
    setEnabled(step->stepName, true);
    if (step->validate()) {
        setEnabled(step->stepName, wasEnabled);
        return true;
    }
    if (step != currentStep) {
        showStep(step);
        step->validate(); // again, because showing the step has reset its fields and removed the error
    }
    return false;
}

bool StepContainer::validateAll()
{
    return std::all_of(steps.begin(), steps.end(), [this](Step *step) { return validate(step); });
}

bool StepContainer::eventFilter(QObject *object, QEvent *event)
{
    // Tab after the last field focuses this button, which opens the next step. If the button gets the focus for another
    // reason, for example because the window has become active again, nothing happens.
    const bool isFocusedByTab = object == nextButton && event->type() == QEvent::FocusIn &&
                                static_cast<QFocusEvent *>(event)->reason() == Qt::TabFocusReason;
    const auto openNextStep = [this] {
        // While a step closes, the button may get the focus for a short time. That must not open the next step.
        if (nextButton->hasFocus())
            goToNextStep();
    };
    if (isFocusedByTab)
        moveFocusAfterFocusChange(this, openNextStep);
    return OCContainer::eventFilter(object, event);
}
