#include "ui/fields/workstation_buttons.h"

#include "local/language_util.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"

#include <QDesktopServices>
#include <QPushButton>
#include <QUrl>

ResetCacheButton::ResetCacheButton(QWidget *parent)
    : QToolButton(parent)
    , resetPanel(new CalloutPanel("reset_cache_label", this))
{
    setIcon(::icon("rebuild"));
    ::setTip(this, "reset_cache_label");
    auto *openFolderButton = new QPushButton;
    setStyleClass(openFolderButton, "link");
    ::setText(openFolderButton, "open_data_folder");
    openFolderButton->setFocusPolicy(Qt::NoFocus); // without focus, Enter presses OK instead of this button
    connect(openFolderButton, &QPushButton::clicked, this,
            [] { QDesktopServices::openUrl(QUrl::fromLocalFile(storageFolder())); });
    Column{"reset_cache_info", // "The next login fetches all code tables again and takes a little longer."
           Row{openFolderButton, stretch}, resetPanel->createOkCancelButtons([this] { confirmAndResetCache(); })}
        .attachTo(resetPanel->content());
    connect(this, &QToolButton::clicked, resetPanel, [this] { resetPanel->openModal(); });
}

void ResetCacheButton::confirmAndResetCache()
{
    const auto resetCacheIfConfirmed = [this](TheAlert::Button pressed) {
        if (pressed != TheAlert::OK)
            return;
        EncryptedLocalStoreUtil::fetchAllCodeTablesAtNextSync(); // the next login fetches them
        resetPanel->close();
        Q_EMIT logoutRequested();
    };
    const auto question = Language::text("return_ture_label"); // "Reset the cache and log out?"
    TheAlert::ask(question, TheAlert::OK | TheAlert::CANCEL, {this, resetCacheIfConfirmed});
}

// A list of languages that looks like a flat button.
SwitchLanguageButton::SwitchLanguageButton(QWidget *parent)
    : QComboBox(parent)
{
    setStyleClass(this, "flat");
    for (const auto &locale : LanguageUtil::getLocales())
        addItem(locale.label, locale.code);
    setCurrentIndex(findData(Language::locale()));
    connect(this, &QComboBox::activated, this, [this] {
        if (currentData() == Language::locale())
            return;
        EncryptedLocalStoreUtil::fetchAllCodeTablesAtNextSync(); // the next login fetches them in the new language
        LanguageUtil::changeLocale(currentData().toString());
    });
}
