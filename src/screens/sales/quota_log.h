#pragma once

#include "ui/grids/record_model.h"

struct MarketActivity;

// Rows of quotas: the period, what holds on each weekday, and who said so.
QList<GridColumn> quotaColumns(const QByteArray &begin, const QByteArray &end, const QString &format);

// What was ever set for an activity, and who signed up for it.
void openQuotaLog(const MarketActivity &activity);
void openSignupLog(const MarketActivity &activity);
