// Status values of the host, the DGN library and this module: one list, because callers pass them on unchanged.
#pragma once

#include <cstdint>

enum class Status : std::uint32_t {
  Ok = 0,
  NotAvailable = 1,  // an optional module is missing
  NothingMade = 2,   // a step ran but yielded nothing usable
  InvalidInput = 3,
  MissingEntry = 4,
  Incomplete = 5,      // harmless: a hatch not fully evaluated, a block without elements
  OutOfMemory = 6,     // also: no translation setup
  WrongDirection = 8,  // reading a write stream or writing a read stream
  NullHandle = 11,
  NullIterator = 13,
  NullObject = 15,
  NullObjectId = 16,
  KeyNotFound = 22,
  InvalidIndex = 24,
  NoFileName = 31,  // of an image
  DuplicateKey = 33,
  WrongObjectType = 34,
  NoModelInformation = 35,
  EndOfStream = 41,
  NotAdded = 43,  // to a model of a design file
  NotALayer = 46,
  NotADesignFile = 53,
  FileNotFound = 72,  // also: a file that could not be written
  NoDgnModel = 74,
  UnusableName = 81,
  DuplicateRecordName = 95,
  NoVertexIterator = 130,
  CannotTransform = 136,
  NoDictionary = 137,
  NoPlaneConversion = 168,
  NotReferenced = 170,
  LimitReached = 180,  // element-count limit, or the user asked to stop
  UnknownDefinition = 203,
  AlreadyInGroup = 260,
  NoDgnObject = 335,
  DgnLibraryFailed = 337,
  LinkageRefused = 340,
  TargetIsOpen = 362,
  RefusedOleClass = 503,
  ExceptionInExport = 503,  // the same number for a fault of the program
  MissingObject = 506,
  Busy = 517,  // a conversion runs already, or no session is active

  // The host's own refusals. They start at 1000 so that they never meet a number above.
  ObjectErased = 1000,
  WasOpenForWrite = 1001,
  WasOpenForRead = 1002,
  NotOpenForWrite = 1003,
  AlreadyInDatabase = 1004,
  NotInDatabase = 1005,
  NoExtents = 1006,
  NotApplicable = 1007,  // the object has no such thing (no plane, no field, no parameter)
  PointNotOnCurve = 1008,
  IndexOutOfRange = 1009,
  UnknownApplication = 1010,  // extended data of an application that is not registered
  DamagedFile = 1011,
  WriteFailed = 1012,
  NotADrawing = 1013,
  UnknownUnits = 1014,
  Refused = 1015,
  UnknownObject = 1016,  // a null id, or an id without object
  OtherClass = 1017,     // the object is there but of another class
};

constexpr bool failed(Status status) { return status != Status::Ok; }
constexpr bool succeeded(Status status) { return status == Status::Ok; }
constexpr std::uint32_t statusNumber(Status status) { return static_cast<std::uint32_t>(status); }
