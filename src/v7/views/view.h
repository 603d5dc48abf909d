// Saved views of a design, and what its views on the screen share with them: the way between a view block and the view
// of a drawing.
#pragma once

#include <optional>

#include "common/drawing/viewport_layout.h"
#include "v7/element/named_setting.h"
#include "v7/file/file_header.h"

// The switches are those that the file's application settings hold for a view on the screen; saved views have none.
MsViewportSettings viewToSettings(const MsV7ViewBlock& view, std::optional<std::uint16_t> switches, bool is3D);

// How far what a view shows reaches along its direction, from its target towards the viewer.
struct MsV7ShownDepths {
  double low = 0.0;
  double high = 0.0;
};
MsV7ShownDepths depthsOfModel(const MsViewportSettings& view);
void settingsToView(const MsViewportSettings& settings, const MsV7ShownDepths& shown, bool is3D, MsV7ViewBlock& view,
                    std::uint16_t* switches);

class MsV7View final : public MsV7NamedSetting {
 public:
  explicit MsV7View(bool is3D) : MsV7NamedSetting(0x4A01, 0), m_is3D(is3D) {}

  const MsV7LevelMask& getLevels() const { return m_block.levels; }  // that it shows

  [[nodiscard]] Status registerWith(MsV7Database& database) override;
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& object) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject& object) override;

 private:
  void readBody(MsV7FieldReader& reader) override;
  void writeBody(MsV7FieldWriter& writer) override;
  std::uint32_t bodyWords() const override { return 60; }

  bool m_is3D;
  MsV7ViewBlock m_block;
};
