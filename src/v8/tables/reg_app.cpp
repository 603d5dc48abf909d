/*
 * Moves the names of registered applications between design files, the entry table and the host's
 * records. Reading adds an entry for each name that is not empty. Writing hands the names to the
 * library's collection, writes that, and then fetches the ids of the written applications. The
 * table holds one application per name and answers a second one with the first.
 */
#include "v8/tables/reg_app.h"

#include "platform/dgn/tables/registered_apps.h"
#include "platform/host/database/db_tables.h"
#include "v8/file/database.h"

Status MsRegApp::toDwgEntity(std::unique_ptr<KyDbObject>& object) {
  auto record = std::make_unique<KyDbRegAppTableRecord>();
  if (Status status = record->setName(getName()); failed(status)) return status;
  object = std::move(record);
  return Status::Ok;
}

Status MsRegApp::fromDwgEntity(const KyDbObject* object, bool& handled) {
  const auto* record = KyDbSymbolTableRecord::cast(object);
  // An object of another kind is no error: the status is Ok and handled is false.
  handled = record != nullptr;
  if (record) setName(record->name());
  return Status::Ok;
}

MsRegApp* MsRegAppTable::addRegApp(std::unique_ptr<MsRegApp> application) {
  MsRegApp* present = findByName(application->getName());
  return present ? present : take(std::move(application));
}

std::uint64_t MsRegAppTable::findElementIdByName(const KyString& name) const {
  const MsRegApp* application = findByName(name);
  return application ? application->getElementId() : 0;
}

Status MsRegAppTableHeader::readFromFile(DgnFile& file) {
  for (const auto& registered : RegisteredAppCollection::Create(file)) {
    if (registered->GetName().isEmpty()) continue;
    auto application = std::make_unique<MsRegApp>(registered->GetName());
    application->setElementId(registered->GetElementId());
    m_table.addRegApp(std::move(application));
  }
  return Status::Ok;
}

Status MsRegAppTableHeader::writeToFile(DgnFile& file) {
  RegisteredAppCollection collection = RegisteredAppCollection::Create(file);
  for (const auto& [name, application] : m_table.entriesByName()) collection.AddRegisteredApp(name);
  if (failed(collection.WriteToFile())) return Status::DgnLibraryFailed;
  // A second pass, because the ids are taken from the collection after it has been written. Each
  // is kept on its entry and, when the table is bound to a database, mapped from the entry's
  // translator id.
  for (const auto& [name, application] : m_table.entriesByName()) {
    const RegisteredApp* written = collection.FindByName(name);
    if (!written) continue;
    application->setDgnElementId(written->GetElementId());
    if (MsDatabase* owner = m_table.getDatabase()) {
      owner->setMappedId(application->getElementId(), written->GetElementId());
    }
  }
  return Status::Ok;
}
