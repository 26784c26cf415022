#include "app/open_stay.h"
#include "base/text/language.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_marks.h"
#include "local/codes/code_texts.h"
#include "local/options.h"
#include "screens/stay/record/summaries.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/texts.h"
#include "ui/theme/theme.h"

#include <QGridLayout>
#include <QPushButton>

namespace {

// Creates a line for a text that ShownStay::fetchNotes() has stored in the stay.
SummaryLineDefinition createNoteLineDefinition(const char *caption, const char *field)
{
    return {caption, [field](const FMasterDto &stay) {
                const auto text = stay.valueMap.value(field).toString().trimmed();
                return text == u"null" ? QString() : text; // the server sends "null" for an empty text
            }};
}

QList<SummaryLineDefinition> secrecyVipAndRemarkLineDefinitions()
{
    return {{"secrecy_colon",
             [](const FMasterDto &stay) {
                 return stay.isNew() ? QString() : MivoUtil::codeBaseCodeToDescript("secret", stay.masterBase.isSecret);
             }},
            {.caption = "vip_lev_colon",
             .text =
                 [](const FMasterDto &stay) {
                     return stay.isNew() ? QString() : MivoUtil::codeBaseCodeToDescript("vip", stay.masterGuest.vip);
                 },
             .isHighlighted =
                 [](const FMasterDto &stay) {
                     const bool isVip = stay.masterGuest.vip != u"0";
                     return isVip && isOptionOn("reserve", "show_vip_color");
                 }},
            {"remark", [](const FMasterDto &stay) { return stay.masterBase.remark; }}};
}

// The summary of the step whose buttons start an action, such as "Check in" or "Linked rooms". It shows notes about the
// stay, its reservation and the linked rooms. A click on a room opens its stay.
class ActionsStepSummary : public StayFieldSummary
{
public:
    explicit ActionsStepSummary(ShownStay &stay)
        : StayFieldSummary(stay, secrecyVipAndRemarkLineDefinitions() + noticeSummaryLineDefinitions())
        , openReservationButton(new QPushButton)
        , linkRoomsButton(new QPushButton)
        , linkedRoomsLayout(new QVBoxLayout)
    {
        for (auto *button : {openReservationButton, linkRoomsButton}) {
            setStyleClass(button, "link");
            button->setFocusPolicy(Qt::NoFocus);
        }
        linkRoomsButton->setDisabled(stay.isReadOnlyOverview);
        connect(linkRoomsButton, &QPushButton::clicked, &stay, &ShownStay::roomLinkingRequested);
        connect(openReservationButton, &QPushButton::clicked, this, &ActionsStepSummary::openReservation);
        linkedRoomsLayout->setSpacing(0);
        // Adds the buttons below the lines that the base class has created.
        auto *table = static_cast<QGridLayout *>(content()->layout());
        constexpr int firstColumn = 0, oneRow = 1, bothColumns = 2;
        table->addWidget(openReservationButton, table->rowCount(), firstColumn, oneRow, bothColumns, Qt::AlignLeft);
        const int linkRoomsRowIndex = table->rowCount();
        table->addWidget(linkRoomsButton, linkRoomsRowIndex, firstColumn, oneRow, bothColumns, Qt::AlignLeft);
        table->addLayout(linkedRoomsLayout, linkRoomsRowIndex + 1, firstColumn, oneRow, bothColumns);
        connect(&stay, &ShownStay::recordReplaced, this, &ActionsStepSummary::showReservationAndLinkedRooms);
        callNowAndOnLanguageChange(this, [this] { showReservationAndLinkedRooms(); });
    }

private:
    void openReservation()
    {
        if (hasReservation())
            openStayOrReservation(stay->masterBase.rsvId);
        else
            TheAlert::show(Language::text("no_have_res")); // the button only shows a number of the booking centre
    }

    void showReservationAndLinkedRooms()
    {
        const auto number = reservationNumber();
        openReservationButton->setText(Language::text("res_no_colon") + u' ' + number);
        openReservationButton->setHidden(number.isEmpty());
        showLinkedRooms();
    }

    bool hasReservation() const { return stay->masterBase.rsvId.orZero() > 0; }

    // Returns the number that the booking centre has given to the reservation, or else the hotel's own number.
    QString reservationNumber() const
    {
        const auto &base = stay->masterBase;
        if (!base.crsNo.isEmpty())
            return base.crsNo;
        return hasReservation() ? base.rsvNo : QString();
    }

    void showLinkedRooms()
    {
        while (auto *item = linkedRoomsLayout->takeAt(0)) {
            item->widget()->deleteLater();
            delete item;
        }
        const auto linked = StayDesk::ownAndLinkedRooms(*stay);
        updateLinkRoomsButton(linked);
        for (const auto &room : linked) {
            auto *button = new QPushButton(room.rmno + ' ' + room.sta); // such as "1202 I" for a guest in house
            setStyleClass(button, "link");
            // Also true for a co-guest's stay, because its masterId is the id of the main guest's stay.
            const bool isShownRoom = room.id == stay->masterBase.masterId;
            button->setEnabled(!isShownRoom);
            connect(button, &QPushButton::clicked, this, [this, id = room.id] { openStayOrReservation(id); });
            linkedRoomsLayout->addWidget(button, 0, Qt::AlignLeft);
        }
    }

    void updateLinkRoomsButton(const QList<StayDesk::LinkedRoom> &linked)
    {
        const auto &base = stay->masterBase;
        const bool canLinkRooms =
            base.sta == StaySta::IN_HOUSE && !stay->isNew() && !stay->isHistory() && !stay.isReadOnlyOverview;
        linkRoomsButton->setHidden(linked.isEmpty() && !canLinkRooms);
        const auto inHouseCount = std::count_if(linked.begin(), linked.end(), [](const StayDesk::LinkedRoom &room) {
            return room.sta == StaySta::IN_HOUSE;
        });
        // The "*" isn't a multiplication sign, but marks a stay with a reservation.
        const QChar reservationMark = base.rsvNo.isEmpty() ? u' ' : u'*';
        const auto title = Language::text("join_house") + reservationMark;
        auto text = title;
        // For example "In-house 1/Linked rooms*2": one of two linked rooms is occupied.
        if (!linked.isEmpty())
            text = QStringLiteral("%1 %2/%3%4")
                       .arg(Language::text("on_live"))
                       .arg(inHouseCount)
                       .arg(title)
                       .arg(linked.size());
        linkRoomsButton->setText(text);
    }

    // Unsaved edits of the shown stay aren't lost: they are kept in the tray, the list of unfinished records.
    void openStayOrReservation(Num id)
    {
        openStay(id, stay->isHistory() ? StayScreenChoice::ArchivedStay : StayScreenChoice::Automatic);
    }

    QPushButton *openReservationButton, *linkRoomsButton;
    QVBoxLayout *linkedRoomsLayout;
};

} // namespace

StepSummaryPanel *createActionsStepSummary(ShownStay &stay) { return new ActionsStepSummary(stay); }

QList<SummaryLineDefinition> noticeSummaryLineDefinitions()
{
    return {createNoteLineDefinition("leave_message_colon", "message"),
            createNoteLineDefinition("wakeup_colon", "wakeup"),
            createNoteLineDefinition("rent_colon", "rent"),
            createNoteLineDefinition("cyc_recieve_cost_colon", "fixedCharge"),
            {"packrate_colon", [](const FMasterDto &stay) { return stay.masterBase.packages; }},
            {"e_coupons_colon",
             [](const FMasterDto &stay) { return StayMark::couponCountText(stay.masterBase.extraFlag); }}};
}
