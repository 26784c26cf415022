#pragma once

#include "hotel/rate/rate_selection.h"
#include "ui/forms/layout.h"
#include "ui/panels/oc_container.h"

class UnsavedChanges;

// One of the views beside the prices of the day, with its buttons below.
class RateView : public OCGroup
{
    Q_OBJECT

public:
    using OCGroup::OCGroup;

    // Tells why prices weren't saved. They may have to reach the group's server.
    Callback<Fault> priceErrorHandler();

protected:
    // What stands in the fields now is nobody's work; what is typed from here on isn't left unasked.
    void startTrackingChanges();
    void stopTrackingChanges() { initialValues.reset(); }
    // For the place in the hotel's lists.
    static QWidget *orderField();
    // Fields that lack room scroll above their buttons.
    void layOutWithButtons(const Column &fields, const LayoutItem &buttons);
    // The last row: Cancel leaves the view.
    LayoutItem okCancel(const QString &okKey, std::function<void()> ok);

Q_SIGNALS:
    // The user is done here.
    void leaveRequested();
    // The hotel has other rate codes or prices now.
    void saved();
    // Perhaps it has, but no answer came; what was typed still stands here.
    void saveOutcomeUnknown();

private:
    QStringList fieldValues() const;
    std::optional<QStringList> initialValues;
    UnsavedChanges *draft = nullptr;
};
