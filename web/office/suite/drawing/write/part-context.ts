import { putChart } from '../../charts/write/chart-part.ts';
import { media } from '../../files/media.ts';
import { mimeToExt } from '../../files/media-types.ts';
import { type Fragment, fragment, type FragmentDependency, slice, TOKEN } from '../../package/fragment.ts';
import { remapGuids } from '../../package/duplicate.ts';
import { NS } from '../../package/namespaces.ts';
import type { OutputSession, RelationshipBuilder } from '../../package/output.ts';
import { copyOwnPart, isOwnPart } from '../../package/own-parts.ts';
import { relative } from '../../package/part-names.ts';
import { registeredPackage } from '../../package/source-package.ts';
import { parse, patch, placed } from '../../package/source-text.ts';
import { raw } from '../../package/standalone.ts';
import { guid } from '../../package/unique-id.ts';
import type { XmlElement } from '../../package/xml-tree.ts';
import type { Bytes } from '../../package/zip.ts';
import { isWithin, type Origin, type PartPlace } from '../../source/origins.ts';
import { diagramShapes, mediaPlace } from '../read/context.ts';
import { descAll, rid } from '../read/elements.ts';
import type { WriteContext } from './context.ts';

/* ---------------------------------------------------------------- finding text */

let lastParsed: XmlElement | undefined;

/** The element that stands at a place. Saves ask for many of one text in a row. */
export function elementAt({ text, start }: Origin): XmlElement {
  if (!lastParsed || placed(lastParsed).text !== text) lastParsed = parse(text);
  let element = lastParsed;
  while (placed(element).start !== start) {
    const inner = element.children.find((child) => placed(child).start <= start && start < placed(child).end);
    if (!inner) throw new Error('An object’s place in its part is lost');
    element = inner;
  }
  return element;
}

/** A copied connector is written loose: the numbers of what it was tied to mean other objects elsewhere. */
function untied(xml: string): string {
  const root = parse(xml);
  const ties = [...descAll(root, 'stCxn'), ...descAll(root, 'endCxn')];
  return patch(
    placed(root).text,
    ties.map((tie) => ({ ...placed(tie), value: '' })),
  );
}

/* ----------------------------------------------------------------------- media */

const stored = new Map<string, Bytes>();

/** The bytes of all pictures, sounds and films that no file holds yet. A save needs them at once. */
export async function newMedia(): Promise<ReadonlyMap<string, Bytes>> {
  for (const [id, { blob }] of media.all()) {
    if (mediaPlace(id) || stored.has(id)) continue;
    stored.set(id, new Uint8Array(await blob.arrayBuffer()));
  }
  for (const id of stored.keys()) if (!media.has(id)) stored.delete(id);
  return stored;
}

/** Where each save has put what is new, so that a picture which is used twice is stored once. */
const written = new WeakMap<OutputSession, Map<string, string>>();

export interface PartWriting {
  session: OutputSession;
  rels: RelationshipBuilder;
  vocabulary: WriteContext['vocabulary'];
  /** What `newMedia` gave. */
  media: ReadonlyMap<string, Bytes>;
  /** The part that is written, when it was read from a file. */
  from?: PartPlace;
  content?: WriteContext['content'];
}

const isDiagram = ({ type }: Pick<FragmentDependency, 'type'>) => type?.endsWith('/diagramData') ?? false;

const DOCUMENTS = { p: 'ppt', xdr: 'xl', wps: 'word' };

