/*
 * Stores a text node in its file and cuts one that outgrows an element into several. Reading and
 * writing share one list of fields, which follows the part common to graphic elements, while the
 * look of the letters travels in a linkage. The word count is written as zero and is left to
 * fixWordCounts. Splitting deals the texts out, in their order, to copies of the node that hang
 * from their own first text.
 */
#include "v7/annotation/text_node.h"

#include "text/justification.h"
#include "v7/element/fields.h"
#include "v7/file/database.h"

template <class Io>
void MsV7TextNode::fields(Io& io, std::uint16_t& wordsToFollow) {
  // When reading, the count from the file lands here and is dropped, as the node counts its
  // children instead.
  auto textCount = static_cast<std::uint16_t>(getChildCount());
  io.word(wordsToFollow);
  io.word(textCount);
  io.word(m_nodeNumber);
  io.byte(m_maxLength);
  io.byte(m_maxUsed);
  io.byte(m_font);
  io.byte(m_justification);
  io.truncated(m_lineSpacing);
  io.truncated(m_lengthMultiplier);
  io.truncated(m_heightMultiplier);
  m_place.fields(io);
}

Status MsV7TextNode::read(MsByteStream& stream) {
  if (Status status = MsV7GrElement::read(stream); failed(status)) return status;
  MsV7FieldReader reader(stream);
  std::uint16_t wordsToFollow = 0;
  fields(reader, wordsToFollow);
  // The stored count leaves out itself and the words before it, so these are added back.
  if (!failed(reader.status())) setWordCount(v7::kCountWord + 1 + wordsToFollow);
  return reader.status();
}

Status MsV7TextNode::write(MsByteStream& stream) {
  if (Status status = MsV7GrElement::write(stream); failed(status)) return status;
  MsV7FieldWriter writer(stream);
  std::uint16_t wordsToFollow = 0;  // until the components are written
  fields(writer, wordsToFollow);
  return writer.status();
}

Status MsV7TextNode::fixWordCounts(MsByteStream& stream, std::uint32_t ownBytes, std::uint32_t linkageBytes,
                                   std::uint32_t componentBytes) {
  return fixCountsWithComponents(stream, ownBytes, linkageBytes, componentBytes);
}

Status MsV7TextNode::readLinkage(std::uint32_t size, std::uint8_t header, std::uint16_t id, MsByteStream& stream) {
  if (id == v7::linkage::kTextAttributes) return m_attributes.read(size, stream);
  return MsV7GrElement::readLinkage(size, header, id, stream);
}

Status MsV7TextNode::writeLinkages(MsByteStream& stream) {
  if (Status status = MsV7GrElement::writeLinkages(stream); failed(status)) return status;
  return m_attributes.write(stream);
}

std::uint32_t MsV7TextNode::estimateWords() const {
  return MsV7GrElement::estimateWords() + (is3D() ? 25 : 17) + m_attributes.getLinkageWords();
}

std::unique_ptr<MsV7TextNode> MsV7TextNode::copyWithoutTexts() const {
  std::unique_ptr<MsV7TextNode> copy;
  if (is3D()) {
    copy = std::make_unique<MsV7TextNode3D>();
  } else {
    copy = std::make_unique<MsV7TextNode2D>();
  }
  copy->takeLooks(*this);
  copy->m_nodeNumber = m_nodeNumber;
  copy->m_maxLength = m_maxLength;
  copy->m_maxUsed = m_maxUsed;
  copy->m_font = m_font;
  copy->m_justification = m_justification;
  copy->m_lineSpacing = m_lineSpacing;
  copy->m_lengthMultiplier = m_lengthMultiplier;
  copy->m_heightMultiplier = m_heightMultiplier;
  copy->m_place = m_place;
  copy->m_attributes = m_attributes;
  return copy;
}

int MsV7TextNode::getColumn() const {
  // Attachments run row by row from 1 at the top left: middle centre is 5, and (5 - 1) % 3 gives
  // column 1.
  return (static_cast<int>(convertTextJustDgn2Attachment(m_justification)) - 1) % 3;
}

// A part of a node begins with this text: it hangs from the top of that, in the same column as the whole.
void MsV7TextNode::hangFrom(const MsV7Text& first) {
  if (m_attributes.isVertical) return m_place.setOrigin(first.getOrigin());
  m_justification = convertAttachmentDwg2Dgn(static_cast<TextAttachment>(1 + getColumn()));
  const KyGeVector3d step = m_place.toText(first.getOrigin() - getOrigin());
  // The origin of a text is its lower-left corner, so its height is added to reach the top: a step
  // of -50 and a height of 10 move the node by -40. Only a left-aligned node follows x; a centre
  // or right point has to stay on the line that the texts align to.
  m_place.move({getColumn() == 0 ? step.x : 0.0, step.y + first.getHeight(), 0.0});
}

MsV7Split MsV7TextNode::splitIfOversized(MsV7Database&, MsV7Elements& replacements, MsV7Elements&) {
  if (estimateWords() <= v7::kElementWordLimit) return MsV7Split::Kept;
  std::unique_ptr<MsV7TextNode> node = copyWithoutTexts();
  const std::uint32_t emptyNode = node->estimateWords();
  std::uint32_t words = emptyNode;
  const auto finish = [&] {
    node->computeRange();
    replacements.push_back(std::move(node));
  };
  // Has to come before detachChildren, which takes away the text looked up here.
  if (const MsV7Text* first = text(0)) node->hangFrom(*first);
  for (auto& child : detachChildren()) {
    const std::uint32_t more = child->estimateWords();
    if (words + more > v7::kElementWordLimit) {
      finish();
      node = copyWithoutTexts();
      // The copy starts from the place of the whole node, so each step is measured from there and
      // not from the part before.
      node->hangFrom(static_cast<MsV7Text&>(*child));
      words = emptyNode;
    }
    words += more;
    node->addChild(std::move(child));
  }
  finish();
  return MsV7Split::Replaced;
}
