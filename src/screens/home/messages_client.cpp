#include "screens/home/messages_client.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/message/message.h"
#include "hotel/message/message_centre.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/theme/texts.h"

namespace {

enum Page { Pending, Done };

// Returns when a wake-up call is due, or when another message was written.
QString timeOf(const QVariant &row)
{
    const auto due = value(row, "times").toDateTime();
    const auto written = QDateTime::fromMSecsSinceEpoch(value(row, "timestamp").toLongLong());
    return DateUtils::format(due.isValid() ? due : written, "YYYY-MM-DD JJ:NN");
}

QString stateOf(const QVariant &row)
{
    const auto left = value(row, "timeToLive").toDouble();
    return Language::text(left == -1 ? "cover_not_label" : left == 0 ? "readed" : "un_readed");
}

// Only the hotel's own messages may contain links. Text that users have entered for a guest is shown literally.
QString bodyOf(const QVariant &row)
{
    const auto body = value(row, "body").toString();
    return row.canConvert<AsyncMessage>() ? body : body.toHtmlEscaped();
}

} // namespace

MessagesClient::MessagesClient()
    : pages(new ButtonBar({"no_deal", "yes_deal"}))
    , messages(new Grid({{.title = "datetime", .width = 150, .text = timeOf},
                         {"header", "title", 130},
                         {"body", "message_body", 480, GridColumn::Message, {}, bodyOf},
                         {"createUser", "message_from", 90},
                         {.title = "status", .width = 80, .text = stateOf}}))
    , doMessageBtn(pushButton("message_mark_done", this,
                              [this] { MessageCentre::getInstance().markHandled(messages->selectedItems()); }))
    , btnclear(pushButton("clear", this, [] { MessageCentre::getInstance().clear(); }))
    , incompleteWarning(new QLabel)
{
    setRefreshEnable(true);
    messages->setSelectionMode(QAbstractItemView::ExtendedSelection);
    // Reminders, guests' messages and colleagues' messages have separate sequences of ids.
    messages->setIdentity(
        [](const QVariant &message) { return message.typeName() + valueToText(value(message, "id")); });
    setLook(doMessageBtn, "primary");
    setLook(incompleteWarning, "warning");
    setText(incompleteWarning, "messages_not_all");
    connect(pages, &ButtonBar::changed, this, [this] {
        messages->setRows({});
        showMessages();
    });
    connect(&MessageCentre::getInstance(), &MessageCentre::changed, this, &MessagesClient::showMessages);
    Column{Row{noMargin, pages, incompleteWarning, stretch, doMessageBtn, btnclear}, {messages, 1}}.attachTo(this);
    followLanguage(this, [this] { showMessages(); });
}

void MessagesClient::opened()
{
    messages->setFocus();
    refresh();
}

void MessagesClient::refresh() { MessageCentre::getInstance().refresh(); }

void MessagesClient::showMessages()
{
    const auto &centre = MessageCentre::getInstance();
    const bool isPending = pages->selectedIndex() == Pending;
    const auto name = [&](int page, const char *key, qsizetype count) {
        pages->button(page)->setText(LanguageUtil::getMessage(Language::text(key), count));
    };
    name(Pending, "message_pending", centre.pending().size());
    name(Done, "message_done", centre.done().size());
    // A late reply may replace the list just before the user presses the button again. This must not apply to the
    // next message, so a row is only selected if none was before.
    const bool isFresh = !messages->currentIndex().isValid();
    messages->setRows(isPending ? centre.pending() : centre.done());
    if (isFresh)
        messages->selectRow(0);
    doMessageBtn->setVisible(isPending);
    btnclear->setHidden(isPending);
    incompleteWarning->setHidden(centre.isComplete());
}
