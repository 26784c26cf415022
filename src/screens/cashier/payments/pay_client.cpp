#include "screens/cashier/payments/pay_client.h"

#include "app/commands.h"
#include "app/records/selected_row_actions.h"
#include "app/window/notice_bar.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "base/user_action.h"
#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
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
#include "screens/cashier/payments/card_refunds.h"
#include "screens/cashier/payments/payment_form.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_table.h"
#include "ui/input/shortcut.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QLabel>

namespace {

struct SaleActionContext
{
    bool isEnteringSale;
    ArticleSale selectedSale; // selected in the list
};

QString saleSetting(const char *item)
{
    return SysOptionUtil::getSysOptionByCatalogItem("account", QLatin1String(item));
}
bool hasAutoVoucherNumber() { return saleSetting("ta_no_mode") == u"T"; }
// Even if the hotel numbers its vouchers automatically, only cash payments get such a number.
bool hasAutoVoucherNumber(const CodeTransaction &way)
{
    const bool isCash = way.categoryCode == u'A' ||
                        LocalDBUtil::getCodeBaseFlagByParentCodeKeyCode("payment_category", way.categoryCode) == u'A';
    const bool isAllowedBeforeCheckOut = way.catBal == u'F';
    return isAllowedBeforeCheckOut && hasAutoVoucherNumber() && isCash;
}

// Removes the letter in front of the number.
QString settlementNumberOfSale(const ArticleSale &sale) { return sale.closeId.mid(1); }

GridColumn columnWithTextFunction(GridColumn column, std::function<QVariant(const QVariant &row)> text)
{
    column.text = std::move(text);
    return column;
}

QVariant articleLineAmountText(const QVariant &row)
{
    return "￥" + toRecord<SoldArticle>(row).fullAmount().toString();
}
QVariant quantityValue(const QVariant &row) { return value(row, "num").toDouble(); }
const AmountFormat wholeNumberFormat{.floatFigure = 0};
QWidget *createQuantityEditor(QWidget *parent, const QVariant &)
{
    return new NumericTextinput(wholeNumberFormat, parent);
}

QList<GridColumn> articleColumns()
{
    GridColumn price{"price", "price", 60};
    if (saleSetting("article_amount_mode_f") == u"T")
        price.createEditor = NumericTextinputEditor;
    return {{"code", "code", 60},
            {"descript|descriptEn", "goods", 150},
            {.field = "num",
             .title = "count_gridColumn_vy_now_pay_acc",
             .width = 60,
             .text = quantityValue,
             .createEditor = createQuantityEditor},
            price,
            {"isFree", "free", 45, GridColumn::CheckBox},
            columnWithTextFunction({{}, "amount", 80}, articleLineAmountText)};
}

// Aligns all captions of the sale.
const FormLayout::Measures saleFormMeasures{
    .paddingLeft = 0, .paddingTop = 0, .paddingRight = 0, .horizontalGap = 6, .verticalGap = 8, .headerWidth = 88};

Form createAlignedForm(LayoutItems items)
{
    const Form form(items);
    form->measures = saleFormMeasures;
    form->measures.verticalGap = 0; // the column has its own spacing
    return form;
}

// Returns the latest sale first. The lines of a sale stay together.
void fetchClosedSales(const ListCallback &show)
{
    const auto groupAndShowSales = [show](const QVariantList &rows) {
        QMap<qint64, QVariantList> sales;
        for (const auto &row : rows) {
            auto line = toMap(row);
            const auto closeId = line["closeId"].toString();
            auto &sale = sales[-closeId.mid(1).toLongLong()]; // negative, so that the latest one comes first
            line["id"] = closeId + u'/' + QString::number(sale.size());
            sale.append(line);
        }
        QVariantList saleLines;
        for (const auto &sale : std::as_const(sales))
            saleLines += sale;
        show(saleLines);
    };
    AccountFacadeService::listAccountArticleClosed(ArticleSale::salesAccount(),
                                                   {UserManager::sessionContext(), groupAndShowSales});
}

// Calls `proceed` when the outcome of all card payments is known. This is necessary before a sale is abandoned, because
// nothing else shows what the payments were for.
void ensureNoCardPaymentPending(const Callback<> &proceed)
{
    CardEntry::ensureNoCardPaymentPending({ArticleSale::salesAccount()}, proceed);
}

} // namespace

