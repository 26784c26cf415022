/*
 * Shows a stay's nightly prices with their sum and, if changes are allowed, saves the edited ones.
 * The grid holds the working copy of the nights, while `before` keeps the prices to compare with.
 * OK runs save(), which collects the changed nights, and then ask(), which gets permission price
 * by price before one request sends them all. A subclass adds controls that set one price for a
 * range of nights.
 */
#include "screens/stay/daily_rates.h"

#include "base/date_utils.h"
#include "hotel/rights_service.h"
#include "hotel/stay_rates.h"
#include "hotel/stay_service.h"
#include "ui/amount_inputs.h"
#include "ui/date_field.h"
#include "ui/grid.h"
#include "ui/the_alert.h"
#include "ui/theme.h"

namespace {

// Text that isn't a number gives an unset Money, so save() can tell it from a price of 0.
Money priceOf(const RsvRate &night)
{
    bool isNumber = false;
    const double price = night.realRate.toDouble(&isNumber);
    return isNumber ? Money(price) : Money();
}

// Keeps the business date itself: on 10 May, the nights of 9, 10 and 11 May become 10 and 11 May.
QList<RsvRate> ahead(QList<RsvRate> nights)
{
    nights.removeIf(
        [today = DateUtils::bizDate.value().date()](const RsvRate &night) { return night.rsvDate.date() < today; });
    return nights;
}

} // namespace

ResrvEditRsvRateCalloutPanel::ResrvEditRsvRateCalloutPanel(const FMasterDto &stay, const QList<RsvRate> &rsvRateList,
                                                           bool mayChange)
    : CalloutPanel("daily_roomrate")
    , rmtype(pricedRmtype(stay))
    , ratecode(stay.masterBase.ratecode)
    , before(ahead(rsvRateList))
    , grid(new Grid({{.field = "rsvDate", .title = "date", .width = 150, .format = "YYYY-MM-DD EEE"},
                     {.field = "realRate",
                      .title = "house_price",
                      .width = 110,
                      .editor = mayChange ? NumericTextinputEditor : decltype(&NumericTextinputEditor)()}}))
    , sumLabel(new QLabel)
{
    grid->setMinimumSize(Theme::size(390), Theme::size(260));
    connect(grid, &Grid::edited, this, [this] { setNights(nights()); });
    setNights(before);
    Column all{grid, sumLabel};
    all.attachTo(content());
    if (mayChange)
        all->addLayout(LayoutItem(okCancel([this] { save(); })).layout);
    else
        showCloseButton(true);
}

QList<RsvRate> ResrvEditRsvRateCalloutPanel::nights() const { return grid->rows<RsvRate>(); }

void ResrvEditRsvRateCalloutPanel::setNights(const QList<RsvRate> &nights)
{
    grid->setRows(nights);
    Money sum = 0;
    for (const auto &night : nights)
        sum = sum + priceOf(night);
    sumLabel->setText(Language::text("rate_sum") + QLatin1String(": ") + sum.toString());
}

// Needs the vertical layout that the base constructor attached. The tools go above the grid, so
// the tab order has to be set again.
void ResrvEditRsvRateCalloutPanel::addTools(QLayout *tools)
{
    static_cast<QVBoxLayout *>(content()->layout())->insertLayout(0, tools);
    tabInLayoutOrder(content());
}

// Every row needs a price, even an unchanged one, or nothing is sent.
void ResrvEditRsvRateCalloutPanel::save()
{
    QList<RsvRate> changed, firsts;
    QSet<QString> prices;
    const auto now = nights();
    for (int i = 0; i < now.size(); ++i) {
        const auto price = priceOf(now[i]);
        if (!price.isSet()) {
            TheAlert::show(Language::text("houseprice_input_illeg"));
            return;
        }
        // Compares by position, so the grid must keep its rows in the order of `before`.
        if (price == priceOf(before[i]))
            continue;
        changed.append(now[i]);
        // Asks once per distinct new price: changes to 500, 500 and 450 ask about the first 500
        // and the 450, but all three nights are saved.
        if (!prices.contains(price.toString()))
            firsts.append(now[i]);
        prices.insert(price.toString());
    }
    if (changed.isEmpty())
        return close(false);
    ask(firsts, changed);
}

// Asks about one night, then calls itself with the rest after a yes. The first no ends the chain,
// and then none of the prices are saved, not even those already allowed.
void ResrvEditRsvRateCalloutPanel::ask(QList<RsvRate> firsts, const QList<RsvRate> &changed)
{
    if (firsts.isEmpty()) {
        FMasterFacadeService::updateRsvRateList({}, QVariant::fromValue(changed),
                                                {this, [this](const QVariant &) { close(); }});
        return;
    }
    const auto night = firsts.takeFirst();
    UserRatePrivilegeFacadeService::discounted({}, rmtype, ratecode, night.rsvDate, priceOf(night),
                                               {this, [this, firsts, changed, night](bool may) {
                                                    if (may)
                                                        return ask(firsts, changed);
                                                    TheAlert::show(DateUtils::formatDate(night.rsvDate) + u'\n' +
                                                                   Language::text("price_not_allow_beyond"));
                                                }});
}

EditRsvRateForLBF::EditRsvRateForLBF(const FMasterDto &stay, const QList<RsvRate> &rsvRateList, bool mayChange)
    : ResrvEditRsvRateCalloutPanel(stay, rsvRateList, mayChange)
    , beginDate(new DateField(this))
    , endDate(new DateField(this))
    , price(new NumericTextinput({}, this))
{
    // In a read-only panel, the constructor returns before these fields get a place in the layout,
    // so they must be hidden.
    for (QWidget *field :
         {static_cast<QWidget *>(beginDate), static_cast<QWidget *>(endDate), static_cast<QWidget *>(price)})
        field->setVisible(mayChange);
    const auto all = nights();
    if (!mayChange || all.isEmpty())
        return;
    beginDate->setSelectedDate(all.first().rsvDate);
    endDate->setSelectedDate(all.last().rsvDate);
    auto *set = new QPushButton;
    setText(set, "set_nights_price");
    connect(set, &QPushButton::clicked, this, [this] {
        // Both dates count: 3 to 5 May sets three nights, and a start after the end sets none.
        // This changes only the rows; save() later refuses a text that isn't a number.
        auto changed = nights();
        for (auto &night : changed)
            if (night.rsvDate.date() >= beginDate->selectedDate().date() &&
                night.rsvDate.date() <= endDate->selectedDate().date())
                night.realRate = price->text();
        setNights(changed);
    });
    addTools(Row{beginDate, endDate, price, set});
}
