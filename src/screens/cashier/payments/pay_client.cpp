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
#include <map>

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
bool doesHotelNumberVouchers() { return saleSetting("ta_no_mode") == u"T"; }
// Even if the hotel numbers its vouchers automatically, only cash payments get such a number, and only with a code that
// is also accepted before the check-out.
bool hasAutoVoucherNumber(const CodeTransaction &way)
{
    constexpr auto cash = u'A'; // either the category's code, or its flag
    const auto categoryFlag = LocalDBUtil::getCodeBaseFlagByParentCodeKeyCode("payment_category", way.categoryCode);
    const bool isCash = way.categoryCode == cash || categoryFlag == cash;
    const bool isAllowedBeforeCheckOut = way.catBal == u'F';
    return isAllowedBeforeCheckOut && doesHotelNumberVouchers() && isCash;
}

bool needsAutoVoucherNumber(const CardPayment &payment)
{
    const auto way = LocalDBUtil::getCodeTransactionByCode(payment.line->taCode);
    return way && hasAutoVoucherNumber(*way);
}

// Returns how many receipts the hotel's option asks for: 0 if it is empty, and nothing if it is missing or invalid.
std::optional<int> receiptCountFromOptions()
{
    const auto option = saleSetting("payclient_print_num"); // null if the option is missing
    const bool isSetToEmptyText = option.isEmpty() && !option.isNull();
    if (isSetToEmptyText)
        return 0;
    bool isNumber = false;
    const int count = option.toInt(&isNumber);
    return isNumber ? std::optional(count) : std::nullopt;
}

// Reasons for which fields are locked.
constexpr auto noSaleBeingEnteredLock = "idle", generatedVoucherNumberLock = "numbered";

// Returns "77" for the settlement "B77". The list of sales contains the "B", requests to the server don't.
QString settlementNumber(const QString &closeId) { return closeId.mid(1); }

bool isNoSaleBeingEntered(const SaleActionContext &state) { return !state.isEnteringSale; }

// Shows the price of free articles, too.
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
    const bool canUserChangePrices = saleSetting("article_amount_mode_f") == u"T";
    if (canUserChangePrices)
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
            {.title = "amount", .width = 80, .text = articleLineAmountText}};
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

// Returns the lines of all sales, those of the latest sale first. The lines of a sale stay together.
QVariantList sortBySale(const QVariantList &lines)
{
    std::map<qint64, QVariantList, std::greater<>> linesBySettlementNumber;
    for (const auto &unsortedLine : lines) {
        auto line = toMap(unsortedLine);
        const auto closeId = line["closeId"].toString();
        auto &linesOfSale = linesBySettlementNumber[settlementNumber(closeId).toLongLong()];
        line["id"] = closeId + u'/' + QString::number(linesOfSale.size()); // such as "B77/0"; the list needs unique ids
        linesOfSale.append(line);
    }
    QVariantList sortedLines;
    for (const auto &[number, linesOfSale] : linesBySettlementNumber)
        sortedLines += linesOfSale;
    return sortedLines;
}

void fetchClosedSales(const ListCallback &show)
{
    const auto sortAndShow = [show](const QVariantList &lines) { show(sortBySale(lines)); };
    AccountFacadeService::listAccountArticleClosed(ArticleSale::salesAccount(),
                                                   {UserManager::sessionContext(), sortAndShow});
}

// Calls `proceed` when the outcome of all card payments is known. This is necessary before a sale is abandoned, because
// nothing else shows what the payments were for.
void ensureNoSalePaymentPending(const Callback<> &proceed)
{
    CardEntry::ensureNoCardPaymentPending({ArticleSale::salesAccount()}, proceed);
}

// Deletes the request for posting a sale that the user has cancelled, so that it isn't sent later.
void deletePostingRequestOfCancelledSale(const Fault &fault)
{
    const bool isRequestOfOtherSale = PendingRequest::isFaultAboutEarlierRequest(fault);
    if (isRequestOfOtherSale)
        return;
    for (const auto &request : PendingRequest::find(fault))
        request.deleteFromStore();
}

} // namespace