PayClient::PayClient()
    : businessPro(new SuggestDataInput(SuggestCodeDescript, createServerListSource("business_f")))
    , article(new SuggestDataInput(articleListDefinition,
                                   [this] { return LocalDBUtil::getCodeArticleFuzzyQuery(businessPro->text()); }))
    , quantity(new NumericTextinput(wholeNumberFormat))
    , dg(new Grid)
    , payment(new PaymentForm(saleFormMeasures))
    , sumEditDg(new QLabel)
    , paidLabel(new QLabel)
    , okBtn(new QPushButton)
    , cancelBtn(new QPushButton)
    , closedSaleList(new ListView({.source = fetchClosedSales,
                                   .columns = {{"genDate", "datetime", 97, GridColumn::Text, DateUtils::dayAndTimeMask},
                                               {"item|itemEn", "goods", 111},
                                               createAmountColumn("count", "count_gridColumn_vy_now_pay_acc", 50),
                                               createAmountColumn("price", "amount", 72),
                                               {"type|typeEn", "pay_type", 90},
                                               {"taNo", "taNo", 90}}}))
{
    setRefreshButtonEnabled(true);
    auto quit = createReturnToHomeScreenAction<SaleActionContext>();
    quit.isShown = [](const SaleActionContext &state) { return !state.isEnteringSale; };
    const QList<Action<SaleActionContext>> table{
        {.caption = "sale_new",
         .icon = "add",
         .shortcut = Qt::ALT | Qt::Key_N,
         .isShown = [](const SaleActionContext &state) { return !state.isEnteringSale; },
         .execute = [this] { tryStartNewSale(); }},
        {.caption = "print",
         .icon = "print",
         .isShown = [](const SaleActionContext &state) { return !state.isEnteringSale; },
         .refusalReason =
             [](const SaleActionContext &state) {
                 return state.selectedSale.closeId.isEmpty() ? "select_one_record" : "";
             },
         .execute =
             [this](const SaleActionContext &state) { printSaleReceipt(settlementNumberOfSale(state.selectedSale)); }},
        {.caption = "sale_undo",
         .icon = "undo",
         .isShown = [](const SaleActionContext &state) { return !state.isEnteringSale; },
         .permission = "act!postingcenter",
         .refusalReason =
             [](const SaleActionContext &state) {
                 if (state.selectedSale.closeId.isEmpty())
                     return "select_one_record";
                 return hasAutoVoucherNumber() ? "now_pay_acc_pro_bill_no" : "";
             },
         .question =
             [](const SaleActionContext &state) {
                 const auto question =
                     Language::text("arg_ok_want_cancel_bill_no", settlementNumberOfSale(state.selectedSale));
                 return TheAlert::formatQuestionWithNames(
                     question,
                     {settlementTimeAndAmount(QVariantMap{{"genDate", state.selectedSale.saleTime},
                                                          {"charge", state.selectedSale.totalPrice().toDouble()}})});
             },
         .execute = [this](const SaleActionContext &state,
                           const CompletionHandler &done) { reverseSale(state.selectedSale, done); }},
        {.caption = "article_storage",
         .icon = "shop",
         .isShown =
             [](const SaleActionContext &state) {
                 return !state.isEnteringSale && Views::hasScreen(StaticConst::CLIENT_ARTICLE);
             },
         .execute = [] { openScreenIfPermitted(StaticConst::CLIENT_ARTICLE); }},
        quit};
    actions = new ContextActionList<SaleActionContext>(this, table, [this] {
        return SaleActionContext{isEnteringSale, isEnteringSale ? ArticleSale() : enteredOrSelectedSale};
    });

    connect(closedSaleList->grid, &Grid::rowSelectionChanged, this, &PayClient::showSelectedSale);
    connect(closedSaleList, &ListView::displayedRowsChanged, this, &PayClient::showSelectedSale);
    actions->bindToSelection(closedSaleList, "sale_undo");
    // Highlights all lines of the selected sale.
    closedSaleList->grid->setRowColourFunction([this](const QVariant &row, const QColor &plain) {
        return !enteredOrSelectedSale.closeId.isEmpty() && value(row, "closeId") == enteredOrSelectedSale.closeId
                   ? Theme::colour(Theme::Hover)
                   : plain;
    });
    auto *sales = new OCContainer;
    actionBar = new ActionBar(actions);
    actionBar->setMinimumHeight(Theme::size(Theme::ControlHeight)); // so that the list doesn't move
    Column{noMargin, actionBar, {closedSaleList, 1}}.attachTo(sales);
    Row{{createSaleForm(), 9}, {sales, 10}}.attachTo(this);
    setEnteringSale(false);
}

