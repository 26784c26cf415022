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
#include "ui/codes/code_list_definition.h"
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
    for (int i = 0; i < lineDefinitions.size(); ++i)
        tableRows.setText(i, lineDefinitions[i].text(*stay),
                          lineDefinitions[i].isHighlighted && lineDefinitions[i].isHighlighted(*stay) ? "warning" : "");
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

StepSummaryPanel *createRoomSummary(ShownStay &stay, bool isBrief)
{
    const auto time = [isBrief](QDateTime MasterBase::*date) {
        return [=](const FMasterDto &stay) {
            return DateUtils::format(stay.masterBase.*date,
                                     isBrief ? DateUtils::dayAndTimeMask : DateUtils::dateAndTimeMask);
        };
    };
    return new StayFieldSummary(
        stay,
        {{"guest_type_colon",
          [](const FMasterDto &stay) {
              const auto &base = stay.masterBase;
              return base.grpAccnt.orZero() > 0 && !stay.isDayuse()
                         ? Language::text("group")
                         : FrontDesk::stayTypeText(QVariant::fromValue(base));
          }},
         {"room_type_colon",
          [](const FMasterDto &stay) {
              return descriptionOrCode(MivoUtil::translateToLocalLanguage("room_type", stay.masterBase.rmtype),
                                       stay.rmtypeDes);
          }},
         {"room_no_colon", [isBrief](const FMasterDto &stay) { return isBrief ? QString() : stay.masterBase.rmno; }},
         {"arriving_colon", time(&MasterBase::arr)},
         {"leaving_colon", time(&MasterBase::dep)},
         {"inlive_days_colon",
          [](const FMasterDto &stay) { return stay.isDayuse() ? QString() : QString::number(countNights(stay)); }},
         {"hour_colon", [](const FMasterDto &stay) {
              const auto hours = StayPeriod{stay.masterBase.arr, stay.masterBase.dep}.exactHours();
              return stay.isDayuse() ? QString::number(std::round(hours * 10) / 10) : QString();
          }}});
}

StepSummaryPanel *createGuestSummary(ShownStay &stay)
{
    constexpr int maxShownGuests = 5;
    QList<SummaryLineDefinition> lines;
    for (int i = 0; i < maxShownGuests; ++i) {
        const auto text = [i](QString MasterGuest::*field) {
            return [=](const FMasterDto &stay) {
                if (i > stay.masterLiveList.size())
                    return QString();
                return (i == 0 ? stay.masterGuest : stay.masterLiveList[i - 1].masterGuest).*field;
            };
        };
        lines.append({i == 0 ? "name_colon" : "one_house", text(&MasterGuest::name)});
        lines.append({"id_card_no", text(&MasterGuest::idNo)});
        // Always highlighted, because it may mention an allergy.
        lines.append({"interest_fav_colon", text(&MasterGuest::interest), [](const FMasterDto &) { return true; }});
    }
    return new StayFieldSummary(stay, lines);
}

namespace {

auto createPartnerNameGetter(char profile)
{
    return [profile](const FMasterDto &stay) {
        return RateKind::forCategoryCode(stay.masterBase.ratecodeCategory).profileType == profile ? stay.companyDes
                                                                                                  : QString();
    };
}

// The summary of the rate. If a promotion (a "market activity") changes the price of tonight, shows the changed price.
class RateSummary : public StayFieldSummary
{
public:
    RateSummary(ShownStay &stay, const QList<SummaryLineDefinition> &lines, std::shared_ptr<Money> tonight)
        : StayFieldSummary(stay, lines)
        , tonightsPrice(std::move(tonight))
    {
        connect(&stay, &ShownStay::recordReplaced, this, &RateSummary::fetchTonightsPrice);
    }

private:
    void fetchTonightsPrice()
    {
        *tonightsPrice = Money();
        latestPriceRequest.discardPending();
        const auto &base = stay->masterBase;
        if (stay->isNew() || base.mktactCode.isEmpty())
            return;
        FMasterFacadeService::listRsvRate(base.rsvSrcId, base.rmtype, base.ratecode,
                                          {this, latestPriceRequest([this](const QList<RsvRate> &nights) {
                                               const auto rate =
                                                   MivoUtil::getRealRateByMarketActivity(SuggestedRecords(nights).rows);
                                               if (rate.hasMarketActivity)
                                                   *tonightsPrice = rate.realRate;
                                               setPageValues();
                                           })});
    }

    std::shared_ptr<Money> tonightsPrice;
    StaleReplyFilter latestPriceRequest;
};

} // namespace

