import { decodeXml } from '../../../../src/common/xml.ts';

/**
 * A light tree of XML elements and texts that answers as much of the DOM as the suite uses. Where it was asked to, it
 * knows where each element lies in its text, so that a document is changed by patching that text.
 */

export type XmlNode = XmlElement | XmlText;

export interface XmlAttribute {
  name: string;
  prefix: string | null;
  localName: string;
  value: string;
}

/** Where an element lies in the text it was parsed from. */
export interface XmlSource {
  text: string;
  /** The start tag's "<". */
  start: number;
  /** Just after the start tag's ">". */
  openEnd: number;
  /** Just after the end tag's ">"; null when no end tag closed the element. */
  end: number | null;
  /** The raw value, without its quotes, is `text` from `start` to `end`. */
  attrs: SourceAttribute[];
}

export interface SourceAttribute {
  name: string;
  start: number;
  end: number;
}

export interface ParseOptions {
  /** Keeps text that is only white space, in every element. */
  keepWhitespace?: boolean;
  /** Records where every element lies. */
  source?: boolean;
  /** Rejects mismatched end tags and incomplete documents. */
  strict?: boolean;
  /** Local names of elements whose content stays one verbatim text: a tree of it would take too much memory. */
  verbatim?: readonly string[];
}

const XML_NAMESPACE = 'http://www.w3.org/XML/1998/namespace';

/** Far beyond any document. Whatever looks up an element's ancestors would take for ever in a deeper one. */
const DEEPEST = 1000;

/** Elements whose text counts even when it is only white space. */
const KEEPS_SPACE = new Set(
  (
    't v f formula formula1 formula2 oddHeader oddFooter evenHeader evenFooter firstHeader firstFooter text ' +
    'Data Font B I U S Sup Sub'
  ).split(' '),
);

/** The parsed text, shared by all elements of a tree. */
interface Origin {
  text: string;
  recorded: boolean;
}

interface QualifiedName {
  full: string;
  prefix: string | null;
  local: string;
}

function qualifiedName(full: string): QualifiedName {
  const colon = full.indexOf(':');
  return colon < 0
    ? { full, prefix: null, local: full }
    : { full, prefix: full.slice(0, colon), local: full.slice(colon + 1) };
}

const NO_NODES: readonly XmlNode[] = Object.freeze([]);
const NO_ELEMENTS: readonly XmlElement[] = Object.freeze([]);

export class XmlText {
  parentNode: XmlElement | null = null;
  data: string;
  /** The text is markup that was left unparsed. */
  readonly verbatim: boolean;

  constructor(data: string, verbatim = false) {
    this.data = data;
    this.verbatim = verbatim;
  }

  get nodeType(): 3 {
    return 3;
  }

  get localName(): null {
    return null;
  }

  get textContent(): string {
    return this.data;
  }

  get nodeValue(): string {
    return this.data;
  }

  remove(): void {
    this.parentNode?.detach(this);
  }
}

export class XmlElement {
  parentNode: XmlElement | null = null;
  private readonly names: QualifiedName;
  private nodes: readonly XmlNode[] = NO_NODES;
  /** The elements among `nodes`, once somebody asked. */
  private elements: readonly XmlElement[] | null = null;
  /** Undefined until the start tag is read for them: most elements are never asked. */
  private values: Map<string, string> | null | undefined;
  /** Undefined until somebody looks for a namespace. */
  private declares: boolean | undefined;
  private readonly origin: Origin | null;
  private readonly start: number;
  private readonly openEnd: number;
  private end: number;

  /** Without an origin the element stands for itself and has no attributes yet. */
  constructor(names: QualifiedName, origin: Origin | null = null, start = 0, openEnd = 0, end = -1) {
    this.names = names;
    this.origin = origin;
    this.values = origin ? undefined : null;
    this.start = start;
    this.openEnd = openEnd;
    this.end = end;
  }

  get nodeType(): 1 {
    return 1;
  }

  get nodeName(): string {
    return this.names.full;
  }

  get tagName(): string {
    return this.names.full;
  }

  get prefix(): string | null {
    return this.names.prefix;
  }

  get localName(): string {
    return this.names.local;
  }

  get childNodes(): readonly XmlNode[] {
    return this.nodes;
  }

  get children(): readonly XmlElement[] {
    if (this.nodes.length === 0) return NO_ELEMENTS;
    this.elements ??= this.nodes.filter((node) => node instanceof XmlElement);
    return this.elements;
  }

  get firstChild(): XmlNode | null {
    return this.nodes[0] ?? null;
  }

  get firstElementChild(): XmlElement | null {
    return this.children[0] ?? null;
  }

