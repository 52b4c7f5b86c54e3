import type { MarkedTextPart } from '../../../src/common/ref-markers.ts';
import { preview } from '../../../src/common/shorten.ts';
import type { WindowRecord } from '../records/window.ts';

type QuoteWindow = Pick<WindowRecord, 'id' | 'appId' | 'options' | 'acceptSelectionQuote' | 'canAcceptSelectionQuote'>;

export interface QuoteRoute<Win> {
  windows: readonly Win[];
  /** The window in which the text was selected. */
  currentWinId?: string | null;
  /** The chat window from which that window, a preview, was opened. */
  fromChatWinId?: string | null;
  lastFocusedChatWinId?: string;
}

export interface QuotePickRecord {
  kind: 'quote';
  id: string;
  label: string;
  text: string;
  path: '';
}

export interface QuoteSources {
  /** The composed message. Its markers carry a quote's id and label, but not its text. */
  parts?: readonly MarkedTextPart[];
  picks?: readonly { kind?: string; id?: string; label?: string; text?: string; path?: string; appId?: string }[];
  /** Quote id to full text. */
  quoteText?: Readonly<Record<string, string>>;
}

/** The text on a quote's chip. */
export function quoteLabel(text: string, max = 42): string {
  return preview(text, max);
}

/** The chat windows that can take a quote, in the order in which it is offered to them. */
export function resolveQuoteTargets<Win extends QuoteWindow>(route: QuoteRoute<Win>): Win[] {
  const writable = route.windows.filter(isWritable);
  const preferred = [route.currentWinId, route.fromChatWinId, route.lastFocusedChatWinId].flatMap(
    (id) => writable.find((win) => win.id === id) ?? [],
  );
  return [...new Set([...preferred, ...writable])];
}

function isWritable(win: QuoteWindow): boolean {
  if (win.appId !== 'chat' || !win.acceptSelectionQuote || win.options.readonly === true) return false;
  try {
    return win.canAcceptSelectionQuote?.() !== false;
  } catch {
    // A window that cannot answer is passed over, and the quote goes to the next.
    return false;
  }
}

/** The quotes of a message with their full texts: those marked in it, then those still pending beside it. */
export function collectQuotePicks({ parts = [], picks = [], quoteText = {} }: QuoteSources = {}): QuotePickRecord[] {
  const quotes = new Map<string, QuotePickRecord>();
  const add = (key = '', label = '', fullText = '') => {
    const id = key.trim();
    const text = (fullText || (Object.hasOwn(quoteText, id) && quoteText[id]) || '').trim();
    if (id && text && !quotes.has(id)) quotes.set(id, { kind: 'quote', id, label: label || text, text, path: '' });
  };

  for (const part of parts) {
    if (part.type === 'ref' && part.kind === 'quote') add(part.id, part.label || part.id);
  }
  for (const { kind, id, label, text, path, appId } of picks) {
    const olderForm = !kind && !path && !appId && text;
    if (kind === 'quote' || olderForm) add(id || label, label, text);
  }
  return [...quotes.values()];
}
