#include "ui/lists/list_view.h"

#include "base/text/language.h"
#include "local/codes/code_texts.h"
#include "local/options.h"
#include "ui/forms/layout.h"
#include "ui/grids/page_bar.h"
#include "ui/hands/second_press.h"
#include "ui/hands/typed_ahead.h"
#include "ui/lists/list_search.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>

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

ListFigure sumOf(const QString &caption, std::function<Money(const QVariant &row)> amount)
{
    return {caption, [amount = std::move(amount)](const QVariantList &rows) {
                Money sum;
                for (const auto &row : rows)
                    sum += amount(row);
                return QVariant::fromValue(sum);
            }};
}

GridColumn amountColumn(const QByteArray &field, const QString &title, int width)
{
    return {.field = field, .title = title, .width = width, .text = [field](const QVariant &row) {
                const auto amount = value(row, field);
                return QVariant::fromValue(amount.toString().isEmpty() ? Money() : Money(amount.toDouble()));
            }};
}

GridColumn codeColumn(const QByteArray &field, const QString &title, int width, const QString &catalogue)
{
    return {.field = field, .title = title, .width = width, .text = [field, catalogue](const QVariant &row) {
                const auto code = value(row, field).toString();
                const auto meaning = MivoUtil::codeBaseCodeToDescript(catalogue, code);
                return meaning.isEmpty() ? code : meaning;
            }};
}

GridColumn chosenColumn(const QByteArray &field, const QString &title, int width, const ChoiceBox::Choices &choices)
{
    return {.field = field, .title = title, .width = width, .text = [=](const QVariant &row) -> QVariant {
                return ChoiceBox::text(choices, value(row, field).toString());
            }};
}

ListView::ListView(const Table &table, QWidget *parent)
    : OCContainer(parent)
    , grid(new Grid)
    , bar(table.search.isEmpty() ? nullptr : new ListSearch(table.search))
    , table(table)
    , pages(new PageBar(grid, table.pageSize))
    , note(new ElidedLabel)
{
    grid->setEditTriggers(QAbstractItemView::NoEditTriggers);
    grid->setColumns(table.columns);
    grid->setIdentity(table.identity);
    grid->setNames(table.names);
    grid->installEventFilter(this);
    if (table.severalSelected)
        grid->setSelectionMode(QAbstractItemView::ExtendedSelection);
    grid->exportAsked = [this] { exportAll(); };
    pages->show = [this](const QVariantList &rows) { fill(rows); };
    pages->fetch = [this](int page, int size, const Reply<Container> &show) {
        asking.page = page;
        asking.size = size;
        const auto keys = std::make_shared<std::shared_ptr<void>>();
        if (const auto earlier = keysForAnswer.lock())
            keys->swap(*earlier);
        // What follows a search is meant for what it finds, and not for the row that is still selected.
        if (byUser && !*keys) {
            *keys = TypedAhead::pause(this, TypedAhead::GivesUp);
            const auto goOnElsewhere = [held = std::weak_ptr(keys)] {
                if (const auto here = held.lock())
                    here->reset();
            };
            connect(qApp, &QApplication::focusChanged, this, goOnElsewhere, Qt::SingleShotConnection);
        }
        keysForAnswer = keys;
        this->table.source(asking, {this, [show, keys](const Container &answer) { show(answer); }});
    };
    pages->turning = [this] {
        asking = asked; // a search without an answer has no pages
        isNew = true;
        byUser = false;
    };
    pages->showTotalRecords(false);
    if (table.pageSize <= 0)
        pages->hide();
    connect(grid, &Grid::rowsSelected, this, [this] {
        if (this->table.severalSelected || this->table.opensUnselected)
            showFigures();
    });
    if (table.sortedByServer)
        connect(grid->horizontalHeader(), &QHeaderView::sortIndicatorChanged, this,
                [this](int column, Qt::SortOrder order) {
                    asking.sortedBy = column < 0 ? QByteArray() : this->table.columns[column].field;
                    asking.descending = order == Qt::DescendingOrder;
                    reload();
                });

    Column column{noMargin};
    setFocusProxy(grid);
    if (bar) {
        column->addWidget(bar);
        setFocusProxy(table.search.first().field);
        connect(bar, &ListSearch::asked, this, &ListView::find);
        connect(bar, &ListSearch::paused, this, qOverload<>(&ListView::search));
        connect(bar, &ListSearch::renewed, this, [this](const ListQuery &before) {
            if (!hasRows || !(asking == before))
                return;
            begin(typed());
            isStale = true;
        });
        connect(bar, &ListSearch::refined, this, [this] {
            refill();
            selectFirst();
        });
    }
    Row lists{noMargin, {grid, 3}};
    body = lists.operator->();
    column->addLayout(lists, 1);
    Row below{noMargin, {note, 1}, pages};
    foot = below.operator->();
    column->addLayout(below);
    column.attachTo(this);
    setLook(note, "muted");
    followLanguage(this, [this] { showFigures(); });
}

