#include "screens/stay/actions/stay_form.h"

#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "screens/stay/saving/typed_over.h"
#include "ui/fields/inputs.h"
#include "ui/forms/stored.h"

StayForm::StayForm(ShownStay &stay, const QList<FormField> &fields, Fresh fresh, Save save)
    : stay(stay)
    , fields(new FieldTable(this, fields))
    , fresh(std::move(fresh))
    , save(std::move(save))
{
    Column{this->fields->form(), stretch}.attachTo(content());
    keep([this] { return this->fields->isTyped(); });
}

void StayForm::opened()
{
    fields->lock("readOnly", StayDesk::isReadOnly(*stay));
    fields->show(fresh(*stay));
}

void StayForm::doOk()
{
    if (StayDesk::isReadOnly(*stay))
        return closeApp();
    FieldTable::submit({fields}, {this, [this](const Typed &typed) {
                                      const Done done(
                                          this, [this] { Tile::stored(); },
                                          [this](const Fault &fault) {
                                              tellFault(fault, {&stay, [this] { stay.reload(); }});
                                          });
                                      const OnBehalf sent(done.failed());
                                      save(typed, done);
                                  }});
}

StayForm *stayForm(ShownStay &stay, const QList<FormField> &fields)
{
    auto own = fields;
    for (auto &field : own)
        field.rules.locks.append("readOnly");
    return new StayForm(
        stay, own, [](const FMasterDto &stay) { return QVariant::fromValue(stay); },
        [&stay](const Typed &typed, const Done &done) {
            if (typed.edits.isEmpty())
                return done();
            const Stored<FMasterDto> stays{
                .find =
                    [loaded = stay.loaded(), done](const FMasterDto &, const auto &now) {
                        StayDesk::asItIs(loaded, {now, now}, done.failed());
                    },
                .change =
                    [done](const FMasterDto &one, const FMasterDto &now, const auto &saved) {
                        const auto send = [=] { StayDesk::send(one, now, saved, saved); };
                        askDays(one, now, {UserManager::whileLoggedIn(), send}, done.failed());
                    }};
            stays.save(typed, {&stay, [&stay, done](const FMasterDto &now) {
                                   stay.merge(now);
                                   done();
                               }});
        });
}

StayForm *remarkForm(ShownStay &stay) { return stayForm(stay, {{"masterBase.remark", nullptr, new TextAreaCanEnter}}); }
