#include "screens/home/unfinished_records_panel.h"

#include "app/commands.h"
#include "app/window/module_area.h"
#include "app/window/tray.h"
#include "base/date_utils.h"
#include "base/text/string_utils.h"
#include "hotel/shared/constants.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/label.h"
#include "ui/tiles/composite_button.h"

#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QScrollArea>
#include <QToolButton>

using namespace StaticConst;

namespace {

const struct
{
    QLatin1String screenToOpen;
    const char *caption, *icon;
} screenButtonDefinitions[] = {
    {CLIENT_MASTER_INFO, "home_all_lists", "list"},
    {CLIENT_PAY, "now_fee_model" /* "Shop sale" */, "cash"},
    {CLIENT_ROOM, "house_status_model", "board"},
    {CLIENT_ROOM_INFO, "house_situation_model" /* "Availability" */, "bed"},
};

class UnfinishedRecordCard : public CompositeButton
{
    Q_OBJECT

public:
    explicit UnfinishedRecordCard(const TrayData &item)
        : CompositeButton("menu")
        , colour(Theme::colour(item.isResrv ? Theme::ReservationItem : Theme::StayItem))
    {
        setAccessibleName(item.label);

        const auto &stay = item.data; // may also be a whole reservation
        const auto createLabel = [](const QString &text) { return new ElidedLabel(text); };
        const auto fieldText = [&](const char *field) { return value(stay, field).toString(); };
        const auto formatDateField = [&](const char *field) { return DateUtils::formatDate(value(stay, field)); };
        const auto phoneNumber = StringUtils::ifEmpty(fieldText("masterGuest.mobile"), fieldText("masterBase.mobile"));
        auto roomText = fieldText("masterBase.rmno");
        if (!roomText.isEmpty())
            roomText += u' ' + fieldText("masterBase.rmtype");
        auto *title = createLabel(item.label);
        auto *unsavedMark = new QLabel(QStringLiteral("*")), *unsavedLabel = new QLabel;
        setStyleClass(title, "title");
        ::setText(unsavedLabel, "tray_guest_notSave");
        setStyleClass(unsavedLabel, "error");
        unsavedMark->setFont(Theme::boldFont(Theme::LargeTitle));
        setStyleClass(unsavedMark, "error");
        auto *roomLine = createLabel(roomText);

        Form details{"tray_guest_name",
                     createLabel(fieldText("masterGuest.name")),
                     "tray_guest_arr",
                     createLabel(formatDateField("masterBase.arr")),
                     lineBreak,
                     "tray_guest_mobile",
                     createLabel(phoneNumber),
                     "tray_guest_dep",
                     createLabel(formatDateField("masterBase.dep"))};
        details->measures.paddingRight = 5; // aligns the columns of all cards
        // The space at the end of the first row is for `discardButton`.
        Column cardContentLayout{
            Row{noMargin, {title, 1}, roomLine, unsavedMark, unsavedLabel, fixedSpace(Theme::IconButton)}, details};
        cardContentLayout->setContentsMargins(Theme::size(2 * Theme::Gap), Theme::size(6), Theme::size(6),
                                              Theme::size(6));
        setContentLayout(cardContentLayout);
        for (auto *unsavedIndicator : {unsavedMark, unsavedLabel})
            unsavedIndicator->setHidden(item.isSaved);
        roomLine->setHidden(item.isResrv); // a reservation can have several rooms

        discardButton = new QToolButton(this);
        discardButton->setIcon(::icon("close"));
        setTip(discardButton, "tray_give_up" /* "Discard" */);
        discardButton->setFocusPolicy(Qt::NoFocus); // the arrow keys move from card to card, skipping this button
        connect(discardButton, &QToolButton::clicked, this, [this, item] {
            const auto removeFromTray = [id = item.id] { TrayManager::getInstance().removeTray(id); };
            if (item.isSaved)
                removeFromTray();
            else
                TheAlert::confirm(Language::text("tray_discard", item.label), {this, removeFromTray});
        });
    }

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() == Qt::Key_Delete)
            discardButton->click();
        else
            CompositeButton::keyPressEvent(event);
    }
    void resizeEvent(QResizeEvent *) override
    {
        discardButton->adjustSize();
        discardButton->move(width() - discardButton->width() - Theme::size(4), Theme::size(4));
    }
    void paintEvent(QPaintEvent *event) override
    {
        CompositeButton::paintEvent(event);
        QPainter painter(this);
        constexpr int border = 2;
        const QRect stripeAtLeftEdge(border, border, Theme::size(6), height() - 2 * border);
        painter.fillRect(stripeAtLeftEdge, colour);
    }

