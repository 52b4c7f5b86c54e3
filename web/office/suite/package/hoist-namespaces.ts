/*
 * Moves namespace declarations and Ignorable prefixes from inner elements to the root of an XML
 * part. A quick look at the text returns parts that need no work; otherwise the part is parsed,
 * the root's future declarations are settled first, and the inner elements are then checked
 * against them. Changes are gathered as edits on the source text and applied together at the end,
 * so the lookups in between still see the tree as it was parsed.
 */
import { attributeEdits, pairOf } from './merge.ts';
import { NS } from './namespaces.ts';
import { elementsMentioning, parse, patch, placed, rootTag, type XmlEdit } from './source-text.ts';
import { tokensOf } from './standalone.ts';
import { source, type XmlAttribute, type XmlElement } from './xml-tree.ts';

/**
 * Works on the text alone, to spare parsing. A mention of either word after the root tag, even in
 * plain text, only means that the full pass runs.
 */
function isGathered(text: string): boolean {
  const root = rootTag(text);
  if (!root || text.includes('xmlns', root.end) || text.includes('Ignorable', root.end)) return false;
  const [, doubled, single] = /[\s:]Ignorable\s*=\s*(?:"([^"]*)"|'([^']*)')/.exec(root.tag) ?? [];
  const ignorable = doubled ?? single;
  // A list with uneven spacing does not count as gathered, and is rewritten.
  return ignorable === undefined || ignorable === tokensOf(ignorable).join(' ');
}

/** The prefix that an attribute declares, "" for the default namespace; undefined when it declares none. */
function declaredBy({ name, prefix, localName }: XmlAttribute): string | undefined {
  if (name === 'xmlns') return '';
  return prefix === 'xmlns' ? localName : undefined;
}

/** Every prefix that the part declares, with the namespace it mostly means. */
function commonNamespaces(elements: readonly XmlElement[]): Map<string, string> {
  const counts = new Map<string, Map<string, number>>();
  for (const attribute of elements.flatMap((element) => element.attributes)) {
    const prefix = declaredBy(attribute);
    // The default namespace is left out, and `xml` is bound by the standard itself.
    if (!prefix || prefix === 'xml') continue;
    const namespaces = counts.get(prefix) ?? new Map<string, number>();
    counts.set(prefix, namespaces.set(attribute.value, (namespaces.get(attribute.value) ?? 0) + 1));
  }
  // On a tie the namespace met first stays, because only a higher count replaces it.
  const mostUsed = (namespaces: Map<string, number>) =>
    Array.from(namespaces).reduce((best, next) => (next[1] > best[1] ? next : best))[0];
  return new Map(Array.from(counts, ([prefix, namespaces]) => [prefix, mostUsed(namespaces)]));
}

/** What the root element declares, and will declare. */
class RootScope {
  /**
   * Attributes still to be written on the root; `bindings` also holds those it already has.
   */
  readonly added = new Map<string, string>();
  private readonly bindings = new Map<string, string>();

  constructor(root: XmlElement) {
    for (const attribute of root.attributes) {
      const prefix = declaredBy(attribute);
      if (prefix !== undefined) this.bindings.set(prefix, attribute.value);
    }
  }

  get(prefix: string): string | undefined {
    return this.bindings.get(prefix);
  }

  declare(prefix: string, namespace: string): void {
    this.bindings.set(prefix, namespace);
    this.added.set(`xmlns:${prefix}`, namespace);
  }

  /** A prefix for the namespace: the wished one if it can be, and a new one only if need be. */
  prefixFor(namespace: string, wished: string): string {
    if (this.bindings.get(wished) === namespace) return wished;
    // The default namespace is skipped, since an Ignorable list can only name prefixes.
    for (const [prefix, bound] of this.bindings) if (prefix && bound === namespace) return prefix;
    const stem = wished || 'ns';
    let prefix = stem;
    // If w14 already means something else, this tries w14_1, then w14_2, until one is unbound.
    for (let count = 1; this.bindings.has(prefix); count++) prefix = `${stem}_${count}`;
    this.declare(prefix, namespace);
    return prefix;
  }
}

