#pragma once

#include <QCheckBox>

// A checkbox that selects all items of a list. It is partially checked if only some of them are selected. A click
// selects all or none. For a yes/no field, use CheckBoxX.
class CheckBox : public QCheckBox
{
    Q_OBJECT
    Q_PROPERTY(QString value READ value WRITE setValue NOTIFY valueChanged USER true)

public:
    inline static const QString UNCHECKED = QStringLiteral("unchecked");
    inline static const QString INDETERMINATE = QStringLiteral("indeterminate");
    inline static const QString CHECKED = QStringLiteral("checked");

    explicit CheckBox(const QString &textKey = {}, QWidget *parent = nullptr);
    QString value() const;
    // Accepts only the three constants, and ignores other texts.
    void setValue(const QString &value);

Q_SIGNALS:
    void valueChanged(const QString &value);

protected:
    void nextCheckState() override { setCheckState(checkState() == Qt::Checked ? Qt::Unchecked : Qt::Checked); }
};

// A checkbox for a yes/no field that the record stores as a text, by default "T" or "F". If the record contains another
// text, value() returns that until the user clicks the checkbox.
class CheckBoxX : public QCheckBox
{
    Q_OBJECT
    Q_PROPERTY(QString value READ value WRITE setValue NOTIFY valueChanged USER true)

public:
    explicit CheckBoxX(const QString &textKey = {}, QWidget *parent = nullptr);

    QString isTrue = QStringLiteral("T");  // the value of a checked checkbox
    QString isFalse = QStringLiteral("F"); // the value after the user has unchecked it

    QString value() const { return recordValue; }
    void setValue(const QString &value);

Q_SIGNALS:
    void valueChanged(const QString &value);

private:
    QString recordValue;
};