PayClient::PayClient()
    : businessPro(new SuggestDataInput(SuggestCodeDescript, createServerListSource("business_f"))) // the outlet
    , article(new SuggestDataInput(articleListDefinition,
                                   [this] { return LocalDBUtil::getCodeArticleFuzzyQuery(businessPro->text()); }))
    , quantity(new NumericTextinput(wholeNumberFormat))
    , dg(new Grid) // the articles of the sale
    , payment(new PaymentForm(saleFormMeasures))
    , sumEditDg(new QLabel) // the total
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
    createActions();
    connect(closedSaleList->grid, &Grid::rowSelectionChanged, this, &PayClient::showSelectedSale);
    connect(closedSaleList, &ListView::displayedRowsChanged, this, &PayClient::showSelectedSale);
    const auto *actionForEnterAndDoubleClick = "sale_undo";
    actions->bindToSelection(closedSaleList, actionForEnterAndDoubleClick);
    const auto highlightSelectedSale = [this](const QVariant &row, const QColor &defaultColour) {
        const auto &selected = enteredOrSelectedSale.closeId;
        const bool isSelected = !selected.isEmpty() && value(row, "closeId") == selected;
        return isSelected ? Theme::colour(Theme::Hover) : defaultColour;
    };
    closedSaleList->grid->setRowColourFunction(highlightSelectedSale);
    auto *sales = new OCContainer;
    actionBar = new ActionBar(actions);
    actionBar->setMinimumHeight(Theme::size(Theme::ControlHeight)); // so that the list doesn't move
    Column{noMargin, actionBar, {closedSaleList, 1}}.attachTo(sales);
    const int formStretch = 9, salesStretch = 10; // the list is slightly wider than the form
    Row{{createSaleForm(), formStretch}, {sales, salesStretch}}.attachTo(this);
    setEnteringSale(false);
}

void PayClient::createActions()
{
    const auto selectionError = [](const SaleActionContext &state) {
        return state.selectedSale.closeId.isEmpty() ? "select_one_record" : "";
    };
    const auto reversalError = [](const SaleActionContext &state) {
        if (state.selectedSale.closeId.isEmpty())
            return "select_one_record";
        const bool mustReverseInFolio = doesHotelNumberVouchers();
        return mustReverseInFolio ? "now_pay_acc_pro_bill_no" : "";
    };
    const auto reversalQuestion = [](const SaleActionContext &state) {
        const auto &sale = state.selectedSale;
        const auto question = Language::text("arg_ok_want_cancel_bill_no", settlementNumber(sale.closeId));
        const QVariantMap settlement{{"genDate", sale.saleTime}, {"charge", sale.totalPrice().toDouble()}};
        return TheAlert::formatQuestionWithNames(question, {settlementTimeAndAmount(settlement)});
    };
    const auto canOpenArticleStorage = [](const SaleActionContext &state) {
        return !state.isEnteringSale && Views::hasScreen(StaticConst::CLIENT_ARTICLE);
    };
    auto quit = createReturnToHomeScreenAction<SaleActionContext>();
    quit.isShown = isNoSaleBeingEntered;
    const QList<Action<SaleActionContext>> table{
        {.caption = "sale_new",
         .icon = "add",
         .shortcut = Qt::ALT | Qt::Key_N,
         .isShown = isNoSaleBeingEntered,
         .execute = [this] { tryStartNewSale(); }},
        {.caption = "print",
         .icon = "print",
         .isShown = isNoSaleBeingEntered,
         .refusalReason = selectionError,
         .execute =
             [this](const SaleActionContext &state) {
                 printSaleReceipt(settlementNumber(state.selectedSale.closeId));
             }},
        {.caption = "sale_undo",
         .icon = "undo",
         .isShown = isNoSaleBeingEntered,
         .permission = "act!postingcenter",
         .refusalReason = reversalError,
         .question = reversalQuestion,
         .execute = [this](const SaleActionContext &state,
                           const CompletionHandler &done) { reverseSale(state.selectedSale, done); }},
        {.caption = "article_storage",
         .icon = "shop",
         .isShown = canOpenArticleStorage,
         .execute = [] { openScreenIfPermitted(StaticConst::CLIENT_ARTICLE); }},
        quit};
    actions = new ContextActionList<SaleActionContext>(this, table, [this] {
        return SaleActionContext{isEnteringSale, isEnteringSale ? ArticleSale() : enteredOrSelectedSale};
    });
}

