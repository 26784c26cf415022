#include "ui/forms/form_dialog.h"

#include "ui/forms/draft.h"
#include "ui/panels/fault_message.h"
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
                                                const Done done(this);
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
                            const Doubt mayBe;
                            close(isInDoubt || isBehindOld);
                            Q_EMIT givenUp();
                        }});
}

// What may have changed stands behind the dialog.
void FormDialog::failed(const Fault &fault)
{
    isBehindOld |= fault.extendedData.contains("gone");
    const bool isOpen = tellDoubt(fault, {this, [this] {
                                              const Doubt mayBe;
                                              if (isInDoubt)
                                                  close();
                                          }});
    isInDoubt |= isOpen;
    if (isOpen && isNew)
        fields->mayBeStored();
}

void FormDialog::addLink(const QString &textKey, std::function<void()> function)
{
    auto *link = choice(textKey, std::move(function));
    setLook(link, "link");
    buttons->insertWidget(0, link);
}
