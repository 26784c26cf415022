/*
 * Shows a bill's header fields and lines in an editor and keeps its totals up to date while the
 * user corrects them. The constructor builds the fields and the grid, then asks the server for the
 * definition of the bill's list and, with it, for the lines. The sums of the lines as they arrived
 * are kept as the yardstick for later totals. Changes to lines pass through markAsEdited(), which
 * also refreshes the totals. Saving checks the input and sums, sends a copy of the bill to the
 * server, and announces the result by a signal.
 */
#include "screens/cashier/bills/bill_edit_wnd.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/bill/bill_service.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"
#include "hotel/system/code_service.h"
#include "local/options.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_table.h"
#include "ui/grids/grid.h"
#include "ui/input/shortcut.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"

#include <QLabel>
#include <QPushButton>

namespace {

constexpr auto readOnlyLock = "readOnly";            // locks the fields that the user can never edit
constexpr int codeColumn = 1, descriptionColumn = 2; // in the list of bill lines

// `format` is a mask of DateUtils, such as "YYYY-MM-DD".
GridColumn createEditableDateColumn(const char *name, const char *title, int width, const char *format)
{
    GridColumn column{name, title, width, GridColumn::Text, format};
    // One mask serves for showing and for typing the date. The function keeps only the pointer, so
    // `format` must live as long as the column, as a string literal does.
    column.createEditor = [format](QWidget *parent, const QVariant &) {
        auto *field = new DateField(parent);
        field->setFormatString(format);
        return field;
    };
    return column;
}

GridColumn createEditableTextColumn(const char *name, const char *title, int width)
{
    GridColumn column{name, title, width};
    column.createEditor = [](QWidget *parent, const QVariant &) { return new QLineEdit(parent); };
    // Lets the user compose text with an input method, for instance Chinese characters.
    column.acceptsInputMethod = true;
    return column;
}

GridColumn createEditableAmountColumn(const char *name, const char *title)
{
    // `name` is captured as a pointer below and read whenever a cell is shown, so it has to
    // outlive the column.
    GridColumn column{name, title, 100};
    column.createEditor = NumericTextinputEditor;
    // After an edit, the row contains a plain number, such as 12.5. An amount is shown as 12.50.
    column.text = [name](const QVariant &row) { return QVariant::fromValue(Money(value(row, name).toDouble())); };
    return column;
}

QPushButton *createButtonWithShortcut(const char *iconName, const char *text, const QKeySequence &shortcut)
{
    auto *button = new QPushButton(icon(iconName), {});
    setText(button, text);
    bindShortcut(button, shortcut);
    return button;
}

} // namespace

BillEditWnd::BillEditWnd(const BillView &bill)
    : bill(bill)
    , billLineGrid(new Grid)
    , totalsLabel(new QLabel)
{
    // This must come first: `headerFields` isn't set in the initializer list, and the layout below
    // uses it.
    createHeaderFields();
    createBillLineGrid();
    setStyleClass(totalsLabel, "title");
    // The totals contain font tags and non-breaking spaces, which would show up as plain text
    // otherwise.
    totalsLabel->setTextFormat(Qt::RichText);
    auto *addButton = createButtonWithShortcut("add", "bill_line_add", Qt::ALT | Qt::Key_Insert);
    connect(addButton, &QPushButton::clicked, this, &BillEditWnd::addBillLine);
    auto *removeButton = createButtonWithShortcut("remove", "bill_line_remove", Qt::ALT | Qt::Key_Delete);
    connect(removeButton, &QPushButton::clicked, this, &BillEditWnd::removeSelectedBillLine);
    Column{headerFields->form(TwoFieldsPerLine), {billLineGrid, 1}, Row{addButton, removeButton, stretch, totalsLabel}}
        .attachTo(this);
    upRefrs();                        // shows the totals
    if (!bill.listMetaCode.isEmpty()) // otherwise, the bill has no lines
        fetchBillLines();
}

