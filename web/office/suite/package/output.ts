/*
 * Runs one save as a session of closures around a single Writer and a few maps from the app's
 * working names to output names and source parts. An app binds working names first, then adds
 * relationships and puts parts, and calls finish at the end. Each name passes through part, which
 * remembers its answer, so links and parts agree whichever comes first. What the app hasn't
 * written or consumed is fetched from the source package in finish, where relationships that can't
 * be kept become losses instead of errors.
 */
import { errorMessage } from '../../../../src/common/errors.ts';
import type { OfficeFormat } from './formats.ts';
import { hoistNamespaces } from './hoist-namespaces.ts';
import { owner, relative, relsPath, resolve } from './part-names.ts';
import { type Rels, relationshipType, type Target } from './relationships.ts';
import type { PackageRelationship, SourcePackage } from './source-package.ts';
import { parse, partXML } from './source-text.ts';
import { type Ownership, type PackageOutput, type PartData, splitName, Writer, type WriterOptions } from './writer.ts';
import { decode } from './xml-tree.ts';

export interface OutputOptions extends WriterOptions {
  /** Decides whether macros stay. */
  format?: OfficeFormat;
  /** Combines the new XML of a merged part with what was read. */
  merge?: (workingName: string, sourceName: string, data: PartData, writer: Writer) => string;
  /** Replaces an opaque part that cannot be carried; null lets the failure stand. */
  convert?: (workingName: string, sourceName: string, data: PartData, error: unknown) => PartData | null | undefined;
  /** The app has written the equivalent of that source relationship itself. `type` is Transitional. */
  consumes?: (workingName: string, relationship: PackageRelationship, type: string) => boolean;
  /** The last chance to record losses or to put parts. */
  audit?: (writer: Writer) => void;
}

/** The relationships of a part, with targets in the app's own working names. */
export interface RelationshipBuilder {
  /** The owner's working name. */
  readonly base: string;
  /** Its output name. */
  readonly owner: string;
  /**
   * Read from the writer at each access, so it shows the current list.
   */
  readonly list: Rels;
  add(type: string, target: Target, external?: boolean, id?: string | null): string;
  xml(): string;
}

export interface OutputSession {
  readonly writer: Writer;
  /** Working names to source parts. */
  readonly originals: ReadonlyMap<string, string>;
  /** Lets a working name stand for a source part. */
  bind(workingName: string, sourceName: string | null | undefined, ownership?: Ownership): void;
  /** Claims a name as it is. */
  use(name: string): string;
  /** The output name of a working name. */
  part(workingName: string | null | undefined): string;
  rels(workingOwner: string): RelationshipBuilder;
  put(workingName: string, data: PartData, contentType?: string | null): void;
  finish(): PackageOutput;
}

const textOf = (data: PartData): string => (typeof data === 'string' ? data : decode(data));

const MACROS_REMOVED =
  "Macros will be removed, because the selected file type can't store them. To keep them, save as a macro-enabled file type.";

/**
 * The ownership decides what put does with the app's data: opaque drops it and carries the source
 * part, merged combines it with the source text, and regenerated writes it as it comes.
 */
interface Binding {
  sourceName: string;
  outName: string;
  ownership: Ownership;
}

/**
 * One save: the app names its parts as it likes, binds them to the parts it read, and hands over what it writes. All else
 * comes from the package that the document was opened from.
 */
