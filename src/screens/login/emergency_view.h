#pragma once

#include "hotel/workstation/zip_file.h"
#include "screens/login/login_page.h"

class ButtonBar;
class Grid;
class QLabel;

// The hotel's lists without its server: each is saved where the user says, and opened. The program itself doesn't read
// them.
class EmergencyView : public LoginPage
{
    Q_OBJECT

public:
    EmergencyView();
    void opened() override;
    void closed() override;

private:
    void showDatabase();
    void saveSelectedList();

    QString hotel;
    ZipFile archive;
    QLabel *title, *status;
    ButtonBar *databaseButtons;
    Grid *exportList;
    QPushButton *back;
};
