#include "ui/forms/draft.h"

#include "ui/panels/the_alert.h"

const Draft *Draft::in(const QWidget *part)
{
    const auto drafts = part->findChildren<const Draft *>();
    const auto typed =
        std::find_if(drafts.begin(), drafts.end(), [](const auto *draft) { return draft->table.isTyped(); });
    return typed == drafts.end() ? nullptr : *typed;
}

void Draft::leave(const QWidget *part, const Reply<> &go)
{
    const auto *draft = in(part);
    if (!draft)
        return go();
    const auto goOn = [part, go] { leave(part, go); };
    const auto answer = [draft, goOn, part](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            draft->table.save({part, goOn});
        if (pressed != TheAlert::NO)
            return;
        // One question is enough for all that can only be given up.
        for (const auto *other : part->findChildren<const Draft *>())
            if (other == draft || (!draft->table.save && !other->table.save && other->table.isTyped()))
                other->table.giveUp();
        goOn();
    };
    TheAlert::show(Language::text("typed_not_saved"), Language::infoAlert(),
                   (draft->table.save ? TheAlert::YES | TheAlert::NO : TheAlert::Buttons(TheAlert::NO)) |
                       TheAlert::CANCEL,
                   nullptr, {draft, answer},
                   {.defaultButtonFlag = draft->table.save ? TheAlert::YES : TheAlert::CANCEL,
                    .yesLabel = Language::text("save"),
                    .noLabel = Language::text("tray_give_up")});
}
