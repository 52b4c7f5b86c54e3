import { alternate } from './alternates.ts';
import { type IdentityRecord, identityAttribute } from './identity-attribute.ts';
import { KNOWN_NS, NS } from './namespaces.ts';
import type { PackageRelationship, SourcePackage } from './source-package.ts';
import { parse, patch, placed, type XmlEdit } from './source-text.ts';
import { raw } from './standalone.ts';
import { elementsOf, source, type XmlAttribute, type XmlElement } from './xml-tree.ts';

/** A relationship that copied markup needs. What the package does not know of it is absent. */
export interface FragmentDependency extends Partial<Omit<PackageRelationship, 'id'>> {
  /** The package and the part that it comes from. */
  source: string;
  owner: string;
  id: string | null;
}

export interface FragmentIdentity extends IdentityRecord {
  source: string;
  /** Set when this identity belongs to a copy within the fragment's own. */
  copy?: string;
}

/**
 * An element on its way to another place or document. Tokens stand for its relationship ids (`deps`) and for the
 * identities of its objects (`ids`), which differ where it arrives. It is plain data, so it can cross between pages.
 */
export interface Fragment {
  xml: string;
  deps: FragmentDependency[];
  ids: FragmentIdentity[];
  source: string;
  part: string;
  /** The alternatives that the element is one of, and which are written once. */
  record: string | null;
  /** All that was duplicated together. */
  copy?: string;
  copyDefinitions?: FragmentIdentity[];
}

/** U+0001 cannot occur in a document, so a token never meets its text. */
export const TOKEN = /\u0001(rel|id):(\d+)\u0001/g;

const tokenOf = (kind: 'rel' | 'id', index: number): string => `\u0001${kind}:${index}\u0001`;

export function isRelationshipAttribute(element: XmlElement, { prefix, localName }: XmlAttribute): boolean {
  if (prefix === null || prefix === 'xmlns') return false;
  const namespace = element.lookupNamespaceURI(prefix);
  return namespace === NS.rel || namespace === NS.strictRel || (namespace === KNOWN_NS.o && localName === 'relid');
}

export interface FragmentOrigin {
  pkg?: SourcePackage | null;
  /** The id of a package, where there is none at hand. */
  source?: string;
  part?: string;
}

export function fragment(element: XmlElement, { pkg, source: packageId = '', part = '' }: FragmentOrigin): Fragment {
  const record = alternate(element);
  const from = pkg?.id ?? packageId;
  const root = parse(record?.xml ?? raw(element));
  const relationships = new Map(pkg?.rels(part).map((relationship) => [relationship.id, relationship]));
  const deps: FragmentDependency[] = [];
  const ids: FragmentIdentity[] = [];
  const edits: XmlEdit[] = [];

  function tokenFor(holder: XmlElement, attribute: XmlAttribute): string | null {
    const { value } = attribute;
    if (isRelationshipAttribute(holder, attribute)) {
      if (!value) return null;
      return tokenOf('rel', deps.push({ ...relationships.get(value), source: from, owner: part, id: value }) - 1);
    }
    const identity = identityAttribute(holder, attribute, part);
    return identity && tokenOf('id', ids.push({ ...identity, source: from }) - 1);
  }

  for (const holder of elementsOf(root)) {
    const ranges = source.get(holder)?.attrs ?? [];
    for (const attribute of holder.attributes) {
      const range = ranges.find(({ name }) => name === attribute.name);
      const token = range && tokenFor(holder, attribute);
      if (token) edits.push({ start: range.start, end: range.end, value: token });
    }
  }
  return { xml: patch(placed(root).text, edits), deps, ids, source: from, part, record: record?.id ?? null };
}

/** A fragment for text that was cut from another one's. */
export function slice(whole: Fragment, xml: string): Fragment {
  const deps: FragmentDependency[] = [];
  const ids: FragmentIdentity[] = [];
  const renumbered = new Map<string, string>();
  const text = xml.replace(TOKEN, (token, kind: 'rel' | 'id', index: string) => {
    const known = renumbered.get(token);
    if (known) return known;
    const [dependency, identity] = [whole.deps[Number(index)], whole.ids[Number(index)]];
    if (kind === 'rel' ? !dependency : !identity) throw new Error('Invalid fragment token');
    const position = kind === 'rel' ? deps.push(dependency!) - 1 : ids.push(identity!) - 1;
    renumbered.set(token, tokenOf(kind, position));
    return tokenOf(kind, position);
  });
  return { ...whole, xml: text, deps, ids, record: null };
}
