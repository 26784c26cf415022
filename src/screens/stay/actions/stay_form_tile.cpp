#include "screens/stay/actions/stay_form_tile.h"

#include "hotel/stay/stay_desk.h"
#include "screens/stay/saving/stay_merge.h"
#include "ui/fields/inputs.h"
#include "ui/forms/record_store.h"

StayFormTile::StayFormTile(ShownStay &stay, const QList<FormField> &fields, InitialValuesGetter initialValues,
                           SaveFunction save)
    : stay(stay)
    , fields(new FieldTable(this, fields))
    , getInitialValues(std::move(initialValues))
    , save(std::move(save))
{
    Column{this->fields->form(), stretch}.attachTo(content());
    enableUnsavedInputQuestion([this] { return this->fields->isModified(); });
}

void StayFormTile::opened()
{
    fields->lock("readOnly", StayDesk::isReadOnly(*stay));
    fields->show(getInitialValues(*stay));
}

void StayFormTile::doOk()
{
    if (StayDesk::isReadOnly(*stay))
        return closeApp();
    FieldTable::submit({fields}, {this, [this](const FormEdits &input) {
                                      const CompletionHandler done(
                                          this, [this] { Tile::closeFormAndContinueScreenSave(); },
                                          [this](const Fault &fault) {
                                              showFault(fault, {&stay, [this] { stay.fetchAndMerge(); }});
                                          });
                                      const ActionCallScope scope(done.failureCallback());
                                      save(input, done);
                                  }});
}

StayFormTile *createStayFieldsFormTile(ShownStay &stay, const QList<FormField> &fields)
{
    auto lockableFields = fields;
    for (auto &field : lockableFields)
        field.rules.possibleLockReasons.append("readOnly");
    return new StayFormTile(
        stay, lockableFields, [](const FMasterDto &stay) { return QVariant::fromValue(stay); },
        [&stay](const FormEdits &input, const CompletionHandler &done) {
            if (input.edits.isEmpty())
                return done();
            const RecordStore<FMasterDto> stays{
                .find =
                    [loaded = stay.loadedRecord(), done](const FMasterDto &, const auto &current) {
                        StayDesk::fetchAndMergeStay(loaded, {current, current}, done.failureCallback());
                    },
                .update = [](const FMasterDto &merged, const FMasterDto &current,
                             const auto &saved) { mergeAndSaveEdits(merged, current, saved, saved); }};
            stays.saveEdits(input, {&stay, [&stay, done](const FMasterDto &current) {
                                        stay.merge(current);
                                        done();
                                    }});
        });
}

StayFormTile *createRemarkForm(ShownStay &stay)
{
    return createStayFieldsFormTile(stay, {{"masterBase.remark", nullptr, new TextAreaCanEnter}});
}
