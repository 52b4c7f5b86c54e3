/*
 * Builds the command search field with its popup list, and the Alt+Q key that goes to the visible
 * field. Focus or typing opens the list: text goes to searchCommands, an empty field to
 * recentCommands, and what comes back is turned into rows. Arrows and pointer move the active row,
 * and Enter or a click hands it to run. Each box keeps its own rows and active index, which must
 * change together. The spec comes as a function and is read at each search.
 */
import { isComposing } from '../../../widgets/composing.ts';
import { clamp } from '../../../../src/common/clamp.ts';
import type { RibbonSpec, Toolkit } from '../contract.ts';
import { $$, h } from '../core/dom.ts';
import { esc } from '../core/text.ts';
import { icons } from '../icons/icons.ts';
import { exec } from '../ui/commands.ts';
import { hooks } from '../ui/hooks.ts';
import { closeMenus } from '../ui/menus.ts';
import { t } from '../page/i18n.ts';
import { commandsOf, type FoundCommand, recentCommands, rememberCommand, searchCommands } from './search-commands.ts';
import { searchWords } from './words.ts';

const GLASS =
  '<svg width="12" height="12" viewBox="0 0 12 12" fill="none" stroke="currentColor" stroke-width="1.4" aria-hidden="true"><circle cx="5" cy="5" r="3.6"/><path d="m7.7 7.7 3 3"/></svg>';
const WIDTH = 420;
const EDGE = 4;

/** The label's markup, with the beginnings of words that were asked for in bold. */
export function highlightMatch(label: string, words: readonly string[]): string {
  // With the label Bold and the word bo, the indexes 0 and 1 are marked, which gives <b>Bo</b>ld.
  const lower = label.toLowerCase();
  const marked = new Set<number>();
  for (const word of words) {
    // The words must not be empty: indexOf of an empty string never gives -1, and the loop would
    // not end. searchWords drops empty ones.
    for (let at = lower.indexOf(word); at >= 0; at = lower.indexOf(word, at + 1)) {
      // A hit inside a word is left unmarked: old is not marked in Bold, as a b stands before it.
      if (at > 0 && /[a-z0-9]/.test(lower[at - 1] ?? '')) continue;
      for (let i = at; i < at + word.length; i += 1) marked.add(i);
    }
  }
  // Some letters have another length in lower case, and nothing could be marked in the right place.
  if (lower.length !== label.length) return esc(label);
  // Without the u flag this steps by UTF-16 units, so index counts as indexOf did above. Escaping
  // unit by unit keeps the tags from landing inside an entity.
  return [...label.matchAll(/[^]/g)]
    .map(({ 0: character, index }) => {
      const opens = marked.has(index) && !marked.has(index - 1) ? '<b>' : '';
      const closes = marked.has(index) && !marked.has(index + 1) ? '</b>' : '';
      return opens + esc(character) + closes;
    })
    .join('');
}

/**
 * Shared by all boxes, so that each list and its rows get ids of their own. The aria attributes
 * point to them by id.
 */
let made = 0;

