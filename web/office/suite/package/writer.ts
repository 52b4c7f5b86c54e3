/*
 * Builds the files of one saved package out of source parts that are carried over and parts that
 * the app writes. Source parts get output names first; carrying, copying and emitting fragments
 * then store data and collect relationships under those names, and finish turns the collected
 * relationships into parts, checks every internal target and lists the content types. Ownership
 * and omissions are looked up while parts are carried, so claim and omit belong before the
 * carrying that depends on them. What cannot be kept is recorded as a loss on the document, and a
 * broken dependency throws instead of giving a damaged file.
 */
import { codedError } from '../../../../src/common/errors.ts';
import { type BoxChange, setBox } from './drawing-box.ts';
import { type Fragment, type FragmentDependency, type FragmentIdentity, TOKEN } from './fragment.ts';
import { Identities, type IdentityName } from './identities.ts';
import { loss, type LossDocument, type LossEntry } from './losses.ts';
import { NS } from './namespaces.ts';
import { packageFacts } from './package-facts.ts';
import { escapeTarget, owner, relative, relsPath, resolve } from './part-names.ts';
import { Rels, XML_DECLARATION } from './relationships.ts';
import { missingSource, type PackageRelationship, registeredPackage, type SourcePackage } from './source-package.ts';
import { escapeValue, parse } from './source-text.ts';
import { declareUtf8, transitionalXML } from './strict.ts';
import { decode, esc } from './xml-tree.ts';
import type { Bytes } from './zip.ts';

/**
 * How a source part goes into the new package: carried byte for byte with all it depends on, or written by the app,
 * which either merges its changes into the old text or replaces it.
 */
export type Ownership = 'opaque' | 'merged' | 'regenerated';

/**
 * Strings lose forbidden characters and get a UTF-8 declaration in put; bytes skip both steps.
 */
export type PartData = string | Uint8Array;

export interface WriterOptions {
  /** Holds the record of what was lost. */
  doc?: LossDocument;
  /** For a carried part that has no content type in its package. */
  contentType?: (pkg: SourcePackage, part: string) => string | null | undefined;
  /** By source part. */
  classes?: ReadonlyMap<string, Ownership>;
}

export interface PackageOutput {
  files: { name: string; data: string | Bytes }[];
  /** All that the document's record holds. */
  dropped: LossEntry[];
}

export interface EmitOptions {
  /**
   * When undefined, the fragment's own copy applies. Null switches that off, though identities
   * with a copy of their own still use it.
   */
  copy?: string | null;
  /** Identities that count as present beside those copied. */
  references?: readonly IdentityName[];
  box?: BoxChange | null;
}

export interface OmitOptions {
  /**
   * Undefined stands for the document's own package, while null makes omit do nothing.
   */
  pkg?: SourcePackage | null;
  notify?: boolean;
  place?: string;
}

const CONTENT_TYPES = '[Content_Types].xml';
export const RELATIONSHIPS_TYPE = 'application/vnd.openxmlformats-package.relationships+xml';
/**
 * A prefix, so that every relationship type below it counts as part of a signature.
 */
const SIGNATURE = `${NS.pkg}/digital-signature/`;
/**
 * Checked at run time in claim, since a string from untyped code could name no ownership at all.
 */
const OWNERSHIPS = new Set<string>(['opaque', 'merged', 'regenerated']);

const isSignature = ({ type }: { type?: string | null }): boolean => type?.startsWith(SIGNATURE) ?? false;

/** Folder with its "/", file name without extension, and extension without its dot. */
export function splitName(part: string): { folder: string; stem: string; ext: string } {
  // One past the last slash, so 0 for a name without a folder.
  const slash = part.lastIndexOf('/') + 1;
  const dot = part.lastIndexOf('.');
  // This covers both a name without a dot (-1) and a dot that belongs to a folder: "a.b/c" has
  // slash 4 and dot 1, hence no extension. "word/image1.png" gives "word/", "image1" and "png",
  // and "_rels/.rels" has an empty stem.
  return dot < slash
    ? { folder: part.slice(0, slash), stem: part.slice(slash), ext: '' }
    : { folder: part.slice(0, slash), stem: part.slice(slash, dot), ext: part.slice(dot + 1) };
}

