#include "ui/input/amount_fields.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QKeyEvent>
#include <QLineEdit>

// After this time without a key press, the next key begins a new text.
static constexpr qint64 maxKeyIntervalMs = 1500;

void AmountFields::add(QWidget *field)
{
    fields.insert(field);
    QObject::connect(field, &QObject::destroyed, [this, field] { fields.remove(field); });
}

void AmountFields::invalidateAmount(QWidget *field) const
{
    auto *amount = contains(field) ? qobject_cast<QLineEdit *>(field) : nullptr;
    if (!amount || amount->isReadOnly())
        return;
    const bool willNextDigitBeginNewAmount = amount->text().isEmpty() || amount->hasSelectedText();
    if (willNextDigitBeginNewAmount)
        return;
    constexpr bool selectsText = false;
    amount->end(selectsText);
    amount->insert(" "); // if the user goes on typing for something else, "35 706" isn't a number
}

// Whether the key belongs to a text that the user is typing. Includes keys such as Shift and Backspace.
static bool isTextOrEditingKey(const QKeyEvent &key)
{
    static constexpr int editingKeys[] = {Qt::Key_Shift,  Qt::Key_CapsLock, Qt::Key_Backspace,
                                          Qt::Key_Delete, Qt::Key_Left,     Qt::Key_Right};
    const auto text = key.text();
    return (!text.isEmpty() && text[0].isPrint()) ||
           std::find(std::begin(editingKeys), std::end(editingKeys), key.key()) != std::end(editingKeys);
}

bool AmountFields::handleKeyPress(QObject *field, const QKeyEvent &key)
{
    // Some dialogs forward text that is typed on a button to their first field. It then counts as begun in that field.
    const bool isOnButton = qobject_cast<QAbstractButton *>(field);
    if (!isTextOrEditingKey(key) || isOnButton) {
        beginNewText();
        return false;
    }
    const bool hasUserPaused = !timeSinceLastTextKey.isValid() || timeSinceLastTextKey.elapsed() > maxKeyIntervalMs;
    if (hasUserPaused)
        beginNewText();
    timeSinceLastTextKey.start();
    // In a table, the first key opens a cell editor, which receives the following keys, and Left or Right closes it
    // again. Table and editor count as the same field.
    const auto isEditorInTable = [](QObject *editor, QObject *table) {
        const auto *view = qobject_cast<QAbstractItemView *>(table);
        return view && view->isAncestorOf(static_cast<QWidget *>(editor));
    };
    const bool hasMovedWithinTable =
        isEditorInTable(field, fieldWhereTextBegan) || isEditorInTable(fieldWhereTextBegan, field);
    if (!fieldWhereTextBegan || hasMovedWithinTable)
        fieldWhereTextBegan = field;
    const bool hasBegunInOtherField = fieldWhereTextBegan != field;
    return hasBegunInOtherField && contains(field);
}
