#include "screens/stay/record/summaries.h"

#include "app/rights.h"
#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/shared/event_types.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_period.h"
#include "hotel/stay/stay_service.h"
#include "hotel/stay/stay_text.h"
#include "local/codes/code_texts.h"
#include "remote/call_context.h"
#include "ui/theme/texts.h"
#include "ui/theme/theme.h"

#include <QGridLayout>
#include <QPushButton>

static QList<const char *> summaryLineCaptions(const QList<SummaryLineDefinition> &lines)
{
    QList<const char *> captions;
    for (const auto &line : lines)
        captions << line.caption;
    return captions;
}

StayFieldSummary::StayFieldSummary(ShownStay &stay, const QList<SummaryLineDefinition> &lines)
    : StepSummaryPanel(stay)
    , lineDefinitions(lines)
    , tableRows(content(), summaryLineCaptions(lines))
{}

void StayFieldSummary::setPageValues()
{
    for (int i = 0; i < lineDefinitions.size(); ++i) {
        const auto &line = lineDefinitions[i];
        const bool isHighlighted = line.isHighlighted && line.isHighlighted(*stay);
        tableRows.setText(i, line.text(*stay), isHighlighted ? "warning" : "");
    }
}

bool StayFieldSummary::hasText() const
{
    return std::ranges::any_of(lineDefinitions,
                               [this](const SummaryLineDefinition &line) { return !line.text(*stay).isEmpty(); });
}

QString descriptionOrCode(const QString &code, const QString &description)
{
    return description.isEmpty() ? code : description;
}

namespace {

using StayTextGetter = std::function<QString(const FMasterDto &stay)>;

StayTextGetter createDateTextGetter(QDateTime MasterBase::*date, const QString &mask)
{
    return [=](const FMasterDto &stay) { return DateUtils::format(stay.masterBase.*date, mask); };
}

// Returns a function that reads a field of the main guest (0) or of a co-guest. It returns an empty text if the stay
// has fewer guests.
StayTextGetter createTextGetterForGuest(int guestIndex, QString MasterGuest::*field)
{
    return [=](const FMasterDto &stay) {
        if (guestIndex > stay.masterLiveList.size())
            return QString();
        const auto &guest = guestIndex == 0 ? stay : stay.masterLiveList[guestIndex - 1];
        return guest.masterGuest.*field;
    };
}

QString stayTypeOrGroupText(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    const bool isInGroup = base.grpAccnt.orZero() > 0;
    // A day use, which is a stay for a few hours, is always shown as such.
    const bool isOvernightStayInGroup = isInGroup && !stay.isDayuse();
    return isOvernightStayInGroup ? Language::text("group") : FrontDesk::stayTypeText(QVariant::fromValue(base));
}

QString dayUseHoursText(const FMasterDto &stay)
{
    if (!stay.isDayuse())
        return {};
    const auto hours = StayPeriod{stay.masterBase.arr, stay.masterBase.dep}.exactHours();
    const auto hoursWithOneDecimal = std::round(hours * 10) / 10;
    return QString::number(hoursWithOneDecimal);
}

} // namespace

StayFieldSummary *createRoomSummary(ShownStay &stay, SummaryLength length)
{
    const bool isBrief = length == SummaryLength::Brief;
    const auto dateMask = isBrief ? DateUtils::dayAndTimeMask : DateUtils::dateAndTimeMask;
    return new StayFieldSummary(
        stay,
        {{"guest_type_colon", stayTypeOrGroupText}, // such as "Day use" or "Group"
         {"room_type_colon",
          [](const FMasterDto &stay) {
              const auto nameInCodeTable = MivoUtil::translateToLocalLanguage("room_type", stay.masterBase.rmtype);
              return stay.rmtypeDes.isEmpty() ? nameInCodeTable : stay.rmtypeDes;
          }},
         {"room_no_colon", [isBrief](const FMasterDto &stay) { return isBrief ? QString() : stay.masterBase.rmno; }},
         {"arriving_colon", createDateTextGetter(&MasterBase::arr, dateMask)},
         {"leaving_colon", createDateTextGetter(&MasterBase::dep, dateMask)},
         {"inlive_days_colon",
          [](const FMasterDto &stay) { return stay.isDayuse() ? QString() : QString::number(countNights(stay)); }},
         {"hour_colon", dayUseHoursText}});
}

