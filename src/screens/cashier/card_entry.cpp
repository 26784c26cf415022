#include "screens/cashier/card_entry.h"

#include "ui/forms/form.h"
#include "ui/forms/layout.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

using Way = CardEntered::Way;

void CardEntry::ask(const Reply<CardEntered> &chosen, const Reply<> &givenUp)
{
    TheAlert::show(
        Language::text("card_how"), Language::text("card_how_title"),
        TheAlert::YES | TheAlert::NO | TheAlert::OK | TheAlert::CANCEL, nullptr,
        {CardPayments::desk(),
         [=](TheAlert::Button pressed) {
             if (pressed == TheAlert::OK)
                 chosen({});
             else if (pressed == TheAlert::CANCEL)
                 givenUp();
             else
                 (new CardEntry(pressed == TheAlert::YES ? Way::AskAgain : Way::ByHand, chosen, givenUp))->open();
         }},
        {.defaultButtonFlag = TheAlert::OK,
         .okLabel = Language::text("card_as_usual"),
         .cancelLabel = Language::text("quit"),
         .yesLabel = Language::text("card_find"),
         .noLabel = Language::text("card_by_hand")});
}

void CardEntry::take(const CardPayment &payment, const Reply<CardPayment> &done, const Reply<CardFault> &failed)
{
    auto *desk = CardPayments::desk();
    ask({desk, [=](const CardEntered &entry) { desk->take(payment, done, failed, entry); }},
        {desk, [=] { failed({Language::text("card_given_up"), "XX"}); }});
}

CardEntry::CardEntry(Way way, const Reply<CardEntered> &chosen, const Reply<> &givenUp)
    : AbstractWnd(way == Way::AskAgain ? "card_find" : "card_by_hand")
    , givenUp(givenUp)
{
    auto *trace = new QLineEdit, *card = new QLineEdit, *reference = new QLineEdit, *slip = new QLineEdit;
    for (auto *field : {trace, card, reference, slip})
        field->setInputMethodHints(Qt::ImhLatinOnly);
    Column{Form{"card_trace", trace, br, "card_no_colon", card, br, "card_reference", reference, br, "card_slip", slip},
           okCancel([=, this] {
               auto *needed = way == Way::AskAgain ? trace : reference;
               if (!checkFields({{needed, !needed->text().trimmed().isEmpty(), "card_number_missing"}}))
                   return;
               CardEntered entry{way, {}, slip->text().trimmed()};
               entry.st.creditNo = trace->text().trimmed();
               entry.st.cardNo = card->text().trimmed();
               entry.st.referNo = reference->text().trimmed();
               close(false);
               chosen(entry);
           })}
        .attachTo(content());
    trace->setVisible(way == Way::AskAgain);
    card->setVisible(way == Way::ByHand);
    reference->setVisible(way == Way::ByHand);
    slip->setVisible(way == Way::ByHand);
}

void CardEntry::closeRequested()
{
    AbstractWnd::closeRequested();
    givenUp();
}