  get parentElement(): XmlElement | null {
    return this.parentNode;
  }

  get documentElement(): XmlElement {
    return this;
  }

  /** Qualified name to decoded value, in document order; null while there is none. */
  get attrs(): Map<string, string> | null {
    if (this.values === undefined) {
      this.values = null;
      for (const { name, start, end } of this.sourceAttributes()) {
        this.values ??= new Map();
        if (!this.values.has(name)) this.values.set(name, decodeXml(this.origin?.text.slice(start, end) ?? ''));
      }
    }
    return this.values?.size ? this.values : null;
  }

  get attributes(): XmlAttribute[] {
    return Array.from(this.attrs ?? [], ([name, value]) => {
      const { prefix, local } = qualifiedName(name);
      return { name, prefix, localName: local, value };
    });
  }

  getAttribute(name: string): string | null {
    return this.attrs?.get(name) ?? null;
  }

  hasAttribute(name: string): boolean {
    return this.getAttribute(name) !== null;
  }

  /** Unprefixed attributes are in no namespace, which an empty one asks for. */
  getAttributeNS(namespace: string | null, localName: string): string | null {
    if (!namespace) return this.getAttribute(localName);
    const found = this.attributes.find(
      ({ prefix, localName: local }) =>
        prefix !== null && prefix !== 'xmlns' && local === localName && this.lookupNamespaceURI(prefix) === namespace,
    );
    return found?.value ?? null;
  }

  setAttribute(name: string, value: unknown): void {
    this.values = (this.attrs ?? new Map<string, string>()).set(name, String(value));
  }

  removeAttribute(name: string): void {
    this.attrs?.delete(name);
  }

  lookupNamespaceURI(prefix: string | null): string | null {
    const declaration = prefix ? `xmlns:${prefix}` : 'xmlns';
    for (let element: XmlElement | null = this as XmlElement; element; element = element.parentNode) {
      const namespace = element.mayDeclare() ? element.getAttribute(declaration) : null;
      if (namespace !== null) return namespace;
    }
    return prefix === 'xml' ? XML_NAMESPACE : null;
  }

  get namespaceURI(): string | null {
    return this.lookupNamespaceURI(this.prefix);
  }

  get textContent(): string {
    const [only] = this.nodes;
    if (only instanceof XmlText && this.nodes.length === 1) return only.data;
    let text = '';
    const waiting = this.nodes.toReversed();
    for (let node = waiting.pop(); node; node = waiting.pop()) {
      if (node instanceof XmlText) text += node.data;
      else for (let at = node.nodes.length - 1; at >= 0; at--) waiting.push(node.nodes[at]!);
    }
    return text;
  }

  set textContent(value: unknown) {
    for (const node of this.nodes) node.parentNode = null;
    this.adopt([new XmlText(String(value))]);
  }

  getElementsByTagName(name: string): XmlElement[] {
    return below(this).filter((element) => name === '*' || element.nodeName === name);
  }

  getElementsByTagNameNS(namespace: string, localName: string): XmlElement[] {
    return below(this).filter(
      (element) =>
        (localName === '*' || element.localName === localName) &&
        (namespace === '*' || element.namespaceURI === namespace),
    );
  }

  /** Selectors are not supported. */
  querySelector(_selector: string): null {
    return null;
  }

  appendChild<Node extends XmlNode>(node: Node): Node {
    node.remove();
    this.add(node);
    return node;
  }

  remove(): void {
    this.parentNode?.detach(this);
  }

  replaceWith(...replacements: XmlNode[]): void {
    const parent = this.parentNode;
    if (!parent) return;
    for (const node of replacements) if (node !== this) node.remove();
    const at = parent.nodes.indexOf(this);
    this.parentNode = null;
    parent.adopt(parent.nodes.toSpliced(at, 1, ...replacements));
  }

  /** The copy has no parent, and no place in a text. */
  cloneNode(deep = false): XmlElement {
    const copy = new XmlElement(this.names);
    if (this.attrs) copy.values = new Map(this.attrs);
    if (!deep) return copy;
    for (const node of this.nodes) {
      copy.add(node instanceof XmlText ? new XmlText(node.data, node.verbatim) : node.cloneNode(true));
    }
    return copy;
  }

  /** Appends a node that has no parent. */
  add(node: XmlNode): void {
    if (this.nodes === NO_NODES) this.nodes = [];
    (this.nodes as XmlNode[]).push(node);
    this.elements = null;
    node.parentNode = this;
  }

  detach(node: XmlNode): void {
    this.nodes = this.nodes.filter((other) => other !== node);
    this.elements = null;
    node.parentNode = null;
  }

  /** Records where the element's end tag ends. */
  close(end: number): void {
    this.end = end;
  }

