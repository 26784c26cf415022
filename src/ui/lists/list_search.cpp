#include "ui/lists/list_search.h"

#include "base/date_utils.h"
#include "ui/forms/layout.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/theme.h"

#include <QComboBox>
#include <QFocusEvent>
#include <QLineEdit>
#include <QTimer>

namespace {

constexpr int mostInLine = 6;

bool isFilter(const SearchField &search) { return search.condition.isEmpty(); }

QByteArray nameOf(const SearchField &search)
{
    return isFilter(search) ? QByteArray(search.caption) : search.condition.toUtf8();
}

QList<FormField> asForm(const QList<SearchField> &searches)
{
    QList<FormField> fields;
    for (const auto &search : searches)
        fields.append({nameOf(search), search.caption, search.field, search.rules});
    return fields;
}

// Rare ones ask for something only while they can be seen.
QList<SearchField> revealedBy(const QPushButton *more, QList<SearchField> searches)
{
    for (auto &search : searches)
        if (search.rare)
            search.rules.shows = [more] { return more->isChecked(); };
    return searches;
}

} // namespace

ListSearch::ListSearch(const QList<SearchField> &all, QWidget *parent)
    : OCContainer(parent)
    , more(std::ranges::any_of(all, &SearchField::rare) ? new QPushButton : nullptr)
    , searches(revealedBy(more, all))
    , fields(new FieldTable(this, asForm(searches)))
{
    auto *button = pushButton("search_label", this, [this] { Q_EMIT asked(); });
    bool isForm = searches.size() > mostInLine, hasPairs = false;
    for (const auto &search : searches) {
        if (search.begin)
            fields->set(nameOf(search), search.begin());
        begun << fields->value(nameOf(search));
        asks |= !isFilter(search) && !search.atOnce;
        isForm |= search.rules.wide;
        hasPairs |= search.rules.beside;
        auto *text = qobject_cast<QLineEdit *>(search.field);
        if (text)
            text->installEventFilter(this);
        if (text && !isFilter(search))
            connect(text, &QLineEdit::returnPressed, this, &ListSearch::asked);
        if (text && (isFilter(search) || search.atOnce)) {
            // Whoever types is left to finish the word.
            auto *pause = new QTimer(this);
            pause->setSingleShot(true);
            pause->setInterval(isFilter(search) ? 200 : 1000);
            connect(text, &QLineEdit::textEdited, pause, qOverload<>(&QTimer::start));
            connect(pause, &QTimer::timeout, this, isFilter(search) ? &ListSearch::refined : &ListSearch::paused);
        }
    }
    connect(fields, &FieldTable::edited, this, [this](const QByteArray &name) {
        const auto search = std::find_if(this->searches.begin(), this->searches.end(),
                                         [&](const SearchField &search) { return nameOf(search) == name; });
        if (isFilter(*search))
            Q_EMIT refined();
        else if (search->atOnce)
            Q_EMIT asked();
    });
    if (!isForm) {
        Row{noMargin, line(button)}.attachTo(this);
    } else {
        auto *resetBtn = pushButton("reset_label", this, [this] {
            reset();
            fields->focusFirst(); // where the next search begins
        });
        Row buttons{noMargin, resetBtn, button};
        if (more) {
            setText(more, "more");
            more->setCheckable(true);
            buttons->insertWidget(0, more);
            resetBtn->hide();
            connect(more, &QPushButton::toggled, this, [this, resetBtn](bool isOpen) {
                resetBtn->setVisible(isOpen);
                fields->refresh();
            });
        }
        Row{noMargin,
            {fields->dialogForm(hasPairs ? 2 : 3), 1},
            Column{noMargin, stretch, buttons, spacing(Theme::size(FormLayout::wide.verticalGap))}}
            .attachTo(this);
    }
    if (asks)
        setDefaultButton(button);
    else
        button->hide();
    // A list that is left open goes on with the new day.
    bizDate = DateUtils::bizDate.addNotifier([this] {
        const LookUp background(this);
        if (openFlag() && renewUntouched([](const SearchField &search) { return search.atOnce; }))
            Q_EMIT paused();
    });
}

QLayout *ListSearch::line(QPushButton *button)
{
    Row row{noMargin};
    bool isFull = false;
    for (const auto &search : searches) {
        if (auto *text = qobject_cast<QLineEdit *>(search.field)) {
            setPlaceholder(text, search.caption);
            row->addWidget(text, 1);
            isFull = true;
            continue;
        }
        if (search.caption) {
            auto *caption = LayoutItem(search.caption).widget;
            caption->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
            row->addWidget(caption);
        }
        row->addWidget(search.field);
        // Where the bar lacks room, the choices give way: of a date everything counts.
        if (auto *choice = qobject_cast<QComboBox *>(search.field))
            choice->setMinimumContentsLength(4);
        else
            search.field->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    }
    row->addWidget(button);
    if (!isFull)
        row->addStretch();
    return row;
}

// Where a screen is opened again, the next search takes the place of the last one.
bool ListSearch::eventFilter(QObject *field, QEvent *event)
{
    if (event->type() == QEvent::FocusIn && static_cast<QFocusEvent *>(event)->reason() == Qt::OtherFocusReason)
        static_cast<QLineEdit *>(field)->selectAll();
    return OCContainer::eventFilter(field, event);
}

void ListSearch::opened()
{
    fields->refresh();
    const auto before = query();
    if (renewUntouched([](const SearchField &) { return true; }))
        Q_EMIT renewed(before);
}

// What nobody has changed follows the day. Answers whether something is another now.
bool ListSearch::renewUntouched(const std::function<bool(const SearchField &search)> &isMeant)
{
    bool isChanged = false;
    for (int i = 0; i < searches.size(); ++i)
        if (const auto name = nameOf(searches[i]);
            searches[i].begin && isMeant(searches[i]) && fields->value(name) == begun[i]) {
            fields->set(name, searches[i].begin());
            const auto now = fields->value(name);
            isChanged |= now != begun[i];
            begun[i] = now;
        }
    return isChanged;
}

void ListSearch::reset(bool filters)
{
    for (int i = 0; i < searches.size(); ++i)
        if (filters || !isFilter(searches[i]))
            fields->set(nameOf(searches[i]), searches[i].begin ? searches[i].begin() : begun[i]);
    fields->refresh();
    fields->acceptFields();
}

QVariantList ListSearch::filtered(QVariantList rows) const
{
    for (const auto &search : searches)
        if (search.keeps)
            rows.removeIf([&search, chosen = fields->value(nameOf(search))](const QVariant &row) {
                return !search.keeps(row, chosen);
            });
    return rows;
}