QWidget *PayClient::createSaleForm()
{
    createOutletInputRow();
    createArticleInputRow();
    connect(dg, &Grid::edited, this, &PayClient::applyArticleGridEdit);
    auto *taNo = new QLineEdit, *remark = new QLineEdit;
    auto *copies = new CusNumericStepper;
    fields = new FieldTable(
        this, {{"taNo", noCaption, taNo, {.possibleLockReasons = {generatedVoucherNumberLock, noSaleBeingEnteredLock}}},
               {"copies", noCaption, copies},
               {"remark", noCaption, remark, {.possibleLockReasons = {noSaleBeingEnteredLock}}}});
    setText(okBtn, "sale_pay");
    setText(cancelBtn, "cancelLabel");
    auto *articleGrid = dg;
    auto *totalLabel = sumEditDg;
    setStyleClass(totalLabel, "title");
    totalLabel->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    setStyleClass(paidLabel, "muted");
    paidLabel->setWordWrap(true);
    auto *saleForm = new OCContainer;
    saleForm->setDefaultButton(okBtn);
    connect(okBtn, &QPushButton::clicked, this, [this] {
        // First waits for requests that the last edit has triggered.
        FieldTable::finishEdits(this, {contextWhileOpen(), [this] { collectPaymentOrPostFullyPaidSale(); }});
    });
    connect(cancelBtn, &QPushButton::clicked, this, &PayClient::refundAndDiscardEnteredSale);
    // During a sale, Alt+N discards the input and starts again. The button with this shortcut is hidden then.
    bindShortcut(payment, Qt::ALT | Qt::Key_N, [this] { tryStartNewSale(); });
    connect(payment, &PaymentForm::payWayChanged, this, &PayClient::handlePayWayChanged);
    // The article field is below the lines and their total, so that its drop-down list doesn't cover them.
    Column{noMargin,
           Row{noMargin, {outletInputRow, 1}, {totalLabel, 1}},
           {articleGrid, 1},
           articleInputRow,
           createAlignedForm({"taNo", taNo, "sale_prints", copies}),
           createAlignedForm({"remark", remark}),
           payment,
           paidLabel,
           Row{noMargin, stretch, okBtn, cancelBtn}}
        .attachTo(saleForm);
    return saleForm;
}

void PayClient::createOutletInputRow()
{
    auto *outletInput = businessPro;
    outletInput->holdsFocusUntilLoaded = true; // the articles depend on the outlet
    connect(outletInput, &DropField::changedByUser, this, [this] {
        article->invalidateSuggestedRecords();
        if (enteredOrSelectedSale.payments.isEmpty()) {
            enteredOrSelectedSale.articles.clear(); // they belong to the previous outlet
            showEnteredOrSelectedSale();
        }
    });
    const auto requireOutletAndSkipGrid = [this, outletInput] {
        if (outletInput->text().isEmpty() && article->textInput->hasFocus())
            rejectField(outletInput, "select_operating_item");
        else if (dg->hasFocus()) // the grid is between the outlet and the article
            article->setFocus(Qt::TabFocusReason);
    };
    connect(outletInput, &DropField::editingFinished, this,
            [=, this] { moveFocusAfterFocusChange(article, requireOutletAndSkipGrid); });
    outletInputRow = new QWidget;
    createAlignedForm({"sale_project", outletInput}).attachTo(outletInputRow);
    auto policy = outletInputRow->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // so that the total beside it doesn't move
    outletInputRow->setSizePolicy(policy);
}

