#pragma once

#include <QComboBox>

// One of a few fixed values, each shown by a text. A stored one that isn't offered any more stays, too, as long as the
// user chooses no other.
class ChoiceBox : public QComboBox
{
    Q_OBJECT
    Q_PROPERTY(QString value READ value WRITE setValue USER true)

public:
    using Choices = QList<std::pair<QString, QString>>; // the value and the key of its text

    // Those that a text of the language files lists; others where it lists none.
    static Choices fromLanguageList(const char *textKey, const Choices &otherwise);
    // How a value reads; one that isn't offered as it stands.
    static QString text(const Choices &choices, const QString &value);

    explicit ChoiceBox(const Choices &choices, QWidget *parent = nullptr);

    QString value() const { return currentData().toString(); }
    void setValue(const QString &value);

private:
    QString unlistedValue; // isn't offered
};
