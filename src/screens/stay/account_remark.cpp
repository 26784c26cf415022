/*
 * Displays one folio line in a dialog and saves its edited remark through the service for current
 * or for historical lines. After a successful save it closes and then sends the line's id with a
 * refresh event. A link closes the dialog and opens the account named in the line's transfer.
 */
#include "screens/stay/account_remark.h"

#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/system/event_types.h"
#include "ui/grids/record_model.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>

AccountRemarkWnd::AccountRemarkWnd(const AccountTransRmDto &line, bool history)
    : AbstractWnd("remark")
    , line(line)
    , history(history)
    , remark(new TextAreaCanEnter)
{
    const auto amount = line.isPayment() ? line.pay : line.charge;
    auto *what =
        new QLabel(QStringList{line.rmno, localValue(QVariant::fromValue(line), "taDescript|taDescriptEn").toString(),
                               amount.toString(), folioFlags(QVariant::fromValue(line))}
                       .join("  ")
                       .trimmed());
    auto *other = new QPushButton;
    setText(other, "folio_open_other");
    setLook(other, "link");
    connect(other, &QPushButton::clicked, this, [this] {
        // Copied before close(), so the event doesn't depend on the dialog's members afterwards.
        const auto accnt = this->line.transAccnt;
        close(false);
        EventLocator::dispatchEvent(EventTypes::OPEN_ME, accnt);
    });
    remark->setPlainText(line.taRemark);
    remark->setMinimumWidth(Theme::size(320));
    Column{Row{what, stretch, other}, remark, okCancel([this] { save(); })}.attachTo(content());
    // A missing account number counts as 0, which hides the link for lines that weren't
    // transferred.
    other->setVisible(line.transAccnt.orZero() > 0);
    quitBtn = remark;
}

void AccountRemarkWnd::save()
{
    const auto text = remark->toPlainText().trimmed();
    // Spaces at the ends don't count as a change: if "late" is stored, "late " closes the dialog
    // without calling the server.
    if (text == line.taRemark)
        return close();
    const auto &update = history ? AccountFacadeService::updateHistoryTaremark : AccountFacadeService::updateTaremark;
    update(line.id, text, {this, [this] {
                               const auto id = line.id;
                               close();
                               EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, {id});
                           }});
}
