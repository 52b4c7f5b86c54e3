/*
 * Works out what an element owes to its ancestors and writes it out with that added.
 * `contextAttributes` gathers the additions, and two writers use them: `serialize` builds the text
 * anew from the tree, while `raw` patches the characters the element was read from and falls back
 * on `serialize` when there are none. Additions go on the outermost start tag only, as everything
 * inside inherits them from there. The tree itself is not changed.
 */
import { KNOWN_NS, NS } from './namespaces.ts';
import { attributesEnd, patch, placeOf, type XmlEdit } from './source-text.ts';
import { esc, source, type XmlAttribute, type XmlElement } from './xml-tree.ts';

/**
 * Text of an element that means the same without its document: with the namespace declarations, the language and the
 * compatibility rules that it had from the elements around it.
 */

/** What the suite's own tree and the browser's XML documents have in common. */
export interface MarkupNode {
  readonly nodeType: number;
  readonly nodeName?: string;
  readonly parentNode: MarkupNode | null;
  readonly childNodes?: ArrayLike<MarkupNode>;
  /** Of texts, comments, sections and instructions. */
  readonly data?: string;
  readonly verbatim?: boolean;
  readonly target?: string;
}

interface MarkupElement extends MarkupNode {
  readonly nodeName: string;
  readonly prefix: string | null;
  readonly localName: string;
  readonly attributes: ArrayLike<XmlAttribute>;
  readonly childNodes: ArrayLike<MarkupNode>;
  getAttribute(name: string): string | null;
  lookupNamespaceURI(prefix: string | null): string | null;
}

const XSI_TYPE = 'xsi:type';

const isDeclaration = ({ name, prefix }: XmlAttribute): boolean => name === 'xmlns' || prefix === 'xmlns';
/**
 * A node named `#document` does not count as an element even if its type is 1. The walk up the
 * ancestors ends there, and `write` goes straight to its children.
 */
const isElement = (node: MarkupNode | null): node is MarkupElement =>
  node?.nodeType === 1 && node.nodeName !== '#document';
/**
 * Without a colon `indexOf` gives -1, which is raised to 0 so that the result is empty. `a:b`
 * gives `a`.
 */
const prefixOf = (name: string): string => name.slice(0, Math.max(0, name.indexOf(':')));

export const tokensOf = (value: string): string[] => value.split(/\s+/).filter(Boolean);

/** The prefixes by which an element and its attributes name namespaces, in names as well as in values. */
function usedPrefixes(element: MarkupElement): string[] {
  const used = [element.prefix ?? ''];
  for (const attribute of Array.from(element.attributes)) {
    if (isDeclaration(attribute)) continue;
    const { name, prefix, localName, value } = attribute;
    if (prefix) used.push(prefix);
    // The value is itself a qualified name, so its prefix needs a declaration although no element
    // or attribute may bear it.
    if (name === XSI_TYPE) used.push(prefixOf(value));
    if (prefix && element.lookupNamespaceURI(prefix) === NS.mc) {
      // These values list bare prefixes or qualified names: `w14 a:b` yields `w14` and `a`.
      used.push(...tokensOf(value).map((token) => prefixOf(token) || token));
    }
    // `Requires` has no prefix of its own, so the namespace of its element has to tell that it
    // lists prefixes.
    if (
      localName === 'Requires' &&
      element.localName === 'Choice' &&
      element.lookupNamespaceURI(element.prefix) === NS.mc
    ) {
      used.push(...tokensOf(value));
    }
  }
  // XML itself binds `xml`, so it needs no declaration.
  return used.filter((prefix) => prefix !== '' && prefix !== 'xml');
}

interface ContextAttribute {
  value: string;
  /** Its tokens add up along the ancestors, so it replaces the element's own value. */
  united: boolean;
}

/**
 * Maps the attributes that the element's start tag needs to stand alone, its own declarations
 * included. The order of the steps matters: the ancestors are read first, then the compatibility
 * attributes get their prefixes, and only then are undeclared prefixes looked for.
 */
