#pragma once

#include "app/records/record_form.h"
#include "hotel/stay/stay.h"

class ButtonBar;

// The accounts that belong to no room: those that are open, and those that were filed away.
class HMasterClient : public RecordScreen<FMasterDto>
{
    Q_OBJECT

public:
    HMasterClient();

private:
    using Saved = RecordStore<FMasterDto>::SaveCallback;
    Form::Table accounts();
    void save(const FMasterDto &typed, const FMasterDto &before, const Saved &saved);
    bool isHistory() const;

    ButtonBar *const tabs;
};
