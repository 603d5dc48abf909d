/*
 * Converts single entities and elements between a drawing and a V7 file that both live in memory.
 * useFile has to come first, since the other steps work on its file and model. From there
 * exported() turns an entity into an element, reread() sends an element through its written words
 * and back, and importAll() brings it into the model space of the drawing.
 */
#include "tests/support/v7_conversion.h"

#include "core/session/session.h"
#include "v7/file/element_reader.h"
#include "v7/translate/import.h"

V7Conversion::~V7Conversion() {
  // The drawing and the file go first, while the module state that they were used with still
  // stands.
  m_drawing.reset();
  m_file.reset();
  resetModuleState();
}

void V7Conversion::useFile(bool is3D, const KyGePoint3d& globalOrigin) {
  m_file = std::make_unique<MsV7Database>();
  auto header = std::make_unique<MsV7DgnFileHeader>();
  header->setDimension(is3D);
  header->setMasterUnitName(L"m");
  header->setSubUnitName(L"mm");
  // With one unit of resolution per sub unit, a master unit is 1000 units: 2.5 m are stored as
  // 2500.
  header->setSubUnitsPerMaster(1000);
  header->setUorPerSubUnit(1);
  header->setGlobalOrigin(globalOrigin);
  m_file->addElement(std::move(header));
}

// What an export sets up around the conversion of single entities.
struct V7Conversion::Export {
  explicit Export(V7Conversion& test)
      : origin(test.file().getActiveModel()->getSettings()->getGlobalOrigin()),
        context(&source, &test.file(), TransDirection::Export, test.file().getActiveModel()) {
    session.exportOptions.emplace().optionByte = test.keepsLines;
    test.file().getActiveModel()->getSettings()->setGlobalOrigin(origin);  // an empty drawing asks for none
  }
  // Members are initialised in this order: the origin is read before the context can change it,
  // and the session and the source exist before the context that works with them.
  KyGePoint3d origin;
  MsTransSession session{MsTransSession::Kind::Export};
  KyDbDatabase source;
  MsTransContext context;
};

std::unique_ptr<MsV7Element> V7Conversion::exported(const KyDbEntity& entity) {
  std::unique_ptr<MsV7Element> element;
  {
    // Ends with this block, so that its session is gone before fill() sets up another.
    const Export conversion(*this);
    element = MsV7Element::createFromDwgEntity(&entity, m_file->is3D());
  }
  // An element that does not handle the entity is dropped, and the caller gets null.
  return element && fill(*element, entity) ? std::move(element) : nullptr;
}

bool V7Conversion::fill(MsV7Element& element, const KyDbEntity& entity) {
  const Export conversion(*this);
  bool handled = false;
  EXPECT_EQ(element.fromDwgEntity(&entity, handled), Status::Ok);
  return handled;
}

std::unique_ptr<MsV7Element> V7Conversion::reread(MsV7Element& element) { return elementOf(writeWords(element)); }

std::unique_ptr<MsV7Element> V7Conversion::elementOf(const v7words::Words& words) {
  std::vector<std::uint8_t> image = toBytes(words);
  // The word 0xFFFF marks the end of the design after the only element.
  image.insert(image.end(), {0xFF, 0xFF});
  return MsV7ElementReader(image, *m_file, MsV7Database::Load::Everything).readNextElement();
}

const KyDbObjectIdArray& V7Conversion::importAll(MsV7Element& element) {
  // The result is a reference to this member, so a further call replaces what an earlier one
  // returned.
  m_ids = {};
  MsTransContext context(&m_drawing->database, m_file.get(), TransDirection::Import, m_file->getActiveModel());
  const MsGlobalOriginGuard origin(m_file->getActiveModel()->getSettings()->getGlobalOrigin());
  // Symbol names are collected before the element is imported, which may refer to them.
  EXPECT_EQ(m_file->collectDwgSymbolNames(m_drawing->database), Status::Ok);
  KyDbOpened<KyDbBlockTableRecord> space(m_drawing->database.modelSpaceId(), OpenMode::Write);
  EXPECT_EQ(v7::importElement(&element, space.get(), m_file.get(), m_ids), Status::Ok);
  return m_ids;
}
