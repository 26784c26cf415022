#include "screens/cashier/payments/pay_client.h"

#include "app/commands.h"
#include "app/records/list_actions.h"
#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/calls/sql.h"
#include "hotel/calls/underway.h"
#include "hotel/folio/cashier_shift.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/system/system_service.h"
#include "local/codes/code_lists.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"
#include "screens/cashier/bills/print_bills.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/cashier/payments/card_entry.h"
#include "screens/cashier/payments/payment_form.h"
#include "screens/cashier/payments/undo_cards.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_table.h"
#include "ui/hands/shortcut.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QLabel>

namespace {

struct Chosen
{
    bool entering;
    ArticleSale sale; // of the list
};

QString saleSetting(const char *item)
{
    return SysOptionUtil::getSysOptionByCatalogItem("account", QLatin1String(item));
}
bool isNumbered() { return saleSetting("ta_no_mode") == u"T"; }
// Cash gets its number from the hotel, where that counts the vouchers.
bool isNumbered(const CodeTransaction &way)
{
    const bool isCash = way.categoryCode == u'A' ||
                        LocalDBUtil::getCodeBaseFlagByParentCodeKeyCode("payment_category", way.categoryCode) == u'A';
    return way.catBal == u'F' && isNumbered() && isCash;
}

// The list puts a letter before the number.
QString numberOf(const ArticleSale &sale) { return sale.closeId.mid(1); }

GridColumn shownAs(GridColumn column, std::function<QVariant(const QVariant &row)> text)
{
    column.text = std::move(text);
    return column;
}

QVariant worthOf(const QVariant &row) { return "￥" + toRecord<SoldArticle>(row).worth().toString(); }
QVariant countOf(const QVariant &row) { return value(row, "num").toDouble(); }
const AmountForm pieces{.floatFigure = 0};
QWidget *countEditor(QWidget *parent, const QVariant &) { return new NumericTextinput(pieces, parent); }

QList<GridColumn> articleColumns()
{
    GridColumn price{"price", "price", 60};
    if (saleSetting("article_amount_mode_f") == u"T")
        price.editor = NumericTextinputEditor;
    return {{"code", "code", 60},
            {"descript|descriptEn", "goods", 150},
            {.field = "num",
             .title = "count_gridColumn_vy_now_pay_acc",
             .width = 60,
             .text = countOf,
             .editor = countEditor},
            price,
            {"isFree", "free", 45, GridColumn::Tick},
            shownAs({{}, "amount", 80}, worthOf)};
}

// All captions of the sale stand in line.
const FormLayout::Measures inLine{
    .paddingLeft = 0, .paddingTop = 0, .paddingRight = 0, .horizontalGap = 6, .verticalGap = 8, .headerWidth = 88};

Form lined(LayoutItems items)
{
    const Form form(items);
    form->measures = inLine;
    form->measures.verticalGap = 0; // the column has its own
    return form;
}

// The latest sale first, each with its lines together.
void listClosed(const ListQuery &, const ListAnswer &show)
{
    const auto answer = [show](const QVariantList &rows) {
        QMap<qint64, QVariantList> sales;
        for (const auto &row : rows) {
            auto line = toMap(row);
            const auto closeId = line["closeId"].toString();
            auto &sale = sales[-closeId.mid(1).toLongLong()];
            line["id"] = closeId + u'/' + QString::number(sale.size());
            sale.append(line);
        }
        QVariantList all;
        for (const auto &sale : std::as_const(sales))
            all += sale;
        show(all);
    };
    AccountFacadeService::listAccountArticleClosed(ArticleSale::businessAccount(),
                                                   {UserManager::whileLoggedIn(), answer});
}

// What a card may have paid of a sale that is given up has to be known first: nothing else would say what it was for.
void afterCards(const Reply<> &free) { CardEntry::afterEarlier({ArticleSale::businessAccount()}, free); }

} // namespace

