/*
 * Lets the desk enter the main guest of a stay and the sharers, one at a time, in a single form
 * that serves whichever guest is at index shown. What is typed reaches the stay through
 * getPageValues, so that must run before another guest is put into the form. Names, scanned
 * documents, cards and identity numbers bring answers later, when another guest may be in view.
 * Such answers carry a copy of the guest they were asked for, and stillHere finds that guest again
 * before change writes anything. Validation walks over the main guest and the sharers and stops at
 * the first fault.
 */
#include "screens/checkin/guest_step.h"

#include "app/rights.h"
#include "app/window/module_area.h"
#include "base/language.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/guest_service.h"
#include "hotel/guest/name_split.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/stay/stay_service.h"
#include "hotel/system/constants.h"
#include "hotel/system/event_types.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "screens/checkin/document_scanner.h"
#include "screens/checkin/guest_form.h"
#include "screens/checkin/identity_check.h"
#include "screens/checkin/member_card_reader.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/sex_button_bar.h"
#include "ui/forms/form.h"
#include "ui/forms/layout.h"
#include "ui/forms/shortcut.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"

// The members are initialised in the order the class declares them, so nameinput exists by the
// time GuestForm receives it. Moving form above it in the header would hand over an unset pointer.
MasterStepContainer2::MasterStepContainer2(ShownStay &stay)
    : StayStep(stay)
    , nameinput(new SuggestDataInput(
          SuggestScanNamePanel,
          [this](const QString &typed, const SuggestAnswer &answer) { searchName(typed, answer); }))
    , form(new GuestForm(nameinput))
    , btnbar(new ButtonBar({}, 60))
    , addBtn(new QPushButton(icon("add"), {}))
    , subBtn(new QPushButton(icon("delete"), {}))
    , btn_addvip(new QPushButton(icon("member"), {}))
    , btn_guest_file(new QPushButton(icon("guest"), {}))
    , warnBtn(new DocumentScanner)
    , memReadCard(new MemberCardReader)
    , identity(new IdentityCheck(stay))
{
    // The check is no widget in the layout below, so it needs the step as its parent to be deleted
    // together with it.
    identity->setParent(this);
    nameinput->showWhenFocusIn = false;
    setPlaceholder(nameinput->textInput, "guest_unnamed");
    setText(addBtn, "add_one_house");
    showKey(addBtn, Qt::ALT | Qt::Key_A);
    setTip(subBtn, "delete_label");
    setTip(btn_addvip, "dev_vip");
    setTip(btn_guest_file, "guest_file_model");
    connect(btn_addvip, &QPushButton::clicked, this, &MasterStepContainer2::applyForCard);
    connect(btn_guest_file, &QPushButton::clicked, this, &MasterStepContainer2::openProfile);
    Column{Row{btnbar, addBtn, subBtn, stretch, form->moreBtn, btn_guest_file, btn_addvip, memReadCard, warnBtn}, form,
           stretch}
        .attachTo(this);

    // At this point shown still holds the old index, so the form is written back to the guest
    // being left. With the two calls swapped, show would overwrite what was typed.
    connect(btnbar, &ButtonBar::changed, this, [this](int index) {
        getPageValues();
        show(index);
    });
    connect(addBtn, &QPushButton::clicked, this, &MasterStepContainer2::addGuest);
    connect(subBtn, &QPushButton::clicked, this, &MasterStepContainer2::removeGuest);
    connect(nameinput, &DropField::changed, this, &MasterStepContainer2::nameLeft);
    connect(static_cast<QLineEdit *>(form->control("idNo")), &QLineEdit::editingFinished, this,
            &MasterStepContainer2::idNoLeft);
    connect(static_cast<QLineEdit *>(form->control("masterBase.memberNo")), &QLineEdit::editingFinished, this, [this] {
        // Readers of identity cards go on typing after the field is left.
        if (LocalDBUtil::getSysOptionByCatalogItem("member", "provider") == u"IDCARD")
            QTimer::singleShot(1000, whileOpen(), [this] { cardLeft(); });
        else
            cardLeft();
    });
    connect(static_cast<DropField *>(form->control("nation")), &DropField::changed, this,
            &MasterStepContainer2::takeLanguage);

    // Each offer replaces the list before. It goes into the suggestions at once only while no name
    // is typed; searchName hands out the same list whenever the text is empty again.
    connect(warnBtn, &DocumentScanner::offered, this, [this](const QList<ScannedGuest> &guests) {
        onScanner.clear();
        for (const auto &guest : guests)
            onScanner.append(MasterUtil::asRow(guest));
        if (nameinput->text().isEmpty())
            nameinput->setSuggestDatas(onScanner);
    });
    connect(warnBtn, &DocumentScanner::scanned, this,
            [this](const ScannedGuest &document) { become(MasterUtil::asRow(document)); });
    // Keeps a copy of the guest as typed at the click, since guest() means somebody else as soon
    // as another number is chosen in the bar.
    connect(memReadCard, &QPushButton::clicked, this, [this] {
        getPageValues();
        cardOf = guest();
    });
    connect(memReadCard, &MemberCardReader::cardRead, this, &MasterStepContainer2::cardRead);
    // The answer may be late. The cursor moves only if the field still holds the number that was
    // asked about, so nobody is pulled away from a corrected number or another guest.
    connect(identity, &IdentityCheck::declined, this, [this](const FMasterDto &asked) {
        auto *idNoInput = static_cast<QLineEdit *>(form->control("idNo"));
        if (form->text("idNo") != asked.masterGuest.idNo)
            return;
        idNoInput->setFocus();
        idNoInput->selectAll();
    });
    connect(identity, &IdentityCheck::memberFound, this,
            [this](const FMasterDto &asked, const VipGuestInfoDto &member, bool hasDocument) {
                if (hasNumberStill(asked))
                    takeMember(asked, member, true, hasDocument);
            });
    connect(identity, &IdentityCheck::severalMembersFound, this, [this](const FMasterDto &asked) {
        if (hasNumberStill(asked))
            findMember(asked, asked.masterGuest.idNo);
    });
    // Compares with the field and not with the record, because the remark is put on the visible
    // control and would otherwise stand beside another number.
    connect(identity, &IdentityCheck::impossible, this, [this](const FMasterDto &asked) {
        if (form->text("idNo") == asked.masterGuest.idNo)
            remark(form->control("idNo"), Language::text("card_no_exception"));
    });
    connect(identity, &IdentityCheck::found, this,
            [this](const FMasterDto &asked, GuestSource source, const QVariant &known, bool hasDocument) {
                if (!hasNumberStill(asked))
                    return;
                change(asked, [&](FMasterDto &guest) {
                    auto told = known;
                    // The region is passed on only while the street is empty or still equals the
                    // region an earlier number told. A street typed by hand differs from region,
                    // so divisionDescript is taken out of the copied map before takeKnown sees it.
                    if (source == GuestSource::IdNumber) {
                        // An address that was typed says more than the region.
                        auto holder = known.toMap();
                        if (const auto &street = guest.masterGuest.street; street.isEmpty() || street == region)
                            region = holder.value("divisionDescript").toString();
                        else
                            holder.remove("divisionDescript");
                        told = holder;
                    }
                    MasterUtil::takeKnown(guest, asked, source, told, hasDocument);
                });
                complete();
            });
    followLanguage(this, [this] { form->acceptFields(); });
}

