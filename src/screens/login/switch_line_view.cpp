#include "screens/login/switch_line_view.h"

#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "hotel/workstation/server_lines.h"
#include "local/login_manager.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/theme/theme.h"

#include <QLabel>

SwitchLineView::SwitchLineView()
    : lineGrid(new Grid({{"urlName", "basic:connect_name", 220}, {"speed", "basic:speed_valuse", 100}}))
{
    lineGrid->setIdentity("url");
    auto *title = new QLabel;
    title->setFont(Theme::font(Theme::Title, true));
    setText(title, "basic:urlLine");
    auto *selectButton = pushButton("basic:select", this, [this] { selectLine(); });
    setStyleClass(selectButton, "primary");
    connect(lineGrid, &Grid::picked, this, &SwitchLineView::selectLine);
    Column{noMargin,
           Row{title, stretch, pushButton("basic:test_speed", this, [this] { testLineSpeeds(); })},
           {lineGrid, 1},
           Row{{selectButton, 2}, {createBackButton(), 1}},
           spacing(Theme::size(Theme::Gap))}
        .attachTo(this);
}

void SwitchLineView::opened()
{
    unsetCursor(); // the user may have left the page during a test
    hotel = currentHotel();
    QVariantList rows;
    if (hotel) {
        const auto names = ServerUrlUtil::lineNames(*hotel);
        for (int i = 0; i < names.size(); ++i)
            rows << QVariantMap{{"urlName", names[i]},
                                {"url", ServerUrlUtil::normalizeAddress(hotel->url.section(u',', i, i))},
                                {"speed", BasicLanguage::text("unknow")}};
    }
    lineGrid->setRows(rows);
    if (hotel)
        lineGrid->select(QVariantMap{{"url", EncryptedLocalStoreUtil::getServerItem(hotel->code)}});
    lineGrid->setFocus();
}

void SwitchLineView::testLineSpeeds()
{
    if (!hotel || hotel->url.isEmpty())
        return;
    setCursor(Qt::BusyCursor);
    ServerUrlUtil::getUrlSpeed(hotel->url,
                               {contextWhileOpen(), [this](const QList<server_url> &testedLines) {
                                    unsetCursor();
                                    const auto names = ServerUrlUtil::lineNames(*hotel);
                                    QVariantList rows;
                                    for (int i = 0; i < testedLines.size(); ++i)
                                        rows << QVariantMap{{"urlName", names.value(i)},
                                                            {"url", testedLines[i].url},
                                                            {"speed", ServerUrlUtil::speedText(testedLines[i])}};
                                    lineGrid->setRows(rows);
                                }});
}

void SwitchLineView::selectLine()
{
    const auto address = value(lineGrid->selectedItem(), "url").toString();
    if (!hotel || address.isEmpty())
        return;
    ServerUrlUtil::urlSelected = true;
    EncryptedLocalStoreUtil::setServerItem(hotel->code, address, {});
    Q_EMIT pageRequested(StaticConst::BACK_LOGIN_MAIN);
}
