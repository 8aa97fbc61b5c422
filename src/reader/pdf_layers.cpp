#include "reader/pdf_layers.h"

#include <algorithm>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFAnnotationObjectHelper.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>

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

bool isShown(Object layer, Object usual) {
    Object state = entry(entry(entry(layer, "/Usage"), "/View"), "/ViewState");
    if (state.isName()) return !state.isNameAndEquals("/OFF");
    const auto isIn = [&](const char* list) {
        return std::ranges::any_of(all(entry(usual, list)),
                                   [&](Object one) { return one.getObjGen() == layer.getObjGen(); });
    };
    return !isIn("/OFF") && (isIn("/ON") || !entry(usual, "/BaseState").isNameAndEquals("/OFF"));
}

}  // namespace

bool isOnlyPrinted(int flags) {
    return (flags & (an_hidden | an_no_view | an_print)) == (an_no_view | an_print);
}

bool isOnHiddenLayer(Object remark, Object document) {
    Object layer = remark.getKey("/OC"), usual = entry(entry(document, "/OCProperties"), "/D");
    if (!layer.isDictionary()) return false;
    if (!layer.getKey("/Type").isNameAndEquals("/OCMD")) return !isShown(layer, usual);
    Object named = layer.getKey("/OCGs"), rule = layer.getKey("/P");
    const std::vector<Object> several = named.isDictionary() ? std::vector{named} : all(named);
    const auto on = std::ranges::count_if(several, [&](Object one) { return isShown(one, usual); }),
               off = std::ssize(several) - on;
    return rule.isNameAndEquals("/AllOn")    ? off > 0
           : rule.isNameAndEquals("/AllOff") ? on > 0
           : rule.isNameAndEquals("/AnyOff") ? on > 0 && off == 0
                                             : off > 0 && on == 0;
}

QByteArray withLayersOfPrints(const QByteArray& content) {
    QPDF document;
    document.setSuppressWarnings(true);
    document.processMemoryFile("", content.constData(), size_t(content.size()));
    bool isChanged = false;
    Object usual = entry(entry(document.getRoot(), "/OCProperties"), "/D");
    for (Object& event : all(entry(usual, "/AS")))
        if (entry(event, "/Event").isNameAndEquals("/Print"))
            for (Object& layer : all(entry(event, "/OCGs"))) isChanged |= showAsPrinted(layer);
    for (QPDFPageObjectHelper& page : QPDFPageDocumentHelper(document).getAllPages())
        for (QPDFAnnotationObjectHelper& one : page.getAnnotations()) {
            const bool isHidden = isOnHiddenLayer(one.getObjectHandle(), document.getRoot());
            if (!isHidden && !isOnlyPrinted(one.getFlags())) continue;
            one.getObjectHandle().replaceKey("/F", Object::newInteger(isHidden ? an_hidden : an_print));
            one.getObjectHandle().replaceKey("/Subtype",
                                             Object::newName("/Stamp"));  // no field would be drawn
            isChanged = true;
        }
    return isChanged ? written(document) : QByteArray();
}
