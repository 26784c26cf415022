#include "ui/grids/record_model.h"

#include "base/date_utils.h"
#include "base/record.h"
#include "base/text/language.h"
#include "hotel/texts/language_service.h"
#include "local/language_util.h"
#include "ui/theme/texts.h"

#include <QCollator>

namespace {

const QString checked = QStringLiteral("checked"), unchecked = QStringLiteral("unchecked"),
              indeterminate = QStringLiteral("indeterminate");

// Returns the state of a checkbox: see GridColumn::CheckBox and TriStateCheckBox.
Qt::CheckState checkState(const QVariant &fieldValue)
{
    const auto state = fieldValue.toString(); // a bool becomes "true" or "false"
    if (state == u"T" || state == u"true" || state == checked)
        return Qt::Checked;
    return state == indeterminate ? Qt::PartiallyChecked : Qt::Unchecked;
}

} // namespace

QVariant localizedValue(const QVariant &row, QByteArrayView field)
{
    const auto bar = field.indexOf('|');
    if (bar < 0)
        return value(row, field);
    const auto chinese = value(row, field.first(bar)), english = value(row, field.sliced(bar + 1));
    return LanguageUtil::localizedName(chinese.toString(), english.toString());
}

bool hasNumericType(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::Double:
        return true;
    default:
        return value.typeId() == qMetaTypeId<Num>() || value.typeId() == qMetaTypeId<Money>() ||
               value.typeId() == qMetaTypeId<DecimalQuantity>();
    }
}

void RecordModel::setColumns(const QList<GridColumn> &newColumns)
{
    beginResetModel();
    columns = newColumns;
    isNumberColumnCache.clear();
    endResetModel();
}

RecordModel::Nodes RecordModel::makeNodes(const QVariantList &rows, Node *parent) const
{
    Nodes nodes;
    nodes.reserve(rows.size());
    for (const auto &row : rows)
        nodes.push_back(std::make_unique<Node>(Node{row, parent}));
    return nodes;
}

void RecordModel::setRows(const QVariantList &rows)
{
    beginResetModel();
    topNodes = makeNodes(rows, nullptr);
    if (!rows.isEmpty()) // if the list becomes empty, the captions keep their alignment
        isNumberColumnCache.clear();
    sortNodes(topNodes);
    displayedNodes.clear();
    displayedNodes.reserve(topNodes.size());
    for (const auto &node : topNodes)
        displayedNodes.push_back(node.get());
    endResetModel();
}

QVariant RecordModel::rowWithChildren(const Node &node)
{
    if (!node.areChildrenCreated)
        return node.record;
    QVariantList children;
    for (const auto &child : node.children)
        children.append(rowWithChildren(*child));
    auto row = node.record;
    ::setValue(row, "children", children);
    return row;
}

QVariantList RecordModel::rows() const
{
    QVariantList rows;
    rows.reserve(topNodes.size());
    for (const auto &node : topNodes)
        rows.append(rowWithChildren(*node));
    return rows;
}

int RecordModel::findRowByKey(const QString &key) const
{
    if (key.isEmpty())
        return -1;
    const auto matchingNode = std::find_if(displayedNodes.begin(), displayedNodes.end(),
                                           [&](const Node *node) { return keyOf(node->record) == key; });
    return matchingNode == displayedNodes.end() ? -1 : int(matchingNode - displayedNodes.begin());
}

void RecordModel::addRow(const QVariant &row, int before)
{
    const bool isAppended = before < 0;
    auto *nextNode = isAppended ? nullptr : displayedNodes[before];
    auto *parent = isAppended ? nullptr : nextNode->parent;
    auto &nodes = isAppended ? topNodes : siblings(*nextNode);
    // If there is no next node, this is the end of the list.
    const auto insertPosition =
        std::find_if(nodes.begin(), nodes.end(), [nextNode](const auto &node) { return node.get() == nextNode; });
    const int rowNumber = isAppended ? rowCount() : before;
    beginInsertRows({}, rowNumber, rowNumber);
    const auto added = nodes.insert(insertPosition, std::make_unique<Node>(Node{row, parent}));
    displayedNodes.insert(displayedNodes.begin() + rowNumber, added->get());
    endInsertRows();
}

