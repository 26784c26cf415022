#include "screens/stay/stay_screen.h"

#include "app/tray.h"
#include "hotel/stay_desk.h"
#include "hotel/stay_text.h"
#include "ui/layout.h"
#include "ui/shortcut.h"
#include "ui/the_alert.h"
#include "ui/theme.h"

#include <QPushButton>
#include <QScrollArea>
#include <QTimer>

namespace {

// Unsaved new work without a name yet is told apart by a number.
int newIndex = 0;

QString trayLabel(const FMasterDto &stay)
{
    if (!stay.masterBase.rmno.isEmpty())
        return stay.masterBase.rmno;
    if (!stay.masterGuest.name.isEmpty())
        return stay.masterGuest.name;
    return Language::text("add_label") + QString::number(newIndex++);
}

} // namespace

Num StayScreen::trayId(const FMasterDto &stay) { return stay.isNew() ? stay.serialVersionUID : stay.masterBase.id; }

StayScreen::StayScreen(const Kind &kind)
    : steps(new StepContainer)
    , saveBtn(new QPushButton)
    , closeBtn(new QPushButton)
    , kind(kind)
{
    setRefreshEnable(true);
    setText(saveBtn, "save");
    setText(closeBtn, "close_label");
    saveBtn->setDefault(true);
    connect(saveBtn, &QPushButton::clicked, this, [this] {
        saveBtn->setEnabled(false);
        QTimer::singleShot(3000, saveBtn, [this] { saveBtn->setEnabled(true); });
        save();
    });
    connect(closeBtn, &QPushButton::clicked, this, &StayScreen::close);
    shortcut(this, Qt::ALT | Qt::Key_S, [this] {
        if (saveBtn->isVisible())
            saveBtn->click();
    });
}

void StayScreen::setPages(const QList<Page> &allPages, const QList<QPushButton *> &buttons)
{
    pages = allPages;
    QList<Step *> content;
    auto *summaries = new QWidget;
    auto *column = new QVBoxLayout(summaries);
    column->setContentsMargins(0, 0, 0, 0);
    int number = 0;
    for (const auto &page : allPages) {
        content.append(page.step);
        shortcut(this, QKeySequence(Qt::ALT | Qt::Key(Qt::Key_1 + number++)),
                 [this, name = page.step->stepName] { steps->setSelected(name); });
        if (page.summary) {
            steps->addPanel(page.summary);
            column->addWidget(page.summary);
        }
    }
    column->addStretch();
    steps->setStepContent(content);

    auto *bar = new QHBoxLayout;
    bar->addStretch();
    for (auto *button : buttons)
        bar->addWidget(button);
    auto *side = scrolling(summaries);
    side->setFixedWidth(Theme::size(270));
    Column{Row{{steps, 1}, side}, bar}.attachTo(this);

    connect(&stay, &ShownStay::replaced, this, [this] {
        for (const auto &page : std::as_const(pages)) {
            page.step->setPageValues();
            if (page.summary)
                page.summary->setPageValues();
        }
    });
    connect(&stay, &ShownStay::changed, this, [this] {
        for (const auto &page : std::as_const(pages))
            if (page.summary)
                page.summary->setPageValues();
    });
}

void StayScreen::dealWithData(const QVariant &data)
{
    bool unsaved = false;
    auto record = *stay;
    if (!data.isValid()) {
        record = newRecord();
    } else if (data.metaType() == QMetaType::fromType<TrayData>()) {
        const auto item = data.value<TrayData>();
        record = toRecord<FMasterDto>(item.data);
        record.selectedStepName = item.currentStep;
        unsaved = !item.isSaved && !record.isNew();
    } else {
        record = toRecord<FMasterDto>(data);
    }
    MivoUtil::translatePageValues(record);
    stay.replace(record, unsaved);
    kind.shared = stay.shared();
}

void StayScreen::opened()
{
    kind.shared = stay.shared();
    saveBtn->setEnabled(true);
    setPageStatus();
    openSteps();
    steps->setSelected(firstStep());
    if (!stay->isNew())
        park();
}

void StayScreen::openSteps()
{
    // A parked one goes back to where it was left.
    const auto reached = [this](const Page &page) { return page.step->stepName == stay->selectedStepName; };
    const auto last = std::find_if(pages.begin(), pages.end(), reached);
    const auto open = last == pages.end() ? 0 : last - pages.begin();
    for (qsizetype i = 0; i < pages.size(); ++i)
        steps->setEnabled(pages[i].step->stepName, !stay->isNew() || i <= open);
}

void StayScreen::closed()
{
    fetch.forget();
    park();
    kind.shared = nullptr;
}

void StayScreen::park()
{
    getStepValues();
    const bool changed = stay.isChanged();
    // Who only looked at an empty form leaves nothing behind.
    if (StayDesk::isReadOnly(*stay) || (stay->isNew() && !changed && !stay->isTray))
        return;
    stay->isTray = true;
    stay->selectedStepName = steps->selectedStepName();
    TrayData item;
    item.id = trayId(*stay);
    item.data = QVariant::fromValue(*stay);
    item.currentStep = stay->selectedStepName;
    item.label = trayLabel(*stay);
    item.isResrv = kind.isResrv;
    item.isSaved = !stay->isNew() && !changed;
    TrayManager::getInstance().addTray(item);
}

QVariant StayScreen::returnHistroyData()
{
    park();
    const auto &items = TrayManager::getInstance().trayStack();
    const auto parked =
        std::find_if(items.begin(), items.end(), [&](const TrayData &item) { return item.id == trayId(*stay); });
    return parked == items.end() ? QVariant::fromValue(*stay) : QVariant::fromValue(*parked);
}

void StayScreen::refresh()
{
    saveBtn->setEnabled(true);
    park();
    if (!stay->isNew())
        StayDesk::load(stay->masterBase.id, stay->isHistory(),
                       {whileOpen(), fetch([this](const std::optional<FMasterDto> &record) {
                            if (record)
                                show(*record);
                        })});
}

void StayScreen::show(FMasterDto record)
{
    MivoUtil::translatePageValues(record);
    stay.replace(record);
    kind.shared = stay.shared();
    setPageStatus();
    openSteps();
    steps->setSelected(firstStep());
}

void StayScreen::getStepValues()
{
    // What is only shown stays as it was received.
    if (StayDesk::isReadOnly(*stay))
        return;
    for (const auto &page : std::as_const(pages))
        page.step->getPageValues();
}

void StayScreen::setPageStatus() { saveBtn->setVisible(!StayDesk::isReadOnly(*stay)); }

void StayScreen::close()
{
    const auto leave = [this] { container()->pop(); };
    if (StayDesk::isReadOnly(*stay))
        return leave();
    getStepValues();
    if (!stay.isChanged())
        return leave();
    TheAlert::show(Language::text("content_modify_not_save"), Language::infoAlert(),
                   TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr,
                   {whileOpen(),
                    [this, leave](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            save();
                        else if (pressed == TheAlert::NO)
                            leave();
                    }},
                   {.defaultButtonFlag = TheAlert::YES,
                    .cancelLabel = Language::text("cancelLabel"),
                    .yesLabel = Language::text("save"),
                    .noLabel = Language::text("close_label")});
}