/** A field that finds commands by what they are called, wherever they stand, and runs them. */
function createBox(spec: () => RibbonSpec | undefined): HTMLElement {
  made += 1;
  const listId = `cs-list-${made}`;
  const input = h('input', {
    type: 'search',
    placeholder: 'Search commands',
    'aria-label': 'Search commands',
    'data-tip': 'Search commands (Alt+Q)',
    spellcheck: 'false',
    autocomplete: 'off',
    role: 'combobox',
    'aria-expanded': 'false',
    'aria-controls': listId,
    'aria-autocomplete': 'list',
  });
  const box = h('div', { class: 'cmd-search', role: 'search' }, h('span', { class: 'cs-glass', html: GLASS }), input);
  const list = h('div', { class: 'menu cs-pop', id: listId, role: 'listbox', 'aria-label': 'Commands' });
  list.addEventListener('pointerdown', (event) => event.preventDefault());
  let rows: { element: HTMLElement; match: FoundCommand }[] = [];
  let active = -1;

  // Whether the list is open is told by list.isConnected alone. The text in the field stays.
  function close(): void {
    list.remove();
    rows = [];
    active = -1;
    input.setAttribute('aria-expanded', 'false');
    input.removeAttribute('aria-activedescendant');
  }

  // Focus stays in the field, and aria-activedescendant tells which row is active. An index of -1
  // finds no row, so every mark is taken away.
  function activate(index: number): void {
    active = index;
    for (const [i, { element }] of rows.entries()) {
      element.classList.toggle('act', i === index);
      element.setAttribute('aria-selected', String(i === index));
    }
    const element = rows[index]?.element;
    element?.scrollIntoView({ block: 'nearest' });
    if (element) input.setAttribute('aria-activedescendant', element.id);
    else input.removeAttribute('aria-activedescendant');
  }

  /** Goes to the next row that can be run, round the ends. */
  function move(step: 1 | -1): void {
    // If rows 0 and 2 can be run and 2 is active, a step down finds none after it and wraps to 0.
    // From -1 a step up goes to the last usable row. With none usable the result is -1.
    const usable = rows.flatMap(({ match }, i) => (match.enabled ? [i] : []));
    const next = step > 0 ? usable.find((i) => i > active) : usable.findLast((i) => i < active);
    activate(next ?? usable.at(step > 0 ? 0 : -1) ?? -1);
  }

  function run({ match }: (typeof rows)[number]): void {
    if (!match.enabled) return;
    // The field is emptied and left before the command runs, so that the command finds the focus
    // where hooks.refocus put it. The match is already in hand, so it survives the clearing of
    // rows.
    close();
    input.value = '';
    input.blur();
    hooks.refocus();
    // A menu action has no id, so it can't be remembered: the recent list holds ids.
    if (match.id === undefined) {
      match.run?.();
      return;
    }
    rememberCommand(match.id);
    exec(match.id);
  }

  function rowOf(match: FoundCommand, i: number, words: readonly string[]): HTMLElement {
    const icon = match.icon ? icons.get(match.icon) : '';
    // The tick stands in for a missing icon. A checked command with an icon gets the class on
    // instead.
    const tick = match.checked && !icon ? '<span class="m-check">✓</span>' : '';
    const where = match.where ? `<span class="cs-where">${esc(match.where)}</span>` : '';
    const row = h('div', {
      class: `m-item${match.enabled ? '' : ' dis'}`,
      id: `${listId}-${i}`,
      role: 'option',
      'aria-disabled': String(!match.enabled),
      'aria-selected': 'false',
      'data-cmd': match.id ?? '',
      html: [
        `<span class="m-ico${match.checked && icon ? ' on' : ''}">${icon}${tick}</span>`,
        `<span class="m-lbl">${highlightMatch(match.label, words)}${where}</span>`,
        `<span class="m-key">${esc(match.key)}</span>`,
        '<span></span>',
      ].join(''),
    });
    row.addEventListener('pointermove', () => active !== i && activate(i));
    row.addEventListener('click', () => {
      const chosen = rows[i];
      if (chosen) run(chosen);
    });
    return row;
  }

  function open(): void {
    const text = input.value.trim();
    const layout = layoutNow();
    const matches = text ? searchCommands(text, layout, spec()) : recentCommands(layout, spec());
    if (!text && matches.length === 0) {
      close();
      return;
    }
    closeMenus();
    const words = searchWords(text);
    rows = matches.map((match, i) => ({ match, element: rowOf(match, i, words) }));
    list.replaceChildren(...rows.map(({ element }) => element));
    // The heading is not in rows, so the arrow keys skip it and the indexes still fit.
    if (!text) list.prepend(h('div', { class: 'm-head' }, 'Recently used'));
    if (text && matches.length === 0) {
      const none = t('No commands match “{0}”', text);
      list.append(h('div', { class: 'm-item dis cs-none', translate: 'no' }, h('span'), h('span', null, none)));
    }
    // The list must be in the document before place and activate, as scrolling a row into view
    // needs a layout. Appending it again only moves the same element.
    document.body.append(list);
    place();
    input.setAttribute('aria-expanded', 'true');
    const firstUsable = rows.findIndex(({ match }) => match.enabled);
    // For a query the first row that can be run is active, or row 0 when none can, where Enter
    // does nothing. Recent commands start without an active row, so Enter in an empty field runs
    // nothing.
    activate(text && rows.length > 0 ? Math.max(0, firstUsable) : -1);
  }

  function place(): void {
    const { right, bottom } = input.getBoundingClientRect();
    // In a window 400 wide the list gets 392, and both limits of left are 4. In one 1000 wide,
    // with the field ending at 900, it is 420 wide and starts at 480.
    const width = Math.min(WIDTH, innerWidth - 2 * EDGE);
    Object.assign(list.style, {
      width: `${width}px`,
      left: `${clamp(right - width, EDGE, innerWidth - width - EDGE)}px`,
      top: `${bottom + 2}px`,
      maxHeight: `${Math.max(120, innerHeight - bottom - 10)}px`,
    });
  }

  input.addEventListener('input', open);
  input.addEventListener('focus', () => {
    input.select();
    open();
  });
  // During blur the next element does not have the focus yet, so the check waits for a timer. If
  // the focus is back in the field by then, the list stays.
  input.addEventListener('blur', () => setTimeout(() => document.activeElement !== input && close()));
  // The position is worked out once, at opening, and would not fit the new window size.
  window.addEventListener('resize', close);
  input.addEventListener('keydown', (event) => {
    // What the user still composes belongs to the input method, and no key here to the document's shortcuts.
    event.stopPropagation();
    if (isComposing(event)) return;
    if (event.key === 'Tab') {
      close();
      return;
    }
    const act = keys[event.key];
    if (!act) return;
    event.preventDefault();
    act();
  });
  const keys: Partial<Record<string, () => void>> = {
    ArrowDown: () => (list.isConnected ? move(1) : open()),
    ArrowUp: () => (list.isConnected ? move(-1) : open()),
    Enter: () => {
      const row = rows[active];
      if (row) run(row);
    },
    // Works in two steps: with text in the field it only clears and closes, and when the field is
    // empty it gives the focus back.
    Escape: () => {
      const hadText = input.value !== '';
      input.value = '';
      close();
      if (hadText) return;
      input.blur();
      hooks.refocus();
    },
  };
  return box;
}

