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

} // namespace

QVariant localizedValue(const QVariant &row, QByteArrayView field)
{
    const auto bar = field.indexOf('|');
    if (bar < 0)
        return value(row, field);
    const auto chinese = value(row, field.first(bar)), other = value(row, field.sliced(bar + 1));
    return LanguageUtil::localizedName(chinese.toString(), other.toString());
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
    const auto matchingNode = std::find_if(displayedNodes.begin(), displayedNodes.end(),
                                           [&](const Node *node) { return keyOf(node->record) == key; });
    return key.isEmpty() || matchingNode == displayedNodes.end() ? -1 : int(matchingNode - displayedNodes.begin());
}

void RecordModel::addRow(const QVariant &value, int before)
{
    auto *nextNode = before < 0 ? nullptr : displayedNodes[before];
    auto *parent = nextNode ? nextNode->parent : nullptr;
    auto &nodes = nextNode ? siblings(*nextNode) : topNodes;
    const auto insertPosition =
        std::find_if(nodes.begin(), nodes.end(), [nextNode](const auto &node) { return node.get() == nextNode; });
    const int row = nextNode ? before : rowCount();
    beginInsertRows({}, row, row);
    const auto added = nodes.insert(insertPosition, std::make_unique<Node>(Node{value, parent}));
    displayedNodes.insert(displayedNodes.begin() + row, added->get());
    endInsertRows();
}

int RecordModel::countVisibleDescendants(int row) const
{
    const auto *node = displayedNodes[row];
    const auto isBelow = [node](const Node *other) {
        while (other && other != node)
            other = other->parent;
        return other != nullptr;
    };
    // The descendants of a node are directly below it, so the first row that isn't a descendant marks the end of the
    // branch.
    const auto endOfBranch = node->open
                                 ? std::partition_point(displayedNodes.begin() + row + 1, displayedNodes.end(), isBelow)
                                 : displayedNodes.begin() + row + 1;
    return int(endOfBranch - displayedNodes.begin()) - row - 1;
}

void RecordModel::removeRow(int row)
{
    const auto *node = displayedNodes[row];
    const int lastRow = row + countVisibleDescendants(row);
    auto *parent = node->parent;
    beginRemoveRows({}, row, lastRow);
    displayedNodes.erase(displayedNodes.begin() + row, displayedNodes.begin() + lastRow + 1);
    auto &nodes = siblings(*node);
    nodes.erase(std::find_if(nodes.begin(), nodes.end(), [node](const auto &other) { return other.get() == node; }));
    endRemoveRows();
    if (parent && parent->children.empty()) {
        parent->open = false;
        const auto above = std::find(displayedNodes.begin(), displayedNodes.end(), parent) - displayedNodes.begin();
        Q_EMIT dataChanged(index(int(above), 0), index(int(above), columnCount() - 1));
    }
}

bool RecordModel::setValue(int row, const QByteArray &field, const QVariant &value)
{
    if (!::setValue(displayedNodes[row]->record, field, value))
        return false;
    Q_EMIT dataChanged(index(row, 0), index(row, columnCount() - 1));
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
    while (row >= 0 && displayedNodes[row] != parent)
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
    if (std::exchange(node.areChildrenCreated, true))
        return;
    node.children = makeNodes(value(node.record, "children").value<QVariantList>(), &node);
    sortNodes(node.children);
}

void RecordModel::appendVisibleNodes(const Nodes &nodes, std::vector<Node *> &visibleNodes) const
{
    for (const auto &node : nodes) {
        visibleNodes.push_back(node.get());
        if (node->open)
            appendVisibleNodes(node->children, visibleNodes);
    }
}

void RecordModel::setBranchOpen(int row, bool open)
{
    auto *node = displayedNodes[row];
    if (node->open == open || !isTree || !isBranch(*node))
        return;
    if (open) {
        createChildNodes(*node);
        std::vector<Node *> added;
        appendVisibleNodes(node->children, added);
        beginInsertRows({}, row + 1, row + int(added.size()));
        node->open = true;
        displayedNodes.insert(displayedNodes.begin() + row + 1, added.begin(), added.end());
        endInsertRows();
    } else {
        const int count = countVisibleDescendants(row);
        beginRemoveRows({}, row + 1, row + count);
        displayedNodes.erase(displayedNodes.begin() + row + 1, displayedNodes.begin() + row + 1 + count);
        // Closes the open branches inside this one, too.
        const std::function<void(Node &)> close = [&close](Node &node) {
            for (auto &child : node.children)
                if (std::exchange(child->open, false))
                    close(*child);
        };
        node->open = false;
        close(*node);
        endRemoveRows();
    }
    Q_EMIT dataChanged(index(row, 0), index(row, columnCount() - 1));
}