QWidget *PayClient::createSaleForm()
{
    auto *line = new OCContainer;
    auto *addButton = new QPushButton(icon("add"), {});
    auto *removeButton = new QPushButton(icon("delete"), {});
    setTip(addButton, "sale_add_line");
    setTip(removeButton, "delete_label");
    removeButton->setFocusPolicy(Qt::ClickFocus);
    articleInputRow = line;
    businessPro->holdsFocusUntilLoaded = true; // the articles depend on the outlet
    article->holdsFocusUntilLoaded = true;     // the quantity is useless without an article
    connect(addButton, &QPushButton::clicked, this, &PayClient::addArticle);
    connect(removeButton, &QPushButton::clicked, this, [this] {
        if (const int row = dg->currentIndex().row(); row >= 0 && enteredOrSelectedSale.payments.isEmpty()) {
            enteredOrSelectedSale.articles.removeAt(row);
            showEnteredOrSelectedSale();
        }
    });
    bindShortcut(dg, Qt::Key_Delete, [removeButton] { removeButton->click(); });
    connect(businessPro, &DropField::changedByUser, this, [this] {
        article->invalidateSuggestedRecords();
        if (enteredOrSelectedSale.payments.isEmpty()) {
            enteredOrSelectedSale.articles.clear();
            showEnteredOrSelectedSale();
        }
    });
    auto *quantityCaption = new QLabel;
    setCaption(quantityCaption, "count_gridColumn_vy_now_pay_acc");
    quantity->setFixedWidth(Theme::size(60));
    createAlignedForm({"folio_item", {article, 1}, quantityCaption, quantity, addButton, removeButton}).attachTo(line);
    line->setDefaultButton(addButton);
    addButton->setDefault(false); // only the button that completes the sale is highlighted
    // Enter in an empty article field moves on to the payment.
    connect(article->textInput, &QLineEdit::returnPressed, this, [this] {
        if (!article->text().isEmpty() || enteredOrSelectedSale.articles.isEmpty())
            return quantity->setFocus(Qt::TabFocusReason);
        clearFieldError(article);
        payment->focusAmountOrPhoneCode();
    });
    // The focus skips the grid between outlet and article. An outlet is required.
    connect(businessPro, &DropField::editingFinished, this, [this] {
        moveFocusAfterFocusChange(article, [this] {
            if (businessPro->text().isEmpty() && article->textInput->hasFocus())
                rejectField(businessPro, "select_operating_item");
            else if (dg->hasFocus())
                article->setFocus(Qt::TabFocusReason);
        });
    });
    connect(dg, &Grid::edited, this, &PayClient::applyArticleGridEdit);

    auto *taNo = new QLineEdit, *remark = new QLineEdit;
    auto *copies = new CusNumericStepper;
    fields = new FieldTable(this, {{"taNo", nullptr, taNo, {.possibleLockReasons = {"numbered", "idle"}}},
                                   {"copies", nullptr, copies},
                                   {"remark", nullptr, remark, {.possibleLockReasons = {"idle"}}}});

    auto *saleForm = new OCContainer;
    outletInputRow = new QWidget;
    createAlignedForm({"sale_project", businessPro}).attachTo(outletInputRow);
    auto policy = outletInputRow->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    outletInputRow->setSizePolicy(policy);
    setText(okBtn, "sale_pay");
    setText(cancelBtn, "cancelLabel");
    setStyleClass(sumEditDg, "title");
    sumEditDg->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    setStyleClass(paidLabel, "muted");
    paidLabel->setWordWrap(true);
    saleForm->setDefaultButton(okBtn);
    connect(okBtn, &QPushButton::clicked, this, [this] {
        FieldTable::submit(this, {contextWhileOpen(), [this] { collectPaymentOrPostFullyPaidSale(); }});
    });
    connect(cancelBtn, &QPushButton::clicked, this, &PayClient::refundAndDiscardEnteredSale);
    bindShortcut(payment, Qt::ALT | Qt::Key_N, [this] { tryStartNewSale(); }); // discards the current input
    connect(payment, &PaymentForm::payWayChanged, this, &PayClient::updateVoucherNumberForPayWay);
    // The article field is below the lines and their total, so that its drop-down list doesn't cover them.
    Column{noMargin,
           Row{noMargin, {outletInputRow, 1}, {sumEditDg, 1}},
           {dg, 1},
           line,
           createAlignedForm({"taNo", taNo, "sale_prints", copies}),
           createAlignedForm({"remark", remark}),
           payment,
           paidLabel,
           Row{noMargin, stretch, okBtn, cancelBtn}}
        .attachTo(saleForm);
    return saleForm;
}

