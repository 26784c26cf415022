#include "ui/forms/unsaved_changes.h"

#include "base/user_action.h"
#include "ui/panels/the_alert.h"

const UnsavedChanges *UnsavedChanges::find(const QWidget *part, Purpose purpose)
{
    const auto isUnsaved = [purpose](const UnsavedChanges *input) {
        const auto &callbacks = input->callbacks;
        if (callbacks.isModified())
            return true;
        return purpose == BeforeSaving && callbacks.canSaveUnedited && callbacks.canSaveUnedited();
    };
    const auto inputs = part->findChildren<const UnsavedChanges *>();
    const auto firstUnsaved = std::ranges::find_if(inputs, isUnsaved);
    return firstUnsaved == inputs.end() ? nullptr : *firstUnsaved;
}

// Moves the focus to the form with the unsaved input, because the user may have pressed a button outside of it.
static void focusFormOf(const UnsavedChanges *input)
{
    const auto *form = qobject_cast<QWidget *>(input->parent());
    if (form && form->focusWidget())
        form->focusWidget()->setFocus(Qt::PopupFocusReason);
}

// Discards the input. If it has no Save button, also discards all other input without one, so that the user is asked
// only once.
void UnsavedChanges::discardWithSimilarInput(const UnsavedChanges *input, const QWidget *part)
{
    const bool canBeSaved = bool(input->callbacks.save);
    for (const auto *other : part->findChildren<const UnsavedChanges *>()) {
        const bool isSimilar = !canBeSaved && !other->callbacks.save;
        if (other == input || (isSimilar && other->callbacks.isModified()))
            other->callbacks.discard();
    }
}

void UnsavedChanges::confirmLeave(const QWidget *part, const Callback<> &then, Purpose purpose)
{
    const auto *input = find(part, purpose);
    if (!input)
        return then();
    constexpr auto saveButton = TheAlert::YES, discardButton = TheAlert::NO;
    const auto checkAgain = [part, then, purpose] { confirmLeave(part, then, purpose); };
    const auto handleAnswer = [input, checkAgain, part](TheAlert::Button pressed) {
        if (pressed == saveButton) {
            input->callbacks.save({part, checkAgain});
        } else if (pressed == TheAlert::CANCEL) {
            focusFormOf(input);
        } else if (pressed == discardButton) {
            discardWithSimilarInput(input, part);
            checkAgain();
        }
    };
    // A question that opens in this scope ignores keys until the user pauses. Otherwise, keys that the user is already
    // typing for the next screen would answer it.
    std::optional<UserActionScope> openedAutomatically;
    if (purpose == BeforeLeaving)
        openedAutomatically.emplace(UserActionId::current());
    const char *question = purpose == BeforeSaving ? "form_not_saved" : "typed_not_saved";
    const bool canBeSaved = bool(input->callbacks.save);
    TheAlert::Buttons buttons = discardButton | TheAlert::CANCEL;
    if (canBeSaved)
        buttons |= saveButton;
    TheAlert::ask(Language::text(question), buttons, {input, handleAnswer},
                  {.defaultButtonFlag = canBeSaved ? saveButton : TheAlert::CANCEL,
                   .yesLabel = Language::text("save"),
                   .noLabel = Language::text("tray_give_up")}); // "Discard"
}