int RecordModel::countDisplayedDescendants(int row) const
{
    const auto *branch = displayedNodes[row];
    if (!branch->isOpen)
        return 0;
    const auto isDescendant = [branch](const Node *node) {
        while (node && node != branch)
            node = node->parent;
        return node != nullptr;
    };
    // The descendants are directly below the branch, so the first row that isn't a descendant marks its end.
    const auto firstRowBelow = displayedNodes.begin() + row + 1;
    return int(std::partition_point(firstRowBelow, displayedNodes.end(), isDescendant) - firstRowBelow);
}

void RecordModel::removeRow(int row)
{
    const auto *node = displayedNodes[row];
    const int lastRow = row + countDisplayedDescendants(row);
    auto *parent = node->parent;
    beginRemoveRows({}, row, lastRow);
    displayedNodes.erase(displayedNodes.begin() + row, displayedNodes.begin() + lastRow + 1);
    auto &nodes = siblings(*node);
    nodes.erase(std::find_if(nodes.begin(), nodes.end(), [node](const auto &other) { return other.get() == node; }));
    endRemoveRows();
    const bool wasLastChild = parent && parent->children.empty();
    if (wasLastChild) { // the parent is no longer a branch, so its arrow disappears
        parent->isOpen = false;
        const auto parentRow =
            int(std::find(displayedNodes.begin(), displayedNodes.end(), parent) - displayedNodes.begin());
        notifyRowChanged(parentRow);
    }
}

void RecordModel::notifyRowChanged(int row) { Q_EMIT dataChanged(index(row, 0), index(row, columnCount() - 1)); }

bool RecordModel::setValue(int row, const QByteArray &field, const QVariant &value)
{
    if (!::setValue(displayedNodes[row]->record, field, value))
        return false;
    notifyRowChanged(row);
    return true;
}

int RecordModel::level(int row) const
{
    int level = 0;
    for (const auto *node = displayedNodes[row]->parent; node; node = node->parent)
        ++level;
    return level;
}

int RecordModel::parentRow(int row) const
{
    const auto *parent = displayedNodes[row]->parent;
    if (!parent)
        return -1;
    while (displayedNodes[row] != parent) // the parent is above its children
        --row;
    return row;
}

bool RecordModel::isBranch(const Node &node)
{
    return node.areChildrenCreated ? !node.children.empty()
                                   : !value(node.record, "children").value<QVariantList>().isEmpty();
}

void RecordModel::createChildNodes(Node &node) const
{
    if (node.areChildrenCreated)
        return;
    node.areChildrenCreated = true;
    node.children = makeNodes(value(node.record, "children").value<QVariantList>(), &node);
    sortNodes(node.children);
}

// Appends the nodes and, below each open branch, its children.
void RecordModel::appendNodesOfOpenBranches(const Nodes &nodes, std::vector<Node *> &result) const
{
    for (const auto &node : nodes) {
        result.push_back(node.get());
        if (node->isOpen)
            appendNodesOfOpenBranches(node->children, result);
    }
}

// Closes all branches inside a closed one, so that only its direct children are visible when it is opened again.
void RecordModel::closeDescendants(Node &node)
{
    for (auto &child : node.children) {
        if (!child->isOpen)
            continue;
        child->isOpen = false;
        closeDescendants(*child);
    }
}

void RecordModel::setBranchOpen(int row, bool open)
{
    auto *node = displayedNodes[row];
    if (node->isOpen == open || !isTree || !isBranch(*node))
        return;
    const int firstChildRow = row + 1;
    if (open) {
        createChildNodes(*node);
        // The branches inside this one are closed: see closeDescendants(). So only its direct children are added.
        std::vector<Node *> addedNodes; // not empty, because this is a branch
        for (const auto &child : node->children)
            addedNodes.push_back(child.get());
        beginInsertRows({}, firstChildRow, row + int(addedNodes.size()));
        node->isOpen = true;
        displayedNodes.insert(displayedNodes.begin() + firstChildRow, addedNodes.begin(), addedNodes.end());
        endInsertRows();
    } else {
        const int count = countDisplayedDescendants(row);
        beginRemoveRows({}, firstChildRow, row + count);
        const auto firstChild = displayedNodes.begin() + firstChildRow;
        displayedNodes.erase(firstChild, firstChild + count);
        node->isOpen = false;
        closeDescendants(*node);
        endRemoveRows();
    }
    notifyRowChanged(row);
}

