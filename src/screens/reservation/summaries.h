#pragma once

class ShownStay;
class StepSummaryPanel;

// Each function creates the lines that summarise one step of the reservation form.
StepSummaryPanel *createBlocksStepSummaryPanel(ShownStay &stay);
StepSummaryPanel *createBookerStepSummaryPanel(ShownStay &stay);
StepSummaryPanel *createSalesStepSummaryPanel(ShownStay &stay);
