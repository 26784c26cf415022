#include "screens/stay/actions/stay_records_tile.h"

#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

#include <QPushButton>

StayRecordsTile::StayRecordsTile(ShownStay &stay, const StayRecords &list)
    : TileWithList({}, new Grid)
    , stay(stay)
    , list(list)
    , fields(new FieldTable(this, list.fields))
{
    datagrid->setColumns(list.columns);
    datagrid->setNames(list.names);
    datagrid->setIdentity(list.identity);
    Column{fields->form(), stretch}.attachTo(content());
    // A list to be read alone has the whole tile.
    if (list.fields.isEmpty())
        Column{noMargin, {datagrid, 1}}.attachTo(Tile::content());
    if (list.other)
        setText(otherBtn, list.other);
    connect(datagrid, &Grid::rowsSelected, this, &StayRecordsTile::offerOther);
    // A wake-up call for the next morning waits for nothing but OK.
    keep([this] { return !isSaved && fields->isTyped(); }, [this] { return !isSaved && hasNew && fields->isRight(); });
}

void StayRecordsTile::opened()
{
    isCloseMode = stay->isHistory() || !list.fresh;
    datagrid->setRows(QVariantList());
    setMode(ADD_MODE);
    load(true);
}

// What is typed meanwhile stays.
void StayRecordsTile::load(bool isTyping)
{
    const LookUp background(this);
    list.load(*stay, Reply<Container>{this, latest([this, isTyping](const Container &rows) {
                                          if (!isTyping && list.counted)
                                              stay.learn([&](FMasterDto &stay) {
                                                  list.counted(stay, int(rows.results.size()));
                                              });
                                          if (!isTyping)
                                              return setDgDataProvider(rows.results);
                                          datagrid->setRows(rows.results);
                                          showList(isCloseMode || !rows.results.isEmpty());
                                      })});
}

void StayRecordsTile::refresh() { load(false); }

void StayRecordsTile::setMode(int mode)
{
    hasNew = isSaved = false;
    TileWithList::setMode(mode);
    const bool chosen = !isCloseMode && mode == LIST_MODE;
    content()->setVisible(!isCloseMode || !list.fields.isEmpty());
    modifyBtn->setVisible(chosen && list.changes);
    delBtn->setVisible(chosen && list.remove);
    // A list that is only looked at may still have something to be done with its rows.
    otherBtn->setVisible(list.other && (chosen || (isCloseMode && (list.otherReads || !stay->isHistory()))));
    offerOther();
    if (mode == ADD_MODE)
        reset();
}

void StayRecordsTile::offerOther()
{
    otherBtn->setEnabled(!list.otherWorks || list.otherWorks(datagrid->selectedItem()));
}

void StayRecordsTile::bindingVO()
{
    if (const auto row = datagrid->selectedItem(); row.isValid())
        fields->show(row);
}

void StayRecordsTile::reset()
{
    if (list.fresh && !std::exchange(hasNew, true))
        fields->show(list.fresh(*stay));
}

Done StayRecordsTile::changed(const char *told)
{
    const auto follow = [this](const Reply<> &goOn) {
        const auto show = [this, goOn] {
            goOn(); // what was typed for it is saved until the list comes
            refresh();
        };
        if (list.isInRecord)
            return stay.reload({this, [show](const FMasterDto &) { show(); }});
        if (list.changed)
            list.changed();
        stay.askNotes();
        show();
    };
    return {this,
            [=, this] {
                isSaved = true;
                Q_EMIT stay.told(told ? Language::text(told) : QString());
                stored(follow);
            },
            // What may have been done stands in the list, beside what is typed.
            [this](const Fault &fault) {
                const auto look = [this] {
                    if (list.isInRecord)
                        return stay.reload({this, [this](const FMasterDto &) { load(true); }});
                    load(true);
                };
                tellFault(fault, {this, look});
            }};
}

void StayRecordsTile::doOk()
{
    if (isSaved) // a second Enter means the same
        return refresh();
    const auto done = changed("comm_save_success");
    const OnBehalf sent(done.failed());
    list.stored.save({fields}, done);
}

void StayRecordsTile::act(const StayRecords::Change &call)
{
    const auto done = changed();
    const OnBehalf sent(done.failed());
    if (const auto row = datagrid->selectedItem(); row.isValid())
        call(*stay, row, done);
}

void StayRecordsTile::delButton_clickHandler()
{
    if (const auto rows = datagrid->selectedItems(); !rows.isEmpty())
        TheAlert::ask(TheAlert::about(Language::text("yes_want_delete"), datagrid->namesOf(rows)),
                      {this, [this] { act(list.remove); }});
}

void StayRecordsTile::otherButton_clickHandler() { act(list.otherCall); }

std::function<Tile *()> recordsTile(ShownStay &stay, StayRecords (*records)())
{
    return [&stay, records] { return new StayRecordsTile(stay, records()); };
}
