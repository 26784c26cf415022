#pragma once

#include "app/window/module_area.h"
#include "base/entity.h"

class ActionList;
class ChoiceBox;
class DateField;
class ListAnswer;
class ListView;
struct ListQuery;

// Payments by phone that the guest has made and no folio has. Somebody who may has the hotel post them.
class ScanPayLogClient : public HistroyClient
{
    Q_OBJECT

public:
    ScanPayLogClient();
    void opened() override;

private:
    void ask(const ListQuery &query, const ListAnswer &show);
    void mend(const QVariant &row);
    void open(const QVariant &row);

    QVariant justMended; // until the log tells how it went
    ChoiceBox *scanStatus, *scanChannel, *accntType;
    DateField *dateStart, *dateEnd;
    ListView *list;
    ActionList *actions;
};
