// Multiline styles, and the host's multiline styles that they become and come from.
#pragma once

#include <array>
#include <optional>
#include <unordered_map>

#include "v8/tables/entry_table.h"
#include "v8/tables/mline_records.h"

class DgnFile;
struct MultilineStyle;

struct MsMLineLook {
  enum Cap : std::uint8_t { kStart, kEnd, kJoint };
  static constexpr std::size_t kMaxProfiles = 16;

  double startAngle = 0.0;  // radians
  double endAngle = 0.0;
  std::array<MsMLineSymbology, 3> caps;
  std::vector<MsMLineProfile> profiles;
  bool filled = false;
  std::uint32_t fillColor = 0;

  // Whether a style, with its offsets scaled, draws the same. Weights do not count.
  bool isLike(const MsMLineLook& style, double scale, double angleSlack) const;
};

class MsMLineStyle final : public MsTableEntry {  // its host-side name is its description
 public:
  MsMLineStyle() : MsTableEntry(dgntype::kTableEntry, dgntable::kMLineStyles) {}

  const MsMLineLook& getLook() const { return m_look; }
  void setAngles(double start, double end) { m_look.startAngle = start, m_look.endAngle = end; }
  void setCapShape(const MsMLineSymbology& shape, MsMLineLook::Cap cap);  // its arcs and its line only
  void addProfile(const MsMLineProfile& profile);                         // its offset, line style and colour only
  void setFill(std::uint32_t color) { m_look.filled = true, m_look.fillColor = color; }
  void setActive(bool isActive) { m_isActive = isActive; }  // becomes the file's active one when it is written

  [[nodiscard]] Status readFromDgn(const MultilineStyle& style);
  [[nodiscard]] Status writeToDgn(DgnFile& file);
  // With a legal name that no other has; none for an entry without a name.
  [[nodiscard]] Status toDwgEntity(std::unique_ptr<KyDbObject>& style) override;
  [[nodiscard]] Status finishDwgObject(KyDbObject&) override { return Status::Ok; }
  [[nodiscard]] Status fromDwgEntity(const KyDbObject* style, bool& handled) override;

 private:
  MsMLineLook m_look;
  bool m_isActive = false;
};

class MsMLineStyles final : public MsEntryTable<MsMLineStyle> {
 public:
  // Null, and the style is destroyed, when its name or its translator id is taken.
  MsMLineStyle* addStyle(std::unique_ptr<MsMLineStyle> style);
  MsMLineStyle* findByElementId(std::uint64_t dgnId) const;  // among those that were read from the file
  const KyString& getActiveStyleName() const { return m_activeStyleName; }

  // The styles that were made for multilines which differ from their own, so that the next one alike can share it.
  void appendSummary(MsMLineStyle& style);  // one of this table
  MsMLineStyle* findSummary(const MsMLineLook& look) const;

 private:
  friend class MsMLineStyleHeader;
  std::unordered_map<std::uint64_t, MsMLineStyle*> m_styleOfDgnId;
  std::multimap<std::pair<std::uint64_t, double>, MsMLineStyle*> m_summaries;  // by colours and styles, then offsets
  KyString m_activeStyleName;
};

class MsMLineStyleHeader final : public MsTableHeader {
 public:
  MsMLineStyleHeader() : MsTableHeader(dgntype::kTableHeader, dgntable::kMLineStyles) {}
  [[nodiscard]] Status setContext(MsDatabase& file) override { return m_table.bind(&file, this), Status::Ok; }
  MsMLineStyles& getTable() { return m_table; }

  void loadStyles(DgnFile& file);
  [[nodiscard]] Status saveStyles(DgnFile& file);  // all that can be written; -> the first failure

 private:
  MsMLineStyles m_table;
};