/** What XML 1.0 cannot hold, even as a reference: one such character makes the whole part unreadable. */
const dropForbidden = (text: string): string => text.replace(/[\0-\x08\v\f\x0e-\x1f\ufffe\uffff]/g, '');

/** Assembles the parts of one save. */
export class Writer {
  readonly pkg: SourcePackage | null;
  readonly doc: LossDocument;
  readonly contentType: WriterOptions['contentType'];
  /** By output name, in the order in which they were first put. */
  readonly parts = new Map<string, string | Bytes>();
  /**
   * Content types by output name, as given when the data was stored. They win over the type that
   * the source package has for that name.
   */
  readonly types = new Map<string, string>();
  /** The output names that are taken, in lower case. */
  readonly names = new Set<string>();
  /** Source parts, by `key`, to output names. */
  readonly mapping = new Map<string, string>();
  /**
   * Ownership by `key`. A part without an entry is opaque.
   */
  readonly classes = new Map<string, Ownership>();
  /**
   * Source parts left out, by `key`. Both target and carry answer null for them.
   */
  readonly omitted = new Set<string>();
  /**
   * Source parts already handled by _carry, by `key`, including those that the app writes itself.
   */
  readonly carried = new Set<string>();
  /**
   * Lists by output name, with "" for the package itself. They become .rels parts only in finish,
   * so they can grow until then.
   */
  readonly relationships = new Map<string, Rels>();
  /**
   * Pairs of output part and fragment record whose text has been given out once.
   */
  readonly emitted = new Set<string>();
  /** Parts whose leaving out another loss tells of already. */
  readonly explained = new Set<string>();
  readonly ids = new Identities();
  /** The source parts that go under a lower-cased output name. */
  private readonly holders = new Map<string, { pkg: SourcePackage; part: string }[]>();
  /**
   * The number last given out for a folder, stem and extension, so that a search need not start at
   * 1 again.
   */
  private readonly counters = new Map<string, number>();
  /** Relationships that led to no part when they were read, as [owner, target]. */
  private readonly dangling = new Set<string>();

  constructor(pkg: SourcePackage | null, { doc = {}, contentType, classes }: WriterOptions = {}) {
    this.pkg = pkg;
    this.doc = doc;
    this.contentType = contentType;
    // Losses of an earlier save go, since this save records its own; those of other phases stay.
    // The array on the caller's document is replaced.
    doc.losses = (doc.losses ?? []).filter(({ phase }) => phase !== 'save');
    if (!pkg) return;
    const { strict, identities } = packageFacts(pkg);
    if (strict) this.standardFormatNotice();
    // Reserved before any fragment is emitted, so that new ids keep clear of those already in the
    // package.
    for (const { scope, kind, id } of identities) this.ids.reserve(scope, kind, id);
    // Every part of the own package starts under its own name, written or not. Parts from
    // elsewhere that share a name therefore have to move.
    for (const name of pkg.names) this.assign(pkg, name, name);
    for (const part of ['', ...pkg.names]) {
      // A new part under the name of a missing one would turn up where that one was.
      for (const { part: target } of pkg.rels(part)) if (target !== undefined) this.names.add(target.toLowerCase());
    }
    // Claims come last, as they check for collisions against the names assigned above.
    for (const [part, ownership] of classes ?? []) this.claim(part, ownership);
  }

  /* -------------------------------------------------------------- losses */

  loss(entry: LossEntry): LossEntry {
    // The phase comes after the spread and so overrides one in the entry. The constructor relies
    // on it to find the losses of an earlier save.
    return loss(this.doc, { ...entry, phase: 'save' });
  }

  standardFormatNotice(): void {
    this.loss({
      id: 'ooxml:strict-to-transitional',
      what: 'This file will be saved in the standard Office Open XML format (Transitional).',
      where: 'Strict Open XML',
      action: 'conversion',
    });
  }

