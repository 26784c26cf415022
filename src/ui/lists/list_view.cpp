#include "ui/lists/list_view.h"

#include "base/language.h"
#include "local/options.h"
#include "ui/forms/layout.h"
#include "ui/grids/page_bar.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>

namespace {

constexpr int mostExported = 5000;

int exportLimit()
{
    const auto limit = SysOptionUtil::getSysOptionByCatalogItem("system", "worksheet_export_maxvalue").toDouble();
    return limit >= 1 ? int(std::min(limit, 1e9)) : mostExported;
}

QString figureText(const QVariant &value)
{
    return value.metaType() == QMetaType::fromType<Money>() ? value.value<Money>().toString() : value.toString();
}

} // namespace

ListFigure rowCount(const QString &caption)
{
    return {caption, [](const QVariantList &rows) { return int(rows.size()); }};
}

ListFigure sumOf(const QString &caption, std::function<Money(const QVariant &row)> amount)
{
    return {caption, [amount = std::move(amount)](const QVariantList &rows) {
                Money sum;
                for (const auto &row : rows)
                    sum += amount(row);
                return QVariant::fromValue(sum);
            }};
}

GridColumn amountColumn(const char *field, const char *title, int width)
{
    return {.field = field, .title = title, .width = width, .text = [field](const QVariant &row) {
                const auto amount = value(row, field);
                return amount.isNull() ? QVariant() : QVariant::fromValue(Money(amount.toDouble()));
            }};
}

ListView::ListView(const Table &table, QWidget *parent)
    : OCContainer(parent)
    , grid(new Grid)
    , table(table)
    , pages(new PageBar(grid, table.pageSize))
    , note(new ElidedLabel)
{
    grid->setEditTriggers(QAbstractItemView::NoEditTriggers);
    grid->setColumns(table.columns);
    grid->setIdentity(table.identity);
    if (table.severalSelected)
        grid->setSelectionMode(QAbstractItemView::ExtendedSelection);
    grid->exportAsked = [this] { exportAll(); };
    pages->show = [this](const QVariantList &rows) { fill(rows); };
    pages->fetch = [this](int page, int size, const Reply<Container> &show) {
        asked.page = page;
        asked.size = size;
        this->table.source(asked, show);
    };
    if (table.pageSize <= 0)
        pages->hide();
    if (table.sortedByServer)
        connect(grid->horizontalHeader(), &QHeaderView::sortIndicatorChanged, this,
                [this](int column, Qt::SortOrder order) {
                    asked.sortedBy = column < 0 ? QByteArray() : this->table.columns[column].field;
                    asked.descending = order == Qt::DescendingOrder;
                    reload();
                });

    Column column{noMargin};
    setFocusProxy(grid);
    if (!table.search.isEmpty()) {
        column->addWidget(makeSearchBar());
        setFocusProxy(table.search.first().field);
    }
    column->addWidget(grid, 1);
    column->addLayout(Row{noMargin, {note, 1}, pages});
    column.attachTo(this);
    setLook(note, "muted");
    followLanguage(this, [this] { showFigures(); });
}

QWidget *ListView::makeSearchBar()
{
    auto *bar = new OCContainer;
    auto *button = pushButton("search_label", this, [this] { find(); });
    Row row{noMargin};
    bool isFull = false;
    for (const auto &search : table.search) {
        if (auto *line = qobject_cast<QLineEdit *>(search.field)) {
            setPlaceholder(line, search.caption);
            connect(line, &QLineEdit::returnPressed, this, &ListView::find);
            row->addWidget(line, 1);
            isFull = true;
        } else {
            auto *caption = LayoutItem(search.caption).widget;
            caption->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
            row->addWidget(caption);
            row->addWidget(search.field);
            // Where the bar lacks room, the choices give way: of a date everything counts.
            if (auto *choice = qobject_cast<QComboBox *>(search.field))
                choice->setMinimumContentsLength(4);
            else
                search.field->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
        }
    }
    row->addWidget(button);
    if (!isFull)
        row->addStretch();
    row.attachTo(bar);
    bar->setDefaultButton(button);
    return bar;
}

void ListView::find()
{
    byUser = true;
    search();
}

void ListView::search()
{
    const auto typed = searchIn(table.search);
    if (!table.searchedOnly || !(typed == ListQuery()))
        search(typed);
}

void ListView::search(const ListQuery &query)
{
    const auto sortedBy = asked.sortedBy;
    const bool descending = asked.descending;
    asked = query;
    asked.sortedBy = sortedBy;
    asked.descending = descending;
    isNew = true;
    pages->restart();
}

void ListView::reload() { pages->reload(); }

void ListView::clear()
{
    isNew = byUser = false;
    pages->clear();
    hasRows = false;
    say({});
}

void ListView::fill(const QVariantList &rows)
{
    loaded = rows;
    hasRows = true;
    const bool begins = grid->model()->rowCount() == 0;
    refill();
    if ((std::exchange(isNew, false) || begins) && !grid->selectedItem().isValid() && grid->model()->rowCount() > 0)
        grid->selectRow(0);
    // Who searched goes on in the list, unless the next search is being typed already.
    if (std::exchange(byUser, false) && searchIn(table.search) == asked) {
        if (grid->model()->rowCount() > 0)
            grid->setFocus(Qt::OtherFocusReason);
        else if (auto *line = qobject_cast<QLineEdit *>(table.search.first().field))
            line->selectAll();
    }
}

void ListView::refill()
{
    grid->setRows(table.show ? table.show(loaded) : loaded);
    showFigures();
    Q_EMIT filled();
}

void ListView::showFigures()
{
    const auto rows = grid->rows();
    if (rows.isEmpty())
        return say(hasRows ? Language::text(table.nothingFound) : QString());
    QStringList texts;
    for (const auto &[caption, of] : table.figures)
        texts << Language::text(caption) + u' ' + figureText(of(rows));
    say(texts.join(QStringLiteral("    ")));
}

void ListView::say(const QString &text)
{
    note->setText(text);
    note->setHidden(text.isEmpty() && !pages->isVisibleTo(this));
}

void ListView::exportAll()
{
    if (pages->getTotalPage() <= 1) {
        grid->exportFile();
        return;
    }
    const int limit = exportLimit();
    TheAlert::Options closesItself;
    closesItself.secondForCancel = 4;
    TheAlert::show(LanguageUtil::getMessage(Language::text("now_get_all_info_sys"), limit), Language::infoAlert(),
                   TheAlert::OK, nullptr, {}, closesItself);
    auto all = asked;
    all.page = 1;
    all.size = limit;
    if (!table.exportedBy.isEmpty()) {
        all.descending = all.descending && all.sortedBy == table.exportedBy;
        all.sortedBy = table.exportedBy;
    }
    table.source(all, {this, latestExport([this, isSorted = !all.sortedBy.isEmpty()](const Container &answer) {
                           grid->exportFile(table.show && !isSorted ? table.show(answer.results) : answer.results);
                       })});
}
