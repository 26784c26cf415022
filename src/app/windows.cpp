#include "app/windows.h"

#include "base/text/language.h"
#include "ui/panels/the_alert.h"

Windows windows;

void sayMissing(const QString &caption)
{
    TheAlert::show(LanguageUtil::getMessage(Language::text("not_there_yet"), Language::text(caption)));
}
