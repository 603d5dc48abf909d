// The walk over the extended data of the mapping application, for the element of any version that an entity became.
#pragma once

#include "common/drawing/host_tag_sets.h"
#include "common/drawing/map_xdata.h"

// Of a text, or of the texts in a text node.
template <class Text, class Element, class Font>
void setFontOfTexts(Element& element, bool isTextNode, Font font) {
  if (Text* text = Text::cast(&element)) return text->setFont(font);
  for (std::size_t i = 0; isTextNode && i < element.getChildCount(); ++i) {
    if (Text* line = Text::cast(element.getChild(i))) line->setFont(font);
  }
}

class MsMapXDataTarget {
 public:
  virtual ~MsMapXDataTarget() = default;
  // The items are the application's group. Without tag sets (null) the values of tags are passed over.
  void applyMapXData(const KyDbXData& items, const MsExportedTagSets* tagSets);

 private:
  virtual bool isGraphic() const = 0;  // others have no properties
  virtual void addLink(const MsMapLink& link) = 0;
  virtual void setProperty(const MsMapPropertyValue& property) = 0;
  virtual void setFeature(const MsFeatureRecord& feature) = 0;
  // False: the value does not suit the tag.
  virtual bool addTag(std::uint64_t setId, const MsExportedTagSet::Tag& tag, const KyDbXDataItem& value) = 0;

  bool mapTagValueXData(const KyDbXData& items, std::size_t& position, const MsExportedTagSets& tagSets);
};
