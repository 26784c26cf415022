#include "screens/stay/fields/rate_category_fields.h"

#include "base/text/language.h"
#include "hotel/member/member_card.h"
#include "hotel/rate/rate_categories.h"
#include "remote/call_context.h"
#include "screens/cards/list_member_query_wnd.h"
#include "screens/profiles/company_input.h"
#include "screens/stay/fields/rate_code_select_view.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/inputs.h"
#include "ui/forms/control.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"

using FieldValidator = std::function<QString(const QVariant &value)>;

static FieldValidator combineValidators(const FieldValidator &first, const FieldValidator &second)
{
    return [=](const QVariant &value) {
        const auto reason = first(value);
        return reason.isEmpty() ? second(value) : reason;
    };
}

RateCategoryFields::RateCategoryFields(ShownStay &stay, Pricing &pricing)
    : companyInput(new CompanyInput([&pricing]() -> const RateKind & { return pricing.payerRateKind(); }))
    , vipnoInput(new MemberCardNumberInput)
    , stay(stay)
    , pricing(pricing)
    , partnerCaption(new ElidedLabel)
    , showInfoBody(new ElidedLabel)
    , promotionInput(new CodeBaseInput("promotion"))
{
    createFields();
    connect(companyInput, &DropField::changedByUser, this, [this] {
        const auto company = companyInput->selectedCompany();
        shownCompany.id = value(company, "id").toDouble(); // the field already shows this company
        this->pricing.applySelectedCompany(company);
    });
    connect(vipnoInput, &MemberCardNumberInput::entered, this, &RateCategoryFields::openMemberSearch);
    // Updates the card number after another part of the program has changed it. For example, if the main guest is
    // replaced, the record gets back the number of the card on which the rate is based.
    connect(&stay, &ShownStay::recordChanged, this,
            [this] { cardAndPromotionFieldTable->showChangesMadeOutsideForm(this->stay->masterBase); });
    connect(&pricing, &Pricing::ratecodeSelectionRequired, this, &RateCategoryFields::askForRatecode);
    connect(&pricing, &Pricing::rateFieldsRecalculated, this, [this] {
        const bool isCardRemoved = this->stay->masterBase.memberNo.isEmpty();
        if (isCardRemoved)
            RateCodeSelectView::closeDialog(); // it offers the rate codes of the card
    });
}

void RateCategoryFields::askForRatecode(const QStringList &codes)
{
    const auto applyRatecode = [this](const QString &code) {
        if (code.isEmpty())
            return;
        pricing.applySelectedRatecode(code);
        Q_EMIT ratecodeChosen(code);
    };
    RateCodeSelectView::openDialog(codes.join(u','), {this, applyRatecode});
}

void RateCategoryFields::createFields()
{
    if (pricing.rateSelectionCriterion() == Pricing::SelectRateCategory)
        categoryFields = {createRateCategoryField()};
    const auto isCardFound = [this] { return vipnoInput->text() == stay->masterBase.memberNo; };
    // The one-page form for a stay shows the card field beside the guest instead.
    const auto showsCard = [this] {
        const bool isOnePageFormForStay = pricing.usesGuestType() && !pricing.isBlock();
        return !isOnePageFormForStay && pricing.payerRateKind().requiredPartner == RateKind::Member;
    };
    const auto showsHolder = [=, this] { return showsCard() && !pricing.cardHolderName().isEmpty(); };
    const FieldRules companyFieldRules{
        .check = [this](const QVariant &) { return validateCompany(); },
        .possibleLockReasons = {"rate"},
        .isShown = [this] { return pricing.payerRateKind().requiredPartner == RateKind::Company; },
        .captionWidget = partnerCaption};
    const FieldRules cardFieldRules{
        .check = combineValidators(errorUnless("vip_no_not_null", [this] { return isCardEnteredOrOptional(); }),
                                   errorUnless("list_mem_card_prompt", isCardFound)),
        .possibleLockReasons = {"all", "setByMainGuest"},
        .isShown = showsCard,
        .isBesidePreviousField = true};
    const FieldRules promotionFieldRules{
        .check = required("salespro_code_not_null"),
        .possibleLockReasons = {"all", "setByMainGuest"},
        .isShown = [this] { return pricing.payerRateKind().requiredPartner == RateKind::Promotion; },
        .isBesidePreviousField = true};
    // The forms show and check these fields. The names are empty, because the forms don't write the values: Pricing
    // writes the company, and cardAndPromotionFieldTable the card and the promotion.
    partnerFields = {{"", "", companyInput, companyFieldRules},
                     {"", "", vipnoInput, cardFieldRules},
                     {"", "", promotionInput, promotionFieldRules}};
    cardHolderField = {"", "vip_name_colon", showInfoBody, {.takesWholeRow = true, .isShown = showsHolder}};
    cardAndPromotionFieldTable =
        new FieldTable(this, {{"memberNo", "", vipnoInput, {.isSetByServer = true}},
                              {"promotion", "", promotionInput, {.onEdited = [this] { handlePromotionEdited(); }}}});
}