  /** Marks what only the given parts use as told of by a loss, if there is one of that id. */
  coverLoss(lossId: string, parts: readonly string[]): boolean {
    // The loss has to be recorded before this call; otherwise nothing is marked and the result is
    // false.
    const told = this.doc.losses?.some(({ id, phase }) => id === lossId && phase === 'save');
    if (!this.pkg || !told) return false;
    const waiting = [...parts];
    // Everything opaque that can be reached is marked, even parts that others share. That hides no
    // loss of a shared part that gets written, because reportUnreferenced speaks only of parts
    // that were not. The check for marked parts also ends cycles.
    for (let part = waiting.pop(); part !== undefined; part = waiting.pop()) {
      const key = this.key(this.pkg, part);
      if (!this.pkg.has(part) || this.mode(this.pkg, part) !== 'opaque' || this.explained.has(key)) continue;
      this.explained.add(key);
      waiting.push(...this.pkg.rels(part).flatMap((relationship) => relationship.part ?? []));
    }
    return true;
  }

  /* --------------------------------------------------------------- names */

  key(pkg: SourcePackage, part: string): string {
    // Two packages often have parts of the same name, so the id belongs to the key. JSON keeps the
    // two strings apart whatever characters they hold.
    return JSON.stringify([pkg.id, part]);
  }

  /** The first free name of its kind. */
  name(folder: string, stem: string, ext: string): string {
    const path = folder && !folder.endsWith('/') ? `${folder}/` : folder;
    const suffix = ext && !ext.startsWith('.') ? `.${ext}` : ext;
    const counter = `${path}${stem}\0${suffix}`.toLowerCase();
    for (let count = this.counters.get(counter) ?? 1; ; count++) {
      const name = `${path}${stem}${count}${suffix}`;
      if (this.names.has(name.toLowerCase())) continue;
      // The number itself is kept, not the next one: the following call finds it taken and moves
      // on.
      this.counters.set(counter, count);
      this.names.add(name.toLowerCase());
      return name;
    }
  }

  /** The output name of a source part; null when it is left out. */
  target(pkg: SourcePackage, part: string): string | null {
    const key = this.key(pkg, part);
    if (this.omitted.has(key)) return null;
    const known = this.mapping.get(key);
    if (known !== undefined) return known;
    const { folder, stem, ext } = splitName(part);
    const free = !this.names.has(part.toLowerCase());
    // A taken "media/image3.png" is numbered anew from the stem "image". A stem of digits alone
    // would leave nothing, so "12.png" becomes "part1.png" or the next free number.
    return this.assign(pkg, part, free ? part : this.name(folder, stem.replace(/\d+$/, '') || 'part', ext));
  }

  /**
   * Moves a source part to an output name, taking it off the holders of its old one. The old name
   * stays in `names`, so it is not handed out to another part.
   */
  private assign(pkg: SourcePackage, part: string, outName: string): string {
    const key = this.key(pkg, part);
    const old = this.mapping.get(key)?.toLowerCase() ?? '';
    const others = this.holders.get(old)?.filter((holder) => holder.pkg !== pkg || holder.part !== part);
    if (others) this.holders.set(old, others);
    const folded = outName.toLowerCase();
    this.holders.set(folded, [...(this.holders.get(folded) ?? []), { pkg, part }]);
    this.mapping.set(key, outName);
    this.names.add(folded);
    return outName;
  }

  /**
   * Sets who writes a source part and under which name. Only holders can collide, so a name just
   * drawn from `name` may be claimed. A part that was omitted still holds its name, and another
   * part that claims it throws.
   */
  claim(part: string, ownership: Ownership = 'regenerated', outName = part, pkg = this.pkg): string {
    if (!OWNERSHIPS.has(ownership)) throw new Error(`Unknown part ownership: ${ownership}`);
    if (!pkg) throw missingSource(`Missing dependency: ${part}`);
    const holders = this.holders.get(outName.toLowerCase()) ?? [];
    if (holders.some((holder) => holder.pkg !== pkg || holder.part !== part)) {
      throw new Error(`Part name collision: ${outName}`);
    }
    this.classes.set(this.key(pkg, part), ownership);
    return this.assign(pkg, part, outName);
  }

  /** The part of the document's own package that goes under an output name. */
  sourceOf(outName: string): string | undefined {
    // Holders are found without regard to case, but the mapped name has to match exactly.
    const holders = this.holders.get(outName.toLowerCase()) ?? [];
    return holders.find(({ pkg, part }) => pkg === this.pkg && this.mapping.get(this.key(pkg, part)) === outName)?.part;
  }

