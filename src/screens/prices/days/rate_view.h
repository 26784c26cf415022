#pragma once

#include "hotel/rate/chosen_rate.h"
#include "ui/forms/layout.h"
#include "ui/panels/opened.h"

class Draft;

// One of the views beside the prices of the day, with its buttons below.
class RateView : public OCGroup
{
    Q_OBJECT

public:
    using OCGroup::OCGroup;

    // Tells why prices weren't saved. They may have to reach the group's server.
    Reply<Fault> pricesFailed();

protected:
    // What stands in the fields now is nobody's work; what is typed from here on isn't left unasked.
    void beginWork();
    void endWork() { before.reset(); }
    // For the place in the hotel's lists.
    static QWidget *orderField();
    // Fields that lack room scroll above their buttons.
    void lay(const Column &fields, const LayoutItem &buttons);
    // The last row: Cancel leaves the view.
    LayoutItem okCancel(const QString &okKey, std::function<void()> ok);

Q_SIGNALS:
    // The user is done here.
    void left();
    // The hotel has other rate codes or prices now.
    void saved();
    // Perhaps it has, but no answer came; what was typed still stands here.
    void unheard();

private:
    QStringList typed() const;
    std::optional<QStringList> before;
    Draft *draft = nullptr;
};