void RecordModel::setChildren(int row, const QVariantList &children)
{
    auto *node = displayedNodes[row];
    const bool wasOpen = node->open;
    if (wasOpen)
        setBranchOpen(row, false);
    node->children = makeNodes(children, node);
    sortNodes(node->children);
    node->areChildrenCreated = true;
    if (wasOpen)
        setBranchOpen(row, true);
    else
        Q_EMIT dataChanged(index(row, 0), index(row, columnCount() - 1));
}

void RecordModel::setCheckStateOfBranch(Node &node, const QByteArray &field, const QString &mark)
{
    ::setValue(node.record, field, mark);
    createChildNodes(node);
    for (auto &child : node.children)
        setCheckStateOfBranch(*child, field, mark);
}

bool RecordModel::toggle(const QModelIndex &cell)
{
    const auto &column = columns[cell.column()];
    auto *node = displayedNodes[cell.row()];
    const auto checkValue = value(node->record, column.field);
    const auto state = checkValue.toString();
    if (column.kind == GridColumn::CheckBox && checkValue.typeId() == QMetaType::Bool)
        return setData(cell, !checkValue.toBool());
    if (column.kind == GridColumn::CheckBox)
        return setData(cell, state == u"T" ? "F" : "T");
    if (column.kind != GridColumn::TriStateCheckBox)
        return false;

    setCheckStateOfBranch(*node, column.field, state == checked ? unchecked : checked);
    for (auto *parent = node->parent; parent; parent = parent->parent) {
        const auto allChildrenAre = [&](const QString &mark) {
            return std::all_of(parent->children.begin(), parent->children.end(), [&](const auto &child) {
                return value(child->record, column.field).toString() == mark;
            });
        };
        ::setValue(parent->record, column.field,
                   allChildrenAre(checked)     ? checked
                   : allChildrenAre(unchecked) ? unchecked
                                               : indeterminate);
    }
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
    const auto chineseField = field.first(std::max<qsizetype>(0, field.indexOf('|')));
    return chineseField.endsWith("escript") ? chineseField : QByteArrayView();
}

// Returns the text that a cell shows. If a description exists only in Chinese, returns its translation once that is
// loaded.
QString RecordModel::localizedText(const QVariant &row, int column) const
{
    const auto chineseField = chineseDescriptionField(columns[column].field);
    const auto shownText = text(row, column);
    if (chineseField.isEmpty() || columns[column].text || shownText != value(row, chineseField).toString())
        return shownText;
    return LangFacadeService::translate(shownText, {this, [this, column] {
                                                        if (!this->displayedNodes.empty())
                                                            Q_EMIT const_cast<RecordModel *>(this)->dataChanged(
                                                                index(0, column), index(rowCount() - 1, column));
                                                    }});
}

// Returns the values of the `rowNameFields`, in the same format as in their columns.
QString RecordModel::rowName(const QVariant &row) const
{
    QStringList names;
    for (const auto &name : rowNameFields) {
        const auto column = std::ranges::find(columns, name, &GridColumn::field);
        names << (column == columns.end() ? valueToText(localizedValue(row, name))
                                          : text(row, int(column - columns.begin())));
    }
    names.removeAll({});
    return names.join(u' ');
}

