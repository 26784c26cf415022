#include "screens/stay/actions/day_use_tile.h"

#include "base/date_utils.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/saving/stay_merge.h"
#include "ui/dates/date_inputs.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLabel>

DayUseToNormalTile::DayUseToNormalTile(ShownStay &stay)
    : stay(stay)
    , pricing([this]() -> FMasterDto & { return *changedStay; }, Pricing::ByGuestType)
    , prices(changedStay, pricing, "recept!chgrate")
    , heading(new QLabel)
{
    const auto isLater = [this] { return changedStay->masterBase.dep > changedStay->masterBase.arr; };
    const FormField until{
        "dep", "leaving_colon", new DateTimeField, {.check = required("outhotel_no_lg_inlivetime", isLater)}};
    fields = new FieldTable(this, QList<FormField>{until} + prices.fields());
    setLook(heading, "title");
    Column{heading, fields->form(), stretch}.attachTo(content());
    trackUnsavedChanges([this] { return isEdited; }, [] { return true; }); // it shows other days already

    const auto follow = [this] { prices.updateFields(fields); };
    connect(fields, &FieldTable::edited, this, [=, this](const QByteArray &name) {
        isEdited = true; // the fields follow the record at once
        fields->writeTo(changedStay->masterBase, name);
        pricing.applySelection();
        follow();
    });
    connect(&prices, &PriceFields::priceEdited, this, follow);
    connect(&pricing, &Pricing::changed, this, follow);
    connect(&pricing, &Pricing::daysChanged, this, follow);
}

void DayUseToNormalTile::opened()
{
    isEdited = false;
    changedStay.replace(stay.loaded());
    pricing.load(changedStay.loaded());
    const bool byHour = !changedStay->isDayuse();
    setText(heading, byHour ? "stay_to_hours" : "stay_to_nights");
    pricing.chooseClass(byHour ? StayClass::DAY_USE : StayClass::ORDINARY);
    fields->show(changedStay->masterBase);
    prices.updateFields(fields);
}

void DayUseToNormalTile::doOk()
{
    pricing.retryPrice();
    const auto confirmed = [this] {
        FieldTable::submit({fields}, {this, [this] { confirmLostNights(); }}); // also what has only come by now
    };
    FieldTable::submit({fields}, {this, [this, confirmed] { pricing.validatePrice({this, confirmed}); }});
}

void DayUseToNormalTile::confirmLostNights()
{
    const auto &base = changedStay->masterBase, &before = changedStay.loaded().masterBase;
    const bool losesNights = changedStay->isDayuse() && StayTime{base.arr, before.dep}.nights() > 0;
    const bool areHours = base.dep < std::max(base.arr, DateUtils::serverTime()).addSecs(12 * 3600);
    auto shared = *changedStay;
    StayDesk::applyChangesToSharers(shared, changedStay.loaded());
    QStringList others; // who would have stayed on
    for (const auto &sharer : changedStay.loaded().masterLiveList) {
        const auto *now = StayDesk::findGuest(shared, sharer.masterBase.id);
        if (now && sharer.masterBase.dep.date() > std::max(before.dep, now->masterBase.dep).date())
            others << sharer.masterGuest.name;
    }
    if (others.isEmpty() && (!losesNights || (isEdited && areHours)))
        return send();
    const auto minute = DateUtils::dateformat + ' ' + DateUtils::hmformat;
    const auto question =
        LanguageUtil::getMessage(Language::text("stay_to_hours_ask"), DateUtils::format(base.dep, minute));
    TheAlert::confirmDefaultNo(TheAlert::questionWithNames(question, others), {this, [this] { send(); }});
}

void DayUseToNormalTile::send()
{
    const auto &change = changedStay->isDayuse() ? FMasterFacadeService::updateNormalToDayUse
                                                 : FMasterFacadeService::updateDayUseToNormal;
    const Callback<Fault> failed{this, [this](const Fault &fault) {
                                     showFault(fault, {&stay, [this] {
                                                           stay.reload();
                                                           closeApp();
                                                       }});
                                 }};
    const auto done = [this] {
        finishSave([this](const Callback<> &goOn) {
            stay.reload({this, [goOn](const FMasterDto &) { goOn(); }});
            closeApp();
        });
    };
    mergeWithServer(
        *changedStay, changedStay.loaded(),
        {this,
         [=, this](const FMasterDto &now, const FMasterDto &there) {
             const auto take = [=](const QVariant &) {
                 OutdatedCards::checkAfterChange(there, now);
                 done();
             };
             confirmDates(now, there, {this, [=, this] { change({}, now, {this, take}, failed); }}, showFault(this));
         }},
        failed);
}
