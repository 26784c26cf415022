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

GridColumn editableDateColumn(const char *name, const char *title, int width, const char *format)
{
    GridColumn column{name, title, width, GridColumn::Text, format};
    column.editor = [format](QWidget *parent, const QVariant &) {
        auto *field = new DateField(parent);
        field->setFormatString(format);
        return field;
    };
    return column;
}

GridColumn editableTextColumn(const char *name, const char *title, int width)
{
    GridColumn column{name, title, width};
    column.editor = [](QWidget *parent, const QVariant &) { return new QLineEdit(parent); };
    return column;
}

GridColumn editableAmountColumn(const char *name, const char *title)
{
    GridColumn column{name, title, 100};
    column.editor = NumericTextinputEditor;
    column.text = [name](const QVariant &row) { return QVariant::fromValue(Money(value(row, name).toDouble())); };
    return column;
}

} // namespace

BillEditWnd::BillEditWnd(const BillView &bill)
    : bill(bill)
    , lines(new Grid)
    , totals(new QLabel)
{
    fields = new FieldTable(this, {{"masterName", "guest_name", new QLineEdit},
                                   {"rmno", "room_no", new QLineEdit},
                                   {"companyName", "company", new QLineEdit},
                                   {"accnt", "accounts", new QLineEdit, {.locks = {"accnt"}}},
                                   {"groupName", "group", new QLineEdit},
                                   {"arr", "arr_date", makePastDateTimeField()},
                                   {"persons", "bill_persons", new NumericTextinput({.floatFigure = 0})},
                                   {"dep", "dep_date", makePastDateTimeField()},
                                   {"rate", "bill_rate", new NumericTextinput}});
    fields->lock("accnt", true);
    fields->show(bill.parameters);

    lines->setColumns({editableDateColumn("date", "date", 110, "YYYY-MM-DD"), editableTextColumn("code", "code", 110),
                       editableTextColumn("text", "descript", 220),
                       editableDateColumn("time", "bill_line_time", 170, "YYYY-MM-DD JJ:NN:SS"),
                       editableAmountColumn("charge", "bill_charge"), editableAmountColumn("pay", "payment")});
    connect(fields, &FieldTable::edited, this, [this] { hasUnsavedChanges = true; });
    connect(lines, &Grid::edited, this, &BillEditWnd::markEdited);

    const auto button = [this](const char *name, const char *text, int key, void (BillEditWnd::*press)()) {
        auto *button = new QPushButton(icon(name), {});
        setText(button, text);
        connect(button, &QPushButton::clicked, this, press);
        bindShortcut(button, Qt::ALT | Qt::Key(key));
        return button;
    };
    setStyleClass(totals, "title");
    totals->setTextFormat(Qt::RichText);
    Column{fields->form(2),
           {lines, 1},
           Row{button("add", "bill_line_add", Qt::Key_Insert, &BillEditWnd::addLine),
               button("remove", "bill_line_remove", Qt::Key_Delete, &BillEditWnd::removeLine), stretch, totals}}
        .attachTo(this);
    upRefrs();

    if (!bill.listMetaCode.isEmpty())
        CodeFacadeService::getSysListMetaByCode(
            bill.listMetaCode, {this, [this](const std::optional<SysListMeta> &list) {
                                    const auto statement = BillCorrection::linesSql(list ? list->sqlDefine : QString(),
                                                                                    this->bill.filterSql);
                                    if (!statement.isEmpty())
                                        BillFacadeService::listBillLines(
                                            statement, {this, [this](const QVariantList &rows) { showLines(rows); }});
                                }});
}

void BillEditWnd::showLines(const QVariantList &rows)
{
    const auto billLines = BillCorrection::parseLines(bill.listMetaCode, rows);
    originalSums = BillCorrection::sumLines(billLines);
    lines->setRows(billLines);
    upRefrs();
}

void BillEditWnd::addLine()
{
    auto line = BillCorrection::newLine(bill.listMetaCode);
    static int lastNewId = 0;
    line["id"] = --lastNewId;
    const auto selected = lines->selectedItem();
    const int insertRow = selected.isValid() ? lines->model()->find(selected) + 1 : -1;
    lines->model()->addRow(line, insertRow < lines->model()->rowCount() ? insertRow : -1);
    lines->select(line);
    // Selects the description of the new line, where the user starts typing. Its column depends on the kind of bill.
    lines->setCurrentIndex(lines->currentIndex().siblingAtColumn(line.contains("date") ? 2 : 1));
    lines->setFocus();
    markEdited();
}

void BillEditWnd::removeLine()
{
    const auto selected = lines->selectedItem();
    if (!selected.isValid())
        return;
    const int row = lines->model()->find(selected);
    lines->model()->removeRow(row);
    lines->select(lines->rows().value(qMin(row, lines->model()->rowCount() - 1)));
    markEdited();
}

void BillEditWnd::markEdited()
{
    hasUnsavedChanges = true;
    upRefrs();
}

// Shows the totals. Those that differ from the folio are red.
void BillEditWnd::upRefrs()
{
    const auto sums = BillCorrection::sumLines(lines->rows());
    const auto formatTotal = [](const char *caption, Money total, Money originalTotal) {
        return QStringLiteral("%1 <font color='%2'>%3</font>")
            .arg(Language::text(caption), Theme::colour(total == originalTotal ? Theme::Text : Theme::Error).name(),
                 total.toString());
    };
    totals->setText(QStringList{formatTotal("bill_charge", sums.charge, originalSums.charge),
                                formatTotal("payment", sums.pay, originalSums.pay),
                                formatTotal("balance", sums.balance(), originalSums.balance())}
                        .join("&nbsp;&nbsp;&nbsp;"));
}

void BillEditWnd::focusFirst() { fields->focusFirst(); }

void BillEditWnd::saveCorrectedBill()
{
    setFocus(); // commits the value that is being typed
    if (focusInvalidField(this))
        return;
    const auto sums = BillCorrection::sumLines(lines->rows());
    if (sums != originalSums &&
        SysOptionUtil::getSysOptionByCatalogItem("account", "bill_amount_editable") == QLatin1String("F")) {
        TheAlert::show(Language::text("total_money_not_modify"));
        return;
    }
    auto correctedBill = bill;
    fields->writeTo(correctedBill.parameters);
    correctedBill.parameters["charge"] = sums.charge.toString();
    correctedBill.parameters["pay"] = sums.pay.toString();
    BillFacadeService::saveBillEdition(
        correctedBill.parameters, lines->rows(),
        {this, [this, correctedBill](const QString &head) mutable {
             correctedBill.listMetaCode = "checkOutBillEdit";
             correctedBill.filterSql = bindSqlValues(
                 u"a.hotel_group_id = ? AND a.hotel_id = ? AND a.head_id = ?",
                 {UserManager::getHotelGroupId().toId(), UserManager::getHotelId().toId(), head.toLongLong()});
             hasUnsavedChanges = false;
             Q_EMIT toPrintEvent(correctedBill);
         }});
}
