#include "screens/stay/fields/daily_rates.h"

#include "base/date_utils.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/rights_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_table.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QScrollArea>

namespace {

QList<RsvRate> removePastNights(QList<RsvRate> nights)
{
    nights.removeIf(
        [today = DateUtils::bizDate.value().date()](const RsvRate &night) { return night.rsvDate.date() < today; });
    return nights;
}

} // namespace

QList<RsvRate> DailyRates::removePromotionDiscountRows(QList<RsvRate> rows)
{
    rows.removeIf([](const RsvRate &row) {
        // Despite its name, DIS_RMFEE isn't a discount.
        const bool isPriceWithoutDiscount = row.type.isEmpty() || row.type == MarketActivityConstant::DIS_RMFEE;
        return !isPriceWithoutDiscount;
    });
    return rows;
}

void DailyRates::open(const FMasterDto &stay, bool isEditable, const Callback<> &proceed)
{
    const auto &base = stay.masterBase;
    const bool isLongStay = RateKind::forCategoryCode(base.ratecodeCategory).isLongStay();
    const auto openPanel = [=](const QList<RsvRate> &rows) {
        const auto nights = removePastNights(DailyRates::removePromotionDiscountRows(rows));
        if (nights.isEmpty()) {
            TheAlert::show(Language::text("nights_none"));
            return;
        }
        auto *panel = isLongStay ? new EditRsvRateForLBF(stay, nights, isEditable)
                                 : new ResrvEditRsvRateCalloutPanel(stay, nights, isEditable);
        QWidget *const noAnchor = nullptr;
        panel->openModal(noAnchor, proceed);
    };
    FMasterFacadeService::listRsvRate(base.rsvSrcId, base.rmtype, base.ratecode,
                                      {UserManager::sessionContext(), openPanel});
}

ResrvEditRsvRateCalloutPanel::ResrvEditRsvRateCalloutPanel(const FMasterDto &stay, const QList<RsvRate> &nights,
                                                           bool isEditable)
    : CalloutPanel("daily_roomrate")
    , nights(nights)
    , rmtype(paidRmtype(stay))
    , ratecode(stay.masterBase.ratecode)
    , sumLabel(new QLabel)
{
    Form form{};
    for (const auto &night : nights) {
        auto *price = new NumericTextinput({.isNonNegative = true});
        price->setValue(night.realRate.toDouble());
        setLocked(price, "noPermission", !isEditable);
        price->setFixedWidth(Theme::size(110));
        connect(price, &NumericTextinput::valueChanged, this, &ResrvEditRsvRateCalloutPanel::updateTotalPrice);
        priceInputs.append(price);
        form->addCaptionAndField(new QLabel(DateUtils::format(night.rsvDate, "YYYY-MM-DD EEE")), price);
        form->endRow();
    }
    auto *list = new QWidget;
    form.attachTo(list);
    auto *nightsScrollArea = makeScrollArea(list);
    constexpr int nightHeight = 40, minListHeight = 80, maxListHeight = 320;
    const int listHeight = qBound(minListHeight, nightHeight * int(nights.size()), maxListHeight);
    nightsScrollArea->setMinimumSize(Theme::size(320), Theme::size(listHeight));
    const auto noButtons = fixedSpace(0);
    Column{nightsScrollArea, sumLabel,
           isEditable ? createOkCancelButtons([this] { validateAndSavePrices(); }) : noButtons}
        .attachTo(content());
    showCloseButton(!isEditable);
    initialFocusWidget = isEditable ? static_cast<QWidget *>(priceInputs.value(0)) : nightsScrollArea;
    if (!isEditable)
        nightsScrollArea->setFocusPolicy(Qt::StrongFocus); // the arrow keys scroll the list
    updateTotalPrice();
}

void ResrvEditRsvRateCalloutPanel::setInitialFocus()
{
    if (initialFocusWidget)
        initialFocusWidget->setFocus(Qt::TabFocusReason);
}

void ResrvEditRsvRateCalloutPanel::updateTotalPrice()
{
    Money sum = 0;
    for (const auto *price : std::as_const(priceInputs))
        sum += Money(price->value());
    sumLabel->setText(Language::text("rate_sum") + QLatin1String(": ") + sum.toString());
}

