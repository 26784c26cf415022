/*
 * Lists the addresses of the hotel's server, measures their speeds on request and stores the
 * address that the user chooses. Opening the page takes a copy of the login's hotel and fills the
 * rows with unknown speeds. A test replaces these rows with measured ones, and the choice takes
 * the URL from the selected row. Without a hotel, the list is empty and both actions do nothing.
 */
#include "screens/login/switch_line_view.h"

#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "hotel/workstation/server_urls.h"
#include "local/login_manager.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/theme/theme.h"

#include <QLabel>

// A "line" is one of several addresses of the hotel's server.
SwitchLineView::SwitchLineView()
    : serverAddressGrid(new Grid({{"urlName", "basic:connect_name", 220}, {"speed", "basic:speed_valuse", 100}}))
{
    // Lets opened() find a row by its URL alone, with a map that has no name or speed.
    serverAddressGrid->setRowIdentity("url");
    auto *title = new QLabel;
    title->setFont(Theme::boldFont(Theme::Title));
    setText(title, "basic:urlLine");
    auto *selectButton = createPushButton("basic:select", this, [this] { useSelectedServerAddress(); });
    setStyleClass(selectButton, "primary");
    connect(serverAddressGrid, &Grid::rowActivated, this, &SwitchLineView::useSelectedServerAddress);
    Column{noMargin,
           Row{title, stretch, createPushButton("basic:test_speed", this, [this] { testServerSpeeds(); })},
           {serverAddressGrid, 1},
           Row{{selectButton, 2}, {createBackButton(), 1}},
           fixedSpace(Theme::size(Theme::Gap))}
        .attachTo(this);
}

void SwitchLineView::opened()
{
    unsetCursor(); // the user may have left the page during a test
    hotel = selectedHotel();
    QVariantList rows;
    if (hotel) {
        const auto names = ServerUrlUtil::displayNamesOfServerUrls(*hotel);
        for (int i = 0; i < names.size(); ++i) {
            // With the addresses "a,b,c" and i = 1, section() returns "b". It returns an empty
            // string if there are fewer addresses than names.
            const auto address = hotel->url.section(u',', i, i); // the addresses are in the same order as the names
            rows << QVariantMap{{"urlName", names[i]},
                                {"url", ServerUrlUtil::normalizeUrl(address)},
                                {"speed", BasicLanguage::text("unknow")}};
        }
    }
    serverAddressGrid->setRows(rows);
    if (hotel) {
        const QVariantMap addressInUse{{"url", EncryptedLocalStoreUtil::getServerItem(hotel->code)}};
        serverAddressGrid->select(addressInUse);
    }
    serverAddressGrid->setFocus();
}

void SwitchLineView::testServerSpeeds()
{
    // Returns before the cursor changes, because only a test result or reopening the page resets
    // it.
    if (!hotel || hotel->url.isEmpty())
        return;
    setCursor(Qt::BusyCursor);
    ServerUrlUtil::getUrlSpeed(hotel->url, {contextWhileOpen(), [this](const QList<server_url> &testedUrls) {
                                                showServerSpeeds(testedUrls);
                                            }});
}

void SwitchLineView::showServerSpeeds(const QList<server_url> &testedUrls)
{
    unsetCursor();
    // `hotel` is set here, since a test doesn't start without one and only opened() assigns it.
    const auto names = ServerUrlUtil::displayNamesOfServerUrls(*hotel); // in the same order as `testedUrls`
    QVariantList rows;
    // If there are fewer names than results, value() gives an empty name, where an index would be
    // out of range.
    for (int i = 0; i < testedUrls.size(); ++i)
        rows << QVariantMap{{"urlName", names.value(i)},
                            {"url", testedUrls[i].url},
                            {"speed", ServerUrlUtil::speedText(testedUrls[i])}};
    serverAddressGrid->setRows(rows);
}

void SwitchLineView::useSelectedServerAddress()
{
    // The address is empty if no row is selected, and the page then stays open.
    const auto address = value(serverAddressGrid->selectedItem(), "url").toString();
    if (!hotel || address.isEmpty())
        return;
    ServerUrlUtil::urlSelected = true; // the login form then uses this address without testing the others
    const Num unknownSpeed;
    EncryptedLocalStoreUtil::setServerItem(hotel->code, address, unknownSpeed);
    Q_EMIT pageRequested(StaticConst::BACK_LOGIN_MAIN);
}
