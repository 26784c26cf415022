#include "app/window_hooks.h"

#include "base/text/language.h"
#include "ui/panels/the_alert.h"

MainWindowHooks mainWindowHooks;

void showMissingFeatureMessage(const QString &caption)
{
    TheAlert::show(LanguageUtil::getMessage(Language::text("not_there_yet"), Language::text(caption)));
}