QList<SummaryLineDefinition> ratePartnerSummaryLineDefinitions()
{
    return {{"cmp_colon", createPartnerNameGetter(ProfileType::COMPANY)},
            {"form_group_colon", createPartnerNameGetter(ProfileType::TRAVEL_AGENT)},
            {"agent_colon", createPartnerNameGetter(ProfileType::BOOKING_CENTRE)},
            {"vip_no_colon", [](const FMasterDto &stay) {
                 return RateKind::forCategoryCode(stay.masterBase.ratecodeCategory).requiredPartner == RateKind::Member
                            ? stay.masterBase.memberNo
                            : QString();
             }}};
}

StepSummaryPanel *createRateSummary(ShownStay &stay, bool isBrief)
{
    const auto tonight = std::make_shared<Money>();
    const auto unlessBrief = [isBrief](QString FMasterDto::*text) {
        return [=](const FMasterDto &stay) { return isBrief ? QString() : stay.*text; };
    };
    return new RateSummary(
        stay,
        QList<SummaryLineDefinition>{
            {"room_rate_type", unlessBrief(&FMasterDto::ratecodeCateDes)},
            {"room_rate_code_colon",
             [](const FMasterDto &stay) {
                 return descriptionOrCode(MivoUtil::translateToLocalLanguage("rate_code", stay.masterBase.ratecode),
                                          stay.ratecodeDes);
             }},
            {"house_price_colon",
             [tonight](const FMasterDto &stay) {
                 return tonight->hasValue() ? tonight->toString() : valueToText(stay.masterBase.realRate.toDouble());
             }}} +
            ratePartnerSummaryLineDefinitions() +
            QList<SummaryLineDefinition>{
                {"market_colon",
                 [](const FMasterDto &stay) { return descriptionOrCode(stay.masterBase.market, stay.marketDes); }},
                {"source_colon",
                 [](const FMasterDto &stay) { return descriptionOrCode(stay.masterBase.src, stay.srcDes); }},
                {"res_type_colon", unlessBrief(&FMasterDto::rsvTypeDes)},
                {"salesman_colon", unlessBrief(&FMasterDto::salemanDes)}},
        tonight);
}

StepReciveMoney::StepReciveMoney(ShownStay &stay, bool showsTotalsSideBySide)
    : StepSummaryPanel(stay)
    , showsTotalsSideBySide(showsTotalsSideBySide)
{
    const auto makePreAuthButton = [this] {
        auto *button = new QPushButton;
        setStyleClass(button, "caption");
        setCaption(button, "pre_auth_colon");
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QPushButton::clicked, this, [this] {
            const bool allowed = UserManager::checkAuthAndAlert("act!accredit");
            Q_EMIT this->stay.depositRequested(allowed);
            if (allowed)
                Q_EMIT clicked();
        });
        return button;
    };
    auto *table = createSummaryPanelLayout(content());
    const char *const captions[RowCount] = {"pre_pay_colon", "pre_auth_colon", "balance_colon",
                                            showsTotalsSideBySide ? "balance_with_auth_brief"
                                                                  : "balance_with_credit_auth"};
    const auto addRow = [&](QWidget *caption, QWidget *amountLabel) {
        const int row = table->rowCount();
        table->addWidget(caption, row, 0);
        if (amountLabel)
            table->addWidget(amountLabel, row, 1);
        return caption;
    };
    for (auto &column : amountLabels)
        for (auto *&amountLabel : column) {
            amountLabel = new ElidedLabel;
            amountLabel->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Preferred); // only the caption may be elided
        }
    for (int amountRowIndex = 0; amountRowIndex < RowCount; ++amountRowIndex) {
        const bool isCaptionPreAuthButton =
            amountRowIndex == PreAuth && !showsTotalsSideBySide && !stay.isReadOnlyOverview;
        auto *captionWidget = isCaptionPreAuthButton ? static_cast<QWidget *>(makePreAuthButton())
                                                     : createSummaryCaptionLabel(captions[amountRowIndex]);
        if (showsTotalsSideBySide) // this layout shortens neither figures nor captions
            captionWidget->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Preferred);
        auto *amountLabel = amountLabels[FolioTotals::Stay][amountRowIndex];
        addRow(captionWidget, amountLabel);
        if (amountRowIndex >= Balance)
            stayTotalsWidgets << captionWidget << amountLabel;
    }
    const auto firstTotalsRow = table->rowCount() - RowCount;
    table->setColumnStretch(2, showsTotalsSideBySide);
    linkedTotalsWidgets << createSummaryCaptionLabel("ar_link_colon");
    if (showsTotalsSideBySide)
        table->addWidget(linkedTotalsWidgets[0], firstTotalsRow - 1, 1, 1, 2, Qt::AlignRight);
    else
        addRow(linkedTotalsWidgets[0], nullptr);
    for (int amountRowIndex = 0; amountRowIndex < RowCount; ++amountRowIndex) {
        auto *amountLabel = amountLabels[FolioTotals::LinkedRooms][amountRowIndex];
        linkedTotalsWidgets << amountLabel;
        if (showsTotalsSideBySide)
            table->addWidget(amountLabel, firstTotalsRow + amountRowIndex, 2);
        else
            linkedTotalsWidgets << addRow(createSummaryCaptionLabel(captions[amountRowIndex]), amountLabel);
    }
    for (auto *linkedTotalsWidget : std::as_const(linkedTotalsWidgets))
        linkedTotalsWidget->hide();
    const auto refetchBalances = [this] {
        if (shownStayId.hasValue() && shownStayId == this->stay->masterBase.id)
            fetchAndShowBalances();
    };
    connect(&stay, &ShownStay::folioChanged, this, refetchBalances);
    connect(&stay, &ShownStay::depositTaken, this, [this](Money amount, bool isHeld) {
        if (!singleAccount)
            return;
        singleAccount->addPayment(amount, isHeld);
        showAndStoreStayBalance();
    });
    connect(&stay, &ShownStay::recordReplaced, this, refetchBalances);
}

