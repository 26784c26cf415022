#include "screens/checkin/guest_step.h"

#include "app/rights.h"
#include "base/language.h"
#include "device/commands.h"
#include "hotel/constants.h"
#include "hotel/guest_registration.h"
#include "hotel/guest_service.h"
#include "hotel/name_split.h"
#include "hotel/session.h"
#include "hotel/stay_desk.h"
#include "hotel/stay_locks.h"
#include "hotel/stay_service.h"
#include "local/code_lists.h"
#include "local/code_texts.h"
#include "local/options.h"
#include "screens/checkin/same_id_panel.h"
#include "ui/date_field.h"
#include "ui/form.h"
#include "ui/icon.h"
#include "ui/layout.h"
#include "ui/sex_button_bar.h"
#include "ui/suggest_data_input.h"
#include "ui/suggest_lists.h"
#include "ui/the_alert.h"
#include "ui/theme.h"

#include <QToolButton>

namespace {

bool isOn(const char *catalog, const char *item)
{
    return LocalDBUtil::getSysOptionByCatalogItem(catalog, item) == u"T";
}

SuggestDataInput *codes(const char *catalogue)
{
    return new SuggestDataInput(SuggestCodeBase,
                                [catalogue] { return LocalDBUtil::getCodeBaseByParentCode(catalogue); });
}

constexpr CodeList SuggestCountry{.match = {"descriptEn", "helpCode"}};

} // namespace

MasterStepContainer2::MasterStepContainer2(ShownStay &stay)
    : StayStep(stay, StaticConst::MASTER_STEP2, "live_user_info_2")
    , btnbar(new ButtonBar({}, 60))
    , addBtn(new QPushButton(icon("add"), {}))
    , subBtn(new QPushButton(icon("delete"), {}))
    , warnBtn(new QToolButton)
    , idCodeInput(codes("idcode"))
    , countryInput(new SuggestDataInput(SuggestCountry, [] { return LocalDBUtil::getCodeCountry(); }))
    , language(codes("language"))
    , race(codes("race"))
    , amenities(codes("amenities"))
    , name2(new QLineEdit)
    , idNoInput(new QLineEdit)
    , addressinput(new QLineEdit)
    , phoneinput(new QLineEdit)
    , emailinput(new QLineEdit)
    , vipnoinput(new QLineEdit)
    , preferFront(new QLineEdit)
    , plateNo(new QLineEdit)
    , sexinput(new SexButtonBar)
    , birth(new DateField)
{
    nameinput = new SuggestDataInput(SuggestScanNamePanel);
    nameinput->showWhenFocusIn = false;
    setText(addBtn, "add_one_house");
    setTip(subBtn, "delete_label");
    setTip(warnBtn, "scan");
    warnBtn->setIcon(icon("scan"));
    warnBtn->setAutoRaise(true);
    for (auto *codeField : {idNoInput, phoneinput, vipnoinput})
        codeField->setInputMethodHints(Qt::ImhLatinOnly);

    Column{Row{btnbar, addBtn, subBtn, stretch, warnBtn},
           WideForm{"name_colon",
                    nameinput,
                    "name2_colon",
                    name2,
                    br,
                    "card_no_type_colon",
                    idCodeInput,
                    "id_card_no",
                    idNoInput,
                    br,
                    "sex_colon",
                    sexinput,
                    br,
                    "birthday_colon",
                    birth,
                    "nationality_colon",
                    countryInput,
                    br,
                    "nation_colon",
                    race,
                    "address_colon",
                    addressinput,
                    br,
                    "cellphone_colon",
                    phoneinput,
                    "email_colon",
                    emailinput,
                    br,
                    "vip_no_colon",
                    vipnoinput,
                    "plate_no",
                    plateNo,
                    br,
                    "lang_colon",
                    language,
                    "interest_fav_colon",
                    preferFront,
                    br,
                    "guest_house_fix_colon",
                    amenities},
           stretch}
        .attachTo(this);

    connect(btnbar, &ButtonBar::changed, this, [this](int index) {
        getPageValues();
        show(index);
    });
    connect(addBtn, &QPushButton::clicked, this, &MasterStepContainer2::addGuest);
    connect(subBtn, &QPushButton::clicked, this, &MasterStepContainer2::removeGuest);
    connect(warnBtn, &QToolButton::clicked, this, [this] {
        askedToScan = true;
        if (scanner)
            scanner->send(IntSocketUtil::scanIdCard());
    });
    connect(idNoInput, &QLineEdit::editingFinished, this, &MasterStepContainer2::idNoTyped);
    connect(nameinput, &DropField::changed, this, [this] {
        const auto idNo = value(nameinput->selectedItem(), "idNo").toString();
        if (const auto *document = documentOf(idNo); document && document->name == nameinput->text())
            return taken(*document);
        splitName();
    });
    // A country brings its language, unless one was chosen.
    connect(countryInput, &DropField::changed, this, [this] {
        if (guest().isNew() && language->text().isEmpty())
            language->setText(value(countryInput->selectedItem(), "language").toString());
    });
    connect(&stay, &ShownStay::cardChosen, this, [this](const QString &cardNo) {
        if (shown == 0)
            vipnoinput->setText(cardNo);
    });
    followLanguage(this, [this] { showGuests(); });
}

