#include "ui/forms/unsaved_changes.h"

#include "base/user_action.h"
#include "ui/panels/the_alert.h"

const UnsavedChanges *UnsavedChanges::find(const QWidget *part, Purpose way)
{
    const auto drafts = part->findChildren<const UnsavedChanges *>();
    const auto held = std::ranges::find_if(drafts, [way](const UnsavedChanges *draft) {
        const auto &table = draft->callbacks;
        return table.isModified() || (way == Saving && table.isReady && table.isReady());
    });
    return held == drafts.end() ? nullptr : *held;
}

void UnsavedChanges::confirmLeave(const QWidget *part, const Callback<> &go, Purpose way)
{
    const auto *draft = find(part, way);
    if (!draft)
        return go();
    const auto goOn = [part, go, way] { confirmLeave(part, go, way); };
    const auto answer = [draft, goOn, part](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            draft->callbacks.save({part, goOn});
        // Who cancels goes on in the form, wherever the button was that they pressed.
        if (const auto *form = qobject_cast<QWidget *>(draft->parent());
            pressed == TheAlert::CANCEL && form && form->focusWidget())
            form->focusWidget()->setFocus(Qt::PopupFocusReason);
        if (pressed != TheAlert::NO)
            return;
        // One question is enough for all that can only be given up.
        for (const auto *other : part->findChildren<const UnsavedChanges *>())
            if (other == draft || (!draft->callbacks.save && !other->callbacks.save && other->callbacks.isModified()))
                other->callbacks.discard();
        goOn();
    };
    // Whoever goes elsewhere types on for that place, which answers nothing here.
    std::optional<UserActionScope> unawaited;
    if (way == Leaving)
        unawaited.emplace(UserAction::current());
    TheAlert::show(Language::text(way == Saving ? "form_not_saved" : "typed_not_saved"), Language::infoAlert(),
                   (draft->callbacks.save ? TheAlert::YES | TheAlert::NO : TheAlert::Buttons(TheAlert::NO)) |
                       TheAlert::CANCEL,
                   nullptr, {draft, answer},
                   {.defaultButtonFlag = draft->callbacks.save ? TheAlert::YES : TheAlert::CANCEL,
                    .yesLabel = Language::text("save"),
                    .noLabel = Language::text("tray_give_up")});
}
