// What texts show, letter by letter, whatever entities they are made of.
#pragma once

#include "platform/host/annotation/db_text.h"
#include "platform/host/database/db_tables.h"
#include "tests/support/v8_round_trip.h"

struct Letter {
  wchar_t character;
  KyGePoint3d place;   // the start of its baseline
  KyGeVector3d along;  // as long as it is wide
  KyGeVector3d up;     // and high
  double slant;
  bool isUnderlined, isOverlined;
  std::uint32_t rgb;  // red in the low byte; by layer: all ones
  KyString font;      // without an extension
  bool isBold;
};
std::vector<Letter> lettersOf(const KyDbEntity& entity);  // no blanks
KyString wordsOf(const KyDbEntity& entity);               // those letters

class V8Letters : public V8RoundTrip {
 protected:
  KyDbOpened<KyDbText> line(const KyString& text, KyDbObjectId style = {});
  KyDbOpened<KyDbMText> paragraph(const KyString& contents, KyDbObjectId style = {});
  KyDbObjectId addStyle(const KyString& name, const std::function<void(KyDbTextStyleTableRecord&)>& fill);
  // Every entity of the drawing shows the same after one way there and back, and after a second.
  void expectSameLettersTwice(Dimension firstWay, Dimension secondWay);
};
