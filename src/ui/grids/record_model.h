#pragma once

#include "base/rows.h"
#include "ui/grids/grid_delegate.h"

#include <QAbstractTableModel>
#include <QIcon>
#include <memory>

// A column of a Grid. Most columns need only the field, the title and the width:
//     {"rmno", "room_no", 60}
struct GridColumn
{
    enum Kind : quint8 {
        Text,             // also for numbers and dates
        OneNamePerLine,   // names separated by semicolons, each shown in its own line
        Wrapped,          // text that is wrapped to several lines
        CheckBox,         // a checkbox for a field with the value "T" or "F", or true or false
        TriStateCheckBox, // a checkbox for "checked", "unchecked", or "indeterminate" if only some children are checked
        SelectionCheckBox, // a checkbox that selects the row
        RichText,          // formatted text with links
    };

    QByteArray field{}; // such as "masterBase.rmno", or "descript|descriptEn" for two languages: see localizedValue()
    QString title{};    // a text or its language key
    int width = 80;     // in points: see Theme::Size
    Kind kind = Text;
    QString format{}; // the format of a date; if empty, "YYYY-MM-DD"
    // Optional. Returns a text, number or date to show instead of the field's value. A column of dates is sorted by the
    // field's value, even if this function returns texts.
    std::function<QVariant(const QVariant &row)> text{};
    std::function<QIcon(const QVariant &row)> icon{}; // optional
    // Creates the field in which the user edits the cell; returns null if this row can't be edited. Without this
    // function, the whole column is read-only.
    std::function<QWidget *(QWidget *parent, const QVariant &row)> createEditor{};
    bool acceptsInputMethod = false; // set this if the user can type names or other texts, for example in Chinese
};

// Returns the value of a field. "descript|descriptEn" stands for two fields: the first one is used if the program's
// language is Chinese, otherwise the second one. If the field is empty, the other one is used.
QVariant localizedValue(const QVariant &row, QByteArrayView field);
// Whether the type of the value is a number or an amount. False for a text that consists of digits.
bool hasNumericType(const QVariant &value);

// Returns a text that identifies a row, to find it again after the list was reloaded. By default, that is the value of
// the field "id". Pass a function if several rows may have the same id, or none:
//     grid->setRowIdentity([](const QVariant &message) { return kindOf(message) + value(message, "id").toString(); });
class RowIdentityFunction
{
public:
    RowIdentityFunction(const char *field = "id")
        : key([field = QByteArray(field)](const QVariant &row) { return valueToText(value(row, field)); })
    {}
    template <class F>
    requires std::is_invocable_r_v<QString, F, const QVariant &> RowIdentityFunction(F key)
        : key(std::move(key))
    {}
    QString operator()(const QVariant &row) const { return key(row); }

private:
    std::function<QString(const QVariant &row)> key;
};

// The model of a Grid. The rows are records or maps, whose fields are read by name. In a tree, the field "children" of
// a row contains the rows of its branch. They follow the row while the branch is open. Row numbers don't count the rows
// of closed branches.
class RecordModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    using QAbstractTableModel::QAbstractTableModel;

    QList<GridColumn> columns; // to change them, call setColumns()
    bool isTree = false;
    RowIdentityFunction identity;
    QByteArrayList rowNameFields; // the fields that identify a row in questions to the user
    RowColourFunction rowColourFunction;
    std::function<QIcon(const QVariant &row, bool open)> treeIconFunction;

    void setColumns(const QList<GridColumn> &columns);
    void setRows(const QVariantList &rows);
    // Returns the rows, including the changes that the user has made in the grid.
    QVariantList rows() const;

    const QVariant &row(int rowNumber) const { return displayedNodes[rowNumber]->record; }
    // The key is the text that identifies a row: see RowIdentityFunction.
    QString key(int rowNumber) const { return keyOf(row(rowNumber)); }
    QString keyOf(const QVariant &row) const { return identity(row); }
    // These functions return a row number, or -1 if there is no such row.
    int findRowWithSameKey(const QVariant &row) const { return findRowByKey(keyOf(row)); }
    int findRowByKey(const QString &key) const;
    // Inserts a row above the row number `before`, as a child of the same parent. By default, appends it to the list.
    void addRow(const QVariant &row, int before = -1);
    void removeRow(int row);
    bool setValue(int row, const QByteArray &field, const QVariant &value); // false if the field can't have this value

    int level(int row) const;     // 0 for a row without a parent
    int parentRow(int row) const; // -1 if the row has no parent
    bool isBranch(int row) const { return isBranch(*displayedNodes[row]); }
    bool isOpen(int row) const { return displayedNodes[row]->isOpen; }
    void setBranchOpen(int row, bool open);
    void setChildren(int row, const QVariantList &children);
    // Toggles the checkbox of a cell. Returns false if the cell has none.
    bool toggle(const QModelIndex &cell);

    // Returns the number, date or text that a cell shows.
    QVariant cellValue(const QVariant &row, int column) const;
    // Returns the cell's value as a text, with dates in the column's format.
    QString text(const QVariant &row, int column) const;
    // Like text(), but translates descriptions that the hotel has entered only in Chinese.
    QString localizedText(const QVariant &row, int column) const;
    QString rowName(const QVariant &row) const;
    bool isNumberColumn(int column) const;
    int textAlignment(int column) const; // numbers are aligned to the right

    int rowCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() ? 0 : int(displayedNodes.size());
    }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : columns.size(); }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    void sort(int column, Qt::SortOrder order = Qt::AscendingOrder) override;

Q_SIGNALS:
    // The user has toggled a checkbox or edited a cell.
    void edited(int row, const QByteArray &field);

private:
    struct Node;
    using Nodes = std::vector<std::unique_ptr<Node>>;
    struct Node
    {
        QVariant record;
        Node *parent = nullptr;
        Nodes children{};
        bool areChildrenCreated = false; // otherwise the children are only in the record's field "children"
        bool isOpen = false;
    };

    Nodes makeNodes(const QVariantList &rows, Node *parent) const;
    void createChildNodes(Node &node) const;
    static bool isBranch(const Node &node);
    static QVariant rowWithChildren(const Node &node);
    // Returns the list of nodes that contains this node.
    Nodes &siblings(const Node &node) { return node.parent ? node.parent->children : topNodes; }
    void notifyRowChanged(int row);
    void appendNodesOfOpenBranches(const Nodes &nodes, std::vector<Node *> &result) const;
    int countDisplayedDescendants(int row) const;
    bool hasDatesBehindDisplayedTexts(const Nodes &nodes, int column) const;
    QVariant valueToSortBy(const QVariant &row, bool sortsByFieldDate) const;
    void sortNodes(Nodes &nodes) const;
    static void closeDescendants(Node &node);
    void setCheckStateOfBranch(Node &node, const QByteArray &field, const QString &state);
    static void updateCheckStateOfParents(const Node &node, const QByteArray &field);

    Nodes topNodes;
    std::vector<Node *> displayedNodes;           // by row number; without the rows of closed branches
    mutable QHash<int, bool> isNumberColumnCache; // by column
    int sortColumn = -1;
    Qt::SortOrder sortOrder = Qt::AscendingOrder;
};