PayClient::PayClient()
    : businessPro(new SuggestDataInput(SuggestCodeDescript, serverList("business_f")))
    , article(new SuggestDataInput(SuggestArticle,
                                   [this] { return LocalDBUtil::getCodeArticleFuzzyQuery(businessPro->text()); }))
    , quantity(new NumericTextinput(pieces))
    , dg(new Grid)
    , payment(new PaymentForm(inLine))
    , sumEditDg(new QLabel)
    , paid(new QLabel)
    , okBtn(new QPushButton)
    , cancelBtn(new QPushButton)
    , closedSales(new ListView({.source = listClosed,
                                .columns = {{"genDate", "datetime", 97, GridColumn::Text, "MM-DD JJ:NN"},
                                            {"item|itemEn", "goods", 111},
                                            amountColumn("count", "count_gridColumn_vy_now_pay_acc", 50),
                                            amountColumn("price", "amount", 72),
                                            {"type|typeEn", "pay_type", 90},
                                            {"taNo", "taNo", 90}}}))
{
    setRefreshEnable(true);
    auto quit = quitAction<Chosen>();
    quit.shows = [](const Chosen &at) { return !at.entering; };
    const QList<Action<Chosen>> table{
        {.caption = "sale_new",
         .icon = "add",
         .keys = Qt::ALT | Qt::Key_N,
         .shows = [](const Chosen &at) { return !at.entering; },
         .call = [this](const Chosen &, const Done &) { begin(); }},
        {.caption = "print",
         .icon = "print",
         .shows = [](const Chosen &at) { return !at.entering; },
         .refusal = [](const Chosen &at) { return at.sale.closeId.isEmpty() ? "select_one_record" : ""; },
         .call = [this](const Chosen &at, const Done &) { print(numberOf(at.sale)); }},
        {.caption = "sale_undo",
         .icon = "undo",
         .shows = [](const Chosen &at) { return !at.entering; },
         .right = "act!postingcenter",
         .refusal =
             [](const Chosen &at) {
                 return at.sale.closeId.isEmpty() ? "select_one_record" : isNumbered() ? "now_pay_acc_pro_bill_no" : "";
             },
         .question =
             [](const Chosen &at) {
                 const auto question =
                     LanguageUtil::getMessage(Language::text("arg_ok_want_cancel_bill_no"), numberOf(at.sale));
                 return TheAlert::about(question,
                                        {settlementText(QVariantMap{{"genDate", at.sale.soldAt},
                                                                    {"charge", at.sale.total().toDouble()}})});
             },
         .call = [this](const Chosen &at, const Done &done) { undo(at.sale, done); }},
        {.caption = "article_storage",
         .icon = "shop",
         .shows = [](const Chosen &at) { return !at.entering && Views::hasClient(StaticConst::CLIENT_ARTICLE); },
         .call = [](const Chosen &, const Done &) { openScreen(StaticConst::CLIENT_ARTICLE); }},
        quit};
    actions = new Actions<Chosen>(this, table, [this] { return Chosen{entering, entering ? ArticleSale() : sale}; });

    connect(closedSales->grid, &Grid::rowsSelected, this, &PayClient::showChosen);
    connect(closedSales, &ListView::filled, this, &PayClient::showChosen);
    actions->actOn(closedSales, "sale_undo");
    // What is printed and undone together stands out together.
    closedSales->grid->setRowColour([this](const QVariant &row, const QColor &plain) {
        return !sale.closeId.isEmpty() && value(row, "closeId") == sale.closeId ? Theme::colour(Theme::Hover) : plain;
    });
    auto *sales = new OCContainer;
    bar = new ActionBar(actions);
    bar->setMinimumHeight(Theme::size(Theme::Control)); // the list stays where it is
    Column{noMargin, bar, {closedSales, 1}}.attachTo(sales);
    Row{{makeEntry(), 9}, {sales, 10}}.attachTo(this);
    setEntering(false);
}

