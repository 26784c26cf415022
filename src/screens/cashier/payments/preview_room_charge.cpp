#include "screens/cashier/payments/preview_room_charge.h"

#include "base/text/language.h"
#include "hotel/folio/folio_service.h"
#include "hotel/staff/session.h"
#include "ui/grids/grid.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>

void PreviewRoomCharge::open(const AccountDto &request, const Callback<AccountDto> &post)
{
    const auto showPrices = [=](const QVariantList &rooms) {
        auto *dialog = new PreviewRoomCharge(request, rooms);
        QWidget *const noAnchor = nullptr;
        dialog->DialogWithResult::open(noAnchor, post);
    };
    FAccountSubFacadeService::preAddRoomCharge(request, {UserManager::sessionContext(), showPrices});
}

PreviewRoomCharge::PreviewRoomCharge(const AccountDto &request, const QVariantList &rooms)
    : DialogWithResult("folio_room_charge")
{
    auto *list = new Grid({{"rmno", "room_no", 80},
                           {"name", "name", 170},
                           {"wholeDay", "promt_day", 100},
                           {"halfDay", "promt_half_day", 100}});
    list->setRowIdentity("rmno");
    list->setRows(rooms);
    list->setMinimumSize(Theme::size(480), Theme::size(160));
    const auto createChargeButton = [&](const char *caption, const char *amountField, Days days) {
        Money total; // remains unset, and isn't displayed, if the server doesn't return the amounts
        for (const auto &room : rooms) {
            const auto amount = value(room, amountField);
            if (!amount.isNull())
                total += Money(amount.toDouble());
        }
        auto *button = new QPushButton((Language::text(caption) + "  " + total.toString()).trimmed());
        button->setEnabled(!rooms.isEmpty());
        connect(button, &QPushButton::clicked, this, [this, request, days] {
            auto result = request;
            result.fixedCharge->amount = days; // the server expects the number of days here, not money
            closeWithResult(result);
        });
        return button;
    };
    auto *halfDayButton = createChargeButton("promt_half_day", "halfDay", HalfDay);
    auto *wholeDayButton = createChargeButton("promt_day", "wholeDay", WholeDay);
    auto *cancelButton = createPushButton("cancelLabel", this, [this] { dismiss(); });
    Column{list, Row{stretch, halfDayButton, wholeDayButton, cancelButton}}.attachTo(content());
}
