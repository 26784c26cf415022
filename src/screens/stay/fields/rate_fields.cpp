#include "screens/stay/fields/rate_fields.h"

#include "app/rights.h"
#include "base/text/language.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/reservation/blocks.h"
#include "hotel/sales/market_activity_service.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_text.h"
#include "local/codes/code_texts.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"
#include "screens/stay/fields/daily_rates.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QPushButton>

RateFields::RateFields(QObject *owner, ShownStay &stay, Pricing &pricing, const char *changePricePermission)
    : QObject(owner)
    , rateCategoryFields(stay, pricing)
    , priceFields(stay, pricing, changePricePermission)
    , stay(stay)
    , pricing(pricing)
    , changePricePermission(changePricePermission)
    , realRateT(new ElidedLabel) // tonight's price
    , priceRemark(new ElidedLabel)
    , agencyOrderNo(new ElidedLabel)
    , vyRsvNo(new ElidedLabel)
    , editRsvRateBtn(createPushButton("modify_label", this, [this] { openNightPrices(); }))
{
    createRateFields();
    createSalesFields();
    connectFields();
}

void RateFields::connectFields()
{
    for (auto *table : fieldTables())
        connect(table, &FieldTable::edited, this,
                [this, table](const QByteArray &name) { handleFieldEdited(table, name); });
    if (isOnePageForm()) {
        connect(guestGroup, &SingleChoiceButtonBar::changedByUser, this, [this](int type) {
            pricing.applySelectedGuestType(GuestTypeDefinition::Type(type));
            refreshAfterEdit();
        });
        connect(guestGroup, &SingleChoiceButtonBar::selectionFinished, &rateCategoryFields,
                &RateCategoryFields::focusPartnerField);
    }
    connect(&rateCategoryFields, &RateCategoryFields::cardHolderConfirmedAsGuest, this,
            &RateFields::cardHolderConfirmedAsGuest);
    connect(&priceFields, &PriceFields::priceEdited, this, &RateFields::showRecord);
    connect(&priceFields, &PriceFields::nightPricesLoaded, this, [this](const QVariantList &nights) {
        if (!stay->isNew())
            showTonightsPriceAndDifferences(nights);
    });
    // Error texts aren't translated when the language changes, so they are cleared. The price field only owns the
    // callback.
    callNowAndOnLanguageChange(priceFields.todayprice, [this] {
        for (auto *table : fieldTables())
            table->clearErrors();
    });
    connect(&pricing, &Pricing::rateFieldsRecalculated, this, &RateFields::refreshAfterEdit);
}

void RateFields::handleFieldEdited(FieldTable *table, const QByteArray &name)
{
    // The sales fields apply to all blocks of a reservation.
    const bool isBlockField = table != salesFields && pricing.isBlock();
    if (isBlockField)
        table->writeFieldTo(stay->rsvSrcList[pricing.blockIndex()], name);
    else
        table->writeFieldTo(stay->masterBase, name);
    pricing.handleEditedRateFields();
    refreshAfterEdit();
    if (name == "ratecodeCategory")
        rateCategoryFields.focusPartnerField();
}

QList<FieldTable *> RateFields::fieldTables() const
{
    return isOnePageForm() ? QList{payerFields, rateFieldTable, tonightPriceFields, salesFields}
                           : QList{rateFieldTable, salesFields};
}

