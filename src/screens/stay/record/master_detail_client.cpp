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

// `codeTable` contains the descriptions of the field's codes, for example "market_code".
auto createStayCodeDescriptionGetter(const char *codeTable, QString MasterBase::*field)
{
    return [=](const FMasterDto &stay) {
        const auto &code = stay.masterBase.*field;
        return descriptionOrCode(code, MivoUtil::codeBaseCodeToDescript(codeTable, code));
    };
}

QList<SummaryLineDefinition> rateSummaryLineDefinitions()
{
    const QList<SummaryLineDefinition> price{
        {"room_rate_type", createStayCodeDescriptionGetter("ratecode_categroy", &MasterBase::ratecodeCategory)},
        // Adding 0 turns an unset price into 0, so that the line isn't hidden.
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

auto createGuestFieldGetter(QString MasterGuest::*field)
{
    return [=](const FMasterDto &stay) { return stay.masterGuest.*field; };
}

auto createGuestCodeDescriptionGetter(const char *codeTable, QString MasterGuest::*field)
{
    return [=](const FMasterDto &stay) { return MivoUtil::codeBaseCodeToDescript(codeTable, stay.masterGuest.*field); };
}

QList<SummaryLineDefinition> perGuestSummaryLineDefinitions()
{
    return {{"name_colon", createGuestFieldGetter(&MasterGuest::name)},
            {"sex_colon", createGuestCodeDescriptionGetter("sex", &MasterGuest::sex)},
            {"card_no_type_colon", createGuestCodeDescriptionGetter("idcode", &MasterGuest::idCode)},
            {"id_card_no", createGuestFieldGetter(&MasterGuest::idNo)},
            {"phone_colon", createGuestFieldGetter(&MasterGuest::mobile)},
            {"vip_lev_colon", createGuestCodeDescriptionGetter("vip", &MasterGuest::vip)}};
}

// Returns the number of linked rooms and their states, for example "*3   1201 R   1202 I   1203 I". The star means that
// the stay belongs to a reservation. Rooms without a number are left out.
QString linkedRoomsText(const FMasterDto &stay)
{
    QStringList rooms;
    bool hasOtherRooms = false;
    for (const auto &room : StayDesk::ownAndLinkedRooms(stay))
        if (!room.rmno.trimmed().isEmpty()) {
            rooms << room.rmno + u' ' + room.sta;
            const bool isOwnRoom = room.id == stay.masterBase.masterId;
            hasOtherRooms = hasOtherRooms || !isOwnRoom;
        }
    if (!hasOtherRooms)
        return {};
    rooms.sort();
    const QString reservationMark = stay.masterBase.rsvId.orZero() > 0 ? "*" : "";
    return reservationMark + QString::number(rooms.size()) + "   " + rooms.join("   ");
}

QList<SummaryLineDefinition> notesAndLinkedRoomsLineDefinitions()
{
    const SummaryLineDefinition linkedRooms{"join_house", linkedRoomsText}; // "Linked rooms"
    const SummaryLineDefinition remark{"remark", [](const FMasterDto &stay) { return stay.masterBase.remark; }};
    return QList{linkedRooms} + noticeSummaryLineDefinitions() + QList{remark};
}

} // namespace

// The panel also has a parent widget, but is deleted before it: the screen destroys its members first.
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
    auto *folioPanel = createFolioPanel();
    auto *guestArea = createGuestArea();
    auto *roomSummary = addSummary(createRoomSummary(stay), "cm_master_label"); // "Stay"
    auto *rateSummary = addSummary(new StayFieldSummary(stay, rateSummaryLineDefinitions()), "rate_price_label");
    notesSummary = addSummary(new StayFieldSummary(stay, notesAndLinkedRoomsLineDefinitions()), "other_lable");
    Column{title,
           Row{noMargin, {roomSummary, 1}, {rateSummary, 1}, {folioPanel, 1}},
           notesSummary,
           {makeScrollArea(guestArea), 1},
           Row{stretch, btnClose}}
        .attachTo(this);
    connect(&stay, &ShownStay::recordChanged, this, [this] {
        for (auto *summary : std::as_const(summaries))
            summary->setPageValues();
        // A new stay has no messages or remarks yet.
        notesSummary->setVisible(!stay->isNew() && notesSummary->hasText());
    });
    callNowAndOnLanguageChange(this, [this] { showTitle(); });
}

StayFieldSummary *MasterDetailClient::addSummary(StayFieldSummary *summary, const char *titleKey)
{
    summary->setTitleKey(titleKey);
    summaries << summary;
    return summary;
}

