#include "screens/checkin/quick/master_quick_client.h"

#include "app/open_stay.h"
#include "base/date_utils.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/guest/guest_matching.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/reservation/rooms.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_service.h"
#include "hotel/texts/row_texts.h"
#include "remote/call_context.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/checkin/quick/quick_guest_step.h"
#include "screens/rooms/doorcard/door_card_make.h"
#include "screens/stay/folio/deposit_step.h"
#include "screens/stay/folio/deposit_transfer.h"
#include "screens/stay/record/summaries.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/nameless_rooms.h"
#include "screens/stay/saving/stay_merge.h"
#include "screens/stay/saving/stay_save.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/input/double_click_filter.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QLabel>

namespace {

constexpr QLatin1String GuestStep("ms2"), DepositStep("ms4");

QList<SummaryLine> guestLines()
{
    return {{"name_colon", [](const FMasterDto &stay) { return stay.masterGuest.name; }},
            {"id_card_no", [](const FMasterDto &stay) { return stay.masterGuest.idNo; }},
            {"sex_colon", [](const FMasterDto &stay) { return MivoUtil::labelFunctionSex(stay.masterGuest.sex); }},
            {"cellphone_colon", [](const FMasterDto &stay) { return stay.masterGuest.mobile; }},
            {"vip_no_colon", [](const FMasterDto &stay) { return stay.masterBase.memberNo; }}};
}

bool hasGuests(const ResrvListDto &room)
{
    return room.sta == StaySta::IN_HOUSE && !room.name.isEmpty() && room.name != StaticConst::NoName;
}

bool hasGuestMatching(const FMasterDto &stay, const auto &matches)
{
    return matches(stay.masterGuest) || std::ranges::any_of(stay.masterLiveList, matches, &FMasterDto::masterGuest);
}

// The narrow column has no space for the cents of large amounts.
auto shortAmountText(const char *field)
{
    return [field](const QVariant &line) -> QVariant {
        const auto amount = value(line, field);
        const auto text = shortAmount(amount.value<Money>());
        return text.contains(u'.') ? amount : text.toDouble();
    };
}

// The remark and further notices about the stay.
class GuestNotes : public StaySummary
{
public:
    explicit GuestNotes(ShownStay &stay)
        : StaySummary(stay)
        , notes(new ElidedLabel)
    {
        notes->setWordWrap(true);
        notes->setAlignment(Qt::AlignTop);
        notes->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
        Column{{notes, 1}}.attachTo(content());
    }

    void setPageValues() override
    {
        QStringList lines{stay->masterBase.remark};
        for (const auto &line : noticeLines())
            if (const auto text = line.text(*stay); !text.isEmpty())
                lines << Language::text(line.caption) + u' ' + text;
        notes->setText(lines.join(u'\n').trimmed());
    }

private:
    ElidedLabel *const notes;
};

QPushButton *createShortcutButton(const char *text, const QKeySequence &keys)
{
    auto *button = new QPushButton;
    setText(button, text);
    bindShortcut(button, keys);
    return button;
}

} // namespace

