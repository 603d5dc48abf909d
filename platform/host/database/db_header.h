// What a drawing says about itself beside its objects: header variables, dimension settings, summary, thumbnail.
#pragma once

#include "platform/host/annotation/db_dim_settings.h"
#include "platform/host/database/db_summary.h"

struct KyDbAnnotationScale {
  double factor = 1.0;
};

class KyDbDimStyleTableRecord;

class KyDbHeader {
  // A setter answers InvalidInput for a value out of range. LUNITS 3 and 4 mean feet and inches; MEASUREMENT 0 is
  // imperial, 1 metric; ATTMODE 0 shows no attributes, 1 each by its own flag, 2 all.
  KYDB_RANGED_PROPERTIES((std::int16_t, lunits, setLunits, 2, 1, 5), (std::int16_t, luprec, setLuprec, 4, 0, 8),
                         (std::int16_t, aunits, setAunits, 0, 0, 4), (std::int16_t, auprec, setAuprec, 0, 0, 8),
                         (std::int16_t, insunits, setInsunits, 4, 0, 24),
                         (std::int16_t, measurement, setMeasurement, 1, 0, 1),
                         (double, ltscale, setLtscale, 1.0, 1e-300, 1e300),
                         (double, celtscale, setCeltscale, 1.0, 1e-300, 1e300),
                         (std::int16_t, celweight, setCelweight, -1, -3, 211),
                         (std::int16_t, attmode, setAttmode, 1, 0, 2), (std::int16_t, pdmode, setPdmode, 0, 0, 100),
                         (double, pdsize, setPdsize, 0.0, -1e300, 1e300), (int, isolines, setIsolines, 4, 0, 2047))
  KYDB_PROPERTIES((KyGePoint3d, extmin, setExtmin), (KyGePoint3d, extmax, setExtmax),
                  (KyGePoint2d, plimmin, setPlimmin), (KyGePoint2d, plimmax, setPlimmax, 420.0, 297.0),
                  (KyDbObjectId, clayer, setClayer), (KyDbObjectId, celtype, setCeltype),
                  (KyCmColor, cecolor, setCecolor), (KyDbObjectId, textstyle, setTextstyle),
                  (KyDbObjectId, dimstyle, setDimstyle), (KyDbObjectId, cmlstyleID, setCmlstyleID),
                  (bool, psltscale, setPsltscale, false), (bool, msltscale, setMsltscale, false),
                  (bool, splframe, setSplframe, false), (bool, fillmode, setFillmode, true),
                  (bool, lineWeightDisplay, setLineWeightDisplay, false), (int, xclipFrame, setXclipFrame, 0),
                  (bool, cameraDisplay, setCameraDisplay, false))

  const KyDbDimSettings& dimSettings() const { return m_dimSettings; }
  KyDbDimSettings& dimSettings() { return m_dimSettings; }
  [[nodiscard]] Status setDimstyleData(
      const KyDbDimStyleTableRecord* style);  // the header's dimension settings become the style's
  [[nodiscard]] Status setDimstyleData(KyDbObjectId styleId);

  // Null while none is set.
  const KyDbAnnotationScale* annotationScale() const { return m_annotationScale ? &*m_annotationScale : nullptr; }
  void setAnnotationScale(const KyDbAnnotationScale* scale);

  const KyDbSummaryInfo& summaryInfo() const { return m_summary; }
  void setSummaryInfo(const KyDbSummaryInfo& info) { m_summary = info; }
  // A device-independent bitmap: header, palette, pixels. Empty = none.
  const std::vector<std::uint8_t>& thumbnailBitmap() const { return m_thumbnail; }
  Status setThumbnailBitmap(std::vector<std::uint8_t> bitmap) { return m_thumbnail = std::move(bitmap), Status::Ok; }

  void visitHeader(KyDbFields& fields);

 private:
  KyDbDimSettings m_dimSettings;
  std::optional<KyDbAnnotationScale> m_annotationScale;
  std::vector<std::uint8_t> m_thumbnail;
  KyDbSummaryInfo m_summary;
};
