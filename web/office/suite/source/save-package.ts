import type { OfficeFormat } from '../package/formats.ts';
import type { LossDocument } from '../package/losses.ts';
import { output, type OutputSession, type RelationshipBuilder } from '../package/output.ts';
import type { PackageRelationship, SourcePackage } from '../package/source-package.ts';
import { transitionalXML } from '../package/strict.ts';
import type { PackageOutput, PartData } from '../package/writer.ts';
import { removeLinks } from './remove-links.ts';

/** A part that the app knows. All others are carried as they are. */
export interface DocumentPart {
  /** What the app calls it: a path in the package, which need not be the one it gets. */
  name: string;
  /** The part that it was read from. */
  source?: string;
  /** Of a part that is new. */
  contentType?: string;
  /** False while it says what the file says. A new part has always changed. */
  changed: boolean;
  write: (rels: RelationshipBuilder, session: OutputSession) => PartData;
  /** Kinds of relationships that `write` makes anew, as "slideLayout"; others that no text names are kept. */
  relates?: readonly string[];
}

export interface SaveRequest {
  pkg: SourcePackage | null;
  /** Holds what earlier saves had to tell of losses. */
  doc: LossDocument;
  format: OfficeFormat;
  parts: readonly DocumentPart[];
  /** Source parts that the user has deleted. */
  removed?: readonly string[];
  /** Relationships of the package itself, for a document that was made from nothing. */
  root?: (rels: RelationshipBuilder) => void;
}

/**
 * Writes a document: what was not touched goes over byte for byte, and a part that leads to something deleted is written
 * without the link.
 */
export function savePackage({ pkg, doc, format, parts, removed = [], root }: SaveRequest): PackageOutput {
  const gone = new Set(removed);
  const texts = new Map<string, { old: string; now: string }>();
  const relates = new Map(parts.map((part) => [part.name, part.relates]));

  function isGivenUp(name: string, { id }: PackageRelationship): boolean {
    const text = texts.get(name);
    return text !== undefined && id !== null && mentions(text.old, id) && !mentions(text.now, id);
  }

  /** The shapes that a diagram shows are named by its data alone. */
  function servedDiagram(name: string, { id }: PackageRelationship): boolean {
    const data =
      pkg?.rels(session.originals.get(name) ?? '').filter(({ type }) => type?.endsWith('/diagramData')) ?? [];
    const own = data.filter(({ part }) => part !== undefined && pkg?.text(part)?.includes(`relId="${id}"`));
    return own.length > 0 && own.every((relationship) => isGivenUp(name, relationship));
  }

  const session = output(pkg, {
    doc,
    format,
    merge: (_name, _source, data) => String(data),
    // A relationship that the old text used and the new one doesn't is given up with what it served.
    consumes: (name, relationship, type) =>
      relates.get(name)?.some((kind) => type.endsWith(`/${kind}`)) ||
      isGivenUp(name, relationship) ||
      (type.endsWith('/diagramDrawing') && servedDiagram(name, relationship)),
  });
  for (const part of gone) session.writer.omit(part, 'This was deleted from the document.');

  const known = new Set(parts.map(({ source }) => source));
  const linked = (pkg?.names ?? []).filter(
    (name) => !known.has(name) && !gone.has(name) && lostLinks(pkg, name, gone).size > 0,
  );
  const all = [...parts, ...linked.map((name): DocumentPart => withoutLinks(pkg, name, gone))];
  const touched = all.map((part) => ({
    ...part,
    changed: part.changed || !part.source || lostLinks(pkg, part.source, gone).size > 0,
  }));
  for (const { name, source, changed } of touched) {
    if (source) session.bind(name, source, changed ? 'merged' : 'opaque');
  }
  if (root) root(session.rels(''));
  for (const { name, source, changed, contentType, write } of touched) {
    if (!changed) {
      session.put(name, '');
      continue;
    }
    const written = write(session.rels(name), session);
    const data = typeof written === 'string' && source ? removeLinks(written, lostLinks(pkg, source, gone)) : written;
    if (source && typeof data === 'string') texts.set(name, { old: pkg?.text(source) ?? '', now: data });
    session.put(name, data, contentType);
  }
  return session.finish();
}

const mentions = (text: string, id: string) => text.includes(`"${id}"`) || text.includes(`'${id}'`);

function lostLinks(pkg: SourcePackage | null, part: string, gone: ReadonlySet<string>): Set<string> {
  const lost = pkg?.rels(part).filter((relationship) => relationship.part !== undefined && gone.has(relationship.part));
  return new Set(lost?.flatMap(({ id }) => id ?? []));
}

function withoutLinks(pkg: SourcePackage | null, name: string, gone: ReadonlySet<string>): DocumentPart {
  const write = () => removeLinks(transitionalXML(pkg?.text(name) ?? ''), lostLinks(pkg, name, gone));
  return { name, source: name, changed: true, write };
}