// Index 0 is the stay record itself, and higher ones are sharers moved by one: index 2 is
// masterLiveList[1]. The index isn't checked, so it must lie between 0 and the number of sharers.
// The reference doesn't outlast a change of the list.
FMasterDto &MasterStepContainer2::guestAt(int index) { return index == 0 ? *stay : stay->masterLiveList[index - 1]; }

void MasterStepContainer2::setPageValues()
{
    auto *sexinput = static_cast<SexButtonBar *>(form->control("sex"));
    sexinput->setRows(SuggestDatas(LocalDBUtil::getCodeBaseByParentCode("sex")).rows);
    // One of them is always chosen.
    sexinput->setCode(stay->masterGuest.sex);
    // The bar picks a code of its own when the record has none. For a new stay that choice is
    // written back, so the record agrees with what is shown even if nobody touches the bar.
    if (stay->isNew() && stay->masterGuest.sex.isEmpty())
        stay.learn([sexinput](FMasterDto &stay) { stay.masterGuest.sex = sexinput->code(); });
    showGuests();
    show(0);
}

// Brings the number bar and the delete button in line with the list, but leaves the form alone.
// Two sharers give the buttons 1, 2 and 3; a guest alone gets neither bar nor delete button.
void MasterStepContainer2::showGuests()
{
    const int guests = int(stay->masterLiveList.size()) + 1;
    QStringList numbers;
    for (int i = 1; i <= guests; ++i)
        numbers.append(QString::number(i));
    btnbar->setTexts(numbers);
    btnbar->setSelectedIndex(shown);
    btnbar->setVisible(guests > 1);
    subBtn->setVisible(guests > 1);
}