void PayClient::opened()
{
    dg->setColumns(articleColumns());
    bool isNumber = false;
    const auto copies = saleSetting("payclient_print_num");
    const int count = copies.toInt(&isNumber);
    const bool isOptionEmpty = copies.isEmpty() && !copies.isNull(); // null means that there is no such option
    if (isNumber || isOptionEmpty)
        fields->set("copies", count);
    if (!ArticleSale::salesAccount().hasValue())
        TheAlert::show(Language::text("now_pay_bill_acc_fault"));
    else
        closedSaleList->search();
    EventLocator::listen(EventTypes::ACCOUNTVIPSEL, contextWhileOpen(),
                         [this](const QString &, const QVariant &card) { payment->setMemberCardIfAccepted(card); });
    setEnteringSale(false);
}

void PayClient::closed()
{
    enteredOrSelectedSale = {};
    postingStartedAt = {}; // if the outcome is still unknown, it is resolved in the background
    CardPayments::instance()->prepareForNewArticleSale({});
    showEnteredOrSelectedSale();
}

QString PayClient::memberSearchPurpose() const
{
    return payment->acceptsMemberCard() ? QStringLiteral("account") : HistroyClient::memberSearchPurpose();
}

// Keeps the current input.
void PayClient::refresh()
{
    showEnteredOrSelectedSale(); // the language may have changed
    if (ArticleSale::salesAccount().hasValue())
        closedSaleList->reload();
}

void PayClient::confirmLeave(const Callback<> &leave)
{
    if (isPosting || (isEnteringSale && !enteredOrSelectedSale.chargedPayments().isEmpty())) {
        TheAlert::show(Language::text("sale_card_charged"));
        return;
    }
    if (!isEnteringSale)
        return leave();
    if (enteredOrSelectedSale.articles.isEmpty())
        return ensureNoCardPaymentPending(leave);
    TheAlert::confirmDefaultNo(Language::text(postingStartedAt.isValid() ? "sale_unknown" : "sale_unfinished"),
                               {contextWhileOpen(), [leave] { ensureNoCardPaymentPending(leave); }});
}

void PayClient::setEnteringSale(bool on)
{
    isEnteringSale = on;
    for (auto *widget : std::initializer_list<QWidget *>{outletInputRow, articleInputRow, payment, okBtn, cancelBtn})
        widget->setVisible(on);
    fields->lock("idle", !on);
    actions->refresh();
    if (on)
        return;
    // Focuses the button that starts the next sale.
    if (auto *newSaleButton = findFirstFocusableWidget(actionBar))
        newSaleButton->setFocus(Qt::OtherFocusReason);
}

void PayClient::tryStartNewSale()
{
    const Callback<> startNextSale{this, [this] { startNewSale(); }};
    const bool isCharged = !enteredOrSelectedSale.chargedPayments().isEmpty();
    // If the sale was posted but its reply was lost, the outcome is unknown. If a card was charged for the sale, it is
    // posted again. Otherwise, the user can start the next sale, and the outcome is resolved in the background.
    const bool isOutcomeUnknown = postingStartedAt.isValid() && !isPosting;
    if (isOutcomeUnknown && isCharged)
        return postSale();
    if (isOutcomeUnknown)
        return confirmLeave(startNextSale);
    if (isPosting || isCharged) {
        TheAlert::show(Language::text("sale_card_charged"));
        return;
    }
    if (isEnteringSale)
        ensureNoCardPaymentPending(startNextSale);
    else
        startNewSale();
}

