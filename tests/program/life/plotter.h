#pragma once

#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "platform/files/files.h"

/// A program of the site that draws documents on paper.
namespace life::plotter {

inline const QString name = "Plotter", paper = "C:\\Outside\\Paper";

/// It names the drawing that is on its way there.
[[nodiscard]] inline QString script() {
    return glb_strCentralPath + "\\BORDERS\\PLOT.SH";
}

inline void setUp() {
    files::createFolder("C:\\Outside");
    files::write(script(), "cp \"<INFILE>\" \"" + files::native(paper).toUtf8() + "\"\n");
    desktopDb().execute("INSERT INTO [UTILITY] ([NAME],[RUNLINE],[Externalfile]) VALUES (?,?,?)",
                        {name, "sh " + script(), script()});
}

}  // namespace life::plotter