bool ListView::event(QEvent *event)
{
    // A number is whole, or another one: beside many pages it takes a line of its own.
    if (event->type() == QEvent::LayoutRequest || event->type() == QEvent::Resize) {
        const int need = note->sizeHint().width() + foot->spacing() + pages->sizeHint().width();
        const bool fits = pages->isHidden() || need <= width();
        foot->setDirection(fits ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom);
    }
    return OCContainer::event(event);
}

// What is pressed for rows that are still to come waits for them.
bool ListView::eventFilter(QObject *object, QEvent *event)
{
    static constexpr int forRows[] = {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Up, Qt::Key_Down};
    const auto keys = keysForAnswer.lock();
    if (keys && event->type() == QEvent::KeyPress && grid->rows().isEmpty()) {
        const auto &key = *static_cast<QKeyEvent *>(event);
        if (key.matches(QKeySequence::SelectAll) ||
            std::find(std::begin(forRows), std::end(forRows), key.key()) != std::end(forRows)) {
            *keys = TypedAhead::pause(grid, key, TypedAhead::GivesUp);
            return true;
        }
    }
    return OCContainer::eventFilter(object, event);
}

void ListView::opened()
{
    if (std::exchange(isStale, false) || table.opensLoaded) {
        isChanged = grid->selectedItem().isValid(); // on the way, perhaps
        reload();
    }
    // An empty list would say that there is nothing. Some screens search by themselves.
    const auto say = [this] {
        if (bar && bar->asks && !isFollower && !hasRows && !isNew)
            this->say(Language::text("list_not_searched"));
    };
    QMetaObject::invokeMethod(this, say, Qt::QueuedConnection);
}

void ListView::find()
{
    const auto ask = [this] {
        if (table.searchedOnly && typed() == ListQuery())
            return remark(table.search.first().field, Language::text("list_nothing_typed"));
        byUser = true;
        search();
    };
    bar ? FieldTable::submit({bar->fields}, {this, ask}) : ask();
}

ListQuery ListView::typed() const { return bar ? bar->query() : ListQuery(); }

void ListView::search()
{
    const auto wanted = typed();
    if (!table.searchedOnly || !(wanted == ListQuery()))
        search(wanted);
}

void ListView::search(const ListQuery &query)
{
    begin(query);
    pages->restart();
}

void ListView::begin(const ListQuery &query)
{
    asking.condition = query.condition;
    asking.fields = query.fields;
    isNew = true;
}

void ListView::reload()
{
    if (hasRows && asking == asked)
        pages->reload();
    else if (!(asking == ListQuery()))
        pages->restart(); // its first answer is still to come, or never came
    else if (!isFollower)
        table.opensWithAll ? search(ListQuery()) : search();
}

void ListView::followChange(bool isKnown, bool isAdded)
{
    isStale = !openFlag();
    isChanged = openFlag() && isKnown;
    this->isAdded = openFlag() && isAdded && !table.opensUnselected;
    if (!openFlag())
        return;
    // Another Enter would do the same to another row.
    if (auto *from = pressed(); from && !Popup::covers(this))
        around(from)->restOn(from, false);
    isPressed = true;
    reload();
}

// Where the next Enter would act.
QWidget *ListView::pressed() const
{
    auto *from = window()->focusWidget();
    return (from == grid || qobject_cast<QAbstractButton *>(from)) && around(from) ? from : nullptr;
}

void ListView::clear()
{
    asking.condition.clear();
    asking.fields.clear();
    isNew = byUser = false;
    pages->clear();
    hasRows = false;
    say({});
}

void ListView::endSearch()
{
    if (!bar || (typed() == ListQuery() && asking == ListQuery()))
        return;
    bar->reset(false);
    clear();
}

void ListView::setPageSize(int rows)
{
    pages->setPageSize(rows);
    pages->setVisible(rows > 0);
}

void ListView::addDetails(const QList<FormField> &labels)
{
    auto *details = new FieldTable(this, labels);
    auto *page = new QWidget;
    details->form().attachTo(page);
    body->addWidget(page, 1);
    connect(grid, &Grid::rowsSelected, details, [this, details] { details->show(grid->selectedItem()); });
}

void ListView::addDetails(ListView *details, const QString &condition, const QByteArray &field)
{
    body->addWidget(details, 2);
    details->showDetailsOf(this, condition, field);
}

