import { type InjectionKey, nextTick, shallowRef, watch } from 'vue';
import type { AssistantItem, ChatItem } from '../../../web/chat/turn/items.ts';
import { type Cite, isKnownCite } from '../../../web/chat/bubbles/citations.ts';
import type { ChatSession } from '../../../web/chat/turn/session.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { Boards } from '../board/session/boards.ts';
import { citedCard } from '../board/session/cited-card.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { assetPath } from '../documents/decorate.ts';
import type { EditorApi } from '../documents/editor-api.ts';
import type { OpenedDocument } from '../documents/opened-document.ts';
import { isBoard } from '../entries/kinds.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Dispose } from '../window/dispose.ts';
import type { Passage } from '../window/browse-port.ts';
import type { WindowState } from '../window/state.ts';
import { createCitedEntries } from './cited-entries.ts';
import { bindCiteResolve } from './follow-answers.ts';
import { toInlineCites } from './inline-titles.ts';
import { linkifyCites, linkifyWikiLinks } from './linkify.ts';
import { highlightLinks, linkAtPoint } from './links-in-text.ts';
import {
  citeAnchors,
  type CitedPassage,
  citeExtent,
  citeLineBadgeText,
  citeNeedle,
  officeSearchText,
  pdfPageOf,
  pdfSearchText,
} from './passage-text.ts';
import { turnCiteCards } from './source-cards.ts';

export type Citations = ReturnType<typeof createCitations>;
export const CITATIONS: InjectionKey<Citations> = Symbol('citations');

/** The most of a line that is looked for. */
const NEEDLE_MAX = 40;

/** What the chat hands over with an answer. */
export interface AnswerContext {
  items: ChatItem[];
  /** The text of a citation's chip; empty while its title is unknown. */
  citeText(cite: Cite, items?: ChatItem[]): string;
}

interface Context {
  os: Os;
  tr: Tr;
  state: Pick<WindowState, 'kbId' | 'kbs' | 'view'>;
  api: Pick<KnowledgeApi, 'inv'>;
  browse: Pick<BrowseApi, 'passages' | 'jumpTo'>;
  boards: Boards;
  editor: Pick<EditorApi, 'document' | 'bodyEditor' | 'reading' | 'isWriting'>;
  dispose: Dispose;
}