const layoutNow = (): string => document.documentElement.dataset.layout || 'bars';

function searchInput(): HTMLInputElement | undefined {
  // An element that is not rendered has no client rects, so this picks the first field that is
  // laid out.
  return $$<HTMLInputElement>('.cmd-search input').find((input) => input.getClientRects().length > 0);
}

/** The search of a page whose ribbon `spec` tells of. Alt+Q goes to its field from anywhere. */
export function createCommandSearch(
  spec: () => RibbonSpec | undefined,
): Pick<Toolkit, 'searchCommands' | 'findCommands' | 'searchBox' | 'searchInput'> {
  document.addEventListener(
    'keydown',
    (event) => {
      const isAlt = event.altKey && !event.ctrlKey && !event.shiftKey && !event.metaKey;
      // The physical key is checked too, because Alt can change the character that key reports, as
      // on a Mac.
      if (!isAlt || (event.code !== 'KeyQ' && event.key.toLowerCase() !== 'q')) return;
      const input = searchInput();
      // Without a visible field the key is left to others.
      if (!input) return;
      event.preventDefault();
      event.stopPropagation();
      input.focus();
    },
    true,
  );
  return {
    searchCommands: (query, layout = layoutNow()) => searchCommands(query, layout, spec()),
    findCommands: (ids) => commandsOf(ids, layoutNow(), spec()),
    searchBox: () => createBox(spec),
    searchInput,
  };
}
