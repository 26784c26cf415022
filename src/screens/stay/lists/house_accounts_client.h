#pragma once

#include "app/records/record_form.h"
#include "hotel/stay/stay.h"

class SingleChoiceButtonBar;

// Manages house accounts: folios that don't belong to a room. The user can switch between open and archived ones.
class HMasterClient : public ListWithFormScreen<FMasterDto>
{
    Q_OBJECT

public:
    HMasterClient();

private:
    using SavedCallback = RecordStore<FMasterDto>::SaveCallback;
    Form::Table createHouseAccountFormDefinition();
    void openFolio(const FMasterDto &account);
    bool showsArchivedAccounts() const;

    enum AccountTab { Open, Archived };
    SingleChoiceButtonBar *const openAndArchivedAccountTabs;
};
