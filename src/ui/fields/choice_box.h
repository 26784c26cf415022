#pragma once

#include <QComboBox>

// A combo box with a few fixed values, each shown as a text. If the record contains a value that isn't one of them,
// such as an outdated one, it is added to the list, so that saving the record doesn't change it.
class ChoiceBox : public QComboBox
{
    Q_OBJECT
    Q_PROPERTY(QString value READ value WRITE setValue USER true)

public:
    using Choices = QList<std::pair<QString, QString>>; // each value with the language key of its text

    // Returns the choices that the language files define for this text key. If there are none, returns `fallback`.
    static Choices choicesFromLanguageFile(const char *textKey, const Choices &fallback);
    // Returns the text that is shown for a value. If it isn't one of the choices, returns the value itself.
    static QString text(const Choices &choices, const QString &value);

    explicit ChoiceBox(const Choices &choices, QWidget *parent = nullptr);

    QString value() const { return currentData().toString(); }
    void setValue(const QString &value);

private:
    QString unlistedValue; // the record's value, if it isn't one of the choices
};
