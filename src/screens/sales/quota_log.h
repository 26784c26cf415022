#pragma once

#include "ui/grids/record_model.h"

struct MarketActivity;

// Returns columns for the period, the quota of each weekday, and the user who has set it.
QList<GridColumn> quotaColumns(const QByteArray &begin, const QByteArray &end, const QString &format);

// Open a list of all earlier quotas of the activity, or of the times when the hotel has joined or left it.
void openQuotaLog(const MarketActivity &activity);
void openSignupLog(const MarketActivity &activity);
