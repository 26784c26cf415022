#include "screens/checkin/one_page/room_guests_editor.h"

#include "screens/checkin/one_page/master_live_item.h"
#include "screens/stay/guests/document_scanner.h"
#include "ui/forms/layout.h"
#include "ui/input/shortcut.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

using MasterUtil::RequiredGuestField;

RoomGuestsEditor::RoomGuestsEditor(ShownStay &stay)
    : stay(stay)
    , warnBtn(new DocumentScanner) // the button that starts a scan
    , addPeople(new QPushButton(icon("add"), {}))
    , liveMasterG(new QVBoxLayout) // one guest below the other
    , guests(new RoomGuests(this, stay, warnBtn,
                            {.writeInputToGuestsCallback = [this] { writeEditsToGuests(); },
                             .getEditedGuestIndex = [this] { return selectedGuestIndex; },
                             .maxSharersBesidesMainGuest = 3, // the page has no space for more guests
                             // Some of these fields are only required if an option of the hotel says so.
                             .requiredFields = RequiredGuestField::Name | RequiredGuestField::RealName |
                                               RequiredGuestField::IdType | RequiredGuestField::IdNo |
                                               RequiredGuestField::Mobile | RequiredGuestField::MemberNo,
                             .allowsDuplicateNonNationalIds = true, // only national ID numbers must be unique
                             .showsReturningGuestHint = true,
                             .showsOneLinePerGuest = true}))
{
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    setText(addPeople, "add_one_house"); // "Add co-guest"
    bindShortcut(addPeople, Qt::ALT | Qt::Key_A);
    connect(addPeople, &QPushButton::clicked, this, &RoomGuestsEditor::addGuest);
    // Tab skips these buttons and moves on to the guest's name.
    for (auto *button : QList<QPushButton *>{addPeople, warnBtn})
        button->setFocusPolicy(Qt::ClickFocus);
    liveMasterG->setSpacing(Theme::size(2));
    liveMasterG->addWidget(MasterLiveItem::createGuestColumnCaptions());
    Column editorLayout{noMargin, Row{addPeople, stretch, warnBtn}, liveMasterG};
    editorLayout->setSpacing(Theme::size(2));
    editorLayout.attachTo(this);

    connect(guests, &RoomGuests::guestChanged, this, [this](int guest) {
        if (guest < guestTiles.size())
            guestTiles[guest]->showGuest(guests->at(guest));
    });
    // A guest was removed, or added by a scanned document.
    connect(guests, &RoomGuests::countChanged, this, [this] {
        showGuests();
        focusMainGuestName();
    });
    addGuestTile();
}

void RoomGuestsEditor::addGuestTile()
{
    const int index = int(guestTiles.size());
    auto *tile = new MasterLiveItem(guests, index);
    tile->setEditable(isEditable);
    tile->setDeleteButtonVisible(index > 0);
    connect(tile, &MasterLiveItem::selected, this, [this, index] { select(index); });
    connect(tile, &MasterLiveItem::deleted, this, [this, index] {
        constexpr const char *noQuestion = nullptr;
        const bool isUnsaved = guests->at(index).isNew();
        guests->remove(index, isUnsaved ? noQuestion : "ok_delete_one_house_msg"); // "Delete the co-guest {0}?"
    });
    liveMasterG->addWidget(tile);
    guestTiles.append(tile);
}

void RoomGuestsEditor::opened() { guests->connectScannerDevice(contextWhileOpen()); }

void RoomGuestsEditor::showGuests()
{
    if (guestTiles.size() < guests->count()) {
        while (guestTiles.size() < guests->count())
            addGuestTile();
        setTabOrderByLayout(this); // otherwise, Tab would reach the new tiles last
    }
    for (int i = 0; i < guestTiles.size(); ++i) {
        const bool isUsed = i < guests->count();
        guestTiles[i]->setVisible(isUsed);
        if (isUsed)
            guestTiles[i]->showGuest(guests->at(i));
    }
    select(0);
}

void RoomGuestsEditor::writeEditsToGuests()
{
    for (int i = 0; i < guests->count() && i < guestTiles.size(); ++i)
        if (!guestTiles[i]->isHidden()) // the fields of a hidden tile still contain a deleted guest
            guestTiles[i]->writeEditsToGuest(guests->at(i));
}

void RoomGuestsEditor::select(int index)
{
    selectedGuestIndex = index;
    for (auto *tile : guestTiles)
        tile->setSelected(tile->index == index);
}

void RoomGuestsEditor::setEditable(bool isOn)
{
    isEditable = isOn;
    for (auto *tile : guestTiles)
        tile->setEditable(isOn);
    for (auto *button : QList<QPushButton *>{addPeople, warnBtn})
        button->setEnabled(isOn);
}

bool RoomGuestsEditor::validate()
{
    return std::all_of(guestTiles.begin(), guestTiles.begin() + guests->count(),
                       [](MasterLiveItem *tile) { return tile->validateDto(); });
}

void RoomGuestsEditor::addGuest()
{
    if (!guests->addGuest())
        return;
    showGuests();
    guestTiles[guests->count() - 1]->focusNameField();
}

QWidget *RoomGuestsEditor::memberCardField() const { return guestTiles.first()->memberCardField(); }

void RoomGuestsEditor::focusMainGuestName() { guestTiles.first()->focusNameField(); }

QHash<QString, ScannedGuest> RoomGuestsEditor::scannedGuestsByIdNo() const
{
    return warnBtn->scannedGuestsOfStay(*stay);
}
