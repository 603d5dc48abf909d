// Block references with their attributes, tables, arrays of references, and leaders with contents.
#pragma once

#include "platform/host/annotation/db_attribute.h"
#include "platform/host/entities/db_parts.h"

class KyDbFilter;

class KyDbBlockReference : public KyDbEntity {
  KYDB_OBJECT(KyDbBlockReference, KyDbEntity)
  KYDB_PROPERTIES((KyGePoint3d, position, setPosition), (KyDbObjectId, block, setBlock),  // the block may be null
                  (KyGeScale3d, scaleFactors, setScaleFactors), (double, rotation, setRotation, 0.0),
                  (KyDbNormal, normal, setNormal))
  KyDbBlockReference() = default;
  KyDbBlockReference(const KyGePoint3d& position, KyDbObjectId block);

  // Block coordinates to the owner's; the block's origin lands on the position.
  KyGeMatrix3d blockTransform() const;
  // InvalidInput when the matrix is no rotation, scale along the block's axes, mirror and move. The position follows.
  [[nodiscard]] Status setBlockTransform(const KyGeMatrix3d& matrix);

  // On Ok the attribute belongs to the reference; in a drawing it has its id and is still open for write.
  Status appendAttribute(KyDbAttribute* attribute, KyDbObjectId& id);
  Status appendAttribute(KyDbAttribute* attribute);
  // In the order of appending. Opens nothing (see its status) where the attribute was erased; attributes of a reference
  // that is in no drawing have no ids yet and are handed out as they are.
  int numAttributes() const { return m_attributes.length(); }
  KyDbOpened<KyDbAttribute> openAttribute(int index, OpenMode mode) const;
  std::vector<KyDbObjectId> attributeIds() const;  // without erased ones

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;  // the block's entities, moved
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void planeMatrix(KyGeMatrix3d& matrix) const override;
  void visitFields(KyDbFields& fields) override;
  void visitParts(const std::function<void(KyDbPart&)>& visit) override;

 protected:
  // The transforms at which the block stands: one, or one for each cell of an array.
  virtual std::vector<KyGeMatrix3d> placements() const { return {blockTransform()}; }

 private:
  friend class KyDbIndexFilterManager;
  KyDbPartList m_attributes;
  KyDbPartList m_filters;
};

class KyDbTable : public KyDbBlockReference {  // its contents stand in an anonymous block
  KYDB_OBJECT(KyDbTable, KyDbBlockReference)
};

class KyDbMInsertBlock : public KyDbBlockReference {  // spacings run along the insert's own axes
  KYDB_OBJECT(KyDbMInsertBlock, KyDbBlockReference)
  KYDB_ONLY_PROPERTIES((std::uint16_t, rows, setRows, 1), (std::uint16_t, columns, setColumns, 1),
                       (double, rowSpacing, setRowSpacing, 0.0), (double, columnSpacing, setColumnSpacing, 0.0))
  Status transformBy(const KyGeMatrix3d& matrix) override;

 protected:
  std::vector<KyGeMatrix3d> placements() const override;
};

class KyDbDynBlockReference {
 public:
  explicit KyDbDynBlockReference(KyDbObjectId) {}
  bool isDynamicBlock() const { return false; }  // drawings hold no blocks that change their shape
};

// Leader lines that end at a paragraph text or at a block.
class KyDbMLeader : public KyDbEntity {
  KYDB_OBJECT(KyDbMLeader, KyDbEntity)
  KYDB_PROPERTIES((KyDbObjectId, blockContentId, setBlockContentId),  // null: the contents are a text
                  (KyGePoint3d, blockPosition, setBlockPosition))
  int appendLeaderLine(const std::vector<KyGePoint3d>& vertices);  // -> its number, from 0
  int numLeaderLines() const { return static_cast<int>(m_lines.size()); }
  Status getFirstVertex(int leaderLine, KyGePoint3d& point) const;
  const KyDbMText* text() const { return m_text.get(); }
  Status setText(const KyDbMText* text);  // copied
  struct AttributeValue {
    KyDbObjectId definition;
    KyString value;
    void visitFields(KyDbFields& fields);
  };
  const std::vector<AttributeValue>& attributeValues() const { return m_values; }
  Status setAttributeValue(KyDbObjectId definition, const KyString& value);

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 private:
  struct Line {
    std::vector<KyGePoint3d> vertices;
    void visitFields(KyDbFields& fields) { fields.list("vertices", vertices); }
  };
  std::vector<Line> m_lines;
  std::vector<AttributeValue> m_values;
  std::shared_ptr<const KyDbMText> m_text;  // never changed in place
};