MasterQuickClient::MasterQuickClient()
    : dgDetail(new Grid({{"rmno", "simple_m_house", 53},
                         {"rmtype", "clazz", 47},
                         {"name", "name", 102},
                         {.field = "dep", .title = "quick_until", .width = 54, .format = DateUtils::MM_DD},
                         {"stayDays", "res_day_num", 58},
                         {.title = "house_price", .width = 61, .text = shortAmountText("realRate")},
                         {.title = "payed", .width = 63, .text = shortAmountText("pay")}}))
    , title(new QLabel)
    , notice(new QLabel)
    , summaries(new QWidget)
    , steps(new StepContainer(this, false))
    , guestStep(new MasterQuickClieckStepContainer2(room))
    , deposit(new AdvanceReceipt(guest))
    , preBtn(createShortcutButton("back_one", Qt::ALT | Qt::Key_PageUp))
    , nextBtn(createShortcutButton("go_one", Qt::ALT | Qt::Key_PageDown))
    , okBtn(createShortcutButton("save", Qt::ALT | Qt::Key_S))
    , cxlBtn(createShortcutButton("cancelLabel", {}))
    , openMasterBtn(createShortcutButton("front_query_open", Qt::ALT | Qt::Key_O))
    , cardsBtn(createShortcutButton("door_card", Qt::ALT | Qt::Key_F12))
    , printBtn(createShortcutButton("settings_scene_stay", Qt::ALT | Qt::Key_P))
    , closeBtn(createShortcutButton("close_label", {}))
{
    setRefreshEnable(true);
    setStyleClass(title, "title");
    setStyleClass(notice, "good");
    preBtn->setIcon(icon("up"));
    nextBtn->setIcon(icon("down"));
    setDefaultButton(okBtn);

    guestStep->stepName = GuestStep;
    guestStep->findRoomSwitch = [this](const auto &...document) { return findRoomSwitch(document...); };
    guestStep->isSaving = [this] { return !activeSave.expired(); };
    deposit->stepName = DepositStep;
    steps->setStepContent({guestStep, deposit});
    for (const auto *step : steps->stepContent())
        step->layout()->setContentsMargins(0, Theme::size(Theme::Gap), 0, 0);
    makeSummaries();

    // Right to left, so that Tab moves from the form to Save.
    Row buttons{noMargin, okBtn, cxlBtn, openMasterBtn, cardsBtn, printBtn, stretch};
    buttons->setDirection(QBoxLayout::RightToLeft);
    Row navigationButtons{noMargin, preBtn, nextBtn, stretch, closeBtn}; // this row has enough space for Close
    dgDetail->setRowColour([](const QVariant &line, const QColor &plain) {
        const bool isCheckedIn = value(line, "sta") == StaySta::IN_HOUSE && !value(line, "name").toString().isEmpty();
        return isCheckedIn ? Theme::colour(Theme::GreenPale) : plain;
    });
    dgDetail->setFixedWidth(Theme::size(441));
    Column{
        {Row{noMargin,
             Column{noMargin, {dgDetail, 1}, navigationButtons},
             {Column{noMargin, Row{noMargin, title, notice, stretch, guestStep->scanmodeBtnBar}, {steps, 1}, buttons},
              1}},
         1},
        summaries}
        .attachTo(this);

    connect(dgDetail, &Grid::rowsSelected, this, [this] {
        const auto row = dgDetail->selectedItem();
        if (row.isValid())
            goToLine(int(dgDetail->rows().indexOf(row)));
    });
    connect(dgDetail, &Grid::picked, this, [this] { steps->focusStep(Qt::TabFocusReason); });
    DoubleClickFilter::allowRepeatedClicks(preBtn);
    DoubleClickFilter::allowRepeatedClicks(nextBtn);
    connect(preBtn, &QPushButton::clicked, this, [this] { goToLine(currentLine() - 1); });
    connect(nextBtn, &QPushButton::clicked, this, [this] { goToLine(currentLine() + 1); });
    connect(okBtn, &QPushButton::clicked, this, [this] {
        FieldTable::submit(this, {this, [this] { save([this] { showNextRoom(); }); }});
    });
    connect(cxlBtn, &QPushButton::clicked, this, &MasterQuickClient::cancel);
    connect(openMasterBtn, &QPushButton::clicked, this, &MasterQuickClient::openMaster);
    connect(cardsBtn, &QPushButton::clicked, this, [this] {
        QList<Num> ids;
        for (const auto &line : std::as_const(resrvDetailList))
            ids << line.id;
        DoorCardMake::openForStays(ids);
    });
    connect(printBtn, &QPushButton::clicked, this, [this] {
        // If no guest is shown, this only reports a missing permission.
        if (currentLine() >= 0 || UserManager::checkAuth("bill!fo") != u"1")
            printRegistrationForm(*guest, guest.loaded());
    });
    connect(closeBtn, &QPushButton::clicked, this, [this] {
        confirmLeave({openContext(), [this] { container()->pop(); }});
    });
    for (const auto &[key, step] : {std::pair{Qt::Key_2, GuestStep}, {Qt::Key_4, DepositStep}})
        bindShortcut(this, Qt::ALT | key, [this, step = step] { steps->goToStep(step); });
    bindShortcut(this, Qt::ALT | Qt::Key_A,
                 [this] { steps->runInStep(GuestStep, [this] { guestStep->submitAndAddGuest(); }); });
    connect(steps, &StepContainer::stepSelected, this, [this](const QString &name) {
        for (auto *widget : std::initializer_list<QWidget *>{okBtn, cxlBtn, guestStep->scanmodeBtnBar})
            widget->setVisible(name == GuestStep);
        setDefaultButton(name == GuestStep ? okBtn : nullptr);
        showTitle();
        if (name == DepositStep)
            offerReservationDeposit();
    });
    // After a scan, focuses Save, so that Enter saves the guest. The next document can be scanned without a
    // focused field.
    connect(guestStep, &MasterQuickClieckStepContainer2::guestNamed, okBtn, [this] { okBtn->setFocus(); });
    connect(&room, &ShownStay::mergeRequested, this, [this](const FMasterDto &current, Prefer preference) {
        room.replace(StayDesk::mergeUserEdits(current, *room, room.loaded(), preference), current);
    });
    connect(&room, &ShownStay::replaced, this, [this] {
        // If the main guest was removed, the next guest has become the main guest, so the stay of this room
        // has another id.
        for (auto &line : resrvDetailList)
            if (!line.rmno.isEmpty() && line.rmno == room->masterBase.rmno)
                line.id = room->masterBase.id;
        guestStep->setPageValues();
        setText(okBtn, room->masterBase.sta == StaySta::RESERVED ? "check_in" : "save");
        showGuest(guestStep->shownGuest());
        room.fetchNotes();
    });
    connect(&guest, &ShownStay::replaced, deposit, &AdvanceReceipt::setPageValues);
    connect(&guest, &ShownStay::folioChanged, this, &MasterQuickClient::reload);
    connect(&guest, &ShownStay::messageRequested, notice, &QLabel::setText);
    steps->setSelected(GuestStep);
    room.replace({});
}

