/*
 * Turns the options a window was opened or reopened with into calls on the controllers, in a fixed
 * order: the base and entry, then a search or a view, last the draft for the chat. Each later step
 * thus acts on the base already chosen.
 */
import { asText } from '../../../src/common/json.ts';
import { citeChunkOf } from '../../../web/chat/bubbles/citations.ts';
import type { WindowOptions } from '../../../web/core/records/window.ts';
import type { ConversationApi } from '../ask/conversation-api.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import { isPinView } from '../browsing/rules/tabs.ts';
import type { SearchApi } from '../search/search-api.ts';
import type { Passage } from './browse-port.ts';
import type { WindowState } from './state.ts';

interface Context {
  state: Pick<WindowState, 'kbId' | 'view'>;
  browse: Pick<BrowseApi, 'startBase' | 'jumpTo' | 'selectKb' | 'setView' | 'hasScreen'>;
  search: Pick<SearchApi, 'searchFor'>;
  conversation: Pick<ConversationApi, 'writeDraft'>;
}

/** Shows what the window was opened for, as `SKILL.md` describes it. What the options leave out stays as it is. */
export async function openWith(options: WindowOptions, { state, browse, search, conversation }: Context) {
  const [kb, id, draft, query, view = ''] = ['kb', 'id', 'draft', 'query', 'view'].map((key) => asText(options[key]));
  // An empty `kb` falls back to the current base; `startBase` is asked only when there is none
  // either.
  const base = kb || state.kbId.value || (await browse.startBase());
  if (id) await browse.jumpTo(base, id, passageOf(base, options));
  else await browse.selectKb(base);
  // A query wins: with both given, `view` is ignored. A pinned view already on show is not set
  // again, while `canvas` is passed on regardless.
  if (query?.trim()) await search.searchFor(query);
  else if (view === 'canvas' || (isPinView(view) && browse.hasScreen(view) && view !== state.view.value)) {
    await browse.setView(view);
  }
  if (draft?.trim()) conversation.writeDraft(draft);
}

/** The place that a citation leads to; null without one. */
function passageOf(kb: string, { chunk, chunkIdx, offset, length, whole }: WindowOptions): Passage | null {
  if (whole === true) return { kb, whole };
  const number = citeChunkOf({ chunk: asNumeral(chunk), chunkIdx: asNumeral(chunkIdx) });
  // An offset without a length still gives a passage, but one with the base alone: `{ offset: 40
  // }` becomes `{ kb }`.
  if (number === null && typeof offset !== 'number') return null;
  return {
    kb,
    ...(number !== null && { chunkIdx: number }),
    ...(typeof offset === 'number' && typeof length === 'number' && { offset, length }),
  };
}

const asNumeral = (value: unknown) => (typeof value === 'number' || typeof value === 'string' ? value : null);
