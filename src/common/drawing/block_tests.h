// Whether everything in a block takes its looks from the reference that shows it, or lets what lies below show. A
// reference within the block passes when it does so itself and its block passes too. Each answer is worked out once.
#pragma once

#include <unordered_map>

#include "platform/host/database/db_object.h"

class MsBlockTests {
 public:
  bool isBlockOnLayerZero(KyDbObjectId block);
  bool isBlockOnLayer(KyDbObjectId block, KyDbObjectId layer);  // or on layer "0"
  bool isBlockColorByBlock(KyDbObjectId block);
  bool isBlockLinetypeByBlock(KyDbObjectId block);
  bool isBlockWeightByBlock(KyDbObjectId block);
  bool isBlockWithoutFills(KyDbObjectId block);
  // By layer on layer "0", so that it comes from the layer of the reference.
  bool isBlockColorOfLayer(KyDbObjectId block);
  bool isBlockLinetypeOfLayer(KyDbObjectId block);
  bool isBlockWeightOfLayer(KyDbObjectId block);

  using Answers = std::unordered_map<KyDbObjectId, bool>;  // by block

 private:
  std::unordered_map<KyDbObjectId, Answers> m_onLayer;  // by layer
  Answers m_color;
  Answers m_linetype;
  Answers m_weight;
  Answers m_fills;
  Answers m_colorOfLayer;
  Answers m_linetypeOfLayer;
  Answers m_weightOfLayer;
};
