// Attributes of block references and their definitions in blocks: texts with a tag.
#pragma once

#include "platform/host/annotation/db_text.h"

// What attributes and definitions share. A multi-line one holds a paragraph text of its own beside the single line.
class KyDbTaggedText : public KyDbText {
  KYRX_CLASS(KyDbTaggedText, KyDbText)
  KYDB_PROPERTIES((KyString, tag, setTag), (bool, isInvisible, setInvisible, false),
                  (bool, isConstant, setConstant, false), (int, fieldLength, setFieldLength, 0))
  bool isMultiLine() const { return m_paragraph != nullptr; }
  const KyDbMText* multiLineText() const { return m_paragraph.get(); }  // null for a single line
  Status setMultiLineText(const KyDbMText* text);                       // copied; null makes it a single line again

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;
  void visitFields(KyDbFields& fields) override;

 protected:
  std::shared_ptr<const KyDbMText> m_paragraph;  // never changed in place, so copies may share it
};

class KyDbAttributeDefinition : public KyDbTaggedText {  // its string is the default value
  KYDB_OBJECT(KyDbAttributeDefinition, KyDbTaggedText)
  KYDB_ONLY_PROPERTIES((KyString, prompt, setPrompt), (bool, isPreset, setPreset, false),
                       (bool, isVerifiable, setVerifiable, false))
  KyDbAttributeDefinition() = default;
  KyDbAttributeDefinition(const KyGePoint3d& position, const KyString& text, const KyString& tag,
                          const KyString& prompt, KyDbObjectId textStyle = {});
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;  // single-line definitions
};

class KyDbAttribute : public KyDbTaggedText {
  KYDB_OBJECT(KyDbAttribute, KyDbTaggedText)
  KyDbAttribute() = default;
  KyDbAttribute(const KyGePoint3d& position, const KyString& text, const KyString& tag, KyDbObjectId textStyle = {});
  // Tag and text properties, moved by the block's transform. The value stays.
  [[nodiscard]] Status setAttributeFromBlock(const KyDbAttributeDefinition* definition,
                                             const KyGeMatrix3d& blockTransform);
  Status explode(std::vector<std::unique_ptr<KyDbObject>>& parts) const override;  // single-line texts
};
