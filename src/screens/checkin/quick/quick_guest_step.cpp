#include "screens/checkin/quick/quick_guest_step.h"

#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/guest_form.h"
#include "screens/stay/guests/member_card_reader.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/button_bar.h"
#include "ui/panels/the_alert.h"

MasterQuickClieckStepContainer2::MasterQuickClieckStepContainer2(ShownStay &stay)
    : MasterStepContainer2(
          stay,
          {.elsewhere = [this](const ScannedGuest &document, const QString &laidFor) -> std::function<void()> {
               if (scanmodeBtnBar->selectedIndex() == Continuous)
                   return [] {}; // it is only offered
               return wayToRoomOf(document, laidFor);
           },
           .isSaving = [this] { return isSaving(); },
           .needs = MasterUtil::GuestNeed::Name | MasterUtil::GuestNeed::IdType,
           .asksAuthorities = false,
           .onlyNational = true,
           .offersCards = true,
           .comeIn = true,
           .inTurn = true,
           .hasBooked = [this](const QString &name) { return bookers.contains(name); }},
          new DocumentScanner(20, false))
    , scanmodeBtnBar(new ButtonBar({"linksweep_onehouse_arr"}, 130))
{
    memReadCard->hide();
    btn_addvip->hide();
    form->moreBtn->hide();
    form->setMeasures({.paddingLeft = 0, .paddingTop = 12, .paddingRight = 0, .horizontalGap = 12, .verticalGap = 12});
    connect(&stay, &ShownStay::changed, this,
            [this] { EventLocator::dispatchEvent(EventTypes::MASTER_QUICK_CURRENT_DTO_CHANGED, guest()); });
    connect(scanmodeBtnBar, &ButtonBar::pressed, this, &MasterQuickClieckStepContainer2::begin);
    connect(btnbar, &ButtonBar::pressed, this, [this](int index) {
        if (index == shown) // and nothing of the other one is to be mended first
            begin();
    });
    connect(warnBtn, &QPushButton::clicked, this, [this] {
        if (scanmodeBtnBar->selectedIndex() == SingleRoom)
            Q_EMIT named();
        else
            begin(); // where the documents are offered
    });
    scanmodeBtnBar->setSelectedIndex(SingleRoom);
    connect(guests, &RoomGuests::came, this, &MasterQuickClieckStepContainer2::named);
}

void MasterQuickClieckStepContainer2::opened()
{
    earlier.reset();
    MasterStepContainer2::opened();
    EventLocator::dispatchEvent(EventTypes::MASTER_QUICK_REFRESH_DETAIL_LIST);
}

void MasterQuickClieckStepContainer2::begin()
{
    nameinput->setFocus(Qt::TabFocusReason);
    restOn(nameinput->textInput); // a second Enter may still be meant for the room before
}

void MasterQuickClieckStepContainer2::read(const ScannedGuest &document) { guests->read(document); }

bool MasterQuickClieckStepContainer2::isKeptForBooker() const { return guests->givesWay(0); }

void MasterQuickClieckStepContainer2::offered(const QList<ScannedGuest> &documents)
{
    const bool isContinuous = scanmodeBtnBar->selectedIndex() == Continuous;
    if (documents.isEmpty() && !isAncestorOf(window()->focusWidget()))
        begin(); // it has to be typed
    MasterStepContainer2::offered(isContinuous && earlier ? MasterUtil::newcomersFirst(documents, *stay, *earlier)
                                                          : documents);
    if (isContinuous && !documents.isEmpty() && nameinput->text().isEmpty() && nameinput->textInput->hasFocus())
        nameinput->openDropDown(); // whose room it is, is one key away
    if (earlier && !documents.isEmpty())
        return;
    earlier.emplace();
    for (const auto &document : documents)
        *earlier << document.name;
}

void MasterQuickClieckStepContainer2::findName(const QString &typed, const SuggestAnswer &answer)
{
    FCommonFacadeService::listBySyslistMeta({}, "list_guest_profile_f", sqlText(u"a.name LIKE ?", {typed + '%'}),
                                            answer);
}

void MasterQuickClieckStepContainer2::removeGuest()
{
    if (guests->count() == 1)
        return;
    const auto &sta = guest().masterBase.sta;
    if (sta == StaySta::DELETED && !guest().isNew())
        TheAlert::show(Language::text("yet_delete_sta"), {});
    else if (sta == StaySta::IN_HOUSE || sta == StaySta::RESERVED || guest().isNew())
        guests->remove(shown, "u_ok_delete_com_p");
}