void BillEditWnd::createHeaderFields()
{
    // The first text of each entry is the name of the bill's parameter. The field is filled from
    // it here, and saveCorrectedPrintout() writes edits back under the same name.
    headerFields = new FieldTable(this, {{"masterName", "guest_name", new QLineEdit},
                                         {"rmno", "room_no", new QLineEdit},
                                         {"companyName", "company", new QLineEdit},
                                         {"accnt", "accounts", new QLineEdit, {.possibleLockReasons = {readOnlyLock}}},
                                         {"groupName", "group", new QLineEdit},
                                         {"arr", "arr_date", makeDateTimeFieldRequiringYear()},
                                         {"persons", "bill_persons", new NumericTextinput({.floatFigure = 0})},
                                         {"dep", "dep_date", makeDateTimeFieldRequiringYear()},
                                         {"rate", "bill_rate", new NumericTextinput}});
    headerFields->lock(readOnlyLock, true);
    headerFields->show(bill.parameters);
    // Connected after the fields were filled, so that filling them can't count as a change. The
    // header has no part in the totals, so they aren't refreshed here.
    connect(headerFields, &FieldTable::edited, this, [this] { hasUnsavedChanges = true; });
}

void BillEditWnd::createBillLineGrid()
{
    // `codeColumn` and `descriptionColumn` are positions in this list. Adjust them if a column is
    // inserted or moved.
    billLineGrid->setColumns(
        {createEditableDateColumn("date", "date", 110, "YYYY-MM-DD"), createEditableTextColumn("code", "code", 110),
         createEditableTextColumn("text", "descript", 220),
         createEditableDateColumn("time", "bill_line_time", 170, DateUtils::dateAndSecondsMask),
         createEditableAmountColumn("charge", "bill_charge"), createEditableAmountColumn("pay", "payment")});
    connect(billLineGrid, &Grid::edited, this, &BillEditWnd::markAsEdited);
}

void BillEditWnd::fetchBillLines()
{
    // The second of two requests: the list's definition provides the SQL, and only then can the
    // lines be fetched. If the list isn't found, an empty text takes the place of its SQL.
    const auto fetchLines = [this](const std::optional<SysListMeta> &list) {
        const auto sql = BillCorrection::linesSql(list ? list->sqlDefine : QString(), bill.filterSql);
        if (!sql.isEmpty()) // the hotel may have deleted the list
            BillFacadeService::listBillLines(sql, {this, &BillEditWnd::showBillLines});
    };
    CodeFacadeService::getSysListMetaByCode(bill.listMetaCode, {this, fetchLines});
}

void BillEditWnd::showBillLines(const QVariantList &rows)
{
    const auto billLines = BillCorrection::billLinesFromServerRows(bill.listMetaCode, rows);
    // Must be set before the totals are refreshed, or the untouched bill would be compared with
    // older sums and shown in red. Later edits leave these sums alone.
    originalSums = BillCorrection::sumLines(billLines);
    billLineGrid->setRows(billLines);
    upRefrs(); // shows the totals
}

void BillEditWnd::addBillLine()
{
    // The code of the list determines which fields the new line has, so that it matches the others
    // on this bill.
    auto addedLine = BillCorrection::createEmptyBillLine(bill.listMetaCode);
    // Shared by all editors and counted down to -1, -2, -3 and so on, so no two added lines get
    // the same id while the program runs.
    static int lastNewId = 0;
    addedLine["id"] = --lastNewId; // negative, unlike the ids of the server
    auto *lines = billLineGrid->model();
    const auto selected = billLineGrid->selectedItem();
    // The new line goes right below the selected one. With 5 lines and row 2 selected, this is 3;
    // with the last row or nothing selected, it is 5, which means appending.
    const int rowBelowSelection = selected.isValid() ? lines->findRowWithSameKey(selected) + 1 : lines->rowCount();
    if (rowBelowSelection < lines->rowCount())
        lines->addRow(addedLine, rowBelowSelection);
    else
        lines->addRow(addedLine); // at the end
    billLineGrid->select(addedLine);
    // The user starts typing in the description. A company's statement has no dates, and describes its lines in the
    // column of the code.
    const bool isCompanyStatement = !addedLine.contains("date");
    const int firstTypedColumn = isCompanyStatement ? codeColumn : descriptionColumn;
    // Relies on the selection made above: the current index is already in the new row, and only
    // the column changes.
    billLineGrid->setCurrentIndex(billLineGrid->currentIndex().siblingAtColumn(firstTypedColumn));
    billLineGrid->setFocus();
    markAsEdited();
}