export function output(pkg: SourcePackage | null, options: OutputOptions = {}): OutputSession {
  const writer = new Writer(pkg, options);
  const outNames = new Map<string, string>();
  const bindings = new Map<string, Binding>();
  const originals = new Map<string, string>();
  const builders = new Map<string, RelationshipBuilder>();
  // Source names that differ only in case, such as Image1.png and image1.png. The writer's names
  // are compared in lower case, so such parts can't both stay as they are.
  const twins = new Set<string>();
  for (const names of Map.groupBy(pkg?.names ?? [], (name) => name.toLowerCase()).values()) {
    if (names.length > 1) names.forEach((name) => twins.add(name));
  }

  // Trailing digits are cut off before the writer numbers the name, so Image1.png can become
  // Image2.png and not Image12.png.
  function freshName(name: string): string {
    const { folder, stem, ext } = splitName(name);
    return writer.name(folder, stem.replace(/\d+$/, ''), ext);
  }

  function bind(workingName: string, sourceName?: string | null, ownership: Ownership = 'regenerated'): void {
    const current = pkg && sourceName && pkg.has(sourceName) ? writer.target(pkg, sourceName) : null;
    // Without a package, a source name or such a part in the package, nothing is bound, and the
    // working name is later treated as that of a new part.
    if (current === null || !sourceName) return;
    const outName = current === sourceName && twins.has(sourceName) ? freshName(sourceName) : current;
    writer.claim(sourceName, ownership, outName);
    outNames.set(workingName, outName);
    bindings.set(workingName, { sourceName, outName, ownership });
    originals.set(workingName, sourceName);
  }

  function use(name: string): string {
    outNames.set(name, name);
    writer.names.add(name.toLowerCase());
    return name;
  }

  function part(workingName?: string | null): string {
    if (!workingName) return '';
    // A relationship list follows its owner: if the owner was renamed, the list's name is derived
    // from the new one.
    if (workingName.endsWith('.rels')) return relsPath(part(owner(workingName)));
    const known = outNames.get(workingName);
    if (known !== undefined) return known;
    // A free name is claimed as it is and a taken one is replaced. Either answer is stored, so
    // asking again gives the same name.
    if (!writer.names.has(workingName.toLowerCase())) return use(workingName);
    const fresh = freshName(workingName);
    outNames.set(workingName, fresh);
    return fresh;
  }

  function buildRels(base: string): RelationshipBuilder {
    // Owner and source are settled here once, so a part must be bound before its builder is
    // requested. Otherwise the old ids and targets aren't found.
    const outOwner = part(base);
    const sourceOwner = base === '' ? '' : bindings.get(base)?.sourceName;
    const read = sourceOwner === undefined ? [] : (pkg?.rels(sourceOwner) ?? []);
    const leadsNowhere = (relationship: PackageRelationship) =>
      !relationship.external && !(relationship.part !== undefined && pkg?.has(relationship.part));
    const keyOf = (type: string | null, target: string, external: boolean) =>
      JSON.stringify([relationshipType(type), target, external]);
    // The first of equal ones counts.
    const byTarget = new Map(
      read.toReversed().map((relationship) => {
        // A link to an existing part is keyed by its full name, so ./media/a.png and media/a.png
        // match. External and dangling links have no such part and are keyed by their text.
        const { type, external, target, part: targetPart, fragment = '' } = relationship;
        const leadsTo = external || leadsNowhere(relationship) ? target : `/${targetPart}${fragment}`;
        return [keyOf(type, leadsTo, external), relationship] as const;
      }),
    );

    // Targets are resolved against the working name but written relative to the output name. In
    // word/document.xml, media/image1.png may thus become media/image3.png. Asking for the name
    // also reserves it, so a link may precede its part.
    function translate(target: string): { outPart: string; fragment: string; text: string } {
      const resolved = resolve(base, target);
      const outPart = part(resolved.part);
      return { outPart, fragment: resolved.fragment, text: relative(outOwner, outPart) + resolved.fragment };
    }

    function add(type: string, target: Target, external = false, id?: string | null): string {
      const list = writer.rels(outOwner);
      if (typeof target === 'function') return list.add(type, () => translate(target()).text, external, id);
      const same = byTarget.get(keyOf(type, target, external));
      if (external) return list.add(type, target, external, id ?? same?.id);
      // Only a dangling link that comes back under its own id keeps its text. With another id or
      // none, the same target means a part of the app's and is translated.
      if (same && same.id === id && leadsNowhere(same)) {
        return list.add(type, writer.keepDangling(outOwner, target), external, id);
      }
      const { outPart, fragment, text } = translate(target);
      // Looks for the source's link to the same part even after renaming, so that its id can be
      // used again unless the caller gave one.
      const original = id ? undefined : byTarget.get(keyOf(type, `/${writer.sourceOf(outPart)}${fragment}`, external));
      // The original spelling of the target is right only while both ends keep their names;
      // otherwise the newly computed path is used.
      const unmoved = original !== undefined && outOwner === sourceOwner && outPart === original.part;
      return list.add(type, unmoved ? original.target : text, external, id ?? original?.id);
    }

    return {
      base,
      owner: outOwner,
      get list() {
        return writer.rels(outOwner);
      },
      add,
      xml: () => writer.rels(outOwner).xml(),
    };
  }

  function rels(workingOwner: string): RelationshipBuilder {
    const builder = builders.get(workingOwner) ?? buildRels(workingOwner);
    builders.set(workingOwner, builder);
    return builder;
  }

  function putRelationships(base: string, data: PartData): void {
    const outOwner = part(base);
    // A builder that the app requested takes precedence over the text of a list. Owners are
    // compared by output name, as several working names may lead to one part.
    const isTaken = Array.from(builders.values()).some((builder) => builder.owner === outOwner);
    if (isTaken || bindings.get(base)?.ownership === 'opaque') return;
    const builder = buildRels(base);
    for (const entry of parse(textOf(data)).children) {
      const external = entry.getAttribute('TargetMode') === 'External';
      const [type, target] = [entry.getAttribute('Type') ?? '', entry.getAttribute('Target') ?? ''];
      builder.add(type, target, external, entry.getAttribute('Id'));
    }
  }

  /** Undefined when the part was carried, else the data that takes its place. */
  function carryOpaque(workingName: string, binding: Binding, data: PartData): PartData | undefined {
    const { sourceName, outName } = binding;
    try {
      if (pkg) writer.carry(pkg, sourceName);
      writer.relationships.delete(outName);
      return undefined;
    } catch (error) {
      const replacement = options.convert?.(workingName, sourceName, data, error);
      // With no converter, or no answer from it, the original error goes on to the caller of put.
      if (replacement == null) throw error;
      writer.claim(sourceName, 'regenerated', outName);
      // From here on the part counts as regenerated, so finish looks after its relationships and a
      // second put no longer tries to carry it.
      bindings.set(workingName, { ...binding, ownership: 'regenerated' });
      writer.loss({
        id: `converted-part:${sourceName}`,
        what: `The part was converted because its original dependencies are incomplete: ${errorMessage(error)}`,
        where: sourceName,
        action: 'conversion',
      });
      return replacement;
    }
  }

  function put(workingName: string, data: PartData, contentType?: string | null): void {
    // Content types are passed to the writer part by part, and it makes this list itself.
    if (workingName === '[Content_Types].xml') return;
    if (workingName.endsWith('.rels')) {
      putRelationships(owner(workingName), data);
      return;
    }
    const binding = bindings.get(workingName);
    let written: PartData | undefined = data;
    if (binding?.ownership === 'opaque') written = carryOpaque(workingName, binding, data);
    if (written === undefined) return;
    if (binding?.ownership === 'merged') {
      const merged = options.merge?.(workingName, binding.sourceName, data, writer) ?? textOf(data);
      // The source text is the frame for the merged one, which is how an old declaration and
      // trailing comments survive.
      written = partXML(pkg?.text(binding.sourceName) ?? merged, merged);
    }
    // Only names ending in .xml are handled as text here, so binary data isn't decoded.
    if (/\.xml$/i.test(workingName)) written = hoistNamespaces(textOf(written));
    // An explicit type wins over that of the source part. A new part without one is refused in
    // finish if its type remains unknown.
    writer.put(part(workingName), written, contentType ?? (binding && pkg?.type(binding.sourceName)));
  }

  function keepRelationships(source: SourcePackage, workingName: string, sourceName: string, outName: string): void {
    for (const relationship of source.rels(sourceName)) {
      const type = relationshipType(relationship.type ?? '');
      const { part: target, id } = relationship;
      // Needs a format that explicitly rules macros out; without a format they stay.
      if (options.format?.macro === false && type.endsWith('/vbaProject')) {
        if (target !== undefined) writer.omit(target, MACROS_REMOVED, { notify: true });
        continue;
      }
      if (options.consumes?.(workingName, relationship, type)) continue;
      try {
        writer.keepRel(outName, { ...relationship, source: source.id, owner: sourceName });
      } catch (error) {
        writer.loss({
          id: `relationship:${sourceName}:${id}`,
          what: `The original relationship could not be retained: ${errorMessage(error)}`,
          where: sourceName || '/',
          action: 'drop',
          notify: true,
        });
      }
    }
  }

  function finish(): PackageOutput {
    if (pkg) {
      keepRelationships(pkg, '', '', '');
      for (const [workingName, { sourceName, outName, ownership }] of bindings) {
        // Carried parts need nothing more, and a part that was bound but never put has no place
        // for relationships.
        if (ownership === 'opaque' || !writer.parts.has(outName)) continue;
        keepRelationships(pkg, workingName, sourceName, outName);
      }
    }
    // Runs after the source's relationships are settled and before the writer's final checks, so
    // parts put here are still checked.
    options.audit?.(writer);
    return writer.finish();
  }

  // The functions use no receiver, so a caller may take them out of the session by destructuring.
  return { writer, originals, bind, use, part, rels, put, finish };
}
