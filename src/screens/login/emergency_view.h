#pragma once

#include "hotel/workstation/zip_archive_reader.h"
#include "screens/login/login_window_page.h"

class SingleChoiceButtonBar;
class Grid;
class QLabel;

// The lists that the program has stored in case the hotel's server is down. The user can save them as files for other
// programs.
class EmergencyView : public LoginWindowPage
{
    Q_OBJECT

public:
    EmergencyView();
    void opened() override;
    void closed() override;

private:
    enum Database { Real, Training }; // in the order of the buttons
    void showDownloadedLists();
    void exportSelectedList();
    // Opens the saved file in the program for such files, usually a spreadsheet program.
    void saveAndOpenList(const QString &archiveEntry, QString path);

    QString hotel; // its code
    ZipArchiveReader archiveWithLists;
    QLabel *title, *status;
    SingleChoiceButtonBar *realOrTrainingDatabaseButtons;
    Grid *exportableListsGrid;
    QPushButton *backButton;
};
