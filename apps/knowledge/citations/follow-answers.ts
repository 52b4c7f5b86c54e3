import { toRaw, watch } from 'vue';
import { errorMessage } from '../../../src/common/errors.ts';
import { citeSpans, enrichCite, type InlineCite, isKnownCite } from '../../../web/chat/bubbles/citations.ts';
import type { AssistantItem, ChatItem } from '../../../web/chat/turn/items.ts';
import type { ChatSession } from '../../../web/chat/turn/session.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { CitedEntries } from './cited-entries.ts';
import { placeCiteCard, settleCiteCards } from './source-cards.ts';

const UNKNOWN_BASE = 'Knowledge base not found:';

/** The server writes in its own language. What it says of a missing base is said in the window's. */
export function localizeCiteError(message: string, tr: Tr): string {
  if (!message.startsWith(UNKNOWN_BASE)) return message;
  const [kb = ''] = message.slice(UNKNOWN_BASE.length).split('(', 1);
  return tr('kbNotFound', { kb: kb.trim() });
}

interface Cited {
  cite: InlineCite;
  answer: AssistantItem;
}

interface Context {
  os: Pick<Os, 'notify'>;
  tr: Tr;
  entries: CitedEntries;
}

/** Names the sources of a conversation's answers while they are being written. Gives a function that ends it. */
export function bindCiteResolve({ items }: Pick<ChatSession, 'items'>, { os, tr, entries }: Context): () => void {
  /** How far an answer has been read. */
  const readTo = new WeakMap<AssistantItem, number>();
  const looked = new Set<string>();
  const missed = new Map<string, Cited>();
  const shownErrors = new Set<string>();
  let wasStreaming = false;

  const lastAnswer = () => items.findLast((item): item is AssistantItem => item.kind === 'assistant');

  async function lookUp(key: string, { cite, answer }: Cited): Promise<void> {
    try {
      const card = await entries.resolveCiteCard(cite);
      if (card) placeCiteCard(items, card, answer);
      else missed.set(key, { cite, answer });
    } catch (error) {
      missed.set(key, { cite, answer });
      // What an earlier answer cites may have been deleted long ago.
      if (toRaw(answer) !== toRaw(lastAnswer())) return;
      const message = localizeCiteError(errorMessage(error), tr);
      if (!message || shownErrors.has(message)) return;
      shownErrors.add(message);
      os.notify(tr('error'), message, { type: 'error' });
    }
  }

  function read(answer: AssistantItem): void {
    const { content } = answer;
    const raw = toRaw(answer);
    const known = readTo.get(raw) ?? 0;
    if (known === content.length) return;
    const from = known < content.length ? known : 0;
    // A citation may have come in half.
    const open = content.lastIndexOf('[');
    readTo.set(raw, open >= from && !content.includes(']', open) ? open : content.length);

    for (const cite of citeSpans(content.slice(from))) {
      const key = `${cite.kb}/${cite.id}#${cite.chunk ?? ''}`;
      if (looked.has(key) || !isKnownCite(cite, items)) continue;
      looked.add(key);
      if (!enrichCite(cite, items).title) void lookUp(key, { cite, answer });
    }
  }

  function follow(isNew: boolean): void {
    const answer = lastAnswer();
    const isStreaming = answer?.streaming === true;
    const isOver = wasStreaming && !isStreaming;
    if (isStreaming && !wasStreaming) {
      shownErrors.clear();
      entries.forget();
    }
    wasStreaming = isStreaming;
    if (isNew) settleCiteCards(items);
    for (const item of isNew ? [...items] : [answer]) if (item?.kind === 'assistant') read(item);
    if (!isOver) return;
    // The answer may have had a hand in the entry that it cites.
    const again = [...missed];
    missed.clear();
    for (const [key, cited] of again) void lookUp(key, cited);
  }

  const change = (): [ChatItem | undefined, number, string | undefined, boolean | undefined] => {
    const answer = lastAnswer();
    return [items.at(-1), items.length, answer?.content, answer?.streaming];
  };
  return watch(change, ([last, count], [before, countBefore]) => follow(last !== before || count !== countBefore));
}