function contextAttributes(element: MarkupElement): Map<string, ContextAttribute> {
  const declarations = new Map<string, string>();
  const inherited = new Map<string, string>();
  const compatibility = new Map<string, { prefix: string; tokens: Set<string> }>();

  const chain: MarkupElement[] = [];
  for (let node: MarkupNode | null = element; isElement(node); node = node.parentNode) chain.push(node);
  // From the outermost element inwards, so that a nearer declaration or language overwrites a
  // farther one.
  for (const holder of chain.reverse()) {
    for (const attribute of Array.from(holder.attributes)) {
      const { name, prefix, localName, value } = attribute;
      if (isDeclaration(attribute)) declarations.set(name, value);
      else if (prefix === 'xml') inherited.set(name, value);
      else if (prefix && holder.lookupNamespaceURI(prefix) === NS.mc) {
        const tokens = compatibility.get(localName)?.tokens ?? new Set();
        // Keyed by local name, so that values join even where ancestors use different prefixes for
        // the namespace. `w14`, then `w15`, then `w15 w16` become `w14 w15 w16`.
        compatibility.set(localName, { prefix, tokens: tokens.union(new Set(tokensOf(value))) });
      }
    }
  }

  // The prefix an ancestor used may mean something else at the element. Another prefix of the same
  // namespace will do, but not the default namespace, which does not apply to attributes.
  function compatibilityPrefix(wanted: string): string {
    if (declarations.get(`xmlns:${wanted}`) === NS.mc) return wanted;
    for (const [name, namespace] of declarations) if (namespace === NS.mc && name !== 'xmlns') return name.slice(6);
    let prefix = 'mc';
    // Tries `mc`, `mc1`, `mc2` and so on until one is free. As it is then declared, the next call
    // finds it in the loop above.
    for (let count = 1; declarations.has(`xmlns:${prefix}`); count++) prefix = `mc${count}`;
    declarations.set(`xmlns:${prefix}`, NS.mc);
    return prefix;
  }
  const united = Array.from(compatibility, ([localName, { prefix, tokens }]) => ({
    name: `${compatibilityPrefix(prefix)}:${localName}`,
    value: Array.from(tokens).join(' '),
  }));

  const inScope = new Set(declarations.keys());
  const waiting = [element];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    for (const prefix of usedPrefixes(next)) {
      const declaration = `xmlns:${prefix}`;
      // A prefix may also be declared further inside, which the lookup from the using element
      // finds. Only prefixes bound nowhere are filled in.
      if (inScope.has(declaration) || next.lookupNamespaceURI(prefix) !== null) continue;
      // Asks for own keys only, so that a prefix such as `constructor` does not match something
      // inherited. Unknown prefixes stay undeclared.
      if (!Object.hasOwn(KNOWN_NS, prefix)) continue;
      inScope.add(declaration);
      declarations.set(declaration, KNOWN_NS[prefix as keyof typeof KNOWN_NS]);
    }
    // Reversed because `pop` takes from the end. Declarations are thus added in the order of first
    // use.
    waiting.push(...Array.from(next.childNodes).filter(isElement).reverse());
  }

  const context = new Map<string, ContextAttribute>();
  for (const [name, value] of [...declarations, ...inherited]) context.set(name, { value, united: false });
  for (const { name, value } of united) context.set(name, { value, united: true });
  return context;
}

/**
 * `>` is escaped too, since `]]>` may not stand in plain text.
 */
const escapeText = (text: string): string =>
  text.replace(/[&<>]/g, (char) => (char === '&' ? '&amp;' : char === '<' ? '&lt;' : '&gt;'));

function write(node: MarkupNode, context?: Map<string, ContextAttribute>): string {
  const { nodeType, data = '', target, childNodes = [] } = node;
  if (isElement(node)) return writeElement(node, context);
  switch (nodeType) {
    case 3:
      // Verbatim text is markup already, and escaping it would turn its tags into words.
      return node.verbatim ? data : escapeText(data);
    case 4:
      return `<![CDATA[${data}]]>`;
    case 7:
      return `<?${target} ${data}?>`;
    case 8:
      return `<!--${data}-->`;
    default:
      // Documents and other containers: each child goes through `serialize` and so gets a context
      // of its own.
      return Array.from(childNodes, serialize).join('');
  }
}

function writeElement(element: MarkupElement, context?: Map<string, ContextAttribute>): string {
  const { nodeName } = element;
  const attributes = new Map(Array.from(element.attributes, ({ name, value }) => [name, value]));
  for (const [name, { value, united }] of context ?? []) {
    // The element's own value holds, except for united ones, which contain its tokens already.
    if (united || !attributes.has(name)) attributes.set(name, value);
  }
  const tag = nodeName + Array.from(attributes, ([name, value]) => ` ${name}="${esc(value)}"`).join('');
  if (element.childNodes.length === 0) return `<${tag}/>`;
  // Children are written without a context, as the start tag around them now carries it.
  return `<${tag}>${Array.from(element.childNodes, (child) => write(child)).join('')}</${nodeName}>`;
}

/** The text of a node of either kind of tree, made to stand alone. */
export function serialize(node: MarkupNode | null | undefined): string {
  if (!node) return '';
  return write(node, isElement(node) ? contextAttributes(node) : undefined);
}

/** The element's text as it was read, made to stand alone by patching its start tag. */
export function raw(element: XmlElement): string {
  const place = placeOf(element);
  if (!place) return serialize(element);
  const { text, start, end } = place;
  const edits: XmlEdit[] = [];
  let added = '';
  for (const [name, { value, united }] of contextAttributes(element)) {
    const own = element.getAttribute(name);
    if (own === null) {
      // Gathered into one insertion, because `patch` would put several at one place in reverse
      // order.
      added += ` ${name}="${esc(value)}"`;
    } else if (united && own !== value) {
      const range = source.get(element)?.attrs.find((attribute) => attribute.name === name);
      // The recorded range counts from the start of the whole text, but the patch is applied to
      // the element's part of it.
      if (range) edits.push({ start: range.start - start, end: range.end - start, value: esc(value) });
    }
  }
  // Just before `>` or `/>`, again counted from the element's start.
  const at = attributesEnd(place) - start;
  if (added) edits.push({ start: at, end: at, value: added });
  return patch(text.slice(start, end), edits);
}