// Whether the column contains numbers. Checks the first 20 rows until one has a value.
bool RecordModel::isNumberColumn(int column) const
{
    const auto cached = isNumberColumnCache.constFind(column);
    if (cached != isNumberColumnCache.constEnd())
        return *cached;
    bool isNumber = false;
    for (size_t row = 0; row < std::min<size_t>(displayedNodes.size(), 20); ++row) {
        const auto value = cellValue(displayedNodes[row]->record, column);
        isNumber = ::hasNumericType(value) || value.toString().startsWith(u'￥');
        if (value.isValid() && !value.isNull())
            break;
    }
    if (!displayedNodes.empty())
        isNumberColumnCache[column] = isNumber;
    return isNumber;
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
        return isCheckBox || column.kind == GridColumn::SelectionCheckBox ? QString()
                                                                          : localizedText(row, index.column());
    case Qt::EditRole:
        return value(row, column.field);
    case Qt::CheckStateRole:
        if (isCheckBox) {
            const auto state = value(row, column.field).toString();
            return state == u"T" || state == u"true" || state == checked ? Qt::Checked
                   : state == indeterminate                              ? Qt::PartiallyChecked
                                                                         : Qt::Unchecked;
        }
        return {};
    case Qt::DecorationRole:
        if (column.icon)
            return column.icon(row);
        return isTree && index.column() == 0 && treeIconFunction
                   ? treeIconFunction(row, displayedNodes[index.row()]->open)
                   : QVariant();
    case Qt::TextAlignmentRole:
        return int((isNumberColumn(index.column()) ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
    case Qt::BackgroundRole:
        return ::rowColour(row, index.row(), rowColourFunction);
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
    return role == Qt::TextAlignmentRole
               ? QVariant(int((isNumberColumn(section) ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter))
               : QVariant();
}

Qt::ItemFlags RecordModel::flags(const QModelIndex &index) const
{
    auto flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemNeverHasChildren;
    if (index.isValid() && columns[index.column()].createEditor)
        flags |= Qt::ItemIsEditable;
    return flags;
}

// Whether the field of this column contains dates, although the column's `text` function returns texts. Checks only the
// first row that has a value.
bool RecordModel::hasDatesBehindDisplayedTexts(const Nodes &nodes, int column) const
{
    if (!columns[column].text)
        return false;
    for (const auto &node : nodes)
        if (const auto fieldValue = value(node->record, columns[column].field); !valueToText(fieldValue).isEmpty())
            return DateUtils::toDateTime(fieldValue).isValid() &&
                   cellValue(node->record, column).typeId() == QMetaType::QString;
    return false;
}

void RecordModel::sortNodes(Nodes &nodes) const
{
    if (sortColumn < 0 || sortColumn >= columns.size())
        return;
    const int column = sortColumn;
    struct Key
    {
        double number; // also used for dates
        std::optional<QCollatorSortKey> text;
        std::unique_ptr<Node> node;
    };
    constexpr double beforeAllDates = -1e18, beforeAllNumbers = -1e300;
    QCollator collator{QLocale(Language::locale())};
    collator.setNumericMode(true);
    collator.setCaseSensitivity(Qt::CaseInsensitive);
    // Sorts by the dates themselves; sorted as texts, 01-02 would always come before 12-31.
    const bool sortsByField = hasDatesBehindDisplayedTexts(nodes, column);
    const auto dateOrText = [this, column](const QVariant &row) -> QVariant {
        const auto fieldValue = value(row, columns[column].field);
        const auto date = DateUtils::toDateTime(fieldValue);
        return date.isValid() || valueToText(fieldValue).isEmpty() ? date : cellValue(row, column);
    };
    std::vector<Key> keys;
    keys.reserve(nodes.size());
    for (auto &node : nodes) {
        const auto value = sortsByField ? dateOrText(node->record) : cellValue(node->record, column);
        Key key{0, {}, std::move(node)};
        if (value.typeId() == QMetaType::QDateTime)
            key.number = value.toDateTime().isValid() ? double(value.toDateTime().toMSecsSinceEpoch()) : beforeAllDates;
        else if (::hasNumericType(value))
            key.number = std::isnan(value.toDouble()) ? beforeAllNumbers : value.toDouble();
        else
            key.text = collator.sortKey(text(key.node->record, column));
        keys.push_back(std::move(key));
    }
    std::stable_sort(keys.begin(), keys.end(), [order = sortOrder](const Key &left, const Key &right) {
        const auto &[a, b] = order == Qt::AscendingOrder ? std::tie(left, right) : std::tie(right, left);
        if (a.text && b.text)
            return *a.text < *b.text;
        if (a.text || b.text)
            return !a.text; // numbers come before texts
        return a.number < b.number;
    });
    std::transform(keys.begin(), keys.end(), nodes.begin(), [](Key &key) { return std::move(key.node); });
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
    std::vector<const Node *> nodes;
    for (const auto &index : oldIndexes)
        nodes.push_back(displayedNodes[index.row()]);
    sortNodes(topNodes);
    displayedNodes.clear();
    appendVisibleNodes(topNodes, displayedNodes);
    if (!oldIndexes.isEmpty()) {
        QHash<const Node *, int> newRows;
        for (size_t row = 0; row < displayedNodes.size(); ++row)
            newRows.insert(displayedNodes[row], int(row));
        QModelIndexList newIndexes;
        for (qsizetype i = 0; i < oldIndexes.size(); ++i)
            newIndexes.append(index(newRows.value(nodes[i]), oldIndexes[i].column()));
        changePersistentIndexList(oldIndexes, newIndexes);
    }
    Q_EMIT layoutChanged();
}
