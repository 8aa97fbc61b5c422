#include "reader/pdf_layers.h"

#include <qpdf/QPDF.hh>

#include "reader/pdf_writing.h"

namespace {

using Object = QPDFObjectHandle;

Object entry(Object dictionary, const char* key) {
    return dictionary.isDictionary() ? dictionary.getKey(key) : Object::newNull();
}

std::vector<Object> all(Object array) {
    return array.isArray() ? array.getArrayAsVector() : std::vector<Object>();
}

/// Whether the layer has changed by it. The library that draws pages asks only what the screen shows.
bool showAsPrinted(Object layer) {
    Object usage = entry(layer, "/Usage"), state = entry(entry(usage, "/Print"), "/PrintState");
    if (!state.isName() || entry(entry(usage, "/View"), "/ViewState").unparse() == state.unparse())
        return false;
    Object view = Object::newDictionary();
    view.replaceKey("/ViewState", state);
    usage.replaceKey("/View", view);
    return true;
}

}  // namespace

QByteArray withLayersOfPrints(const QByteArray& content) {
    QPDF document;
    document.setSuppressWarnings(true);
    document.processMemoryFile("", content.constData(), size_t(content.size()));
    bool isChanged = false;
    Object usual = entry(entry(document.getRoot(), "/OCProperties"), "/D");
    for (Object& event : all(entry(usual, "/AS")))
        if (entry(event, "/Event").isNameAndEquals("/Print"))
            for (Object& layer : all(entry(event, "/OCGs"))) isChanged |= showAsPrinted(layer);
    return isChanged ? written(document) : QByteArray();
}
