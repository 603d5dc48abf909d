/*
 * Archives texts, fonts and element trees with one path for both directions, so a load asks for
 * the same things in the order a save wrote them. An element goes as raw data, then modifiers,
 * body kind and a flag for extras. The body and the extras follow, and children come back through
 * the same method.
 */
#include "platform/dgn/base/archive.h"

#include "platform/dgn/element/bodies.h"
#include "platform/dgn/tables/fonts.h"

namespace {

// Whoever walks an element's children recurses; no design nests nearly as deep.
constexpr int kDeepestNesting = 128;

constexpr std::size_t kPieceBytes = std::size_t{1} << 18;

}  // namespace

void DgnArchive::field(std::string& text) {
  text.resize(count(text.size()));
  raw(text.data(), text.size());
}

void DgnArchive::field(KyString& text) {
  std::string bytes = isLoading() ? std::string() : text.toUtf8();
  field(bytes);
  if (isLoading()) text = KyString::fromUtf8(bytes);
}

void DgnArchive::field(const DgnFont*& font) {
  KyString name = font ? font->GetName() : KyString();
  field(name);
  if (isLoading()) font = DgnFontManager::FindSystemFont(name);
}

void DgnArchive::field(ElementRefPtr& element) {
  if (isLoading()) {
    element = new ElementRefBase;
    element->model = m_model;
  }
  // Saving checks this too, so a tree too deep to load already fails when it is written.
  if (m_depth == kDeepestNesting) return fail();
  raw(&element->data, sizeof element->data);
  DgnBodyKind kind = element->body ? element->body->kind() : DgnBodyKind::None;
  bool hasExtras = element->extras != nullptr;
  (*this)(element->lineStyleModifiers, kind, hasExtras);

  if (isLoading()) element->body = makeDgnBody(kind);
  if (element->body) {
    element->body->archive(*this);
  } else if (kind != DgnBodyKind::None) {
    fail();
  }
  if (hasExtras) {
    ++m_depth;
    field(element->ensureExtras());
    --m_depth;
  }
  // Children pass here as well, so one large element can leave in several pieces.
  if (m_takeOut && m_out->size() >= kPieceBytes) (*m_takeOut)(*m_out);
}