void RecordModel::setChildren(int row, const QVariantList &children)
{
    auto *node = displayedNodes[row];
    const bool wasOpen = node->isOpen;
    if (wasOpen) // removes the old children from the displayed rows, and adds the new ones below
        setBranchOpen(row, false);
    node->children = makeNodes(children, node);
    sortNodes(node->children);
    node->areChildrenCreated = true;
    if (wasOpen)
        setBranchOpen(row, true);
    else
        notifyRowChanged(row);
}

void RecordModel::setCheckStateOfBranch(Node &node, const QByteArray &field, const QString &state)
{
    ::setValue(node.record, field, state);
    createChildNodes(node);
    for (auto &child : node.children)
        setCheckStateOfBranch(*child, field, state);
}

// Sets the checkboxes of all branches that contain the node: "checked" or "unchecked" if all children are the same,
// otherwise "indeterminate".
void RecordModel::updateCheckStateOfParents(const Node &node, const QByteArray &field)
{
    for (auto *parent = node.parent; parent; parent = parent->parent) {
        const auto areAllChildren = [&](const QString &state) {
            return std::all_of(parent->children.begin(), parent->children.end(),
                               [&](const auto &child) { return value(child->record, field).toString() == state; });
        };
        auto parentState = indeterminate;
        if (areAllChildren(checked))
            parentState = checked;
        else if (areAllChildren(unchecked))
            parentState = unchecked;
        ::setValue(parent->record, field, parentState);
    }
}

bool RecordModel::toggle(const QModelIndex &cell)
{
    const auto &column = columns[cell.column()];
    auto *node = displayedNodes[cell.row()];
    const auto checkValue = value(node->record, column.field);
    if (column.kind == GridColumn::CheckBox && checkValue.typeId() == QMetaType::Bool)
        return setData(cell, !checkValue.toBool());
    if (column.kind == GridColumn::CheckBox)
        return setData(cell, checkValue.toString() == u"T" ? "F" : "T");
    if (column.kind != GridColumn::TriStateCheckBox)
        return false;

    setCheckStateOfBranch(*node, column.field, checkValue.toString() == checked ? unchecked : checked);
    updateCheckStateOfParents(*node, column.field);
    // The checkboxes of parents and children have changed, too.
    Q_EMIT dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
    Q_EMIT edited(cell.row(), column.field);
    return true;
}

QVariant RecordModel::cellValue(const QVariant &row, int column) const
{
    return columns[column].text ? columns[column].text(row) : localizedValue(row, columns[column].field);
}

QString RecordModel::text(const QVariant &row, int column) const
{
    const auto shownValue = cellValue(row, column);
    if (shownValue.typeId() == QMetaType::QDateTime) {
        const auto &format = columns[column].format;
        return DateUtils::format(shownValue.toDateTime(), format.isEmpty() ? DateUtils::dateformat : format);
    }
    return valueToText(shownValue);
}

// Returns the field with the Chinese description, such as "typeDescript" for "typeDescript|typeDescriptEn". Returns an
// empty name for columns that contain something else, such as names of people and companies.
static QByteArrayView chineseDescriptionField(QByteArrayView field)
{
    const auto bar = field.indexOf('|');
    if (bar < 0)
        return {};
    const auto chineseField = field.first(bar);
    const bool isDescription = chineseField.endsWith("descript") || chineseField.endsWith("Descript");
    return isDescription ? chineseField : QByteArrayView();
}

