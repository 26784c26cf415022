#include "ui/fields/sex_button_bar.h"

#include "base/record.h"
#include "base/text/language.h"
#include "ui/grids/record_model.h"

SexButtonBar::SexButtonBar(QWidget *parent)
    : ButtonBar({}, 150, parent)
{
    connect(Language::object(), &Language::changed, this, &SexButtonBar::name);
}

void SexButtonBar::setRows(const QVariantList &newRows)
{
    rows = newRows;
    name();
}

QString SexButtonBar::code() const { return value(rows.value(selectedIndex()), "code").toString(); }

void SexButtonBar::setCode(const QString &code)
{
    // What isn't known is never that of the guest shown before.
    int index = 0;
    for (int i = 0; i < rows.size(); ++i)
        if (value(rows[i], "code").toString() == code)
            index = i;
    setSelectedIndex(index);
}

void SexButtonBar::name()
{
    const int selected = std::max(0, selectedIndex());
    QStringList names;
    // The hotel names them in Chinese and English only.
    static const QHash<QString, QString> own{{"1", "male"}, {"2", "female"}, {"0", "basic:unknow"}};
    const bool isOther = !Language::locale().startsWith("zh") && !Language::locale().startsWith("en");
    for (const auto &row : rows) {
        const auto key = own.value(value(row, "code").toString());
        names.append(isOther && !key.isEmpty() ? Language::text(key)
                                               : localValue(row, "descript|descriptEn").toString());
    }
    const QSignalBlocker silent(this);
    setTexts(names);
    setSelectedIndex(selected);
}