QWidget *PayClient::makeEntry()
{
    auto *line = new OCContainer;
    auto *add = new QPushButton(icon("add"), {});
    auto *remove = new QPushButton(icon("delete"), {});
    setTip(add, "sale_add_line");
    setTip(remove, "delete_label");
    remove->setFocusPolicy(Qt::ClickFocus);
    entry = line;
    businessPro->holdsKeys = true; // another outlet has other articles
    article->holdsKeys = true;     // the quantity of what isn't there is no use
    connect(add, &QPushButton::clicked, this, &PayClient::addArticle);
    connect(remove, &QPushButton::clicked, this, [this] {
        if (const int row = dg->currentIndex().row(); row >= 0 && sale.payments.isEmpty()) {
            sale.articles.removeAt(row);
            showSale();
        }
    });
    shortcut(dg, Qt::Key_Delete, [remove] { remove->click(); });
    connect(businessPro, &DropField::changed, this, [this] {
        article->forgetSuggestDatas();
        if (sale.payments.isEmpty()) {
            sale.articles.clear();
            showSale();
        }
    });
    auto *count = new QLabel;
    setCaption(count, "count_gridColumn_vy_now_pay_acc");
    quantity->setFixedWidth(Theme::size(60));
    lined({"folio_item", {article, 1}, count, quantity, add, remove}).attachTo(line);
    line->setDefaultButton(add);
    add->setDefault(false); // the sale's own button stands out
    // Enter without an article: nothing more, on to the payment.
    connect(article->textInput, &QLineEdit::returnPressed, this, [this] {
        if (!article->text().isEmpty() || sale.articles.isEmpty())
            return quantity->setFocus(Qt::TabFocusReason);
        acceptField(article);
        payment->focusAmount();
    });
    // The lines that stand between are passed over. Nothing is sold without an outlet.
    connect(businessPro, &DropField::committed, this, [this] {
        afterFocusChange(article, [this] {
            if (businessPro->text().isEmpty() && article->textInput->hasFocus())
                refuseField(businessPro, "select_operating_item");
            else if (dg->hasFocus())
                article->setFocus(Qt::TabFocusReason);
        });
    });
    connect(dg, &Grid::edited, this, &PayClient::edited);

    auto *taNo = new QLineEdit, *remark = new QLineEdit;
    auto *copies = new CusNumericStepper;
    fields = new FieldTable(this, {{"taNo", nullptr, taNo, {.locks = {"numbered", "idle"}}},
                                   {"copies", nullptr, copies},
                                   {"remark", nullptr, remark, {.locks = {"idle"}}}});

    auto *side = new OCContainer;
    outlet = new QWidget;
    lined({"sale_project", businessPro}).attachTo(outlet);
    auto held = outlet->sizePolicy();
    held.setRetainSizeWhenHidden(true);
    outlet->setSizePolicy(held);
    setText(okBtn, "sale_pay");
    setText(cancelBtn, "cancelLabel");
    setLook(sumEditDg, "title");
    sumEditDg->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    setLook(paid, "muted");
    paid->setWordWrap(true);
    side->setDefaultButton(okBtn);
    connect(okBtn, &QPushButton::clicked, this, [this] { FieldTable::submit(this, {whileOpen(), [this] { pay(); }}); });
    connect(cancelBtn, &QPushButton::clicked, this, &PayClient::giveUp);
    shortcut(payment, Qt::ALT | Qt::Key_N, [this] { begin(); }); // drops what was entered
    connect(payment, &PaymentForm::wayChanged, this, &PayClient::showWay);
    // The list of articles opens below them, where it hides neither the lines nor their sum.
    Column{noMargin,
           Row{noMargin, {outlet, 1}, {sumEditDg, 1}},
           {dg, 1},
           line,
           lined({"taNo", taNo, "sale_prints", copies}),
           lined({"remark", remark}),
           payment,
           paid,
           Row{noMargin, stretch, okBtn, cancelBtn}}
        .attachTo(side);
    return side;
}

