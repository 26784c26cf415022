#pragma once

#include "app/window/module_area.h"
#include "hotel/stay/stay.h"

class ActionList;
class ButtonBar;
class FieldTable;
class ListView;
class QLabel;

// The accounts that belong to no room: those that are open, and those that were filed away.
class HMasterClient : public HistroyClient
{
    Q_OBJECT

public:
    HMasterClient();
    void opened() override;
    void refresh() override;

private:
    bool isHistory() const;
    void load();
    void show(const FMasterDto &shown);
    void edit(bool isEditing);
    void begin();
    void save();
    void cancel();

    QLabel *created, *modified; // by whom and when
    ButtonBar *tabs;
    ListView *list;
    FieldTable *fields;
    ActionList *actions;
    FMasterDto account;
    bool editing = false;
    Latest latestAccount;
};
