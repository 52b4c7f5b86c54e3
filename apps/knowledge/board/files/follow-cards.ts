import { onScopeDispose, watch } from 'vue';
import { fileKind } from '../../../../src/common/board/editing/input-rules.ts';
import { indexBody } from '../../../../src/common/board/marker.ts';
import type { CanvasNode } from '../../../../src/common/board/model/records.ts';
import { parseTranscript } from '../../../../src/common/board/transcript.ts';
import type { Entry, EntryMeta } from '../../../../src/common/knowledge/entry.ts';
import { QUEUED_BODY_TEXTS } from '../../../../src/common/knowledge/queued-text.ts';
import { isWebUrl } from '../../../../src/common/urls.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import { createTimer } from '../../../../web/widgets/lifetime.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import { runtimeAsset } from '../../entries/files.ts';
import { stripLeadingMdH1 } from '../../entries/leading-heading.ts';
import { baseName } from '../../entries/origin.ts';
import type { BoardSession } from '../session/board-session.ts';
import type { CardMedia, CardNote } from '../session/card-records.ts';

const EXCERPT_MAX = 800;
const SUMMARY_MAX = 4000;
/** A body that is no longer than this says less than a summary. */
const SHORT_BODY = 24;
/** How many texts are read at the same time. */
const READERS = 4;
/** A burst of changes makes one look. */
const LOOK_AGAIN_MS = 800;

const PLAYED = ['image', 'audio', 'video'] as const;

/** An entry may hold several files, of which a card shows the first that can be seen or heard. */
export function mediaOf(
  { id, attachments, modality }: Pick<EntryMeta, 'id' | 'attachments' | 'modality'>,
  kb: string,
  fileUrl: Os['fileUrl'],
): CardMedia | null {
  const kindOf = (file: string) => PLAYED.find((kind) => kind === fileKind(file));
  const name = attachments.find((file) => kindOf(file)) ?? attachments.find(Boolean);
  if (!name) return null;
  const path = runtimeAsset(kb, id, name);
  const kind = PLAYED.find((played) => played === modality) ?? kindOf(name) ?? 'file';
  return { url: fileUrl(path), kind, path, name };
}

/** What was found out about a text, as long as it is no mere placeholder. */
export const knownText = (text = ''): string => (QUEUED_BODY_TEXTS.includes(text.trim()) ? '' : text.trim());

/** What a card tells of a web page. Its text begins with the address and the title, which the card shows anyway. */
export function pageNote({ id, title, source, body }: Pick<Entry, 'id' | 'title' | 'source' | 'body'>): CardNote {
  const [first = '', ...rest] = knownText(indexBody(body)).split('\n');
  const text = first.startsWith('>') && first.includes(source) ? rest.join('\n') : [first, ...rest].join('\n');
  return { title, excerpt: stripLeadingMdH1(text.trim()).trim().slice(0, EXCERPT_MAX), entryId: id };
}

/** What a card tells of the text behind it. */
export function textNote({ body, summary: given }: Pick<Entry, 'body' | 'summary'>): CardNote {
  const transcript = knownText(indexBody(body));
  const summary = knownText(given);
  const excerpt = transcript.length > SHORT_BODY ? transcript : summary || transcript;
  return {
    excerpt: excerpt.slice(0, EXCERPT_MAX),
    transcript,
    lines: parseTranscript(transcript),
    summary: summary.slice(0, SUMMARY_MAX),
  };
}

interface Context {
  api: Pick<KnowledgeApi, 'entriesById' | 'getEntry' | 'lookUp'>;
  os: Pick<Os, 'fileUrl' | 'bus'>;
}

/** What a card points at: an entry, or the address of a page that may have been saved as one. */
function subjectOf({ type, entry, url = '' }: CanvasNode): string {
  if (type === 'link') return isWebUrl(url) ? url : '';
  return type === 'file' ? (entry ?? '') : '';
}

/**
 * Keeps up to date what a board knows of the documents behind its cards. All cards get their pictures and titles at
 * once; the texts follow card by card, the nearest first. To be called in a scope that ends with the board.
 */
