#include "app/sales_groups.h"

#include "app/rights.h"
#include "app/window/module_area.h"
#include "hotel/system/constants.h"
#include "ui/codes/suggest_data_grid.h"
#include "ui/forms/layout.h"
#include "ui/theme/icon.h"

#include <QPushButton>

QWidget *salesGroupControls(SuggestDataGrid *)
{
    auto *addSalesGroup = new QPushButton;
    setText(addSalesGroup, "sales_team_manage");
    addSalesGroup->setIcon(icon("add"));
    setLook(addSalesGroup, "link");
    QObject::connect(addSalesGroup, &QPushButton::clicked, addSalesGroup, [] {
        if (UserManager::checkAuthAndAlert("salesgrp!query"))
            Views::openClient(StaticConst::CLIENT_SALESGROUP);
    });
    return addSalesGroup;
}