void PayClient::opened()
{
    dg->setColumns(articleColumns());
    bool isNumber = false;
    const auto copies = saleSetting("payclient_print_num");
    if (const int count = copies.toInt(&isNumber); isNumber || (copies.isEmpty() && !copies.isNull()))
        fields->set("copies", count);
    if (!ArticleSale::businessAccount().isSet())
        TheAlert::show(Language::text("now_pay_bill_acc_fault"));
    else
        closedSales->search();
    EventLocator::listen(EventTypes::ACCOUNTVIPSEL, whileOpen(),
                         [this](const QString &, const QVariant &card) { payment->payWith(card); });
    setEntering(false);
}

void PayClient::closed()
{
    sale = {};
    begun = {}; // the next sale asks what became of it
    CardPayments::desk()->sell({});
    showSale();
}

QString PayClient::memberUse() const
{
    return payment->takesCard() ? QStringLiteral("account") : HistroyClient::memberUse();
}

// What is being entered stays.
void PayClient::refresh()
{
    showSale(); // the language may be another one
    if (ArticleSale::businessAccount().isSet())
        closedSales->reload();
}

void PayClient::leaving(const Reply<> &go)
{
    if (isPosting || (entering && !sale.charged().isEmpty()))
        return void(TheAlert::show(Language::text("sale_card_charged")));
    if (!entering)
        return go();
    if (sale.articles.isEmpty())
        return afterCards(go);
    TheAlert::offer(Language::text(begun.isValid() ? "sale_unknown" : "sale_unfinished"),
                    {whileOpen(), [go] { afterCards(go); }});
}

void PayClient::setEntering(bool now)
{
    entering = now;
    for (auto *widget : std::initializer_list<QWidget *>{outlet, entry, payment, okBtn, cancelBtn})
        widget->setVisible(now);
    fields->lock("idle", !now);
    actions->refresh();
    // There the next sale begins.
    if (auto *begins = now ? nullptr : nextField(bar, bar))
        begins->setFocus(Qt::OtherFocusReason);
}

void PayClient::begin()
{
    const Reply<> next{this, [this] { start(); }};
    const bool isCharged = !sale.charged().isEmpty();
    // What got lost is followed up without this screen, but for what a card was charged.
    if (begun.isValid() && !isPosting)
        return isCharged ? post() : leaving(next);
    if (isPosting || isCharged)
        return void(TheAlert::show(Language::text("sale_card_charged")));
    entering ? afterCards(next) : start();
}

void PayClient::start()
{
    sale = {};
    begun = {};
    CardPayments::desk()->sell({this, [this](const CardPayment &late) { paidLate(late); }});
    shownWay.clear();
    setEntering(true);
    fields->set("taNo", QString());
    fields->set("remark", QString());
    article->setText({});
    quantity->setValue(1);
    payment->begin(PaymentForm::Sale);
    showSale();
    businessPro->setFocus(Qt::TabFocusReason);
    // Whoever goes home to open them gives up what was entered.
    whileBooksAreOpen(Reply<>(), {whileOpen(), [](const QString &closed) { TheAlert::show(closed); }});
}

// The terminal or the hotel has found out what it did for this sale.
void PayClient::paidLate(const CardPayment &late)
{
    const auto given = std::find_if(sale.payments.begin(), sale.payments.end(), [&](const CardPayment &one) {
        return one.charged && late.line->pay < Money(0) && one.line->pay == -late.line->pay;
    });
    if (given != sale.payments.end()) {
        CardPayments::desk()->dropped({*given, late});
        sale.payments.erase(given);
        return showSale();
    }
    NoticeBar::say("sale card",
                   LanguageUtil::getMessage(Language::text("sale_card_arrived"), late.line->pay.toString()), {},
                   NoticeBar::MoneyOrDay);
    paidBy({late});
}

void PayClient::paidBy(const QList<CardPayment> &payments)
{
    for (auto paid : payments) {
        paid.line->taNo = sale.taNo;
        sale.payments.append(paid);
    }
    showSale();
    if (sale.due() == Money(0) && !isPosting)
        return post();
    shownWay.clear();
    payment->begin(PaymentForm::Sale, sale.due());
    payment->focusRest();
    TypedAhead::takesMoney(OCContainer::around(payment)); // nobody has seen yet what is left
}

