// Hands a design model to the host element by element: the host objects made from one element, and what the element
// carries besides its geometry. There is one filer, with at most one session.
#pragma once

#include <optional>

#include "api/database_list.h"
#include "api/filer/filer_session.h"
#include "api/settings/trans_setup.h"
#include "core/session/scopes.h"

class CDgnFiler final : public DgnFiler {
 public:
  // False when the model cannot be read element by element; no session is open then.
  bool initialize(MsModelBase* model, const MsDgnImportOptions& options, KyDbDatabase* drawing);
  void endSession();

  std::uint32_t getLevelCount() override;
  bool getLevel(DgnLevel*& level, std::uint32_t index) override;
  std::uint32_t getTagSetCount() override { return m_session ? m_session->tagSets().getCount() : 0; }
  bool getTagSet(DgnTagSet*& set, std::int32_t index) override;
  double getUnitsRatio() override;  // sub units in a master unit
  bool getUnitLabels(const wchar_t*& master, const wchar_t*& sub) override;
  bool setTranslationOptions(std::int32_t unitsChoice, std::uint8_t keepHostLinearUnits) override;
  bool nextEntities(KyArray<KyDbObjectId>& ids, std::uint32_t& level, HSLAttributes*& attributes) override;
  bool isAvailable() override { return true; }

 private:
  MsDatabaseBase* file() const;

  MsModelBase* m_model = nullptr;
  std::optional<MsHeldItem> m_held;
  // Ended in reverse order: the session needs its settings to the last.
  std::optional<LoadedSetupScope> m_setup;
  std::optional<MsGlobalOriginGuard> m_origin;
  std::unique_ptr<MsFilerSession> m_session;

  CHSLAttributes m_attributes;
  CDgnLevel m_level;
  KyString m_masterLabel;  // handed out last
  KyString m_subLabel;
};
