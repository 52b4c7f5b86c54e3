import { KNOWN_NS, NS, STRICT_ROOT, TRANSITIONAL_ROOT } from './namespaces.ts';
import { attributesEnd, parse, parseWhole, patch, placed, type XmlEdit } from './source-text.ts';
import { elementsOf, esc, source, type XmlAttribute, type XmlElement, XmlText } from './xml-tree.ts';

/**
 * Office Open XML has two dialects. The suite reads both and writes the Transitional one, which every program reads; a
 * Strict part is converted by changing exactly the characters that differ.
 */

const WORDS = 'officeDocument|wordprocessingml|drawingml|spreadsheetml|presentationml';
const STRICT_NAME = new RegExp(`^${STRICT_ROOT.replaceAll('.', '\\.')}(${WORDS}|schemaLibrary)/(.*)$`, 's');
const TRANSITIONAL_NAME = new RegExp(`^${TRANSITIONAL_ROOT.replaceAll('.', '\\.')}(${WORDS})/2006/(.*)$`, 's');

const toTransitional = (name: string): string =>
  name.replace(STRICT_NAME, (_, word: string, rest: string) => {
    const renamed = rest.replace(/(^|\/)(extended|custom)Properties$/, '$1$2-properties');
    return `${TRANSITIONAL_ROOT}${word}/2006/${renamed}`;
  });

const toStrict = (name: string): string =>
  name.replace(TRANSITIONAL_NAME, (_, word: string, rest: string) => {
    const renamed = rest.replace(/(^|\/)(extended|custom)-properties$/, '$1$2Properties');
    return `${STRICT_ROOT}${word}/${renamed}`;
  });

const NUMBER = '[+-]?(?:\\d+(?:\\.\\d*)?|\\.\\d+)';
const PERCENTAGE = new RegExp(`^(${NUMBER})%$`);
const MEASURE = new RegExp(`^(${NUMBER})(mm|cm|in|pt|pc|pi)$`);

/** "50%" is 50000 in Transitional files. */
const convertPercentage = (value: string): string =>
  value.replace(PERCENTAGE, (_, number: string) => String(Math.round(Number(number) * 1000)));

/** What a unit holds of the twentieths of a point in which Transitional files measure. */
const TWENTIETHS = { mm: 1440 / 25.4, cm: 1440 / 2.54, in: 1440, pt: 20, pc: 240, pi: 240 };

const convertMeasure = (value: string): string =>
  value.replace(MEASURE, (_, number: string, unit: keyof typeof TWENTIETHS) =>
    String(Math.round(Number(number) * TWENTIETHS[unit])),
  );

const STRICT_WORD = `${STRICT_ROOT}wordprocessingml/main`;
const STRICT_DRAWING = `${STRICT_ROOT}drawingml/`;

/** Attributes of drawings that hold words or codes: a chart's number format "0%" is no percentage. */
const TEXTS = new Set(['formatCode', 'name', 'title', 'descr', 'tooltip', 'typeface', 'phldrT']);

function convertAttribute(
  { localName }: XmlElement,
  namespace: string | null,
  { name, prefix, localName: attribute, value }: XmlAttribute,
): string {
  const isDrawing = namespace?.startsWith(STRICT_DRAWING) ?? false;
  const namesVocabulary =
    name === 'xmlns' ||
    prefix === 'xmlns' ||
    (name === 'Type' && localName === 'Relationship' && namespace === NS.pkg) ||
    attribute === 'uri' ||
    (name === 'minVer' && localName === 'dataModelExt' && namespace === KNOWN_NS.dsp);
  if (namesVocabulary) return toTransitional(value);
  if (isDrawing && prefix === null && !TEXTS.has(name)) return convertPercentage(value);
  if (localName === 'tab' && attribute === 'pos' && namespace === STRICT_WORD) return convertMeasure(value);
  return value;
}

const CONDITIONS = [
  'firstRow',
  'lastRow',
  'firstColumn',
  'lastColumn',
  'oddVBand',
  'evenVBand',
  'oddHBand',
  'evenHBand',
  'firstRowLastColumn',
  'firstRowFirstColumn',
  'lastRowFirstColumn',
  'lastRowLastColumn',
];

/** Strict files flag the table conditions by single attributes, others by one value of twelve digits. */
function conditionsAttribute(element: XmlElement): string {
  const flags = CONDITIONS.map((name) => element.getAttributeNS(STRICT_WORD, name) ?? '');
  const value = flags.map((flag) => (['1', 'true', 'on'].includes(flag) ? '1' : '0')).join('');
  const bound = element.attributes.find(
    ({ prefix }) => prefix !== null && prefix !== 'xmlns' && element.lookupNamespaceURI(prefix) === STRICT_WORD,
  );
  const prefix = element.prefix ?? bound?.prefix ?? 'w';
  const declaration = element.lookupNamespaceURI(prefix) === null ? ` xmlns:${prefix}="${NS.w}"` : '';
  return `${declaration} ${prefix}:val="${value}"`;
}

function editsOf(element: XmlElement): XmlEdit[] {
  const edits: XmlEdit[] = [];
  const { namespaceURI, localName } = element;
  const ranges = new Map(source.get(element)?.attrs.map((range) => [range.name, range]));
  for (const attribute of element.attributes) {
    const value = convertAttribute(element, namespaceURI, attribute);
    const range = ranges.get(attribute.name);
    if (range && value !== attribute.value) edits.push({ start: range.start, end: range.end, value: esc(value) });
  }
  if (localName === 'cnfStyle' && namespaceURI === STRICT_WORD && element.getAttributeNS(STRICT_WORD, 'val') === null) {
    const at = attributesEnd(placed(element));
    edits.push({ start: at, end: at, value: conditionsAttribute(element) });
  }
  if ((localName === 'pctWidth' || localName === 'pctHeight') && namespaceURI === KNOWN_NS.wp14) {
    const { text, openEnd, end } = placed(element);
    const value = convertPercentage(element.textContent);
    if (value !== element.textContent) edits.push({ start: openEnd, end: text.lastIndexOf('</', end - 1), value });
  }
  return edits;
}

/** The cells of a worksheet seldom declare a namespace, and otherwise need no look. */
function parseFor(text: string): XmlElement {
  const root = parse(text);
  for (const { firstChild } of elementsOf(root)) {
    if (firstChild instanceof XmlText && firstChild.verbatim && firstChild.data.includes(STRICT_ROOT)) {
      return parseWhole(text);
    }
  }
  return root;
}

/** Text is stored as UTF-8, whatever its declaration said of the bytes it came from. */
export const declareUtf8 = (text: string): string =>
  text.replace(/^(<\?xml[^>]*?\sencoding\s*=\s*)(["'])(?!utf-8\2)[^"']*\2/i, '$1$2UTF-8$2');

/** The text of a part in Transitional form; the very same string when there is nothing to convert. */
export function transitionalXML(text: string): string {
  if (!text.includes(STRICT_ROOT)) return text;
  const root = parseFor(text);
  const edits = Array.from(elementsOf(root), editsOf).flat();
  if (edits.length === 0) return text;
  return declareUtf8(patch(placed(root).text, edits));
}

/** The text with the Strict names of its namespaces. Nothing else is converted. */
export function strictXML(text: string): string {
  return text.replace(
    /\b((?:xmlns(?::[\w.-]+)?|uri|Type)\s*=\s*)(?:"([^"]*)"|'([^']*)')/g,
    (_, name: string, doubled?: string, single?: string) =>
      doubled === undefined ? `${name}'${toStrict(single ?? '')}'` : `${name}"${toStrict(doubled)}"`,
  );
}
