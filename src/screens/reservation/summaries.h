#pragma once

class ShownStay;
class StaySummary;

StaySummary *createBlocksSummary(ShownStay &stay);
StaySummary *createBookerSummary(ShownStay &stay);
StaySummary *createSalesSummary(ShownStay &stay);
