#include "reader/pdf_remarks.h"

#include <QLineF>
#include <QPolygonF>

namespace {

using Object = QPDFObjectHandle;

QPolygonF pointsOf(Object numbers) {
    QPolygonF points;
    for (int n = 0; numbers.isArray() && n + 1 < numbers.getArrayNItems(); n += 2) {
        Object across = numbers.getArrayItem(n), up = numbers.getArrayItem(n + 1);
        if (!across.isNumber() || !up.isNumber()) return {};
        points.append({across.getNumericValue(), up.getNumericValue()});
    }
    return points;
}

Object numbersOf(const QPolygonF& points) {
    Object numbers = Object::newArray();
    for (const QPointF& point : points) {
        numbers.appendItem(Object::newReal(point.x()));
        numbers.appendItem(Object::newReal(point.y()));
    }
    return numbers;
}

bool isArrow(Object end) {
    return end.isName() && end.getName().ends_with("Arrow");
}

QPolygonF arrowhead(const QPointF& tip, const QPointF& from) {
    constexpr double side = 9, opening = 30;
    QLineF one(tip, from), other(tip, from);
    one.setLength(side);
    other.setLength(side);
    one.setAngle(one.angle() + opening);
    other.setAngle(other.angle() - opening);
    return {one.p2(), tip, other.p2()};
}

}  // namespace

bool becomesStrokes(Object remark) {
    const bool isNote = remark.getKey("/Subtype").isNameAndEquals("/FreeText");
    QPolygonF line = pointsOf(remark.getKey("/L"));
    if (line.isEmpty()) line = pointsOf(remark.getKey(isNote ? "/CL" : "/Vertices"));
    if (line.size() < 2) return false;
    if (remark.getKey("/Subtype").isNameAndEquals("/Polygon")) line.append(line.first());

    QList<QPolygonF> strokes{line};
    Object ends = remark.getKey("/LE");
    const bool both = ends.isArray() && ends.getArrayNItems() == 2;
    if (isArrow(both ? ends.getArrayItem(0) : ends)) strokes.append(arrowhead(line[0], line[1]));
    if (both && isArrow(ends.getArrayItem(1))) strokes.append(arrowhead(line.last(), line[line.size() - 2]));

    Object list = Object::newArray();
    QRectF place;
    for (const QPolygonF& stroke : strokes) {
        list.appendItem(numbersOf(stroke));
        place |= stroke.boundingRect().adjusted(-1, -1, 1, 1);
    }
    remark.replaceKey("/Subtype", Object::newName("/Ink"));
    remark.replaceKey("/InkList", list);
    remark.replaceKey("/Rect", numbersOf({place.topLeft(), place.bottomRight()}));
    if (isNote) remark.removeKey("/C");  // that of the paper below its text
    return true;
}