// Short versions of the five summaries of a stay.
void MasterQuickClient::makeSummaries()
{
    const std::tuple<QLatin1String, const char *, StaySummary *, int> panels[] = {
        {QLatin1String("ms1"), "live_info_1", roomSummary(guest, true), 205},
        {GuestStep, "live_user_info_2", new StayLines(guest, guestLines()), 223},
        {QLatin1String("ms3"), "market_sale_3", rateSummary(guest, true), 175},
        {DepositStep, "advance_info_4", new StepReciveMoney(guest, true), 220},
        {QLatin1String("ms5"), "other_info_5", new GuestNotes(guest), 133}};
    Row overview{noMargin};
    for (const auto &[name, caption, panel, share] : panels) {
        panel->stepName = name;
        panel->setTitle(caption);
        steps->addPanel(panel);
        overview->addWidget(panel, share);
        for (const auto signal : {&ShownStay::replaced, &ShownStay::changed})
            connect(&guest, signal, panel, &StaySummary::setPageValues);
    }
    overview.attachTo(summaries);
}

void MasterQuickClient::dealWithData(const QVariant &data)
{
    if (data.metaType() != QMetaType::fromType<QList<ResrvListDto>>())
        return;
    // If the user returns to the same rooms, keeps their state. opened() then shows the next one.
    const auto previousLines = std::exchange(resrvDetailList, data.value<QList<ResrvListDto>>());
    if (std::ranges::equal(resrvDetailList, previousLines, {}, &ResrvListDto::id, &ResrvListDto::id))
        return;
    guestStep->multiRoomBookers = multiRoomBookers(resrvDetailList);
    roomToReturnTo = {};
    previousStays = {};
    room.replace({});
    reservation = {};
}

QVariant MasterQuickClient::returnHistroyData() { return QVariant::fromValue(resrvDetailList); }

