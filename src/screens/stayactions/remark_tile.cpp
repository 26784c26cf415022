#include "screens/stayactions/remark_tile.h"

#include "hotel/stay/stay_desk.h"
#include "ui/forms/form.h"
#include "ui/forms/layout.h"
#include "ui/panels/fault_message.h"

RemarkInfo::RemarkInfo(ShownStay &stay)
    : stay(stay)
    , remark(new TextAreaCanEnter)
{
    Column{{remark, 1}}.attachTo(content());
}

void RemarkInfo::opened()
{
    remark->setPlainText(stay->masterBase.remark);
    remark->setReadOnly(StayDesk::isReadOnly(*stay));
}

void RemarkInfo::doOk()
{
    auto changed = stay.loaded();
    changed.masterBase.remark = remark->toPlainText().trimmed();
    if (StayDesk::isReadOnly(*stay) || !StayDesk::isChanged(changed, stay.loaded()))
        return closeApp();
    stay->masterBase.remark = changed.masterBase.remark;
    StayDesk::save(changed, stay.loaded(),
                   {this, [this](const FMasterDto &now) {
                        stay.follow(now);
                        closeApp();
                    }},
                   {this, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); }});
}
