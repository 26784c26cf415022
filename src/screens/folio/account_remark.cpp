#include "screens/folio/account_remark.h"

#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/system/event_types.h"
#include "ui/forms/form_dialog.h"
#include "ui/grids/record_model.h"

#include <QLabel>

void AccountRemarkWnd::open(const AccountTransRmDto &line, bool history)
{
    const auto row = QVariant::fromValue(line);
    const QStringList what{line.rmno, localValue(row, "taDescript|taDescriptEn").toString(),
                           (line.isPayment() ? line.pay : line.charge).toString(), folioFlags(row)};
    auto shown = line;
    const auto before = LineRemark::of(line.taRemark);
    shown.taRemark = before.shown();
    auto *dialog = new FormDialog(
        "remark", shown,
        {{{}, nullptr, new QLabel(what.join("  ").trimmed())}, {"taRemark", nullptr, new TextAreaCanEnter}},
        [history, before](const auto &line, const FormDialog::Done &done) {
            const auto remark = before.edited(line.taRemark);
            if (remark == before.whole())
                return done.unchanged();
            (history ? AccountFacadeService::updateHistoryTaremark
                     : AccountFacadeService::updateTaremark)(line.id, remark, done);
        });
    if (line.transAccnt.orZero() > 0)
        dialog->addLink("folio_open_other",
                        [accnt = line.transAccnt] { EventLocator::dispatchEvent(EventTypes::OPEN_ME, accnt); });
    dialog->open({qApp, [id = line.id] { EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, {id}); }});
}