FMasterDto &MasterStepContainer2::guestAt(int index) { return index == 0 ? *stay : stay->masterLiveList[index - 1]; }

void MasterStepContainer2::setPageValues()
{
    sexes = SuggestDatas(LocalDBUtil::getCodeBaseByParentCode("sex")).rows;
    sexinput->setRows(sexes);
    showGuests();
    show(0);
}

void MasterStepContainer2::showGuests()
{
    const int guests = int(stay->masterLiveList.size()) + 1;
    QStringList numbers;
    for (int i = 1; i <= guests; ++i)
        numbers.append(QString::number(i));
    btnbar->setTexts(numbers);
    btnbar->setVisible(guests > 1);
    subBtn->setVisible(guests > 1);
}

void MasterStepContainer2::show(int index)
{
    profile.forget();
    latinName.forget();
    shown = index;
    btnbar->setSelectedIndex(index);
    const auto &person = guest().masterGuest;
    const std::pair<SuggestDataInput *, QString> codes[] = {
        {nameinput, person.name},    {idCodeInput, person.idCode}, {countryInput, person.nation},
        {language, person.language}, {race, person.race},          {amenities, guest().masterBase.amenities}};
    for (const auto &[field, code] : codes)
        field->setText(code);
    const std::pair<QLineEdit *, QString> texts[] = {
        {name2, person.name2},       {idNoInput, person.idNo},       {addressinput, person.street},
        {phoneinput, person.mobile}, {emailinput, person.email},     {vipnoinput, guest().masterBase.memberNo},
        {plateNo, person.plateNo},   {preferFront, person.interest},
    };
    for (const auto &[field, text] : texts)
        field->setText(text);
    for (int i = 0; i < sexes.size(); ++i)
        if (value(sexes[i], "code").toString() == person.sex)
            sexinput->setSelectedIndex(i);
    shownSex = sexinput->selectedIndex();
    birth->setSelectedDate(person.birth);
    oldIdNo = person.idNo;
}

void MasterStepContainer2::getPageValues()
{
    auto &person = guest().masterGuest;
    // A missing text and an empty one are the same to the user, and not to the server.
    const auto take = [](QString &stored, const QString &typed) {
        if (stored != typed)
            stored = typed;
    };
    take(person.name, nameinput->text().trimmed());
    take(person.name2, name2->text());
    take(person.idCode, idCodeInput->text());
    take(person.idNo, idNoInput->text().trimmed());
    take(person.nation, countryInput->text());
    take(person.language, language->text());
    take(person.race, race->text());
    take(person.street, addressinput->text());
    take(person.mobile, phoneinput->text());
    take(person.email, emailinput->text());
    take(person.plateNo, plateNo->text());
    take(person.interest, preferFront->text());
    take(guest().masterBase.amenities, amenities->text());
    // The rate may belong to another card, chosen there.
    if (vipnoinput->isModified())
        take(guest().masterBase.memberNo, vipnoinput->text());
    if (guest().isNew() || sexinput->selectedIndex() != shownSex)
        take(person.sex, value(sexes.value(sexinput->selectedIndex()), "code").toString());
    if (birth->selectedDate().date() != person.birth.date())
        person.birth = birth->selectedDate();
}