void ListView::showDetailsOf(ListView *list, const QString &condition, const QByteArray &field)
{
    isFollower = true;
    connect(list->grid, &Grid::rowsSelected, this, [=, this] {
        ListQuery query;
        addCondition(query, condition, value(list->selected().value(0), field));
        if (query == ListQuery())
            return clear();
        const LookUp background(this); // the arrow keys go on
        if (query == asking)
            return reload();
        clear(); // nothing of one row stands beside another
        search(query);
    });
}

void ListView::fill(const QVariantList &rows)
{
    loaded = rows;
    hasRows = true;
    asked = asking;
    setSortable(table.sortedByServer || pages->getTotalPage() <= 1);
    const bool isFirst = std::exchange(isNew, false) || grid->model()->rowCount() == 0;
    if (isFirst && table.opensUnselected)
        grid->clearSelection();
    const auto before = grid->keys();
    refill();
    // What comes from one page to the next wasn't added.
    if (std::exchange(isAdded, false) && !isFirst)
        pages->getCurrentPage() > 1 ? grid->clearSelection() : grid->selectAdded(before);
    else if (isFirst)
        selectFirst();
    // Who searched goes on in the list, unless the next search is being typed already.
    if (std::exchange(byUser, false) && typed() == asked) {
        endRest();
        if (grid->model()->rowCount() > 0)
            grid->setFocus(Qt::OtherFocusReason);
        else if (auto *line = qobject_cast<QLineEdit *>(table.search.first().field))
            line->selectAll();
    }
}

// Where none is selected yet.
void ListView::selectFirst()
{
    const auto rows = grid->rows();
    if (table.opensUnselected || grid->selectedItem().isValid() || rows.isEmpty())
        return;
    const auto meant = table.opensOn ? std::ranges::find_if(rows, table.opensOn) : rows.end();
    grid->selectRow(meant == rows.end() ? 0 : int(meant - rows.begin()));
}

// The order of one page would pass for that of all.
void ListView::setSortable(bool sortable)
{
    auto *head = grid->horizontalHeader();
    head->setSectionsClickable(sortable);
    if (!sortable && head->sortIndicatorSection() >= 0)
        head->setSortIndicator(-1, Qt::AscendingOrder);
}

QVariantList ListView::shown(const QVariantList &rows, bool inOurOrder) const
{
    const auto left = bar ? bar->filtered(rows) : rows;
    return table.show && inOurOrder ? table.show(left) : left;
}

void ListView::refill()
{
    grid->setRows(shown(loaded));
    const auto here = grid->currentIndex();
    const bool isGone =
        std::exchange(isChanged, false) && here.isValid() && !grid->selectedItem().isValid() && !table.opensUnselected;
    auto *from = std::exchange(isPressed, false) ? pressed() : nullptr;
    if (isGone) {
        from ? grid->offerRow(here.row()) : grid->selectRow(here.row());
        SecondPress::noteNext(from);
    }
    if (from && isGone) {
        restOn(grid, false);
    } else if (from && !Popup::covers(this)) {
        endRest(from);
        around(from)->restOn(from);
    }
    showFigures();
    Q_EMIT filled();
}

// Those that stand below others, not the heads above them.
static int countOf(const QVariantList &rows)
{
    int count = 0;
    for (const auto &row : rows)
        count += std::max(1, int(value(row, "children").toList().size()));
    return count;
}

void ListView::showFigures()
{
    const auto rows = grid->rows(), chosen = selected();
    if (rows.isEmpty())
        return say(hasRows ? Language::text(table.nothingFound) : QString());
    QStringList texts;
    if (table.counted || pages->isVisibleTo(this))
        texts << LanguageUtil::getMessage(Language::text(table.counted ? table.counted : "list_counted"),
                                          pages->getTotalPage() > 1 ? pages->getTotalRecords() : countOf(rows));
    const bool isChosen = chosen.size() > (table.opensUnselected ? 0 : 1);
    if (isChosen)
        texts << LanguageUtil::getMessage(Language::text("list_selected"), chosen.size());
    else if (pages->getTotalPage() > 1 && !table.figures.isEmpty())
        texts << Language::text("list_this_page");
    else if (table.opensWithAll && asked == ListQuery())
        texts << Language::text("list_whole");
    for (const auto &[caption, of] : table.figures)
        texts << Language::text(caption) + u' ' + figureText(of(isChosen ? chosen : rows));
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
    exportFrom(all, {});
}

// Some lists have pages of their own size.
void ListView::exportFrom(const ListQuery &page, const QVariantList &before)
{
    const auto collect = [=, this](const Container &answer) {
        const auto rows = before + answer.results;
        if (!answer.results.isEmpty() && rows.size() < std::min(page.size, answer.totalRows)) {
            auto next = page;
            ++next.page;
            return exportFrom(next, rows);
        }
        grid->exportFile(shown(rows, page.sortedBy.isEmpty()));
    };
    table.source(page, {this, latestExport(collect)});
}
