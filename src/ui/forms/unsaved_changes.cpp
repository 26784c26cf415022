#include "ui/forms/unsaved_changes.h"

#include "base/user_action.h"
#include "ui/panels/the_alert.h"

const UnsavedChanges *UnsavedChanges::find(const QWidget *part, Purpose purpose)
{
    const auto drafts = part->findChildren<const UnsavedChanges *>();
    const auto matchingDraft = std::ranges::find_if(drafts, [purpose](const UnsavedChanges *draft) {
        const auto &callbacks = draft->callbacks;
        return callbacks.isModified() ||
               (purpose == BeforeSaving && callbacks.canSaveUnedited && callbacks.canSaveUnedited());
    });
    return matchingDraft == drafts.end() ? nullptr : *matchingDraft;
}

// Moves the focus to the form with the unsaved input, because the user may have pressed a button outside of it.
static void focusFormOf(const UnsavedChanges *draft)
{
    const auto *form = qobject_cast<QWidget *>(draft->parent());
    if (form && form->focusWidget())
        form->focusWidget()->setFocus(Qt::PopupFocusReason);
}

// If this input can only be discarded and not saved, also discards all other input of this kind. So the user isn't
// asked about each of them.
void UnsavedChanges::discardWithSimilarInput(const UnsavedChanges *draft, const QWidget *part)
{
    for (const auto *other : part->findChildren<const UnsavedChanges *>()) {
        const bool canNeitherBeSaved = !draft->callbacks.save && !other->callbacks.save;
        if (other == draft || (canNeitherBeSaved && other->callbacks.isModified()))
            other->callbacks.discard();
    }
}

void UnsavedChanges::confirmLeave(const QWidget *part, const Callback<> &then, Purpose purpose)
{
    const auto *draft = find(part, purpose);
    if (!draft)
        return then();
    const auto checkAgain = [part, then, purpose] { confirmLeave(part, then, purpose); };
    const auto handleAnswer = [draft, checkAgain, part](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES) {
            draft->callbacks.save({part, checkAgain});
        } else if (pressed == TheAlert::CANCEL) {
            focusFormOf(draft);
        } else if (pressed == TheAlert::NO) {
            discardWithSimilarInput(draft, part);
            checkAgain();
        }
    };
    // The user may already be typing text for the next screen, and these keys must not answer the question. The scope
    // marks the question as a later result of the user's action. Such a question ignores keys until the user pauses.
    std::optional<UserActionScope> openedAutomatically;
    if (purpose == BeforeLeaving)
        openedAutomatically.emplace(UserActionId::current());
    const char *question = purpose == BeforeSaving ? "form_not_saved" : "typed_not_saved";
    const bool canBeSaved = bool(draft->callbacks.save);
    TheAlert::Buttons buttons = TheAlert::NO | TheAlert::CANCEL;
    if (canBeSaved)
        buttons |= TheAlert::YES;
    TheAlert::ask(Language::text(question), buttons, {draft, handleAnswer},
                  {.defaultButtonFlag = canBeSaved ? TheAlert::YES : TheAlert::CANCEL,
                   .yesLabel = Language::text("save"),
                   .noLabel = Language::text("tray_give_up")});
}
