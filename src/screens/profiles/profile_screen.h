#pragma once

#include "app/records/action_views.h"
#include "app/window/module_area.h"
#include "base/occasion.h"
#include "screens/profiles/profile_fields.h"
#include "screens/profiles/profile_stays.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/draft.h"
#include "ui/forms/layout.h"
#include "ui/forms/step_form.h"
#include "ui/forms/summary_lines.h"
#include "ui/hands/shortcut.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/the_alert.h"

// All that the hotel knows of a guest or a company: summaries and stays beside a form in steps, of which the last has
// what else can be done with the file.
template <class T>
class ProfileScreen : public HistroyClient
{
public:
    struct Page
    {
        QLatin1String step;
        const char *title;
        QList<QByteArray> fields;
    };
    struct Table
    {
        ProfileFields fields;
        QList<Page> pages;
        const char *right;                       // to save
        std::function<bool(const T &)> mayEdit;  // others are only read
        std::function<QString(const T &)> whose; // its stays, as a condition
        const char *from, *until;                // the limits of a period there
        Stored<T> stored;
        QList<Action<T>> actions{};
    };
    explicit ProfileScreen(const Table &table)
        : table(table)
        , steps(new StepContainer)
        , stays(new ProfileStays(table.from, table.until))
        , actions(new Actions<T>(
              this,
              {{.caption = "save",
                .icon = "save",
                .keys = 'S',
                .works = table.mayEdit,
                .right = table.right,
                .call = [this](const T &, const Done &done) { save(done); }},
               {.caption = "close", .icon = "back", .call = [this](const T &, const Done &) { close(); }}},
              [this] { return profile; }))
        , others(new Actions<T>(this, table.actions, [this] { return profile; }))
    {
        setRefreshEnable(true);
        QList<Step *> contents;
        Column left{noMargin}, right{noMargin};
        for (const auto &page : table.pages) {
            auto *step = new Step(page.step, page.title);
            forms << new FieldTable(step, table.fields.form(page.fields));
            Column column{noMargin, forms.last()->form(1)};
            if (contents.size() == table.pages.size() - 1)
                column->addWidget(new ActionBoard(others, 3));
            column->addStretch(1);
            column.attachTo(step);
            auto *panel = new StepPanel(page.step, page.title);
            summaries << SummaryLines(panel->content(), table.fields.captions(page.fields));
            (contents.size() == 0 || contents.size() == 2 ? left : right)->addWidget(panel);
            steps->addPanel(panel);
            contents << step;
        }
        steps->setStepContent(contents);
        new Draft(this, {.isTyped = [this] { return isTyped(); },
                         .giveUp = [this] { show(profile); },
                         .save =
                             [this](const Reply<> &saved) {
                                 goOn = saved;
                                 actions->run("save");
                             }});
        connect(others, &ActionList::done, this, [this] { refresh(); });
        shortcut(this, QKeySequence("Alt+F2"),
                 [this] { steps->reach(this->table.pages.last().step, [this] { others->run("log"); }); });
        connect(actions, &ActionList::doubted, this, [this] { read({}, true); });
        left->addStretch(1);
        right->addStretch(1);
        Row{{Column{noMargin, Row{noMargin, {left, 1}, {right, 1}}, {stays, 1}}, 7},
            {Column{noMargin, {steps, 1}, new ActionBar(actions)}, 4}}
            .attachTo(this);
    }

    void dealWithData(const QVariant &data) override
    {
        if (data.canConvert<T>())
            show(data.value<T>());
    }
    void opened() override
    {
        steps->setSelected(table.pages.last().step);
        forms.last()->focusFirst(); // also where that step was left
        if (!profile.isNew())
            read({}, true); // who comes back may have changed it elsewhere
    }
    void closed() override { stays->forget(); }
    void refresh() override
    {
        read({});
        stays->reload();
    }
    QVariant returnHistroyData() override { return QVariant::fromValue(profile); }

protected:
    const T &shown() const { return profile; }
    void show(const T &now, bool keepsTyped = false)
    {
        profile = now;
        for (auto *form : forms) {
            keepsTyped ? form->follow(profile) : form->show(profile);
            form->lockAll("read", !table.mayEdit(profile));
            form->lock("saved", !profile.isNew());
        }
        const auto record = QVariant::fromValue(profile);
        for (int i = 0; i < summaries.size(); ++i)
            for (int line = 0; line < table.pages[i].fields.size(); ++line)
                summaries[i].setText(line, table.fields.text(table.pages[i].fields[line], record));
        stays->show(table.whose(profile));
        actions->refresh();
        others->refresh();
    }
    // Of the step that has the field.
    FieldTable *formWith(QByteArrayView field) const
    {
        const auto found = std::ranges::find_if(forms, [&](const FieldTable *form) { return form->control(field); });
        return found == forms.end() ? nullptr : *found;
    }
    void read(const Reply<> &then, bool keepsTyped = false)
    {
        table.stored.find(profile, {this, latest([=, this](const std::optional<T> &now) {
                                        if (now) {
                                            show(*now, keepsTyped);
                                            // Whoever types on does so in the step where they began.
                                            if (!keepsTyped && Occasion::now().isLast() && !TypedAhead::waits())
                                                steps->setSelected(table.pages.last().step);
                                        } else {
                                            TheAlert::show(Language::text("find_fault_data_exists"));
                                        }
                                        then();
                                    })});
    }

private:
    bool isTyped() const
    {
        return std::ranges::any_of(forms, [](const FieldTable *form) { return form->isTyped(); });
    }
    void close()
    {
        Draft::leave(this, {this, [this] { container()->pop(); }});
    }
    void save(const Done &done)
    {
        auto stored = table.stored;
        stored.unchanged = "not_find_modify";
        stored.save(forms, {this, [this, done, then = std::exchange(goOn, {})](const T &) {
                                done();
                                read(then);
                            }});
    }

    const Table table;
    StepContainer *const steps;
    ProfileStays *const stays;
    QList<FieldTable *> forms;
    QList<SummaryLines> summaries;
    Actions<T> *const actions, *const others;
    T profile;
    Reply<> goOn; // somewhere else, once it is saved
    Latest latest;
};