void PayClient::startNewSale()
{
    enteredOrSelectedSale = {};
    postingStartedAt = {};
    CardPayments::instance()->prepareForNewArticleSale(
        {this, [this](const CardPayment &latePayment) { handleLatePayment(latePayment); }});
    shownPaymentMethodCode.clear();
    setEnteringSale(true);
    fields->set("taNo", QString());
    fields->set("remark", QString());
    article->setText({});
    quantity->setValue(1);
    payment->resetForNewPayment(PaymentForm::Sale);
    showEnteredOrSelectedSale();
    businessPro->setFocus(Qt::TabFocusReason);
    // If the user's books are closed, says so before the user enters the sale. The user has to leave this screen to
    // open the books, which discards the input.
    checkCashierBooksAreOpen(Callback<>(), {contextWhileOpen(), [](const QString &closed) { TheAlert::show(closed); }});
}

// Called if a payment or refund succeeds after the form has stopped waiting.
void PayClient::handleLatePayment(const CardPayment &latePayment)
{
    const auto refunded = std::find_if(
        enteredOrSelectedSale.payments.begin(), enteredOrSelectedSale.payments.end(), [&](const CardPayment &payment) {
            return payment.charged && latePayment.line->pay < Money(0) && payment.line->pay == -latePayment.line->pay;
        });
    if (refunded != enteredOrSelectedSale.payments.end()) {
        CardPayments::instance()->deleteStoredPayments({*refunded, latePayment});
        enteredOrSelectedSale.payments.erase(refunded);
        return showEnteredOrSelectedSale();
    }
    NoticeBar::showNotice("sale card", Language::text("sale_card_arrived", latePayment.line->pay), {},
                          NoticeBar::MoneyOrBusinessDay);
    addPaymentsAndPostIfPaid({latePayment});
}

void PayClient::addPaymentsAndPostIfPaid(const QList<CardPayment> &payments)
{
    for (auto paid : payments) {
        paid.line->taNo = enteredOrSelectedSale.taNo;
        enteredOrSelectedSale.payments.append(paid);
    }
    showEnteredOrSelectedSale();
    if (enteredOrSelectedSale.amountDue() == Money(0) && !isPosting)
        return postSale();
    shownPaymentMethodCode.clear();
    payment->resetForNewPayment(PaymentForm::Sale, enteredOrSelectedSale.amountDue());
    payment->focusUnreadAmount();
}

void PayClient::refundAndDiscardEnteredSale()
{
    if (isPosting)
        return;
    // If the sale was posted but its reply was lost, its outcome has to be known first.
    if (postingStartedAt.isValid())
        return postSale(CancelSale);
    const Callback<> endSale{this, [this] {
                                 setEnteringSale(false);
                                 showSelectedSale();
                             }};
    if (enteredOrSelectedSale.chargedPayments().isEmpty())
        return ensureNoCardPaymentPending(endSale);
    TheAlert::confirm(
        Language::text("sale_return_card"),
        {this, [=, this] {
             refundUnpostedPayments(
                 enteredOrSelectedSale.chargedPayments(), // excludes payments that were refunded meanwhile
                 {this,
                  [this](const CardPayment &refund) {
                      enteredOrSelectedSale.payments.removeIf([&](const CardPayment &payment) {
                          return payment.charged && payment.st->creditNo == refund.st->creditNo;
                      });
                      showEnteredOrSelectedSale();
                  }},
                 endSale);
         }});
}

void PayClient::addArticle()
{
    if (focusFirstInvalidField(dg) || focusFirstInvalidField(quantity->parentWidget()))
        return;
    if (businessPro->text().isEmpty()) {
        rejectField(businessPro, "select_operating_item");
        return;
    }
    const auto selected = article->selectedItem<CodeArticle>();
    if (selected.code.isEmpty()) {
        rejectField(article, "folio_article_missing");
        return;
    }
    for (const auto &line : std::as_const(enteredOrSelectedSale.articles))
        if (line.code == selected.code) {
            quantity->setValue(1);
            rejectField(article, "sale_twice");
            return;
        }
    if (quantity->value() == 0 || std::isnan(quantity->value())) {
        rejectField(quantity, "folio_quantity_missing");
        return;
    }
    SoldArticle line;
    line.code = selected.code;
    line.descript = selected.descript;
    line.descriptEn = selected.descriptEn;
    line.num = quantity->value();
    line.price = selected.price.toDouble();
    enteredOrSelectedSale.articles.append(line);
    article->setText({});
    quantity->setValue(1);
    showEnteredOrSelectedSale();
    dg->selectRow(int(enteredOrSelectedSale.articles.size()) - 1); // so that it can be deleted immediately
    article->setFocus(Qt::TabFocusReason);
}

