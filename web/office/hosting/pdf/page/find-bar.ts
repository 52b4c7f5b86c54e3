/*
 * Ties the controls of the find bar to the PDF viewer's search through the event bus. A search
 * goes out as a "find" event, and its count and state come back in two events that end in the same
 * display. The phrase and the options live only in the inputs, which are read anew for each
 * search. The elements must be in the page before the bar is created, or creating it throws.
 */
import { type EventBus, FindState } from 'pdfjs-dist/web/pdf_viewer.mjs';
import type { PdfPanel } from '../viewer-page.ts';
import { element, name } from './elements.ts';
import { text } from './texts.ts';

interface Matches {
  matchesCount?: { current: number; total: number };
  state?: number;
}

export interface FindBar extends PdfPanel {
  open: () => void;
  /** Looks for a phrase without opening the bar, and marks all that it finds. */
  search: (phrase: string) => void;
}

export function createFindBar(eventBus: EventBus): FindBar {
  const bar = element('#findbar');
  const query = element<HTMLInputElement>('#query');
  const matches = element('#matches');
  const matchCase = element<HTMLInputElement>('#match-case');
  const wholeWords = element<HTMLInputElement>('#whole-words');

  // An empty type starts a new search, while "again" steps from the current match, backwards with
  // findPrevious.
  function find(type: '' | 'again' | 'highlightallchange' | 'casesensitivitychange', findPrevious = false): void {
    eventBus.dispatch('find', {
      source: bar,
      type,
      query: query.value,
      caseSensitive: matchCase.checked,
      entireWord: wholeWords.checked,
      highlightAll: true,
      matchDiacritics: false,
      findPrevious,
    });
  }

  function show(isOpen: boolean): void {
    // A bar that is already in the wanted state sends no events a second time.
    if (bar.hidden === !isOpen) return;
    bar.hidden = !isOpen;
    if (!isOpen) eventBus.dispatch('findbarclose', { source: bar });
    eventBus.dispatch('panelchanged', { source: bar });
  }

  function close(): void {
    show(false);
    element('#viewerContainer').focus({ preventScroll: true });
  }

  function open(): void {
    show(true);
    const selected = getSelection()?.toString().trim() ?? '';
    // A selection of up to 80 characters becomes the phrase, with line breaks and runs of spaces
    // made single spaces. A longer one leaves the last phrase in place.
    if (selected && selected.length <= 80) query.value = selected.replace(/\s+/g, ' ');
    query.focus({ preventScroll: true });
    query.select();
    if (query.value) find('');
  }

  function tellMatches({ matchesCount, state }: Matches): void {
    const { current = 0, total = 0 } = matchesCount ?? {};
    // An event that brings only a count has no state, so it clears the failure mark. A current of
    // 2 and a total of 7 then show "2 of 7".
    const failed = state === FindState.NOT_FOUND && query.value !== '';
    query.toggleAttribute('aria-invalid', failed);
    if (failed) matches.textContent = text('Not found');
    else matches.textContent = query.value && total ? text('{0} of {1}', current, total) : '';
  }

  name(query, 'Find in document');
  query.placeholder = text('Find in document');
  element('span', matchCase.parentElement ?? bar).textContent = text('Match case');
  element('span', wholeWords.parentElement ?? bar).textContent = text('Whole words');
  const buttons = [
    ['previous', 'Previous match', () => find('again', true)],
    ['next', 'Next match', () => find('again')],
    ['close', 'Close', close],
  ] as const;
  for (const [id, label, press] of buttons) {
    const button = element(`[data-find="${id}"]`);
    name(button, label);
    button.addEventListener('click', press);
  }

  query.addEventListener('input', () => find(''));
  for (const option of [matchCase, wholeWords]) option.addEventListener('change', () => find('casesensitivitychange'));
  bar.addEventListener('keydown', (event) => {
    // While an input method is composing, Enter and Escape belong to it.
    if (event.isComposing) return;
    // Enter counts only in the phrase's input, so on a button it still presses that button.
    if (event.key === 'Enter' && event.target === query) find('again', event.shiftKey);
    else if (event.key === 'Escape') close();
    else return;
    event.preventDefault();
    event.stopPropagation();
  });
  eventBus.on('updatefindmatchescount', tellMatches);
  eventBus.on('updatefindcontrolstate', tellMatches);

  return {
    get isOpen() {
      return !bar.hidden;
    },
    open,
    toggle: () => (bar.hidden ? open() : close()),
    search(phrase) {
      // The phrase stays in the input, so "again" goes on with it and the bar shows it when opened
      // later.
      query.value = phrase;
      find('');
    },
  };
}
