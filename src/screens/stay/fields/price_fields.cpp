#include "screens/stay/fields/price_fields.h"

#include "app/rights.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay_field_locks.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/step_form.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QScopedValueRollback>

namespace {

// Returns the price of a night as a number. Reservations store prices as text, rate codes as numbers.
QVariant nightPriceAsNumber(const QVariant &night, const char *field)
{
    const auto price = value(night, field);
    return price.toString().isEmpty() ? QVariant() : price.toDouble();
}

// The drop-down list of the price has a row for each night, and one for each discount of a promotion.
const QList<GridColumn> nightPriceColumns{
    {"rsvDate", "date", 120},
    {.field = "type",
     .title = "daily_roomrate",
     .width = 110,
     .text =
         [](const QVariant &row) {
             return isNightPriceRow(row) ? Language::text("daily_roomrate")
                                         : MarketActivityConstant::translateDis(value(row, "type").toString());
         }},
    {.field = "realRate",
     .title = "price",
     .width = 80,
     .text =
         [](const QVariant &row) {
             return isNightPriceRow(row) ? nightPriceAsNumber(row, "realRate") : value(row, "value");
         }},
    {.field = "negoRate", .title = "treaty_house_price", .width = 120, .text = [](const QVariant &row) {
         return isNightPriceRow(row) ? nightPriceAsNumber(row, "negoRate") : QVariant();
     }}};

} // namespace

PriceFields::PriceFields(ShownStay &stay, Pricing &pricing, const char *changePricePermission)
    : todayprice(new ResrvSuggestNumbericTextInput(nightPriceColumns, {.isNonNegative = true}))
    , stay(stay)
    , pricing(pricing)
    , changePricePermission(changePricePermission)
{
    createFields();
    connectFields();
}

void PriceFields::createFields()
{
    const auto fetchRateCodes = [this](const SuggestedRecordsCallback &answer) {
        // The field that needs the codes calls this function within a BackgroundCallScope, whose callback shows errors
        // in this field.
        const auto &showErrorInRequestingField = BackgroundCallScope::current()->onFailure;
        pricing.fetchRatecodes(answer, showErrorInRequestingField);
    };
    ratecode = new SuggestDataInput(SuggestRateCode, fetchRateCodes);
    hourlyRatecodeInput = new SuggestDataInput(SuggestHourRateCode, fetchRateCodes);
    auto *packagesInput = new SuggestDataInput(SuggestMultCodeDescript, createServerListSource("list_code_packages_f"));
    // updateFieldLocks() sets the reasons for which the fields are locked.
    const FieldRules nightlyRatecodeFieldRules{
        .check = [this](const QVariant &code) { return validateRatecode(code.toString()); },
        .possibleLockReasons = {"rate", "setByCard"},
        .isShown = [this] { return !pricing.isSoldByHour(); }};
    // Unlike the nightly code, the hourly one isn't locked if the booking centre sets the rate.
    const FieldRules hourlyRatecodeFieldRules{.check = required("room_rate_code_null"),
                                              .possibleLockReasons = {"all", "setByMainGuest"},
                                              .isShown = [this] { return pricing.isSoldByHour(); },
                                              .isBesidePreviousField = true};
    const FieldRules priceRules{.check = [this](const QVariant &) { return validatePrice(); },
                                .isShown = [this] { return requiresPrice(); }};
    constexpr auto notInRecord = "", emptyText = "";
    codeAndPriceFields = {{"ratecode", "room_rate_code_colon", ratecode, nightlyRatecodeFieldRules},
                          {"ratecode", emptyText, hourlyRatecodeInput, hourlyRatecodeFieldRules},
                          {notInRecord, "house_price_colon", todayprice, priceRules}};
    packagesField = {"packages", "packrate_colon", packagesInput, {.possibleLockReasons = {"all", "roomsAssigned"}}};
    createReasonAndAgreedPriceFields();
}

void PriceFields::createReasonAndAgreedPriceFields()
{
    auto *reasonInput = new SuggestDataInput(SuggestDescReason, createServerListSource("descReason"));
    const auto needsReason = [this] { return pricing.requiresPriceReason(); };
    FieldRules reasonRules{.check = required("houseprice_modify_choice_reason"),
                           .requiredPermission = changePricePermission,
                           .possibleLockReasons = {"roomsAssigned", "setByMainGuest"},
                           .isShown = needsReason};
    if (!pricing.usesGuestType()) {
        reasonOrAgreedPriceFields = {{"dscReason", "preferential_reason", reasonInput, reasonRules}};
        return;
    }
    // The user only has to give a reason if the price differs from the agreed one. Until then, the form shows the
    // agreed price in place of the reason.
    agreementPrice = new ElidedLabel;
    agreementPrice->setMinimumWidth(Theme::size(60));
    setTip(agreementPrice, "agreement_price");
    priceReasonCaption = new ElidedLabel;
    reasonRules.captionWidget = priceReasonCaption;
    // The narrow rows of a reservation only show the agreed price if the actual price differs.
    const auto isAgreementPriceVisible = [=, this] { return !pricing.isBlock() || needsReason(); };
    constexpr auto notInRecord = "", emptyText = "";
    reasonOrAgreedPriceFields = {
        {"dscReason", "preferential_reason", reasonInput, reasonRules},
        {notInRecord, emptyText, agreementPrice, {.isShown = isAgreementPriceVisible, .isBesidePreviousField = true}}};
}

