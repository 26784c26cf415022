#pragma once

class ShownStay;
class StaySummary;

StaySummary *createBlocksStepSummaryPanel(ShownStay &stay);
StaySummary *createBookerStepSummaryPanel(ShownStay &stay);
StaySummary *createSalesStepSummaryPanel(ShownStay &stay);
