// A reply cites a knowledge base inline as `[base/entry#passage]`. These are the rules for finding and naming such a citation.

import type { KnowledgeCitation } from '../../../src/common/citation.ts';
import { fileNameOf } from '../../../src/common/ref-markers.ts';
import { isWebUrl } from '../../../src/common/urls.ts';
import type { ChatItem } from '../turn/items.ts';
import { attachIcon } from './attach-icon.ts';

/** A citation, as far as it is known. Without a passage number it means the whole entry. */
export interface Cite extends Partial<Omit<KnowledgeCitation, 'chunkIdx'>> {
  chunk?: number | string | null;
  chunkIdx?: number | string | null;
}

export interface InlineCite {
  kb: string;
  id: string;
  chunk: number | null;
  /** As written, brackets included. */
  ref: string;
}

/** What a host knows of an entry before the turn's citation card has arrived. */
export type CiteMeta = Pick<Cite, 'kb' | 'id' | 'title' | 'path' | 'source' | 'modality'>;

type Items = readonly ChatItem[] | null | undefined;
type Metas = readonly CiteMeta[] | null | undefined;

const INNER = /^(?:kb\/)?([^\s/\]]+)\/([^\s/\]#]+)(?:#(\d+))?$/;

const MODALITY_ICONS = new Map(
  Object.entries({ text: 'fileText', code: 'code', image: 'image', audio: 'music', video: 'film', url: 'link' }),
);

/** Reads what stands between the brackets; null when that is no citation. */
export function splitCiteInner(inner: string): Omit<InlineCite, 'ref'> | null {
  const [, kb, id, chunk] = INNER.exec(inner) ?? [];
  return kb && id ? { kb, id, chunk: chunk ? Number(chunk) : null } : null;
}

/** The citations of a text, each with the position of its opening bracket. Brackets do not nest. */
export function citeSpans(text: string): (InlineCite & { index: number })[] {
  const spans = [];
  for (let index = text.indexOf('['); index >= 0;) {
    const close = text.indexOf(']', index);
    if (close < 0) break;
    const cite = splitCiteInner(text.slice(index + 1, close));
    if (cite) spans.push({ ...cite, ref: text.slice(index, close + 1), index });
    index = text.indexOf('[', close);
  }
  return spans;
}

export function parseCiteRefs(text: string): InlineCite[] {
  return citeSpans(text).map(({ index: _, ...cite }) => cite);
}

/** The passage number, which may be 0; null for a whole entry. */
export function citeChunkOf({ chunkIdx, chunk }: Cite): number | null {
  const given = chunkIdx ?? chunk ?? '';
  return given !== '' && Number.isFinite(Number(given)) ? Number(given) : null;
}

const unbracketed = (ref = '') => ref.replace(/^\[/, '').replace(/]$/, '');

function citeRefKey(cite: Cite): string {
  const chunk = citeChunkOf(cite);
  const written = unbracketed(cite.ref).replace(/^kb\/(?=[^/]*\/[^/]*$)/, '');
  return written || (cite.kb && cite.id && chunk !== null ? `${cite.kb}/${cite.id}#${chunk}` : '');
}

function cardEntries(items: Items): KnowledgeCitation[] {
  return (items ?? []).flatMap((item) => (item.kind === 'citations' ? item.items : []));
}

const sameEntry = (a: Cite, b: Cite) => a.id === b.id && (!a.kb || !b.kb || a.kb === b.kb);

const filled = (cite: Cite): Cite =>
  Object.fromEntries(Object.entries(cite).filter(([, value]) => value != null && String(value) !== ''));

/** What the citation cards say of a citation, else what the host does; undefined when neither knows it. */
function factsOf(cite: Cite, items: Items, metas: Metas): Cite | undefined {
  const [entries, key, chunk] = [cardEntries(items), citeRefKey(cite), citeChunkOf(cite)];
  const matches = [
    ...entries.filter((entry) => key && citeRefKey(entry) === key),
    // A passage is matched whatever its base, which corrects one that the model misspelt.
    ...entries.filter((entry) =>
      chunk === null ? sameEntry(entry, cite) : entry.id === cite.id && citeChunkOf(entry) === chunk,
    ),
  ];
  if (matches.length > 0) return matches.reduce<Cite>((merged, entry) => ({ ...merged, ...filled(entry) }), {});

  const meta = metas?.find((entry) => sameEntry(entry, cite));
  return meta && filled({ title: meta.title, path: meta.path, source: meta.source, modality: meta.modality });
}

/** Completes a citation from the conversation's citation cards, or from the host's metadata. */
export function enrichCite(given: Cite | null | undefined, items?: Items, metas?: Metas): Cite {
  const [written] = parseCiteRefs(`[${unbracketed(given?.ref)}]`);
  const cite = { ...given, kb: given?.kb || written?.kb, id: given?.id || written?.id };
  cite.chunk = citeChunkOf({ chunk: cite.chunkIdx ?? cite.chunk ?? written?.chunk });

  const facts = factsOf(cite, items, metas);
  const { lineStart, lineEnd, ...known } = { ...cite, ...facts };
  if (cite.chunk === null) return { ...known, chunk: null, chunkIdx: null, whole: true };
  return { ...known, lineStart, lineEnd, chunk: citeChunkOf(known), ...(cite.whole && { whole: true }) };
}

/** Tells a citation from ordinary bracketed text such as "[yes/no]". */
export function isKnownCite(cite: InlineCite, items?: Items, metas?: Metas): boolean {
  return cite.id.startsWith('k_') || factsOf(cite, items, metas) !== undefined;
}

/** The icon of what the entry was made from; its own file is always Markdown. */
export function citeFileIcon({ source = '', attachments, modality = '' }: Cite): string {
  if (isWebUrl(source)) return 'link';
  const name = [source, attachments?.[0] ?? ''].map(fileNameOf).find((candidate) => candidate.includes('.'));
  return name ? attachIcon(name) : (MODALITY_ICONS.get(modality) ?? 'doc');
}

/** Such as "guide/《A》：3~7"; empty while the title is unknown. */
export function citeChipText(cite: Cite): string {
  const title = cite.title?.trim();
  if (!title) return '';
  const path = (cite.path ?? '').replaceAll('\\', '/');
  const folderEnd = path.lastIndexOf('/');
  const label = (folderEnd > 0 ? path.slice(0, folderEnd + 1) : '') + (title.startsWith('《') ? title : `《${title}》`);

  const { lineStart = 0, lineEnd = 0 } = cite;
  const hasLines = !cite.whole && citeFileIcon(cite) !== 'image' && lineStart > 0 && lineEnd > 0;
  return hasLines ? `${label}：${lineStart}~${lineEnd}` : label;
}

export function citeHoverBody(cite: Cite): string {
  if (!cite.kb || !cite.id) return unbracketed(cite.ref);
  const chunk = citeChunkOf(cite);
  return `${cite.kb}/${cite.id}${chunk === null ? '' : `#${chunk}`}`;
}

/** The options with which the knowledge app opens a completed citation. */
export function citeTarget(cite: Cite) {
  const { kb, id, offset, length } = cite;
  const chunk = citeChunkOf(cite);
  return { kb, id, chunk, offset, length, ...((cite.whole || chunk === null) && { whole: true }) };
}

/** The text without a half-written citation at its end, which would flash up while streaming. */
export function holdOpenCite(text: string): string {
  const open = text.lastIndexOf('[');
  return open < 0 || /[\]\s]/.test(text.slice(open)) ? text : text.slice(0, open);
}

/** Changes whenever a chip might have to be painted again. */
export function citeStamp(items?: Items, metas?: Metas): string {
  const cards = cardEntries(items).map((c) => [c.ref, c.id, c.title, c.lineStart, c.lineEnd, c.whole ? 1 : 0, c.path]);
  const hosts = (metas ?? []).map((meta) => ['m', meta.id, meta.title, meta.path, meta.source, meta.modality]);
  return [...cards, ...hosts].map((fields) => fields.join('\t')).join('\n');
}