  mode(pkg: SourcePackage, part: string): Ownership {
    return this.classes.get(this.key(pkg, part)) ?? 'opaque';
  }

  /** Leaves a source part out, and tells of it. */
  omit(part: string, what: string, { pkg = this.pkg, notify = false, place }: OmitOptions = {}): void {
    if (!pkg) return;
    const key = this.key(pkg, part);
    // Marked even when the part has no output name yet, so that target will not give it one later.
    this.omitted.add(key);
    const outName = this.mapping.get(key);
    if (outName !== undefined) {
      // Data stored earlier is taken back together with its relationships. Relationships of other
      // parts that lead here are not touched, and finish throws if one of them is written.
      this.parts.delete(outName);
      this.parts.delete(relsPath(outName));
      this.relationships.delete(outName);
    }
    this.loss({ id: `part:${key}`, what, where: part, action: 'drop', notify, ...(place !== undefined && { place }) });
  }

  /* --------------------------------------------------------------- parts */

  /** Stores a part's data. XML of the Strict dialect is converted on the way. */
  put(name: string, data: PartData | null | undefined, contentType?: string | null): string {
    // Only null and undefined are refused; an empty string is stored as an empty part.
    if (data == null) throw new Error(`No bytes for ${name}`);
    return this.store(name, typeof data === 'string' ? declareUtf8(dropForbidden(data)) : data.slice(), contentType);
  }

  /**
   * Stores under the exact name given, replacing earlier data but keeping its place in the order.
   * A call without a content type leaves the earlier type in force.
   */
  private store(name: string, data: string | Bytes, contentType?: string | null): string {
    let stored = data;
    // The content type counts too, since XML can go under any extension. Images and other binary
    // data are never decoded.
    if (/\.(?:xml|rels|vml)$/i.test(name) || /[+/]xml$/.test(contentType ?? '')) {
      const text = typeof data === 'string' ? data : decode(data);
      const converted = transitionalXML(text);
      // Without a conversion the bytes are stored as they came, including their encoding. With
      // one, the part becomes a string.
      if (converted !== text) {
        stored = converted;
        this.standardFormatNotice();
      }
    }
    this.names.add(name.toLowerCase());
    this.parts.set(name, stored);
    if (contentType) this.types.set(name, contentType);
    return name;
  }

  /** The relationships that an output part gets. The ids of the source part under that name stay reserved. */
  rels(outName: string): Rels {
    // Callers have to share one list per part, or the ids added by one would be unknown to the
    // next.
    const known = this.relationships.get(outName);
    if (known) return known;
    // An empty name means the package's own relationships, which have no source part to look up.
    const part = outName === '' ? '' : this.sourceOf(outName);
    const list = new Rels(part === undefined ? [] : this.pkg?.rels(part));
    this.relationships.set(outName, list);
    return list;
  }

  /** Keeps a source relationship on an output part, with what it leads to. Null when that is left out. */
  keepRel(outOwner: string, relationship: FragmentDependency): string | null {
    const { source, owner: from, id, type, target = '', external = false } = relationship;
    // A source that is not registered falls back on the document's own package.
    const pkg = registeredPackage(source) ?? this.pkg;
    if (!pkg || !type) throw missingSource(`Unresolved relationship ${id ?? ''} in ${from || outOwner}`);
    if (isSignature(relationship)) {
      this.signatureNotice(pkg, from);
      return null;
    }
    const outTarget = external ? target : this.carriedTarget(pkg, { ...relationship, target }, from, outOwner);
    if (outTarget === null) return null;
    // The old id is offered only where the relationship stays on its own part, whose XML may still
    // use it. On any other part the same id could belong to something else, so null is passed.
    const isOwn = pkg === this.pkg && outOwner === (from === '' ? '' : this.target(pkg, from));
    return this.rels(outOwner).add(type, outTarget, external, isOwn ? id : null);
  }