void PayClient::applyArticleGridEdit(int, const QByteArray &)
{
    enteredOrSelectedSale.articles = dg->rows<SoldArticle>();
    showEnteredOrSelectedSale();
    moveFocusAfterFocusChange(article, [this] { article->setFocus(Qt::TabFocusReason); });
}

void PayClient::showEnteredOrSelectedSale()
{
    article->showWhenFocusIn = enteredOrSelectedSale.articles.isEmpty(); // its list would cover the payment
    const bool isPaid = !enteredOrSelectedSale.payments.isEmpty();
    // Arrow keys don't start editing, because the user may want to delete a line.
    using View = QAbstractItemView;
    dg->setEditTriggers(isEnteringSale && !isPaid ? View::DoubleClicked | View::AnyKeyPressed
                                                  : View::EditTriggers(View::NoEditTriggers));
    dg->setFocusPolicy(enteredOrSelectedSale.articles.isEmpty() ? Qt::ClickFocus : Qt::StrongFocus);
    if (dg->rows<SoldArticle>() != enteredOrSelectedSale.articles) // keeps the cell that is being edited
        dg->setRows(enteredOrSelectedSale.articles);
    closedSaleList->grid->viewport()->update();
    articleInputRow->setEnabled(!isPaid);
    outletInputRow->setEnabled(!isPaid);
    sumEditDg->setText(enteredOrSelectedSale.articles.isEmpty()
                           ? QString()
                           : Language::text("sum_info", ' ' + enteredOrSelectedSale.quantity().toString(),
                                            ' ' + enteredOrSelectedSale.totalPrice().toString()));
    QString text;
    if (isPaid)
        text = Language::text("sale_paid") + ' ' + enteredOrSelectedSale.paymentsText();
    if (isEnteringSale && isPaid)
        text += "    " + Language::text("settle_owed") + ' ' + enteredOrSelectedSale.amountDue().toString();
    paidLabel->setText(text);
    if (isEnteringSale)
        payment->setDueAndEnteredAmount(enteredOrSelectedSale.amountDue());
}

void PayClient::reloadClosedSales()
{
    closedSaleList->clear();
    closedSaleList->search();
}

void PayClient::showSelectedSale()
{
    if (isEnteringSale)
        return;
    const auto row = closedSaleList->selected().value(0);
    enteredOrSelectedSale = row.isValid() ? ArticleSale::fromRowsOfSettlement(closedSaleList->fetchedRows(),
                                                                              value(row, "closeId").toString())
                                          : ArticleSale();
    fields->set("taNo", enteredOrSelectedSale.taNo);
    fields->set("remark", enteredOrSelectedSale.remark);
    showEnteredOrSelectedSale();
    actions->refresh();
}

void PayClient::updateVoucherNumberForPayWay()
{
    const auto way = payment->paymentCode();
    if (!isEnteringSale || shownPaymentMethodCode == way.code)
        return;
    shownPaymentMethodCode = way.code;
    if (paymentKindOf(way) == PaymentKind::Points && optionValue("member", "point_money_rate").isEmpty())
        TheAlert::show(Language::text("vuz_set_integral_exchange"));
    enteredOrSelectedSale.hasGeneratedVoucherNumber = hasAutoVoucherNumber(way);
    latestVoucherNumberRequest.discardPending();
    fields->lock("numbered", enteredOrSelectedSale.hasGeneratedVoucherNumber);
    fields->set("taNo", QString());
    const IgnoreFailuresScope backgroundCallScope; // only a preview; the sale gets its number when it is posted
    if (enteredOrSelectedSale.hasGeneratedVoucherNumber)
        SystemFacadeService::findSysExtraId(
            "TANO", {contextWhileOpen(), latestVoucherNumberRequest([this](const std::optional<SysExtraId> &counter) {
                         if (counter && isEnteringSale)
                             fields->set("taNo", SystemFacadeService::formatNextNumber(*counter));
                     })});
}

