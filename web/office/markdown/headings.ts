export const HEADING_TAGS = 'h1, h2, h3, h4, h5, h6';

/** A tag of inline HTML, which the editor library shows as itself among the text. */
export const INLINE_MARK = 'code[data-type="html-inline"]';

/** The heading's text as an outline shows it: without the tags that set faces and underlines. */
export function headingLabel(heading: Node): string {
  let label = '';
  for (const node of heading.childNodes) {
    if (node.nodeType === Node.TEXT_NODE) label += node.textContent ?? '';
    else if (node.nodeType === Node.ELEMENT_NODE && !(node as Element).matches(INLINE_MARK))
      label += headingLabel(node);
  }
  return label.replaceAll('\u200b', '').trim();
}
