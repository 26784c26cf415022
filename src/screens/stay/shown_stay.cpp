#include "screens/stay/shown_stay.h"

#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_text.h"

void ShownStay::replace(const FMasterDto &record, const std::optional<FMasterDto> &received)
{
    live = std::make_shared<FMasterDto>(record);
    MivoUtil::translatePageValues(*live);
    original = received.value_or(*live);
    original.selectedStepName = live->selectedStepName;
    Q_EMIT replaced();
}

void ShownStay::learn(const std::function<void(FMasterDto &)> &change)
{
    change(*live);
    change(original);
    Q_EMIT changed();
}

void ShownStay::learn(Num guest, const std::function<void(FMasterDto &)> &change)
{
    learn([&](FMasterDto &stay) {
        if (auto *found = StayDesk::guestOf(stay, guest))
            change(*found);
    });
}

bool ShownStay::isChanged() const { return StayDesk::isChanged(*live, original); }
