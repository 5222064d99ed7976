// Gives a variable another value until the end of a scope, however that is left.
#pragma once

#include <type_traits>
#include <utility>

namespace BSE {

template <class T>
class CScopedValue {
public:
  CScopedValue(T& variable, std::type_identity_t<T> value)
      : m_variable(variable), m_outer(std::exchange(variable, std::move(value))) {}
  ~CScopedValue() { m_variable = std::move(m_outer); }
  CScopedValue(const CScopedValue&) = delete;
  CScopedValue& operator=(const CScopedValue&) = delete;

private:
  T& m_variable;
  T m_outer;
};

}  // namespace BSE