private:
    QColor colour; // tells reservations from guests in the house
    QToolButton *discardButton;
};

} // namespace

UnfinishedRecordsPanel::UnfinishedRecordsPanel(QWidget *owner)
    : CalloutPanel("tray_manager_title", owner)
    , cardLayout(new QVBoxLayout)
    , emptyListLabel(new QLabel)
    , cardArea(new QWidget)
{
    arrowStyle = "top";
    showTopCloseButton(true);
    setText(emptyListLabel, "tray_empty");
    setStyleClass(emptyListLabel, "muted");
    emptyListLabel->setAlignment(Qt::AlignCenter);

    Column{noMargin, emptyListLabel, cardLayout, stretch}.attachTo(cardArea);
    scrollArea = makeScrollArea(cardArea);
    scrollArea->setMinimumWidth(Theme::size(440)); // the buttons below need this width in some languages

    Row buttonRow{noMargin};
    for (const auto &buttonDefinition : screenButtonDefinitions) {
        auto *button = createOpenScreenButton(buttonDefinition.caption, icon(buttonDefinition.icon, Theme::Accent));
        connect(button, &QPushButton::clicked, this, [this, &buttonDefinition] {
            if (openScreenIfPermitted(buttonDefinition.screenToOpen))
                dismiss();
        });
        buttonRow->addWidget(button, 1);
        openScreenButtonsByScreenName.append({buttonDefinition.screenToOpen, button});
    }
    Column{scrollArea, buttonRow}.attachTo(content());
    connect(&TrayManager::getInstance(), &TrayManager::itemsChanged, this, [this] {
        if (openFlag())
            showRecordCards();
    });
}

void UnfinishedRecordsPanel::opened()
{
    for (const auto &[screenKey, button] : std::as_const(openScreenButtonsByScreenName))
        button->setVisible(Views::hasScreen(screenKey));
    showRecordCards();
}

// Focuses the latest record, so that Enter opens it.
void UnfinishedRecordsPanel::setInitialFocus()
{
    if (cardLayout->isEmpty())
        CalloutPanel::setInitialFocus();
    else
        cardLayout->itemAt(0)->widget()->setFocus(Qt::PopupFocusReason);
}

void UnfinishedRecordsPanel::showRecordCards()
{
    const bool hadFocus = cardArea->isAncestorOf(focusWidget());
    // The cards are deleted later, because a click on one of them may have caused this call.
    while (auto *item = cardLayout->takeAt(0)) {
        item->widget()->hide();
        item->widget()->deleteLater();
        delete item;
    }
    const auto &items = TrayManager::getInstance().trayStack();
    for (const auto &item : items) {
        auto *card = new UnfinishedRecordCard(item);
        connect(card, &QPushButton::clicked, this, [this, item] {
            dismiss();
            TrayManager::openItem(item);
        });
        cardLayout->addWidget(card);
        card->show(); // a hidden card can't get the focus
    }
    emptyListLabel->setVisible(items.isEmpty());
    constexpr int maxVisibleCards = 3;
    const int visibleCards = std::min(maxVisibleCards, cardLayout->count());
    int height = (visibleCards - 1) * cardLayout->spacing();
    for (int i = 0; i < visibleCards; ++i)
        height += cardLayout->itemAt(i)->sizeHint().height(); // cards with Chinese names are higher
    scrollArea->setFixedHeight(items.isEmpty() ? Theme::size(60) : height);
    if (hadFocus)
        setInitialFocus();
}

#include "unfinished_records_panel.moc"
