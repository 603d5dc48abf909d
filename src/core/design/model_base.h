// A model of an open design file, and the file's list of models.
#pragma once

#include <cstdint>

#include "core/design/model_settings_base.h"

class MsDatabaseBase;

class MsModelBase {
 public:
  virtual ~MsModelBase() = default;

  // While a model is in use its file stays open. A host can't give back the uses that the module itself has.
  enum class User : std::uint8_t { Host, Module };
  bool isInUse() const { return m_hostUses + m_moduleUses != 0; }
  void addUse(User user) { ++usesOf(user); }
  bool releaseUse(User user) {  // false: it had none
    if (usesOf(user) == 0) return false;
    --usesOf(user);
    return true;
  }

  virtual MsDatabaseBase* getDatabase() const = 0;
  virtual MsModelSettingsBase* getSettings() = 0;  // may load them; null when that fails
  virtual KyString getName() = 0;
  virtual bool isSheet() = 0;

  // The model's node in the model tree of the running conversion, and the one it has as a reference to itself; -1:
  // none.
  virtual std::int32_t getRefTreeIndex() const = 0;
  virtual void setRefTreeIndex(std::int32_t index) = 0;
  virtual std::int32_t getSelfRefTreeIndex() const = 0;
  virtual void setSelfRefTreeIndex(std::int32_t index) = 0;
  virtual void reset() = 0;  // forgets the nodes and whatever else a conversion left

 private:
  std::uint32_t& usesOf(User user) { return user == User::Host ? m_hostUses : m_moduleUses; }

  std::uint32_t m_hostUses = 0;
  std::uint32_t m_moduleUses = 0;
};

enum class HiddenModels : std::uint8_t { Included, Skipped };

class MsModelsBase {
 public:
  virtual ~MsModelsBase() = default;
  virtual std::uint32_t getCount(HiddenModels hidden) const = 0;
  virtual MsModelBase* getAt(HiddenModels hidden, std::uint32_t index) const = 0;  // null past the last
};
