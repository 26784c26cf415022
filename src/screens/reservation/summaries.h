#pragma once

class ShownStay;
class StaySummary;

// What the steps of a reservation hold.
StaySummary *blocksSummary(ShownStay &stay);
StaySummary *bookerSummary(ShownStay &stay);
StaySummary *salesSummary(ShownStay &stay);
