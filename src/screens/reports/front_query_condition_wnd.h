#pragma once

#include "hotel/staff/user.h"
#include "ui/panels/callout_panel.h"

class FieldTable;

// What folio lines are looked for. It keeps what was typed for the next time.
class FrontQueryConditionWnd : public ResultPanel<QVariantMap>
{
public:
    explicit FrontQueryConditionWnd(QWidget *owner);

    QList<User> userList;

private:
    FieldTable *fields;
};