void MasterQuickClient::opened()
{
    EventLocator::listen(EventTypes::MASTER_QUICK_REFRESH_DETAIL_LIST, openContext(), [this] { reload(); });
    EventLocator::listen(EventTypes::MASTER_QUICK_CURRENT_DTO_CHANGED, openContext(),
                         [this](const std::optional<FMasterDto> &shown) { showGuest(shown.value_or(FMasterDto())); });
    notice->clear();
    steps->setSelected(GuestStep);
    showLines(resrvDetailList);
    const int shown = std::max(0, currentLine()), next = nextWaitingLine(shown);
    load(next < resrvDetailList.size() ? next : shown);
    reload();
}

void MasterQuickClient::refresh()
{
    confirmLeave({openContext(), [this] {
                      load(std::max(0, currentLine()));
                      reload();
                  }});
}

void MasterQuickClient::reload()
{
    QStringList ids;
    for (const auto &line : std::as_const(resrvDetailList))
        ids << line.id.toString();
    const IgnoreFailures background;
    FMasterFacadeService::listDetailResrvListDtoForMasterQuick(
        {}, ids, {openContext(), latestLines([this](const QList<ResrvListDto> &lines) { showLines(lines); })});
}

void MasterQuickClient::showLines(const QList<ResrvListDto> &lines)
{
    resrvDetailList = lines;
    summaries->setHidden(lines.isEmpty());
    steps->setEnabled(!lines.isEmpty());
    for (auto *button : {preBtn, nextBtn, okBtn, cxlBtn, openMasterBtn, cardsBtn})
        setLocked(button, "empty", lines.isEmpty());
    if (lines.isEmpty())
        title->setText(Language::text("quick_pick_rooms"));
    const QSignalBlocker quiet(dgDetail);
    dgDetail->setRows(lines);
    const int shownLine = currentLine();
    dgDetail->select(shownLine < 0 ? QVariant() : QVariant::fromValue(lines[shownLine]));
}

int MasterQuickClient::indexOfStay(Num stay) const
{
    const auto found = std::find_if(resrvDetailList.begin(), resrvDetailList.end(),
                                    [stay](const ResrvListDto &line) { return line.id == stay; });
    return found == resrvDetailList.end() ? -1 : int(found - resrvDetailList.begin());
}

int MasterQuickClient::nextWaitingLine(int line) const
{
    const auto next = std::find_if_not(resrvDetailList.begin() + line, resrvDetailList.end(), hasGuests);
    return int(next - resrvDetailList.begin());
}

void MasterQuickClient::goToLine(int next)
{
    if (next == currentLine())
        return;
    if (next < 0 || next >= resrvDetailList.size())
        return void(TheAlert::show(Language::text(next < 0 ? "yet_is_first" : "yet_is_last")));
    confirmLeave({openContext(), [this, next] {
                      notice->clear(); // the notice was about the previous room
                      roomToReturnTo = {};
                      load(next);
                  }});
    showLines(resrvDetailList); // keeps the current room selected until another one is loaded
}

