#pragma once

#include "hotel/staff/user.h"
#include "ui/panels/callout_panel.h"

class FieldTable;

// The form with the search conditions for folio lines. It keeps the entered conditions for the next search.
class FrontQueryConditionWnd : public DialogWithResult<QVariantMap>
{
public:
    explicit FrontQueryConditionWnd(QWidget *owner);

    QList<User> userList; // the choices for the user who has posted a line

private:
    void returnEnteredConditions();

    FieldTable *fields;
};
