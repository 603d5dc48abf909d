// Texts and text nodes as elements, the text parts of any element, and a text drawn character by character.
#pragma once

#include "platform/dgn/element/handler.h"
#include "platform/dgn/text/text_block.h"

struct DgnTextPartId {
  std::uint32_t segment = 0;  // of a dimension; the one part of other elements has 0
};

struct ITextQuery : IHandlerInterface {
  static std::vector<DgnTextPartId> GetTextPartIds(const ElementHandle& handle);
  static std::shared_ptr<TextBlock> GetTextPart(const ElementHandle& handle, DgnTextPartId id);  // a copy, or null
};

struct ITextEdit : ITextQuery {
  [[nodiscard]] static DgnLibraryStatus ReplaceTextPart(EditElementHandle& handle, DgnTextPartId id,
                                                        const TextBlock& block);
};

struct TextHandlerBase : DisplayHandler, ITextEdit {
  // A text (17) for one run without a line-spacing type, else a text node (7), in the block's model and dimension.
  static DgnLibraryStatus CreateElement(EditElementHandle& out, const TextBlock& block);
};

struct TextStringProperties : RunProperties {
  static TextStringProperties Create(const DgnFont& font, const DgnFont* bigFont, double width, double height);
  DGN_PROPERTY(bool, Is3d, SetIs3d, is3d)
  DGN_PROPERTY(bool, IsVertical, SetIsVertical, vertical)
  DGN_PROPERTY(bool, IsBackwards, SetIsBackwards, backwards)
  DGN_PROPERTY(bool, IsUpsideDown, SetIsUpsideDown, upsideDown)
  DGN_PROPERTY(std::uint32_t, GetJustification, SetJustification, justification)
  DGN_PROPERTY(std::uint32_t, GetStackedFractionType, SetStackedFractionType, fractionType)
  DGN_FIELDS(static_cast<RunProperties&>(*this), is3d, vertical, backwards, upsideDown, justification, fractionType)
};

struct TextString {
  static TextString Create(const KyString& text, const KyGePoint3d& origin, const rotMatrix& rotation,
                           const TextStringProperties& properties) {
    return {text, origin, rotation, properties};
  }
  const KyString& GetString() const { return text; }
  const KyGePoint3d& ComputeUserOrigin() const { return origin; }
  const rotMatrix& GetRotMatrix() const { return rotation; }
  const TextStringProperties& GetProperties() const { return properties; }

  KyString text;
  KyGePoint3d origin;
  rotMatrix rotation;
  TextStringProperties properties;
  DGN_FIELDS(text, origin, rotation, properties)
};

class IElementGraphicsProcessor {
 public:
  virtual ~IElementGraphicsProcessor() = default;
  virtual DgnLibraryStatus ProcessTextString(const TextString& text) = 0;  // Refused: declined
};

struct ElementGraphicsOutput {
  // Draws only texts: each character by itself, along the x axis of the block.
  static void Process(const ElementHandle& handle, IElementGraphicsProcessor& processor);
};