void PayClient::collectPaymentOrPostFullyPaidSale()
{
    if (isPosting)
        return;
    const bool isPaid = !enteredOrSelectedSale.payments.isEmpty();
    enteredOrSelectedSale.taNo = fields->text("taNo");
    enteredOrSelectedSale.remark = fields->text("remark");
    if (payment->paymentCode().code.isEmpty() && !payment->validate())
        return;
    if (businessPro->text().isEmpty()) {
        rejectField(businessPro, "select_operating_item");
        return;
    }
    // If the user has entered an article without adding it, adds it first, so that they see the new total.
    if (!isPaid && !article->text().isEmpty())
        return addArticle();
    if (const auto fault = enteredOrSelectedSale.validationError(); !fault.isEmpty()) {
        TheAlert::show(fault, Language::infoAlert(), TheAlert::OK, nullptr,
                       {this, [this](TheAlert::Button) { article->setFocus(Qt::TabFocusReason); }});
        return;
    }
    const auto due = enteredOrSelectedSale.amountDue();
    if (due == Money(0) && isPaid)
        return postSale();
    if (due < Money(0) && paymentKindOf(payment->paymentCode()) == PaymentKind::Points) {
        TheAlert::show(Language::text("point_unavailable"), Language::text("vuz_operation_tips"),
                       TheAlert::OK | TheAlert::CANCEL, nullptr,
                       {this, [this](TheAlert::Button) { payment->setFocus(Qt::TabFocusReason); }});
        return;
    }
    if (payment->amount() > Money::ofCents(std::abs(due.cents())))
        return payment->rejectAmount(Language::text("sale_too_much", due));
    const Callback<QString> handlePaymentError{
        this, [this](const QString &error) {
            isPosting = false;
            if (!error.isEmpty())
                TheAlert::show(error, Language::infoAlert(), TheAlert::OK, nullptr,
                               {this, [this](TheAlert::Button) { payment->focusUnreadAmount(); }});
        }};
    const Callback<QList<CardPayment>> handlePayments{this, [this](const QList<CardPayment> &payments) {
                                                          isPosting = false;
                                                          addPaymentsAndPostIfPaid(payments);
                                                      }};
    const Callback<> chargePayment{this, [=, this] {
                                       if (payment->collectSalePayment(ArticleSale::salesAccount(),
                                                                       enteredOrSelectedSale.remark, handlePayments,
                                                                       handlePaymentError))
                                           isPosting = true;
                                   }};
    // Called if it is unknown whether an earlier sale of the same amount was posted. Reloads the list, because it may
    // contain that sale now. The current sale isn't paid yet.
    const Callback<Fault> showPendingSaleError{this, [this](const Fault &fault) {
                                                   closedSaleList->reload();
                                                   if (fault.isUserInformed)
                                                       TheAlert::show(fault.faultString);
                                                   else
                                                       MivoUtil::showFaultMessage(fault);
                                               }};
    const auto startPayment = [=, this] {
        if (paymentKindOf(payment->paymentCode()) == PaymentKind::CardTerminal)
            enteredOrSelectedSale.ensureNoPendingSaleOfSameAmount(chargePayment, showPendingSaleError);
        else
            chargePayment();
    };
    // If a card was already charged with this amount, for example before the program was interrupted, asks the user
    // first.
    const auto amount = due < Money(0) ? -payment->amount() : payment->amount();
    const auto duplicateQuestion =
        CardPayments::instance()->takeDuplicatePaymentWarning(ArticleSale::salesAccount(), amount);
    if (duplicateQuestion.isEmpty())
        startPayment();
    else
        TheAlert::confirmDefaultNo(duplicateQuestion, {this, startPayment});
}

void PayClient::postSale(PostingPurpose purpose)
{
    isPosting = true;
    const auto isNumbered = [](const CardPayment &payment) {
        const auto way = LocalDBUtil::getCodeTransactionByCode(payment.line->taCode);
        return way && hasAutoVoucherNumber(*way);
    };
    const bool isFirstAttempt = !postingStartedAt.isValid();
    if (isFirstAttempt)
        postingStartedAt = createUniqueTimestamp();
    if (!isFirstAttempt || std::ranges::none_of(enteredOrSelectedSale.payments, isNumbered))
        return sendSalePostingRequest(purpose);
    // A colleague may have used the displayed number meanwhile.
    const auto assignNumbers = [=, this](const std::optional<SysExtraId> &counter) {
        for (auto &payment : enteredOrSelectedSale.payments)
            if (counter && isNumbered(payment))
                payment.line->taNo = SystemFacadeService::formatNextNumber(*counter);
        sendSalePostingRequest(CompleteSale);
    };
    SystemFacadeService::findSysExtraId("TANO", {this, assignNumbers},
                                        {this, [this](const Fault &) { sendSalePostingRequest(CompleteSale); }});
}

