#include "screens/checkin/quick/quick_guest_step.h"

#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/stay/stay_desk.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/guest_form.h"
#include "screens/stay/guests/member_card_reader.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/button_bar.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/the_alert.h"

MasterQuickClieckStepContainer2::MasterQuickClieckStepContainer2(ShownStay &stay)
    : MasterStepContainer2(stay,
                           {.scanned = [this](int guest, const ScannedGuest &document) { scanned(guest, document); },
                            .needs = MasterUtil::GuestNeed::Name | MasterUtil::GuestNeed::IdType,
                            .asksAuthorities = false,
                            .onlyNational = true,
                            .offersCards = true,
                            .comeIn = true,
                            .likeShown = true,
                            .hasBooked = [this](const QString &name) { return bookers.contains(name); }},
                           new DocumentScanner(20, false))
    , scanmodeBtnBar(new ButtonBar({"linksweep_onehouse_arr"}, 130))
{
    memReadCard->hide();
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
    connect(&stay, &ShownStay::replaced, this, [this] { arrived.clear(); });
}

void MasterQuickClieckStepContainer2::opened()
{
    earlier.reset();
    MasterStepContainer2::opened();
    EventLocator::dispatchEvent(EventTypes::MASTER_QUICK_REFRESH_DETAIL_LIST);
}

void MasterQuickClieckStepContainer2::begin() { nameinput->setFocus(Qt::TabFocusReason); }

void MasterQuickClieckStepContainer2::scanned(int index, const ScannedGuest &document)
{
    if (scanmodeBtnBar->selectedIndex() == Continuous)
        return;
    // Whose number was booked or typed, or who lays down their document once more, is no one else.
    const bool isKnown = !document.idNo.isEmpty() && guests->holderOf(document.idNo) >= 0;
    bool isNamedHere = isKnown;
    for (int i = 0; i < guests->count(); ++i)
        isNamedHere |= MasterUtil::isSameGuest(guests->at(i).masterGuest, document);
    if (!isNamedHere && turnToRoomOf && turnToRoomOf(document))
        return;
    if (isKnown)
        arrived << document.idNo;
    if (!isKnown && !isAwaited(index, document)) {
        const int before = guests->count();
        guests->nameLeft(index);
        addGuest();
        if (guests->count() == before)
            return;
        index = shown;
    } else if (index != shown)
        turnTo(index);
    guests->become(index, MasterUtil::asRow(document));
    Q_EMIT named();
}

bool MasterQuickClieckStepContainer2::isKeptForBooker() const
{
    const auto &guest = stay.shared()->masterGuest;
    const auto &booked = stay.loaded();
    return booked.masterBase.sta == StaySta::RESERVED && guest.name == booked.masterGuest.name &&
           bookers.contains(guest.name) && !arrived.contains(guest.idNo);
}

bool MasterQuickClieckStepContainer2::isAwaited(int index, const ScannedGuest &document)
{
    const auto &guest = guests->at(index).masterGuest;
    auto before = stay.loaded();
    const auto *booked = StayDesk::guestOf(before, guests->at(index).masterBase.id);
    const bool isBooked =
        booked && booked->masterBase.sta == StaySta::RESERVED && guest.name == booked->masterGuest.name;
    return guest.name.isEmpty() || guest.name == StaticConst::NoName || (index == 0 && isKeptForBooker()) ||
           (guest.idNo.isEmpty() && (isBooked || MasterUtil::isSlip(guest.name, document.name))) ||
           ((guest.idNo.isEmpty() || guests->isBeingReplaced(index)) && TypedAhead::isTyping(nameinput->textInput)) ||
           (!warnBtn->hasRead(guest.idNo) && MasterUtil::isSameGuest(guest, document));
}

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
