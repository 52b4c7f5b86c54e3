import { codedError, errorMessage, hasErrorCode } from '../../../../src/common/errors.ts';
import { NS } from './namespaces.ts';
import { decodePart, owner, resolve } from './part-names.ts';
import type { ReadRelationship } from './relationships.ts';
import { parse } from './source-text.ts';
import { newId } from './unique-id.ts';
import { decode, type XmlElement } from './xml-tree.ts';
import { type Bytes, read, requireRoom, type ZipEntries } from './zip.ts';

export interface PackageRelationship extends ReadRelationship {
  /** The part that an internal relationship leads to. Absent when its target names no part at all. */
  part?: string;
  /** Of an internal target, from its "#" on. */
  fragment?: string;
}

export interface PackageProblem {
  part: string;
  why: string;
}

/** An office document as it was opened. Nothing in it ever changes. */
export interface SourcePackage {
  readonly id: string;
  /** In the archive's order. */
  readonly names: readonly string[];
  readonly main: string | null;
  /** Names compare exactly. */
  has(name: string): boolean;
  /** The part of that name, or else one whose name differs in letter case only. */
  find(name: string): string | undefined;
  /** The content type. */
  type(name: string): string | null;
  /** The relationships of a part, or of the package itself (""). */
  rels(owner: string): readonly PackageRelationship[];
  /** A fresh copy. */
  bytes(name: string): Bytes | undefined;
  text(name: string): string | null;
  /** A fresh tree, in which the cells of a worksheet are one verbatim text. */
  xml(name: string): XmlElement | null;
  /** What was wrong with the package's lists. */
  problems(): PackageProblem[];
}

const CONTENT_TYPES = '[Content_Types].xml';
const SOURCE_MISSING = 'OOXML_SOURCE_MISSING';

const packages = new Map<string, SourcePackage>();

/** Any package that this page has opened. Copied objects name the one they come from. */
export const registeredPackage = (id: string): SourcePackage | undefined => packages.get(id);

export const missingSource = (message: string) => codedError(SOURCE_MISSING, message);

/** Whether a failure means that a part or relationship is not where it was said to be. */
export const sourceMissing = (error: unknown): boolean => hasErrorCode(error, SOURCE_MISSING);

const isOfficeDocument = ({ type }: PackageRelationship): boolean =>
  type === `${NS.rel}/officeDocument` || type === `${NS.strictRel}/officeDocument`;

/** Finds by exact name, and otherwise without regard to letter case, in which packages are often careless. */
function caselessMap<T>(entries: Iterable<readonly [string, T]>): (name: string) => T | undefined {
  const exact = new Map(entries);
  const folded = new Map<string, T>();
  for (const [name, value] of exact) {
    if (!folded.has(name.toLowerCase())) folded.set(name.toLowerCase(), value);
  }
  return (name) => exact.get(name) ?? folded.get(name.toLowerCase());
}

