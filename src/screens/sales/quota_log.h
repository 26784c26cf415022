#pragma once

#include "ui/grids/record_model.h"

struct MarketActivity;

// Returns columns for the period, the quota of each weekday, and the user who has set it. The fields `beginField` and
// `endField` contain the first and the last day.
QList<GridColumn> createQuotaListColumns(const QByteArray &beginField, const QByteArray &endField,
                                         const QString &dateFormat);

// Lists all earlier quotas of the activity.
void openQuotaLog(const MarketActivity &activity);
// Lists when hotels have joined or left the activity.
void openActivityHotelSignUpLog(const MarketActivity &activity);
