#include "screens/home/messages_client.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/message/message.h"
#include "hotel/message/message_centre.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/grids/grid.h"
#include "ui/theme/texts.h"

namespace {

enum PendingOrDonePage { Pending, Done };

// Returns the time when a wake-up call is due. For another message, returns the time when it was written.
QString messageTime(const QVariant &row)
{
    const auto dueTime = value(row, "times").toDateTime();
    const auto creationTime = QDateTime::fromMSecsSinceEpoch(value(row, "timestamp").toLongLong());
    return DateUtils::format(dueTime.isValid() ? dueTime : creationTime, DateUtils::dateAndTimeMask);
}

QString messageStatusText(const QVariant &row)
{
    const auto state = value(row, "timeToLive").toDouble(); // special lifetimes stand for the state of the message
    if (state == AsyncMessage::Undelivered)
        return Language::text("cover_not_label" /* "Not received" */);
    return Language::text(state == AsyncMessage::Done ? "readed" : "un_readed");
}

// Only the hotel's own messages may contain links. Text that users have entered for a guest is shown literally.
QString messageHtml(const QVariant &row)
{
    const auto body = value(row, "body").toString();
    const bool isHotelMessage = row.canConvert<AsyncMessage>();
    return isHotelMessage ? body : body.toHtmlEscaped();
}

} // namespace

MessagesClient::MessagesClient()
    // showMessages() adds the number of messages to these two texts.
    : pendingOrDoneButtons(new SingleChoiceButtonBar({"no_deal" /* "Pending" */, "yes_deal" /* "Handled" */}))
    , messageGrid(new Grid({{.title = "datetime", .width = 150, .text = messageTime},
                            {"header", "title", 130},
                            {"body", "message_body", 480, GridColumn::RichText, {}, messageHtml},
                            {"createUser", "message_from", 90},
                            {.title = "status", .width = 80, .text = messageStatusText}}))
    , doMessageBtn(
          createPushButton("message_mark_done", this,
                           [this] { MessageCentre::getInstance().markMessagesAsDone(messageGrid->selectedItems()); }))
    , btnclear(createPushButton("clear", this, [] { MessageCentre::getInstance().deleteDoneMessages(); }))
    , incompleteWarningLabel(new QLabel)
{
    setRefreshButtonEnabled(true);
    messageGrid->setSelectionMode(QAbstractItemView::ExtendedSelection);
    // The id alone doesn't identify a message, because reminders, guests' messages and colleagues' messages are
    // numbered separately.
    messageGrid->setRowIdentity(
        [](const QVariant &message) { return message.typeName() + valueToText(value(message, "id")); });
    setStyleClass(doMessageBtn, "primary");
    setStyleClass(incompleteWarningLabel, "warning");
    setText(incompleteWarningLabel, "messages_not_all");
    connect(pendingOrDoneButtons, &SingleChoiceButtonBar::changedByUser, this, [this] {
        messageGrid->setRows({}); // deselects the message of the other page, so that the first one gets selected
        showMessages();
    });
    connect(&MessageCentre::getInstance(), &MessageCentre::messagesChanged, this, &MessagesClient::showMessages);
    Column{Row{noMargin, pendingOrDoneButtons, incompleteWarningLabel, stretch, doMessageBtn, btnclear},
           {messageGrid, 1}}
        .attachTo(this);
    callNowAndOnLanguageChange(this, [this] { showMessages(); });
}

void MessagesClient::opened()
{
    messageGrid->setFocus();
    refresh();
}

void MessagesClient::refresh() { MessageCentre::getInstance().fetchMessages(); }

void MessagesClient::showMessages()
{
    const auto &centre = MessageCentre::getInstance();
    const bool isPending = pendingOrDoneButtons->selectedIndex() == Pending;
    const auto setButtonText = [&](PendingOrDonePage page, const char *key, qsizetype count) {
        pendingOrDoneButtons->button(page)->setText(Language::text(key, count));
    };
    setButtonText(Pending, "message_pending", centre.pendingMessages().size());
    setButtonText(Done, "message_done", centre.doneMessages().size());
    // The first row is only selected if no row was selected before. A late reply may remove the selected message just
    // before the user presses the button, and the button must not apply to another message.
    const bool isNothingSelected = !messageGrid->currentIndex().isValid();
    messageGrid->setRows(isPending ? centre.pendingMessages() : centre.doneMessages());
    if (isNothingSelected)
        messageGrid->selectRow(0);
    doMessageBtn->setVisible(isPending);
    btnclear->setHidden(isPending);
    incompleteWarningLabel->setHidden(centre.hasFetchedAllMessageKinds()); // some requests may have failed
}
