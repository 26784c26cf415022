#include "screens/cashier/bills/bill_viewer_client.h"

#include "app/desk_devices.h"
#include "base/text/language.h"
#include "hotel/bill/bill_pages.h"
#include "local/options.h"
#include "local/store/key_value_store.h"
#include "screens/cashier/bills/bill_edit_wnd.h"
#include "screens/cashier/bills/e_signature_util.h"
#include "screens/cashier/bills/print_bills.h"
#include "screens/cashier/bills/signature_wnd.h"
#include "ui/forms/layout.h"
#include "ui/input/shortcut.h"
#include "ui/panels/the_alert.h"
#include "ui/report/printer_util.h"
#include "ui/report/report_view.h"
#include "ui/theme/theme.h"

#include <QPushButton>

BillViewerClient::BillViewerClient()
    : printBtn(createPushButton("print", this, [this] { printDisplayedBill(); }))
    , editBtn(createPushButton("bill_edit", this, [this] { toggleBillEditor(); }))
    , signBtn(createPushButton("bill_sign", this, [this] { startGuestSignature(); }))
    , removeBillFromPadButton(new QPushButton)
{
    setStyleClass(printBtn, "primary");
    setText(removeBillFromPadButton, "sign_preview_close");
    removeBillFromPadButton->hide();
    view = new ReportView({removeBillFromPadButton, editBtn, signBtn, printBtn});
    Column{noMargin, {view, 1}}.attachTo(this);

    connect(removeBillFromPadButton, &QPushButton::clicked, this, [this] {
        removeBillFromPadButton->hide();
        ESignatureUtil::getInstance().closePdfView(); // removes the bill from the pad
    });
    connect(view, &ReportView::pageRangeLoaded, this, &BillViewerClient::signOrPrintIfRequested);
    connect(view, &ReportView::linkPressed, this, [this](const QString &anchor) {
        if (anchor == SignaturePlaceholderParameters::GUEST_SIGN)
            startGuestSignature();
    });
    bindShortcut(printBtn, Qt::ALT | Qt::Key_P);
    // The pad displays the bill until the user removes it.
    for (const auto signingEndedSignal : {&ESignatureUtil::signatureStored, &ESignatureUtil::signingFailed})
        connect(&ESignatureUtil::getInstance(), signingEndedSignal, removeBillFromPadButton, &QWidget::show);
    connect(&ESignatureUtil::getInstance(), &ESignatureUtil::signatureStored, view, &ReportView::reload);
}

// Shows the bill for which this screen was opened.
void BillViewerClient::dealWithData(const QVariant &data)
{
    if (!data.isValid())
        return;
    bill = toRecord<BillView>(data);
    const auto fetchPages = [bill = bill](const auto &pages, const auto &answer) {
        fetchBillPages(bill, pages, answer);
    };
    view->open(fetchPages, PageZoom::fromHotelOption(optionValue("system", "report_scaling")));
    updateButtonStates();
}

// The next guest must not see this bill on the second screen or on the signature pad.
void BillViewerClient::closed()
{
    if (signatureWindow)
        signatureWindow->close();
    removeBillFromPadButton->click(); // also works while the button is hidden, because a guest is still signing
}

// Called when the bill is displayed, also when it is reloaded. The requests are cleared, so that they aren't repeated.
// Nothing in this program sets `signNow` yet.
void BillViewerClient::signOrPrintIfRequested()
{
    const bool mustSign = bill.signNow;
    bill.signNow = false;
    if (mustSign)
        startGuestSignature();
    const bool mustPrint = bill.immediatelyPrint;
    bill.immediatelyPrint = false;
    const bool printsInApp = PrinterUtil::isInAppPrint(); // otherwise, the device gateway prints bills, not this screen
    if (!mustPrint || !printsInApp)
        return;
    const auto leaveScreen = [this](bool isPrinted) { // back to the previous screen, if there is one
        if (!isPrinted || !container())
            return;
        if (container()->canBackward())
            container()->pop();
        else
            container()->unloadClient();
    };
    printPages(bill.printCount, {this, leaveScreen});
}

void BillViewerClient::printDisplayedBill()
{
    constexpr int oneCopy = 1;
    const Callback<bool> ignoreResult;
    if (billEditor)
        billEditor->saveCorrectedPrintout();
    else if (PrinterUtil::isInAppPrint())
        printPages(oneCopy, ignoreResult);
    else
        BillUtil::print(createBillRequestForGateway(bill));
}

void BillViewerClient::printPages(int copies, const Callback<bool> &printed)
{
    const auto handlePrinted = [printed](bool isPrinted) {
        if (!isPrinted) // mostly because the printer can't be reached
            TheAlert::show(Language::text("print_faild", Language::text("printer_missing")));
        printed(isPrinted);
    };
    view->print(Language::text("print_bills"), copies, {this, handlePrinted});
}

