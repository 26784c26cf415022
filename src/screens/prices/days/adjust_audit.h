#pragma once

#include "hotel/price/rate_adjustment.h"
#include "screens/prices/days/price_screen_view.h"

template <class Context>
struct Action;
class SingleChoiceButtonBar;
class CompletionHandler;
class ListCallback;
class ListView;

// Lists the price adjustments that hotels of the group have requested. The user approves or rejects them.
class ListRatecodeAdjustAudit : public PriceScreenView
{
    Q_OBJECT

public:
    ListRatecodeAdjustAudit();
    void opened() override;

private:
    void fetchAdjustments(const ListCallback &show);
    Action<QVariant> createDecisionAction(const char *caption, QLatin1String newState);
    void approveOrRejectAdjustment(const QVariant &row, const QString &state, const CompletionHandler &done);
    void saveApprovalDecision(const CodeRatecodeDetailAdjust &adjustment, const CompletionHandler &done);

    SingleChoiceButtonBar *statusRadioBtnGroup;
    ListView *dg; // the adjustments
};
