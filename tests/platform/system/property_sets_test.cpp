/*
 * Checks that property sets written into a storage come back with the same ids, types, values and
 * names, and that damaged streams are survived or refused. Each test fills a PropertySet, hands it
 * to writePropertySet under a set identifier and looks at what readPropertySet returns; the first
 * test also takes the storage through its file bytes in between. User-defined properties share one
 * stream with the document summary, so writing either set must leave the other in place.
 */
#include "platform/system/property_sets.h"

#include "tests/support/host_fixture.h"

namespace {

using PropertySetsTest = HostFixture;

// Goes through the serialised form, so that nothing can be answered from objects still in memory;
// null when serialising fails.
std::shared_ptr<IStorage> savedAndReadAgain(const IStorage& storage) {
  Bytes file;
  return storage.toBytes(file) ? IStorage::openBytes(file) : nullptr;
}

}  // namespace

TEST_F(PropertySetsTest, ValuesOfEveryTypeComeBack) {
  PropertySet set;
  set.write(2, PropVariant::fromText(L"Plan \u0416"));
  set.write(4, {PropVariant::AnsiText, KyString(L"M\u00FCller")});
  set.write(5, {PropVariant::BStr, KyString()});
  set.write(12, PropVariant::fromFileTime(126444736000000000u));
  set.write(14, {PropVariant::Int32, std::int32_t{-7}});
  set.write(16, {PropVariant::Bool, std::uint16_t{0xFFFF}});
  set.write(17, {PropVariant::Clipboard, ClipboardData{-1, {8, 0, 0, 0, 40, 1}}});
  set.write(30, {5, Bytes{1, 2, 3, 4, 5, 6, 7, 8}});  // a type that nobody here reads
  auto root = IStorage::create();
  ASSERT_TRUE(writePropertySet(*root, kSummaryInformation, set));
  auto read = readPropertySet(*savedAndReadAgain(*root), kSummaryInformation);
  ASSERT_TRUE(read);
  // The loop below only looks for ids that were written; the count catches extra ones.
  ASSERT_EQ(read->entries().size(), set.entries().size());
  for (const auto& [id, entry] : set.entries()) EXPECT_EQ(*read->read(id), entry.value) << id;
  EXPECT_EQ(read->read(3), nullptr);
  EXPECT_FALSE(readPropertySet(*root, kDocumentSummaryInformation));
}

TEST_F(PropertySetsTest, UserPropertiesHaveNamesAndLiveBesideTheDocumentSummary) {
  auto root = IStorage::create();
  for (const KyString& name : {KyString(L"Projekt \u00E4"), KyString(L"\u041F\u0440\u043E\u0435\u043A\u0442")}) {
    PropertySet user;
    user.writeNamed(name, 2, PropVariant::fromText(L"one"));
    user.writeNamed(L"Odd", 3, {PropVariant::AnsiText, KyString(L"two")});
    // Differs from "Odd" only in case and has the same id, so it replaces that entry: two
    // properties remain, and id 3 is "odd" with "three".
    user.writeNamed(L"odd", 3, {PropVariant::AnsiText, KyString(L"three")});
    ASSERT_TRUE(writePropertySet(*root, kUserDefinedProperties, user));
    // Written after the user properties, and in the second round over the sets of the first, so
    // each write meets an existing stream.
    PropertySet summary;
    summary.write(15, PropVariant::fromText(L"Company"));
    ASSERT_TRUE(writePropertySet(*root, kDocumentSummaryInformation, summary));

    auto read = readPropertySet(*root, kUserDefinedProperties);
    ASSERT_TRUE(read && read->entries().size() == 2);
    EXPECT_EQ(read->entries().at(2).name, name);
    EXPECT_EQ(read->entries().at(3).name, L"odd");
    EXPECT_EQ(*read->read(3), (PropVariant{PropVariant::AnsiText, KyString(L"three")}));
    EXPECT_EQ(*readPropertySet(*root, kDocumentSummaryInformation)->read(15), PropVariant::fromText(L"Company"));
  }
}

TEST_F(PropertySetsTest, DamagedSetsNeverReadBeyondTheirBytes) {
  auto root = IStorage::create();
  PropertySet set;
  set.writeNamed(L"a", 2, PropVariant::fromText(L"text"));
  set.writeNamed(L"b", 2, {PropVariant::Clipboard, ClipboardData{-1, {1, 2, 3}}});
  ASSERT_TRUE(writePropertySet(*root, kUserDefinedProperties, set));
  auto stream = root->openStream(
      L"\x05"
      L"DocumentSummaryInformation");
  const Bytes whole = stream->bytes();
  for (std::size_t at = 28; at < whole.size(); ++at) {
    for (int value : {0x00, 0x7F, 0xFF}) {
      Bytes damaged = whole;
      damaged[at] = static_cast<std::uint8_t>(value);
      stream->setBytes(damaged);
      (void)readPropertySet(*root, kUserDefinedProperties);
    }
    // Cutting off even the last byte must be noticed, whereas a changed byte above may still give
    // a readable set.
    stream->setBytes(Bytes(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(at)));
    EXPECT_FALSE(readPropertySet(*root, kUserDefinedProperties)) << at;
  }
}
