/*
 * Builds a link button that opens the sales group screen, as the controls for a code list.
 */
#include "app/sales_groups.h"

#include "app/commands.h"
#include "app/window/module_area.h"
#include "hotel/shared/constants.h"
#include "ui/codes/suggest_data_grid.h"
#include "ui/forms/layout.h"
#include "ui/theme/icon.h"

#include <QPushButton>

QWidget *salesGroupControls(SuggestDataGrid *)
{
    auto *addSalesGroup = pushButton("sales_team_manage", qApp, [] { openScreen(StaticConst::CLIENT_SALESGROUP); });
    addSalesGroup->setIcon(icon("add"));
    setLook(addSalesGroup, "link");
    // The button is still returned, only hidden, so the caller always gets a widget.
    if (!Views::hasClient(StaticConst::CLIENT_SALESGROUP))
        addSalesGroup->hide();
    return addSalesGroup;
}