// Creates a table with the amounts of the stay, and beside them those of all linked rooms.
QWidget *MasterDetailClient::createFolioPanel()
{
    auto *folioPanel = new OCPanel;
    folioPanel->setTitleKey("account");
    setStyleClass(folioPanel, "card");
    auto *table = createSummaryPanelLayout(folioPanel->content());
    constexpr int captionColumn = 0, stayColumn = 1, linkedRoomsColumn = 2, emptyColumn = 3;
    table->setColumnStretch(stayColumn, 0);  // createSummaryPanelLayout() lets this column fill the rest of the width
    table->setColumnStretch(emptyColumn, 1); // keeps the amounts next to their captions
    const auto createCaption = [](const char *text) {
        auto *label = new QLabel;
        setCaption(label, text);
        setStyleClass(label, "muted");
        return label;
    };
    linkedRoomsTotalsCaption = createCaption("print_linked_rooms");
    table->addWidget(linkedRoomsTotalsCaption, 0, linkedRoomsColumn, Qt::AlignRight);
    constexpr const char *amountCaptions[folioAmountCount] = {"bill_charge", "pre_pay_colon", "pre_auth_colon",
                                                              "balance", "balance_with_credit_auth"};
    for (int i = 0; i < folioAmountCount; ++i) {
        auto *stayAmount = new QLabel, *linkedRoomsAmount = new QLabel;
        folioAmountLabels[FolioTotals::Stay][i] = stayAmount;
        folioAmountLabels[FolioTotals::LinkedRooms][i] = linkedRoomsAmount;
        const int row = i + 1; // below the caption of the linked rooms
        table->addWidget(createCaption(amountCaptions[i]), row, captionColumn);
        table->addWidget(stayAmount, row, stayColumn, Qt::AlignRight);
        table->addWidget(linkedRoomsAmount, row, linkedRoomsColumn, Qt::AlignRight);
    }
    return folioPanel;
}

QWidget *MasterDetailClient::createGuestArea()
{
    auto *guestArea = new QWidget;
    guestsLayout->setContentsMargins(0, 0, 0, 0);
    for (int column = 0; column < guestSummariesPerRow; ++column) {
        guestsLayout->setColumnStretch(column, 1);
        guestsLayout->addWidget(new QWidget, 0, column); // keeps the column's width if it has no guest
    }
    guestArea->setLayout(guestsLayout);
    return guestArea;
}

void MasterDetailClient::dealWithData(const QVariant &data)
{
    if (!data.isValid())
        return;
    dataToReopenScreen = data;
    const bool containsTotals = data.metaType() == QMetaType::fromType<StayWithFolioTotals>();
    const auto detail =
        containsTotals ? data.value<StayWithFolioTotals>() : StayWithFolioTotals{.stay = toRecord<FMasterDto>(data)};
    stay.replaceRecord(detail.stay);
    stay.notifyRecordChanged(); // updates the summaries, which replaceRecord() doesn't do on this screen
    showTitle();
    showGuests();
    for (auto &request : latestFolioTotalsRequests)
        request.discardPending(); // for the previous stay
    const bool hasFolio = !stay->isNew();
    // The calling screen may also have loaded totals for the other rooms of a reservation.
    const bool mayHaveLinkedRooms = !stay->masterLinkList.isEmpty() || stay->masterBase.rsvId.orZero() != 0;
    const bool mayHaveLinkedTotals = hasFolio && mayHaveLinkedRooms;
    const std::optional<FolioSummary> noTotals;
    showFolioTotalsInColumn(FolioTotals::Stay, hasFolio ? detail.ownTotals : noTotals);
    showFolioTotalsInColumn(FolioTotals::LinkedRooms, mayHaveLinkedTotals ? detail.linkedRoomsTotals : noTotals);
    if (!hasFolio)
        return;
    stay.fetchNotes();
    if (!detail.ownTotals) // the calling screen hasn't loaded the totals
        fetchAndShowFolioSummaries();
}

void MasterDetailClient::opened() { btnClose->setFocus(); }

void MasterDetailClient::showTitle() { title->setText(stay->masterBase.rmno + Language::text("house_detail_bill")); }

void MasterDetailClient::showGuests()
{
    const auto guestsOfStay = QList<FMasterDto>{*stay} + stay->masterLiveList;
    const auto guestCount = size_t(guestsOfStay.size());
    while (guests.size() < guestCount) {
        const int index = int(guests.size());
        guests.push_back(std::make_shared<GuestPanelAndStay>());
        auto &panel = guests.back()->guestPanel;
        panel.setTitleKey("cms_guest_label");
        guestsLayout->addWidget(&panel, index / guestSummariesPerRow, index % guestSummariesPerRow, Qt::AlignTop);
    }
    for (size_t i = 0; i < guests.size(); ++i) {
        const bool isUsed = i < guestCount;
        guests[i]->guestPanel.setVisible(isUsed);
        if (!isUsed)
            continue;
        guests[i]->shownStay.replaceRecord(guestsOfStay[qsizetype(i)]);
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
    const auto showOwnTotals = [this](const QString &totals) {
        showFolioTotalsInColumn(FolioTotals::Stay, FolioSummary::parse(totals));
    };
    const auto showLinkedRoomsTotals = [this](const QString &totals) {
        showFolioTotalsInColumn(FolioTotals::LinkedRooms, FolioSummary::parse(totals));
    };
    AccountFacadeService::findPreAccountInfo(id, {this, latestFolioTotalsRequests[FolioTotals::Stay](showOwnTotals)});
    const bool hasLinkedRooms = !stay->masterLinkList.isEmpty(); // here, without the other rooms of a reservation
    if (hasLinkedRooms)
        AccountFacadeService::findPreAccountInfoLink(
            id, {this, latestFolioTotalsRequests[FolioTotals::LinkedRooms](showLinkedRoomsTotals)});
}
