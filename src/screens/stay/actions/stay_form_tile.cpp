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
    // Only has an effect in the forms of createStayFieldsFormTile(), which adds this lock reason.
    fields->lock("readOnly", StayDesk::isReadOnly(*stay));
    fields->show(getInitialValues(*stay));
}

void StayFormTile::doOk()
{
    if (StayDesk::isReadOnly(*stay))
        return closeApp();
    FieldTable::submit({fields}, {this, &StayFormTile::saveInput});
}

void StayFormTile::saveInput(const FormEdits &input)
{
    const auto handleFault = [this](const Fault &fault) {
        showFaultOfChange(fault, {&stay, [this] { stay.fetchAndMerge(); }});
    };
    const CompletionHandler done(
        this, [this] { closeFormAndContinueScreenSave(); }, handleFault);
    const ActionCallScope scope(done.failureCallback()); // also receives failures for which save() has no callback
    save(input, done);
}

static void saveStayFields(ShownStay &stay, const FormEdits &input, const CompletionHandler &done)
{
    if (input.edits.isEmpty())
        return done();
    const RecordStore<FMasterDto> stays{
        .find =
            [loaded = stay.loadedRecord(), done](const FMasterDto &, const auto &handleCurrent) {
                // handleCurrent() expects a std::optional. passStay() gets the same owner as handleCurrent().
                const auto passStay = [handleCurrent](const FMasterDto &stay) { handleCurrent(stay); };
                StayDesk::fetchCurrentStay(loaded, {handleCurrent, passStay}, done.failureCallback());
            },
        .update = [](const FMasterDto &merged, const FMasterDto &current,
                     const auto &saved) { mergeAndSaveEdits(merged, current, saved, saved.failureCallback()); }};
    const auto showSavedStay = [&stay, done](const FMasterDto &current) {
        stay.merge(current);
        done();
    };
    stays.saveEdits(input, {&stay, showSavedStay});
}

StayFormTile *createStayFieldsFormTile(ShownStay &stay, const QList<FormField> &fields)
{
    auto lockableFields = fields;
    for (auto &field : lockableFields)
        field.rules.possibleLockReasons.append("readOnly");
    const auto getInitialValues = [](const FMasterDto &stay) { return QVariant::fromValue(stay); };
    const auto save = [&stay](const FormEdits &input, const CompletionHandler &done) {
        saveStayFields(stay, input, done);
    };
    return new StayFormTile(stay, lockableFields, getInitialValues, save);
}

StayFormTile *createRemarkForm(ShownStay &stay)
{
    return createStayFieldsFormTile(stay, {{"masterBase.remark", noCaption, new TextAreaCanEnter}});
}
