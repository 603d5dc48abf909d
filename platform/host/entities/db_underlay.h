// Underlays: other files, here design files, that the drawing shows without converting them.
#pragma once

#include "platform/host/entities/db_entity.h"

class KyDbUnderlayItem {  // one model of a loaded file
 public:
  explicit KyDbUnderlayItem(KyString name) : m_name(std::move(name)) {}
  const KyString& name() const { return m_name; }

 private:
  KyString m_name;
};

class KyDbUnderlayDefinition : public KyDbObject {
  KYRX_CLASS(KyDbUnderlayDefinition, KyDbObject)
  KYDB_ONLY_PROPERTIES((KyString, sourceFileName, setSourceFileName), (KyString, itemName, setItemName))
  KyString activeFileName() const;        // the file that the source name leads to, empty when there is none
  Status load(const KyString& password);  // FileNotFound
  void unload() { m_item.reset(); }
  bool isLoaded() const { return m_item != nullptr; }
  const KyDbUnderlayItem* underlayItem() const { return m_item.get(); }  // null until loaded
  // The key of a class's dictionary in the named-objects dictionary.
  static KyString dictionaryKey(const KyRxClass* definitionClass);

 protected:
  virtual bool isFileAccepted(const KyString& path) const = 0;

 private:
  std::shared_ptr<const KyDbUnderlayItem> m_item;
};

class KyDbDgnDefinition : public KyDbUnderlayDefinition {
  KYDB_OBJECT(KyDbDgnDefinition, KyDbUnderlayDefinition)
  KYDB_ONLY_PROPERTIES((bool, useMasterUnits, setUseMasterUnits, true), (bool, showRaster, setShowRaster, true),
                       (int, xrefDepth, setXrefDepth, -1))  // of references shown; negative = unlimited

 protected:
  bool isFileAccepted(const KyString& path) const override;
};

class KyDbUnderlayReference : public KyDbEntity {
  KYRX_CLASS(KyDbUnderlayReference, KyDbEntity)
  KYDB_PROPERTIES((KyDbObjectId, definition, setDefinition), (bool, isOn, setIsOn, true),
                  (bool, isClipped, setIsClipped, false))
  KyGePoint3d position() const { return KyGePoint3d() + m_transform.translationPart(); }
  Status setPosition(const KyGePoint3d& position);
  KyGeScale3d scaleFactors() const;
  [[nodiscard]] Status setScaleFactors(const KyGeScale3d& factors);
  KyGeVector3d normal() const;
  Status setNormal(const KyGeVector3d& normal);
  const KyGeMatrix3d& transform() const { return m_transform; }   // the underlay's own coordinates to the world
  [[nodiscard]] Status setTransform(const KyGeMatrix3d& matrix);  // InvalidInput: no rotation, scale and mirror
  // In the underlay's own coordinates; two points are the corners of a rectangle.
  const KyArray<KyGePoint2d>& clipBoundary() const { return m_clipBoundary; }
  [[nodiscard]] Status setClipBoundary(const KyArray<KyGePoint2d>& points);
  int layerCount(const KyDbUnderlayItem* item) const;  // layers that can be switched by themselves
  bool showsClipFrame() const { return false; }

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;  // NoExtents without a clip boundary
  void planeMatrix(KyGeMatrix3d& matrix) const override { matrix = m_transform; }
  void visitFields(KyDbFields& fields) override;

 private:
  KyGeMatrix3d m_transform;
  KyArray<KyGePoint2d> m_clipBoundary;
};

class KyDbDgnReference : public KyDbUnderlayReference {
  KYDB_OBJECT(KyDbDgnReference, KyDbUnderlayReference)
};