void PayClient::sendSalePostingRequest(PostingPurpose purpose)
{
    enteredOrSelectedSale.post(
        postingStartedAt,
        {this,
         [this](const QString &closeId) {
             isPosting = false;
             CardPayments::instance()->linkPaymentsToSettlement(enteredOrSelectedSale.chargedPayments(),
                                                                closeId.toDouble());
             enteredOrSelectedSale = {};
             postingStartedAt = {};
             setEnteringSale(false);
             showEnteredOrSelectedSale();
             reloadClosedSales();
             if (fields->value("copies").toInt() > 0) {
                 // The print dialog opens by itself here, so the keys that are meant for the next sale don't go to it.
                 const UserActionScope noUserAction{UserActionId()};
                 printSaleReceipt(closeId);
             }
         }},
        {this, [=, this](Fault fault) {
             isPosting = false;
             // A request that never arrived is discarded, unless it belongs to an earlier sale.
             const bool isDiscarded = purpose == CancelSale && PendingRequest::isSafeToResend(fault);
             for (const auto &request : PendingRequest::find(fault))
                 if (isDiscarded && !PendingRequest::isFaultAboutEarlierRequest(fault))
                     request.deleteFromStore();
             if (isDiscarded || !PendingRequest::isPendingFault(fault)) {
                 postingStartedAt = {};
                 enteredOrSelectedSale.discardUnchargedPayments(fault);
                 showEnteredOrSelectedSale();
                 if (purpose == CancelSale)
                     return refundAndDiscardEnteredSale();
                 if (fault.kind == Fault::Business && enteredOrSelectedSale.amountDue() > Money(0)) {
                     payment->focusUnreadAmount(); // the card's balance may be enough for a part
                     fault.faultString = faultText(fault) + payment->insufficientCardBalanceText();
                     fault.faultDetail.clear();
                 }
             }
             MivoUtil::showFaultMessage(fault);
         }});
}

void PayClient::printSaleReceipt(const QString &closeId)
{
    AccountDto request;
    request.accnt = ArticleSale::salesAccount().toString();
    request.closeId = closeId;
    fetchBillHeader(request, {UserManager::sessionContext(), [closeId](QVariantMap head) {
                                  head.insert({{"CheckUser", UserManager::getUserName()},
                                               {"CheckUserCode", UserManager::getUserCode()},
                                               {"ksCardNo", head["cardNo"]},
                                               {"VARO_FO_BILL_TYPE", "0"},
                                               {"VARO_FO_BILL_SORT", "0"},
                                               {"VARO_FO_BILL_CLASS", "0"},
                                               {"VARO_FO_BILL_KEY", closeId}});
                                  const auto condition =
                                      bindSqlValues(u"a.hotel_id = ? and a.hotel_group_id = ? and a.close_id = ?",
                                                    {UserManager::getHotelId().toId(),
                                                     UserManager::getHotelGroupId().toId(), closeId.toLongLong()});
                                  BillPrintWndPM::printBill({"FO_BILL", closeId, head, "checkoutBill", condition});
                              }});
}

void PayClient::reverseSale(const ArticleSale &closedSale, const Callback<> &done)
{
    const auto number = settlementNumberOfSale(closedSale);
    const Callback<> finish{this, [=, this] {
                                enteredOrSelectedSale = {};
                                showEnteredOrSelectedSale();
                                setEnteringSale(false);
                                closedSaleList->clear(); // prevents a second reversal
                                done();
                            }};
    const Callback<Fault> failed{this, [this](const Fault &fault) {
                                     showFault(fault, {closedSaleList, [this] { closedSaleList->reload(); }});
                                 }};
    refundCardPaymentsOfSettlement(number, {this, [=] {
                                                AccountDto request;
                                                request.accnt = number;
                                                AccountSubFacadeService::revocationCheckOutPayClient(request, finish,
                                                                                                     failed);
                                            }});
}