// A member's rate requires the member's card. But if the stay was saved with such a rate and without a card, it may
// stay so, because the other guests may arrive before the member.
bool RateCategoryFields::isCardEnteredOrOptional() const
{
    const auto &loadedBase = stay.loadedRecord().masterBase;
    const bool keepsRateWithoutCard = !stay->isNew() && loadedBase.memberNo.isEmpty() &&
                                      loadedBase.ratecodeCategory == stay->masterBase.ratecodeCategory;
    return keepsRateWithoutCard || !vipnoInput->text().isEmpty();
}

// The company is required, except for a group. Only the one-page form has a guest type.
QString RateCategoryFields::validateCompany() const
{
    const auto *guestType = pricing.guestType();
    const bool isGroup = guestType && guestType->type == GuestTypeDefinition::Group;
    if (isGroup || companyInput->value() > 0)
        return {};
    return guestType ? guestType->payerMissingText : "treaty_un_not_null";
}

void RateCategoryFields::handlePromotionEdited()
{
    cardAndPromotionFieldTable->writeFieldTo(stay->masterBase, "promotion");
    pricing.handleEditedRateFields();
    showRecord();
    stay.notifyRecordChanged();
}

FormField RateCategoryFields::createRateCategoryField()
{
    auto *categoryInput = new SuggestDataInput(SuggestCodeBase, [this] {
        const auto &base = stay->masterBase;
        const bool isIndividual = base.grpAccnt.orZero() == 0 && base.rsvClass != StayClass::GROUP;
        return MivoUtil::getRateCodeCategroy(isIndividual, pricing.rateKind().isLongStay());
    });
    const auto isAllowedCategory = [=, this] {
        const bool wasLongStay =
            RateKind::forCategoryCode(stay.loadedRecord().masterBase.ratecodeCategory).isLongStay();
        const bool isInGroup = stay->masterBase.grpAccnt.orZero() > 0;
        const bool canSwitchToOrFromLongStay = stay->isNew() || isInGroup;
        const bool switchesToOrFromLongStay = wasLongStay != pricing.rateKind().isLongStay();
        return categoryInput->isEmptyOrAcceptedCode() && (canSwitchToOrFromLongStay || !switchesToOrFromLongStay);
    };
    const auto check =
        combineValidators(required("room_rate_type_null"), errorUnless("choose_right_rate_type", isAllowedCategory));
    return {"ratecodeCategory",
            "room_rate_type",
            categoryInput,
            {.check = check, .possibleLockReasons = {"rate"}, .isShown = [this] { return !pricing.isSoldByHour(); }}};
}