// Creates the fields for the rate. Each block of a reservation has its own values for them.
void RateFields::createRateFields()
{
    auto *nightsRow = new QWidget;
    setStyleClass(priceRemark, "muted");
    Row{noMargin, editRsvRateBtn, {priceRemark, 1}}.attachTo(nightsRow);
    const auto hasNights = [this] {
        return !stay->isNew() && !stay->isDayuse() && pricing.pricedFields().stayPeriod().nights() > 0;
    };
    constexpr auto notInRecord = "";
    const FormField tonightField{notInRecord, "tonight_rate", realRateT};
    const FormField nightsField{notInRecord, "daily_roomrate", nightsRow, {.isShown = hasNights}};
    const auto &codeAndPriceFields = priceFields.codeAndPriceFields;
    QList<FormField> fields;
    if (pricing.usesGuestType()) { // the one-page forms
        guestGroup = new SingleChoiceButtonBar(GuestTypeDefinition::captionsOfSelectableTypes());
        setTranslatedProperty(guestGroup, "accessibleName", "guest_type_colon");
        payerFields = new FieldTable(this, rateCategoryFields.fields());
        tonightPriceFields = new FieldTable(this, {tonightField, nightsField});
        fields = priceFields.fields();
    } else if (pricing.rateSelectionCriterion() == Pricing::SelectRatecode) {
        // In the quick check-in, the rate code and its price come first. The fields for the company, card or promotion
        // on which the rate is based follow them.
        auto reasonField = priceFields.reasonOrAgreedPriceFields.first(); // only the one-page forms have another one
        reasonField.caption = "reason";
        auto cardHolderField = rateCategoryFields.cardHolderField;
        cardHolderField.rules.takesWholeRow = false;
        fields = codeAndPriceFields + rateCategoryFields.partnerFields;
        fields << priceFields.packagesField << reasonField << cardHolderField << tonightField << nightsField;
    } else { // the step-by-step forms
        fields = rateCategoryFields.fields() + codeAndPriceFields + priceFields.reasonOrAgreedPriceFields;
        fields << tonightField << priceFields.packagesField << nightsField;
    }
    rateFieldTable = new FieldTable(this, fields);
}

void RateFields::createSalesFields()
{
    auto *activityInput = createMarketActivityInput();
    auto *marketInput = new SuggestDataInput(
        SuggestCodeBase, [this] { return MivoUtil::filterMarketCode(stay->masterBase.ratecodeCategory); });
    constexpr const char *activeSalesmenCondition = "b.sta = 'I'";
    auto *salesmanInput =
        new SuggestDataInput(SuggestSalesMan, createServerListSource("list_salesman_f", activeSalesmenCondition));
    constexpr const char *generalCommissionsCondition = " is_halt = 'F' AND is_nego = 'F' ";
    auto *commissionInput =
        new SuggestDataInput(SuggestCmsCode, createServerListSource("list_cmscode_f", generalCommissionsCondition));
    commissionInput->revertsSilently = true; // after an invalid code, restores the last valid one without a message
    auto *payCodeInput = new SuggestDataInput(
        SuggestCodeDescript, [] { return LocalDBUtil::getCodeTransactionPay({.excludesCheckoutOnlyPayments = true}); });
    constexpr const char *allReservationTypesCondition = "1=1";
    const auto isStepForm = [this] { return !pricing.usesGuestType(); }; // only the one-page forms use the guest type
    // The reasons for which the fields can be locked are set in updateFieldLocks() here and in PriceFields.
    salesFields = new FieldTable(
        this,
        {{"market",
          "market_colon",
          marketInput,
          {.check = required("market_code_not_null"), .possibleLockReasons = {"rate"}}},
         {"src",
          "source_colon",
          new CodeBaseInput("src_code"),
          {.check = required("sourse_code_not_null"), .possibleLockReasons = {"rate"}}},
         {"channel",
          "ditch_colon",
          new CodeBaseInput("channel"),
          {.check = required("ditch_not_null"), .possibleLockReasons = {"channel"}}},
         {"rsvType",
          pricing.usesGuestType() ? "simple_m_resrvType" : "res_type_colon",
          new SuggestDataInput(SuggestRsvType, createServerListSource("list_rsvtype_f", allReservationTypesCondition)),
          {.possibleLockReasons = {"reserved"}}},
         {"salesman", "salesman_colon", salesmanInput, {.possibleLockReasons = {"closedReservation"}}},
         {"mktactCode", "simple_m_active", activityInput, {.possibleLockReasons = {"activity"}}},
         {"payCode",
          "card_sale_paycode",
          payCodeInput,
          {.possibleLockReasons = {"closedReservation"}, .isShown = isStepForm}},
         {"cmscode", "commission_code_colon", commissionInput, {.possibleLockReasons = {"all"}, .isShown = isStepForm}},
         {"", "agency_order_no", agencyOrderNo},
         {"", "web_order_no", vyRsvNo}});
}

