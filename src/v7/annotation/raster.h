// Raster images attached to a design file. An attachment names the image file and places it; components behind it say
// how the image is shown and which part of it.
#pragma once

#include "common/images/image_clip.h"
#include "v7/element/element.h"

class KyDbRasterImage;

class MsV7RasterHeader final : public MsV7Element {  // of an image whose pixels follow it in the design
 public:
  MsV7RasterHeader() : MsV7Element(v7::type::kRasterHeader) {}
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;
};

class MsV7RasterRefAttachment final : public MsV7Element {
 public:
  enum class Part : std::uint8_t { Attachment, Display, Clip, Other };
  enum class ClipKind : std::uint8_t { None, Boundary, Mask };

  struct Placement {
    KyGePoint3d origin;  // UORs: the lower left corner
    double extentX = 0.0;
    double extentY = 0.0;
    double rotation = 0.0;  // radians: of the x direction, and of y against the perpendicular to it
    double skew = 0.0;
    double pixelSizeX = 0.0061;
    double pixelSizeY = 0.0061;
  };
  struct Display {
    bool isTransparent = false;
    std::uint8_t alpha = 0;         // 255 is opaque
    std::uint8_t brightness = 128;  // 128 is neutral
    std::uint8_t contrast = 128;
  };

  explicit MsV7RasterRefAttachment(Part part = Part::Attachment)
      : MsV7Element(v7::type::kRasterReference), m_part(part) {}

  static const MsV7RasterRefAttachment* cast(const MsV7Element* element) {
    const bool isRaster = element && element->getType() == v7::type::kRasterReference;
    return isRaster ? static_cast<const MsV7RasterRefAttachment*>(element) : nullptr;
  }

  static constexpr std::size_t kLongestFileName = 127;  // bytes
  // Of one clip: the attachment counts its words and those of its components in 16 bits, and a point has four.
  static constexpr std::size_t kMostClipPoints = 16000;
  const KyString& getFileName() const { return m_fileName; }
  void setFileName(const KyString& name) { m_fileName = name; }
  void setPlacement(const Placement& placement) { m_placement = placement; }
  void setDisplay(const Display& display) { m_display = display; }
  void setVisible(bool visible) { m_isVisible = visible; }
  std::uint8_t getOrderByte() const { return m_orderByte; }  // the place in the draw order
  bool isMask() const { return m_clipKind == ClipKind::Mask; }

  void computeRange() override {}
  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status readChild(MsByteStream& stream, bool is3D, MsV7Element*& child) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  // The body holds what stands in the place of linkages.
  [[nodiscard]] Status readLinkage(std::uint32_t, std::uint8_t, std::uint16_t, MsByteStream&) override {
    return Status::Ok;
  }
  [[nodiscard]] Status writeLinkages(MsByteStream&) override { return Status::Ok; }
  [[nodiscard]] Status fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                     std::uint32_t componentBytes) override;
  bool getReferenceNumber(std::uint32_t& number) const override { return number = 0xFFFFFFFF, true; }

  [[nodiscard]] Status fromDwgEntity(const KyDbObject* object, bool& handled) override;
  [[nodiscard]] Status appendToDwg(KyDbBlockTableRecord& target, KyDbObjectIdArray& ids) override;

 private:
  struct FileNameFields;
  template <class Io>
  void attachmentFields(Io& io, std::uint16_t& wordsWithComponents, FileNameFields& name);
  template <class Io>
  void extensionFields(Io& io, FileNameFields& name);
  template <class Io>
  void displayFields(Io& io);
  [[nodiscard]] Status readAttachment(MsByteStream& stream, std::uint32_t linkageStart);
  [[nodiscard]] Status writeAttachment(MsByteStream& stream);
  [[nodiscard]] Status readDisplay(MsByteStream& stream);
  [[nodiscard]] Status writeDisplay(MsByteStream& stream);
  [[nodiscard]] Status readClip(MsByteStream& stream);
  [[nodiscard]] Status writeClip(MsByteStream& stream) const;

  bool takeNames(const KyDbRasterImage& image);
  void addClip(const KyDbRasterImage& image);
  void addDisplay(const KyDbRasterImage& image);

  [[nodiscard]] Status placeImage(KyDbRasterImage& image) const;
  void applyDisplay(KyDbRasterImage& image) const;
  MsImageClip getClip() const;

  Part m_part;
  ClipKind m_clipKind = ClipKind::None;
  bool m_isVisible = true;
  bool m_isLoaded = false;  // the host had the image file
  std::uint8_t m_orderByte = 0;
  Display m_display;
  Placement m_placement;
  KyString m_fileName;
  KyString m_logicalName;
  KyString m_description;
  std::vector<KyGePoint2d> m_clipPoints;  // pixels, from the lower left corner
};
