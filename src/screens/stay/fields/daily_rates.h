#pragma once

#include "hotel/stay/stay.h"
#include "ui/panels/callout_panel.h"

class NumericTextinput;
class QLabel;

namespace DailyRates {
// Removes the rows that only contain the discount of a market activity (a promotion), so that one row per night
// remains.
QList<RsvRate> removePromotionDiscountRows(QList<RsvRate> rows);
// Opens a dialog with the prices of a stored stay's remaining nights. If `isEditable`, the user can change them, and
// `proceed` is called after the prices are saved.
void open(const FMasterDto &stay, bool isEditable, const Callback<> &proceed);
} // namespace DailyRates

// The dialog with the price of each night.
class ResrvEditRsvRateCalloutPanel : public CalloutPanel
{
    Q_OBJECT

public:
    ResrvEditRsvRateCalloutPanel(const FMasterDto &stay, const QList<RsvRate> &nights, bool isEditable);

protected:
    // If the user has done nothing else since they requested this dialog, their next keys are meant for it.
    bool isExpectedByUser() const override { return UserActionId::current().isLatest(); }
    void setInitialFocus() override;

    const QList<RsvRate> nights;
    QList<NumericTextinput *> priceInputs; // one per night
    QWidget *initialFocusWidget;

private:
    void updateTotalPrice();
    void validateAndSavePrices();
    // Asks the server for each changed price whether this user may grant it. Then saves all of them.
    void checkPricePermissionsAndSave(QList<RsvRate> uncheckedNights, const QList<RsvRate> &changedNights);

    // Focuses the price of this night, and tells the user that it isn't allowed.
    void rejectPrice(const RsvRate &night);

    const QString rmtype, ratecode;
    QLabel *sumLabel;
};

// The dialog for long stays, which the name calls "LBF". It can also set one price for a range of nights, because
// editing each night would take too long.
class EditRsvRateForLBF : public ResrvEditRsvRateCalloutPanel
{
    Q_OBJECT

public:
    EditRsvRateForLBF(const FMasterDto &stay, const QList<RsvRate> &nights, bool isEditable);

private:
    // `last` is included. An empty text clears the prices.
    void setPriceOfNights(const QDate &first, const QDate &last, const QString &priceText);
};