std::function<void()> MasterQuickClient::findRoomSwitch(const ScannedGuest &document, const QString &stayAtScan)
{
    using Guest = const MasterGuest &;
    const auto hasSameIdNo = [&](Guest guest) { return !document.idNo.isEmpty() && guest.idNo == document.idNo; };
    const auto hasSameName = [&](Guest guest) { return MasterUtil::isSameGuest(guest, document); };
    const auto hasSimilarName = [&](Guest guest) { return MasterUtil::isPartialName(guest, document); };
    const auto findRooms = [this](const QString &sta, const auto &matches) {
        const auto matchesWithoutDocument = [&](Guest guest) { return guest.idNo.isEmpty() && matches(guest); };
        QList<Num> rooms;
        for (const auto &line : std::as_const(resrvDetailList)) {
            FMasterDto reservedStay;
            reservedStay.masterGuest.name = line.name;
            if (line.sta == sta &&
                hasGuestMatching(sta == StaySta::RESERVED ? reservedStay : previousStays.value(line.rmno),
                                 matchesWithoutDocument))
                rooms << line.id;
        }
        return rooms;
    };
    const bool isInShownRoom = hasGuestMatching(*room, hasSameName);
    const bool isWaiting = !room.isChanged() && !hasGuests(resrvDetailList.value(currentLine()));
    if (hasGuestMatching(*room, hasSameIdNo) || (isInShownRoom && !isWaiting))
        return {};
    // First looks for a guest who was already checked in. Such a guest may scan the document only after the save,
    // when the next room is shown, perhaps with a guest of the same name.
    auto rooms = findRooms(StaySta::IN_HOUSE, hasSameName);
    if (rooms.isEmpty() && isInShownRoom)
        return {};
    if (rooms.isEmpty())
        rooms = findRooms(StaySta::RESERVED, hasSameName);
    // Similar names only count if no guest has arrived in the shown room. Otherwise, the person may be sharing
    // this room.
    if (rooms.isEmpty() && isWaiting && !hasGuestMatching(*room, hasSimilarName))
        rooms = findRooms(StaySta::IN_HOUSE, hasSimilarName) + findRooms(StaySta::RESERVED, hasSimilarName);
    if (rooms.isEmpty() && !stayAtScan.isEmpty())
        rooms << stayAtScan.toDouble();
    if (rooms.size() != 1 || rooms.first() == room->masterBase.id)
        return {};
    return [this, document, id = rooms.first()] {
        // A save may store this lambda for a long time. The token that delays key presses is shared, so that
        // it can be released earlier.
        const auto keysWait = std::make_shared<std::shared_ptr<void>>(TypeAhead::pauseInput(this));
        confirmLeave(
            {openContext(), [=, this] {
                 if (!(roomToReturnTo > 0))
                     roomToReturnTo = room->masterBase.id;
                 inputPause = std::exchange(*keysWait, nullptr);
                 load(indexOfStay(id), {openContext(), [this, document] { guestStep->readDocument(document); }});
             }});
    };
}

void MasterQuickClient::load(int next, const Callback<> &proceed)
{
    const auto line = resrvDetailList.value(next);
    if (!(line.id > 0))
        return inputPause.reset();
    StayDesk::load(line.id, false, {openContext(), latest([this, proceed](const std::optional<FMasterDto> &stay) {
                                        const auto keysWait = std::exchange(inputPause, nullptr);
                                        if (!stay)
                                            return void(TheAlert::show(Language::text("data_error")));
                                        showStay(*stay);
                                        proceed();
                                    })},
                   {openContext(), [this](const Fault &fault) {
                        inputPause.reset();
                        MivoUtil::showFaultMessage(fault);
                    }});
}

void MasterQuickClient::showStay(const FMasterDto &stay)
{
    previousStays[room->masterBase.rmno] = room.loaded();
    room.replace(stay);
    showLines(resrvDetailList);
    if (!hasGuests(resrvDetailList.value(currentLine()))) // no guest has arrived who could pay
        steps->setSelected(GuestStep);
    if (steps->selectedStepName() == GuestStep) {
        guestStep->focusNameField();
    } else {
        steps->focusStep(Qt::TabFocusReason);
        TypeAhead::protectPaymentForm(deposit); // earlier keys were meant for the previous room
    }
}

void MasterQuickClient::showGuest(const FMasterDto &newGuest)
{
    if (guest->serialVersionUID != newGuest.serialVersionUID)
        guest.replace(newGuest);
    else
        *guest = newGuest;
    guest.notifyEdited();
    showTitle();
}

void MasterQuickClient::showTitle()
{
    auto text = guest->displayName();
    if (StayDesk::isReadOnly(*guest))
        text += u' ' + Language::text("yet_delete");
    text = text.trimmed();
    const bool isDepositStep = steps->selectedStepName() == DepositStep && !text.isEmpty();
    title->setText(isDepositStep ? LanguageUtil::getMessage(Language::text("quick_deposit_of"), text) : text);
}

void MasterQuickClient::confirmLeave(const Callback<> &proceed)
{
    const auto leave = [this, proceed] { // a document that is still being read belongs to this room
        guestStep->runWhenScansDone({openContext(), [this, proceed, keysWait = TypeAhead::pauseInput(this)] {
                                         confirmUnsavedGuests(proceed);
                                     }});
    };
    if (const auto warning = deposit->unfinishedInputText(); !warning.isEmpty())
        TheAlert::confirm(warning + u'\n' + Language::text("leave_anyway"), {openContext(), leave});
    else
        leave();
}

