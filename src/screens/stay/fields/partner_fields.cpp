#include "screens/stay/fields/partner_fields.h"

#include "base/text/language.h"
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

using Check = std::function<QString(const QVariant &value)>;

static Check combineChecks(const Check &first, const Check &second)
{
    return [=](const QVariant &value) {
        const auto reason = first(value);
        return reason.isEmpty() ? second(value) : reason;
    };
}

PartnerFields::PartnerFields(ShownStay &stay, Pricing &pricing)
    : companyInput(new CompanyInput([&pricing]() -> const RateKind & { return pricing.payerRateKind(); }))
    , vipnoInput(new CardNumberInput)
    , stay(stay)
    , pricing(pricing)
    , partnerCaption(new ElidedLabel)
    , showInfoBody(new ElidedLabel)
    , promotionInput(new CodeBaseInput("promotion"))
{
    const auto paidBy = [this](RateKind::Partner partner) {
        return [this, partner] { return this->pricing.payerRateKind().partner == partner; };
    };
    const auto isFound = [this] { return vipnoInput->text() == this->stay->masterBase.memberNo; };
    // A member's rate needs the member's card. But a stored stay may keep such a rate without a card, because
    // guests may arrive before the member.
    const auto hasCardOrRoom = [this] {
        const auto &before = this->stay.loaded().masterBase;
        const bool isAgreed = !this->stay->isNew() && before.memberNo.isEmpty() &&
                              before.ratecodeCategory == this->stay->masterBase.ratecodeCategory;
        return isAgreed || !vipnoInput->text().isEmpty();
    };
    // On the one-page form, a group may come without an organising company.
    const auto validateCompany = [this](const QVariant &) {
        const auto *guest = this->pricing.guestType();
        const bool isValid = companyInput->value() > 0 || (guest && guest->type == RateGuestType::Group);
        return QString(isValid ? "" : guest ? guest->payerMissingText : "treaty_un_not_null");
    };
    // The one-page form for a stay shows the card field beside the guest instead.
    const auto hasCard = [this] {
        return this->pricing.payerRateKind().partner == RateKind::Member &&
               (!this->pricing.guestType() || this->pricing.blockIndex() >= 0);
    };
    const auto hasHolder = [=, this] { return hasCard() && !this->pricing.cardHolder().isEmpty(); };
    const FieldRules forCompany{
        .check = validateCompany, .locks = {"rate"}, .isShown = paidBy(RateKind::Company), .header = partnerCaption};
    const FieldRules forCard{
        .check = combineChecks(required("vip_no_not_null", hasCardOrRoom), required("list_mem_card_prompt", isFound)),
        .locks = {"all", "shared"},
        .isShown = hasCard,
        .sharesCaption = true};
    const FieldRules forPromotion{.check = required("salespro_code_not_null"),
                                  .locks = {"all", "shared"},
                                  .isShown = paidBy(RateKind::Promotion),
                                  .sharesCaption = true};
    rows = {{"", "", companyInput, forCompany},
            {"", "", vipnoInput, forCard},
            {"", "", promotionInput, forPromotion},
            {"", "vip_name_colon", showInfoBody, {.wide = true, .isShown = hasHolder}}};
    if (pricing.inputMode() == Pricing::ByCategory)
        rows.prepend(makeCategoryField());
    const auto promotionEdited = [this] {
        codeFields->writeTo(this->stay->masterBase, "promotion");
        this->pricing.applySelection();
        updateFields();
        this->stay.notifyEdited();
    };
    codeFields = new FieldTable(this, {{"memberNo", "", vipnoInput, {.isSetByServer = true}},
                                       {"promotion", "", promotionInput, {.onEdited = promotionEdited}}});

    connect(companyInput, &DropField::changed, this, [this] {
        const auto company = companyInput->company();
        std::get<double>(shownCompany) = value(company, "id").toDouble();
        this->pricing.chooseCompany(company);
    });
    connect(vipnoInput, &CardNumberInput::entered, this, &PartnerFields::findMember);
    // When the main guest changes, the record may return to the card on which its rate is based.
    connect(&stay, &ShownStay::changed, this, [this] { codeFields->showExternalChanges(this->stay->masterBase); });
    connect(&pricing, &Pricing::ratecodesOffered, this, [this](const QStringList &offered) {
        RateCodeSelectView::choose(offered.join(u','), {this, [this](const QString &code) {
                                                            if (code.isEmpty())
                                                                return;
                                                            this->pricing.chooseRatecode(code);
                                                            Q_EMIT ratecodeChosen(code);
                                                        }});
    });
    connect(&pricing, &Pricing::changed, this, [this] {
        if (this->stay->masterBase.memberNo.isEmpty())
            RateCodeSelectView::cancelChoice();
    });
}

