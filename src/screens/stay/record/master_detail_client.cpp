#include "screens/stay/record/master_detail_client.h"

#include "base/text/language.h"
#include "hotel/folio/folio_service.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/stay/stay_desk.h"
#include "local/codes/code_texts.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>

namespace {

constexpr int guestSummariesPerRow = 3;

auto createStayCodeDescriptionGetter(const char *parent, QString MasterBase::*field)
{
    return [=](const FMasterDto &stay) {
        return descriptionOrCode(stay.masterBase.*field,
                                 MivoUtil::codeBaseCodeToDescript(parent, stay.masterBase.*field));
    };
}

QList<SummaryLineDefinition> rateSummaryLineDefinitions()
{
    const QList<SummaryLineDefinition> price{
        {"room_rate_type", createStayCodeDescriptionGetter("ratecode_categroy", &MasterBase::ratecodeCategory)},
        // Adding 0 turns an unset price into "0.00".
        {"house_price_colon", [](const FMasterDto &stay) { return (stay.masterBase.realRate + Money(0)).toString(); }},
    };
    const QList<SummaryLineDefinition> sales{
        {"salespro_code_colon",
         [](const FMasterDto &stay) {
             return RateKind::forCategoryCode(stay.masterBase.ratecodeCategory).requiredPartner == RateKind::Promotion
                        ? stay.discountNo
                        : QString();
         }},
        {"market_colon", createStayCodeDescriptionGetter("market_code", &MasterBase::market)},
        {"source_colon", createStayCodeDescriptionGetter("src_code", &MasterBase::src)},
        {"mem_channel", createStayCodeDescriptionGetter("channel", &MasterBase::channel)},
        {"salesman_colon", [](const FMasterDto &stay) { return stay.salemanDes; }},
        {"commission_code_colon", [](const FMasterDto &stay) { return stay.cmsCodeDes; }},
    };
    return price + ratePartnerSummaryLineDefinitions() + sales;
}

QList<SummaryLineDefinition> perGuestSummaryLineDefinitions()
{
    const auto text = [](QString MasterGuest::*field) {
        return [=](const FMasterDto &stay) { return stay.masterGuest.*field; };
    };
    const auto codeText = [](const char *parent, QString MasterGuest::*field) {
        return
            [=](const FMasterDto &stay) { return MivoUtil::codeBaseCodeToDescript(parent, stay.masterGuest.*field); };
    };
    return {{"name_colon", text(&MasterGuest::name)},
            {"sex_colon", codeText("sex", &MasterGuest::sex)},
            {"card_no_type_colon", codeText("idcode", &MasterGuest::idCode)},
            {"id_card_no", text(&MasterGuest::idNo)},
            {"phone_colon", text(&MasterGuest::mobile)},
            {"vip_lev_colon", codeText("vip", &MasterGuest::vip)}};
}

// Returns the number of linked rooms and their states, for example "*3   1201 R   1202 I   1203 I". The star means that
// the stay belongs to a reservation. Rooms without a number are left out.
QString linkedRoomsText(const FMasterDto &stay)
{
    QStringList rooms;
    bool hasOthers = false;
    for (const auto &room : StayDesk::ownAndLinkedRooms(stay))
        if (!room.rmno.trimmed().isEmpty()) {
            rooms << room.rmno + u' ' + room.sta;
            hasOthers = hasOthers || room.id != stay.masterBase.masterId;
        }
    if (!hasOthers)
        return {};
    rooms.sort();
    return QString(stay.masterBase.rsvId.orZero() > 0 ? "*" : "") + QString::number(rooms.size()) + "   " +
           rooms.join("   ");
}

QList<SummaryLineDefinition> notesAndLinkedRoomsLineDefinitions()
{
    return QList<SummaryLineDefinition>{{"join_house", linkedRoomsText}} + noticeSummaryLineDefinitions() +
           QList<SummaryLineDefinition>{{"remark", [](const FMasterDto &stay) { return stay.masterBase.remark; }}};
}

} // namespace

struct MasterDetailClient::GuestPanelAndStay
{
    ShownStay shownStay;
    StayFieldSummary guestPanel{shownStay, perGuestSummaryLineDefinitions()};
};

