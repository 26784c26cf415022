#include "screens/stay/record/shown_stay.h"

#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/company/company_search.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_text.h"
#include "remote/background.h"
#include "ui/panels/opened.h"
#include "ui/panels/the_alert.h"

void ShownStay::replace(const FMasterDto &record, const std::optional<FMasterDto> &received)
{
    live = std::make_shared<FMasterDto>(record);
    MivoUtil::translatePageValues(*live);
    original = received.value_or(*live);
    original.selectedStepName = live->selectedStepName;
    Q_EMIT replaced();
    askCompany();
}

void ShownStay::askCompany()
{
    MivoUtil::companyName(*live, {this, company([this](const QString &name) {
                                      if (!name.isEmpty() && name != live->companyDes)
                                          learn([name](FMasterDto &stay) { stay.companyDes = name; });
                                  })});
}

std::function<bool()> ShownStay::stillOn(const OCContainer *screen) const
{
    return [self = QPointer(this), screen, serial = live->serialVersionUID] {
        return self && screen->openFlag() && self->live->serialVersionUID == serial;
    };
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

void ShownStay::reload(const Reply<FMasterDto> &then, Whose whose)
{
    StayDesk::load(live->masterBase.id, live->isHistory(),
                   {this, [=, this, id = live->masterBase.id](const std::optional<FMasterDto> &now) {
                        if (!now || id != live->masterBase.id)
                            return;
                        merge(*now, whose);
                        then(*now);
                    }});
}

void ShownStay::whenRead(const Reply<FMasterDto> &print)
{
    StayDesk::load(live->masterBase.id, live->isHistory(),
                   {this, [=, this, id = live->masterBase.id](const std::optional<FMasterDto> &now) {
                        if (id != live->masterBase.id)
                            return;
                        if (!now)
                            return void(TheAlert::show(Language::text("stay_gone")));
                        // Either may be cancelled, in which nothing counts as changed.
                        if (StayDesk::isChanged(original, *now) || StayDesk::isChanged(*now, original))
                            merge(*now);
                        print(*now);
                    }});
}

void ShownStay::askNotes()
{
    notes.forget();
    const auto &base = live->masterBase;
    if (live->isNew())
        return;
    const Unheard quiet;
    FCommonFacadeService::listByFunction("p_list_master_others",
                                         {base.hotelGroupId.toDouble(), base.hotelId.toDouble(), base.id.toDouble()},
                                         {this, notes([this](const QVariantList &rows) {
                                              if (rows.isEmpty())
                                                  return;
                                              learn([&](FMasterDto &stay) {
                                                  for (const auto *what : {"message", "wakeup", "rent", "fixedCharge"})
                                                      stay.valueMap[what] = value(rows.first(), what);
                                              });
                                          })});
}

bool ShownStay::isChanged() const { return StayDesk::isChanged(*live, original); }