// Overwrites the form without reading it, so callers take the typed values first if they matter.
// It also sets oldIdNo to the number of this guest, so that idNoLeft doesn't start a new inquiry
// when the field is left unchanged.
void MasterStepContainer2::show(int index)
{
    shown = index;
    btnbar->setSelectedIndex(index);
    form->show(guest());
    oldIdNo = guest().masterGuest.idNo;
    btn_guest_file->setVisible(guest().masterGuest.profileId.orZero() > 0 &&
                               Views::hasClient(StaticConst::CLIENT_GUEST_DETAIL));
}

// Writes to the guest at shown, so shown must not move before this has run.
void MasterStepContainer2::getPageValues() { form->take(guest()); }

FMasterDto *MasterStepContainer2::stillHere(const FMasterDto &asked)
{
    // The form is taken first, so the comparison and any change that follows work on what is typed
    // right now. A new guest is matched by serialVersionUID alone; for a saved one the id must
    // agree too. The pointer leads into the stay and is good only until its list changes.
    getPageValues();
    for (int i = 0; i <= stay->masterLiveList.size(); ++i)
        if (auto &guest = guestAt(i); guest.serialVersionUID == asked.serialVersionUID &&
                                      (asked.isNew() || guest.masterBase.id == asked.masterBase.id))
            return &guest;
    return nullptr;
}

bool MasterStepContainer2::hasNumberStill(const FMasterDto &asked)
{
    const auto *guest = stillHere(asked);
    return guest && guest->masterGuest.idNo == asked.masterGuest.idNo;
}

bool MasterStepContainer2::change(const FMasterDto &asked, const std::function<void(FMasterDto &)> &change)
{
    auto *found = stillHere(asked);
    if (!found)
        return false;
    // Remembered before the change runs, as it is the only way to tell afterwards whether the
    // answer brought another number.
    const auto idNo = found->masterGuest.idNo;
    change(*found);
    form->show(guest());
    stay.edited();
    // A number that came with a member is looked at like one that was typed.
    if (found->masterGuest.idNo != idNo) {
        // oldIdNo belongs to the field in the form. It follows only if the changed guest is the
        // one shown; for another guest, show sets it once that guest is turned to.
        if (found == &guest())
            oldIdNo = found->masterGuest.idNo;
        identity->askOtherStays(*found);
    }
    return true;
}

