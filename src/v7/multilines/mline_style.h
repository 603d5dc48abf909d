// The look that the next multiline of a design gets. In a drawing it is the multiline style "Standard".
#pragma once

#include "v7/multilines/mline_look.h"

class MsV7MLineStyle final : public MsV7Element {
 public:
  MsV7MLineStyle() : MsV7Element(v7::type::kApplication, v7::application::kMLineStyle) {}

  const MsV7MLineLook& getLook() const { return m_look; }

  [[nodiscard]] Status read(MsByteStream& stream) override;
  [[nodiscard]] Status write(MsByteStream& stream) override;
  std::uint32_t estimateWords() const override { return 200; }
  [[nodiscard]] Status registerWith(MsV7Database& database) override;
  void collectLineStyles(MsV7LineStyleUse& used, MsV7LineStyleSettings* settings) const override {
    m_look.collectLineStyles(used, settings);
  }

  [[nodiscard]] Status toDwgStyle() const;
  [[nodiscard]] Status fromCurrentDwgStyle();

 private:
  template <class Io>
  void fields(Io& io);

  MsV7MLineLook m_look;
};