// A market activity is a promotion, which can change the price of single nights.
SuggestDataInput *RateFields::createMarketActivityInput()
{
    const auto fetchMarketActivities = [this](const SuggestedRecordsCallback &answer) {
        const auto &base = stay->masterBase;
        const auto pricedFields = pricing.pricedFields();
        int roomCount = base.rmnum;
        QDateTime bookingTime; // only sent for reservations
        if (pricing.isBlock()) {
            const auto &block = stay->rsvSrcList[pricing.blockIndex()];
            const int otherRooms = block.rmnum; // rooms that have neither a guest nor a number yet
            roomCount = otherRooms + countBlockRoomsWithGuestOrNumber(*stay, block);
            const bool isBookedNow = !base.createDatetime.isValid();
            bookingTime = isBookedNow ? QDateTime::currentDateTime() : base.createDatetime;
        }
        const QString walkInChannel = "WLK"; // the server always gets this channel, also for reservations
        MarketActivityFacadeService::listMarketActivityCodeInput(
            pricedFields.arr, pricedFields.dep, walkInChannel, pricedFields.rmtype, base.rmno, pricedFields.ratecode,
            bookingTime, QString::number(roomCount), base.memberNo, base.companyId.toString(), base.agentId.toString(),
            base.sourceId.toString(), stay->masterGuest.idNo, answer);
    };
    auto *activityInput = new SuggestDataInput(SuggestSalesActivity, fetchMarketActivities);
    constexpr int maxActivityCodeLength = 10;
    activityInput->textInput->setMaxLength(maxActivityCodeLength);
    return activityInput;
}

void RateFields::setPageValues()
{
    const std::pair<ElidedLabel *, QString> orderNumbers[] = {{agencyOrderNo, stay->masterSub.otaRsvNo},
                                                              {vyRsvNo, stay->masterSub.vyRsvNo}};
    for (const auto &[label, number] : orderNumbers) {
        label->setText(number);
        label->setVisible(!number.isEmpty());
    }
    if (auto *category = codeInput("ratecodeCategory")) // only the step-by-step forms have this field
        category->invalidateSuggestedRecords();
    salesFields->show(stay->masterBase);
    if (pricing.isBlock())
        rateFieldTable->show(stay->rsvSrcList[pricing.blockIndex()]);
    else
        rateFieldTable->show(stay->masterBase);
    rateCategoryFields.setPageValues();
    const QVariantList notFetchedYet;
    showTonightsPriceAndDifferences(notFetchedYet);
    showRecord();
    const bool isFormAlreadyOpen = priceFields.todayprice->isVisible();
    if (isFormAlreadyOpen)
        opened(); // fetches the prices and the card holder of the shown record
}

void RateFields::opened()
{
    showRecord();
    pricing.fetchCardHolderAndBenefits();
    priceFields.fetchNightPrices();
    pricing.retryPriceQuery();
}

SuggestDataInput *RateFields::codeInput(QByteArrayView name) const
{
    for (const auto *table : fieldTables())
        if (auto *input = table->control(name))
            return static_cast<SuggestDataInput *>(input);
    return nullptr;
}

void RateFields::showRecord()
{
    const auto &base = stay->masterBase;
    salesFields->showChangesMadeOutsideForm(base);
    if (marketCodeFilterRateCategory != base.ratecodeCategory) {
        marketCodeFilterRateCategory = base.ratecodeCategory;
        auto *marketInput = codeInput("market");
        marketInput->invalidateSuggestedRecords();
        // The record only gets the code when the user has finished the input.
        const bool isUserTyping = marketInput->text() != base.market;
        if (!isUserTyping)
            marketInput->setText(base.market); // looks up the code's description in the new list
    }
    priceFields.showRecord(rateFieldTable);
    rateCategoryFields.showRecord();
    if (isOnePageForm()) {
        payerFields->updateVisibility();
        tonightPriceFields->updateVisibility();
        guestGroup->setSelectedIndex(pricing.guestType()->type);
    }
    updateFieldLocks();
}

