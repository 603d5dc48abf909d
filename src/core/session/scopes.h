// Scope objects around conversions. Each puts back what it changed, on every way out.
#pragma once

#include <memory>

#include "core/session/trans_context.h"

// Makes the named mapping setup current for one direction. An empty name is the standard setup.
class MsMappingScope {
 public:
  MsMappingScope(const KyString& setupName, TransDirection direction);
  ~MsMappingScope();
  MsMappingScope(const MsMappingScope&) = delete;
  MsMappingScope& operator=(const MsMappingScope&) = delete;

 private:
  static void nameMappingSetup(TransDirection direction, const KyString& name);

  bool m_active = false;
  bool m_changed = false;  // another direction or another setup than before
  TransDirection m_savedDirection = TransDirection::Import;
  IDgnMappingSetup* m_savedImport = nullptr;
  IDgnMappingSetup* m_savedExport = nullptr;
  MsMappingCaches m_savedCaches;
};

// Provides a translation setup with default settings when none is current.
class MsTransSetupScope {
 public:
  MsTransSetupScope();
  ~MsTransSetupScope();
  MsTransSetupScope(const MsTransSetupScope&) = delete;
  MsTransSetupScope& operator=(const MsTransSetupScope&) = delete;

 private:
  std::unique_ptr<MsTransSetupBase> m_setup;
};

// Makes a model of the current file active and takes the scales from it.
class MsActiveModelScope {
 public:
  explicit MsActiveModelScope(MsModelBase* model);
  ~MsActiveModelScope();
  MsActiveModelScope(const MsActiveModelScope&) = delete;
  MsActiveModelScope& operator=(const MsActiveModelScope&) = delete;

 private:
  MsTransContext* m_context = nullptr;
  MsModelBase* m_previous = nullptr;
  double m_unitScale = 1.0;
};

class MsImportOptionsGuard {
 public:
  MsImportOptionsGuard(MsDatabaseBase& file, const MsDgnImportOptions& options, std::uint16_t optionWord);
  ~MsImportOptionsGuard();
  MsImportOptionsGuard(const MsImportOptionsGuard&) = delete;
  MsImportOptionsGuard& operator=(const MsImportOptionsGuard&) = delete;

 private:
  MsDatabaseBase& m_file;
  MsDgnImportOptions m_options;
  std::uint16_t m_optionWord;
};

// What is exported while this lives stands in the block of one more reference, or in those of others than before.
class MsBlockScope {
 public:
  explicit MsBlockScope(const KyDbEntity& reference);
  explicit MsBlockScope(MsBlockStack references);
  ~MsBlockScope();
  MsBlockScope(const MsBlockScope&) = delete;
  MsBlockScope& operator=(const MsBlockScope&) = delete;

 private:
  MsTransContext& m_context;
  std::vector<const KyDbEntity*> m_saved;
};

class MsGlobalOriginGuard {
 public:
  explicit MsGlobalOriginGuard(const KyGePoint3d& origin) : m_saved(moduleState().globalOrigin) {
    moduleState().globalOrigin = origin;
  }
  ~MsGlobalOriginGuard() { moduleState().globalOrigin = m_saved; }
  MsGlobalOriginGuard(const MsGlobalOriginGuard&) = delete;
  MsGlobalOriginGuard& operator=(const MsGlobalOriginGuard&) = delete;

 private:
  KyGePoint3d m_saved;
};

// Count the converting calls that run inside each other; the scope keeps the two in pairs.
inline void beginConversion() { ++moduleState().conversionDepth; }
inline void endConversion() { --moduleState().conversionDepth; }

class MsConversionScope {
 public:
  MsConversionScope() { beginConversion(); }
  ~MsConversionScope() { endConversion(); }
  MsConversionScope(const MsConversionScope&) = delete;
  MsConversionScope& operator=(const MsConversionScope&) = delete;
};
