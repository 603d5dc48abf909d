// Tolerance frames have no element of their own: they become the lines and texts that they show.
#include "common/drawing/graphics_capture.h"
#include "platform/host/annotation/db_leader.h"
#include "platform/host/annotation/db_text.h"
#include "v7/annotation/text.h"
#include "v7/file/database.h"

namespace {

constexpr std::uint8_t kTextFont = 235;
constexpr std::uint8_t kSymbolFont = 100;
constexpr const wchar_t* kHostSymbolFont = L"gdt";

// The fonts have some of their symbols under other letters.
wchar_t symbolInDesign(wchar_t hostSymbol) {
  // Meant for one pass over the letter of the host. Results are themselves among the cases: u
  // gives b, but a second pass would make that l.
  switch (hostSymbol) {
    case L'i':
      return L'x';
    case L'u':
      return L'b';
    case L'b':
      return L'l';
    case L't':
      return L'q';
    case L'l':
      return L't';
    default:
      return hostSymbol;
  }
}

Status fillText(MsV7Text& element, const KyDbText& text, const KyGiTextStyle& style, bool& handled) {
  if (Status status = element.fromDwgTextWithStyle(text, style, handled); failed(status)) return status;
  element.setFont(kTextFont);
  // Just a single letter in this font counts as a symbol; longer strings keep the text font. The
  // range is computed anew because the contents have changed since the conversion.
  if (style.fileName().equalsNoCase(kHostSymbolFont) && text.textString().length() == 1) {
    element.setFont(kSymbolFont);
    element.convertSpecialCharacters(KyString(1, symbolInDesign(text.textString()[0])));
    element.computeRange();
  }
  return Status::Ok;
}

}  // namespace

// Lets the frame draw itself into a capture and makes a child of each piece that converts. added
// is only ever set to true, so the caller has to start it at false; Ok alone does not tell that
// anything was added.
Status MsV7GrElement::explodeDwgEntity(const KyDbObject* object, bool& added, bool is3D) {
  const KyDbFcf* frame = KyDbFcf::cast(object);
  if (!frame) return Status::MissingObject;
  MsGiWorldDraw capture;
  capture.seedTraitsFromEntity(frame);
  frame->worldDraw(&capture);
  for (const std::unique_ptr<KyDbEntity>& drawn : capture.takeCapturedEntities()) {
    std::unique_ptr<MsV7Element> element = createFromDwgEntity(drawn.get(), is3D);
    if (!element) continue;
    element->setDefinition(currentV7Database());
    MsV7Text* text = MsV7Text::cast(element.get());
    const KyGiTextStyle* style = text ? capture.getCapturedTextStyle(*drawn) : nullptr;
    bool handled = false;
    // The cast takes for granted that a style is captured for KyDbText pieces only.
    const Status status = style ? fillText(*text, static_cast<const KyDbText&>(*drawn), *style, handled)
                                : element->fromDwgEntity(drawn.get(), handled);
    if (failed(status) || !handled) continue;  // the rest of the frame still says something
    addChild(std::move(element));
    added = true;
  }
  return Status::Ok;
}
