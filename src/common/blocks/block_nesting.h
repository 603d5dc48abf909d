// Keeps definitions from being placed within themselves, or deeper than kDeepestNesting.
#pragma once

// What is known of one definition.
class MsNesting {
 public:
  // Whether the definition can be placed in what is being filled now: it is not around it, and does not make it too
  // deep. The user hears of the latter.
  bool fits() const;
  // The same, for an instance that is placed when it does. The definition must have been filled.
  bool place() const;
  bool isOpen() const { return m_isOpen; }

 private:
  friend class MsNestingScope;
  int m_levels = 1;  // itself and what lies within, as far as it was converted
  bool m_isOpen = false;
};

// Lives while the block or the components of a definition or a cell are made.
class MsNestingScope {
 public:
  explicit MsNestingScope(MsNesting& nesting);
  ~MsNestingScope();
  MsNestingScope(const MsNestingScope&) = delete;
  MsNestingScope& operator=(const MsNestingScope&) = delete;

 private:
  friend class MsNesting;
  MsNesting& m_nesting;
  MsNestingScope* m_outer;
  int m_depth;  // 1 for the outermost
};
