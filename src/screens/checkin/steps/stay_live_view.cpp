#include "screens/checkin/steps/stay_live_view.h"

#include "app/rights.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/room/room_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/rights_service.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "screens/stay/fields/daily_rates.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/forms/refusal.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QKeyEvent>
#include <QLabel>

namespace {

QString guestsOf(const FMasterDto &stay)
{
    QStringList names{stay.masterGuest.name};
    for (const auto &sharer : stay.masterLiveList)
        names.append(sharer.masterGuest.name);
    return names.join(u'，');
}

QLabel *label(const QString &text) { return new QLabel(text); }

} // namespace

StayLiveView::StayLiveView(const FMasterDto &before, const FMasterDto &now, const QDateTime &until)
    : ResultPanel("stay_longer_title")
    , before(before)
    , now(now)
    , from(std::max(until, now.masterBase.arr))
    , rate(new NumericTextinput({.fromZero = true}))
    , newDep(new CDateInput)
    , rule(new ButtonBar({"stay_longer_one_rate", "stay_longer_code_rates"}))
    , sum(new QLabel)
{
    const auto &base = before.masterBase;
    rate->setValue(now.masterBase.realRate.toDouble());
    setLocked(rate, "right", UserManager::checkAuth("recept!chgrate") != u"1");
    newDep->setSelectedDate(now.masterBase.dep);
    newDep->setSelectableRange({from.date(), {}});
    rule->setSelectedIndex(option("walkin", "stay_rate_rule") == u"1");
    setLook(sum, "title");

    const auto minute = DateUtils::dateformat + ' ' + DateUtils::hmformat;
    Column{Form{"rmno_colon", label(base.rmno), "house_price_colon", label(base.realRate.toString()), br,
                "arriving_colon", label(DateUtils::format(base.arr, minute)), "leaving_colon",
                label(DateUtils::format(base.dep, minute)), br, "name_colon", label(guestsOf(now)), br,
                "stay_longer_until", newDep, "stay_longer_rate", rate},
           Row{rule, pushButton("daily_roomrate", this, [this] { showNights(); }), stretch}, sum,
           okCancel([this] { confirm(); })}
        .attachTo(content());
    connect(newDep, &CDateInput::changed, this, [this] {
        prices.reset();
        showSum();
    });
    connect(rate, &NumericTextinput::valueChanged, this, &StayLiveView::showSum);
    connect(rule, &ButtonBar::changed, this, &StayLiveView::showSum);
    showSum();
}

void StayLiveView::focusStart()
{
    QWidget *next = isLocked(rate) ? defaultButton() : static_cast<QWidget *>(rate);
    next->setFocus(Qt::TabFocusReason);
}

// A price that is typed all the same isn't agreed to by the Enter behind it.
void StayLiveView::keyPressEvent(QKeyEvent *event)
{
    if (isLocked(rate) && !event->text().isEmpty() && event->text()[0].isDigit())
        TypedAhead::refuse(Language::text("no_authority_access"));
    else
        ResultPanel::keyPressEvent(event);
}

// The form behind it shows the new days all the same.
void StayLiveView::closeRequested()
{
    ResultPanel::closeRequested();
    sayNotSaved();
}

// Hours have no price in the rate code's calendar.
bool StayLiveView::byRatecode() const { return rule->selectedIndex() == 1 && !before.isDayuse(); }

QList<RsvRate> StayLiveView::nights() const
{
    return addedNights(from, newDep->selectedDate(), rate->value(),
                       byRatecode() ? prices.value_or(QList<CodeRatecodeDetail>()) : QList<CodeRatecodeDetail>());
}

void StayLiveView::withPrices(const std::function<void()> &goOn, const Reply<Fault> &failed)
{
    if (prices)
        return goOn();
    FRoomFacadeService::findCodeRatecodeDetailByCodeAndDateAndRmtypes(
        now.masterBase.ratecode, from.date().startOfDay(), newDep->selectedDate().date().startOfDay(),
        pricedRmtype(now), {}, {this, latest([this, goOn](const QList<CodeRatecodeDetail> &found) {
                                    prices = found;
                                    goOn();
                                })},
        failed);
}

void StayLiveView::showSum()
{
    const auto show = [this] {
        Money total = 0;
        const auto all = nights();
        for (const auto &night : all)
            total += Money(night.realRate.toDouble());
        sum->setText(
            LanguageUtil::getMessage(Language::text("stay_longer_sum"), QString::number(all.size()), total.toString()));
    };
    latest.forget();
    if (!byRatecode() || !newDep->selectedDate().isValid())
        return show();
    const LookUp background(this);
    withPrices(show);
}

void StayLiveView::showNights()
{
    if (!newDep->selectedDate().isValid())
        return;
    withPrices([this] {
        auto all = addedNights(from, newDep->selectedDate(), rate->value(), *prices);
        for (auto &night : all)
            night.type = MarketActivityConstant::DIS_RMFEE;
        (new ResrvEditRsvRateCalloutPanel(before, prices->isEmpty() ? QList<RsvRate>() : all, false))
            ->open(nullptr, true);
    });
}

void StayLiveView::confirm()
{
    const auto day = newDep->selectedDate().date();
    if (!day.isValid() || day <= from.date())
        return newDep->setFocus();
    const auto done = [this, day] { finish({momentAt(day, now.masterBase.dep.time()), nights()}); };
    const auto withRate = [this, done] {
        if (rate->text().trimmed().isEmpty())
            return void(refuseField(rate, "houseprice_input_illeg"));
        allow(done);
    };
    if (!byRatecode())
        return withRate();
    // The rate that was typed is for the nights without a price.
    withPrices([this, day, done, withRate] {
        for (auto night = from.date(); night < day; night = night.addDays(1))
            if (std::none_of(prices->begin(), prices->end(),
                             [night](const CodeRatecodeDetail &price) { return price.date.date() == night; }))
                return withRate();
        done();
    });
}

void StayLiveView::allow(const std::function<void()> &allowed)
{
    if (before.isDayuse() || now.masterBase.ratecode.isEmpty())
        return allowed();
    withPrices([this, allowed] {
        const auto doubted = doubtedNight(rate->value(), now.masterBase.realRate, *prices);
        if (!doubted)
            return allowed();
        UserRatePrivilegeFacadeService::discounted({}, pricedRmtype(now), now.masterBase.ratecode, doubted->date,
                                                   rate->value(), {this, [this, allowed](bool may) {
                                                                       if (may)
                                                                           return allowed();
                                                                       refuseField(rate, "price_not_allow_beyond");
                                                                   }});
    });
}