void RateFields::refreshAfterEdit()
{
    showRecord();
    getPageValues();
    stay.notifyRecordChanged();
}

void RateFields::updateFieldLocks()
{
    const StayFieldLocks locks(*stay);
    const bool isRateFixed = locks.isRateLocked || pricing.hasBlockAssignedRooms();
    for (auto *table : fieldTables())
        priceFields.updateFieldLocks(table);
    salesFields->lock("channel", locks.isSalesChannelLocked);
    if (pricing.isBlock()) {
        salesFields->lock("activity", isRateFixed);
        salesFields->lock("reserved", isRateFixed);
        salesFields->lock("closedReservation", locks.areAllFieldsLocked);
    } else {
        // After the guest has left, the user can still correct most of these fields. In the one-page forms, the type of
        // the reservation is an exception.
        const bool isStayClosed = locks.areAllFieldsLocked;
        salesFields->lock("activity", isRateFixed && !isStayClosed);
        salesFields->lock("reserved", locks.areRoomAndPriceLocked || (isOnePageForm() && isStayClosed));
        salesFields->lock("closedReservation", false);
    }
    if (isOnePageForm()) {
        guestGroup->setEnabled(!isRateFixed);
        // Hides these types for long stays and stays by the hour, because there are no company rates for
        // them.
        for (const auto type : {GuestTypeDefinition::Company, GuestTypeDefinition::Agent})
            guestGroup->button(type)->setVisible(!pricing.isLongStayOrDayUse());
    }
    editRsvRateBtn->setEnabled(isOptionOn("reserve", "use_daily_rsv_rate"));
}

// Writes the descriptions of the selected codes into the record.
void RateFields::getPageValues()
{
    rateCategoryFields.getPageValues();
    const auto &base = stay->masterBase;
    stay->ratecodeDes = codeInput("ratecode")->translate();
    // Read from the code table, because the fields list only the codes of the chosen category.
    stay->ratecodeCateDes =
        MivoUtil::codeBaseCodeToDescript(StaticConst::RATECODE_CATEGROY, pricing.pricedFields().ratecodeCategory);
    stay->marketDes = MivoUtil::codeBaseCodeToDescript(StaticConst::MARKET, base.market);
    stay->srcDes = MivoUtil::codeBaseCodeToDescript(StaticConst::SRC, base.src);
    stay->channelDes = MivoUtil::codeBaseCodeToDescript(StaticConst::CHANNEL, base.channel);
}

// Shows whether the nights' prices differ, and tonight's price if a market activity changes it.
void RateFields::showTonightsPriceAndDifferences(const QVariantList &rows)
{
    QSet<QString> prices;
    for (const auto &night : rows)
        if (isNightPriceRow(night))
            prices.insert(Money(value(night, "realRate").toDouble()).toString());
    priceRemark->setText(prices.size() > 1 ? Language::text("nightly_rates_differ") : QString());
    MivoUtil::TonightRate tonight;
    if (!stay->isNew() && !stay->masterBase.mktactCode.isEmpty())
        tonight = MivoUtil::getRealRateByMarketActivity(rows);
    realRateT->setText(tonight.realRate.toString());
    realRateT->setVisible(tonight.hasMarketActivity);
}

void RateFields::openNightPrices()
{
    // Once the rooms of a block are assigned, they have their own prices, so those of the block can't be changed.
    const bool isEditable = !StayFieldLocks(*stay).isRateLocked && !pricing.hasBlockAssignedRooms() &&
                            UserManager::hasRights(changePricePermission);
    const auto stayOrBlock = blockAsStay(stay.loadedRecord(), pricing.blockIndex());
    DailyRates::open(stayOrBlock, isEditable, {this, [this] { Q_EMIT nightPricesSaved(); }});
}
