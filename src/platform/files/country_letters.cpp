#include "platform/files/country_letters.h"

#include <QLocale>

CountryLetters countryLetters() {
    const QLocale locale = QLocale::system();
    switch (locale.language()) {
        case QLocale::Turkish:
            return {"windows-1254", "IBM857"};
        case QLocale::Polish:
        case QLocale::Czech:
        case QLocale::Slovak:
        case QLocale::Hungarian:
        case QLocale::Croatian:
        case QLocale::Slovenian:
        case QLocale::Romanian:
            return {"windows-1250", "IBM852"};
        case QLocale::Greek:
            return {"windows-1253", "IBM737"};
        case QLocale::Russian:
        case QLocale::Ukrainian:
        case QLocale::Bulgarian:
            return {"windows-1251", "IBM866"};
        case QLocale::Hebrew:
            return {"windows-1255", "IBM862"};
        case QLocale::Japanese:
            return {"Shift_JIS", "Shift_JIS"};
        case QLocale::Korean:
            return {"EUC-KR", "EUC-KR"};
        case QLocale::Chinese:
            return locale.script() == QLocale::TraditionalHanScript ? CountryLetters{"Big5", "Big5"}
                                                                    : CountryLetters{"GBK", "GBK"};
        default:
            // In western Europe, names have page 850, with the letters of page 437 and those that this lacks,
            // such as Ø.
            return {"windows-1252", "IBM850"};
    }
}
