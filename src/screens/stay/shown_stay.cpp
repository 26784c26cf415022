#include "screens/stay/shown_stay.h"

#include "hotel/stay_desk.h"

void ShownStay::replace(const FMasterDto &record, bool unsavedBefore)
{
    live = std::make_shared<FMasterDto>(record);
    original = record;
    unsaved = unsavedBefore;
    Q_EMIT replaced();
}

bool ShownStay::isChanged() const { return unsaved || StayDesk::isChanged(*live, original); }
