// What single sources keep in an open design file for the length of a conversion. The file holds it and knows nothing
// of it: each kind is a type of the source that sets and reads it.
#pragma once

#include <any>
#include <typeinfo>
#include <unordered_map>

class MsConversionData {
 public:
  template <class T>
  T& of() {  // T can be copied
    std::any& data = m_data[&typeid(T)];
    return data.has_value() ? *std::any_cast<T>(&data) : data.emplace<T>();
  }

 private:
  std::unordered_map<const std::type_info*, std::any> m_data;
};
