#pragma once

#include <QMap>

#include "platform/drawing/dxf/entities.h"
#include "platform/drawing/dxf/sheet.h"

namespace drawing::dxf {

/// A drawing that has been read: its model and the sheets of paper that have something on them.
struct Drawing {
    Shared shared;
    Styles looks;
    Sheet model;
    std::vector<Sheet> papers;
    Omissions omissions;  ///< those that belong to no one page
};

/// Reads a file once from its start to its end. One that is damaged or cut off gives what it still has.
class Reading {
public:
    Reading(const QString& file, const Stop& stop);

    [[nodiscard]] std::unique_ptr<Drawing> read();

private:
    struct Paper {
        std::vector<Viewport> viewports;
        std::vector<quint64> outlines;  ///< of each viewport: the handle of an entity, or 0
        double perInch = 0;
        std::vector<PaperFrame> frames;
        int place = 0;  ///< among the tabs
        bool anyViewport = false;
        Omissions omissions;
    };

    void take();
    void takeTable();
    void takeBlock();
    void takeEntity(int block);
    void takeViewport(int block);
    void takeLayout();
    void takeDictionary();
    void takeClip();
    void settleClips();
    [[nodiscard]] int blockNumber(std::string_view name);
    void takeOrder();
    void assemble();

    const Stop& m_stop;
    Records m_records;
    std::unique_ptr<Drawing> m_drawing = std::make_unique<Drawing>();
    Tables m_tables;
    Entities m_entities;
    std::deque<Block> m_blocks;
    QHash<QByteArray, int> m_blockNumbers, m_blockHandles;
    QMap<int, Paper> m_papers;         ///< by their blocks
    QHash<quint64, quint64> m_owners;  ///< of dictionaries, by their handles
    struct BlockClip {
        quint64 handle, filters;  ///< its own, and that of the dictionary which has it
        std::vector<QPointF> outline;
        Affine toBlock;
    };
    std::vector<BlockClip> m_clips;
    QHash<quint64, quint64> m_holes;  ///< records that tell what is left out of a clip, and the clip
    QHash<quint64, std::vector<QPointF>> m_outlines;  ///< that stand in records of their own
    QHash<int, QHash<quint64, quint64>> m_orders;     ///< of blocks: which entity has whose place
    QByteArray m_section;
    bool m_entitiesEnded = false;
    int m_model, m_activePaper, m_open = -1;
};

}  // namespace drawing::dxf
