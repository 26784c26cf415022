#include "ui/grids/figure_sheet.h"

#include "base/text/language.h"
#include "ui/forms/refusal.h"
#include "ui/theme/texts.h"

#include <QHeaderView>
#include <QScrollBar>

// The rows as they are shown. What is typed goes to the store, which tells what to show.
class FigureModel : public RecordModel
{
public:
    explicit FigureModel(const FigureSheet::Table &table)
        : table(table)
    {
        identity = table.identity;
        setColumns(table.names + table.figures);
    }

    bool isFigure(const QModelIndex &cell) const { return cell.isValid() && cell.column() >= table.names.size(); }
    const QByteArray &field(const QModelIndex &cell) const { return columns[cell.column()].field; }

    Qt::ItemFlags flags(const QModelIndex &cell) const override
    {
        auto flags = RecordModel::flags(cell) & ~Qt::ItemIsEditable;
        if (!isFigure(cell))
            return flags;
        const auto &figures = row(cell.row());
        const bool isTyped = (!table.window || !table.window(figures, field(cell))) &&
                             (!table.refusal || table.refusal(figures, field(cell)).isEmpty());
        return isTyped ? flags | Qt::ItemIsEditable : flags;
    }

    QVariant data(const QModelIndex &cell, int role) const override
    {
        if (isFigure(cell) && role == Qt::TextAlignmentRole)
            return int(Qt::AlignRight | Qt::AlignVCenter);
        if (isFigure(cell) && role == Qt::BackgroundRole && store && store->isUnderway(row(cell.row()), field(cell)))
            return QBrush(Theme::colour(Theme::WarningPale));
        return RecordModel::data(cell, role);
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        return orientation == Qt::Horizontal && role == Qt::TextAlignmentRole && section >= table.names.size()
                   ? QVariant(int(Qt::AlignRight | Qt::AlignVCenter))
                   : RecordModel::headerData(section, orientation, role);
    }

    // Nothing is zero.
    bool setData(const QModelIndex &cell, const QVariant &value, int role) override
    {
        if (role != Qt::EditRole || !isFigure(cell) || !store || (value.toDouble() < 0 && !table.isSigned))
            return false;
        auto changed = row(cell.row());
        const auto before = ::value(changed, field(cell));
        put(changed, field(cell), value.toDouble());
        if (before != ::value(changed, field(cell)))
            store->set({store->sheet, changed, field(cell), nameOf(changed, field(cell))});
        return true;
    }

    // Rows keep figures as texts or as numbers.
    void put(QVariant &row, const QByteArray &field, double figure) const
    {
        const auto text = formatAmount(Num(figure).toString(), table.form);
        ::setValue(row, field, isNumber(::value(row, field)) ? QVariant(text.toDouble()) : QVariant(text));
    }

    QString nameOf(const QVariant &row, const QByteArray &field) const
    {
        QStringList name;
        for (int column = int(table.names.size()) - 1; column >= 0 && name.isEmpty(); --column)
            if (!table.names[column].text) // and no sum
                name += text(row, column);
        for (const auto &column : table.figures)
            if (column.field == field)
                name += captionText(column.title);
        return name.join(u' ');
    }

    const FigureSheet::Table table;
    FigureStore *store = nullptr;
};

static QList<int> widthsOf(const QList<GridColumn> &columns)
{
    QList<int> widths;
    for (const auto &column : columns)
        widths += column.width;
    return widths;
}

FigureSheet::FigureSheet(const Table &table, QWidget *parent)
    : SheetTable(new FigureModel(table), widthsOf(table.names), parent)
    , figures(static_cast<FigureModel *>(model()))
{
    figures->setParent(this);
    form = table.form;
    onward = table.onward;
    connect(this, &SheetTable::refused, this, &FigureSheet::openOrRefuse);
    connect(figures, &RecordModel::dataChanged, this, &FigureSheet::changed);
    connect(figures, &RecordModel::modelReset, this, &FigureSheet::changed);
    if (fixed)
        connect(fixed, &QTableView::clicked, this, [this](const QModelIndex &cell) {
            if (returnToLeft(viewport()))
                return;
            const int column = std::max(currentIndex().column(), int(figures->table.names.size()));
            setCurrentIndex(figures->index(cell.row(), column));
            setFocus();
        });
}

void FigureSheet::load(const QString &sheet)
{
    asked = sheet;
    // Nobody shall take the figures of the former one for those of this one.
    if (store && store->sheet != sheet && (state() != EditingState || isSlipLeft(this)))
        fill(nullptr);
    const auto next = FigureStore::of(sheet, figures->table.store, figures->table.now, figures->table.identity,
                                      figures->table.isRowRecord);
    figures->table.source(sheet,
                          Reply<Container>(this, latest([=, this, at = next->askedNow()](const Container &answer) {
                                               const auto show = [=, this] {
                                                   next->load(answer.results, at);
                                                   fill(next);
                                               };
                                               // An open field would be lost with its row.
                                               if (state() == EditingState && (store == next || !isSlipLeft(this)))
                                                   afterTyping = show;
                                               else
                                                   show();
                                           })));
}

void FigureSheet::reload()
{
    if (!asked.isNull())
        load(asked);
}

void FigureSheet::clear()
{
    latest.forget();
    asked.clear();
    fill(nullptr);
}

void FigureSheet::fill(const std::shared_ptr<FigureStore> &next)
{
    if (const auto cell = currentIndex(); cell.isValid())
        place = {figures->row(cell.row()), cell.column()};
    const int top = verticalScrollBar()->value();
    if (store != next) {
        if (store)
            store->disconnect(this);
        if (next) {
            connect(next.get(), &FigureStore::changed, this, [this](const QVariant &row, const QByteArray &field) {
                if (const int at = figures->find(row); at >= 0)
                    figures->setValue(at, field, value(row, field));
            });
            connect(next.get(), &FigureStore::doubtful, this, &FigureSheet::reload);
        }
        store = next;
        figures->store = next.get();
    }
    figures->setRows(store ? store->shown() : QVariantList());
    if (const int at = std::max(0, figures->find(place.first)); place.first.isValid() && at < figures->rowCount())
        setCurrentIndex(figures->index(at, place.second));
    else
        selectFirst();
    verticalScrollBar()->setValue(top);
}

QVariantList FigureSheet::rows() const { return figures->rows(); }

void FigureSheet::set(const QString &sheet, const QVariant &row, const QByteArray &field, double figure)
{
    auto changed = row;
    figures->put(changed, field, figure);
    FigureStore::of(sheet, figures->table.store, figures->table.now, figures->table.identity,
                    figures->table.isRowRecord)
        ->set({sheet, changed, field, figures->nameOf(row, field)});
}

void FigureSheet::whenStored(const Reply<QVariantList> &go) { store ? store->whenStored(go) : go({}); }

void FigureSheet::closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint)
{
    SheetTable::closeEditor(editor, hint);
    if (const auto show = std::exchange(afterTyping, {}))
        show();
}

void FigureSheet::openOrRefuse(const QModelIndex &cell)
{
    const auto &row = figures->row(cell.row());
    const auto field = figures->field(cell);
    if (const auto open = figures->table.window ? figures->table.window(row, field) : nullptr)
        guarded(open);
    else if (const auto reason = figures->table.refusal ? figures->table.refusal(row, field) : QString();
             !reason.isEmpty())
        remark(this, Language::text(reason));
}