void ResrvEditRsvRateCalloutPanel::validateAndSavePrices()
{
    QList<RsvRate> changedNights;
    for (int i = 0; i < nights.size(); ++i) {
        const Money price = priceInputs[i]->value();
        const bool isEmpty = priceInputs[i]->text().isEmpty(); // an empty field also has the value 0
        if (isEmpty || !price.hasValue()) {
            rejectField(priceInputs[i], "houseprice_input_illeg");
            return;
        }
        if (price == Money(nights[i].realRate.toDouble()))
            continue;
        auto night = nights[i];
        night.realRate = Num(price.toDouble()).toString(); // a text without trailing zeros, such as "88.5"
        changedNights.append(night);
    }
    if (changedNights.isEmpty())
        return dismiss(); // closes the dialog without calling `proceed`
    const auto &uncheckedNights = changedNights;
    checkPricePermissionsAndSave(uncheckedNights, changedNights);
}

// Asks the server about each night separately, because the lowest price that the user may grant can differ between the
// nights.
void ResrvEditRsvRateCalloutPanel::checkPricePermissionsAndSave(QList<RsvRate> uncheckedNights,
                                                                const QList<RsvRate> &changedNights)
{
    if (uncheckedNights.isEmpty()) {
        const auto closeAndProceed = [this](const QVariant &) { close(); }; // unlike dismiss(), calls `proceed`
        FMasterFacadeService::updateRsvRateList(QVariant::fromValue(changedNights), {this, closeAndProceed});
        return;
    }
    const auto night = uncheckedNights.takeFirst();
    const auto handleReply = [=, this](bool isAllowed) {
        if (isAllowed)
            checkPricePermissionsAndSave(uncheckedNights, changedNights);
        else
            rejectPrice(night);
    };
    const auto &fetchIsPriceAllowed = UserRatePrivilegeFacadeService::discounted;
    fetchIsPriceAllowed(rmtype, ratecode, night.rsvDate, night.realRate.toDouble(), {this, handleReply});
}

void ResrvEditRsvRateCalloutPanel::rejectPrice(const RsvRate &night)
{
    for (qsizetype i = 0; i < nights.size(); ++i)
        if (nights[i].rsvDate == night.rsvDate)
            priceInputs[i]->setFocus(Qt::TabFocusReason);
    TheAlert::show(DateUtils::format(night.rsvDate, "YYYY-MM-DD") + QStringLiteral("  ") + night.realRate + u'\n' +
                   Language::text("price_not_allow_beyond"));
}

EditRsvRateForLBF::EditRsvRateForLBF(const FMasterDto &stay, const QList<RsvRate> &nights, bool isEditable)
    : ResrvEditRsvRateCalloutPanel(stay, nights, isEditable)
{
    if (!isEditable || nights.isEmpty())
        return;
    auto *begin = new DoubleDateField, *end = new DoubleDateField; // each contains a single date, despite the name
    auto *price = new NumericTextinput({.isNonNegative = true});
    auto *fillNightPricesButton = createPushButton("set_nights_price", this, [=, this] {
        const bool hasInvalidText = focusFirstInvalidField(this);
        if (hasInvalidText)
            return;
        const bool areDatesSelected = validateFields({{begin, begin->selectedDate().isValid(), "begin_date_not_null"},
                                                      {end, end->selectedDate().isValid(), "end_date_not_null"}});
        if (!areDatesSelected)
            return;
        const auto priceText = price->formattedAmount().value_or(QString()); // if empty, clears the nights' prices
        setPriceOfNights(begin->selectedDate().date(), end->selectedDate().date(), priceText);
    });
    initialFocusWidget = price;
    begin->selectableRange = end->selectableRange = {nights.first().rsvDate.date(), nights.last().rsvDate.date()};
    begin->setSelectedDate(nights.first().rsvDate);
    end->setSelectedDate(nights.last().rsvDate);
    auto *dialogLayout = static_cast<QVBoxLayout *>(content()->layout());
    constexpr int top = 0;
    dialogLayout->insertLayout(top, Form{"begin_date_colon", begin, lineBreak, "end_date_colon", end, lineBreak,
                                         "house_price_colon", Row{noMargin, price, fillNightPricesButton}});
    setTabOrderByLayout(content());
}

void EditRsvRateForLBF::setPriceOfNights(const QDate &first, const QDate &last, const QString &priceText)
{
    for (int i = 0; i < nights.size(); ++i) {
        const auto day = nights[i].rsvDate.date();
        if (day >= first && day <= last)
            priceInputs[i]->setText(priceText);
    }
}
