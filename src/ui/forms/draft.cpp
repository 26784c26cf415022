#include "ui/forms/draft.h"

#include "base/occasion.h"
#include "ui/panels/the_alert.h"

const Draft *Draft::in(const QWidget *part, Way way)
{
    const auto drafts = part->findChildren<const Draft *>();
    const auto held = std::ranges::find_if(drafts, [way](const Draft *draft) {
        const auto &table = draft->table;
        return table.isTyped() || (way == Save && table.isReady && table.isReady());
    });
    return held == drafts.end() ? nullptr : *held;
}

void Draft::leave(const QWidget *part, const Reply<> &go, Way way)
{
    const auto *draft = in(part, way);
    if (!draft)
        return go();
    const auto goOn = [part, go, way] { leave(part, go, way); };
    const auto answer = [draft, goOn, part](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            draft->table.save({part, goOn});
        // Who cancels goes on in the form, wherever the button was that they pressed.
        if (const auto *form = qobject_cast<QWidget *>(draft->parent());
            pressed == TheAlert::CANCEL && form && form->focusWidget())
            form->focusWidget()->setFocus(Qt::PopupFocusReason);
        if (pressed != TheAlert::NO)
            return;
        // One question is enough for all that can only be given up.
        for (const auto *other : part->findChildren<const Draft *>())
            if (other == draft || (!draft->table.save && !other->table.save && other->table.isTyped()))
                other->table.giveUp();
        goOn();
    };
    // Whoever goes elsewhere types on for that place, which answers nothing here.
    std::optional<Following> unawaited;
    if (way == Out)
        unawaited.emplace(Occasion::now());
    TheAlert::show(Language::text(way == Save ? "form_not_saved" : "typed_not_saved"), Language::infoAlert(),
                   (draft->table.save ? TheAlert::YES | TheAlert::NO : TheAlert::Buttons(TheAlert::NO)) |
                       TheAlert::CANCEL,
                   nullptr, {draft, answer},
                   {.defaultButtonFlag = draft->table.save ? TheAlert::YES : TheAlert::CANCEL,
                    .yesLabel = Language::text("save"),
                    .noLabel = Language::text("tray_give_up")});
}
