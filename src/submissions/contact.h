#pragma once

#include <QString>

/// A person behind a submission. The address is in the parts of BS 7666.
struct clsContact {
    QString title, ForeName, SurName, EmailAddress;
    QString SAON;  ///< a flat or unit within a building
    QString PAON;  ///< the building's name or number
    QString StreetDescription, Town, Locality, County, PostTown, PostCode;
    QString PreferredContactMedium;
    QString Tel_InternationalCode, Tel_NationalTelCode, Tel_LocalTelNo, Tel_ExtensionNo;

    /// Such as "Mr.John Smith".
    [[nodiscard]] QString Name() const {
        return title + (title.isEmpty() ? "" : ".") + ForeName + (ForeName.isEmpty() ? "" : " ") + SurName;
    }

    [[nodiscard]] QString Telephone() const {
        const QString number = Tel_InternationalCode + Tel_NationalTelCode + Tel_LocalTelNo;
        return Tel_ExtensionNo.isEmpty() ? number : number + " Ext." + Tel_ExtensionNo;
    }
};
