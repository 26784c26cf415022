#include "screens/stay/actions/stay_form.h"

#include "hotel/stay/stay_desk.h"
#include "ui/forms/draft.h"

StayForm::StayForm(ShownStay &stay, const QList<FormField> &fields, Fresh fresh, Save save)
    : stay(stay)
    , fields(new FieldTable(this, fields))
    , fresh(std::move(fresh))
    , save(std::move(save))
{
    Column{this->fields->form(), stretch}.attachTo(content());
    new Draft(this,
              {.isTyped = [this] { return appOpened() && this->fields->isTyped(); }, .giveUp = [this] { closeApp(); }});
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
                                          this, [this] { closeApp(); },
                                          [this](const Fault &fault) {
                                              tellFault(fault, {&stay, [this] { stay.reload(); }});
                                          });
                                      const OnBehalf sent(done.failed());
                                      save(typed.record, done);
                                  }});
}

StayForm *stayForm(ShownStay &stay, const QList<FormField> &fields)
{
    auto own = fields;
    for (auto &field : own)
        field.rules.locks.append("readOnly");
    return new StayForm(
        stay, own, [](const FMasterDto &stay) { return QVariant::fromValue(stay); },
        [&stay, fields](const QVariant &filled, const Done &done) {
            auto row = QVariant::fromValue(stay.loaded());
            for (const auto &field : fields)
                setValue(row, field.name, value(filled, field.name));
            const auto changed = toRecord<FMasterDto>(row);
            if (!StayDesk::isChanged(changed, stay.loaded()))
                return done();
            StayDesk::save(changed, stay.loaded(),
                           {&stay,
                            [&stay, done](const FMasterDto &now) {
                                stay.follow(now);
                                done();
                            }},
                           done);
        });
}

StayForm *remarkForm(ShownStay &stay) { return stayForm(stay, {{"masterBase.remark", nullptr, new TextAreaCanEnter}}); }