void StepReciveMoney::opened()
{
    EventLocator::listen(EventTypes::DATAGRID_REFRESH, contextWhileOpen(),
                         [this](const QList<Num> &) { Q_EMIT stay.folioChanged(); });
}

void StepReciveMoney::mouseReleaseEvent(QMouseEvent *event)
{
    if (!showsTotalsSideBySide)
        Q_EMIT stay.depositRequested(false);
    StepSummaryPanel::mouseReleaseEvent(event);
}

void StepReciveMoney::setPageValues()
{
    // A co-guest's account doesn't include the charges of the room, so its balance would be misleading.
    for (auto *widget : std::as_const(stayTotalsWidgets))
        widget->setHidden(stay->isSharer());
    const auto id = stay->isNew() ? Num() : stay->masterBase.id;
    if (shownStayId == id)
        return;
    // Never shows the totals of another stay.
    shownStayId = id;
    latestStayTotalsRequest.discardPending();
    latestLinkedTotalsRequest.discardPending();
    showFolioTotalsInColumn(FolioTotals::Stay, {});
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
    // Clears the amounts if they can't be loaded, because outdated ones would be misleading.
    const auto clearColumn = [this](FolioTotals::Column column) {
        return Callback<Fault>{this, [this, column, requestedStayId = shownStayId](const Fault &) {
                                   if (requestedStayId != shownStayId)
                                       return;
                                   for (auto *amountLabel : amountLabels[column])
                                       amountLabel->setText({});
                                   if (column == FolioTotals::Stay)
                                       Q_EMIT stay.balanceUpdated({});
                               }};
    };
    AccountFacadeService::findPreAccountInfo(shownStayId, {this, latestStayTotalsRequest([this](const QString &packed) {
                                                               singleAccount = FolioSummary::parse(packed);
                                                               showAndStoreStayBalance();
                                                           })},
                                             clearColumn(FolioTotals::Stay));
    if (!stay->masterLinkList.isEmpty() || stay->masterBase.rsvId.orZero() != 0)
        AccountFacadeService::findPreAccountInfoLink(
            shownStayId, {this, latestLinkedTotalsRequest([this](const QString &packed) {
                              linkPreAccount = FolioSummary::parse(packed);
                              showFolioTotalsInColumn(FolioTotals::LinkedRooms, *linkPreAccount);
                              for (auto *widget : std::as_const(linkedTotalsWidgets))
                                  widget->show();
                          })},
            clearColumn(FolioTotals::LinkedRooms));
}

void StepReciveMoney::showAndStoreStayBalance()
{
    showFolioTotalsInColumn(FolioTotals::Stay, *singleAccount);
    Q_EMIT stay.balanceUpdated(singleAccount->balance);
    // Also stores the amounts in the record, because other parts of the program read them there.
    stay.applyServerChange([sum = *singleAccount](FMasterDto &stay) {
        stay.masterBase.charge = sum.consumption;
        stay.masterBase.pay = sum.consumption - sum.balance;
    });
}

void StepReciveMoney::showFolioTotalsInColumn(FolioTotals::Column column, const FolioSummary &sum)
{
    const auto amountWithCount = [](Money amount, int count) {
        return amountTextRoundedIfLarge(amount) + (count ? " (" + QString::number(count) + ')' : QString());
    };
    const QString texts[] = {amountWithCount(sum.deposit, sum.depositCount),
                             amountWithCount(sum.preAuth, sum.preAuthCount), amountTextRoundedIfLarge(sum.balance),
                             amountTextRoundedIfLarge(sum.balanceLessPreAuth())};
    for (int row = 0; row < RowCount; ++row)
        amountLabels[column][row]->setText(texts[row]);
}
