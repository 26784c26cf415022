#pragma once

#include "app/window/module_area.h"
#include "hotel/cashier/article_sale.h"

class ActionBar;
class ActionList;
class FieldTable;
class Grid;
class ListView;
class NumericTextinput;
class PaymentForm;
class QLabel;
class SuggestDataInput;

// Articles for whoever pays at once: code, quantity, next line, pay. Beside it stand the sales of before, to look at,
// to print again and to undo.
class PayClient : public HistroyClient
{
    Q_OBJECT

public:
    PayClient();
    void opened() override;
    void closed() override;
    void refresh() override;
    void leaving(const Reply<> &go) override;
    QString memberUse() const override;

private:
    QWidget *makeEntry();
    void setEntering(bool now);
    void begin();
    void start();
    void giveUp();
    void paidBy(const QList<CardPayment> &payments);
    void paidLate(const CardPayment &late);
    void addArticle();
    void edited(int row, const QByteArray &field);
    void showSale();
    void showClosed();
    void showChosen();
    void showWay();
    void pay();
    void post(bool isGivenUp = false);
    void send(bool isGivenUp);
    void print(const QString &closeId);
    void undo(const ArticleSale &chosen, const Reply<> &done);

    bool entering = false;
    bool isPosting = false;
    ArticleSale sale;
    QDateTime begun; // the sale that is sent once
    QString shownWay;
    Latest latestNumber;

    SuggestDataInput *businessPro, *article;
    NumericTextinput *quantity;
    QWidget *outlet, *entry;
    Grid *dg;
    FieldTable *fields;
    PaymentForm *payment;
    QLabel *sumEditDg, *paid;
    QPushButton *okBtn, *cancelBtn;
    ListView *closedSales;
    ActionList *actions;
    ActionBar *bar;
};