// What a card was charged goes back first.
void PayClient::giveUp()
{
    if (isPosting)
        return;
    // Whether the payment arrived has to be known first.
    if (begun.isValid())
        return post(true);
    const Reply<> stop{this, [this] {
                           setEntering(false);
                           showChosen();
                       }};
    if (sale.charged().isEmpty())
        return afterCards(stop);
    TheAlert::ask(Language::text("sale_return_card"),
                  {this, [=, this] {
                       returnCards(sale.charged(), // some may have been given back meanwhile
                                   {this,
                                    [this](const CardPayment &back) {
                                        sale.payments.removeIf([&](const CardPayment &payment) {
                                            return payment.charged && payment.st->creditNo == back.st->creditNo;
                                        });
                                        showSale();
                                    }},
                                   stop);
                   }});
}

void PayClient::addArticle()
{
    if (returnToLeft(dg) || returnToLeft(quantity->parentWidget()))
        return;
    if (businessPro->text().isEmpty())
        return void(refuseField(businessPro, "select_operating_item"));
    const auto chosen = article->selectedItem<CodeArticle>();
    if (chosen.code.isEmpty())
        return void(refuseField(article, "folio_article_missing"));
    for (const auto &line : std::as_const(sale.articles))
        if (line.code == chosen.code) {
            quantity->setValue(1); // the next article has its own
            return void(refuseField(article, "sale_twice"));
        }
    if (quantity->value() == 0 || std::isnan(quantity->value()))
        return void(refuseField(quantity, "folio_quantity_missing"));
    SoldArticle line;
    line.code = chosen.code;
    line.descript = chosen.descript;
    line.descriptEn = chosen.descriptEn;
    line.num = quantity->value();
    line.price = chosen.price.toDouble();
    sale.articles.append(line);
    article->setText({});
    quantity->setValue(1);
    showSale();
    dg->selectRow(int(sale.articles.size()) - 1); // to be taken out again at once
    article->setFocus(Qt::TabFocusReason);
}

void PayClient::edited(int, const QByteArray &)
{
    sale.articles = dg->rows<SoldArticle>();
    showSale();
    afterFocusChange(article, [this] { article->setFocus(Qt::TabFocusReason); }); // the next line
}

void PayClient::showSale()
{
    article->showWhenFocusIn = sale.articles.isEmpty(); // its list would hide the payment
    const bool isPaid = !sale.payments.isEmpty();
    // Arrow keys open no cell: who moves through the lines may want to take one out.
    using View = QAbstractItemView;
    dg->setEditTriggers(entering && !isPaid ? View::DoubleClicked | View::AnyKeyPressed
                                            : View::EditTriggers(View::NoEditTriggers));
    dg->setFocusPolicy(sale.articles.isEmpty() ? Qt::ClickFocus : Qt::StrongFocus);
    if (dg->rows<SoldArticle>() != sale.articles) // a line that is being typed in stays
        dg->setRows(sale.articles);
    closedSales->grid->viewport()->update();
    entry->setEnabled(!isPaid);
    outlet->setEnabled(!isPaid);
    sumEditDg->setText(sale.articles.isEmpty()
                           ? QString()
                           : LanguageUtil::getMessage(Language::text("sum_info"), ' ' + sale.quantity().toString(),
                                                      ' ' + sale.total().toString()));
    QString text;
    if (isPaid)
        text = Language::text("sale_paid") + ' ' + sale.paidText();
    if (entering && isPaid)
        text += "    " + Language::text("settle_owed") + ' ' + sale.due().toString();
    paid->setText(text);
    if (entering)
        payment->setAmount(sale.due());
}

// With the latest one chosen.
void PayClient::showClosed()
{
    closedSales->clear();
    closedSales->search();
}

