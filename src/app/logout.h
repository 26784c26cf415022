#pragma once

#include <QString>

class QWidget;

// What the user means by leaving: parks the work of the shown screen, asks about work that isn't saved, tells the
// server and goes back to the login form, that of another registered hotel where one is named. The tray opens beside
// its button.
void logout(QWidget *trayButton = nullptr, const QString &hotelCode = {});

// Ends the program from within a login, once the user has confirmed it. Work that isn't saved waits in the tray for the
// next one.
void closeProgram();
