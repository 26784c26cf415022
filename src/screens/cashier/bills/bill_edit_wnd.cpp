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

GridColumn createEditableDateColumn(const char *name, const char *title, int width, const char *format)
{
    GridColumn column{name, title, width, GridColumn::Text, format};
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
    column.acceptsInputMethod = true;
    return column;
}

GridColumn createEditableAmountColumn(const char *name, const char *title)
{
    GridColumn column{name, title, 100};
    column.createEditor = NumericTextinputEditor;
    column.text = [name](const QVariant &row) { return QVariant::fromValue(Money(value(row, name).toDouble())); };
    return column;
}

} // namespace

BillEditWnd::BillEditWnd(const BillView &bill)
    : bill(bill)
    , billLineGrid(new Grid)
    , totalsLabel(new QLabel)
{
    headerFields = new FieldTable(this, {{"masterName", "guest_name", new QLineEdit},
                                         {"rmno", "room_no", new QLineEdit},
                                         {"companyName", "company", new QLineEdit},
                                         {"accnt", "accounts", new QLineEdit, {.possibleLockReasons = {"accnt"}}},
                                         {"groupName", "group", new QLineEdit},
                                         {"arr", "arr_date", makeDateTimeFieldRequiringYear()},
                                         {"persons", "bill_persons", new NumericTextinput({.floatFigure = 0})},
                                         {"dep", "dep_date", makeDateTimeFieldRequiringYear()},
                                         {"rate", "bill_rate", new NumericTextinput}});
    headerFields->lock("accnt", true);
    headerFields->show(bill.parameters);

    billLineGrid->setColumns(
        {createEditableDateColumn("date", "date", 110, "YYYY-MM-DD"), createEditableTextColumn("code", "code", 110),
         createEditableTextColumn("text", "descript", 220),
         createEditableDateColumn("time", "bill_line_time", 170, DateUtils::dateAndSecondsMask),
         createEditableAmountColumn("charge", "bill_charge"), createEditableAmountColumn("pay", "payment")});
    connect(headerFields, &FieldTable::edited, this, [this] { hasUnsavedChanges = true; });
    connect(billLineGrid, &Grid::edited, this, &BillEditWnd::markAsEdited);

    const auto createIconButton = [this](const char *name, const char *text, int key, void (BillEditWnd::*press)()) {
        auto *button = new QPushButton(icon(name), {});
        setText(button, text);
        connect(button, &QPushButton::clicked, this, press);
        bindShortcut(button, Qt::ALT | Qt::Key(key));
        return button;
    };
    setStyleClass(totalsLabel, "title");
    totalsLabel->setTextFormat(Qt::RichText);
    Column{headerFields->form(2),
           {billLineGrid, 1},
           Row{createIconButton("add", "bill_line_add", Qt::Key_Insert, &BillEditWnd::addBillLine),
               createIconButton("remove", "bill_line_remove", Qt::Key_Delete, &BillEditWnd::removeSelectedBillLine),
               stretch, totalsLabel}}
        .attachTo(this);
    upRefrs();

    if (!bill.listMetaCode.isEmpty())
        CodeFacadeService::getSysListMetaByCode(
            bill.listMetaCode,
            {this, [this](const std::optional<SysListMeta> &list) {
                 const auto billLinesSql =
                     BillCorrection::linesSql(list ? list->sqlDefine : QString(), this->bill.filterSql);
                 if (!billLinesSql.isEmpty())
                     BillFacadeService::listBillLines(
                         billLinesSql, {this, [this](const QVariantList &rows) { showBillLines(rows); }});
             }});
}

void BillEditWnd::showBillLines(const QVariantList &rows)
{
    const auto billLines = BillCorrection::billLinesFromServerRows(bill.listMetaCode, rows);
    originalSums = BillCorrection::sumLines(billLines);
    billLineGrid->setRows(billLines);
    upRefrs();
}

void BillEditWnd::addBillLine()
{
    auto addedLine = BillCorrection::createEmptyBillLine(bill.listMetaCode);
    static int lastNewId = 0;
    addedLine["id"] = --lastNewId;
    const auto selected = billLineGrid->selectedItem();
    // The row above which the line is inserted; -1 appends the line.
    const int insertRow = selected.isValid() ? billLineGrid->model()->findRowWithSameKey(selected) + 1 : -1;
    billLineGrid->model()->addRow(addedLine, insertRow < billLineGrid->model()->rowCount() ? insertRow : -1);
    billLineGrid->select(addedLine);
    // Selects the description of the new line, where the user starts typing. Its column depends on the kind of bill.
    billLineGrid->setCurrentIndex(billLineGrid->currentIndex().siblingAtColumn(addedLine.contains("date") ? 2 : 1));
    billLineGrid->setFocus();
    markAsEdited();
}

void BillEditWnd::removeSelectedBillLine()
{
    const auto selected = billLineGrid->selectedItem();
    if (!selected.isValid())
        return;
    const int row = billLineGrid->model()->findRowWithSameKey(selected);
    billLineGrid->model()->removeRow(row);
    billLineGrid->select(billLineGrid->rows().value(qMin(row, billLineGrid->model()->rowCount() - 1)));
    markAsEdited();
}

void BillEditWnd::markAsEdited()
{
    hasUnsavedChanges = true;
    upRefrs();
}

// Shows the totals. A total is red if it differs from that of the original bill.
void BillEditWnd::upRefrs()
{
    const auto sums = BillCorrection::sumLines(billLineGrid->rows());
    const auto formatTotal = [](const char *caption, Money total, Money originalTotal) {
        return QStringLiteral("%1 <font color='%2'>%3</font>")
            .arg(Language::text(caption), Theme::colour(total == originalTotal ? Theme::Text : Theme::Error).name(),
                 total.toString());
    };
    totalsLabel->setText(QStringList{formatTotal("bill_charge", sums.charge, originalSums.charge),
                                     formatTotal("payment", sums.pay, originalSums.pay),
                                     formatTotal("balance", sums.balance(), originalSums.balance())}
                             .join("&nbsp;&nbsp;&nbsp;"));
}

void BillEditWnd::focusFirstField() { headerFields->focusFirstField(); }

void BillEditWnd::saveCorrectedPrintout()
{
    setFocus(); // commits the value that is being typed
    if (focusFirstInvalidField(this))
        return;
    const auto sums = BillCorrection::sumLines(billLineGrid->rows());
    if (sums != originalSums &&
        SysOptionUtil::getSysOptionByCatalogItem("account", "bill_amount_editable") == QLatin1String("F")) {
        TheAlert::show(Language::text("total_money_not_modify"));
        return;
    }
    auto correctedBill = bill;
    headerFields->writeEditsTo(correctedBill.parameters);
    correctedBill.parameters["charge"] = sums.charge.toString();
    correctedBill.parameters["pay"] = sums.pay.toString();
    BillFacadeService::saveBillEdition(
        correctedBill.parameters, billLineGrid->rows(),
        {this, [this, correctedBill](const QString &head) mutable {
             correctedBill.listMetaCode = "checkOutBillEdit";
             correctedBill.filterSql = bindSqlValues(
                 u"a.hotel_group_id = ? AND a.hotel_id = ? AND a.head_id = ?",
                 {UserManager::getHotelGroupId().toId(), UserManager::getHotelId().toId(), head.toLongLong()});
             hasUnsavedChanges = false;
             Q_EMIT correctedBillSaved(correctedBill);
         }});
}