// Translates a Chinese description for which the hotel has entered no English one. If the translation isn't loaded yet,
// returns the Chinese text, and updates the column when the translation arrives.
QString RecordModel::localizedText(const QVariant &row, int column) const
{
    const auto shownText = text(row, column);
    const auto chineseField = chineseDescriptionField(columns[column].field);
    const bool isChineseDescription =
        !chineseField.isEmpty() && !columns[column].text && shownText == value(row, chineseField).toString();
    if (!isChineseDescription)
        return shownText;
    const auto updateColumn = [this, column] {
        auto *model = const_cast<RecordModel *>(this); // this function is const, but the signal isn't
        if (!displayedNodes.empty())
            Q_EMIT model->dataChanged(index(0, column), index(rowCount() - 1, column));
    };
    return LangFacadeService::translate(shownText, {this, updateColumn}); // unchanged if the user reads Chinese
}

// Returns the values of the `rowNameFields`, in the same format as in their columns.
QString RecordModel::rowName(const QVariant &row) const
{
    QStringList names;
    for (const auto &field : rowNameFields) {
        const auto column = std::ranges::find(columns, field, &GridColumn::field);
        names << (column == columns.end() ? valueToText(localizedValue(row, field))
                                          : text(row, int(column - columns.begin())));
    }
    names.removeAll(QString());
    return names.join(u' ');
}

// Whether the column contains numbers. Checks the first 20 rows until one has a value.
bool RecordModel::isNumberColumn(int column) const
{
    const auto cached = isNumberColumnCache.constFind(column);
    if (cached != isNumberColumnCache.constEnd())
        return *cached;
    bool isNumber = false;
    const auto checkedRowCount = std::min<size_t>(displayedNodes.size(), 20);
    for (size_t row = 0; row < checkedRowCount; ++row) {
        const auto value = cellValue(displayedNodes[row]->record, column);
        isNumber = hasNumericType(value) || value.toString().startsWith(u'￥'); // an amount as a text: "￥12.00"
        const bool hasValue = value.isValid() && !value.isNull();
        if (hasValue)
            break;
    }
    if (!displayedNodes.empty()) // otherwise, it isn't known yet
        isNumberColumnCache[column] = isNumber;
    return isNumber;
}

int RecordModel::textAlignment(int column) const
{
    return int((isNumberColumn(column) ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
}

QVariant RecordModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    const auto &column = columns[index.column()];
    const auto &row = displayedNodes[index.row()]->record;
    const bool isCheckBox = column.kind == GridColumn::CheckBox || column.kind == GridColumn::TriStateCheckBox;
    switch (role) {
    case Qt::DisplayRole:
        if (isCheckBox || column.kind == GridColumn::SelectionCheckBox)
            return QString();
        return localizedText(row, index.column());
    case Qt::EditRole:
        return value(row, column.field);
    case Qt::CheckStateRole:
        if (!isCheckBox)
            return {};
        return checkState(value(row, column.field));
    case Qt::DecorationRole:
        if (column.icon)
            return column.icon(row);
        if (isTree && index.column() == 0 && treeIconFunction)
            return treeIconFunction(row, isOpen(index.row()));
        return {};
    case Qt::TextAlignmentRole:
        return textAlignment(index.column());
    case Qt::BackgroundRole:
        return rowColour(row, index.row(), rowColourFunction);
    default:
        return {};
    }
}

bool RecordModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    const auto field = columns[index.column()].field;
    if (role != Qt::EditRole || !setValue(index.row(), field, value))
        return false;
    Q_EMIT edited(index.row(), field);
    return true;
}

QVariant RecordModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || section >= columns.size())
        return {};
    if (role == Qt::DisplayRole)
        return captionWithoutColon(columns[section].title);
    if (role == Qt::TextAlignmentRole)
        return textAlignment(section);
    return {};
}

Qt::ItemFlags RecordModel::flags(const QModelIndex &index) const
{
    auto flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemNeverHasChildren;
    if (index.isValid() && columns[index.column()].createEditor)
        flags |= Qt::ItemIsEditable;
    return flags;
}

// Whether the column shows texts that its `text` function makes of dates, such as "12-31". Checks only the first row
// that has a value.
bool RecordModel::hasDatesBehindDisplayedTexts(const Nodes &nodes, int column) const
{
    if (!columns[column].text)
        return false;
    for (const auto &node : nodes) {
        const auto fieldValue = value(node->record, columns[column].field);
        if (!valueToText(fieldValue).isEmpty())
            return DateUtils::toDateTime(fieldValue).isValid() &&
                   cellValue(node->record, column).typeId() == QMetaType::QString;
    }
    return false;
}