void MasterStepContainer2::opened()
{
    stay->selectedStepName = stepName;
    form->show(guest());
    // The buttons follow the locks as they are at opening. addGuest and become ask for the locks
    // again, because a shortcut or the scanner can reach them without these buttons.
    const StayLocks locks(*stay);
    form->lock(locks);
    for (QPushButton *button : {addBtn, subBtn, static_cast<QPushButton *>(warnBtn)})
        button->setEnabled(!locks.all);
    memReadCard->setEnabled(!locks.all && !locks.card);
    takeLanguage();
    warnBtn->open(whileOpen());
    memReadCard->open(whileOpen());
    EventLocator::listen(EventTypes::MAINVIPSEL, whileOpen(), [this](const QString &action, const QVariant &card) {
        getPageValues();
        takeCard(guest(), action, card);
    });
    EventLocator::listen(EventTypes::REGISTSUCCESS, whileOpen(), [this](const QVariantMap &made) {
        getPageValues();
        cardMade(guest(), value(made["CardBase"], "cardNo").toString());
    });
    EventLocator::listen(EventTypes::VIP_NO_CHANGE_WECHAT, whileOpen(), [this](const QString &cardNo, Num id) {
        getPageValues();
        // With an id the card belongs to that guest of the stay, who may be a sharer; without one
        // the main guest is meant. An id that isn't found here is ignored.
        const auto *linked = id.isSet() ? StayDesk::guestOf(*stay, id) : &*stay;
        if (linked)
            cardMade(*linked, cardNo);
    });
    const auto mode = LocalDBUtil::getSysOptionByCatalogItem("member", "interface_mod");
    btn_addvip->setVisible(mode == u"SHVQ" || mode == u"SIEBEL");
    nameinput->setFocus(Qt::TabFocusReason);
}

void MasterStepContainer2::closed()
{
    StayStep::closed();
    form->acceptFields();
    form->showMore(false);
}

void MasterStepContainer2::addGuest()
{
    if (StayLocks(*stay).all)
        return;
    if (stay->masterLiveList.size() >= MasterUtil::mostSharers) {
        TheAlert::show(Language::text("one_house_beyong_man_num"));
        return;
    }
    getPageValues();
    // After the append the size of the list is the index of the new sharer. With one sharer
    // before, it grows to 2, and turnTo(2) shows masterLiveList[1].
    stay->masterLiveList.append(StayDesk::newSharer(*stay));
    turnTo(int(stay->masterLiveList.size()));
}

// Somebody has to remain, so nothing happens without sharers, and the main guest of the room is
// refused. The index is fixed when the question is put. A guest who was never saved is dropped
// from the list here; a saved one is first deleted by the service, and removed finishes the work.
void MasterStepContainer2::removeGuest()
{
    if (stay->masterLiveList.isEmpty())
        return;
    getPageValues();
    if (guest().isRoomMain()) {
        TheAlert::show(Language::text("main_guest_not_delete"));
        return;
    }
    const auto remove = [this, index = shown] {
        auto gone = guestAt(index);
        if (!gone.isNew()) {
            // As the police know the guest, whatever was typed since.
            auto loaded = stay.loaded();
            if (const auto *known = StayDesk::guestOf(loaded, gone.masterBase.id))
                gone = *known;
            FMasterFacadeService::deleteMaster({}, gone.masterBase.id,
                                               {this, [this, gone](const FMasterDto &left) { removed(gone, left); }});
            return;
        }
        warnBtn->forget(gone.masterGuest.idNo);
        if (index == 0) {
            // The next one takes the main guest's place.
            const auto next = stay->masterLiveList.first();
            // The stay record can't be dropped, since it carries the list of sharers. So the
            // person and the three member fields of the first sharer are copied into it, and that
            // sharer's own entry goes below.
            stay->masterGuest = next.masterGuest;
            for (const auto *name : {"masterBase.memberNo", "masterBase.innerCardId", "masterBase.amenities"})
                MasterUtil::setGuestField(*stay, name, MasterUtil::guestField(next, name));
        }
        // For index 0 this drops entry 0, the sharer who has just moved up, and shows guest 0. For
        // index 2 it drops masterLiveList[1] and shows guest 1, the one before.
        stay->masterLiveList.removeAt(qMax(0, index - 1));
        turnTo(qMax(0, index - 1));
    };
    const auto name = guest().masterGuest.name;
    TheAlert::ask(LanguageUtil::getMessage(Language::text("ok_delete_one_house_msg"),
                                           name.isEmpty() ? Language::text("guest_unnamed") : name),
                  {whileOpen(), remove});
}

