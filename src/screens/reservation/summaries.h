#pragma once

class ShownStay;
class StaySummary;

StaySummary *blocksSummary(ShownStay &stay);
StaySummary *bookerSummary(ShownStay &stay);
StaySummary *salesSummary(ShownStay &stay);