bool PriceFields::isPriceKnown() const
{
    const double price = todayprice->value();
    if (price > 0)
        return true;
    const bool isTextInvalid = qIsNaN(price);
    if (isTextInvalid)
        return false;
    // An empty field also has the value 0. This is only a price if the record contains one.
    const bool hasPriceQueryFailed = pricing.needsPriceQueryRetry();
    return pricing.pricedFields().realRate.hasValue() && !hasPriceQueryFailed;
}

// If the price couldn't be fetched, retries while the user reads the error.
QString PriceFields::validatePrice()
{
    if (isPriceKnown())
        return {};
    pricing.retryPriceQuery();
    return "houseprice_input_illeg";
}

// If the price field is read-only, the user can only correct a missing price by selecting another rate code. The error
// is therefore shown at the rate code.
QString PriceFields::validateRatecode(const QString &code) const
{
    if (code.isEmpty())
        return "room_rate_code_null";
    if (requiresPrice() && isReadOnlyPriceMissing())
        return "house_price_no_define";
    return "";
}

bool PriceFields::isReadOnlyPriceMissing() const
{
    return !todayprice->editable() && !pricing.pricedFields().realRate.hasValue();
}

void PriceFields::connectFields()
{
    // Updates at each key press, because the field for the reason must be visible before the user presses Tab.
    connect(todayprice, &ResrvSuggestNumbericTextInput::valueChanged, this, [this] {
        if (isUpdatingPriceField)
            return;
        shownPrice = todayprice->text().isEmpty() ? Money() : todayprice->value();
        pricing.setUserPrice(shownPrice);
        Q_EMIT priceEdited();
    });
    const auto checkEnteredPrice = [this] {
        const Callback<> nothingToContinue;
        pricing.checkPricePermission(nothingToContinue); // may emit enteredPriceRejected()
    };
    connect(todayprice, &DropField::editingFinished, this, checkEnteredPrice);
    // If the user enters the code again, its price is fetched again, because the hotel may have defined it
    // meanwhile.
    for (auto *codeInput : {ratecode, hourlyRatecodeInput}) {
        codeInput->holdsFocusUntilLoaded = true; // the price and the packages depend on the code
        connect(codeInput, &DropField::editingFinished, this, [this] {
            if (isReadOnlyPriceMissing())
                pricing.handleEditedRateFields();
        });
    }
    connect(todayprice, &DropField::dropDownOpened, this, &PriceFields::fetchNightPrices);
    // Only a hint, because the user is already typing in the next fields.
    connect(&pricing, &Pricing::enteredPriceRejected, this,
            [this] { showFieldHint(todayprice, Language::text("price_not_allow_beyond")); });
    connect(&pricing, &Pricing::rateSelectionRejected, this, &PriceFields::handleRateRejected);
    connect(&pricing, &Pricing::ratecodeNotOffered, this,
            [this](const QString &code) { shownRatecodeInput()->showInvalidCodeError(code); });
    connect(&pricing, &Pricing::queryFailed, this, createFaultToastCallback(this));
}

void PriceFields::handleRateRejected(const QString &textKey)
{
    // A hint is enough in one-page forms, because they can't be saved without a price. Only they use the guest type.
    const bool isOnePageForm = pricing.usesGuestType();
    if (isOnePageForm && textKey == u"house_price_no_define")
        return showFieldHint(todayprice, Language::text(textKey));
    // The last allowed price was restored, which may have hidden the field for the reason. Its focus then moved to the
    // next field. Moves it back to the price.
    const bool wasPriceRestored = textKey == u"price_not_allow_beyond";
    if (wasPriceRestored)
        focusPriceWithoutDropDown();
    TheAlert::show(Language::text(textKey));
}