export function followCards(board: BoardSession, { api, os }: Context): void {
  const { media, notes, titles } = board.cards;
  const { kb } = board.document;
  /** What each card was looked up for. */
  const looked = new Map<string, string>();
  /** The text of each entry that the notes hold. */
  const texts = new Map<string, string>();
  let isOver = false;
  onScopeDispose(() => (isOver = true));

  const nodes = () => board.doc.value.nodes;
  const isCurrent = ({ id }: CanvasNode, subject: string) => !isOver && looked.get(id) === subject;

  function byDistance(cards: readonly CanvasNode[]): CanvasNode[] {
    const { x, y, zoom } = board.camera.value;
    const distance = (card: CanvasNode) => Math.hypot(card.x - x - 500 / zoom, card.y - y - 300 / zoom);
    return cards.toSorted((a, b) => distance(a) - distance(b));
  }

  function patchNote(id: string, note: CardNote): void {
    notes.set(id, { ...notes.get(id), ...note });
  }

  function showEntry(card: CanvasNode, meta: EntryMeta | undefined): void {
    const { id, file = '' } = card;
    titles.set(id, meta?.title || baseName(file));
    const shown = meta && mediaOf(meta, kb, os.fileUrl);
    if (!shown) media.delete(id);
    else if (media.get(id)?.path !== shown.path) media.set(id, shown);
    if (meta) patchNote(id, { title: meta.title, entryId: meta.id, createdAt: meta.createdAt });
    else notes.delete(id);
  }

  async function readText(card: CanvasNode, meta: EntryMeta): Promise<void> {
    const entry = await api.getEntry(kb, meta.id).catch(() => undefined);
    if (!entry || !isCurrent(card, meta.id)) return;
    texts.set(card.id, meta.contentHash);
    patchNote(card.id, textNote(entry));
  }

  async function findPage(card: CanvasNode, url: string): Promise<void> {
    const search = { mode: 'keyword', filter: { source: url }, topN: 5 } as const;
    const known = notes.get(card.id)?.entryId;
    const hits = known ? [] : await api.lookUp(kb, url, search).catch(() => []);
    const id = known ?? hits.find(({ source }) => source === url)?.id;
    const entry = id && (await api.getEntry(kb, id).catch(() => undefined));
    if (!entry) return;
    if (entry.source !== url || !isCurrent(card, url)) return;
    patchNote(card.id, pageNote(entry));
  }

  async function look(cards: readonly CanvasNode[]): Promise<void> {
    const files = cards.filter(({ type }) => type === 'file');
    const ids = files.map(subjectOf);
    const metas = files.length > 0 ? await api.entriesById(kb, ids).catch(() => null) : [];
    if (isOver) return;
    if (!metas) {
      // There is no connection. The next change, or the next connection, tries again.
      for (const { id } of cards) looked.delete(id);
      return;
    }
    const metaOf = new Map(metas.map((meta) => [meta.id, meta]));
    const work: (() => Promise<void>)[] = [];
    /** Nobody reads these while the picture shows. */
    const textsOfPictures: typeof work = [];
    for (const card of byDistance(cards)) {
      const subject = subjectOf(card);
      if (!isCurrent(card, subject)) continue;
      const meta = metaOf.get(subject);
      if (card.type === 'link') work.push(() => findPage(card, subject));
      else showEntry(card, meta);
      if (!meta || texts.get(card.id) === meta.contentHash) continue;
      const list = media.get(card.id)?.kind === 'image' ? textsOfPictures : work;
      list.push(() => readText(card, meta));
    }
    const queue = [...work, ...textsOfPictures].values();
    const readers = Array.from({ length: READERS }, async () => {
      for (const read of queue) if (!isOver) await read();
    });
    await Promise.all(readers);
  }

  function lookAtNew(): void {
    const cards = nodes().filter((card) => {
      const subject = subjectOf(card);
      return subject !== '' && looked.get(card.id) !== subject;
    });
    if (cards.length === 0) return;
    for (const card of cards) looked.set(card.id, subjectOf(card));
    void look(cards);
  }
  watch(board.settled, lookAtNew, { immediate: true });

  /** An entry has got its text, another title, or is gone. */
  const timer = createTimer(LOOK_AGAIN_MS);
  const lookAgain = () =>
    timer.start(() => {
      lookAtNew();
      void look(nodes().filter(({ id, type }) => looked.has(id) && (type === 'file' || notes.get(id)?.entryId)));
    });
  onScopeDispose(os.bus.on('ev:knowledge_changed', (event) => event.kb === kb && lookAgain()));
  onScopeDispose(os.bus.on('ws:open', lookAgain));
}
