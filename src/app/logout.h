#pragma once

#include <QString>

class QWidget;

// Logs the user out and shows the login form. Before that, stores the open record in the tray, the list of unfinished
// records. If some of these records aren't saved on the server, the user can open the tray instead, which appears next
// to `trayButton` or, without one, in the middle of the window. `nextHotelCode` selects another hotel for the next
// login.
void logout(QWidget *trayButton = nullptr, const QString &nextHotelCode = {});

// Ends the program after the user has confirmed it. Unsaved records stay in the tray until the next login.
void exitProgramAfterConfirmation();
