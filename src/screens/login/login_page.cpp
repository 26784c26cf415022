#include "screens/login/login_page.h"

#include "local/key_value_store.h"
#include "local/language_util.h"
#include "ui/forms/layout.h"
#include "ui/theme/texts.h"
#include "ui/theme/theme.h"

#include <QComboBox>

QComboBox *languagePicker()
{
    auto *picker = new QComboBox;
    setLook(picker, "flat");
    picker->setFocusPolicy(Qt::ClickFocus);
    for (const auto &locale : LanguageUtil::getLocales())
        picker->addItem(locale.label, locale.code);
    followLanguage(picker, [picker] { picker->setCurrentIndex(picker->findData(Language::locale())); });
    QObject::connect(picker, &QComboBox::activated, picker, [picker] {
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::DB_BUILD_FLAG, "true");
        LanguageUtil::changeLocale(picker->currentData().toString());
        // The next key would choose another one.
        if (auto *field = nextField(picker->parentWidget(), picker))
            field->setFocus();
    });
    return picker;
}