void PayClient::showChosen()
{
    if (entering)
        return;
    const auto row = closedSales->selected().value(0);
    sale = row.isValid() ? ArticleSale::of(closedSales->rows(), value(row, "closeId").toString()) : ArticleSale();
    fields->set("taNo", sale.taNo);
    fields->set("remark", sale.remark);
    showSale();
    actions->refresh();
}

void PayClient::showWay()
{
    const auto way = payment->code();
    if (!entering || std::exchange(shownWay, way.code) == way.code)
        return;
    if (kindOf(way) == PayKind::Points && option("member", "point_money_rate").isEmpty())
        TheAlert::show(Language::text("vuz_set_integral_exchange"));
    sale.isNumbered = isNumbered(way);
    latestNumber.forget();
    fields->lock("numbered", sale.isNumbered);
    fields->set("taNo", QString());
    const Unheard quiet; // it gets its number when it is posted
    if (sale.isNumbered)
        SystemFacadeService::findSysExtraId(
            {}, "TANO", {whileOpen(), latestNumber([this](const std::optional<SysExtraId> &counter) {
                             if (counter && entering)
                                 fields->set("taNo", SystemFacadeService::nextNumber(*counter));
                         })});
}

void PayClient::pay()
{
    if (isPosting)
        return;
    const bool isPaid = !sale.payments.isEmpty();
    sale.taNo = fields->text("taNo");
    sale.remark = fields->text("remark");
    if (payment->code().code.isEmpty() && !payment->isRight())
        return;
    if (businessPro->text().isEmpty())
        return void(refuseField(businessPro, "select_operating_item"));
    // What is typed already is sold too, and the new sum seen.
    if (!isPaid && !article->text().isEmpty())
        return addArticle();
    if (const auto fault = sale.fault(); !fault.isEmpty()) {
        TheAlert::show(fault, Language::infoAlert(), TheAlert::OK, nullptr,
                       {this, [this](TheAlert::Button) { article->setFocus(Qt::TabFocusReason); }});
        return;
    }
    const auto due = sale.due();
    if (due == Money(0) && isPaid)
        return post();
    if (due < Money(0) && kindOf(payment->code()) == PayKind::Points) {
        TheAlert::show(Language::text("point_unavailable"), Language::text("vuz_operation_tips"),
                       TheAlert::OK | TheAlert::CANCEL, nullptr,
                       {this, [this](TheAlert::Button) { payment->setFocus(Qt::TabFocusReason); }});
        return;
    }
    if (payment->amount() > Money::ofCents(std::abs(due.cents())))
        return payment->refuseAmount(LanguageUtil::getMessage(Language::text("sale_too_much"), due.toString()));
    const Reply<QString> failed{this, [this](const QString &why) {
                                    isPosting = false;
                                    if (!why.isEmpty())
                                        TheAlert::show(why, Language::infoAlert(), TheAlert::OK, nullptr,
                                                       {this, [this](TheAlert::Button) { payment->focusRest(); }});
                                }};
    const Reply<QList<CardPayment>> taken{this, [this](const QList<CardPayment> &payments) {
                                              isPosting = false;
                                              paidBy(payments);
                                          }};
    const Reply<> take{this, [=, this] {
                           if (payment->takeForSale(ArticleSale::businessAccount(), sale.remark, taken, failed))
                               isPosting = true;
                       }};
    // An earlier one may have been posted, and this one isn't paid yet.
    const Reply<Fault> told{this, [this](const Fault &fault) {
                                closedSales->reload();
                                fault.isTold ? TheAlert::show(fault.faultString) : MivoUtil::showFaultMessage(fault);
                            }};
    const auto begin = [=, this] {
        kindOf(payment->code()) == PayKind::Terminal ? sale.afterEarlier(take, told) : take();
    };
    // A card may have paid it before the power failed.
    const auto amount = due < Money(0) ? -payment->amount() : payment->amount();
    const auto alike = CardPayments::desk()->askOfLike(ArticleSale::businessAccount(), amount);
    alike.isEmpty() ? begin() : void(TheAlert::offer(alike, {this, begin}));
}