  static sourceOf(element: XmlElement): XmlSource | undefined {
    const { origin, start, openEnd, end } = element;
    if (!origin?.recorded) return undefined;
    return new ElementSource(origin.text, start, openEnd, end < 0 ? null : end, () => element.sourceAttributes());
  }

  private adopt(nodes: readonly XmlNode[]): void {
    this.nodes = nodes;
    this.elements = null;
    for (const node of nodes) node.parentNode = this;
  }

  /** Whether a look for namespace declarations is worth while, so that walking up reads few start tags. */
  private mayDeclare(): boolean {
    if (this.values !== undefined) return this.values !== null;
    this.declares ??= this.origin?.text.slice(this.start, this.openEnd).includes('xmlns') ?? false;
    return this.declares;
  }

  /** The pairs of a start tag; what has no quoted value is passed over. */
  private sourceAttributes(): SourceAttribute[] {
    const found: SourceAttribute[] = [];
    if (!this.origin) return found;
    const from = this.start + 1 + this.nodeName.length;
    const tag = this.origin.text.slice(from, this.openEnd);
    for (let equals = tag.indexOf('='), last = 0; equals >= 0; equals = tag.indexOf('=', last)) {
      const name = tag.slice(last, equals).trimEnd();
      let quote = equals + 1;
      while (isSpace(tag.charCodeAt(quote))) quote++;
      last = quote;
      const mark = tag[quote];
      if (mark !== '"' && mark !== "'") continue;
      const close = tag.indexOf(mark, quote + 1);
      if (close < 0) break;
      last = close + 1;
      const start = Math.max(...[' ', '\t', '\n', '\r'].map((space) => name.lastIndexOf(space))) + 1;
      if (start < name.length) found.push({ name: name.slice(start), start: from + quote + 1, end: from + close });
    }
    return found;
  }
}

class ElementSource implements XmlSource {
  readonly text: string;
  readonly start: number;
  readonly openEnd: number;
  readonly end: number | null;
  private readonly readAttributes: () => SourceAttribute[];

  constructor(
    text: string,
    start: number,
    openEnd: number,
    end: number | null,
    readAttributes: () => SourceAttribute[],
  ) {
    this.text = text;
    this.start = start;
    this.openEnd = openEnd;
    this.end = end;
    this.readAttributes = readAttributes;
  }

  get attrs(): SourceAttribute[] {
    return this.readAttributes();
  }
}

/** Where an element lies in the text it was parsed from, for elements of a tree that was parsed with `source`. */
export const source = { get: (element: XmlElement) => XmlElement.sourceOf(element) };

/** The element and all below it, in document order. */
export function* elementsOf(root: XmlElement): Generator<XmlElement> {
  const waiting = [root];
  for (let element = waiting.pop(); element; element = waiting.pop()) {
    yield element;
    const { children } = element;
    for (let at = children.length - 1; at >= 0; at--) waiting.push(children[at]!);
  }
}

const below = (root: XmlElement): XmlElement[] => Array.from(elementsOf(root)).slice(1);

