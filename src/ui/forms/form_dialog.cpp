#include "ui/forms/form_dialog.h"

#include "ui/forms/draft.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/theme.h"

#include <QPushButton>

// Fewer are typed again as soon as the question is read.
static constexpr int severalFields = 4;

void FormDialog::layOut(int pairsALine)
{
    const auto last = okCancel([this] {
        if (!fields->check())
            return;
        if (isInDoubt && isNew)
            askAgain({this, [this] { ok(); }});
        else
            ok();
    });
    buttons = static_cast<QBoxLayout *>(last.layout);
    new Draft(this, {.isTyped = [this] { return !isGivenUp && fields->countTyped() >= severalFields; },
                     .giveUp = [this] { isGivenUp = true; }});
    Column{fields->dialogForm(pairsALine), last}.attachTo(content());
}

void FormDialog::closeRequested()
{
    Draft::leave(this, {this, [this] {
                            const Doubt mayBe;
                            close(isInDoubt || isBehindOld);
                            Q_EMIT givenUp();
                        }});
}

// What may have changed stands behind the dialog.
void FormDialog::failed(const Fault &fault)
{
    isInDoubt |= tellDoubt(fault, {this, [this] {
                                       const Doubt mayBe;
                                       if (isInDoubt)
                                           close();
                                   }});
}

void FormDialog::addLink(const QString &textKey, std::function<void()> function)
{
    auto *link = choice(textKey, std::move(function));
    setLook(link, "link");
    buttons->insertWidget(0, link);
}
