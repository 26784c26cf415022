#pragma once

#include "base/rows.h"
#include "ui/grids/record_model.h"
#include "ui/input/queued_click.h"

#include <QTableView>

// All lists and trees. Columns are a table, rows are records or maps:
//
//     auto *guests = new Grid({{"rmno", "room_no", 60}, {"name", "guest_name", 160}, {"arr", "arr_date"}});
//     connect(guests, &Grid::picked, this, [this](const QVariant &guest) { open(toRecord<Guest>(guest)); });
//     guests->setRows(answer);
//
// What is selected, open and in view stays so when the rows are loaded again. Enter picks a row, Right and Left open
// and close a branch, Space presses the row's box. The menu key or the right button offers the export. What is being
// typed in a cell stays there whatever else changes, and Enter takes it and goes on to the next row. Whoever has come
// to the last one so types over none before choosing it.
class Grid : public QTableView, public ItemKeyProvider
{
    Q_OBJECT

public:
    explicit Grid(std::initializer_list<GridColumn> columns = {}, Density density = Density::Normal,
                  QWidget *parent = nullptr);

    void setColumns(const QList<GridColumn> &columns);
    // Rows with a list "children" open and close.
    void setTree(bool tree) { records->tree = tree; }
    void setIdentity(const RowIdentity &identity) { records->identity = identity; }
    // The fields that name a row where somebody is asked about it: "rmno username"
    void setNameFields(const QByteArray &fields)
    {
        records->nameFields = fields.isEmpty() ? QByteArrayList() : fields.split(' ');
    }
    QStringList namesOf(const QVariantList &rows) const;
    // Whether a new row was made of one that was selected, which is then the selected one in its place.
    std::function<bool(const QVariant &row, const QVariant &before)> isReplacementOf;
    void setRowColour(RowColour function);
    // The picture before the first column of a tree.
    void setTreeIcon(std::function<QIcon(const QVariant &row, bool open)> icon);
    // Off, a press with Ctrl selects only the pressed row.
    bool useCtrlKey = true;

    // Not before the cell that is being typed in is left.
    void setRows(const QVariantList &rows);
    template <IsRecord T>
    void setRows(const QList<T> &rows)
    {
        setRows(toVariantRows(rows));
    }
    // With what was ticked and typed in the grid.
    QVariantList rows() const { return records->rows(); }
    template <IsRecord T>
    QList<T> rows() const
    {
        return toRecords<T>(rows());
    }

    // The selected row, or none.
    QVariant selectedItem() const;
    QVariantList selectedItems() const;
    template <IsRecord T>
    QList<T> selectedItems() const
    {
        return toRecords<T>(selectedItems());
    }
    QString itemKeyAt(QPoint place) const override;
    // By its identity; nothing selects nothing.
    void select(const QVariant &row) { selectKey(records->keyOf(row)); }
    void selectKey(const QString &key);
    // Several, of which the first is where the arrow keys go on.
    void selectWhere(const std::function<bool(const QVariant &row)> &isMeant);
    // In place of one that is gone: the first arrow chooses it.
    void preselectRow(int row)
    {
        selectRow(row);
        isPreselected = true;
    }
    // What tells its rows apart, and the one that came since then; none is selected where that isn't in the list.
    QSet<QString> keys() const;
    void selectAdded(const QSet<QString> &before);

    using QTableView::edit;
    // Whether the user chose the line that is typed in. A screen ends that when the line only happens to stand there.
    bool isRowChosen() const { return rowOrigin == Chosen; }
    void setRowChosen(bool isMeant) { rowOrigin = isMeant ? Chosen : GoneOn; }

    // Whether the press of a click has opened or closed its branch already.
    bool isArrowPressed() const { return pressedRow.isEmpty(); }
    // Opens or closes a branch, unless mayOpen refuses.
    void expandItem(int row, bool open = true);
    std::function<bool(const QVariant &row, bool opening)> canExpand;
    // Whoever types on a row hears why nobody may.
    std::function<bool(const QVariant &row)> canEdit;
    // For children that come later; nothing happens when the row is gone.
    void setChildren(const QVariant &row, const QVariantList &children);

    // Row by row, for lists that are edited.
    RecordModel *model() const { return records; }

    // Writes all rows of the list to a spreadsheet, or others, such as those of the other pages. What the menu offers;
    // a screen may do something else there.
    void exportFile(const std::optional<QVariantList> &rows = {});
    std::function<void()> onExport = [this] { exportFile(); };

Q_SIGNALS:
    void picked(const QVariant &row);
    void rowsSelected();
    // A box was pressed or a cell typed in.
    void edited(int row, const QByteArray &field);
    void itemOpen(const QVariant &row);
    void itemClose(const QVariant &row);

protected:
    bool edit(const QModelIndex &cell, EditTrigger trigger, QEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index, const QEvent *event) const override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;

private:
    bool rejectsTyping() const;
    QModelIndex editableCell() const;
    void enableInputMethod();
    bool toggleCell(const QModelIndex &cell);
    void pick(const QModelIndex &cell);
    void fitColumns();
    int requiredWidth(int column) const;
    bool hasCutTexts() const;
    void fitRows();

    RecordModel *records;
    QPersistentModelIndex pressedCell; // with the mouse
    QString pressedRow;
    std::optional<QVariantList> rowsAfterEditing;                // rows that came meanwhile
    bool isReplacingRows = false;                                // while rows are replaced
    bool isPreselected = false;                                  // the selected row, which nobody has chosen yet
    bool fitting = false, isFitted = false, isFitByUser = false; // the columns
    bool hasMultilineCells = false;                              // some cells need more than one line
    QSet<int> fittedRows{};                                      // rows that have their height
    enum { Chosen, GoneOn, Ended } rowOrigin = Chosen;           // how the line came that is typed in next
};
