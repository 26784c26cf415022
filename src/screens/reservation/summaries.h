#pragma once

class ShownStay;
class StepSummaryPanel;

StepSummaryPanel *createBlocksStepSummaryPanel(ShownStay &stay);
StepSummaryPanel *createBookerStepSummaryPanel(ShownStay &stay);
StepSummaryPanel *createSalesStepSummaryPanel(ShownStay &stay);
