#pragma once

#include "app/window/module_area.h"
#include "hotel/stay/stay.h"

class ButtonBar;
class ListView;
template <class T>
class RecordForm;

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

    ButtonBar *tabs;
    ListView *list;
    RecordForm<FMasterDto> *form;
};
