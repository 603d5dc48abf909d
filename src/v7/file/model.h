// The one model of a V7 design file. It owns the file's elements in file order, answers units and range from the file
// header, and reads and writes the sequence of elements.
#pragma once

#include <unordered_set>

#include "core/design/model_base.h"
#include "v7/file/file_header.h"

class MsV7ModelSettings final : public MsModelSettingsBase {
 public:
  // Binds the header. The units stay as they are when the header's have no size.
  [[nodiscard]] Status initFromHeader(MsV7DgnFileHeader* header);
  void attachDgnModel(MsModelBase* model) { m_model = model; }

  KyString getName() const override { return L"Default"; }
  MsModelBase* getDgnModel() const override { return m_model; }
  bool is3D() const override { return m_header && m_header->is3D(); }
  bool isSheet() const override { return false; }

  std::uint32_t getMasterUnitCode() const override { return m_master.system; }
  std::uint32_t getSubUnitCode() const override { return m_master.system; }  // always the master unit's
  std::uint32_t getStorageUnitCode() const override { return m_sub.system; }
  KyString getMasterUnitLabel() const override;
  KyString getSubUnitLabel() const override;
  double getMasterUnitNumerator() const override { return m_master.numerator; }
  double getMasterUnitDenominator() const override { return m_master.denominator; }
  double getSubUnitNumerator() const override { return m_sub.numerator; }
  double getSubUnitDenominator() const override { return m_sub.denominator; }
  double getStorageUnitNumerator() const override { return m_master.numerator; }
  double getStorageUnitDenominator() const override { return m_master.denominator; }

  double getUorPerStorage() const override;  // UORs per master unit
  std::int32_t getSubUnitsPerMaster() const override;
  std::int32_t getUorsPerSubUnit() const override;
  void setUorsPerSubUnit(std::uint32_t count);

  KyGePoint3d getGlobalOrigin() const override;
  void setGlobalOrigin(const KyGePoint3d& origin) override;
  void getRange(KyGePoint3d& low, KyGePoint3d& high) const override;        // untouched without a header
  void setRange(const KyGePoint3d& low, const KyGePoint3d& high) override;  // host coordinates

 private:
  MsV7DgnFileHeader* m_header = nullptr;  // owned by the model
  MsModelBase* m_model = nullptr;
  MsV7Unit m_master;
  MsV7Unit m_sub;
};

class MsV7Model final : public MsModelBase {
 public:
  explicit MsV7Model(MsV7Database& database);
  ~MsV7Model() override;

  MsDatabaseBase* getDatabase() const override;
  MsV7ModelSettings* getSettings() override { return &m_settings; }
  KyString getName() override { return L"Default"; }
  bool isSheet() override { return false; }
  std::int32_t getRefTreeIndex() const override { return m_refTreeIndex; }
  void setRefTreeIndex(std::int32_t index) override { m_refTreeIndex = index; }
  std::int32_t getSelfRefTreeIndex() const override { return m_selfRefTreeIndex; }
  void setSelfRefTreeIndex(std::int32_t index) override { m_selfRefTreeIndex = index; }
  void reset() override { m_refTreeIndex = m_selfRefTreeIndex = -1; }

  std::size_t getElementCount() const { return m_elements.size(); }
  MsV7Element* getElementAt(std::size_t index) const { return m_elements[index].get(); }
  // Registering gives the element and its components an id for the running conversion where they have none.
  enum class Ids : std::uint8_t { Keep, Register };
  MsV7Element* appendElement(std::unique_ptr<MsV7Element> element, Ids ids);
  void moveToEnd(const std::unordered_set<const MsV7Element*>& elements);  // in their order

  bool showsSomething() const;  // more than settings and definitions

  // Before a file is written: elements above the size limit are taken apart.
  void splitOversizedElements();
  [[nodiscard]] static Status writeElement(MsByteStream& stream, MsV7Element& element);  // with its components

 private:
  void registerIds(MsV7Element& element);

  MsV7Database& m_database;
  MsV7ModelSettings m_settings;
  MsV7Elements m_elements;
  std::int32_t m_refTreeIndex = -1;
  std::int32_t m_selfRefTreeIndex = -1;
};

class MsV7Models final : public MsModelsBase {
 public:
  explicit MsV7Models(MsV7Database& database) : m_model(database) {}
  std::uint32_t getCount(HiddenModels) const override { return 1; }
  MsV7Model* getAt(HiddenModels, std::uint32_t index) const override { return index ? nullptr : &m_model; }
  MsV7Model& model() { return m_model; }

 private:
  mutable MsV7Model m_model;
};
