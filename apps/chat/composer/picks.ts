import { onScopeDispose, ref } from 'vue';
import { clip } from '../../../src/common/shorten.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { keepQuote, readQuotes } from '../../../web/chat/drafts.ts';
import { addPick } from '../../../web/chat/picks.ts';
import type { ElementPick, Quote } from '../../../web/core/records/window.ts';
import type { ChatWindowState } from '../window/session.ts';
import type { ComposerFields } from './fields.ts';

const QUOTE_LABEL_MAX = 42;

/** What comes from other windows: selected text as a quote, and elements that the user points at. */
export function createPicks({ os, win }: Shell, state: ChatWindowState, { content, focusInputEnd }: ComposerFields) {
  /** The full text of every quote by its id; a chip holds only the label. */
  const quoteText = readQuotes(localStorage);
  const pickInspecting = ref(false);
  let inspection: { stop(): void } | undefined;

  function acceptSelectionQuote(quote: string | Partial<Quote>): boolean {
    const given = typeof quote === 'string' ? { text: quote } : quote;
    const text = given.text?.trim();
    if (state.readonly || !text) return false;
    const id = `q_${Date.now()}_${Math.random().toString(36).slice(2, 8)}`;
    const label = given.label?.trim() || clip(text, QUOTE_LABEL_MAX);
    quoteText[id] = text;
    keepQuote(localStorage, id, text);
    content.pendingPicks = [...content.pendingPicks, { kind: 'quote', id, label, text, path: '' }];
    focusInputEnd();
    return true;
  }

  function onPick(pick: ElementPick | null): void {
    content.pendingPicks = addPick(content.pendingPicks, pick);
  }

  function onStop(): void {
    inspection = undefined;
    pickInspecting.value = false;
  }

  function togglePickInspect(): void {
    if (inspection) return inspection.stop();
    const started = os.pick.inspect({ onPick, onStop });
    if ('empty' in started && started.empty) return;
    inspection = started;
    pickInspecting.value = true;
  }

  /** The shell takes the removal of the option as the sign that the quote has arrived. */
  function takePendingQuote(): void {
    const { pendingQuote } = win.options;
    delete win.options.pendingQuote;
    if (pendingQuote) acceptSelectionQuote(pendingQuote);
  }

  win.acceptSelectionQuote = acceptSelectionQuote;
  win.canAcceptSelectionQuote = () => !state.readonly;
  onScopeDispose(() => {
    inspection?.stop();
    delete win.acceptSelectionQuote;
    delete win.canAcceptSelectionQuote;
  });

  return { quoteText, pickInspecting, togglePickInspect, takePendingQuote };
}
