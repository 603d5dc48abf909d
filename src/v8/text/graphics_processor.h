// Text along an element: the library draws it, and each string that it draws becomes a text of the drawing.
#pragma once

#include "platform/dgn/text/text_element.h"
#include "v8/text/text_node.h"

class TextNodeGraphicsProcessor final : public IElementGraphicsProcessor {
 public:
  [[nodiscard]] static Status explodeAlongElement(const MsTextNode& node, MsDwgEntities& entities);

  DgnLibraryStatus ProcessTextString(const TextString& string) override;

 private:
  TextNodeGraphicsProcessor(const MsTextNode& node, DgnFile& file) : m_node(node), m_file(file) {}
  void copySymbology(MsText& text) const { text.takeLooks(m_node); }
  [[nodiscard]] Status convertTexts(MsDwgEntities& entities) const;

  const MsTextNode& m_node;
  DgnFile& m_file;
  std::vector<std::unique_ptr<MsText>> m_texts;  // as they are drawn
};