// The fields for another article, and the buttons that add it to the sale or remove an article from it.
void PayClient::createArticleInputRow()
{
    auto *row = new OCContainer;
    articleInputRow = row;
    const QString noText;
    auto *addButton = new QPushButton(icon("add"), noText);
    auto *removeButton = new QPushButton(icon("delete"), noText);
    setTip(addButton, "sale_add_line");
    setTip(removeButton, "delete_label");
    removeButton->setFocusPolicy(Qt::ClickFocus); // Tab skips it
    article->holdsFocusUntilLoaded = true;        // the quantity is useless without an article
    connect(addButton, &QPushButton::clicked, this, &PayClient::addArticle);
    connect(removeButton, &QPushButton::clicked, this, &PayClient::removeSelectedArticle);
    bindShortcut(dg, Qt::Key_Delete, [removeButton] { removeButton->click(); });
    auto *quantityCaption = new QLabel;
    setCaption(quantityCaption, "count_gridColumn_vy_now_pay_acc");
    quantity->setFixedWidth(Theme::size(60));
    createAlignedForm({"folio_item", {article, 1}, quantityCaption, quantity, addButton, removeButton}).attachTo(row);
    row->setDefaultButton(addButton);
    addButton->setDefault(false); // only the button that completes the sale is highlighted
    // Enter in an empty article field moves on to the payment.
    connect(article->textInput, &QLineEdit::returnPressed, this, [this] {
        const bool areArticlesComplete = article->text().isEmpty() && !enteredOrSelectedSale.articles.isEmpty();
        if (!areArticlesComplete)
            return quantity->setFocus(Qt::TabFocusReason);
        clearFieldError(article);
        payment->focusAmountOrPhoneCode();
    });
}

void PayClient::opened()
{
    dg->setColumns(articleColumns());
    if (const auto copies = receiptCountFromOptions())
        fields->set("copies", *copies);
    if (ArticleSale::salesAccount().hasValue())
        closedSaleList->search();
    else
        TheAlert::show(Language::text("now_pay_bill_acc_fault"));
    // Sent when the user has found a member in the member search.
    EventLocator::listen(EventTypes::ACCOUNTVIPSEL, contextWhileOpen(),
                         [this](const QString &, const QVariant &card) { payment->setMemberCardIfAccepted(card); });
    setEnteringSale(false);
}

void PayClient::closed()
{
    enteredOrSelectedSale = {};
    postingStartedAt = {}; // if the outcome is still unknown, it is resolved in the background
    const Callback<CardPayment> postLatePaymentsSeparately; // without a callback, they are posted without a sale
    CardPayments::instance()->prepareForNewArticleSale(postLatePaymentsSeparately);
    showEnteredOrSelectedSale();
}

QString PayClient::memberSearchPurpose() const
{
    const auto payWithCard = QStringLiteral("account");
    return payment->acceptsMemberCard() ? payWithCard : HistroyClient::memberSearchPurpose();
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
    const bool isCardCharged = isEnteringSale && !enteredOrSelectedSale.chargedPayments().isEmpty();
    if (isAwaitingReply || isCardCharged) {
        TheAlert::show(Language::text("sale_card_charged"));
        return;
    }
    if (!isEnteringSale)
        return leave();
    if (enteredOrSelectedSale.articles.isEmpty())
        return ensureNoSalePaymentPending(leave);
    const auto *question = postingStartedAt.isValid() ? "sale_unknown" : "sale_unfinished";
    TheAlert::confirmDefaultNo(Language::text(question),
                               {contextWhileOpen(), [leave] { ensureNoSalePaymentPending(leave); }});
}

void PayClient::setEnteringSale(bool on)
{
    isEnteringSale = on;
    for (auto *widget : std::initializer_list<QWidget *>{outletInputRow, articleInputRow, payment, okBtn, cancelBtn})
        widget->setVisible(on);
    fields->lock(noSaleBeingEnteredLock, !on);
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
    const bool isPostingReplyLost = postingStartedAt.isValid() && !isAwaitingReply;
    if (isPostingReplyLost && isCharged)
        return postSale(); // posts it again, because a card was charged for it
    if (isPostingReplyLost)
        return confirmLeave(startNextSale); // after the question, the outcome is resolved in the background
    if (isAwaitingReply || isCharged) {
        TheAlert::show(Language::text("sale_card_charged"));
        return;
    }
    if (isEnteringSale)
        ensureNoSalePaymentPending(startNextSale);
    else
        startNewSale();
}