/** Citations in answers and documents: their titles, their sources, and the passages that they lead to. */
export function createCitations({ os, tr, state, api, browse, boards, editor, dispose }: Context) {
  const { document, bodyEditor, reading } = editor;
  const entries = createCitedEntries({ api, kbId: state.kbId, kbs: state.kbs });
  const followed = new WeakSet<ChatSession>();

  /** The document whose text the editor has drawn. */
  const drawn = shallowRef('');
  /** Shown as soon as the text is there. */
  let waiting: { document: OpenedDocument; passage: CitedPassage } | null = null;

  /** A link names its passage by number, and only the server knows where that is. */
  async function located({ kb, id, entry }: OpenedDocument, passage: CitedPassage): Promise<CitedPassage> {
    const { source, modality, attachments } = entry;
    const cited = { source, modality, attachments, ...passage };
    if (passage.whole || passage.offset !== undefined || passage.chunkIdx === undefined) return cited;
    const card = await entries.resolveCiteCard({ kb, id, chunkIdx: passage.chunkIdx }).catch(() => null);
    return card ? { ...cited, ...card } : { ...cited, whole: true };
  }

  function showInText(body: string, passage: CitedPassage): boolean {
    const handle = bodyEditor.value;
    if (!handle) return false;
    const label = citeLineBadgeText(body, passage);
    const anchors = citeAnchors(body, passage);
    if (anchors && handle.highlightText({ ...anchors, label, extent: citeExtent(body, passage) })) return true;
    const { heading, text } = citeNeedle(body, passage);
    const line = text.replaceAll(/\s+/g, ' ').trim().slice(0, NEEDLE_MAX);
    return [heading, line.length >= 2 ? line : ''].some(
      (needle) => needle !== '' && handle.scrollToText(needle, label),
    );
  }

  /** Shows the passage to which the document on screen was opened. */
  async function revealReadCite(): Promise<void> {
    const shown = document.value;
    if (!shown || state.view.value !== 'browse') return;
    const taken = browse.passages.take(shown);
    if (taken) {
      const wanted = { document: shown, passage: await located(shown, taken) };
      // Another may have come meanwhile.
      if (document.value !== shown) return;
      waiting = wanted;
    }
    if (waiting?.document !== shown) return void (waiting = null);

    const { passage } = waiting;
    if (isBoard(shown.entry)) {
      const board = boards.of(shown);
      board.sought.value = citedCard(board.state.value, shown.entry.body, passage);
      waiting = null;
      return;
    }
    const { value: file } = reading.file;
    const { body } = shown.entry;
    if (passage.whole) {
      bodyEditor.value?.clearHighlight();
      waiting = null;
    } else if (file) {
      waiting = null;
      if (/\.pdf$/i.test(file.name)) {
        const page = { search: pdfSearchText(body, passage), page: pdfPageOf(body, passage) };
        reading.show({ path: file.path, name: file.name, ...page });
      } else {
        // The same words may be wanted once more.
        shown.sought = '';
        await nextTick();
        shown.sought = officeSearchText(body, passage);
      }
    } else if (drawn.value === shown.key && (showInText(body, passage) || shown.typing)) {
      waiting = null;
    }
  }
  watch([browse.passages.opened, document, reading.file, state.view, drawn], () => void revealReadCite(), {
    flush: 'post',
  });

  /** Where text can be typed, a click puts the caret, and one with Ctrl or Cmd follows the link. */
  function onDocClick(event: MouseEvent): void {
    const shown = document.value;
    if (!shown || (editor.isWriting.value && !event.ctrlKey && !event.metaKey)) return;
    const image = (event.target as Element | null)?.closest?.('img');
    if (image) {
      const path = assetPath(image.getAttribute('src') ?? '', shown.kb, shown.id);
      if (path) os.open('preview', { path, name: path.split('/').at(-1) });
      return;
    }
    const link = linkAtPoint(event);
    if (!link) return;
    event.preventDefault();
    void browse.jumpTo(link.kb || shown.kb, link.id, link.passage);
  }
  const listening = new WeakSet<HTMLElement>();

  return {
    resolveCiteCard: entries.resolveCiteCard,

    /** To be called with the element that holds a document's text, whenever it has been drawn. */
    decorateDoc(root: HTMLElement): void {
      highlightLinks(root);
      if (listening.has(root)) return;
      listening.add(root);
      root.addEventListener('click', onDocClick);
    },

    /** Puts links in place of the references in a preview of a document. */
    linkPreview(root: HTMLElement, { kb }: OpenedDocument, titleOf: (id: string) => string | undefined): void {
      const jump = (to: string, id: string, passage: Passage | null) => browse.jumpTo(to || kb, id, passage);
      linkifyWikiLinks(root, jump, titleOf);
      void linkifyCites(root, jump, { icon: () => '', find: entries.resolveCiteCard });
    },

    /** The editor has drawn a document's text, perhaps once more. */
    noteDrawn(key: string): void {
      if (drawn.value === key) void revealReadCite();
      drawn.value = key;
    },

    /** Names the sources of a conversation's answers while they are being written. */
    follow(chat: ChatSession): void {
      if (followed.has(chat)) return;
      followed.add(chat);
      dispose.add(bindCiteResolve(chat, { os, tr, entries }));
    },

    /** An answer's text with titles in place of its citations. */
    async citeInlineBody(body: string, answer: AssistantItem, { items, citeText }: AnswerContext): Promise<string> {
      const cards = turnCiteCards(items, answer);
      const found: ChatItem = { kind: 'citations', items: [], open: false };
      const known = [...cards, found];
      const missing = new Map<string, Cite>();
      const labelOf = (cite: Parameters<typeof isKnownCite>[0]) =>
        isKnownCite(cite, known) ? citeText(cite, known) : undefined;
      toInlineCites(body, (cite) => {
        const label = labelOf(cite);
        if (label === '') missing.set(cite.ref, cite);
        return label;
      });
      const looked = [...missing.values()].map((cite) => entries.resolveCiteCard(cite).catch(() => null));
      found.items.push(...(await Promise.all(looked)).filter((card) => card !== null));
      return toInlineCites(body, labelOf).body;
    },
  };
}
