/*
 * Gathers what the page offers into entries, rates them against a query and returns the best with
 * their present state. entriesOf joins the commands with their places, which come from the ribbon
 * or from menus and toolbars, depending on the layout. scoreOf rates an entry, and matchOf turns
 * it into a result. The stored list of recent ids feeds recentCommands and also lifts those
 * commands in the ranking. Entries are rebuilt on each call.
 */
import type { CommandMatch, RibbonSpec } from '../contract.ts';
import { store } from '../core/store.ts';
import { checked, cmds, enabled } from '../ui/commands.ts';
import { englishLabel, labelText } from '../ui/labels.ts';
import { bars } from '../ui/menu-bar.ts';
import { ARROW, menuPlaces, type Path, ribbonPlaces, toolbarPlaces } from './places.ts';
import { SEARCH_SYNONYMS } from './synonyms.ts';
import { bestMatch, searchWords } from './words.ts';

interface Entry {
  /** Missing for a menu's row that has no command. */
  id?: string;
  label: string;
  /** Further words for the same thing. */
  alias: string;
  keys: string;
  tip: string;
  path?: Path;
  icon?: string;
  run?: () => unknown;
  isEnabled: () => boolean;
}

export interface FoundCommand extends CommandMatch {
  icon?: string;
  checked: boolean;
  key?: string;
  run?: () => unknown;
}

const MOST = 10;
const MOST_RECENT = 6;
const RECENT = 'searchRecent';
/** Commands that show or hide a toolbar. */
const TOOLBAR_TOGGLE = /^tb_/;

function recentIds(): string[] {
  const ids = store.get<unknown>(RECENT, []);
  // The stored value may have any shape: what is no array counts as empty.
  return Array.isArray(ids) ? ids.map(String) : [];
}

export function rememberCommand(id: string): void {
  // Running b after a, b, c gives b, a, c. A seventh id pushes out the oldest.
  store.set(RECENT, [id, ...recentIds().filter((other) => other !== id)].slice(0, MOST_RECENT));
}

/** Everything that the page offers, told apart by name and place. */
function entriesOf(layout: string, spec: RibbonSpec | undefined): Entry[] {
  const isRibbon = layout === 'ribbon';
  const menus = menuPlaces(bars.menus);
  const inRibbon = isRibbon ? ribbonPlaces(spec) : undefined;
  const onToolbars = isRibbon ? undefined : toolbarPlaces();
  const found = new Map<string, Entry>();
  const add = (entry: Entry) => {
    const key = `${entry.label.toLowerCase()}|${(entry.path ?? []).join('/')}`;
    // Of two entries with the same name and place the first stays. Commands are added before menu
    // actions, so a command wins over an action.
    if (!found.has(key)) found.set(key, entry);
  };

  for (const [id, { label, tip = '', keys = '', icon }] of Object.entries(cmds)) {
    if (typeof label !== 'string' || label === '' || (isRibbon && TOOLBAR_TOGGLE.test(id))) continue;
    const inMenu = isRibbon ? undefined : menus.commands.get(id);
    const here = inRibbon?.get(id);
    const name = labelText(label);
    // The submenu's name becomes searchable as an alias: File ▸ Recent adds Recent, while a path
    // of one menu adds nothing.
    const submenu = inMenu && inMenu.length > 1 ? (inMenu.at(-1) ?? '') : '';
    add({
      id,
      label: here?.label ?? name,
      alias: [name, englishLabel(label), keys, submenu].join(' '),
      keys: keys.toLowerCase(),
      tip: labelText(tip),
      path: here?.path ?? inMenu ?? onToolbars?.get(id),
      icon,
      isEnabled: () => enabled(id),
    });
  }
  // Menu actions are offered only outside the ribbon layout.
  if (isRibbon) return [...found.values()];
  for (const { label, run, path, icon, enabled: usable } of menus.actions) {
    const alias = path.length > 1 ? (path.at(-1) ?? '') : '';
    add({ label, alias, keys: '', tip: '', path, icon, run, isEnabled: () => !usable || Boolean(usable()) });
  }
  return [...found.values()];
}