void MasterQuickClient::confirmUnsavedGuests(const Callback<> &proceed)
{
    guestStep->getPageValues();
    if (!room.isChanged())
        return proceed();
    TheAlert::show(Language::text("now_inlive_info_yet_modify_save"), Language::infoAlert(),
                   TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr,
                   {openContext(),
                    [this, proceed](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            save([this, proceed] {
                                reload(); // shows the names of the saved guests
                                proceed();
                            });
                        else if (pressed == TheAlert::NO)
                            proceed();
                    }},
                   {.defaultButtonFlag = TheAlert::YES});
}

void MasterQuickClient::save(const std::function<void()> &then, bool isConfirmed)
{
    if (Popup::covers(this)) // the last edit has opened a question
        return;
    const auto keysWait = TypeAhead::pauseInput(this);
    activeSave = keysWait;
    guestStep->confirm(
        {openContext(), latestConfirmation([this, then, isConfirmed, keysWait] {
             guestStep->getPageValues();
             if (!room.isChanged() && room->masterBase.sta != StaySta::RESERVED) {
                 guestStep->focusNameField();
                 const auto warning = deposit->unfinishedInputText();
                 return showToast(warning.isEmpty() ? Language::text("no_find_any_modify") : warning);
             }
             if (!guestStep->validate())
                 return;
             // If the form still contains the booker and no document was scanned, asks before the check-in.
             // Otherwise, the booker could be checked in by mistake, for example because a document couldn't be read.
             const bool isStillBooker =
                 room->masterBase.sta == StaySta::RESERVED && room->masterGuest.name == room.loaded().masterGuest.name;
             const bool lacksDocument =
                 isStillBooker && (room->masterGuest.idNo.isEmpty() || guestStep->isMainGuestReplaceable());
             // Starts again, because another document may have been scanned.
             const auto saveConfirmed = [this, then, keysWait] {
                 guestStep->keepNamedGuests();
                 save(then, true);
             };
             if (lacksDocument && !isConfirmed)
                 return void(TheAlert::confirmDefaultNo(
                     LanguageUtil::getMessage(Language::text("no_document_check_in"), room->displayName()),
                     {openContext(), saveConfirmed}));
             inputPause = keysWait;
             confirmAndSend(then);
         })});
}

void MasterQuickClient::confirmAndSend(const std::function<void()> &then)
{
    const auto &base = room.loaded().masterBase;
    const auto keysWait = std::exchange(inputPause, nullptr); // released if this room isn't saved
    if (const auto refusalReason = earlyCheckInRefusalReason(room.loaded()); !refusalReason.isEmpty())
        return void(TheAlert::show(Language::text(refusalReason)));
    const Callback<> proceed{openContext(), latestConfirmation([this, then, keysWait] {
                                 inputPause = keysWait;
                                 sendConfirmed(then);
                             })};
    if (base.sta == StaySta::RESERVED)
        return confirmEarlyArrival(base.arr, proceed);
    // The room was given to a guest whose name wasn't entered then. This guest may have a reservation for another
    // room.
    if (!(base.rsvId.orZero() > 0) && room.loaded().masterGuest.name.isEmpty())
        return confirmWalkInDespiteReservation(*room, proceed, {openContext(), [this] {
                                                                    room.replace(room.loaded());
                                                                    NamelessRooms::showNotice(*room);
                                                                }});
    proceed();
}