void MasterStepContainer2::opened()
{
    stay->selectedStepName = stepName;
    lock();
    askedToScan = false;
    photosDue.clear();
    scanner = new DeviceChannel(
        IntSocketUtil::SCAN, whileOpen(), [this](const DeviceReply &reply) { scannerSaid(reply); },
        [this](const QString &error) { setScanner(error); });
    setScanner(Language::text("now_chech_service"));
    if (LocalDBUtil::getSysOptionByCatalogItem("walkin", "auto_check_interface_status") != u"F")
        scanner->send(IntSocketUtil::scanIdCard());
    nameinput->setFocus(Qt::TabFocusReason);
}

void MasterStepContainer2::lock()
{
    const StayLocks locks(*stay);
    const auto may = [](const char *right) { return UserManager::checkAuth(right) == u"1"; };
    for (auto *field : {nameinput, idCodeInput, countryInput})
        field->setEditable(!locks.all);
    for (auto *field : {addressinput, phoneinput, emailinput, name2})
        field->setReadOnly(locks.all);
    idNoInput->setReadOnly(locks.all || !may("recept!idNo!input"));
    vipnoinput->setReadOnly(locks.all || locks.card || !may("recept!memberNo!input"));
    for (QWidget *control :
         {static_cast<QWidget *>(sexinput), static_cast<QWidget *>(addBtn), static_cast<QWidget *>(subBtn)})
        control->setEnabled(!locks.all);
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
    stay->masterLiveList.append(StayDesk::newSharer(*stay));
    showGuests();
    show(int(stay->masterLiveList.size()));
    nameinput->setFocus();
}

void MasterStepContainer2::removeGuest()
{
    if (stay->masterLiveList.isEmpty())
        return;
    getPageValues();
    if (!guest().isNew() && guest().isRoomMain()) {
        TheAlert::show(Language::text("main_guest_not_delete"));
        return;
    }
    const auto remove = [this, index = shown] {
        const auto gone = guestAt(index);
        if (!gone.isNew()) {
            FMasterFacadeService::deleteMaster({}, gone.masterBase.id,
                                               {this, [this, gone](const FMasterDto &left) { removed(gone, left); }});
            return;
        }
        if (index == 0) {
            // The next one takes the main guest's place.
            const auto &next = stay->masterLiveList.first();
            stay->masterGuest = next.masterGuest;
            stay->masterBase.memberNo = next.masterBase.memberNo;
            stay->masterBase.innerCardId = next.masterBase.innerCardId;
        }
        stay->masterLiveList.removeAt(qMax(0, index - 1));
        showGuests();
        show(qMax(0, index - 1));
        stay.edited();
    };
    TheAlert::ask(LanguageUtil::getMessage(Language::text("ok_delete_one_house_msg"), guest().masterGuest.name),
                  {whileOpen(), remove});
}

void MasterStepContainer2::removed(const FMasterDto &gone, const FMasterDto &left)
{
    if (isOn("interface", "send_to_police"))
        MasterUtil::sendDataToPolice(gone, MasterUtil::CHECK_OUT, false);
    if (stay->masterBase.id != left.masterBase.id)
        return;
    getPageValues();
    if (!stay.isChanged())
        return stay.replace(left);
    // What else was typed stays.
    shown = 0;
    stay.learn([id = gone.masterBase.id](FMasterDto &stay) {
        stay.masterLiveList.removeIf([id](const FMasterDto &sharer) { return sharer.masterBase.id == id; });
    });
    showGuests();
    show(0);
    nameinput->setFocus();
}

const ScannedGuest *MasterStepContainer2::documentOf(const QString &idNo) const
{
    const auto found = documents.constFind(idNo);
    return idNo.isEmpty() || found == documents.cend() ? nullptr : &*found;
}