StepSummaryPanel *createGuestSummary(ShownStay &stay)
{
    constexpr int maxShownGuests = 5;
    const auto alwaysHighlighted = [](const FMasterDto &) { return true; }; // the guest may have an allergy
    QList<SummaryLineDefinition> lines;
    for (int i = 0; i < maxShownGuests; ++i) {
        const auto *nameCaption = i == 0 ? "name_colon" : "one_house"; // "Name:" or "Co-guest"
        lines.append({nameCaption, createTextGetterForGuest(i, &MasterGuest::name)});
        lines.append({"id_card_no", createTextGetterForGuest(i, &MasterGuest::idNo)});
        lines.append({.caption = "interest_fav_colon",
                      .text = createTextGetterForGuest(i, &MasterGuest::interest),
                      .isHighlighted = alwaysHighlighted});
    }
    return new StayFieldSummary(stay, lines);
}

namespace {

// Returns a function for the name of a partner of this type, such as ProfileType::COMPANY. The name is empty if the
// rate has another type of partner. `companyDes` is the partner's name, whatever the type.
auto createPartnerNameGetter(char profileType)
{
    return [profileType](const FMasterDto &stay) {
        const auto &rateKind = RateKind::forCategoryCode(stay.masterBase.ratecodeCategory);
        return rateKind.profileType == profileType ? stay.companyDes : QString();
    };
}

// The summary of the rate. If a promotion (a "market activity") changes the price of tonight, shows the changed price.
class RateSummary : public StayFieldSummary
{
public:
    RateSummary(ShownStay &stay, SummaryLength length)
        : StayFieldSummary(stay, createLineDefinitions(this, length)) // `this` is used later, for the texts
    {
        connect(&stay, &ShownStay::recordReplaced, this, &RateSummary::fetchTonightsPrice);
    }

private:
    static QList<SummaryLineDefinition> createLineDefinitions(const RateSummary *summary, SummaryLength length)
    {
        const auto textUnlessBrief = [length](QString FMasterDto::*field) {
            return [=](const FMasterDto &stay) { return length == SummaryLength::Brief ? QString() : stay.*field; };
        };
        const QList<SummaryLineDefinition> rate{
            {"room_rate_type", textUnlessBrief(&FMasterDto::ratecodeCateDes)},
            {"room_rate_code_colon",
             [](const FMasterDto &stay) {
                 const auto nameInCodeTable = MivoUtil::translateToLocalLanguage("rate_code", stay.masterBase.ratecode);
                 return stay.ratecodeDes.isEmpty() ? nameInCodeTable : stay.ratecodeDes;
             }},
            {"house_price_colon", [summary](const FMasterDto &stay) { return summary->priceText(stay); }}};
        const QList<SummaryLineDefinition> sales{
            {"market_colon",
             [](const FMasterDto &stay) { return descriptionOrCode(stay.masterBase.market, stay.marketDes); }},
            {"source_colon",
             [](const FMasterDto &stay) { return descriptionOrCode(stay.masterBase.src, stay.srcDes); }},
            {"res_type_colon", textUnlessBrief(&FMasterDto::rsvTypeDes)},
            {"salesman_colon", textUnlessBrief(&FMasterDto::salemanDes)}};
        return rate + ratePartnerSummaryLineDefinitions() + sales;
    }

    QString priceText(const FMasterDto &stay) const
    {
        return promotionPriceOfTonight.hasValue() ? promotionPriceOfTonight.toString()
                                                  : valueToText(stay.masterBase.realRate.toDouble());
    }