FormField PartnerFields::makeCategoryField()
{
    auto *category = new SuggestDataInput(SuggestCodeBase, [this] {
        const auto &base = stay->masterBase;
        const bool individual = base.grpAccnt.orZero() == 0 && base.rsvClass != StayClass::GROUP;
        return MivoUtil::getRateCodeCategroy(individual, pricing.rateKind().flag == '7');
    });
    const auto fits = [=, this] {
        const bool wasLong = RateKind::ofCategory(stay.loaded().masterBase.ratecodeCategory).flag == '7';
        return category->isValidCode() &&
               (stay->isNew() || stay->masterBase.grpAccnt.orZero() > 0 || wasLong == (pricing.rateKind().flag == '7'));
    };
    const auto check = combineChecks(required("room_rate_type_null"), required("choose_right_rate_type", fits));
    return {"ratecodeCategory", "room_rate_type", category, {.check = check, .locks = {"rate"}, .isShown = [this] {
                                                                 return !pricing.isByHour();
                                                             }}};
}

void PartnerFields::focusPartnerField()
{
    QWidget *const partners[] = {nullptr, companyInput, vipnoInput, promotionInput};
    if (auto *next = partners[pricing.payerRateKind().partner]; next && !next->isHidden())
        afterFocusChange(next, [next] { next->setFocus(Qt::TabFocusReason); });
}

void PartnerFields::setPageValues()
{
    vipnoInput->setText({}); // otherwise input for the previous record would stay, or count as a removed card
    codeFields->show(stay->masterBase);
}

void PartnerFields::updateFields()
{
    const auto &base = stay->masterBase;
    const auto &payer = pricing.payerRateKind();
    const auto company = payer.partner == RateKind::Company ? payingCompanyId(*stay, payer) : 0;
    // If the user has entered a text that matches no company, it stays until another stay or another kind of
    // company is shown.
    const std::tuple wanted(company, &payer, stay->isNew() ? stay->serialVersionUID : base.id);
    if (std::exchange(shownCompany, wanted) != wanted) {
        companyInput->invalidateSuggestDatas();
        companyInput->setText(company > 0 ? Num(company).toString() : QString());
        companyInput->textInput->setTranslate(company > 0 ? stay->companyDes : QString());
    }
    codeFields->showExternalChanges(base);
    showInfoBody->setText(pricing.cardHolder());
    if (payer.partner != RateKind::Nobody)
        setCaption(partnerCaption, pricing.guestType() ? pricing.guestType()->payerCaption : payer.caption);
}

void PartnerFields::getPageValues()
{
    if (!vipnoInput->isHidden() && vipnoInput->isModified() && vipnoInput->text().isEmpty())
        stay->masterBase.setCard("");
    stay->companyDes = companyInput->isHidden() ? QString() : companyInput->translate();
}

void PartnerFields::findMember(bool isTyped)
{
    const auto typed = vipnoInput->text().trimmed();
    // The partner was changed meanwhile, and this field is about to be hidden.
    const bool hasOtherPartner = pricing.payerRateKind().partner != RateKind::Member;
    if (typed.isEmpty() || hasOtherPartner || (typed == stay->masterBase.memberNo && !isTyped))
        return;
    ListMemberQueryWnd::open(typed, {this, [this](const QString &action, const QVariant &found) {
                                         const ActionScope change({}, fieldChangeToken(vipnoInput));
                                         const auto sta = value(found, "sta").toString();
                                         if (action == u"close")
                                             return vipnoInput->setText(stay->masterBase.memberNo);
                                         if (sta == u"I" || sta == u"Y") {
                                             if (action == u"self")
                                                 Q_EMIT cardHolderChosen(found);
                                             return pricing.chooseCard(value(found, "card_no").toString(),
                                                                       action == u"self");
                                         }
                                         vipnoInput->clear();
                                         vipnoInput->setFocus();
                                         TheAlert::show(Language::text("card_unavailable"));
                                     }});
}