void RateCategoryFields::focusPartnerField()
{
    QWidget *field = nullptr;
    switch (pricing.payerRateKind().requiredPartner) {
    case RateKind::Company:
        field = companyInput;
        break;
    case RateKind::Member:
        field = vipnoInput;
        break;
    case RateKind::Promotion:
        field = promotionInput;
        break;
    case RateKind::Nobody:
        return;
    }
    if (!field->isHidden())
        moveFocusAfterFocusChange(field, [field] { field->setFocus(Qt::TabFocusReason); });
}

void RateCategoryFields::setPageValues()
{
    // Removes what the user has typed for the previous record, because show() could keep it. If the user had cleared
    // the field, getPageValues() would then remove the new record's card.
    vipnoInput->setText({});
    cardAndPromotionFieldTable->show(stay->masterBase);
}

void RateCategoryFields::showRecord()
{
    const auto &base = stay->masterBase;
    const auto &payerRateKind = pricing.payerRateKind();
    const bool isPaidByCompany = payerRateKind.requiredPartner == RateKind::Company;
    const auto companyId = isPaidByCompany ? payingCompanyId(*stay, payerRateKind) : 0;
    // If the user has entered a text that matches no company, it stays until another stay or another kind of
    // company is shown.
    const auto stayId = stay->isNew() ? stay->localId() : base.id; // a new stay has no id yet
    const ShownCompany company{companyId, &payerRateKind, stayId};
    if (shownCompany != company) {
        shownCompany = company;
        companyInput->invalidateSuggestedRecords();
        companyInput->setText(companyId > 0 ? Num(companyId).toString() : QString());
        companyInput->textInput->showDescriptionBesideCode(companyId > 0 ? stay->companyDes : QString());
    }
    cardAndPromotionFieldTable->showChangesMadeOutsideForm(base);
    showInfoBody->setText(pricing.cardHolderName());
    if (payerRateKind.requiredPartner != RateKind::Nobody)
        setCaption(partnerCaption,
                   pricing.usesGuestType() ? pricing.guestType()->payerCaption : payerRateKind.partnerCaption);
}

// Writes the fields into the record.
void RateCategoryFields::getPageValues()
{
    const bool hasUserClearedCard = !vipnoInput->isHidden() && vipnoInput->isModified() && vipnoInput->text().isEmpty();
    if (hasUserClearedCard)
        stay->masterBase.setMemberCard("");
    stay->companyDes = companyInput->isHidden() ? QString() : companyInput->translate();
}

void RateCategoryFields::openMemberSearch(bool isTyped)
{
    const auto number = vipnoInput->text().trimmed();
    const bool isNewInput = isTyped || number != stay->masterBase.memberNo; // the same number may be typed again
    if (number.isEmpty() || !isNewInput)
        return;
    // If the user has selected another kind of partner meanwhile, the card field is about to be hidden.
    const bool isCardStillNeeded = pricing.payerRateKind().requiredPartner == RateKind::Member;
    if (!isCardStillNeeded)
        return;
    ListMemberQueryWnd::open(number, {this, &RateCategoryFields::handleMemberSearchResult});
}

// `action` is one of the texts of ListMemberQueryWnd.
void RateCategoryFields::handleMemberSearchResult(const QString &action, const QVariant &card)
{
    // The form isn't submitted before the requests that start here have ended.
    const Callback<Fault> noFailureCallback;
    const ActionCallScope scope(noFailureCallback, createSubmitDelayToken(vipnoInput));
    if (action == ListMemberQueryWnd::closedWithoutCard)
        return vipnoInput->setText(stay->masterBase.memberNo);
    if (!MivoUtil::isCardStatusActive(value(card, "sta").toString())) {
        vipnoInput->clear();
        vipnoInput->setFocus();
        TheAlert::show(Language::text("card_unavailable"));
        return;
    }
    const bool isGuestCardHolder = action == ListMemberQueryWnd::guestIsHolder;
    if (isGuestCardHolder)
        Q_EMIT cardHolderConfirmedAsGuest(card);
    pricing.applySelectedCard(value(card, "card_no").toString(), isGuestCardHolder);
}