  /** The target text of a kept internal relationship, whose part is carried; null when that is left out. */
  private carriedTarget(
    pkg: SourcePackage,
    relationship: { target: string; part?: string; fragment?: string },
    from: string,
    outOwner: string,
  ): string | null {
    const { target } = relationship;
    // A relationship that was read without a part gets one more try from its text, and a target
    // that cannot be resolved counts as dangling.
    const { part, fragment = '' } = relationship.part === undefined ? tryResolve(from, target) : relationship;
    if (part === undefined || !pkg.has(part)) {
      // In another document the same text might lead to something.
      return this.keepDangling(outOwner, pkg === this.pkg ? target : 'NULL');
    }
    const outPart = this.carry(pkg, part);
    if (outPart === null) return null;
    // If neither end moved, the text stays exactly as it was read. Otherwise a new relative path
    // is made, and the fragment, which the old text already contained, has to be added again.
    const unmoved = pkg === this.pkg && outPart === part && outOwner === from;
    return unmoved ? target : relative(outOwner, outPart) + fragment;
  }

  /** Notes that a target leads to no part, as it did when it was read. */
  keepDangling(outOwner: string, target: string): string {
    // The owner is part of the entry, so the same text on another part is still checked. The
    // target is escaped here and in checkTargets alike, so that both spellings meet.
    this.dangling.add(JSON.stringify([outOwner, escapeTarget(target)]));
    return target;
  }

  carryRels(
    pkg: SourcePackage,
    part: string,
    outName = this.target(pkg, part),
    filter: (relationship: PackageRelationship) => boolean = () => true,
  ): void {
    // An omitted part has no name to hang relationships on. Those that keepRel answers with null
    // are simply absent from the output.
    if (outName === null) return;
    for (const relationship of pkg.rels(part).filter(filter)) {
      this.keepRel(outName, { ...relationship, source: pkg.id, owner: part });
    }
  }

  private signatureNotice(pkg: SourcePackage, from: string): void {
    this.loss({
      id: `signature:${pkg.id}`,
      what: 'The digital signature will be removed. Saving changes to a signed file always invalidates its signature.',
      where: from || '/',
      action: 'drop',
      notify: true,
    });
  }