void PayClient::startNewSale()
{
    enteredOrSelectedSale = {};
    postingStartedAt = {};
    const Callback<CardPayment> onLatePayment{this, &PayClient::handleLatePayment};
    CardPayments::instance()->prepareForNewArticleSale(onLatePayment);
    shownPaymentMethodCode.clear(); // so that the voucher number is fetched again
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
    const auto lateAmount = latePayment.line->pay;
    const bool isRefund = lateAmount < Money(0);
    auto &payments = enteredOrSelectedSale.payments;
    const auto hasOppositeAmount = [&](const CardPayment &payment) {
        return payment.charged && payment.line->pay == -lateAmount;
    };
    const auto refunded = std::ranges::find_if(payments, hasOppositeAmount);
    if (isRefund && refunded != payments.end()) {
        CardPayments::instance()->deleteStoredPayments({*refunded, latePayment}); // neither is posted with the sale
        payments.erase(refunded);
        return showEnteredOrSelectedSale();
    }
    const QList<NoticeBar::Answer> noAnswers;
    NoticeBar::showNotice("sale card", Language::text("sale_card_arrived", lateAmount), noAnswers,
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
    // A late payment may arrive while another reply is still awaited.
    if (enteredOrSelectedSale.amountDue() == Money(0) && !isAwaitingReply)
        return postSale();
    shownPaymentMethodCode.clear();
    payment->resetForNewPayment(PaymentForm::Sale, enteredOrSelectedSale.amountDue());
    payment->focusUnreadAmount();
}

void PayClient::refundAndDiscardEnteredSale()
{
    if (isAwaitingReply)
        return;
    // If the reply to the posting was lost, the request is repeated first. Its reply tells whether the sale is posted.
    if (postingStartedAt.isValid())
        return postSale(CancelSale);
    if (enteredOrSelectedSale.chargedPayments().isEmpty())
        ensureNoSalePaymentPending({this, &PayClient::discardEnteredSale});
    else
        TheAlert::confirm(Language::text("sale_return_card"), {this, &PayClient::refundCardsAndDiscardSale});
}

void PayClient::refundCardsAndDiscardSale()
{
    const auto removeRefundedPayment = [this](const CardPayment &refunded) {
        enteredOrSelectedSale.payments.removeIf(
            [&](const CardPayment &payment) { return payment.charged && payment.number() == refunded.number(); });
        showEnteredOrSelectedSale();
    };
    refundUnpostedPayments(enteredOrSelectedSale.chargedPayments(), {this, removeRefundedPayment},
                           {this, &PayClient::discardEnteredSale});
}

void PayClient::discardEnteredSale()
{
    setEnteringSale(false);
    showSelectedSale();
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
    const auto isSameArticle = [&](const SoldArticle &line) { return line.code == selected.code; };
    if (std::ranges::any_of(enteredOrSelectedSale.articles, isSameArticle)) {
        quantity->setValue(1);
        rejectField(article, "sale_twice");
        return;
    }
    const bool isQuantityMissing = quantity->value() == 0 || std::isnan(quantity->value()); // NaN for "-"
    if (isQuantityMissing) {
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

void PayClient::removeSelectedArticle()
{
    const int row = dg->currentIndex().row(); // -1 if none is selected
    if (row < 0 || !enteredOrSelectedSale.payments.isEmpty())
        return;
    enteredOrSelectedSale.articles.removeAt(row);
    showEnteredOrSelectedSale();
}

void PayClient::applyArticleGridEdit()
{
    enteredOrSelectedSale.articles = dg->rows<SoldArticle>();
    showEnteredOrSelectedSale();
    // The user can then enter the next article.
    moveFocusAfterFocusChange(article, [this] { article->setFocus(Qt::TabFocusReason); });
}

void PayClient::showEnteredOrSelectedSale()
{
    const auto &sale = enteredOrSelectedSale;
    const bool hasPayments = !sale.payments.isEmpty();
    article->showWhenFocusIn = sale.articles.isEmpty(); // later, its list would cover the payment
    // Arrow keys don't start editing, because the user may want to delete a line.
    QAbstractItemView::EditTriggers editTriggers = QAbstractItemView::NoEditTriggers;
    if (isEnteringSale && !hasPayments)
        editTriggers = QAbstractItemView::DoubleClicked | QAbstractItemView::AnyKeyPressed;
    dg->setEditTriggers(editTriggers);
    dg->setFocusPolicy(sale.articles.isEmpty() ? Qt::ClickFocus : Qt::StrongFocus); // Tab skips the empty list
    if (dg->rows<SoldArticle>() != sale.articles) // keeps the cell that is being edited
        dg->setRows(sale.articles);
    closedSaleList->grid->viewport()->update(); // highlights the selected sale
    articleInputRow->setEnabled(!hasPayments);
    outletInputRow->setEnabled(!hasPayments);
    QString totalText;
    if (!sale.articles.isEmpty())
        totalText = Language::text("sum_info", ' ' + sale.quantity().toString(), ' ' + sale.totalPrice().toString());
    sumEditDg->setText(totalText);
    QString paidText;
    if (hasPayments)
        paidText = Language::text("sale_paid") + ' ' + sale.paymentsText();
    if (hasPayments && isEnteringSale)
        paidText += "    " + Language::text("settle_owed") + ' ' + sale.amountDue().toString();
    paidLabel->setText(paidText);
    if (isEnteringSale)
        payment->setDueAndEnteredAmount(sale.amountDue());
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
    enteredOrSelectedSale = {};
    const auto row = closedSaleList->selected().value(0);
    if (row.isValid())
        enteredOrSelectedSale =
            ArticleSale::fromRowsOfSettlement(closedSaleList->fetchedRows(), value(row, "closeId").toString());
    fields->set("taNo", enteredOrSelectedSale.taNo);
    fields->set("remark", enteredOrSelectedSale.remark);
    showEnteredOrSelectedSale();
    actions->refresh();
}

void PayClient::handlePayWayChanged()
{
    const auto paymentCode = payment->paymentCode();
    if (!isEnteringSale || shownPaymentMethodCode == paymentCode.code)
        return;
    shownPaymentMethodCode = paymentCode.code;
    const bool isPointValueMissing =
        paymentKindOf(paymentCode) == PaymentKind::Points && optionValue("member", "point_money_rate").isEmpty();
    if (isPointValueMissing)
        TheAlert::show(Language::text("vuz_set_integral_exchange"));
    resetVoucherNumber(paymentCode);
}

void PayClient::resetVoucherNumber(const CodeTransaction &paymentCode)
{
    enteredOrSelectedSale.hasGeneratedVoucherNumber = hasAutoVoucherNumber(paymentCode);
    latestVoucherNumberRequest.discardPending();
    fields->lock(generatedVoucherNumberLock, enteredOrSelectedSale.hasGeneratedVoucherNumber);
    fields->set("taNo", QString()); // a new payment method needs a new number, even if the user has typed one
    if (enteredOrSelectedSale.hasGeneratedVoucherNumber)
        showNextVoucherNumber();
}

void PayClient::showNextVoucherNumber()
{
    const auto showNextNumber = [this](const std::optional<SysExtraId> &sequence) {
        if (sequence && isEnteringSale)
            fields->set("taNo", SystemFacadeService::formatNextNumber(*sequence));
    };
    const IgnoreFailuresScope backgroundCallScope; // only a preview; the sale gets its number when it is posted
    SystemFacadeService::findSysExtraId(SystemFacadeService::voucherNumberSequence,
                                        {contextWhileOpen(), latestVoucherNumberRequest(showNextNumber)});
}

// Returns whether the sale can be paid. Otherwise shows the first error, or adds an article that is still in its field.
bool PayClient::completeAndValidateSale()
{
    // Only a missing payment method is shown before the errors of the articles. The other payment fields are validated
    // when the payment is collected.
    const bool hasPaymentMethod = !payment->paymentCode().code.isEmpty();
    if (!hasPaymentMethod && !payment->validate())
        return false;
    if (businessPro->text().isEmpty()) {
        rejectField(businessPro, "select_operating_item");
        return false;
    }
    // The user has to see the new total before they pay.
    const bool hasArticleToAdd = enteredOrSelectedSale.payments.isEmpty() && !article->text().isEmpty();
    if (hasArticleToAdd) {
        addArticle();
        return false;
    }
    const auto error = enteredOrSelectedSale.validationError();
    if (!error.isEmpty())
        TheAlert::showThen(error, {this, [this](TheAlert::Button) { article->setFocus(Qt::TabFocusReason); }});
    return error.isEmpty();
}

void PayClient::collectPaymentOrPostFullyPaidSale()
{
    if (isAwaitingReply)
        return;
    enteredOrSelectedSale.taNo = fields->text("taNo");
    enteredOrSelectedSale.remark = fields->text("remark");
    if (!completeAndValidateSale())
        return;
    const bool hasPayments = !enteredOrSelectedSale.payments.isEmpty();
    const auto due = enteredOrSelectedSale.amountDue();
    if (due == Money(0) && hasPayments) // it is paid, but posting it has failed before
        return postSale();
    const bool isRefund = due < Money(0);
    if (isRefund && paymentKindOf(payment->paymentCode()) == PaymentKind::Points) {
        QWidget *const noParent = nullptr;
        const auto focusPayWay = [this](TheAlert::Button /* OK or Cancel, both do the same */) {
            payment->setFocus(Qt::TabFocusReason);
        };
        TheAlert::show(Language::text("point_unavailable"), Language::text("vuz_operation_tips"),
                       TheAlert::OK | TheAlert::CANCEL, noParent, {this, focusPayWay});
        return;
    }
    const auto maxAmount = Money::ofCents(std::abs(due.cents()));
    if (payment->amount() > maxAmount)
        return payment->rejectAmount(Language::text("sale_too_much", due));
    // Asks first if a card was already charged with this amount, for example before the program was interrupted.
    const auto signedAmount = isRefund ? -payment->amount() : payment->amount();
    const auto duplicateQuestion =
        CardPayments::instance()->takeDuplicatePaymentWarning(ArticleSale::salesAccount(), signedAmount);
    if (duplicateQuestion.isEmpty())
        ensureNoPendingSaleAndCollectPayment();
    else
        TheAlert::confirmDefaultNo(duplicateQuestion, {this, &PayClient::ensureNoPendingSaleAndCollectPayment});
}

void PayClient::ensureNoPendingSaleAndCollectPayment()
{
    if (paymentKindOf(payment->paymentCode()) != PaymentKind::CardTerminal)
        return collectPayment();
    // Called if an earlier sale of the same amount got no reply, because this may be the same sale.
    const auto showPendingSaleError = [this](const Fault &fault) {
        closedSaleList->reload(); // the earlier sale may be in the list now
        if (fault.isUserInformed) // they have just sent the earlier sale again, and it is posted now
            TheAlert::show(fault.faultString);
        else
            MivoUtil::showFaultMessage(fault);
    };
    enteredOrSelectedSale.ensureNoPendingSaleOfSameAmount({this, &PayClient::collectPayment},
                                                          {this, showPendingSaleError});
}

void PayClient::collectPayment()
{
    const auto handlePayments = [this](const QList<CardPayment> &payments) {
        isAwaitingReply = false;
        addPaymentsAndPostIfPaid(payments);
    };
    const auto handleError = [this](const QString &error) {
        isAwaitingReply = false;
        if (!error.isEmpty())
            TheAlert::showThen(error, {this, [this](TheAlert::Button) { payment->focusUnreadAmount(); }});
    };
    // False if a field is invalid, or if one of the two handlers was already called.
    const bool isTerminalWorking = payment->collectSalePayment(
        ArticleSale::salesAccount(), enteredOrSelectedSale.remark, {this, handlePayments}, {this, handleError});
    if (isTerminalWorking)
        isAwaitingReply = true;
}

void PayClient::postSale(PostingPurpose purpose)
{
    isAwaitingReply = true;
    const bool isFirstAttempt = !postingStartedAt.isValid();
    if (isFirstAttempt)
        postingStartedAt = createUniqueTimestamp();
    const bool needsVoucherNumber = std::ranges::any_of(enteredOrSelectedSale.payments, needsAutoVoucherNumber);
    if (isFirstAttempt && needsVoucherNumber)
        assignVoucherNumbersAndPost(purpose);
    else
        sendSalePostingRequest(purpose);
}

// Fetches the number again, because a colleague may have used the displayed one meanwhile.
void PayClient::assignVoucherNumbersAndPost(PostingPurpose purpose)
{
    const auto assignNumbersAndPost = [=, this](const std::optional<SysExtraId> &sequence) {
        for (auto &salePayment : enteredOrSelectedSale.payments)
            if (sequence && needsAutoVoucherNumber(salePayment))
                salePayment.line->taNo = SystemFacadeService::formatNextNumber(*sequence);
        sendSalePostingRequest(purpose);
    };
    const auto postWithDisplayedNumber = [=, this](const Fault &) { sendSalePostingRequest(purpose); };
    SystemFacadeService::findSysExtraId(SystemFacadeService::voucherNumberSequence, {this, assignNumbersAndPost},
                                        {this, postWithDisplayedNumber});
}

void PayClient::sendSalePostingRequest(PostingPurpose purpose)
{
    enteredOrSelectedSale.post(postingStartedAt, {this, &PayClient::handleSalePosted},
                               {this, [=, this](const Fault &fault) { handlePostingFault(fault, purpose); }});
}

void PayClient::handleSalePosted(const QString &settlement)
{
    isAwaitingReply = false;
    CardPayments::instance()->linkPaymentsToSettlement(enteredOrSelectedSale.chargedPayments(), settlement.toDouble());
    enteredOrSelectedSale = {};
    postingStartedAt = {};
    setEnteringSale(false);
    showEnteredOrSelectedSale();
    reloadClosedSales();
    const bool printsReceipt = fields->value("copies").toInt() > 0; // the print dialog asks for the number again
    if (printsReceipt) {
        // The print dialog opens by itself here. So the keys that are meant for the next sale don't go to it.
        const UserActionScope noUserAction{UserActionId()};
        printSaleReceipt(settlement);
    }
}

void PayClient::handlePostingFault(Fault fault, PostingPurpose purpose)
{
    isAwaitingReply = false;
    const bool mayHaveReachedServer = !PendingRequest::isSafeToResend(fault);
    const bool isCancelledBeforePosting = purpose == CancelSale && !mayHaveReachedServer;
    if (isCancelledBeforePosting)
        deletePostingRequestOfCancelledSale(fault);
    const bool isOutcomeUnknown = !isCancelledBeforePosting && PendingRequest::isPendingFault(fault);
    if (isOutcomeUnknown) {
        MivoUtil::showFaultMessage(fault);
        return;
    }
    postingStartedAt = {};
    enteredOrSelectedSale.discardUnchargedPayments(fault);
    showEnteredOrSelectedSale();
    if (purpose == CancelSale)
        return refundAndDiscardEnteredSale(); // posts nothing now, because `postingStartedAt` is unset
    if (fault.kind == Fault::Business && enteredOrSelectedSale.amountDue() > Money(0)) {
        payment->focusUnreadAmount(); // the card's balance may be enough for a part
        fault.faultString = faultText(fault) + payment->insufficientCardBalanceText();
        fault.faultDetail.clear(); // faultText() has already included it
    }
    MivoUtil::showFaultMessage(fault);
}

void PayClient::printSaleReceipt(const QString &settlement)
{
    AccountDto request;
    request.accnt = ArticleSale::salesAccount().toString();
    request.closeId = settlement;
    const auto print = [settlement](QVariantMap billHeader) {
        billHeader.insert(folioBillParameters(settlement));
        billHeader.insert({{"CheckUser", UserManager::getUserName()},
                           {"CheckUserCode", UserManager::getUserCode()},
                           {"ksCardNo", billHeader["cardNo"]}});
        const auto linesOfSale = bindSqlValues(
            u"a.hotel_id = ? and a.hotel_group_id = ? and a.close_id = ?",
            {UserManager::getHotelId().toId(), UserManager::getHotelGroupId().toId(), settlement.toLongLong()});
        BillPrintWndPM::printBill({.sceneCode = BillScene::Folio,
                                   .billDataId = settlement,
                                   .parameters = billHeader,
                                   .listMetaCode = "checkoutBill", // the server's list of folio lines
                                   .filterSql = linesOfSale});
    };
    fetchBillHeader(request, {UserManager::sessionContext(), print});
}

void PayClient::reverseSale(const ArticleSale &closedSale, const Callback<> &done)
{
    const auto number = settlementNumber(closedSale.closeId);
    const auto reverse = [=, this] { sendSaleReversal(number, done); };
    refundCardPaymentsOfSettlement(number, {this, reverse});
}

void PayClient::sendSaleReversal(const QString &settlement, const Callback<> &done)
{
    const auto finish = [=, this] {
        enteredOrSelectedSale = {};
        showEnteredOrSelectedSale();
        setEnteringSale(false);
        closedSaleList->clear(); // prevents a second reversal
        done();
    };
    const auto handleFault = [this](const Fault &fault) {
        showFaultOfChange(fault, {closedSaleList, [this] { closedSaleList->reload(); }});
    };
    AccountDto request;
    request.accnt = settlement; // the server expects the settlement's number here
    AccountSubFacadeService::revocationCheckOutPayClient(request, {this, finish}, {this, handleFault});
}