/** Safe in a quoted attribute value and as text. White space is written so that an attribute keeps it. */
export function esc(value: unknown): string {
  return String(value).replace(/[&<>"\t\n\r]/g, (char) => ESCAPES[char] ?? char);
}

const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  '\t': '&#9;',
  '\n': '&#10;',
  '\r': '&#13;',
};

/** The text of an XML part. The encoding that its declaration names is not consulted. */
export function decode(bytes: Uint8Array): string {
  const starts = (...expected: number[]) => expected.every((byte, at) => bytes[at] === byte);
  if (starts(0xff, 0xfe) || starts(0x3c, 0, 0x3f, 0)) return new TextDecoder('utf-16le').decode(bytes);
  if (starts(0xfe, 0xff) || starts(0, 0x3c, 0, 0x3f)) return new TextDecoder('utf-16be').decode(bytes);
  return new TextDecoder().decode(bytes);
}

const isSpace = (code: number): boolean => code === 32 || (code >= 9 && code <= 13);

function isBlank(text: string, from: number, to: number): boolean {
  for (let at = from; at < to; at++) {
    const code = text.charCodeAt(at);
    if (!isSpace(code)) return code >= 160 && text.slice(at, to).trim() === '';
  }
  return true;
}

/** The position of the ">" that ends a start tag; a quoted one does not. */
export function tagEnd(text: string, from: number): number {
  for (let at = from; at < text.length; at++) {
    const code = text.charCodeAt(at);
    if (code === 62) return at;
    if (code !== 34 && code !== 39) continue;
    at = text.indexOf(code === 34 ? '"' : "'", at + 1);
    if (at < 0) return -1;
  }
  return -1;
}

/** The end of a document type declaration, whose internal subset stands in brackets. */
function declarationEnd(text: string, from: number): number {
  let depth = 0;
  for (let at = from; at < text.length; at++) {
    const char = text[at];
    if (char === '[') depth++;
    else if (char === ']') depth--;
    else if (char === '>' && depth <= 0) return at + 1;
  }
  return text.length;
}

function after(text: string, mark: string, from: number): number {
  const at = text.indexOf(mark, from);
  return at < 0 ? text.length : at + mark.length;
}

function fail(problem: string): never {
  throw new Error(`XML parse error: ${problem}`);
}

/** The root element, whose `parentNode` is the document. */
export function parse(input: string, options: ParseOptions = {}): XmlElement {
  const { keepWhitespace = false, source: recorded = false, strict = false, verbatim = [] } = options;
  const text = input.charCodeAt(0) === 0xfeff ? input.slice(1) : input;
  const origin: Origin = { text, recorded };
  const names = new Map<string, QualifiedName>();
  const document = new XmlElement(qualifiedName('#document'));
  let current = document;
  let depth = 0;
  const mayPreserve = keepWhitespace ? false : text.includes('xml:space');

  function keepsSpace(element: XmlElement): boolean {
    if (keepWhitespace || KEEPS_SPACE.has(element.localName)) return true;
    if (!mayPreserve) return false;
    let holder: XmlElement | null = element;
    while (holder && !holder.hasAttribute('xml:space')) holder = holder.parentNode;
    return holder?.getAttribute('xml:space') === 'preserve';
  }

  function addText(from: number, to: number): void {
    if (from >= to || current === document) return;
    if (isBlank(text, from, to) && !keepsSpace(current)) return;
    const raw = text.slice(from, to);
    current.add(new XmlText(raw.includes('&') ? decodeXml(raw) : raw));
  }

  /** Gives the position after the end tag. */
  function closeElement(at: number): number {
    const close = text.indexOf('>', at);
    if (close < 0) fail('unterminated end tag');
    const name = text.slice(at + 2, close).trim();
    if (strict && (current === document || current.nodeName !== name)) fail(`mismatched end tag ${name}`);
    let closed: XmlElement | null = current;
    let left = 1;
    for (; closed && closed !== document && closed.nodeName !== name; left++) closed = closed.parentNode;
    if (closed && closed !== document) {
      closed.close(close + 1);
      current = closed.parentNode ?? document;
      depth -= left;
    }
    return close + 1;
  }

  /** Gives the position after the start tag, or after the content that stays verbatim. */
  function openElement(at: number): number {
    const close = tagEnd(text, at + 1);
    if (close < 0) fail('unterminated start tag');
    let nameEnd = at + 1;
    while (nameEnd < close && !isSpace(text.charCodeAt(nameEnd)) && text.charCodeAt(nameEnd) !== 47) nameEnd++;
    const full = text.slice(at + 1, nameEnd);
    let name = names.get(full);
    if (!name) names.set(full, (name = qualifiedName(full)));
    const empty = text.charCodeAt(close - 1) === 47;
    const element = new XmlElement(name, origin, at, close + 1, empty ? close + 1 : -1);
    current.add(element);
    if (empty) return close + 1;
    current = element;
    depth++;
    if (depth > DEEPEST) fail('elements nested too deeply');
    if (!verbatim.includes(name.local)) return close + 1;
    const end = text.indexOf(`</${full}`, close);
    if (end < 0) return close + 1;
    if (end > close + 1) element.add(new XmlText(text.slice(close + 1, end), true));
    return end;
  }

  let at = 0;
  while (at < text.length) {
    const open = text.indexOf('<', at);
    addText(at, open < 0 ? text.length : open);
    if (open < 0) break;
    const next = text.charCodeAt(open + 1);
    if (next === 47) {
      at = closeElement(open);
    } else if (next === 63) {
      at = after(text, '?>', open + 2);
    } else if (next !== 33) {
      at = openElement(open);
    } else if (text.startsWith('<!--', open)) {
      at = after(text, '-->', open + 4);
    } else if (text.startsWith('<![CDATA[', open)) {
      at = after(text, ']]>', open + 9);
      const end = text.startsWith(']]>', at - 3) ? at - 3 : at;
      if (current !== document) current.add(new XmlText(text.slice(open + 9, end)));
    } else {
      at = declarationEnd(text, open + 2);
    }
  }

  const root = document.firstElementChild;
  if (!root) fail('no root element');
  if (strict && (current !== document || document.children.length > 1)) fail('incomplete document');
  return root;
}
