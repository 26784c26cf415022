#include "screens/login/login_window_page.h"

#include "hotel/shared/constants.h"
#include "local/language_util.h"
#include "local/store/key_value_store.h"
#include "ui/forms/layout.h"
#include "ui/input/shortcut.h"
#include "ui/theme/texts.h"
#include "ui/theme/theme.h"

#include <QComboBox>
#include <QFocusEvent>

namespace {

class LanguagePicker : public QComboBox
{
public:
    bool wasFocusedByMouse = false; // stays the same while the list is open or another window is active

protected:
    void focusInEvent(QFocusEvent *event) override
    {
        const auto reason = event->reason();
        const bool isFocusReturning = reason == Qt::PopupFocusReason || reason == Qt::ActiveWindowFocusReason;
        if (!isFocusReturning)
            wasFocusedByMouse = reason == Qt::MouseFocusReason;
        QComboBox::focusInEvent(event);
    }
};

} // namespace

QComboBox *createLanguagePicker()
{
    auto *picker = new LanguagePicker;
    setStyleClass(picker, "flat");
    for (const auto &locale : LanguageUtil::getLocales())
        picker->addItem(locale.label, locale.code);
    callNowAndOnLanguageChange(picker, [picker] { picker->setCurrentIndex(picker->findData(Language::locale())); });
    QObject::connect(picker, &QComboBox::activated, picker, [picker] {
        EncryptedLocalStoreUtil::fetchAllCodeTablesAtNextSync(); // at the next login, not only the changed ones
        LanguageUtil::changeLocale(picker->currentData().toString());
        // After a mouse click, the focus returns to the form. With the keyboard, it stays here, because the
        // next arrow key may select another language.
        if (!picker->wasFocusedByMouse)
            return;
        if (auto *field = findNextInputField(picker->parentWidget(), picker))
            field->setFocus();
    });
    return picker;
}

QPushButton *LoginWindowPage::createBackButton(const QString &textKey)
{
    auto *button = createPushButton(textKey, this, [this] { Q_EMIT pageRequested(StaticConst::BACK_LOGIN_MAIN); });
    bindShortcut(button, Qt::Key_Escape);
    return button;
}