/** What writing the drawings of a part needs, for one save. */
export function writeContext({ session, rels, vocabulary, media: bytes, from, content }: PartWriting): WriteContext {
  const { writer } = session;

  function mediaPart(id: string): string {
    const names = written.get(session) ?? new Map<string, string>();
    written.set(session, names);
    const known = names.get(id);
    if (known) return known;
    const data = bytes.get(id);
    const type = media.get(id)?.type ?? 'image/png';
    if (!data) throw new Error('A picture of the document is lost');
    const name = writer.name(`${DOCUMENTS[vocabulary]}/media`, 'image', mimeToExt(type));
    session.use(name);
    session.put(name, data, type);
    names.set(id, name);
    return name;
  }

  /** The shapes that diagrams show. Their ids are kept where they are free, as the diagrams' data name them. */
  function carryDiagrams(element: XmlElement, place: PartPlace): void {
    for (const ids of descAll(element, 'relIds')) {
      const shapes = diagramShapes(place, rid(ids, 'dm'));
      const kept =
        shapes?.part !== undefined && place.pkg.has(shapes.part) ? writer.carry(place.pkg, shapes.part) : null;
      if (!shapes?.type || kept === null) continue;
      const isFree = shapes.id !== null && !rels.list.reserved.has(shapes.id);
      rels.list.add(shapes.type, relative(rels.owner, kept), false, isFree ? shapes.id : null);
    }
  }

  /** Leads to a copy of a part that belongs to one object. Null where there can be none. */
  function ownPart(place: PartPlace, { id, type, part }: FragmentDependency): string | null {
    const { pkg } = place;
    const copy = type && part !== undefined && pkg.has(part) ? copyOwnPart(writer, pkg, part) : null;
    if (!type || part === undefined || copy === null) return null;
    const shapes = isDiagram({ type }) ? diagramShapes(place, id) : undefined;
    const text = pkg.text(part) ?? '';
    // The data of a diagram name the relationship to the shapes that it shows.
    const named = `relId="${shapes?.id}"`;
    const drawn =
      shapes && text.includes(named) ? ownPart(place, { source: pkg.id, owner: place.part, ...shapes }) : null;
    if (drawn !== null) writer.put(copy, text.replace(named, `relId="${drawn}"`), pkg.type(part));
    return rels.list.add(type, relative(rels.owner, copy));
  }

  /** The text of a copied object, which leads to copies of what belongs to the first. */
  function withOwnParts(copied: Fragment, place: PartPlace): Fragment {
    const own = new Map<string | null, string | null>();
    for (const dependency of copied.deps) {
      const { id, type } = dependency;
      if (!own.has(id) && isOwnPart(type)) own.set(id, ownPart(place, dependency));
    }
    const idFor = (kind: string, index: string) =>
      kind === 'rel' ? own.get(copied.deps[Number(index)]?.id ?? null) : undefined;
    const xml = copied.xml.replace(TOKEN, (token, kind: string, index: string) => idFor(kind, index) ?? token);
    return slice(copied, xml);
  }

  return {
    vocabulary,
    ...(from && { from }),
    ...(content && { content }),
    media(id, kind = 'image') {
      const type = `${NS.rel}/${kind}`;
      const place = mediaPlace(id);
      if (!place) return rels.add(type, `/${mediaPart(id)}`);
      const { pkg, part } = place;
      const kept = { source: pkg.id, owner: '', id: null, type, target: `/${part}`, part, external: false };
      const known =
        pkg === from?.pkg ? pkg.rels(from.part).find((own) => own.part === part && own.type === type) : undefined;
      return known?.id ?? writer.keepRel(rels.owner, kept) ?? '';
    },
    chart(object) {
      if (object.chart) {
        const part = putChart(object, session, DOCUMENTS[vocabulary], from?.pkg ?? null);
        return rels.add(`${NS.rel}/chart`, `/${part}`);
      }
      // The part is carried under the name that it gets, which need not be its old one.
      const home = (object.source && registeredPackage(object.source)) || from?.pkg;
      const kept = home?.has(object.part) ? writer.carry(home, object.part) : null;
      return rels.add(`${NS.rel}/chart`, `/${kept === null ? object.part : session.use(kept)}`);
    },
    link({ url, part }) {
      if (url) return rels.add(`${NS.rel}/hyperlink`, url, true);
      return part ? rels.add(`${NS.rel}/slide`, `/${part}`) : null;
    },
    carry(place, needsParts = false, cut = (xml) => xml) {
      const element = elementAt(place);
      if (!place.from || (isWithin(place, from) && !needsParts)) return raw(element);
      const all = fragment(parse(untied(cut(raw(element)))), place.from);
      const copied = needsParts ? withOwnParts(all, place.from) : all;
      if (copied.deps.some(isDiagram)) carryDiagrams(element, place.from);
      return remapGuids(writer.emit(copied, rels.owner), guid, ['id']);
    },
  };
}
