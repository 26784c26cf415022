#include "ui/hands/scanned_codes.h"

#include "ui/hands/refused_keys.h"
#include "ui/panels/popup.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>

static constexpr qint64 betweenScanned = 60;
static constexpr int leastScanned = 10;

// Where a number is counted up and down, its text stands within.
static QLineEdit *textOf(QWidget *field)
{
    auto *counter = qobject_cast<QAbstractSpinBox *>(field);
    return counter ? counter->findChild<QLineEdit *>() : qobject_cast<QLineEdit *>(field);
}

ScannedCodes::ScannedCodes(std::function<void(const QString &code)> whole)
    : whole(std::move(whole))
{
    pause.setSingleShot(true);
    pause.setInterval(int(2 * betweenScanned));
    pause.callOnTimeout([this] { end(); });
}

void ScannedCodes::addField(QLineEdit *field, QWidget *before)
{
    fields.removeIf([](const auto &known) { return !known.first; });
    fields.append({field, before});
}

bool ScannedCodes::belongsTo(const QWidget *field) const
{
    return std::any_of(fields.begin(), fields.end(), [field](const auto &known) {
        return field &&
               (known.first == field || known.second == field || (known.second && known.second->isAncestorOf(field)));
    });
}

bool ScannedCodes::enter(const QString &code) const
{
    for (const auto &[field, before] : fields)
        if (field && field->isVisible() && field->isEnabled() && !Popup::covers(field)) {
            field->setText(code);
            field->setFocus(Qt::OtherFocusReason);
            return true;
        }
    return false;
}

bool ScannedCodes::completes(const QKeyEvent &key)
{
    const auto text = key.text();
    const bool isDigit = text.size() == 1 && text[0].isDigit() && !key.isAutoRepeat();
    const auto at = qint64(key.timestamp());
    if (!isDigit || at - scan.at > betweenScanned)
        end();
    if (!isDigit)
        return false;
    if (scan.digits.isEmpty()) {
        scan.since = RefusedKeys::now();
        scan.field = textOf(QApplication::focusWidget());
        scan.before = scan.field ? scan.field->text() : QString();
    }
    scan.digits += text;
    scan.at = at;
    return scan.digits.size() == leastScanned;
}

bool ScannedCodes::holds()
{
    if (scan.isCode)
        pause.start();
    return scan.isCode;
}

void ScannedCodes::restoreField() const
{
    if (!scan.field || scan.field->text() == scan.before)
        return;
    scan.field->selectAll();
    scan.field->insert(scan.before); // as typed: "38o" is no number that the program shows
}

void ScannedCodes::end()
{
    pause.stop();
    if (const auto ended = std::exchange(scan, {}); ended.isCode)
        whole(ended.digits);
}
