#pragma once

#include "ui/panels/callout_panel.h"

class QLabel;
class QScrollArea;
class QVBoxLayout;

// The unfinished records in the tray, as cards. A click on a card opens the record.
class UnfinishedRecordsPanel : public CalloutPanel
{
    Q_OBJECT

public:
    explicit UnfinishedRecordsPanel(QWidget *owner = nullptr);
    void opened() override;

protected:
    void setInitialFocus() override;

private:
    void showRecordCards();

    QVBoxLayout *cardLayout;
    QLabel *emptyListLabel;
    QWidget *cardArea;
    QScrollArea *scrollArea;
    QList<QPair<QString, QWidget *>> openScreenButtonsByScreenName; // screen names, with the buttons that open them
};