void BillEditWnd::removeSelectedBillLine()
{
    const auto selected = billLineGrid->selectedItem();
    if (!selected.isValid())
        return;
    auto *lines = billLineGrid->model();
    // Looked up before the removal, because the line can't be found afterwards.
    const int row = lines->findRowWithSameKey(selected);
    lines->removeRow(row);
    // Selects the line that moves up into the gap. Removing row 2 of 5 leaves 4 lines, and row 2
    // is selected again; removing row 4 selects row 3, the new last one.
    const int nextRow = qMin(row, lines->rowCount() - 1); // -1 if no line is left, which selects nothing
    billLineGrid->select(billLineGrid->rows().value(nextRow));
    markAsEdited();
}

void BillEditWnd::markAsEdited()
{
    // The viewer reads this flag before it closes the editor, and asks the user if it is set.
    hasUnsavedChanges = true;
    upRefrs(); // shows the totals
}

// Shows the totals. A total is red if it differs from that of the original bill.
void BillEditWnd::upRefrs()
{
    const auto sums = BillCorrection::sumLines(billLineGrid->rows());
    // Each total is compared with its own original, so a changed payment doesn't turn the charges
    // red.
    const auto formatTotal = [](const char *caption, Money total, Money originalTotal) {
        const auto colour = Theme::colour(total == originalTotal ? Theme::Text : Theme::Error);
        return QStringLiteral("%1 <font color='%2'>%3</font>")
            .arg(Language::text(caption), colour.name(), total.toString());
    };
    totalsLabel->setText(QStringList{formatTotal("bill_charge", sums.charge, originalSums.charge),
                                     formatTotal("payment", sums.pay, originalSums.pay),
                                     formatTotal("balance", sums.balance(), originalSums.balance())}
                             .join("&nbsp;&nbsp;&nbsp;"));
}

void BillEditWnd::focusFirstField() { headerFields->focusFirstField(); }

// Nothing is sent if a field is invalid or the sums break the hotel's rule; the editor then stays
// as it is, with the corrections in it.
void BillEditWnd::saveCorrectedPrintout()
{
    // This has to happen before the check and the sums below, which would otherwise miss the last
    // value.
    setFocus(); // commits the value that is being typed
    if (focusFirstInvalidField(this))
        return;
    const auto sums = BillCorrection::sumLines(billLineGrid->rows());
    const bool areTotalsFixed = SysOptionUtil::getSysOptionByCatalogItem("account", "bill_amount_editable") == u"F";
    // Lines may still be rearranged when the totals are fixed: splitting a charge of 100.00 into
    // 60.00 and 40.00 passes, but changing it to 90.00 is refused.
    if (areTotalsFixed && sums != originalSums) {
        TheAlert::show(Language::text("total_money_not_modify"));
        return;
    }
    // Edits go into a copy, so `bill` remains as it was opened, even if saving fails.
    auto correctedBill = bill;
    headerFields->writeEditsTo(correctedBill.parameters);
    // The totals are computed from the lines and written after the header's edits, so the saved
    // bill always agrees with its lines.
    correctedBill.parameters["charge"] = sums.charge.toString();
    correctedBill.parameters["pay"] = sums.pay.toString();
    // Runs when the server has replied, so it holds its own copy of the corrected bill.
    const auto handleSaved = [this, correctedBill](const QString &savedBillId) {
        auto savedBill = correctedBill;
        savedBill.listMetaCode = "checkOutBillEdit"; // the server's list of corrected lines
        // The saved bill is found by the id that the server has just returned: for "812", the last
        // condition becomes a.head_id = 812.
        savedBill.filterSql = bindSqlValues(
            u"a.hotel_group_id = ? AND a.hotel_id = ? AND a.head_id = ?",
            {UserManager::getHotelGroupId().toId(), UserManager::getHotelId().toId(), savedBillId.toLongLong()});
        // Cleared only after a successful save, and before the signal, so that receivers already
        // see a saved editor.
        hasUnsavedChanges = false;
        Q_EMIT correctedBillSaved(savedBill);
    };
    BillFacadeService::saveBillEdition(correctedBill.parameters, billLineGrid->rows(), {this, handleSaved});
}
