/*
 * Cuts relationship links out of a part's XML by patching the source text, so whatever lies
 * outside the edits stays as written. Elements are searched for attributes that carry one of the
 * given ids, and each hit becomes one edit on the original offsets.
 */
import { NS } from '../package/namespaces.ts';
import { attributesEnd, parse, patch, placed, type XmlEdit } from '../package/source-text.ts';
import { elementsOf, type XmlElement } from '../package/xml-tree.ts';

/**
 * A matching value is not enough: the prefix must also resolve to the relationships namespace, so
 * an ordinary attribute that happens to say "rId1" stays.
 */
function linksIn(element: XmlElement, ids: ReadonlySet<string>): string[] {
  return element.attributes
    .filter(({ name, value }) => ids.has(value) && /:(?:id|embed|link|href|pict|dm|lo|qs|cs)$/.test(name))
    .filter(({ prefix }) => element.lookupNamespaceURI(prefix) === NS.rel)
    .map(({ name }) => name);
}

/** The text without what leads through these relationships: an element that is nothing but a link goes as a whole. */
export function removeLinks(text: string, ids: ReadonlySet<string>): string {
  if (ids.size === 0 || !Array.from(ids).some((id) => text.includes(`"${id}"`) || text.includes(`'${id}'`)))
    return text;
  const edits: XmlEdit[] = [];
  const root = parse(text);
  for (const element of elementsOf(root)) {
    const names = linksIn(element, ids);
    if (names.length === 0) continue;
    const place = placed(element);
    // The root is kept even when childless, since the part needs one.
    if (element.children.length === 0 && element !== root) {
      edits.push({ start: place.start, end: place.end, value: '' });
      continue;
    }
    const tag = text.slice(place.start, attributesEnd(place));
    const pattern = new RegExp(`\\s+(?:${names.join('|')})\\s*=\\s*(?:"[^"]*"|'[^']*')`, 'g');
    edits.push({ start: place.start, end: place.start + tag.length, value: tag.replace(pattern, '') });
  }
  return patch(text, edits);
}