function matchOf({ id, label, path = [], icon, run, isEnabled }: Entry): FoundCommand {
  const command = id === undefined ? undefined : cmds[id];
  return {
    id,
    label,
    where: path.join(ARROW),
    enabled: isEnabled(),
    icon,
    checked: id !== undefined && checked(id),
    key: command?.key,
    run,
  };
}

/** How well each word of the query fits: not at all is 0. */
function scorerOf(entry: Entry): (word: string) => number {
  const own = searchWords(entry.label);
  // Words already in the label are dropped, so that the alias is not compared with them again.
  const also = searchWords(entry.alias).filter((word) => !own.includes(word));
  return (word) => {
    const synonyms = SEARCH_SYNONYMS.get(word) ?? [];
    // A hit in the alias counts half a point less: a beginning gives 4 in the label and 3.5 here.
    const score = Math.max(bestMatch(word, own, synonyms), bestMatch(word, also, synonyms) - 0.5);
    if (score > 0) return score;
    // The tip and the path are a last resort, by beginnings only, without slips or synonyms.
    const around = searchWords(`${entry.tip} ${(entry.path ?? []).join(' ')}`);
    return around.some((other) => other.startsWith(word)) ? 1 : 0;
  };
}

/** Null for an entry that a word of the query doesn't fit. */
function scoreOf(entry: Entry, words: readonly string[], recent: readonly string[]): number | null {
  const scores = words.map(scorerOf(entry));
  // One word that fits nowhere rules the entry out, however well the others fit.
  if (scores.includes(0)) return null;
  const query = words.join(' ');
  const label = entry.label.toLowerCase();
  // The space before the query lets it match only where a key word begins: ital fits "bold
  // italic", old does not.
  const beginsSo = label.startsWith(query) || ` ${entry.keys}`.includes(` ${query}`);
  const extras = [
    label === query ? 6 : beginsSo && 3,
    entry.path && 0.5,
    entry.id === undefined && -1.5,
    entry.id !== undefined && TOOLBAR_TOGGLE.test(entry.id) && -4,
    entry.id !== undefined && recent.includes(entry.id) && 0.5,
    entry.isEnabled() && 2,
  ];
  // An extra that doesn't apply is false or undefined and adds 0. For the query bold, an enabled
  // Bold with a path gets 5 + 6 + 0.5 + 2 = 13.5, and 14 if it was run lately.
  return [...scores, ...extras].reduce<number>((sum, score) => sum + (score || 0), 0);
}

/** The commands that fit every word of the query, the best first. */
export function searchCommands(query: string, layout: string, spec: RibbonSpec | undefined): FoundCommand[] {
  const words = searchWords(query);
  if (words.length === 0) return [];
  const recent = recentIds();
  return entriesOf(layout, spec)
    .flatMap((entry) => {
      const score = scoreOf(entry, words, recent);
      return score === null ? [] : [{ entry, score }];
    })
    .sort((a, b) => b.score - a.score || a.entry.label.length - b.entry.label.length)
    .slice(0, MOST)
    .map(({ entry }) => matchOf(entry));
}

/** The commands with these ids, in that order, as the page shows them. */
export function commandsOf(ids: readonly string[], layout: string, spec: RibbonSpec | undefined): FoundCommand[] {
  const entries = entriesOf(layout, spec);
  return ids.flatMap((id) => {
    // An id without an entry, say because it has no label or another entry took its name and
    // place, drops out, so the result can be shorter than ids.
    const entry = entries.find((each) => each.id === id);
    return entry ? [matchOf(entry)] : [];
  });
}

/** What was run from the search lately, the latest first. */
export function recentCommands(layout: string, spec: RibbonSpec | undefined): FoundCommand[] {
  return commandsOf(recentIds(), layout, spec);
}