  /** Carries a source part and its opaque dependencies. Nothing is written when one of them was deleted. */
  carry(pkg: SourcePackage, part: string): string | null {
    // A part that is itself omitted gives null, whereas an omitted part further down throws,
    // because the carried bytes would still refer to it.
    if (this.omitted.has(this.key(pkg, part))) return null;
    const seen = new Set<string>();
    const waiting = [part];
    // The whole graph is walked before anything is stored, so a failure here leaves the output as
    // it was. `seen` ends cycles, such as two parts that lead to each other.
    for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
      if (seen.has(next) || this.carried.has(this.key(pkg, next))) continue;
      seen.add(next);
      if (!pkg.has(next)) throw missingSource(`Missing dependency: ${next}`);
      // The walk stops at parts that the app writes, since their old relationships may not
      // survive.
      if (this.mode(pkg, next) !== 'opaque') continue;
      for (const relationship of pkg.rels(next)) {
        const { part: target } = relationship;
        // Dangling targets and signatures are skipped because _carry does not follow them either.
        if (target === undefined || !pkg.has(target) || isSignature(relationship)) continue;
        if (this.omitted.has(this.key(pkg, target))) {
          throw new Error(`Cannot preserve ${next}: deleted dependency ${target}`);
        }
        waiting.push(target);
      }
    }
    return this._carry(pkg, part);
  }

  /** The carrying itself, without the check. */
  _carry(pkg: SourcePackage, part: string): string | null {
    const outName = this.target(pkg, part);
    const key = this.key(pkg, part);
    if (outName === null || this.carried.has(key)) return outName;
    const bytes = pkg.bytes(part);
    if (!bytes) throw missingSource(`Missing dependency: ${part}`);
    // Marked before the relationships are followed: a cycle that comes back here gets the name and
    // stops, where it would otherwise recurse without end.
    this.carried.add(key);
    // For a part of the app's own only the name is given. Its data has to be put separately, or
    // checkTargets throws for the relationship that leads to it.
    if (this.mode(pkg, part) !== 'opaque') return outName;
    this.store(outName, bytes, pkg.type(part) ?? this.contentType?.(pkg, part));

    const read = pkg.rels(part);
    const kept = read.flatMap((relationship) => {
      if (isSignature(relationship)) {
        this.signatureNotice(pkg, part);
        return [];
      }
      return [{ ...relationship, target: this.opaqueTarget(pkg, part, outName, relationship) }];
    });
    const relsPart = pkg.find(relsPath(part));
    // A .rels part that exists but is empty is still carried; none is made up where there was
    // none.
    if (read.length === 0 && relsPart === undefined) return outName;
    // The old .rels bytes are reused only if no relationship fell away and no target text changed.
    // One moved part or one removed signature makes the whole list be written anew.
    const unchanged = kept.length === read.length && kept.every(({ target }, at) => target === read[at]?.target);
    const source = unchanged && relsPart !== undefined ? pkg.bytes(relsPart) : undefined;
    this.store(relsPath(outName), source ?? relationshipsText(kept), RELATIONSHIPS_TYPE);
    return outName;
  }

  private opaqueTarget(pkg: SourcePackage, part: string, outName: string, relationship: PackageRelationship): string {
    const { id, target, external, part: targetPart, fragment = '' } = relationship;
    if (external) return target;
    if (targetPart === undefined || !pkg.has(targetPart)) return this.keepDangling(outName, target);
    const outPart = this._carry(pkg, targetPart);
    // The check in carry normally throws before this point. A direct call of _carry gets here, and
    // the loss is recorded before the exception.
    if (outPart === null) {
      this.loss({
        id: `dependency:${this.key(pkg, part)}:${id}`,
        what: 'A preserved part refers to a deleted part.',
        where: part,
        action: 'drop',
      });
      throw new Error(`Cannot preserve ${part}: deleted dependency ${targetPart}`);
    }
    const unmoved = outName === part && outPart === targetPart;
    // Escaping applies to unmoved targets as well. If it alters the text, the comparison in _carry
    // sees a change and rewrites the list.
    return escapeTarget(unmoved ? target : relative(outName, outPart) + fragment);
  }

  /** Writes a copy of a source part. `map` gives the output names of parts that were copied along with it. */
  copyPart(pkg: SourcePackage, part: string, outName: string, map: ReadonlyMap<string, string> = new Map()): string {
    const bytes = pkg.bytes(part);
    if (!bytes) throw missingSource(`Missing dependency: ${part}`);
    const kept = pkg.rels(part).flatMap((relationship) => {
      if (isSignature(relationship)) {
        this.signatureNotice(pkg, part);
        return [];
      }
      const { external, target, part: targetPart, fragment = '' } = relationship;
      if (external) return [relationship];
      if (targetPart === undefined || !pkg.has(targetPart)) {
        return [{ ...relationship, target: this.keepDangling(outName, target) }];
      }
      // Parts in the map may still be unwritten, which lets copies refer to one another. A part
      // outside it is carried once and shared with whatever else leads to it.
      const outPart = map.get(targetPart) ?? this.carry(pkg, targetPart);
      if (outPart === null) throw new Error(`Cannot copy ${part}: deleted dependency ${targetPart}`);
      return [{ ...relationship, target: relative(outName, outPart) + fragment }];
    });
    this.store(outName, bytes, pkg.type(part));
    if (kept.length > 0) this.store(relsPath(outName), relationshipsText(kept), RELATIONSHIPS_TYPE);
    return outName;
  }

  /* ----------------------------------------------------------- fragments */

  /** The text of a copied fragment for an output part, with the relationships and ids that it gets there. */
  emit(fragment: Fragment, part: string, { copy = fragment.copy, references = [], box }: EmitOptions = {}): string {
    // A record is written once per output part, and a second request gives empty text. It is noted
    // only at the end, so an emission that throws does not count.
    const alternatives = JSON.stringify([part, fragment.record]);
    if (fragment.record && this.emitted.has(alternatives)) return '';
    const definitions = fragment.copyDefinitions ?? fragment.ids.filter(({ definition }) => definition);
    // The definitions are registered as a copy before anything is resolved, so that references
    // inside the fragment can follow the new ids.
    if (copy) this.ids.copy(copy, definitions);
    // A copy within a copy has a joined name: "a" and "b" give "a:b", and without an outer copy
    // just "b" remains.
    const copyOf = (identity: FragmentIdentity) => [copy, identity.copy].filter(Boolean).join(':');
    for (const [own, inner] of Map.groupBy(definitions, (identity) => identity.copy)) {
      if (own && inner[0]) this.ids.copy(copyOf(inner[0]), inner);
    }
    // In its own place a fragment still has its neighbours, so references are checked only when it
    // goes to another part or package.
    if (fragment.source !== this.pkg?.id || part !== fragment.part) {
      this.requireReferences(fragment, part, [...definitions, ...references]);
    }

    // Tokens refer to dependencies by position. Leaving one out would shift all later ones, so a
    // removed dependency throws instead.
    const relationshipIds = fragment.deps.map((dependency) => {
      const id = this.keepRel(part, dependency);
      if (id === null) throw new Error('Fragment dependency was removed');
      return id;
    });
    // Positions matter here too. An identity scoped to the fragment's old part is resolved in the
    // new part, while any other scope stays as it is.
    const identities = fragment.ids.map((identity) => {
      const { source, scope, kind, id } = identity;
      const resolved = this.ids.resolve(source, scope, kind, id, {
        primary: this.pkg?.id,
        copy: copyOf(identity),
        scope: scope === fragment.part ? part : scope,
      });
      return this.writtenIdentity(identity, resolved);
    });
    const text = fragment.xml.replace(TOKEN, (_, kind: string, index: string) => {
      // Any kind other than "rel" looks among the identities. An index beyond the list throws
      // instead of writing "undefined" into the XML.
      const value = (kind === 'rel' ? relationshipIds : identities)[Number(index)];
      if (value === undefined) throw new Error('Invalid fragment token');
      return escapeValue(value);
    });
    const placed = box ? setBox(text, box) : text;
    if (fragment.record) this.emitted.add(alternatives);
    return placed;
  }

  private writtenIdentity({ id, hex, literal, prefix = '' }: FragmentIdentity, resolved: string): string {
    // An id that did not change keeps its old spelling, ahead of both the hexadecimal form and the
    // prefix.
    if (literal !== undefined && this.ids.canonical(resolved) === this.ids.canonical(id)) return literal;
    // `hex` is the least number of digits: 255 with a width of 8 becomes "000000FF".
    return hex ? Number(resolved).toString(16).toUpperCase().padStart(hex, '0') : prefix + resolved;
  }

  /** A copied connector without its shapes, or an animation without its objects, would point at the wrong ones. */
  private requireReferences(fragment: Fragment, part: string, present: readonly IdentityName[]): void {
    const keyOf = ({ source, scope, kind, id }: IdentityName) => this.ids.key(source, scope, kind, id);
    const keys = new Set(present.map(keyOf));
    // Only references to shapes and timings within the fragment's own part can be lost here. The
    // search stops at the first one, so at most one is reported per call.
    const lost = fragment.ids.find(
      (identity) =>
        !identity.definition &&
        (identity.kind === 'shape' || identity.kind === 'timing') &&
        identity.scope === fragment.part &&
        !keys.has(keyOf(identity)),
    );
    if (!lost) return;
    this.loss({
      id: `copy-reference:${fragment.source}:${fragment.part}:${lost.kind}:${lost.id}`,
      what: 'The copied object refers to an object outside the copied selection.',
      where: part,
      action: 'conversion',
    });
    // Thrown after the loss is recorded, so the document keeps the reason when the caller catches
    // the error.
    throw codedError('OOXML_COPY_REFERENCE', `Unresolved copied ${lost.kind} target: ${lost.id}`);
  }

  /* -------------------------------------------------------------- finish */

  /** Ends the save. */
  finish(): PackageOutput {
    for (const [outName, list] of this.relationships) {
      // Relationships have to be stored before the check of targets, which reads the .rels parts,
      // and before the content types, which list all parts. An empty list writes nothing.
      if (list.list.length > 0) this.put(relsPath(outName), list.xml(), RELATIONSHIPS_TYPE);
    }
    this.checkTargets();
    this.reportUnreferenced();
    this.put(CONTENT_TYPES, this.contentTypes());
    return {
      files: Array.from(this.parts, ([name, data]) => ({
        name: name === CONTENT_TYPES ? name : relative('', name),
        data,
      })),
      dropped: [...(this.doc.losses ?? [])],
    };
  }

  private checkTargets(): void {
    // Lower case on both sides, so a target that differs from its part only in case still counts
    // as written.
    const written = new Set(Array.from(this.parts.keys(), (name) => name.toLowerCase()));
    for (const [name, data] of this.parts) {
      if (!name.endsWith('.rels')) continue;
      const from = owner(name);
      // The stored XML is read back, so carried bytes are checked as strictly as generated lists.
      // A part that was claimed but never put shows up here.
      for (const entry of parse(typeof data === 'string' ? data : decode(data)).children) {
        if (entry.getAttribute('TargetMode') === 'External') continue;
        const target = entry.getAttribute('Target') ?? '';
        if (this.dangling.has(JSON.stringify([from, escapeTarget(target)]))) continue;
        const { part } = resolve(from, target);
        if (!written.has(part.toLowerCase())) throw new Error(`Unwritten relationship target: ${part} from ${from}`);
      }
    }
  }

  private reportUnreferenced(): void {
    const { pkg } = this;
    if (!pkg) return;
    for (const part of pkg.names) {
      // Parts that the app writes are passed over, since dropping them is its own decision.
      if (part === CONTENT_TYPES || part.endsWith('.rels') || this.mode(pkg, part) !== 'opaque') continue;
      const key = this.key(pkg, part);
      // Omitted and explained parts already have a loss of their own, and a part whose output name
      // has data is not lost.
      if (this.omitted.has(key) || this.explained.has(key) || this.parts.has(this.mapping.get(key) ?? '')) continue;
      this.loss({
        id: `unreferenced:${pkg.id}:${part}`,
        what: 'This preserved part has no remaining reference in the saved file.',
        where: part,
        action: 'drop',
        notify: false,
      });
    }
  }

  private contentTypes(): string {
    const parts = Array.from(this.parts.keys())
      .filter((name) => name !== CONTENT_TYPES)
      .map((name) => {
        // A part stored without a type takes the one that the own package has for the same name.
        // With neither, the save fails.
        const type = this.types.get(name) ?? this.pkg?.type(name);
        if (!type) throw new Error(`Missing content type for ${name}`);
        return { name, type, extension: splitName(name).ext.toLowerCase() };
      });
    // An extension that stands for several types has no default.
    const defaults = new Map<string, string | null>([
      ['rels', RELATIONSHIPS_TYPE],
      ['xml', 'application/xml'],
    ]);
    for (const { type, extension } of parts) {
      if (extension === '' || extension === 'xml' || extension === 'rels') continue;
      // The first type seen becomes the default and a different one turns it into null, which
      // stays: no later type equals null. Two png parts of one type share a default, while two bin
      // parts of different types each get an override.
      defaults.set(extension, defaults.get(extension) === undefined || defaults.get(extension) === type ? type : null);
    }
    const byExtension = Array.from(defaults, ([extension, type]) =>
      type === null ? '' : `<Default Extension="${esc(extension)}" ContentType="${esc(type)}"/>`,
    );
    const byName = parts
      .filter(({ type, extension }) => defaults.get(extension) !== type)
      .map(({ name, type }) => `<Override PartName="${esc(`/${relative('', name)}`)}" ContentType="${esc(type)}"/>`);
    return `${XML_DECLARATION}<Types xmlns="${NS.ct}">${[...byExtension, ...byName].join('')}</Types>`;
  }
}

/**
 * An empty result has no part, which callers treat as a dangling target.
 */
function tryResolve(from: string, target: string): { part?: string; fragment?: string } {
  try {
    return resolve(from, target);
  } catch {
    // It leads nowhere, and is kept as it was read.
    return {};
  }
}

function relationshipsText(relationships: readonly PackageRelationship[]): string {
  const list = new Rels();
  // Ids are passed on unchanged, because the XML of the part refers to them.
  for (const { type, target, external, id } of relationships) list.add(type ?? '', target, external, id);
  return list.xml();
}