    void fetchTonightsPrice()
    {
        promotionPriceOfTonight = Money();
        latestPriceRequest.discardPending();
        const auto &base = stay->masterBase;
        const bool hasPromotion = !base.mktactCode.isEmpty();
        if (stay->isNew() || !hasPromotion)
            return;
        const auto showPrice = [this](const QList<RsvRate> &nights) {
            const auto tonight = MivoUtil::getRealRateByMarketActivity(toVariantRows(nights));
            if (tonight.hasMarketActivity)
                promotionPriceOfTonight = tonight.realRate;
            setPageValues();
        };
        FMasterFacadeService::listRsvRate(base.rsvSrcId, base.rmtype, base.ratecode,
                                          {this, latestPriceRequest(showPrice)});
    }

    Money promotionPriceOfTonight; // unset without a promotion
    StaleReplyFilter latestPriceRequest;
};

} // namespace

QList<SummaryLineDefinition> ratePartnerSummaryLineDefinitions()
{
    // The partners are those that the captions name. The text keys of two captions are misleading.
    return {{"cmp_colon", createPartnerNameGetter(ProfileType::COMPANY)},
            {"form_group_colon", createPartnerNameGetter(ProfileType::TRAVEL_AGENT)}, // "Group organizer:"
            {"agent_colon", createPartnerNameGetter(ProfileType::BOOKING_CENTRE)},    // "Res. center:"
            {"vip_no_colon", [](const FMasterDto &stay) {
                 return RateKind::forCategoryCode(stay.masterBase.ratecodeCategory).requiredPartner == RateKind::Member
                            ? stay.masterBase.memberNo
                            : QString();
             }}};
}

StepSummaryPanel *createRateSummary(ShownStay &stay, SummaryLength length) { return new RateSummary(stay, length); }

StepReciveMoney::StepReciveMoney(ShownStay &stay, bool showsTotalsSideBySide)
    : StepSummaryPanel(stay)
    , showsTotalsSideBySide(showsTotalsSideBySide)
{
    createAmountLabels();
    if (showsTotalsSideBySide)
        addTotalsSideBySide();
    else
        addTotalsBelowEachOther();
    for (auto *linkedTotalsWidget : std::as_const(linkedTotalsWidgets))
        linkedTotalsWidget->hide();
    connectToStay();
}

void StepReciveMoney::createAmountLabels()
{
    for (auto &column : amountLabels)
        for (auto *&amountLabel : column) {
            amountLabel = new ElidedLabel;
            amountLabel->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Preferred); // only the caption may be elided
        }
}

void StepReciveMoney::addTotalsSideBySide()
{
    auto *table = createSummaryPanelLayout(content());
    constexpr int captionColumn = 0, stayColumn = 1, linkedRoomsColumn = 2;
    table->setColumnStretch(linkedRoomsColumn, 1);
    auto *linkedRoomsTitle = createSummaryCaptionLabel("ar_link_colon");
    constexpr int titleRow = 0, oneRow = 1, bothAmountColumns = 2; // because the title is long
    table->addWidget(linkedRoomsTitle, titleRow, stayColumn, oneRow, bothAmountColumns, Qt::AlignRight);
    linkedTotalsWidgets << linkedRoomsTitle;
    const char *const captions[RowCount] = {"pre_pay_colon", "pre_auth_colon", "balance_colon",
                                            "balance_with_auth_brief"};
    for (int row = 0; row < RowCount; ++row) {
        auto *caption = createSummaryCaptionLabel(captions[row]);
        caption->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Preferred); // isn't elided in this layout
        auto *stayAmount = amountLabels[FolioTotals::Stay][row];
        auto *linkedRoomsAmount = amountLabels[FolioTotals::LinkedRooms][row];
        table->addWidget(caption, row + 1, captionColumn);
        table->addWidget(stayAmount, row + 1, stayColumn);
        table->addWidget(linkedRoomsAmount, row + 1, linkedRoomsColumn);
        linkedTotalsWidgets << linkedRoomsAmount;
        const bool isBalance = row == Balance || row == BalanceLessPreAuth;
        if (isBalance)
            stayBalanceWidgets << caption << stayAmount;
    }
}

