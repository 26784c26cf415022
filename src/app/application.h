#pragma once

#include <QStackedWidget>
#include <functional>

// The main window of the program. It shows either the login or the main view, and EventTypes::SWITCH_WINDOW switches
// between them.
class ApplicationWindow : public QStackedWidget
{
    Q_OBJECT

public:
    // Each view is created when it is first shown.
    using ViewFactory = std::function<QWidget *()>;
    ApplicationWindow(ViewFactory login, ViewFactory main);
    ~ApplicationWindow() override;

    // Initializes everything that the views need. Returns an error text, which is empty on success.
    static QString initializeServices();

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    enum View { Login, Main };
    void fitWindowToScreen();
    void showView(View view);
    void handleLoginLogoutOrExit(const QString &command);

    ViewFactory viewFactories[2]; // the index is a View
    QWidget *views[2] = {};
};
