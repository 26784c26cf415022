/*
 * Fills a grid with the registered hotels that match the search text and makes the chosen one the
 * hotel of the login, or removes its registration. The list is built anew on opening, after each
 * change of the text and after a removal, so it follows the stored registrations. Both actions
 * read the selected row when they start, and treat an empty code as no selection.
 */
#include "screens/login/switch_hotel_view.h"

#include "hotel/shared/constants.h"
#include "hotel/workstation/registration.h"
#include "local/login_manager.h"
#include "local/server_url.h"
#include "local/store/key_value_store.h"
#include "ui/fields/inputs.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QLabel>

using namespace EncryptedLocalStoreUtil;

SwitchHotelView::SwitchHotelView()
    : searchField(new TextInputEx(icon("search"), "basic:hotel_name_code"))
    , hotelList(new Grid({{"descript", "basic:hotel_descript", 200}, {"code", "basic:hotel_code", 120}}))
{
    auto *title = new QLabel;
    title->setFont(Theme::boldFont(Theme::Title));
    setText(title, "basic:switch_hotel");
    auto *okButton = createPushButton("basic:update_error_ok" /* "OK" */, this, [this] { switchToSelectedHotel(); });
    auto *removeButton = createPushButton("basic:delete_label", this, [this] { unregisterSelectedHotel(); });
    setStyleClass(okButton, "primary");
    setStyleClass(removeButton, "link");
    connect(searchField, &QLineEdit::textChanged, this, &SwitchHotelView::showHotels);
    // Enter ends the search and moves the focus to the list, but doesn't switch the hotel yet.
    connect(searchField, &QLineEdit::returnPressed, this, [this] { hotelList->setFocus(); });
    connect(hotelList, &Grid::rowActivated, this, &SwitchHotelView::switchToSelectedHotel);
    connect(hotelList, &Grid::rowSelectionChanged, removeButton,
            [this, removeButton] { removeButton->setEnabled(hotelList->selectedItem().isValid()); });
    Column{noMargin,
           title,
           searchField,
           {hotelList, 1},
           Row{{okButton, 2}, {createBackButton(), 1}, removeButton},
           fixedSpace(Theme::size(Theme::Gap))}
        .attachTo(this);
}

void SwitchHotelView::opened()
{
    searchField->clear();
    // Needed although clear() is connected to this method through textChanged: an empty field
    // doesn't emit that signal, and the hotels may have changed since the last visit.
    showHotels();
    selectCurrentHotelRow();
    hotelList->setFocus();
}

void SwitchHotelView::selectCurrentHotelRow()
{
    const auto hotelOfLogin = selectedHotel();
    hotelList->select(hotelOfLogin ? QVariant::fromValue(*hotelOfLogin) : QVariant());
}

void SwitchHotelView::showHotels()
{
    const auto searchText = searchField->text().trimmed();
    auto hotels = listRegisteredHotel();
    hotels.removeIf([&](const RegisterHotel &hotel) {
        // The text is compared with the name as typed, but with the code in upper case: "sea"
        // finds the code "SEA01". An empty text is contained in every string, so all hotels stay.
        const bool isMatch = hotel.descript.contains(searchText) || hotel.code.contains(searchText.toUpper());
        return !isMatch;
    });
    hotelList->setRows(hotels);
}

void SwitchHotelView::switchToSelectedHotel()
{
    const auto hotel = toRecord<RegisterHotel>(hotelList->selectedItem());
    // Without a selection, or with the hotel already in use, the settings and code tables stay as
    // they are and the page just goes back.
    if (!hotel.code.isEmpty() && hotel.code != selectedHotelCode()) {
        LoginManager::getInstance().switchToManualLogin();
        setItem(HOTEL_OR_GROUP_CODE, hotel.code); // the setting that selectedHotel() reads
        // The next login downloads all code tables, not only the changed ones.
        fetchAllCodeTablesAtNextSync();
    }
    Q_EMIT pageRequested(StaticConst::BACK_LOGIN_MAIN);
}

// Asks first, because the user needs the hotel's registration code or the address of its server to add it again.
void SwitchHotelView::unregisterSelectedHotel()
{
    const auto hotel = toRecord<RegisterHotel>(hotelList->selectedItem());
    if (hotel.code.isEmpty())
        return;
    // Holds a copy of the hotel, because the selection may be another one when the user answers.
    const auto unregister = [this, hotel] {
        Registration::removeHotel(hotel);
        showHotels();
        selectCurrentHotelRow();
    };
    TheAlert::confirm(hotel.descript + u'\n' + Language::text("yes_want_delete"), {contextWhileOpen(), unregister});
}
