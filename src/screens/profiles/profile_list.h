#pragma once

#include "app/records/record_form.h"
#include "ui/lists/list_search.h"
#include "ui/panels/passing_note.h"

// The files of guests or companies as a wide list, with a quick form for the selected one below.
template <class T>
class ProfileList : public RecordScreen<T>
{
public:
    using typename RecordScreen<T>::Form;
    void opened() override
    {
        if (form->isEdited() && !form->fields->isTyped()) // left without a word
            form->read();
        (form->isEdited() ? form->fields : list->bar->fields)->focusFirst();
    }

protected:
    // A condition of the search, and the field of a file that answers it.
    using FoundBy = QList<std::pair<QByteArray, QByteArray>>;

    void begin(const ListView::Table &rows, const typename Form::Table &table, const FoundBy &keys)
    {
        identity = table.stored.key;
        pageSize = rows.pageSize;
        foundBy = keys;
        RecordScreen<T>::begin(rows, table);
        form->actOn(list->grid, "detail");
        // Nobody searches while a file is typed, and the list has their lines.
        this->connect(form, &ActionList::refreshed, list->bar, [this] {
            list->bar->setHidden(form->isEdited());
            if (!form->isEdited() && std::exchange(isMissing, false))
                list->search();
        });
        // Nobody knows whether there is a new one: the list tells, while it is still in the form.
        this->connect(form, &ActionList::doubted, this, [this] {
            if (!form->fields->isMaybeStored())
                return;
            auto typed = form->shown();
            form->fields->take(typed);
            seek(QVariant::fromValue(typed));
        });
        this->connect(form, &ActionList::done, this, [this](const QString &action) {
            if (action != u"save" || form->isEdited())
                return;
            // The saved profile may not have the words that are searched for; the next one may be typed by then.
            this->connect(
                list, &ListView::filled, this,
                [this, saved = form->shown()] {
                    if (!form->isEdited())
                        find(saved);
                },
                Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
        });
        Column{{list, 1}, form->page(3)}.attachTo(this);
    }

    // Shows a file that the list doesn't have. The hotel answers no id of a new one: the newest of those that say the
    // same is it.
    void find(const T &file)
    {
        const auto record = QVariant::fromValue(file);
        const auto isFile = [id = value(record, identity).toDouble()](const QVariant &row) {
            return value(row, "id").toDouble() == id;
        };
        if (form->isEdited())
            form->show(file);
        if (std::ranges::any_of(list->rows(), isFile))
            return list->grid->selectThose(isFile);
        seek(record);
    }

    // Who is typed as new may have a file already, here or in another hotel of the group.
    struct Known
    {
        QByteArray by;              // the field that tells
        const char *right;          // to go on in that file
        const char *here, *inGroup; // what the user hears, with what was typed
        std::function<T(const QVariantMap &found)> file;
        std::function<void(const QVariantMap &found)> copy; // from the group
    };
    Reply<QVariantMap> ifKnown(const QString &typed, const Known &known)
    {
        return {this, [=, this](const QVariantMap &found) {
                    if (!form->isEdited() || !form->shown().isNew() || form->fields->text(known.by) != typed)
                        return;
                    const auto where = found["location"].toString();
                    if (where == u"HOTEL") {
                        const T file = known.file(found);
                        UserManager::checkAuth(known.right) == u"1" ? goOver(file, known.by) : find(file);
                        TheAlert::show(LanguageUtil::getMessage(Language::text(known.here), typed));
                    } else if (where == u"GROUP") {
                        TheAlert::ask(LanguageUtil::getMessage(Language::text(known.inGroup), typed),
                                      {this, [=] { known.copy(found); }});
                    }
                }};
    }

    // Who then corrects what led there has somebody else in mind, and gets the new file back.
    void comeBack()
    {
        const auto before = std::exchange(wasNew, std::nullopt);
        if (!before || !form->isEdited() ||
            value(QVariant::fromValue(form->shown()), identity) != value(before->known, identity))
            return;
        const auto typed = form->fields->value(before->field);
        if (typed == value(before->known, before->field)) {
            wasNew = before;
            return;
        }
        auto record = QVariant::fromValue(before->typed);
        setValue(record, before->field, typed);
        const QPointer<QWidget> here = QApplication::focusWidget();
        form->edit(record.template value<T>());
        if (here)
            here->setFocus(Qt::OtherFocusReason);
        sayInPassing(Language::text("profile_new_again"));
    }

    using RecordScreen<T>::list, RecordScreen<T>::form;

private:
    // The user goes on in the file that is known by this field.
    void goOver(const T &known, const QByteArray &field)
    {
        T typed = form->shown();
        form->fields->takeAll(typed);
        wasNew = {typed, QVariant::fromValue(known), field};
        form->edit(known);
    }

    struct WasNew
    {
        T typed;
        QVariant known;
        QByteArray field;
    };
    std::optional<WasNew> wasNew;

    void seek(const QVariant &record)
    {
        list->bar->reset(); // the next search looks for somebody else
        auto query = list->bar->query();
        for (const auto &[condition, field] : foundBy)
            addCondition(query, condition, value(record, field));
        this->connect(
            list, &ListView::filled, this,
            [this, name = value(record, foundBy.first().second)] {
                QVariant newest;
                if (list->rows().size() < pageSize) // else it may be on another, and none is better than a wrong one
                    for (const auto &row : list->rows())
                        if (value(row, "name") == name && value(row, "id").toDouble() > value(newest, "id").toDouble())
                            newest = row;
                list->grid->select(newest);
                isMissing = list->rows().isEmpty();
            },
            Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection)); // the list selects its first row
        list->search(query);
    }

    QByteArray identity;
    int pageSize = 0;
    bool isMissing = false; // who was looked for; nothing else is in the list
    FoundBy foundBy;
};