void MasterQuickClient::sendConfirmed(const std::function<void()> &then)
{
    MasterUtil::prepareData(*room);
    setSaving(true);
    auto loaded = room.loaded();
    const bool isReserved = loaded.masterBase.sta == StaySta::RESERVED;
    if (isReserved) {
        // An empty `loaded` triggers the follow-ups of a check-in now. The deposit is requested at the end.
        loaded = {};
        loaded.masterBase.extraFlag = room->masterBase.extraFlag;
    }
    auto *save = new StaySave(*room, loaded);
    save->followUp.isUserBusy = true;
    save->followUp.isBatch = resrvDetailList.size() > 1;
    save->followUp.documents = guestStep->documents();
    save->sendRequest = [stay = *room, loaded = room.loaded(),
                         block = resrvDetailList.value(currentLine()).masterRsvSrcId](const Callback<FMasterDto> &saved,
                                                                                      const Callback<Fault> &failed) {
        if (stay.isNew())
            return StayDesk::saveGuests(stay, loaded, block, saved, failed);
        const auto proceed = [=](const FMasterDto &merged, const FMasterDto &current) {
            StayDesk::saveGuests(merged, current, block, saved, failed);
        };
        mergeWithServer(stay, loaded, {UserManager::sessionContext(), proceed}, failed);
    };
    const auto isShown = room.makeStillShownCheck(this);
    const auto handleNotSaved = [this] {
        setSaving(false);
        inputPause.reset();
    };
    connect(save, &StaySave::declined, this, handleNotSaved);
    connect(save, &StaySave::failed, this, [this, handleNotSaved, isShown](const Fault &fault) {
        handleNotSaved();
        reload(); // another user may have changed the room
        if (fault.isReported && isShown())
            room.reload({}, Prefer::Theirs);
    });
    connect(save, &StaySave::saved, this,
            [this, id = room->masterBase.id, then, isShown, isReserved](const FMasterDto &answer) {
                setSaving(false);
                guestStep->handleSaved(answer);
                if (!isShown())
                    return;
                // The list may have been reloaded meanwhile.
                if (const int index = indexOfStay(id); index >= 0) {
                    resrvDetailList[index].id = answer.masterBase.id;
                    resrvDetailList[index].sta = answer.masterBase.sta;
                    resrvDetailList[index].name = answer.masterGuest.name;
                }
                if (isReserved)
                    reservation = answer.masterBase.rsvId;
                room.replace(answer);
                notice->setText(LanguageUtil::getMessage(Language::text("stay_checked_in"), room->displayName()));
                then();
            });
    save->followUp.onServerChange = {this, [this](Num id, const auto &change) { room.applyServerChange(id, change); }};
    save->start();
}

void MasterQuickClient::setSaving(bool isOn)
{
    // Moves the focus first, because a disabled button would pass it to another one, which the next Enter would
    // press.
    for (auto *button : {okBtn, cxlBtn}) {
        if (isOn && button->hasFocus())
            steps->focusStep(Qt::PopupFocusReason);
        setLocked(button, "saving", isOn);
    }
}

void MasterQuickClient::showNextRoom()
{
    const int returnLine = indexOfStay(std::exchange(roomToReturnTo, {}));
    const int next = nextWaitingLine(returnLine < 0 ? currentLine() + 1 : returnLine);
    const bool isLast = next >= resrvDetailList.size();
    if (isLast)
        steps->setSelected(DepositStep);
    // Deposits start with the first room whose guests have arrived.
    const auto first = std::find_if(resrvDetailList.cbegin(), resrvDetailList.cend(), hasGuests);
    load(isLast ? int(first - resrvDetailList.cbegin()) : next);
    reload();
}

void MasterQuickClient::cancel()
{
    latestConfirmation.discardPending();
    room.replace(room.loaded());
    steps->setSelected(DepositStep);
    reload();
}

void MasterQuickClient::offerReservationDeposit()
{
    if (const auto id = std::exchange(reservation, {}); id > 0)
        StayDesk::load(id, false,
                       {openContext(),
                        [this](const std::optional<FMasterDto> &current) {
                            if (current)
                                offerDepositTransfer(*current, "vad_if_together",
                                                     {openContext(), [this] { Q_EMIT guest.folioChanged(); }});
                        }},
                       showFault(openContext()));
}

void MasterQuickClient::openMaster()
{
    const auto id = (guest->isNew() ? *room : *guest).masterBase.id;
    if (id > 0)
        confirmLeave({openContext(), [this, id] {
                          container()->pop();
                          openStay(id, OpenStay::InHouse);
                      }});
}