void BillViewerClient::toggleBillEditor()
{
    if (billEditor)
        return confirmLeave({this, &BillViewerClient::closeBillEditor}); // asks if there are unsaved corrections
    billEditor = new BillEditWnd(bill);
    // `view` still contains the original bill. So the device gateway always prints the corrected one.
    connect(billEditor, &BillEditWnd::correctedBillSaved, this,
            [](const BillView &correctedBill) { BillUtil::print(createBillRequestForGateway(correctedBill)); });
    view->setReplacementWidget(billEditor);
    billEditor->focusFirstField();
    updateButtonStates();
}

void BillViewerClient::closeBillEditor()
{
    QWidget *const noReplacement = nullptr;
    view->setReplacementWidget(noReplacement); // deletes the editor, so that `billEditor` becomes null
    view->setFocus();
    updateButtonStates();
}

// Hides the button for signing during corrections, because guests sign only the original bill.
void BillViewerClient::updateButtonStates()
{
    setText(editBtn, billEditor ? "bill_edit_end" : "bill_edit");
    const bool canFetchBillLines = !bill.listMetaCode.isEmpty() && !bill.filterSql.isEmpty();
    editBtn->setVisible(canFetchBillLines);
    signBtn->setVisible(!billEditor);
}

void BillViewerClient::confirmLeave(const Callback<> &leave)
{
    if (billEditor && billEditor->hasUnsavedChanges)
        TheAlert::confirm(Language::text("bill_edit_lost"), leave);
    else
        leave();
}

// Lets the guest sign on the first available device: the second screen, the tablet or the signature pad.
void BillViewerClient::startGuestSignature()
{
    const auto tablet = EncryptedLocalStoreUtil::getItem("fserver_ipdaSignature");
    // getSysOptionByCatalogItem() also returns disabled options, getStringSysOptionByCatalogAndItem() doesn't.
    const bool hasGuestScreen = SysOptionUtil::getSysOptionByCatalogItem("interface", "fuzhu_screen") == u"T";
    const bool hasTablet = !tablet.isEmpty() && tablet != u"F";
    const bool hasPad = SysOptionUtil::getStringSysOptionByCatalogAndItem("interface", "fserver_use_wacom") == u"T";
    if (!hasGuestScreen && !hasTablet && !hasPad)
        TheAlert::show(Language::text("sign_no_configuration"));
    else if (!SignaturePlaceholderParameters::hasSignaturePlaceholder(view->xml()))
        TheAlert::show(Language::text("cannot_sign"));
    else if (hasGuestScreen)
        startSignatureOnSecondScreen(bill);
    else if (hasTablet)
        startSignatureOnTablet();
    else
        startSignatureOnPad();
}

void BillViewerClient::startSignatureOnTablet()
{
    EventLocator::remove(DeskDevices::SIGNATURE_TABLET_REPLIED, this); // the last signature may be unfinished
    EventLocator::listen(DeskDevices::SIGNATURE_TABLET_REPLIED, this, [this](bool isSigned) {
        EventLocator::remove(DeskDevices::SIGNATURE_TABLET_REPLIED, this);
        if (isSigned)
            view->reload();
    });
    DeskDevices::requestTabletSignature(createBillRequestForGateway(bill));
}

void BillViewerClient::startSignatureOnSecondScreen(BillView billToSign)
{
    if (signatureWindow)
        signatureWindow->close();
    billToSign.laguage = chineseBillLanguage; // guests sign the Chinese bill, also if another language is printed
    signatureWindow = new SignatureWnd(billToSign);
    connect(signatureWindow, &SignatureWnd::signatureStored, this,
            [this, billToSign] { promptUserToAcceptGuestSignature(billToSign); });
    connect(signatureWindow, &SignatureWnd::signatureRequestFailed, this,
            [](const QString &error) { TheAlert::show(error); });
    auto *receptionScreen = window()->screen();
    signatureWindow->open(receptionScreen); // opens on the other screen, if there is one
}

// Asks the user to confirm the guest's signature on `signedBill`. This screen may already show another bill.
void BillViewerClient::promptUserToAcceptGuestSignature(const BillView &signedBill)
{
    view->reload();
    const auto handleAnswer = [this, signedBill](bool signsAgain) {
        if (signsAgain && signatureWindow)
            signatureWindow->openSignatureField();
        else if (signsAgain) // the window was closed meanwhile
            startSignatureOnSecondScreen(signedBill);
        else if (signatureWindow)
            signatureWindow->close();
    };
    auto *signatureQuestion = offerToSignAgain(Language::text("sign_complete"), {this, handleAnswer});
    signatureQuestion->dragTo({signatureQuestion->x(), 0}); // at the top, so that it doesn't cover the signature
    window()->raise();
    window()->activateWindow();
}

void BillViewerClient::startSignatureOnPad()
{
    const auto placeholder = SignaturePlaceholderParameters::fromXml(view->xml());
    if (!placeholder.error.isEmpty()) {
        TheAlert::show(placeholder.error);
        return;
    }
    ESignatureUtil::getInstance().wacomSignature(createBillRequestForGateway(bill), placeholder);
}
