// A Qt plugin that controls the real program in journeys. It types, clicks and reads the screen by commands that the
// test sends over a local socket. The program itself has no code for this.
#include <QtGui/QGenericPlugin>
#include <QtNetwork>
#include <QtTest>
#include <QtWidgets>

namespace {

QString removeMnemonic(QString text)
{
    static const QRegularExpression mnemonic("&(?!&)");
    return text.remove(mnemonic);
}

QStringList visibleTextsOf(const QWidget *widget)
{
    if (const auto *label = qobject_cast<const QLabel *>(widget)) {
        // The visible text of a label, without HTML markup.
        const bool isHtml = label->textFormat() == Qt::RichText ||
                            (label->textFormat() == Qt::AutoText && Qt::mightBeRichText(label->text()));
        return {isHtml ? QTextDocumentFragment::fromHtml(label->text()).toPlainText() : label->text()};
    }
    if (const auto *button = qobject_cast<const QAbstractButton *>(widget))
        return {removeMnemonic(button->text()), button->toolTip()};
    if (const auto *field = qobject_cast<const QLineEdit *>(widget))
        return {field->displayText(), field->placeholderText()};
    if (const auto *area = qobject_cast<const QPlainTextEdit *>(widget))
        return {area->toPlainText()};
    if (const auto *list = qobject_cast<const QComboBox *>(widget))
        return {list->currentText()};
    if (widget->inherits("ReportPageWidget"))
        return widget->accessibleDescription().split('\n');
    QStringList texts;
    if (const auto *header = qobject_cast<const QHeaderView *>(widget)) {
        for (int i = 0; header->model() && i < header->count(); ++i)
            if (!header->isSectionHidden(i))
                texts << header->model()->headerData(i, header->orientation()).toString();
        return texts;
    }
    if (const auto *view = qobject_cast<const QAbstractItemView *>(widget); view && view->model())
        for (int row = 0; row < std::min(view->model()->rowCount(view->rootIndex()), 100); ++row)
            for (int column = 0; column < view->model()->columnCount(view->rootIndex()); ++column)
                if (const auto *table = qobject_cast<const QTableView *>(view);
                    !table || !table->isColumnHidden(column))
                    texts << view->model()->index(row, column, view->rootIndex()).data().toString();
    return texts;
}

QList<QWidget *> visibleWidgets()
{
    QList<QWidget *> result;
    for (auto *widget : QApplication::allWidgets())
        if (widget->isVisible() && !widget->visibleRegion().isEmpty())
            result << widget;
    return result;
}

bool isUncovered(QWidget *widget)
{
    const auto *topmostWidget = widget->window()->childAt(widget->mapTo(widget->window(), widget->rect().center()));
    return topmostWidget && (topmostWidget == widget || widget->isAncestorOf(topmostWidget));
}

bool isInFocusedPanel(const QWidget *widget)
{
    const auto *panel = QApplication::focusWidget();
    while (panel && !panel->inherits("Popup"))
        panel = panel->parentWidget();
    return panel && panel->isAncestorOf(widget);
}

// Finds the widget with this text. Widgets in the focused panel come first, then uncovered ones, then buttons. If
// several are equal, the upper left one is returned, because the order of Qt's widget list isn't stable.
QWidget *findWidgetByText(const QString &text)
{
    QWidget *found = nullptr;
    std::tuple<int, int, int> bestPlace;
    for (auto *widget : visibleWidgets()) {
        // A question may have more lines than the text that is searched.
        if (std::ranges::none_of(visibleTextsOf(widget), [&](const QString &visible) {
                return visible == text || visible.startsWith(text + u'\n');
            }))
            continue;
        const int rank =
            4 * isInFocusedPanel(widget) + 2 * isUncovered(widget) + bool(qobject_cast<QAbstractButton *>(widget));
        const auto at = widget->mapToGlobal(QPoint());
        const std::tuple place(rank, -at.y(), -at.x());
        if (!found || place > bestPlace) {
            found = widget;
            bestPlace = place;
        }
    }
    return found;
}

// Runs `press`, which sends a key or a click, and returns whether the event reaches the target. Returns false while the
// program holds back input because it waits for the hotel.
bool sendAndCheckDelivery(QObject *target, QEvent::Type type, const std::function<void()> &press, int timeoutMs = 0)
{
    struct EventRecorder : QObject
    {
        bool eventFilter(QObject *, QEvent *event) override
        {
            hasArrived |= event->type() == type;
            return false;
        }
        QEvent::Type type;
        bool hasArrived = false;
    } presses;
    presses.type = type;
    target->installEventFilter(&presses);
    press();
    return presses.hasArrived || (timeoutMs > 0 && QTest::qWaitFor([&] { return presses.hasArrived; }, timeoutMs));
}

// Whether all earlier keys are processed and the program accepts the next one. To find out, sends a key that has no
// effect.
bool acceptsKeys(QWindow *window)
{
    return sendAndCheckDelivery(window, QEvent::KeyPress, [&] {
        QTest::sendKeyEvent(QTest::Click, window, Qt::Key_unknown, QString(), Qt::NoModifier);
    });
}

// Clicks the widget at the first of the positions that isn't covered by another widget. Returns false if the widget is
// disabled, or if earlier keys are still pending.
bool clickFirstUncoveredPosition(const QPointer<QWidget> &widget, const QList<QPoint> &positions)
{
    // Give a new drop-down list the time that a user needs to read it.
    for (const auto *part = widget.data(); part; part = part->parentWidget())
        if (part->inherits("DropDown")) {
            QTest::qWait(750);
            break;
        }
    if (!widget)
        return false;
    for (auto *parent = widget->parentWidget(); parent; parent = parent->parentWidget())
        if (auto *area = qobject_cast<QScrollArea *>(parent); area && area->widget()->isAncestorOf(widget))
            area->ensureWidgetVisible(widget, 0, 0);
    const auto isPositionUncovered = [widget](QPoint place) {
        const auto *hit = widget->window()->childAt(widget->mapTo(widget->window(), place));
        return hit && (hit == widget || widget->isAncestorOf(hit) ||
                       (widget->testAttribute(Qt::WA_TransparentForMouseEvents) && hit->isAncestorOf(widget)));
    };
    const auto clickPosition = std::find_if(positions.begin(), positions.end(), isPositionUncovered);
    if (clickPosition == positions.end() || !widget->isEnabled())
        return false;
    auto *window = widget->window()->windowHandle();
    // If earlier keys are still pending, the click would have to wait for them. The test would take it for lost and
    // click again.
    if (window->type() != Qt::Tool && !acceptsKeys(window))
        return false;
    const auto at = widget->mapTo(widget->window(), *clickPosition);
    auto *target = widget->window()->childAt(at);
    const auto press = [&] { QTest::mouseClick(window, Qt::LeftButton, {}, at); };
    // While a screen is opening, the program delivers the click later.
    return target && sendAndCheckDelivery(target, QEvent::MouseButtonPress, press, 2000);
}

// Returns the caption of the field that has the focus: its accessible name, or the text to its left.
QString focusedFieldCaption()
{
    const auto *field = QApplication::focusWidget();
    if (!field)
        return {};
    // In a table, the captions are above the fields. Such a field has its caption as its accessible name.
    for (const QWidget *named : {field, static_cast<const QWidget *>(field->parentWidget())})
        if (named && !named->accessibleName().isEmpty())
            return named->accessibleName();
    const auto at = field->mapToGlobal(QPoint(0, field->height() / 2));
    QString caption;
    int nearestDistance = 400;
    for (auto *widget : visibleWidgets())
        // A temporary error message of another field may be nearer.
        if (auto *label = qobject_cast<QLabel *>(widget); label && label->property("styleClass") != "errorTip") {
            const QRect labelArea(label->mapToGlobal(QPoint()), label->size());
            if (labelArea.top() <= at.y() && labelArea.bottom() >= at.y() && labelArea.right() <= at.x() &&
                at.x() - labelArea.right() < nearestDistance) {
                nearestDistance = at.x() - labelArea.right();
                caption = label->text();
            }
        }
    return caption;
}

bool drawSignature()
{
    for (auto *widget : visibleWidgets())
        if (widget->inherits("SignatureField")) {
            auto *window = widget->window()->windowHandle();
            const auto strokePoint = [widget](int step) {
                const auto x = widget->width() * (step + 2) / 24, y = widget->height() * (step % 4 < 2 ? 2 : 4) / 6;
                return widget->mapTo(widget->window(), QPoint(x, y));
            };
            QTest::mousePress(window, Qt::LeftButton, {}, strokePoint(0));
            for (int step = 1; step < 20; ++step)
                QTest::mouseMove(window, strokePoint(step));
            QTest::mouseRelease(window, Qt::LeftButton, {}, strokePoint(19));
            return true;
        }
    return false;
}

// Waits until the program accepts keys after it has shown something new, such as a question, an error or an amount. A
// user needs about this time to read it.
void waitUntilKeysAreAccepted(QWindow *window)
{
    for (int i = 0; i < 12 && !acceptsKeys(window); ++i)
        QTest::qWait(50);
}

bool hasPendingReplies()
{
    const auto replies = qApp->findChildren<QNetworkReply *>();
    return std::any_of(replies.begin(), replies.end(), [](const auto *reply) { return reply->isRunning(); });
}

// Executes a command of the test and returns its result. `argument` is the text, the keys or the file.
// - "click", "type" and "key" act like a user, and "sign" draws a signature.
// - "shows" returns whether a text is visible, "texts" all visible texts, and "field" the caption of the focused field.
// - "ready" returns whether the program accepts keys.
// - "waits" returns whether replies are pending. It returns false if the test hasn't checked the screen since it typed.
// - "picture" saves a screenshot of the program, and "guestPicture" one of the guest's screen.
QJsonValue executeUiCommand(const QString &command, const QString &argument)
{
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest); // gives new widgets their position and size
    static bool hasLooked = false;
    if (command == "waits")
        return hasLooked && hasPendingReplies();
    hasLooked |= command != "type" && command != "key" && command != "ready";
    auto *window = QGuiApplication::focusWindow();
    // If the program's window has lost the keyboard focus, for example to the guest's screen, it gets the focus back.
    // On a real desktop, the guest's screen never has the focus.
    if (!window || window->type() == Qt::Tool)
        for (auto *widget : QApplication::topLevelWidgets())
            if (widget->isVisible() && widget->windowType() == Qt::Window) {
                widget->activateWindow();
                window = widget->windowHandle();
            }
    if (command == "texts") {
        QJsonArray all;
        for (auto *widget : visibleWidgets())
            for (const auto &text : visibleTextsOf(widget))
                if (!text.trimmed().isEmpty())
                    all << text;
        return all;
    }
    if (command == "field")
        return focusedFieldCaption();
    if (command == "shows")
        return findWidgetByText(argument) != nullptr;
    if (command == "picture")
        return !QApplication::topLevelWidgets().isEmpty() && window &&
               QWidget::find(window->winId())->grab().save(argument);
    if (command == "sign")
        return drawSignature();
    // The second screen, which faces the guest.
    if (command == "guestPicture") {
        for (auto *widget : QApplication::topLevelWidgets())
            if (widget->isVisible() && widget->windowType() == Qt::Tool)
                return widget->grab().save(argument);
        return false;
    }
    if (command == "click") {
        auto *widget = findWidgetByText(argument);
        if (widget)
            if (auto *view = qobject_cast<QAbstractItemView *>(widget); view && !qobject_cast<QHeaderView *>(widget)) {
                QModelIndexList hits;
                for (int column = 0; hits.isEmpty() && column < view->model()->columnCount(); ++column)
                    hits = view->model()->match(view->model()->index(0, column), Qt::DisplayRole, argument, 1,
                                                Qt::MatchExactly | Qt::MatchWrap);
                if (hits.isEmpty())
                    return false;
                view->scrollTo(hits.first());
                return clickFirstUncoveredPosition(view->viewport(), {view->visualRect(hits.first()).center()});
            }
        if (auto *header = qobject_cast<QHeaderView *>(widget)) {
            int section = 0;
            while (header->isSectionHidden(section) ||
                   header->model()->headerData(section, header->orientation()).toString() != argument)
                ++section;
            const int middle = header->sectionViewportPosition(section) + header->sectionSize(section) / 2;
            return clickFirstUncoveredPosition(header->viewport(), {header->orientation() == Qt::Horizontal
                                                                        ? QPoint(middle, header->height() / 2)
                                                                        : QPoint(header->width() / 2, middle)});
        }
        if (!widget)
            return false;
        // A drop-down list may cover one end of a button.
        const auto area = widget->rect();
        const QPoint aside(area.width() * 2 / 5, 0);
        return clickFirstUncoveredPosition(widget, {area.center(), area.center() + aside, area.center() - aside});
    }
    if (!window || window->type() == Qt::Tool)
        return false;
    if (command == "ready")
        return acceptsKeys(window);
    if (std::exchange(hasLooked, false))
        waitUntilKeysAreAccepted(window);
    if (command == "type") {
        for (const auto letter : argument) // date fields handle digits by their key codes
            QTest::sendKeyEvent(QTest::Click, window, letter.isDigit() ? Qt::Key(letter.unicode()) : Qt::Key_unknown,
                                letter, Qt::NoModifier);
    } else if (command == "key") {
        const QKeyCombination keys = QKeySequence(argument)[0];
        QTest::keyClick(window, keys.key(), keys.keyboardModifiers());
    }
    return true;
}

class UiDriver : public QObject
{
public:
    UiDriver()
    {
        server.listen(qEnvironmentVariable("MIVO_JOURNEY"));
        connect(&server, &QLocalServer::newConnection, this, [this] {
            auto *socket = server.nextPendingConnection();
            connect(socket, &QLocalSocket::readyRead, socket, [socket] {
                while (socket->canReadLine()) {
                    const auto command = QJsonDocument::fromJson(socket->readLine()).array();
                    const auto result = executeUiCommand(command[0].toString(), command[1].toString());
                    socket->write(QJsonDocument(QJsonArray{result}).toJson(QJsonDocument::Compact) + '\n');
                }
            });
        });
    }

private:
    QLocalServer server;
};

class UiDriverPlugin : public QGenericPlugin
{
    Q_OBJECT
    Q_PLUGIN_METADATA(IID "org.qt-project.Qt.QGenericPluginFactoryInterface" FILE "hand.json")

public:
    QObject *create(const QString &, const QString &) override { return new UiDriver; }
};

} // namespace

#include "ui_driver.moc"