// Returns the value that the cell shows. With `sortsByFieldDate`, returns the date from which its text was made, or an
// invalid date if the field is empty.
QVariant RecordModel::valueToSortBy(const QVariant &row, bool sortsByFieldDate) const
{
    if (!sortsByFieldDate)
        return cellValue(row, sortColumn);
    const auto fieldValue = value(row, columns[sortColumn].field);
    const auto date = DateUtils::toDateTime(fieldValue);
    const bool isFieldEmpty = valueToText(fieldValue).isEmpty();
    const bool isOtherText = !date.isValid() && !isFieldEmpty; // sorted after the dates
    return isOtherText ? cellValue(row, sortColumn) : QVariant(date);
}

void RecordModel::sortNodes(Nodes &nodes) const
{
    if (sortColumn < 0 || sortColumn >= columns.size())
        return;
    struct NodeToSort
    {
        double number;                        // a number, or the milliseconds of a date
        std::optional<QCollatorSortKey> text; // unset for numbers and dates
        std::unique_ptr<Node> node;
    };
    constexpr double beforeAllDates = -1e18, beforeAllNumbers = -1e300; // for empty cells
    QCollator collator{QLocale(Language::locale())};
    collator.setNumericMode(true);
    collator.setCaseSensitivity(Qt::CaseInsensitive);
    // If the column shows dates without the year, they can't be sorted as texts: "12-31" may be earlier than "01-02".
    const bool sortsByFieldDate = hasDatesBehindDisplayedTexts(nodes, sortColumn);
    std::vector<NodeToSort> nodesToSort;
    nodesToSort.reserve(nodes.size());
    for (auto &node : nodes) {
        const auto value = valueToSortBy(node->record, sortsByFieldDate);
        NodeToSort added{0, {}, std::move(node)};
        if (value.typeId() == QMetaType::QDateTime)
            added.number =
                value.toDateTime().isValid() ? double(value.toDateTime().toMSecsSinceEpoch()) : beforeAllDates;
        else if (hasNumericType(value))
            added.number = std::isnan(value.toDouble()) ? beforeAllNumbers : value.toDouble();
        else
            added.text = collator.sortKey(text(added.node->record, sortColumn));
        nodesToSort.push_back(std::move(added));
    }
    const auto isLess = [](const NodeToSort &left, const NodeToSort &right) {
        if (left.text && right.text)
            return *left.text < *right.text;
        if (left.text || right.text)
            return !left.text; // numbers come before texts
        return left.number < right.number;
    };
    std::stable_sort(nodesToSort.begin(), nodesToSort.end(), [&](const NodeToSort &left, const NodeToSort &right) {
        return sortOrder == Qt::AscendingOrder ? isLess(left, right) : isLess(right, left);
    });
    std::transform(nodesToSort.begin(), nodesToSort.end(), nodes.begin(),
                   [](NodeToSort &sorted) { return std::move(sorted.node); });
    for (auto &node : nodes)
        if (!node->children.empty())
            sortNodes(node->children);
}

void RecordModel::sort(int column, Qt::SortOrder order)
{
    sortColumn = column;
    sortOrder = order;
    Q_EMIT layoutAboutToBeChanged();
    const auto oldIndexes = persistentIndexList();
    std::vector<const Node *> nodesOfOldIndexes;
    for (const auto &index : oldIndexes)
        nodesOfOldIndexes.push_back(displayedNodes[index.row()]);
    sortNodes(topNodes);
    displayedNodes.clear();
    appendNodesOfOpenBranches(topNodes, displayedNodes);
    if (!oldIndexes.isEmpty()) {
        QHash<const Node *, int> newRows;
        for (size_t row = 0; row < displayedNodes.size(); ++row)
            newRows.insert(displayedNodes[row], int(row));
        QModelIndexList newIndexes;
        for (qsizetype i = 0; i < oldIndexes.size(); ++i)
            newIndexes.append(index(newRows.value(nodesOfOldIndexes[i]), oldIndexes[i].column()));
        changePersistentIndexList(oldIndexes, newIndexes);
    }
    Q_EMIT layoutChanged();
}