void MasterStepContainer2::removed(const FMasterDto &gone, const FMasterDto &left)
{
    if (LocalDBUtil::getSysOptionByCatalogItem("interface", "send_to_police") == u"T")
        MasterUtil::sendDataToPolice(gone, MasterUtil::CHECK_OUT, false);
    warnBtn->forget(gone.masterGuest.idNo);
    // By the time the service answers, the screen may hold another stay. The notice to the police
    // and the forgetting of the document are due anyway; the rest is only for a stay that still
    // has this guest.
    if (!StayDesk::guestOf(*stay, gone.masterBase.id))
        return;
    getPageValues();
    // Reset before the list gets shorter, as the old index could then point past its end.
    shown = 0;
    // The answer replaces the whole record if nothing else was changed, or if the main guest left
    // and the record now stands for someone else. Otherwise only the sharer with this id is taken
    // out.
    if (!stay.isChanged() || stay->masterBase.id == gone.masterBase.id)
        stay.replace(left);
    else // What else was typed stays.
        stay.learn([id = gone.masterBase.id](FMasterDto &stay) {
            stay.masterLiveList.removeIf([id](const FMasterDto &sharer) { return sharer.masterBase.id == id; });
        });
    turnTo(0);
}

void MasterStepContainer2::turnTo(int index)
{
    // Set before showGuests, which selects the button by it. The form isn't read here, so callers
    // must have taken it already, while shown still matched.
    shown = index;
    showGuests();
    form->showMore(false);
    show(index);
    nameinput->setFocus();
    stay.edited();
}

QHash<QString, ScannedGuest> MasterStepContainer2::documents(const FMasterDto &stay) const
{
    QHash<QString, ScannedGuest> documents;
    // Works on the stay passed in, which need not be the one on the screen. Guests without a
    // scanned document are left out, and the identity number is the key.
    for (const auto &guest : QList<FMasterDto>{stay} + stay.masterLiveList)
        if (const auto *document = warnBtn->document(guest.masterGuest.idNo))
            documents.insert(guest.masterGuest.idNo, *document);
    return documents;
}

void MasterStepContainer2::forgetDocuments(const FMasterDto &saved)
{
    for (const auto &guest : QList<FMasterDto>{saved} + saved.masterLiveList) {
        warnBtn->forget(guest.masterGuest.idNo);
        identity->forget(guest.masterGuest.idNo);
    }
}

// A name that is being typed finds those who were here before.
void MasterStepContainer2::searchName(const QString &typed, const SuggestAnswer &answer)
{
    if (typed.isEmpty())
        return answer(onScanner);
    // One letter would match too many guests, so it gets an empty list without a call. The service
    // is asked from the second character on.
    if (typed.size() == 1)
        return answer({});
    GuestInfoFacadeService::findByGuestSearchDtoMIVO(GuestSearchDto::of(typed.trimmed()), answer);
}

void MasterStepContainer2::nameLeft()
{
    // Another person may have the same name: only who was picked from the list is meant.
    const auto chosen = nameinput->panel()->isTouched() ? nameinput->selectedItem() : QVariant();
    // Text that was merely typed changes nothing but the Latin name; the person and the number
    // stay as they are.
    if (!chosen.isValid())
        return splitName();
    become(chosen);
}

void MasterStepContainer2::become(const QVariant &chosen)
{
    if (StayLocks(*stay).all)
        return;
    const auto idNo = value(chosen, "idNo").toString();
    getPageValues();
    MasterUtil::forgetOther(guest(), idNo);
    MasterUtil::takeKnown(guest(), guest(), GuestSource::Chosen, chosen, false);
    // The form has to show the new person before splitName, which reads the form back into the
    // guest and would restore the former values. Showing also moves oldIdNo to the new number, so
    // idNoLeft won't repeat the inquiries that are made here.
    show(shown);
    takeLanguage();
    stay.edited();
    splitName();
    warnBtn->askPhoto(idNo);
    identity->askValidity(guest());
    identity->ask(guest(), true);
}