const compatibility = (element: XmlElement, localName: string): XmlAttribute | undefined =>
  element.attributes.find(
    (attribute) =>
      attribute.localName === localName &&
      attribute.prefix !== null &&
      element.lookupNamespaceURI(attribute.prefix) === NS.mc,
  );

/** The prefixes that other rules on the same element rely on being ignorable there. */
function neededPrefixes(element: XmlElement): Set<string> {
  const rules = ['PreserveAttributes', 'PreserveElements', 'ProcessContent'];
  const names = rules.flatMap((rule) => tokensOf(compatibility(element, rule)?.value ?? ''));
  // "w14:paraId" yields "w14".
  return new Set(names.map((name) => name.slice(0, Math.max(0, name.indexOf(':')))));
}

/**
 * Gathers the namespace declarations and ignorable prefixes of a part on its root element. Some programs only look
 * there, and the pieces that an app puts into a part each bring their own.
 */
export function hoistNamespaces(text: string): string {
  if (isGathered(text)) return text;
  const root = parse(text);
  // The root comes first exactly once, so the loop below can skip it by position.
  const elements = [root, ...elementsMentioning(root, /xmlns|Ignorable/g).filter((element) => element !== root)];
  const scope = new RootScope(root);
  for (const [prefix, namespace] of commonNamespaces(elements)) {
    // What the root already declares wins, even if the prefix mostly means something else further
    // in.
    if (scope.get(prefix) === undefined) scope.declare(prefix, namespace);
  }

  const rootIgnorable = compatibility(root, 'Ignorable');
  const ignorable = new Set(tokensOf(rootIgnorable?.value ?? ''));
  const partText = placed(root).text;
  const edits: XmlEdit[] = [];

  function drop(element: XmlElement, name: string): void {
    const range = source.get(element)?.attrs.find((attribute) => attribute.name === name);
    if (!range) return;
    const pair = pairOf(partText, range);
    let { start } = pair;
    // The space before the attribute goes with it, so that no gap stays in the tag.
    while (/\s/.test(partText[start - 1] ?? '')) start--;
    edits.push({ start, end: pair.end, value: '' });
  }

  for (const element of elements.slice(1)) {
    for (const attribute of element.attributes) {
      const prefix = declaredBy(attribute);
      // A declaration that differs from the root's must stay, or the names below it would change
      // their meaning.
      if (prefix === undefined || scope.get(prefix) !== attribute.value) continue;
      const outer = element.parentNode?.lookupNamespaceURI(prefix || null) ?? null;
      // If an element in between binds the prefix to another namespace, dropping this declaration
      // would expose that one. Null means that nothing above declares it yet, and the root will.
      if (outer === null || outer === attribute.value) drop(element, attribute.name);
    }
    const own = compatibility(element, 'Ignorable');
    const tokens = tokensOf(own?.value ?? '');
    const namespaces = tokens.map((token) => element.lookupNamespaceURI(token));
    // With a prefix that cannot be resolved, the list stays where it is.
    if (!own || namespaces.includes(null)) continue;
    // The root may know the namespace by another prefix, so the token is translated and not just
    // moved.
    tokens.forEach((token, at) => ignorable.add(scope.prefixFor(namespaces[at] ?? '', token)));
    const needed = neededPrefixes(element);
    // Prefixes that other rules on this element use stay listed here as well as on the root.
    const kept = tokens.filter((token) => needed.has(token)).join(' ');
    if (!kept) drop(element, own.name);
    else if (kept !== own.value) edits.push(...attributeEdits(element, { [own.name]: kept }));
  }

  if (ignorable.size > 0) {
    // Choosing the name may itself declare a prefix, so this has to come before the root's edits
    // are made from `added`.
    const name = rootIgnorable?.name ?? `${scope.prefixFor(NS.mc, 'mc')}:Ignorable`;
    const value = Array.from(ignorable).join(' ');
    if (value !== rootIgnorable?.value) scope.added.set(name, value);
  }
  edits.push(...attributeEdits(root, Object.fromEntries(scope.added)));
  return patch(partText, edits);
}
