#pragma once

#include <QByteArray>
#include <qpdf/QPDFWriter.hh>

/// A PDF document as it has become, for the library that draws it.
[[nodiscard]] inline QByteArray written(QPDF& document) {
    QPDFWriter writer(document);
    writer.setOutputMemory();
    writer.setPreserveEncryption(false);
    writer.setStreamDataMode(qpdf_s_preserve);
    writer.write();
    const auto bytes = writer.getBufferSharedPointer();
    return {reinterpret_cast<const char*>(bytes->getBuffer()), qsizetype(bytes->getSize())};
}