// What follows from an answer that filled the guest.
void MasterStepContainer2::complete()
{
    if (guest().masterGuest.name2.isEmpty())
        splitName();
    takeLanguage();
}

// The Latin name that goes with the name.
void MasterStepContainer2::splitName()
{
    getPageValues();
    // The answer can come after more typing. It is used only if both the name and the Latin name
    // are still those that were asked with, so a Latin name typed meanwhile wins. An empty name
    // clears the Latin one without asking.
    const auto take = [this, asked = guest()](const QString &latin) {
        change(asked, [&](FMasterDto &guest) {
            if (guest.masterGuest.name == asked.masterGuest.name && guest.masterGuest.name2 == asked.masterGuest.name2)
                guest.masterGuest.name2 = latin;
        });
    };
    if (guest().masterGuest.name.isEmpty())
        return take({});
    NameSplitUtil::splitName(guest().masterGuest.name,
                             {this, [take](const TextInputEvent &name) { take(name.name2().trimmed().left(60)); }});
}

void MasterStepContainer2::idNoLeft()
{
    getPageValues();
    identity->askValidity(guest());
    auto &person = guest().masterGuest;
    // Leaving the field without a change ends here, after the validity was asked for. A new number
    // is noted first, then what followed from the old one is dropped. An empty number also unlinks
    // the profile and asks nothing more.
    if (person.idNo == oldIdNo)
        return;
    oldIdNo = person.idNo;
    person.division = QString(); // follows from the number
    if (person.idNo.isEmpty()) {
        person.profileId = 0;
        return;
    }
    // The birthday is overwritten only if the number yields a real date. The form is filled again,
    // or the next getPageValues would bring back the old date.
    if (const auto born = MasterUtil::birthOf(person); born.isValid()) {
        person.birth = born.startOfDay();
        form->show(guest());
    }
    identity->ask(guest(), false);
}

// A country brings its language, unless another one was chosen.
void MasterStepContainer2::takeLanguage()
{
    // Only for new guests, and only while the field is empty or holds what the last country
    // brought. If a country brought EN and the field still says EN, the next country may replace
    // it; FR chosen by hand stays.
    const auto language = form->text("language");
    if (!guest().isNew() || (!language.isEmpty() && language != countryLanguage))
        return;
    const auto country = static_cast<SuggestDataInput *>(form->control("nation"))->selectedItem();
    countryLanguage = value(country, "language").toString();
    static_cast<SuggestDataInput *>(form->control("language"))->setText(countryLanguage);
}

bool MasterStepContainer2::validate()
{
    form->acceptFields();
    for (int i = 0; i <= stay->masterLiveList.size(); ++i) {
        // The guest's own data come first; the answers about the number are consulted only if no
        // fault was found there.
        auto fault = MasterUtil::faultOf(guestAt(i));
        if (!fault.field && identity->isRefused(guestAt(i))) {
            fault = {"idNo", "no_one_ucard_to_more_house"};
            oldIdNo.clear(); // it may be free by now
        }
        if (!fault.field && identity->isImpossible(guestAt(i)))
            fault = {"idNo", "card_no_exception"};
        if (!fault.field)
            continue;
        form->showMore(false);
        // The control belongs to whoever is in the form, so the guest at fault must be shown
        // before the field is refused.
        if (i != shown)
            show(i);
        return refuseField(form->control(fault.field), fault.text);
    }
    return true;
}

// FMasterClient goes through here before it validates, because validate relies on what identity
// has found out about the numbers.
void MasterStepContainer2::confirm(const Reply<> &allowed) { identity->whenKnown(allowed); }