void MasterStepContainer2::forgetDocuments(const FMasterDto &saved)
{
    for (const auto &guest : QList<FMasterDto>{saved} + saved.masterLiveList) {
        documents.remove(guest.masterGuest.idNo);
        refusedIdNo.remove(guest.masterGuest.idNo);
    }
}

void MasterStepContainer2::setScanner(const QString &error)
{
    warnBtn->setIcon(icon("identity", error.isEmpty() ? Theme::Green : Theme::Error));
    warnBtn->setToolTip(error.isEmpty() ? Language::text("scan") : error);
}

void MasterStepContainer2::scannerSaid(const DeviceReply &reply)
{
    if (!reply.isSuccess()) {
        // It may have been a photo, and the next one must not be taken for it.
        photosDue.clear();
        return setScanner(reply.rest());
    }
    setScanner({});
    if (const auto photo = MasterUtil::scannedPhoto(reply); !photo.isEmpty()) {
        // Photos come in the order in which they were asked for.
        if (const auto idNo = photosDue.isEmpty() ? QString() : photosDue.takeFirst(); documents.contains(idNo))
            documents[idNo].pic = photo;
        return;
    }
    const auto guests = MasterUtil::restrutScanData(reply);
    for (const auto &scanned : guests)
        documents.insert(scanned.idNo, scanned);
    QVariantList offered;
    for (const auto &document : std::as_const(documents))
        offered.append(QVariantMap{{"name", document.name}, {"idNo", document.idNo}});
    nameinput->setSuggestDatas(offered);
    if (askedToScan && !guests.isEmpty())
        taken(guests.first());
    askedToScan = true;
}

void MasterStepContainer2::taken(const ScannedGuest &document)
{
    if (StayLocks(*stay).all)
        return;
    getPageValues();
    MasterUtil::takeScan(guest().masterGuest, document);
    show(shown);
    splitName();
    if (scanner && !document.idNo.isEmpty()) {
        photosDue.append(document.idNo);
        scanner->send(IntSocketUtil::scanIdCardPic(document.idNo));
    }
    checkIdNo(false);
}

// The Latin name that goes with the name.
void MasterStepContainer2::splitName()
{
    latinName.forget();
    if (nameinput->text().isEmpty())
        return name2->clear();
    NameSplitUtil::splitName(nameinput->text(), {this, latinName([this](const TextInputEvent &name) {
                                                     name2->setText(name.name2().left(60));
                                                 })});
}

void MasterStepContainer2::idNoTyped()
{
    const auto idNo = idNoInput->text().trimmed();
    if (idNo == oldIdNo)
        return;
    oldIdNo = idNo;
    getPageValues();
    auto &person = guest().masterGuest;
    if (idNo.isEmpty()) {
        person.profileId = 0;
        return;
    }
    if (const auto born = MasterUtil::birthOf(person); born.isValid())
        birth->setSelectedDate(born.startOfDay());
    checkIdNo(true);
}

void MasterStepContainer2::checkIdNo(bool typed)
{
    const auto &person = guest().masterGuest;
    const auto idNo = person.idNo;
    if (idNo.isEmpty())
        return;
    if (stay->masterBase.sta == StaySta::IN_HOUSE && isOn("system", "cn_id_check") && MasterUtil::hasNationalId(person))
        GuestInfoFacadeService::validateIdCardNo(idNo, {this, [this, idNo](const QVariantMap &holder) {
                                                            if (holder.isEmpty() && idNoInput->text().trimmed() == idNo)
                                                                refuseField(idNoInput, "card_no_exception");
                                                        }});
    GuestInfoFacadeService::findGuestProfileByIdNo(
        idNo, {this, profile([this, typed, idNo](const QVariantMap &answer) {
                   const auto known = answer.value("gstDto");
                   if (known.isValid())
                       return takeProfile(known, typed);
                   if (typed)
                       GuestInfoFacadeService::validateIdCardNo(
                           idNo, {this, profile([this](const QVariantMap &holder) { takeHolder(holder); })});
               })});
    askSameId();
}

