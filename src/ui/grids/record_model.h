#pragma once

#include "base/rows.h"
#include "ui/grids/grid_delegate.h"

#include <QAbstractTableModel>
#include <QIcon>
#include <memory>

// A column of a grid. Most need the first three:
//     {"rmno", "room_no", 60}
struct GridColumn
{
    enum Kind : quint8 {
        Text,
        NameList,    // entries separated by semicolons, one a line
        Wrapped,     // breaks its lines
        CheckBox,    // a box for a field that holds "T" or "F", or true or false
        TriStateBox, // a box for a field that holds "checked", "unchecked" or, above its children, "indeterminate"
        Select,      // a box that adds the row to the selection
        Message,     // formatted text with links
    };

    QByteArray field{}; // "masterBase.rmno"; "descript|descriptEn" is read in the user's language
    QString title{};    // a text or the key of one
    int width = 80;     // points on a window of 1024 by 768
    Kind kind = Text;
    QString format{}; // of a date
    // Shown in place of the field: a text, a number or a date. A text is sorted by the field where that holds a date.
    std::function<QVariant(const QVariant &row)> text{};
    std::function<QIcon(const QVariant &row)> icon{};
    // Makes the field that changes a cell.
    std::function<QWidget *(QWidget *parent, const QVariant &row)> editor{};
};

// The field of a row; of "descript|descriptEn" the first in Chinese, else the second, and the other where that is
// empty.
QVariant localizedValue(const QVariant &row, QByteArrayView field);
// Whether a value is a number or an amount, and no text of digits.
bool isNumber(const QVariant &value);

// Tells a row from others when the list is loaded again: a field, or what a function makes of the row where rows of
// several kinds share their numbers, or have none:
//     grid->setIdentity([](const QVariant &message) { return kindOf(message) + value(message, "id").toString(); });
class RowIdentity
{
public:
    RowIdentity(const char *field = "id")
        : key([field = QByteArray(field)](const QVariant &row) { return valueToText(value(row, field)); })
    {}
    template <class F>
    requires std::is_invocable_r_v<QString, F, const QVariant &> RowIdentity(F key)
        : key(std::move(key))
    {}
    QString operator()(const QVariant &row) const { return key(row); }

private:
    std::function<QString(const QVariant &row)> key;
};

// The rows of a grid: records or maps, read by field name. In a tree the list "children" of a row follows it while it
// is open. Row numbers count what is shown.
class RecordModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    using QAbstractTableModel::QAbstractTableModel;

    QList<GridColumn> columns;
    bool tree = false;
    RowIdentity identity;
    QByteArrayList nameFields; // the fields that tell a person which row is meant
    RowColour rowColour;
    std::function<QIcon(const QVariant &row, bool open)> treeIcon;

    void setColumns(const QList<GridColumn> &columns);
    void setRows(const QVariantList &rows);
    // With all changes that were made in the grid.
    QVariantList rows() const;

    const QVariant &row(int row) const { return shown[row]->row; }
    QString key(int row) const { return keyOf(shown[row]->row); }
    QString keyOf(const QVariant &row) const { return identity(row); }
    int find(const QVariant &row) const { return findKey(keyOf(row)); }
    int findKey(const QString &key) const;
    // Before this row, beside it; at the end of the list without one.
    void addRow(const QVariant &value, int before = -1);
    void removeRow(int row);
    bool setValue(int row, const QByteArray &field, const QVariant &value);

    int level(int row) const;
    int parentRow(int row) const; // -1 at the top
    bool isBranch(int row) const { return isBranch(*shown[row]); }
    bool isOpen(int row) const { return shown[row]->open; }
    void setOpen(int row, bool open);
    void setChildren(int row, const QVariantList &children);
    // Presses the box of a cell; false where there is none.
    bool toggle(const QModelIndex &cell);

    QVariant content(const QVariant &row, int column) const;
    QString text(const QVariant &row, int column) const;
    QString localizedText(const QVariant &row, int column) const; // or the hotel's translation, once it is known
    QString nameOf(const QVariant &row) const;
    // The column's texts stand at the right.
    bool isNumberColumn(int column) const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(shown.size()); }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : columns.size(); }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    void sort(int column, Qt::SortOrder order = Qt::AscendingOrder) override;

Q_SIGNALS:
    // By the user: a box was pressed or a cell typed in.
    void edited(int row, const QByteArray &field);

private:
    struct Node;
    using Nodes = std::vector<std::unique_ptr<Node>>;
    struct Node
    {
        QVariant row;
        Node *parent = nullptr;
        Nodes children{};
        bool loaded = false; // the children have become nodes
        bool open = false;
    };

    Nodes makeNodes(const QVariantList &rows, Node *parent) const;
    void createChildNodes(Node &node) const;
    static bool isBranch(const Node &node);
    static QVariant withChildren(const Node &node);
    Nodes &siblings(const Node &node) { return node.parent ? node.parent->children : topNodes; }
    void appendVisible(const Nodes &nodes, std::vector<Node *> &into) const;
    // How many rows below a node are shown.
    int countVisibleDescendants(int row) const;
    bool showsDatesAsText(const Nodes &nodes, int column) const;
    void sortNodes(Nodes &nodes) const;
    void setCheckState(Node &node, const QByteArray &field, const QString &mark);

    Nodes topNodes;
    std::vector<Node *> shown;
    mutable QHash<int, bool> isNumberCache; // by column
    int sortColumn = -1;
    Qt::SortOrder sortOrder = Qt::AscendingOrder;
};
