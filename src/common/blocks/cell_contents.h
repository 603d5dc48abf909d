// What goes into the cell that an entity becomes when no other element can say it, and what comes out of one again.
#pragma once

#include <functional>

#include "core/values/colors.h"
#include "platform/host/entities/db_ole.h"

class IStorage;
class KyDbAttribute;
class KyDbBlockTableRecord;
class KyDbMInsertBlock;
class KyGiTextStyle;

// In draw order, open for read, until the visitor fails.
[[nodiscard]] Status forEachEntity(const KyDbBlockTableRecord& block, const std::function<Status(KyDbEntity&)>& visit);

// Outside of the drawing, but with the layer and the linetype that the entity has there.
std::unique_ptr<KyDbEntity> looseCopy(const KyDbEntity& entity);

void moveToLayer(KyDbEntity& copy, KyDbObjectId layer);  // looking as it does on its own one

// As the entity transforms itself, but a text that is slanted by it keeps its justified point square to its baseline.
[[nodiscard]] Status transformEntity(KyDbEntity& entity, const KyGeMatrix3d& matrix);

// Where it stands when the matrix refuses it.
std::unique_ptr<KyDbEntity> movedCopy(const KyDbEntity& entity, const KyGeMatrix3d& matrix);

// From the first place of the array to this one, where the array stands.
KyGeVector3d offsetInArray(const KyDbMInsertBlock& array, int row, int column);

// Visits the array itself for its first place and a moved copy, with moved attributes, for each of the others. The clip
// of the array stays where it is.
[[nodiscard]] Status forEachPlace(const KyDbMInsertBlock& array,
                                  const std::function<Status(const KyDbMInsertBlock&)>& visit);

// What a part has by block, it gets as its own. By layer, of a reference on another layer, becomes the looks of that.
// A caller that knows on which layer a reference on layer "0" of a block shows, names it.
void takeLooksByBlock(KyDbEntity& part, const KyDbEntity& reference, KyDbObjectId shownOn = {});

// Takes a leader with contents apart, the blocks in it too. What is by block there looks like the reference; of the
// attribute definitions only the constant ones are left, as texts. An attribute is visited inside its reference. Where
// the leader is hidden, all of it goes to its layer.
using MsAttributeVisit = std::function<void(const KyDbAttribute& attribute, KyDbObjectId block)>;
[[nodiscard]] Status explodeWithAttributes(const KyDbEntity& leader, std::vector<std::unique_ptr<KyDbEntity>>& parts,
                                           const MsAttributeVisit& visit);

// Visits what the entity draws, texts with the style that they were drawn in. Nothing when it only shows itself.
void forEachDrawnPart(const KyDbEntity& entity,
                      const std::function<void(const KyDbEntity& part, const KyGiTextStyle* style)>& visit);

// The upright frame of an embedded object between two corners in UORs, at the height of the first.
KyDbOleRectangle oleRectangleOf(const KyGePoint3d& low, const KyGePoint3d& high);
bool isDrawnByItsOwnProgram(const IStorage& object);  // such an object gets no frame
