// Raster images and wipeouts. They come with the companion module "kyismobj21.qmx": without it the classes have no
// descriptor, so that every cast fails and no object can be made by name.
#pragma once

#include "platform/host/entities/db_entity.h"

bool kyismIsImageModulePresent();

#define KYDB_IMAGE_OBJECT(Class, Base)                                                        \
  using BaseClass = Base;                                                                     \
  static inline constexpr KyRxClass s_class{#Class, &Base::s_class};                          \
  static const KyRxClass* desc() { return kyismIsImageModulePresent() ? &s_class : nullptr; } \
  const KyRxClass* isA() const override;                                                      \
  static Class* cast(KyRxObjectBase* object) { /* asks only an image for its module */        \
    const bool isOne = object && object->isA()->isDerivedFrom(&s_class);                      \
    return isOne && desc() ? static_cast<Class*>(object) : nullptr;                           \
  }                                                                                           \
  static const Class* cast(const KyRxObjectBase* object) { return cast(const_cast<KyRxObjectBase*>(object)); }

struct KyDbPixelSize {
  double width = 1.0;
  double height = 1.0;
  bool operator==(const KyDbPixelSize&) const = default;
};

class KyDbRasterImageDef : public KyDbObject {
 public:
  KYDB_IMAGE_OBJECT(KyDbRasterImageDef, KyDbObject)
  KYDB_PROPERTIES((int, organization, setOrganization, 0))
  const KyString& sourceFileName() const { return m_sourceFileName; }
  KyString activeFileName() const;  // the file found, empty when there is none
  // FileNotFound: the name is kept all the same. Another status: a kind of file that images are not made from.
  [[nodiscard]] Status setSourceFileName(const KyString& path);
  Status loadImage();                             // FileNotFound when it cannot be read
  Status unloadImage(bool modifyDrawing = true);  // the size stays known
  bool isLoaded() const { return m_isLoaded; }
  KyDbPixelSize size() const;  // read now when it isn't known; (1, 1) without a file
  void visitFields(KyDbFields& fields) override;

  static KyDbObjectId imageDictionary(const KyDbDatabase* database);  // null when there is none
  static Status createImageDictionary(KyDbDatabase* database, KyDbObjectId& dictionary);
  // A free key: the bare file name, with a number when it is taken.
  static KyString suggestName(const KyDbDictionary* dictionary, const KyString& path);

 private:
  bool readSize() const;

  KyString m_sourceFileName;
  mutable KyDbPixelSize m_size;
  mutable bool m_isSizeSought = false;
  bool m_isLoaded = false;
};

class KyDbRasterImageDefReactor : public KyDbObject {  // ties an image to its definition
 public:
  KYDB_IMAGE_OBJECT(KyDbRasterImageDefReactor, KyDbObject)
  KYDB_ONLY_PROPERTIES((KyDbObjectId, image, setImage))
  static void setEnable(bool enable);  // notifications, off while the three objects are being tied together
  static bool isEnabled();
};

enum class ImageOption : int { Show = 1, Clip = 4, Transparent = 8 };

class KyDbRasterImage : public KyDbEntity {
 public:
  KYDB_IMAGE_OBJECT(KyDbRasterImage, KyDbEntity)
  KYDB_PROPERTIES((KyDbObjectId, definition, setDefinition), (KyDbObjectId, definitionReactor, setDefinitionReactor),
                  (int, contrast, setContrast, 50), (int, brightness, setBrightness, 50), (int, fade, setFade, 0))
  KyGePoint2d scale() const { return {1.0, 1.0}; }
  KyDbPixelSize imageSize(bool useCachedValue = true) const;  // never 0
  bool displayOption(ImageOption option) const { return (m_options & static_cast<int>(option)) != 0; }
  Status setDisplayOption(ImageOption option, bool on);
  // u and v are the full width and height.
  void getOrientation(KyGePoint3d& origin, KyGeVector3d& u, KyGeVector3d& v) const;
  [[nodiscard]] Status setOrientation(const KyGePoint3d& origin, const KyGeVector3d& u, const KyGeVector3d& v);

  // An image's polygon is in pixels from (0, 0) at the top left; a wipeout's in a unit square around (0, 0), y down
  // too.
  static constexpr int kPolygon = 2;
  [[nodiscard]] Status setClipPolygon(int kind, const KyArray<KyGePoint2d>& points);
  const KyArray<KyGePoint2d>& clipPolygon() const { return m_clipPolygon; }
  bool isClipped() const { return !m_clipPolygon.isEmpty(); }
  Status outline(KyArray<KyGePoint3d>& points) const;  // clip polygon or the four corners, in the world

  Status transformBy(const KyGeMatrix3d& matrix) override;
  Status getGeomExtents(KyDbExtents& extents) const override;
  bool isPlanar() const override { return true; }
  Status plane(KyGePlane& plane, Planarity& kind) const override;
  bool worldDraw(KyGiWorldDraw* draw) const override;  // its outline
  void visitFields(KyDbFields& fields) override;

 protected:
  virtual KyGePoint2d toUnitSquare(const KyGePoint2d& clipPoint) const;  // fractions of u and v, from the origin

 private:
  KyGePoint3d m_origin;
  KyGeVector3d m_u{1.0, 0.0, 0.0};
  KyGeVector3d m_v{0.0, 1.0, 0.0};
  int m_options = static_cast<int>(ImageOption::Show) | static_cast<int>(ImageOption::Clip);
  KyArray<KyGePoint2d> m_clipPolygon;
};

class KyDbWipeout : public KyDbRasterImage {  // hides what is drawn before it
 public:
  KYDB_IMAGE_OBJECT(KyDbWipeout, KyDbRasterImage)
  KYDB_ONLY_PROPERTIES((bool, frame, setFrame, true))

 protected:
  KyGePoint2d toUnitSquare(const KyGePoint2d& clipPoint) const override;
};