MasterDetailClient::MasterDetailClient()
    : title(new QLabel)
    , guestsLayout(new QGridLayout)
    , btnClose(createPushButton("close_label", this, [this] { container()->pop(); }))
{
    setStyleClass(title, "title");
    const auto setTitleAndAddToSummaries = [this](StepSummaryPanel *lines, const char *titleKey) {
        lines->setTitleKey(titleKey);
        summaryWidgets << static_cast<StayFieldSummary *>(lines);
        return lines;
    };
    auto *folioPanel = new OCPanel;
    folioPanel->setTitleKey("account");
    setStyleClass(folioPanel, "card");
    auto *folioAmountsLayout = createSummaryPanelLayout(folioPanel->content());
    folioAmountsLayout->setColumnStretch(1, 0);
    folioAmountsLayout->setColumnStretch(3, 1); // keeps the figures next to their captions
    const auto createCaption = [](const char *text) {
        auto *label = new QLabel;
        setCaption(label, text);
        setStyleClass(label, "muted");
        return label;
    };
    folioAmountsLayout->addWidget(linkedRoomsTotalsCaption = createCaption("print_linked_rooms"), 0, 2, Qt::AlignRight);
    constexpr const char *amountCaptions[folioAmountCount] = {"bill_charge", "pre_pay_colon", "pre_auth_colon",
                                                              "balance", "balance_with_credit_auth"};
    for (int amountRowIndex = 0; amountRowIndex < folioAmountCount; ++amountRowIndex) {
        folioAmountsLayout->addWidget(createCaption(amountCaptions[amountRowIndex]), amountRowIndex + 1, 0);
        for (const auto column : {FolioTotals::Stay, FolioTotals::LinkedRooms})
            folioAmountsLayout->addWidget(folioAmountLabels[column][amountRowIndex] = new QLabel, amountRowIndex + 1,
                                          column + 1, Qt::AlignRight);
    }

    auto *guestArea = new QWidget;
    guestsLayout->setContentsMargins(0, 0, 0, 0);
    for (int column = 0; column < guestSummariesPerRow; ++column) {
        guestsLayout->setColumnStretch(column, 1);
        guestsLayout->addWidget(new QWidget, 0, column); // keeps the column's width if it has no guest
    }
    guestArea->setLayout(guestsLayout);
    Column{title,
           Row{noMargin,
               {setTitleAndAddToSummaries(createRoomSummary(stay), "cm_master_label"), 1},
               {setTitleAndAddToSummaries(new StayFieldSummary(stay, rateSummaryLineDefinitions()), "rate_price_label"),
                1},
               {folioPanel, 1}},
           setTitleAndAddToSummaries(new StayFieldSummary(stay, notesAndLinkedRoomsLineDefinitions()), "other_lable"),
           {makeScrollArea(guestArea), 1},
           Row{stretch, btnClose}}
        .attachTo(this);
    connect(&stay, &ShownStay::recordChanged, this, [this] {
        for (auto *lines : std::as_const(summaryWidgets))
            lines->setPageValues();
        // A new stay has no messages or remarks yet.
        summaryWidgets.last()->setVisible(!stay->isNew() && summaryWidgets.last()->hasText());
    });
    callNowAndOnLanguageChange(this, [this] { showTitle(); });
}

void MasterDetailClient::dealWithData(const QVariant &data)
{
    if (!data.isValid())
        return;
    dataToReopenScreen = data;
    const bool containsTotals = data.metaType() == QMetaType::fromType<StayWithFolioTotals>();
    const auto detail =
        containsTotals ? data.value<StayWithFolioTotals>() : StayWithFolioTotals{toRecord<FMasterDto>(data), {}, {}};
    stay.replaceRecord(detail.stay);
    stay.notifyRecordChanged();
    showTitle();
    showGuests();
    for (auto &request : latestFolioTotalsRequests)
        request.discardPending();
    const bool hasLinks = !stay->masterLinkList.isEmpty() || stay->masterBase.rsvId.orZero() != 0;
    showFolioTotalsInColumn(FolioTotals::Stay, stay->isNew() ? std::nullopt : detail.ownTotals);
    showFolioTotalsInColumn(FolioTotals::LinkedRooms,
                            stay->isNew() || !hasLinks ? std::nullopt : detail.linkedRoomsTotals);
    if (stay->isNew())
        return;
    stay.fetchNotes();
    if (!detail.ownTotals) // the calling screen hasn't loaded the totals
        fetchAndShowFolioSummaries();
}

void MasterDetailClient::opened() { btnClose->setFocus(); }

void MasterDetailClient::showTitle() { title->setText(stay->masterBase.rmno + Language::text("house_detail_bill")); }

void MasterDetailClient::showGuests()
{
    const auto count = size_t(stay->masterLiveList.size()) + 1;
    while (guests.size() < count) {
        guests.push_back(std::make_shared<GuestPanelAndStay>());
        auto &lines = guests.back()->guestPanel;
        lines.setTitleKey("cms_guest_label");
        const int index = int(guests.size()) - 1;
        guestsLayout->addWidget(&lines, index / guestSummariesPerRow, index % guestSummariesPerRow, Qt::AlignTop);
    }
    for (size_t i = 0; i < guests.size(); ++i) {
        guests[i]->guestPanel.setVisible(i < count);
        if (i >= count)
            continue;
        guests[i]->shownStay.replaceRecord(i == 0 ? *stay : stay->masterLiveList[qsizetype(i) - 1]);
        guests[i]->guestPanel.setPageValues();
    }
}

void MasterDetailClient::showFolioTotalsInColumn(FolioTotals::Column column, const std::optional<FolioSummary> &sum)
{
    if (column == FolioTotals::LinkedRooms)
        linkedRoomsTotalsCaption->setVisible(sum.has_value());
    const auto folioSummary = sum.value_or(FolioSummary());
    const Money amounts[folioAmountCount] = {folioSummary.consumption, folioSummary.deposit, folioSummary.preAuth,
                                             folioSummary.balance, folioSummary.balanceLessPreAuth()};
    for (int row = 0; row < folioAmountCount; ++row)
        folioAmountLabels[column][row]->setText(sum ? amounts[row].toString() : QString());
}

void MasterDetailClient::fetchAndShowFolioSummaries()
{
    const auto id = stay->masterBase.id;
    const auto showSummaryInColumn = [this](FolioTotals::Column column) {
        return latestFolioTotalsRequests[column](
            [this, column](const QString &packed) { showFolioTotalsInColumn(column, FolioSummary::parse(packed)); });
    };
    AccountFacadeService::findPreAccountInfo(id, {this, showSummaryInColumn(FolioTotals::Stay)});
    if (!stay->masterLinkList.isEmpty())
        AccountFacadeService::findPreAccountInfoLink(id, {this, showSummaryInColumn(FolioTotals::LinkedRooms)});
}
