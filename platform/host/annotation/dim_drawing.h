// The graphics of one dimension while they are made: lines, arrows and the text, in the plane of the dimension.
#pragma once

#include "platform/host/annotation/db_dimension.h"
#include "platform/host/annotation/db_text.h"

// A transformation as it changes what a dimension holds besides points.
struct DimMove {
  const KyGeMatrix3d& matrix;
  KyGeVector3d oldNormal;
  KyGeVector3d newNormal;
  double scale;
  double turned(double angle) const;  // the angle of the moved direction in the new plane
};

enum class DimLine : std::uint8_t { Dimension, FirstExtension, SecondExtension };
enum class DimArrow : std::uint8_t { First, Second };

class DimDrawing {
 public:
  explicit DimDrawing(const KyDbDimension& dimension);

  // Sizes after dimscale.
  const KyDbDimSettings& settings() const { return m_settings; }
  double scaled(double length) const { return length * m_scale; }
  double arrowSize() const { return m_arrowSize; }
  double gap() const { return m_gap; }
  double textWidth() const { return m_textWidth; }
  double textHeight() const { return m_textHeight; }

  // The graphics lie flat, at the height of the point that is asked for first.
  KyGePoint2d toPlane(const KyGePoint3d& point);
  KyGePoint3d toWorld(const KyGePoint2d& point) const;
  KyGeVector2d directionToPlane(const KyGeVector3d& direction) const;

  // Where the text is centred: its own place, else this one.
  KyGePoint2d placeText(const KyGePoint2d& usual, double lineAngle);
  const KyGePoint2d& textPlace() const { return m_textPlace; }
  double textAngle() const { return m_textAngle; }

  void line(const KyGePoint2d& from, const KyGePoint2d& to, DimLine kind = DimLine::Dimension);
  void lineAroundText(const KyGePoint2d& from, const KyGePoint2d& to);  // leaves out what the text covers
  void arc(const KyGePoint2d& center, double radius, double start, double end);
  void arcAroundText(const KyGePoint2d& center, double radius, double start, double end);
  // From a measured point to the dimension line, with offset, extension and fixed length.
  void extensionLine(const KyGePoint2d& measured, const KyGePoint2d& foot, const KyGeVector2d& direction, DimLine kind);
  void arrow(const KyGePoint2d& tip, const KyGeVector2d& direction, DimArrow which);
  void centerMark(const KyGePoint2d& center, double radius);

  // The parts in the world, with the text, ready to stand in a block.
  std::vector<std::unique_ptr<KyDbEntity>> finish();

 private:
  void add(std::unique_ptr<KyDbEntity> part, DimLine kind);
  double textReach(const KyGeVector2d& direction) const;  // half of the text's size along a direction
  bool isTextInLine() const { return m_settings.dimtad() == 0 && m_textWidth > 0.0; }
  void addText();

  const KyDbDimension& m_dimension;
  KyDbDimSettings m_settings;
  KyGeMatrix3d m_toWorld;
  KyGeMatrix3d m_toPlane;
  double m_scale, m_arrowSize, m_gap, m_textHeight;
  std::optional<double> m_height;
  double m_textWidth = 0.0;
  double m_textBoxHeight = 0.0;
  KyString m_text;
  KyGePoint2d m_textPlace;
  double m_textAngle = 0.0;
  std::vector<std::unique_ptr<KyDbEntity>> m_parts;
};