void PayClient::post(bool isGivenUp)
{
    isPosting = true;
    const auto isCounted = [](const CardPayment &payment) {
        const auto way = LocalDBUtil::getCodeTransactionByCode(payment.line->taCode);
        return way && isNumbered(*way);
    };
    const bool isNew = !begun.isValid();
    if (isNew)
        begun = newMoment();
    if (!isNew || std::ranges::none_of(sale.payments, isCounted))
        return send(isGivenUp);
    // A colleague may have taken money since the number was shown.
    const auto number = [=, this](const std::optional<SysExtraId> &counter) {
        for (auto &payment : sale.payments)
            if (counter && isCounted(payment))
                payment.line->taNo = SystemFacadeService::nextNumber(*counter);
        send(false);
    };
    SystemFacadeService::findSysExtraId({}, "TANO", {this, number}, {this, [this](const Fault &) { send(false); }});
}

void PayClient::send(bool isGivenUp)
{
    sale.post(begun,
              {this,
               [this](const QString &closeId) {
                   isPosting = false;
                   CardPayments::desk()->sold(sale.charged(), closeId.toDouble());
                   sale = {};
                   begun = {};
                   setEntering(false);
                   showSale();
                   showClosed();
                   if (fields->value("copies").toInt() > 0)
                       print(closeId);
               }},
              {this, [=, this](const Fault &fault) {
                   isPosting = false;
                   // What never arrived is given up; an earlier one is another sale.
                   const bool isGone = isGivenUp && Underway::mayResend(fault);
                   for (const auto &sent : Underway::of(fault))
                       if (isGone && !Underway::isEarlier(fault))
                           sent.forget();
                   if (isGone || !Underway::isOpen(fault)) {
                       begun = {};
                       sale.reopen(fault);
                       showSale();
                       if (isGivenUp)
                           return giveUp();
                       if (fault.kind == Fault::Business && sale.due() > Money(0))
                           payment->focusRest(); // a card that doesn't hold it all may pay a part
                   }
                   MivoUtil::showFaultMessage(fault);
               }});
}

void PayClient::print(const QString &closeId)
{
    AccountDto request;
    request.accnt = ArticleSale::businessAccount().toString();
    request.closeId = closeId;
    findBillHead(request, {UserManager::whileLoggedIn(), [closeId](QVariantMap head) {
                               head.insert({{"CheckUser", UserManager::getUserName()},
                                            {"CheckUserCode", UserManager::getUserCode()},
                                            {"ksCardNo", head["cardNo"]},
                                            {"VARO_FO_BILL_TYPE", "0"},
                                            {"VARO_FO_BILL_SORT", "0"},
                                            {"VARO_FO_BILL_CLASS", "0"},
                                            {"VARO_FO_BILL_KEY", closeId}});
                               const auto condition =
                                   sqlText(u"a.hotel_id = ? and a.hotel_group_id = ? and a.close_id = ?",
                                           {UserManager::getHotelId().toId(), UserManager::getHotelGroupId().toId(),
                                            closeId.toLongLong()});
                               BillPrintWndPM::printBill({"FO_BILL", closeId, head, "checkoutBill", condition});
                           }});
}

void PayClient::undo(const ArticleSale &chosen, const Reply<> &done)
{
    const auto number = numberOf(chosen);
    const Reply<> undone{this, [=, this] {
                             sale = {};
                             showSale();
                             setEntering(false);
                             closedSales->clear(); // nobody undoes it twice
                             done();
                         }};
    const Reply<Fault> failed{this, [this](const Fault &fault) {
                                  tellFault(fault, {closedSales, [this] { closedSales->reload(); }});
                              }};
    undoCards(number, {this, [=] {
                           AccountDto request;
                           request.accnt = number;
                           AccountSubFacadeService::revocationCheckOutPayClient(request, undone, failed);
                       }});
}
