import { clarkName, foldNamespace, NS, STRICT_MAIN } from './namespaces.ts';
import { schema } from './schema.ts';
import { attributesEnd, escapeValue, parse, patch, placed, type XmlEdit } from './source-text.ts';
import { elementsOf, esc, source, type XmlElement } from './xml-tree.ts';

/** Changes to elements that the suite did not write: only what is named changes, and all other text stays. */

/** XML text; several texts stand for several elements, and none for the removal of all. */
export type Markup = string | readonly string[];

const textsOf = (markup: Markup): readonly string[] => (typeof markup === 'string' ? [markup] : markup);

export const clarkNameOf = (element: XmlElement): string => clarkName(element.namespaceURI, element.localName);

function foldClark(name: string): string {
  const end = name.indexOf('}');
  return clarkName(foldNamespace(name.slice(1, end)), name.slice(end + 1));
}

/** The place of each name in its type's order. */
function ranksOf(type: string): Map<string, number> {
  const slots = Object.hasOwn(schema.types, type) ? schema.types[type] : undefined;
  if (!slots) throw new Error(`No schema order for ${type}`);
  const ranks = new Map<string, number>();
  slots.forEach((names, rank) => {
    for (const name of names) {
      const [prefix = '', local = ''] = name.split(':');
      const namespace = schema.namespaces[prefix as keyof typeof schema.namespaces];
      ranks.set(name.startsWith('{') ? name : clarkName(namespace, local), rank);
    }
  });
  return ranks;
}

const ALTERNATIVES = new Set(['AlternateContent', 'Choice', 'Fallback']);

/** An element that wraps alternatives stands where the first of them would. */
function rankOf(element: XmlElement, ranks: ReadonlyMap<string, number>): number | undefined {
  const own = ranks.get(foldClark(clarkNameOf(element)));
  if (own !== undefined || !ALTERNATIVES.has(element.localName) || element.namespaceURI !== NS.mc) return own;
  const inner = element.children.flatMap((child) => rankOf(child, ranks) ?? []);
  return inner.length > 0 ? Math.min(...inner) : undefined;
}

/** Declares the Strict names in text for a Strict parent. */
function strictDeclarations(markup: string): string {
  return markup.replace(/(\sxmlns(?::[\w.-]+)?\s*=\s*)(["'])([^"']*)\2/g, (declaration, name, quote, namespace) => {
    const [strict] = Array.from(STRICT_MAIN).find(([, transitional]) => transitional === namespace) ?? [];
    return strict ? `${name}${quote}${strict}${quote}` : declaration;
  });
}

/**
 * Puts children into an element, in the order that its schema type asks for. `owned` maps "{namespace}name" to the new
 * text of all children of that name.
 */
export function merge(xml: string, owned: Readonly<Record<string, Markup>>, type: string): string {
  const pending = new Map(Object.entries(owned).map(([name, markup]) => [foldClark(name), textsOf(markup)]));
  if (pending.size === 0) return xml;
  const root = parse(xml);
  const ranks = ranksOf(type);
  if (STRICT_MAIN.has(root.namespaceURI)) {
    for (const [name, texts] of pending) pending.set(name, texts.map(strictDeclarations));
  }

  const { text, openEnd, end } = placed(root);
  const closed = text[openEnd - 2] === '/';
  const contentEnd = closed ? openEnd : text.lastIndexOf('</', end - 1);
  const pieces: { order: number; text: string }[] = [];
  const met = new Set<string>();
  let order = -1;
  let at = openEnd;
  for (const child of root.children) {
    const place = placed(child);
    pieces.push({ order, text: text.slice(at, place.start) });
    order = rankOf(child, ranks) ?? order;
    const name = foldClark(clarkNameOf(child));
    const replacement = pending.get(name);
    if (!replacement) pieces.push({ order, text: text.slice(place.start, place.end) });
    else if (!met.has(name)) pieces.push({ order, text: replacement.join('') });
    if (replacement) met.add(name);
    at = place.end;
  }
  pieces.push({ order, text: text.slice(at, contentEnd) });
  for (const [name, texts] of pending) {
    if (met.has(name)) continue;
    const rank = ranks.get(name);
    if (rank === undefined) throw new Error(`Owned child is absent from the schema table: ${name}`);
    pieces.push({ order: rank, text: texts.join('') });
  }
  const content = pieces
    .sort((a, b) => a.order - b.order)
    .map((piece) => piece.text)
    .join('');
  if (closed && content === '') return text;
  return closed
    ? `${text.slice(0, openEnd - 2)}>${content}</${root.nodeName}>${text.slice(end)}`
    : text.slice(0, openEnd) + content + text.slice(contentEnd);
}

/** Replaces the root's children by key, wherever they stand; new ones go last. */
export function mergeBag(
  xml: string,
  bag: ReadonlyMap<string, Markup>,
  keyOf: (child: XmlElement) => string | null = clarkNameOf,
): string {
  const root = parse(xml);
  const edits: XmlEdit[] = [];
  const met = new Set<string>();
  for (const child of root.children) {
    const key = keyOf(child);
    const markup = key === null ? undefined : bag.get(key);
    if (key === null || markup === undefined) continue;
    const { start, end } = placed(child);
    edits.push({ start, end, value: met.has(key) ? '' : textsOf(markup).join('') });
    met.add(key);
  }
  const added = Array.from(bag, ([key, markup]) => (met.has(key) ? '' : textsOf(markup).join(''))).join('');
  const { text, openEnd, end } = placed(root);
  if (added && text[openEnd - 2] === '/') {
    edits.push({ start: openEnd - 2, end: openEnd, value: `>${added}</${root.nodeName}>` });
  } else if (added) {
    const at = text.lastIndexOf('</', end - 1);
    edits.push({ start: at, end: at, value: added });
  }
  return patch(text, edits);
}

/** Null or undefined removes an attribute. */
export type AttributeValues = Readonly<Record<string, unknown>>;

export function attributeEdits(element: XmlElement, values: AttributeValues): XmlEdit[] {
  const place = placed(element);
  const ranges = source.get(element)?.attrs ?? [];
  const edits: XmlEdit[] = [];
  let added = '';
  for (const [name, value] of Object.entries(values)) {
    const range = ranges.find((attribute) => attribute.name === name);
    if (range && value != null) edits.push({ start: range.start, end: range.end, value: escapeValue(value) });
    else if (range) edits.push({ ...pairOf(place.text, range), value: '' });
    else if (value != null) added += ` ${name}="${esc(value)}"`;
  }
  const at = attributesEnd(place);
  if (added) edits.push({ start: at, end: at, value: added });
  return edits;
}

/** A whole `name="value"`, from the range of its value. */
export function pairOf(text: string, { name, start, end }: { name: string; start: number; end: number }) {
  return { start: text.lastIndexOf(name, start - 1), end: end + 1 };
}

/** Sets and removes attributes of the root element. */
export function attributes(xml: string, values: AttributeValues): string {
  if (Object.keys(values).length === 0) return xml;
  const root = parse(xml);
  return patch(placed(root).text, attributeEdits(root, values));
}

/**
 * Changes attributes all over a text. `change` gives an element's new values, or nothing; all characters but those of the
 * start tags that change stay.
 */
export function patchStartTags(
  xml: string,
  change: (element: XmlElement) => AttributeValues | null | undefined,
): string {
  const root = parse(xml);
  const edits = Array.from(elementsOf(root)).flatMap((element) => attributeEdits(element, change(element) ?? {}));
  return edits.length > 0 ? patch(placed(root).text, edits) : xml;
}
