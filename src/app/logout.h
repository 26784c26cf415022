#pragma once

class QWidget;

// What the user means by leaving: parks the work of the shown screen, asks about work that isn't saved, tells the
// server and goes back to the login form. The tray opens beside its button.
void logout(QWidget *trayButton = nullptr);
