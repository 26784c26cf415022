#pragma once

#include <QCheckBox>

// A box that stands for several others: a press never leaves it half checked.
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
    // Other texts than the three change nothing.
    void setValue(const QString &value);

Q_SIGNALS:
    void valueChanged(const QString &value);

protected:
    void nextCheckState() override { setCheckState(checkState() == Qt::Checked ? Qt::Unchecked : Qt::Checked); }
};

// A box for a yes/no text of a record. The text stays as it was set until the user presses the box.
class CheckBoxX : public QCheckBox
{
    Q_OBJECT
    Q_PROPERTY(QString value READ value WRITE setValue NOTIFY valueChanged USER true)

public:
    explicit CheckBoxX(const QString &textKey = {}, QWidget *parent = nullptr);

    QString isTrue = QStringLiteral("T");
    QString isFalse = QStringLiteral("F");

    QString value() const { return text; }
    void setValue(const QString &value);

Q_SIGNALS:
    void valueChanged(const QString &value);

private:
    QString text;
};