void StepReciveMoney::addTotalsBelowEachOther()
{
    auto *table = createSummaryPanelLayout(content());
    const char *const captions[RowCount] = {"pre_pay_colon", "pre_auth_colon", "balance_colon",
                                            "balance_with_credit_auth"};
    const auto addRow = [table](QWidget *caption, QWidget *amount) {
        const int row = table->rowCount();
        table->addWidget(caption, row, 0);
        table->addWidget(amount, row, 1);
    };
    for (int row = 0; row < RowCount; ++row) {
        QWidget *caption = nullptr;
        if (row == PreAuth && !stay.isReadOnlyOverview)
            caption = createPreAuthButton();
        else
            caption = createSummaryCaptionLabel(captions[row]);
        auto *amount = amountLabels[FolioTotals::Stay][row];
        addRow(caption, amount);
        const bool isBalance = row == Balance || row == BalanceLessPreAuth;
        if (isBalance)
            stayBalanceWidgets << caption << amount;
    }
    auto *linkedRoomsTitle = createSummaryCaptionLabel("ar_link_colon");
    table->addWidget(linkedRoomsTitle, table->rowCount(), 0);
    linkedTotalsWidgets << linkedRoomsTitle;
    for (int row = 0; row < RowCount; ++row) {
        auto *caption = createSummaryCaptionLabel(captions[row]);
        auto *amount = amountLabels[FolioTotals::LinkedRooms][row];
        addRow(caption, amount);
        linkedTotalsWidgets << caption << amount;
    }
}

// Creates a caption that opens the form for a pre-authorisation.
QPushButton *StepReciveMoney::createPreAuthButton()
{
    auto *button = new QPushButton;
    setStyleClass(button, "caption");
    setCaption(button, "pre_auth_colon");
    button->setFocusPolicy(Qt::NoFocus);
    connect(button, &QPushButton::clicked, this, [this] {
        const bool isAllowed = UserManager::checkAuthAndAlert("act!accredit");
        const auto allowedKind = isAllowed ? ShownStay::HoldOnCard : ShownStay::TakeDeposit;
        // Selects the kind of payment in the form, even if it is open. Without the right, this is a deposit.
        Q_EMIT stay.depositRequested(allowedKind);
        if (isAllowed)
            Q_EMIT clicked(); // opens the form
    });
    return button;
}

void StepReciveMoney::connectToStay()
{
    const auto fetchBalancesOfSameStay = [this] {
        const bool isSameStay = shownStayId.hasValue() && shownStayId == stay->masterBase.id;
        if (isSameStay) // otherwise, setPageValues() fetches the balances when it is called for the other stay
            fetchAndShowBalances();
    };
    connect(&stay, &ShownStay::folioChanged, this, fetchBalancesOfSameStay);
    connect(&stay, &ShownStay::depositTaken, this, [this](Money amount, bool isHeld) {
        const bool areTotalsLoaded = singleAccount.has_value();
        if (!areTotalsLoaded)
            return;
        singleAccount->addPayment(amount, isHeld); // until the server sends the new totals
        showAndStoreStayBalance();
    });
    connect(&stay, &ShownStay::recordReplaced, this, fetchBalancesOfSameStay);
}

void StepReciveMoney::opened()
{
    const auto &folioChangedEvent = EventTypes::DATAGRID_REFRESH;
    EventLocator::listen(folioChangedEvent, contextWhileOpen(),
                         [this](const QList<Num> &) { Q_EMIT stay.folioChanged(); });
}

void StepReciveMoney::mouseReleaseEvent(QMouseEvent *event)
{
    const bool keepsModeOfForm = showsTotalsSideBySide; // deposit or pre-authorisation, as the user has selected
    if (!keepsModeOfForm)
        Q_EMIT stay.depositRequested(ShownStay::TakeDeposit);
    StepSummaryPanel::mouseReleaseEvent(event);
}

