#pragma once

#include "platform/drawing/dxf/pen.h"

namespace drawing::dxf {

void drawPolyline(const Records& record, Pen& pen);

/// The edges of a body of flat faces. One that is shown rounded off is only told of.
void drawMesh(const Records& record, Pen& pen);

/// A polyline or a net whose corners are records of their own.
class OldPolyline {
public:
    OldPolyline(const Records& record, const Pen& pen);
    void addCorner(const Records& record);
    void draw();

private:
    void drawNet();
    void drawFace(const Records& record);

    Pen m_pen;
    int m_flags, m_rows, m_columns;
    double m_from, m_to;
    std::vector<Corner> m_corners;
};

}  // namespace drawing::dxf
