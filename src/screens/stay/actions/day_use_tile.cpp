#include "screens/stay/actions/day_use_tile.h"

#include "base/date_utils.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/saving/typed_over.h"
#include "ui/dates/date_inputs.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLabel>

DayUseToNormalTile::DayUseToNormalTile(ShownStay &stay)
    : stay(stay)
    , pricing([this]() -> FMasterDto & { return *changed; }, Pricing::ForGuestType)
    , prices(changed, pricing, "recept!chgrate")
    , what(new QLabel)
{
    const auto isLater = [this] { return changed->masterBase.dep > changed->masterBase.arr; };
    const FormField until{
        "dep", "leaving_colon", new DateTimeField, {.check = required("outhotel_no_lg_inlivetime", isLater)}};
    fields = new FieldTable(this, QList<FormField>{until} + prices.fields());
    setLook(what, "title");
    Column{what, fields->form(), stretch}.attachTo(content());
    keep([this] { return isTyped; }, [] { return true; }); // it shows other days already

    const auto follow = [this] { prices.follow(fields); };
    connect(fields, &FieldTable::edited, this, [=, this](const QByteArray &name) {
        isTyped = true; // the fields follow the record at once
        fields->take(changed->masterBase, name);
        pricing.chosen();
        follow();
    });
    connect(&prices, &PriceFields::typed, this, follow);
    connect(&pricing, &Pricing::changed, this, follow);
    connect(&pricing, &Pricing::daysChanged, this, follow);
}

void DayUseToNormalTile::opened()
{
    isTyped = false;
    changed.replace(stay.loaded());
    pricing.load(changed.loaded());
    const bool byHour = !changed->isDayuse();
    setText(what, byHour ? "stay_to_hours" : "stay_to_nights");
    pricing.chooseClass(byHour ? StayClass::DAY_USE : StayClass::ORDINARY);
    fields->show(changed->masterBase);
    prices.follow(fields);
}

void DayUseToNormalTile::doOk()
{
    pricing.askAgain();
    const auto confirmed = [this] {
        FieldTable::submit({fields}, {this, [this] { giveUpNights(); }}); // also what has only come by now
    };
    FieldTable::submit({fields}, {this, [this, confirmed] { pricing.confirm({this, confirmed}); }});
}

void DayUseToNormalTile::giveUpNights()
{
    const auto &base = changed->masterBase, &before = changed.loaded().masterBase;
    const bool losesNights = changed->isDayuse() && StayTime{base.arr, before.dep}.nights() > 0;
    const bool areHours = base.dep < std::max(base.arr, DateUtils::serverTime()).addSecs(12 * 3600);
    auto shared = *changed;
    StayDesk::shareRoom(shared, changed.loaded());
    QStringList others; // who would have stayed on
    for (const auto &sharer : changed.loaded().masterLiveList) {
        const auto *now = StayDesk::guestOf(shared, sharer.masterBase.id);
        if (now && sharer.masterBase.dep.date() > std::max(before.dep, now->masterBase.dep).date())
            others << sharer.masterGuest.name;
    }
    if (others.isEmpty() && (!losesNights || (isTyped && areHours)))
        return send();
    const auto minute = DateUtils::dateformat + ' ' + DateUtils::hmformat;
    const auto question =
        LanguageUtil::getMessage(Language::text("stay_to_hours_ask"), DateUtils::format(base.dep, minute));
    TheAlert::offer(TheAlert::about(question, others), {this, [this] { send(); }});
}

void DayUseToNormalTile::send()
{
    const auto &change =
        changed->isDayuse() ? FMasterFacadeService::updateNormalToDayUse : FMasterFacadeService::updateDayUseToNormal;
    const Reply<Fault> failed{this, [this](const Fault &fault) {
                                  tellFault(fault, {&stay, [this] {
                                                        stay.reload();
                                                        closeApp();
                                                    }});
                              }};
    const auto done = [this] {
        stored([this](const Reply<> &goOn) {
            stay.reload({this, [goOn](const FMasterDto &) { goOn(); }});
            closeApp();
        });
    };
    typedOver(*changed, changed.loaded(),
              {this,
               [=, this](const FMasterDto &now, const FMasterDto &there) {
                   const auto take = [=](const QVariant &) {
                       OutdatedCards::look(there, now);
                       done();
                   };
                   askDays(now, there, {this, [=, this] { change({}, now, {this, take}, failed); }}, tellFault(this));
               }},
              failed);
}