// Also called after each edit. Only resets and fetches the totals if another stay is shown.
void StepReciveMoney::setPageValues()
{
    // A co-guest's account doesn't include the charges of the room, so its balance would be misleading.
    for (auto *widget : std::as_const(stayBalanceWidgets))
        widget->setHidden(stay->isSharer());
    const auto id = stay->isNew() ? Num() : stay->masterBase.id;
    const bool isSameStay = shownStayId == id;
    if (isSameStay)
        return;
    shownStayId = id;
    // Removes the totals of the previous stay.
    const FolioSummary noTotals;
    latestStayTotalsRequest.discardPending();
    latestLinkedTotalsRequest.discardPending();
    showFolioTotalsInColumn(FolioTotals::Stay, noTotals);
    singleAccount.reset();
    linkPreAccount.reset();
    for (auto *widget : std::as_const(linkedTotalsWidgets))
        widget->hide();
    if (id.hasValue())
        fetchAndShowBalances();
}

void StepReciveMoney::fetchAndShowBalances()
{
    const IgnoreFailuresScope backgroundCallScope;
    fetchStayTotals();
    const bool mayHaveLinkedRooms = !stay->masterLinkList.isEmpty() || stay->masterBase.rsvId.orZero() != 0;
    if (mayHaveLinkedRooms)
        fetchLinkedRoomsTotals();
}

void StepReciveMoney::fetchStayTotals()
{
    const auto showTotals = [this](const QString &totals) {
        singleAccount = FolioSummary::parse(totals);
        showAndStoreStayBalance();
    };
    const auto clearTotals = [this, requestedStayId = shownStayId](const Fault &) {
        clearTotalsAfterFailure(FolioTotals::Stay, requestedStayId);
    };
    AccountFacadeService::findPreAccountInfo(shownStayId, {this, latestStayTotalsRequest(showTotals)},
                                             {this, clearTotals});
}

void StepReciveMoney::fetchLinkedRoomsTotals()
{
    const auto showTotals = [this](const QString &totals) {
        linkPreAccount = FolioSummary::parse(totals);
        showFolioTotalsInColumn(FolioTotals::LinkedRooms, *linkPreAccount);
        for (auto *widget : std::as_const(linkedTotalsWidgets))
            widget->show();
    };
    const auto clearTotals = [this, requestedStayId = shownStayId](const Fault &) {
        clearTotalsAfterFailure(FolioTotals::LinkedRooms, requestedStayId);
    };
    AccountFacadeService::findPreAccountInfoLink(shownStayId, {this, latestLinkedTotalsRequest(showTotals)},
                                                 {this, clearTotals});
}

void StepReciveMoney::clearTotalsAfterFailure(FolioTotals::Column column, Num requestedStayId)
{
    const bool isOtherStayShown = requestedStayId != shownStayId;
    if (isOtherStayShown)
        return;
    for (auto *amountLabel : amountLabels[column])
        amountLabel->setText({});
    if (column == FolioTotals::Stay)
        Q_EMIT stay.balanceUpdated(Money()); // unknown
}

void StepReciveMoney::showAndStoreStayBalance()
{
    showFolioTotalsInColumn(FolioTotals::Stay, *singleAccount);
    Q_EMIT stay.balanceUpdated(singleAccount->balance);
    // Also stores the amounts in the record, because other parts of the program read them there.
    stay.applyServerChange([sum = *singleAccount](FMasterDto &stay) {
        stay.masterBase.charge = sum.consumption;
        stay.masterBase.pay = sum.consumption - sum.balance; // the balance is what is left to pay
    });
}

void StepReciveMoney::showFolioTotalsInColumn(FolioTotals::Column column, const FolioSummary &sum)
{
    const auto amountWithCount = [](Money amount, int count) { // for example "300.00 (2)"
        const auto countText = count != 0 ? " (" + QString::number(count) + ')' : QString();
        return amountTextRoundedIfLarge(amount) + countText;
    };
    const QString texts[RowCount] = {
        amountWithCount(sum.deposit, sum.depositCount), amountWithCount(sum.preAuth, sum.preAuthCount),
        amountTextRoundedIfLarge(sum.balance), amountTextRoundedIfLarge(sum.balanceLessPreAuth())};
    for (int row = 0; row < RowCount; ++row)
        amountLabels[column][row]->setText(texts[row]);
}
