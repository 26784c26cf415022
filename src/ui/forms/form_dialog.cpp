#include "ui/forms/form_dialog.h"

#include "hotel/calls/underway.h"
#include "ui/forms/draft.h"
#include "ui/theme/theme.h"

#include <QPushButton>

// Fewer are typed again as soon as the question is read.
static constexpr int severalFields = 4;

FormDialog::FormDialog(const QString &titleKey, const QList<FormField> &fields, const Ok &ok, int pairsALine)
    : AbstractWnd(titleKey)
    , fields(new FieldTable(this, fields))
{
    const auto last = okCancel([this, ok] {
        FieldTable::submit({this->fields}, {this, [this, ok](const Typed &typed) {
                                                const Done done(
                                                    this, [this] { close(); },
                                                    [this](const Fault &fault) { failed(fault); });
                                                const OnBehalf sent(done.failed());
                                                ok(typed, done);
                                            }});
    });
    buttons = static_cast<QBoxLayout *>(last.layout);
    new Draft(this, {.isTyped = [this] { return !isGivenUp && this->fields->countTyped() >= severalFields; },
                     .giveUp = [this] { isGivenUp = true; }});
    Column{this->fields->dialogForm(pairsALine), last}.attachTo(content());
}

void FormDialog::closeRequested()
{
    Draft::leave(this, {this, [this] {
                            leave();
                            Q_EMIT givenUp();
                        }});
}

void FormDialog::failed(Fault fault)
{
    if (!fault.again) {
        if (isNew && Underway::isInDoubt(fault))
            fields->mayBeStored();
        if (Underway::isInDoubt(fault))
            fault.again = {this, [this] { leave(); }};
    }
    tellFault(fault, {this, [this, fault] { told = fault; }});
    if (Underway::isThisThere(fault))
        leave();
}

// What may have changed stands behind the dialog, and whoever opened it reads that again.
void FormDialog::leave()
{
    close(false);
    if (!told)
        return;
    told->isTold = true;
    opener(*told);
}

void FormDialog::addLink(const QString &textKey, std::function<void()> function)
{
    auto *link = choice(textKey, std::move(function));
    setLook(link, "link");
    buttons->insertWidget(0, link);
}