/** Makes a package of parts, whose bytes it takes over, and registers it. */
export function buildPackage(parts: ReadonlyMap<string, Bytes>, { id = newId() } = {}): SourcePackage {
  if (packages.has(id)) throw new Error('Duplicate source package identity');
  const names = Object.freeze(Array.from(parts.keys()));
  const find = caselessMap(names.map((name) => [name, name]));
  const problems: PackageProblem[] = [];
  const report = (part: string, error: unknown) => problems.push(Object.freeze({ part, why: errorMessage(error) }));

  function rootChildren(name: string | undefined): readonly XmlElement[] {
    const bytes = parts.get(name ?? '');
    if (name === undefined || !bytes) return [];
    try {
      return parse(decode(bytes)).children;
    } catch (error) {
      report(name, error);
      return [];
    }
  }

  const listed = rootChildren(find(CONTENT_TYPES));
  const typesBy = (local: string, key: string, keyOf: (value: string) => string) =>
    listed
      .filter(({ localName }) => localName === local)
      .map((entry) => [keyOf(entry.getAttribute(key) ?? ''), entry.getAttribute('ContentType')] as const);
  const defaults = new Map(typesBy('Default', 'Extension', (extension) => extension.toLowerCase()));
  const overrides = caselessMap(typesBy('Override', 'PartName', (name) => decodePart(name.replace(/^\//, ''))));

  function relationship(from: string, relsPart: string, entry: XmlElement): PackageRelationship {
    const read = {
      id: entry.getAttribute('Id'),
      type: entry.getAttribute('Type'),
      target: entry.getAttribute('Target') ?? '',
      external: entry.getAttribute('TargetMode') === 'External',
    };
    if (read.external) return Object.freeze(read);
    try {
      const { part, fragment } = resolve(from, read.target);
      return Object.freeze({ ...read, part: find(part) ?? part, fragment });
    } catch (error) {
      report(relsPart, error);
      return Object.freeze(read);
    }
  }

  const relationships = new Map<string, readonly PackageRelationship[]>();
  for (const name of names.filter((part) => part.toLowerCase().endsWith('.rels'))) {
    const from = owner(name);
    const entries = rootChildren(name).filter(
      (entry) => entry.localName === 'Relationship' && entry.namespaceURI === NS.pkg,
    );
    relationships.set(find(from) ?? from, Object.freeze(entries.map((entry) => relationship(from, name, entry))));
  }
  const none: readonly PackageRelationship[] = Object.freeze([]);
  const rels = (part: string) => relationships.get(part) ?? none;

  function text(name: string): string | null {
    const bytes = parts.get(name);
    return bytes ? decode(bytes) : null;
  }

  const pkg: SourcePackage = Object.freeze({
    id,
    names,
    main: rels('').find(isOfficeDocument)?.part ?? null,
    has: (name: string) => parts.has(name),
    find,
    type(name: string) {
      if (!parts.has(name)) return null;
      return overrides(name) ?? defaults.get(name.slice(name.lastIndexOf('.') + 1).toLowerCase()) ?? null;
    },
    rels,
    bytes: (name: string) => parts.get(name)?.slice(),
    text,
    xml(name: string) {
      const source = text(name);
      return source === null ? null : parse(source);
    },
    problems: () => [...problems],
  });
  packages.set(id, pkg);
  return pkg;
}

/** Opens an archive, or what `read` of the ZIP layer gave for one. */
export async function open(
  input: Uint8Array | ArrayBuffer | ZipEntries,
  options: { id?: string } = {},
): Promise<SourcePackage> {
  const entries = input instanceof Map ? input : await read(input);
  const named = Array.from(new Set(entries.values()), (entry) => ({
    entry,
    name: decodePart(entry.name.replaceAll('\\', '/')),
  })).filter(({ name }) => !name.endsWith('/'));
  const names = new Set<string>();
  for (const { name } of named) {
    if (names.has(name)) throw new Error(`Duplicate package part URI: ${name}`);
    names.add(name);
  }
  requireRoom(named.map(({ entry }) => entry));
  // Unpacked side by side, small parts need not wait for large ones.
  const unpacked = await Promise.all(
    named.map(async ({ entry, name }): Promise<[string, Bytes]> => {
      const bytes = await entry.bytes();
      // Whoever gave the entries may hold their bytes too.
      return [name, input instanceof Map ? bytes.slice() : bytes];
    }),
  );
  const parts = new Map(unpacked);
  return buildPackage(parts, options);
}

/** A relationship that leads to no part, as one of a picture taken out, is no dependency. */
export function dependencies(pkg: SourcePackage, part: string): string[] {
  return pkg.rels(part).flatMap(({ part: target }) => (target !== undefined && pkg.has(target) ? [target] : []));
}

export interface Subtree {
  source: string;
  part: string;
  parts: string[];
}

/** The part and all that it reaches through internal relationships. */
export function subtree(pkg: SourcePackage, part: string): Subtree {
  if (!pkg.has(part)) throw missingSource(`Missing dependency: ${part}`);
  const seen = new Set<string>();
  const waiting = [part];
  for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
    if (seen.has(next)) continue;
    seen.add(next);
    waiting.push(...dependencies(pkg, next));
  }
  return { source: pkg.id, part, parts: Array.from(seen) };
}