// What the hotel knows of a guest fills what is still empty. A document that was read tells more than the profile.
void MasterStepContainer2::takeProfile(const QVariant &known, bool typed)
{
    const auto text = [&](const char *field) { return value(known, field).toString(); };
    const auto listed = text("guestBlack.blackType");
    if (!listed.isEmpty() || text("guestType.sysCat") == u"B") {
        const auto reason = MivoUtil::codeBaseCodeToDescript("black_class", listed);
        TheAlert::show(Language::text("note_guest_in_blacklist") + (reason.isEmpty() ? reason : '[' + reason + ']'));
    }
    const std::pair<SuggestDataInput *, const char *> codes[] = {{nameinput, "guestBase.name"},
                                                                 {idCodeInput, "guestBase.idCode"},
                                                                 {race, "guestBase.race"},
                                                                 {language, "guestBase.language"},
                                                                 {amenities, "guestPrefer.amenity"}};
    for (const auto &[field, name] : codes)
        if (field->text().isEmpty())
            field->setText(text(name));
    const std::pair<QLineEdit *, const char *> texts[] = {{name2, "guestBase.name2"},
                                                          {phoneinput, "guestLinkBase.mobile"},
                                                          {emailinput, "guestLinkBase.email"},
                                                          {preferFront, "guestPrefer.preferFront"}};
    for (const auto &[field, name] : texts)
        if (field->text().isEmpty())
            field->setText(text(name));
    if (typed)
        takeHolder({{"sex", text("guestBase.sex")}, {"birth", value(known, "guestBase.birth")}});
}

// What the number itself says.
void MasterStepContainer2::takeHolder(const QVariantMap &holder)
{
    for (int i = 0; i < sexes.size(); ++i)
        if (value(sexes[i], "code") == holder.value("sex"))
            sexinput->setSelectedIndex(i);
    if (addressinput->text().isEmpty())
        addressinput->setText(holder.value("divisionDescript").toString());
    if (!birth->selectedDate().isValid())
        birth->setSelectedDate(holder.value("birth").toDateTime());
}

void MasterStepContainer2::askSameId()
{
    const auto &who = guest();
    const auto idNo = who.masterGuest.idNo;
    if (isKnown(who))
        return;
    refusedIdNo.remove(idNo);
    MasterIdNoLiving::check(who.isNew() ? Num() : who.masterBase.id, idNo,
                            {this, [this, idNo](bool, const QVariantList &stays) {
                                 const bool inHouse = std::any_of(stays.begin(), stays.end(), [](const QVariant &row) {
                                     return value(row, "sta").toString() == StaySta::IN_HOUSE;
                                 });
                                 if (!inHouse || stay->masterBase.sta != StaySta::IN_HOUSE ||
                                     LocalDBUtil::getSysOptionByCatalogItem("walkin", "allow_same_idno_f") != u"F")
                                     return;
                                 refusedIdNo.insert(idNo);
                                 TheAlert::show(Language::text("system_set_no_one_card_to_more_house"));
                             }});
}

// Whether the guest had this number before.
bool MasterStepContainer2::isKnown(const FMasterDto &who) const
{
    auto before = stay.loaded();
    const auto *known = who.isNew() ? nullptr : StayDesk::guestOf(before, who.masterBase.id);
    return known && known->masterGuest.idNo == who.masterGuest.idNo;
}

bool MasterStepContainer2::validate()
{
    QWidget *const fields[] = {nullptr, nameinput, idCodeInput, idNoInput, phoneinput, emailinput, vipnoinput};
    for (int i = 0; i <= stay->masterLiveList.size(); ++i) {
        auto fault = MasterUtil::faultOf(guestAt(i));
        if (!fault.field && refusedIdNo.contains(guestAt(i).masterGuest.idNo) && !isKnown(guestAt(i))) {
            fault = {MasterUtil::GuestFault::IdNo, "no_one_ucard_to_more_house"};
            oldIdNo.clear(); // it may be free by now
        }
        if (!fault.field)
            continue;
        if (i != shown)
            show(i);
        return refuseField(fields[fault.field], fault.text);
    }
    return true;
}
