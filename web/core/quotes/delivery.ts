/*
 * Trims the selection and offers it to the open chat windows in the order `resolveQuoteTargets`
 * gives, stopping at the first that does not refuse. If none takes it, the quote travels in a new
 * chat window's options, and a timer polls until it is gone from there. The caller has its answer
 * before that, so a late failure shows only as a toast.
 */
import { t } from '../i18n/translate.ts';
import { ports } from '../ports.ts';
import type { WindowRecord } from '../records/window.ts';
import { store } from '../store.ts';
import { lastFocusedChatWinId } from '../windows/focus.ts';
import { findWindowBy } from '../windows/lookup.ts';
import { restoreWindow } from '../windows/minimize.ts';
import { openWindow } from '../windows/open.ts';
import { quoteLabel, type QuoteRoute, resolveQuoteTargets } from './quote-target.ts';

const HAND_OVER_CHECK_MS = 50;
/**
 * Twenty checks 50 ms apart give the new window about one second before the warning.
 */
const HAND_OVER_CHECKS = 20;

export type QuoteDelivery = { ok: true; winId: string } | { ok: false; reason: 'empty' | 'no-chat' };

/** Adds selected text to the most fitting chat window, or to a new one when none takes it. */
export function deliverSelectionQuote(
  selection: string,
  origin: Pick<QuoteRoute<WindowRecord>, 'currentWinId' | 'fromChatWinId'> = {},
): QuoteDelivery {
  const text = selection.trim();
  if (!text) return { ok: false, reason: 'empty' };
  const quote = { text, label: quoteLabel(text) };

  const route = { ...origin, windows: store.windows, lastFocusedChatWinId: lastFocusedChatWinId() };
  for (const win of resolveQuoteTargets(route)) {
    if (win.id !== origin.currentWinId) restoreWindow(win);
    // Only a literal false refuses; a hook that returns nothing, or a promise, counts as
    // acceptance.
    if (win.acceptSelectionQuote?.(quote) !== false) return { ok: true, winId: win.id };
  }

  const win = openWindow('chat', { activate: true, forceNew: true, pendingQuote: quote });
  if (!win) {
    warnUndelivered();
    return { ok: false, reason: 'no-chat' };
  }
  watchHandOver(win.id, HAND_OVER_CHECKS);
  return { ok: true, winId: win.id };
}

function watchHandOver(id: string, checksLeft: number): void {
  setTimeout(() => {
    // A window that is no longer found ends the watch without a warning, just as a taken quote
    // does.
    if (!findWindowBy({ id })?.options.pendingQuote) return;
    if (checksLeft > 1) watchHandOver(id, checksLeft - 1);
    else warnUndelivered();
  }, HAND_OVER_CHECK_MS);
}

function warnUndelivered(): void {
  ports().notify(t('chatQuoteNoWindow'), '', { type: 'warning', channel: 'toast' });
}
