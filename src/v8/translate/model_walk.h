// What the import of a model does with each element that the walk over the model hands it: convert it now, keep it
// for later or pass it over; and how the new entities are to lie above each other.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "core/session/posting.h"

class MsDatabaseBase;

class MsWalkedElement : public MsPostedElement {
 public:
  virtual std::uint32_t getType() const = 0;       // as the design file numbers them, see dgntype
  virtual std::uint64_t getElementId() const = 0;  // the translator's own
  virtual bool getHeaderFlag31() const = 0;        // deleted in the file: never converted by itself
  virtual bool isGraphic() const = 0;
  virtual std::uint32_t getLevelId() const = 0;
  virtual std::uint32_t getDisplayPriority() const = 0;    // of graphic elements
  virtual std::uint32_t getAttachmentOrdinal() const = 0;  // of reference attachments
  // Of a reference attachment that has a place among the elements of its model.
  virtual std::optional<std::uint64_t> getElementsBelow() const { return std::nullopt; }
  virtual bool dependenciesResolvable() = 0;
};

struct MsModelDrawOrder {  // as the model itself keeps it; the element id 0 stands for the model's own elements
  bool rastersFirst = false;
  std::vector<std::uint64_t> elementIds;
};

// What the walk asks of the file.
class MsWalkedFile {
 public:
  virtual ~MsWalkedFile() = default;
  virtual bool isCellLibrary() const = 0;
  virtual bool isLevelConvertible(std::uint32_t levelId) const = 0;    // its layer could be made
  virtual std::uint32_t getLevelAttribute(std::uint32_t levelId) = 0;  // the level's display priority
  virtual const MsModelDrawOrder* findApplicationElement() const = 0;  // the active model's draw order, if any
  virtual void markConverted(MsWalkedElement& element) = 0;
  enum class Ownership : std::uint8_t { Borrowed, Taken };
  virtual void addPendingElement(MsWalkedElement& element, Ownership ownership) = 0;
};

bool isPassedOver(const MsWalkedElement& element, const MsWalkedFile& file);  // deleted, or its level has no layer

struct MsDrawOrderKey {       // of one new entity
  std::int32_t position = 0;  // among the references
  std::uint32_t referenceOrder = 0;
  std::uint32_t levelPriority = 0;
  std::uint32_t elementPriority = 0;
  bool isOnTop = false;        // a reference that has no place among the elements
  std::uint64_t sequence = 0;  // the place of the element in its model
};

class MsModelWalk {
 public:
  explicit MsModelWalk(MsWalkedFile& file) : m_file(file) {}
  virtual ~MsModelWalk() = default;

  enum class Source : std::uint8_t { Walk, List };  // just read, or from one of the model's own lists
  enum class Fate : std::uint8_t {
    Release,
    Keep,
    Pending
  };  // afterwards: deleted, kept by the model, kept by the file
  // The place is the element's in the draw order of its model, which is not always that of the walk.
  [[nodiscard]] Status convertModelElement(MsWalkedElement& element, Source source, std::uint64_t place, Fate& fate);

  void expectElements(std::size_t count);  // saves the lists from growing

  // Index for index: the new entities and their keys. Those of one element have the same.
  const KyDbObjectIdArray& ids() const { return m_ids; }
  const std::vector<MsDrawOrderKey>& drawOrderKeys() const { return m_keys; }

 private:
  virtual Status convertElement(MsWalkedElement& element, KyDbObjectIdArray& ids) = 0;
  std::int32_t positionOf(const MsWalkedElement& element);
  std::int32_t positionOfReference(const MsWalkedElement& element, MsDatabaseBase& file) const;

  MsWalkedFile& m_file;
  KyDbObjectIdArray m_ids;
  std::vector<MsDrawOrderKey> m_keys;
  std::int32_t m_ownPosition = -1;  // of the model's own elements; found with the first one
};
