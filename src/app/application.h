#pragma once

#include <QStackedWidget>
#include <functional>

// The one window. It shows the login or the main view, and changes between them when the bus says so.
class ApplicationWindow : public QStackedWidget
{
    Q_OBJECT

public:
    // Each view is made at its first use and kept.
    using ViewFactory = std::function<QWidget *()>;
    ApplicationWindow(ViewFactory login, ViewFactory main);
    ~ApplicationWindow() override;

    // Readies everything that a view needs; answers what is wrong with the configuration, or an empty text.
    static QString initialize();

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void fitScreen();
    void switchTo(int state);
    void switchWindow(const QString &command);

    ViewFactory viewFactories[2];
    QWidget *views[2] = {};
};
