#pragma once

#include "hotel/rate/selected_ratecode_prices.h"
#include "ui/forms/layout.h"
#include "ui/panels/oc_container.h"

class UnsavedChanges;

// Base class of the views that the price screen shows beside today's prices.
class PriceScreenView : public OCGroup
{
    Q_OBJECT

public:
    using OCGroup::OCGroup;

    // Returns a handler that emits saveFailedOrReplyLost(), and shows why prices weren't saved, for example because the
    // hotel group's server can't be reached.
    Callback<Fault> createSaveErrorHandler();

protected:
    // From now on, the user has to save or discard edits before leaving the view.
    void startTrackingChanges();
    void stopTrackingChanges() { initialFieldValues.reset(); }
    // Creates the field for the record's position in the hotel's lists.
    static QWidget *createListPositionField();
    // Shows the fields with the buttons below. If there isn't enough space, the fields can be scrolled, and the buttons
    // remain visible.
    void layOutWithButtons(const Column &fields, const LayoutItem &buttons);
    // Returns a row with the buttons OK and Cancel. Cancel leaves the view.
    LayoutItem createOkCancelButtons(const QString &okKey, std::function<void()> ok);

Q_SIGNALS:
    void leaveRequested();
    void pricesSaved();
    // Emitted when a save has failed or its reply was lost, so that the server's prices may have changed. The fields
    // keep the user's values.
    void saveFailedOrReplyLost();

private:
    QStringList enteredFieldValues() const;
    std::optional<QStringList> initialFieldValues; // set while changes are tracked
    UnsavedChanges *unsavedChanges = nullptr;
};
