// The quotes, entries, elements and board selections attached to the next message, and the chips that show them.

import { asText } from '../../../src/common/json.ts';
import type { ComposerPin } from '../../chat/composer/contract.ts';
import { quoteLabel } from '../../core/quotes/quote-target.ts';
import type { ChatContextInput } from '../../core/records/window.ts';
import type { AskScope, ChatContextItem } from './window-fields.ts';

const CONTEXT_MAX = 8;

/**
 * The first truthy value is chosen before trimming, so a blank such as `'  '` wins and comes out
 * empty instead of giving way to the next.
 */
const trimmed = (...values: unknown[]) => asText(values.find(Boolean)).trim();

export function isQuote(item: ChatContextItem): boolean {
  return (item.kind || 'quote') === 'quote';
}

/** Null when the input lacks what its kind needs. */
export function toContextItem(input: ChatContextInput): ChatContextItem | null {
  // An input without a kind counts as a quote, as in `isQuote`.
  const kind = input.kind || 'quote';
  const [text, id, path] = [trimmed(input.text), trimmed(input.id, input.entryId), trimmed(input.path)];
  // What each kind cannot do without. A kind that is not in the map finds nothing here and is
  // refused like an empty one.
  const substance = new Map([
    ['quote', text],
    ['canvas', text],
    ['entry', id],
    ['element', text || path],
  ]).get(kind);
  if (!substance) return null;

  return {
    kind,
    text,
    id,
    path,
    label: trimmed(input.label, input.title) || (kind === 'quote' ? quoteLabel(text) : path || id),
    source: input.source || (kind === 'quote' ? 'selection' : kind),
    entryId: input.entryId || (kind === 'entry' ? id : ''),
    title: asText(input.title),
    kb: asText(input.kb),
    appId: asText(input.appId),
    winId: asText(input.winId),
    ...(kind === 'entry' && input.icon && { icon: asText(input.icon) }),
  };
}

/**
 * Items with equal keys count as the same attachment. An entry is known by its id alone within its
 * `kb`, while quotes also differ by text, so two passages of one entry can both stay.
 */
function chatItemKey({ kind, kb, id, entryId, winId, path, source, text }: ChatContextItem): string {
  if (kind === 'entry') return [kind, kb, id || entryId].join('\n');
  if (kind === 'element') return [kind, winId, path, trimmed(text)].join('\n');
  if (kind === 'canvas') return [kind, kb, entryId || id, trimmed(text)].join('\n');
  return ['quote', kb, entryId, source, trimmed(text)].join('\n');
}

/** The item goes last, in place of its like; the oldest makes room for it. */
export function withContextItem(list: readonly ChatContextItem[], item: ChatContextItem): ChatContextItem[] {
  // The like is removed before the cut: with 8 items, repeating one gives 7 + 1 and drops nothing,
  // while a new one makes 9 and the first goes.
  return [...list.filter((other) => chatItemKey(other) !== chatItemKey(item)), item].slice(-CONTEXT_MAX);
}

/**
 * Without an id there is no pin, since `samePin` could not tell it from others. Label and title
 * fall back to the id.
 */
function pin(kind: string, id: string, label?: string, title?: string): ComposerPin | null {
  return id ? { kind, id, label: label || id, title: title || id } : null;
}

/**
 * The pin's kind and id must come out the same for the same item each time, because the composer's
 * kept pins are matched against them to decide which items stay.
 */
export function contextPin(item: ChatContextItem): ComposerPin | null {
  const { kind, text, label, title, path, icon } = item;
  if (kind === 'entry') {
    const doc = pin('doc', trimmed(item.id, item.entryId), label || title, path || label || title);
    return doc && icon ? { ...doc, icon } : doc;
  }
  if (kind === 'folder') return pin(kind, trimmed(path, item.id), label || path, path);
  if (kind === 'element') return pin(kind, trimmed(path, text), label || text, text || label);
  // A quote taken from a canvas is told by its source and gets the canvas pin.
  return pin(kind === 'canvas' || item.source === 'canvas' ? 'canvas' : 'quote', trimmed(text), label);
}

export function scopePin(scope: AskScope | null | undefined): ComposerPin | null {
  if (!scope) return null;
  const { kind, id, title, label, path } = scope;
  // Shares the kind `doc` with attached entries, so a scope and an entry of the same id show as
  // one chip.
  if (kind === 'entry' || kind === 'kb') return pin('doc', trimmed(id), title || label, path || title);
  return pin('folder', trimmed(path, id), path || title, path);
}

/**
 * A null `a` has no kind to match, which ends the test before `a.id` is read.
 */
export function samePin(a: ComposerPin | null, b: Pick<ComposerPin, 'kind' | 'id'>): boolean {
  return a?.kind === b.kind && a.id === b.id;
}