void PriceFields::focusPriceWithoutDropDown()
{
    const bool opensDropDown = todayprice->showWhenFocusIn;
    todayprice->showWhenFocusIn = false;
    if (auto *form = StepContainer::findContaining(todayprice))
        form->showStepOf(todayprice);
    todayprice->setFocus();
    todayprice->showWhenFocusIn = opensDropDown;
}

void PriceFields::showRecord(FieldTable *table)
{
    // Updates the locks first, because showChangesMadeOutsideForm() doesn't change a field in which the user is typing,
    // unless this field is read-only.
    updateFieldLocks(table);
    if (pricing.isBlock())
        table->showChangesMadeOutsideForm(stay->rsvSrcList[pricing.blockIndex()]);
    else
        table->showChangesMadeOutsideForm(stay->masterBase);
    updateRatecodeList();
    if (shownPrice != pricing.pricedFields().realRate)
        updatePriceField();
    if (priceReasonCaption) {
        // A block never shows the agreed price without the reason.
        const bool isReasonShown = pricing.isBlock() || pricing.requiresPriceReason();
        setCaption(priceReasonCaption, isReasonShown ? "reason" : "agreement_price");
        agreementPrice->setText(pricing.pricedFields().negoRate.toString());
        table->updateVisibility();
    }
}

// The available rate codes depend on other fields, such as the dates and the room type.
void PriceFields::updateRatecodeList()
{
    const auto queryKey = pricing.ratecodeListCacheKey();
    if (queryKey == lastRatecodeQueryKey)
        return;
    lastRatecodeQueryKey = queryKey;
    auto *input = shownRatecodeInput();
    input->invalidateSuggestedRecords();
    const auto code = pricing.pricedFields().ratecode;
    const bool isUserTyping = input->text() != code;
    if (!isUserTyping)
        input->setText(code); // looks up the code's description in the new list
}

void PriceFields::updatePriceField()
{
    const auto price = pricing.pricedFields().realRate;
    shownPrice = price;
    const QScopedValueRollback showing(isUpdatingPriceField, true);
    // In the step-by-step form of a reservation, an option of the hotel limits how many decimals the user can type. If
    // the price already has cents, the field still shows them.
    const bool isStepForm = !pricing.usesGuestType();
    if (isStepForm && pricing.isBlock()) {
        const bool hasCents = price.cents() % 100 != 0;
        const int decimals = hasCents ? 2 : optionValue("walkin", "allow_price_float").toInt();
        todayprice->setFormat({.floatFigure = decimals, .isNonNegative = true});
    }
    todayprice->setValue(price.toDouble());
    if (pricing.isBlock() && !price.hasValue() && todayprice->isVisible())
        showFieldHint(todayprice, Language::text("house_price_no_define"));
    if (todayprice->isDropDownOpen()) // the drop-down list still shows the previous prices
        fetchNightPrices();
}

void PriceFields::updateFieldLocks(FieldTable *table)
{
    const StayFieldLocks locks(*stay);
    const bool isRateFixed = locks.isRateLocked || pricing.hasBlockAssignedRooms();
    table->lock("rate", isRateFixed);
    table->lock("roomsAssigned", pricing.hasBlockAssignedRooms());
    table->lock("setByCard", pricing.isRatecodeFixedByCard());
    table->lock("setByMainGuest", locks.areRoomAndPriceLocked); // in the stay of a co-guest
    // If the booking centre sets the rate, only the fields with the lock "rate" are read-only, and not those with the
    // lock "all".
    table->lock("all", locks.areAllFieldsLocked);
    // The step-by-step forms, which begin with the rate category, show a long stay's nightly prices read-only.
    const bool isStepFormOfStay = pricing.rateSelectionCriterion() == Pricing::SelectRateCategory && !pricing.isBlock();
    const bool isLongStayInStepForm = isStepFormOfStay && pricing.rateKind().isLongStay();
    todayprice->setEditable(!isRateFixed && UserManager::hasRights(changePricePermission) && !isLongStayInStepForm);
}

// Fetches the prices of all nights, and lists them in the drop-down list of the price field.
void PriceFields::fetchNightPrices()
{
    const auto showPrices = [this](const QVariantList &nights) {
        listNightPrices(nights);
        Q_EMIT nightPricesLoaded(nights);
    };
    fetchNightlyRates(pricing, {this, latestNightPricesRequest(showPrices)});
}

void PriceFields::listNightPrices(const QVariantList &nights)
{
    const auto isToday = [](const QVariant &night) {
        return value(night, "rsvDate").toDateTime().date() == DateUtils::bizDate.value().date();
    };
    const auto today = std::find_if(nights.begin(), nights.end(), isToday);
    const int highlightedRow = today == nights.end() ? 0 : int(today - nights.begin());
    todayprice->setRowsOfReadOnlyList(nights, highlightedRow);
}
