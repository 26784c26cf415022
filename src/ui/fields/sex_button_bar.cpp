#include "ui/fields/sex_button_bar.h"

#include "base/record.h"
#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "ui/grids/record_model.h"

constexpr int maxSexButtonWidth = 150;
constexpr int firstSexButton = 0;

SexButtonBar::SexButtonBar(QWidget *parent)
    : SingleChoiceButtonBar({} /* setCodeRows() adds the buttons */, maxSexButtonWidth, parent)
{
    connect(Language::instance(), &Language::textsChanged, this, &SexButtonBar::updateTexts);
}

void SexButtonBar::setCodeRows(const QVariantList &newRows)
{
    codeRows = newRows;
    updateTexts();
}

QString SexButtonBar::code() const { return value(codeRows.value(selectedIndex()), "code").toString(); }

void SexButtonBar::setCode(const QString &code)
{
    const auto indexOfCode = [this](const QString &code) {
        const auto matchingRow =
            std::ranges::find_if(codeRows, [&](const QVariant &row) { return value(row, "code").toString() == code; });
        return matchingRow == codeRows.end() ? -1 : int(matchingRow - codeRows.begin());
    };
    // For an unknown code, selects the button of `unknownCodeReplacement`. If the selection didn't change, the bar
    // would show the sex of the previous guest.
    const int foundIndex = indexOfCode(code);
    const int selectedButton = foundIndex < 0 ? indexOfCode(unknownCodeReplacement) : foundIndex;
    setSelectedIndex(allowsNoSelection ? selectedButton : std::max(firstSexButton, selectedButton));
}

void SexButtonBar::updateTexts()
{
    const int selected = allowsNoSelection ? selectedIndex() : std::max(firstSexButton, selectedIndex());
    QStringList names;
    // The code table contains the names only in Chinese and English. For other languages, the names come from the
    // language files.
    constexpr auto unknownSex = "0";
    static const QHash<QString, QString> textKeys{{StaticConst::SEX_MALE, "male"},
                                                  {StaticConst::SEX_FEMALE, "female"},
                                                  {unknownSex, "basic:unknow" /* "Unknown" */}};
    const bool hasTableNames = Language::locale().startsWith("zh") || Language::locale().startsWith("en");
    for (const auto &row : codeRows) {
        const auto textKey = textKeys.value(value(row, "code").toString());
        if (hasTableNames || textKey.isEmpty())
            names.append(localizedValue(row, "descript|descriptEn").toString()); // the Chinese or the English name
        else
            names.append(Language::text(textKey));
    }
    const QSignalBlocker signalBlocker(this);
    setTexts(names);
    setSelectedIndex(selected);
}
