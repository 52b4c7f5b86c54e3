/*
 * Works out where commands can be found in the page, as a path of labels: in the menus, in the
 * ribbon or on the toolbars. Each builder fills a fresh map by walking its source in order, and
 * the first place met for an id is kept, so the order of the walk decides which place is told.
 * Nothing is cached, so a call sees the menus, spec or document as they are then.
 */
import type { BarMenu, MenuEntries, MenuEntry, MenuItem, RibbonGroup, RibbonItem, RibbonSpec } from '../contract.ts';
import { $$ } from '../core/dom.ts';
import { t } from '../page/i18n.ts';
import { labelText } from '../ui/labels.ts';
import { FILE_TAB } from '../ribbon/ribbon.ts';

export const ARROW = ' ▸ ';

/** Where something stands, the outermost first. */
export type Path = readonly string[];

/** Adds what is not there yet: the first place of a command is the one that is told. */
function place<V>(places: Map<string, V>, id: string, value: V): void {
  if (!places.has(id)) places.set(id, value);
}

/** A row of a menu that runs something by itself, without a command. */
export interface MenuAction {
  label: string;
  run: () => unknown;
  path: Path;
  icon?: string;
  enabled?: () => unknown;
}

export interface MenuPlaces {
  commands: ReadonlyMap<string, Path>;
  actions: readonly MenuAction[];
}

/**
 * A list given as a function is built anew here, so its rows are those of this moment.
 */
function entriesOf(items: MenuEntries): MenuEntry[] {
  try {
    return typeof items === 'function' ? items() : items;
  } catch {
    // The menu tells of its fault when it is opened. The others are searched all the same.
    return [];
  }
}

export function menuPlaces(menus: readonly BarMenu[]): MenuPlaces {
  const commands = new Map<string, Path>();
  const actions: MenuAction[] = [];

  function walkItem(item: MenuItem, path: Path): void {
    const { cmd, sub, run, label, icon, enabled, custom } = item;
    // A custom item is passed over whole, even when it also has a command or a submenu.
    if (custom) return;
    // The order of the cases counts: an item with a command is filed as that, and its submenu is
    // not walked. In a submenu the path grows by the item's label, from File to File, Recent.
    if (cmd) place(commands, cmd, path);
    else if (Array.isArray(sub)) walk(sub, [...path, labelText(label ?? '')]);
    else if (run && label) actions.push({ label: labelText(label), run, path, icon, enabled });
  }

  function walk(entries: readonly MenuEntry[], path: Path): void {
    for (const entry of entries) {
      if (typeof entry === 'object' && entry) walkItem(entry, path);
      else if (typeof entry === 'string' && entry !== '-') place(commands, entry, path);
    }
  }

  for (const { label, items } of menus) walk(entriesOf(items), [labelText(label)]);
  return { commands, actions };
}

export interface RibbonPlace {
  path: Path;
  /** What the ribbon's button says, when it says something else than the command. */
  label?: string;
}

export function ribbonPlaces(spec: RibbonSpec | undefined): ReadonlyMap<string, RibbonPlace> {
  const places = new Map<string, RibbonPlace>();
  if (!spec) return places;

  function addItem(item: RibbonItem, path: Path): void {
    if (item === '|') return;
    if (typeof item === 'string') {
      place(places, item, { path });
      return;
    }
    for (const each of item.row ?? []) addItem(each, path);
    const id = item.cmd ?? item.split;
    // A row has no place of its own, as its members were just filed under the same path. A split
    // button without a cmd goes by the id in split.
    if (!item.row && id) place(places, id, { path, label: item.label && labelText(item.label) });
  }

  function addGroup({ label, items, launcher }: RibbonGroup, tab: string): void {
    const path = [tab, t(label)];
    for (const item of items) addItem(item, path);
    if (launcher) place(places, launcher, { path });
  }

  for (const { label, groups } of spec.tabs) for (const group of groups) addGroup(group, labelText(label));
  for (const { set, tabs } of spec.contextual ?? []) {
    for (const { label, groups } of tabs) {
      // The set and its tab become one element of the path, so it keeps the form of tab, then
      // group.
      for (const group of groups) addGroup(group, t(set) + ARROW + labelText(label));
    }
  }
  // These come after the tabs, so a command that also stands on a tab is told by its tab.
  for (const item of spec.qat ?? []) addItem(item, [t('Quick Access Toolbar')]);
  for (const entry of entriesOf(spec.file)) {
    if (typeof entry === 'string' && entry !== '-') place(places, entry, { path: [labelText(FILE_TAB.label)] });
  }
  return places;
}

export function toolbarPlaces(): ReadonlyMap<string, Path> {
  const places = new Map<string, Path>();
  for (const bar of $$('.toolbar[aria-label]')) {
    const path = [t('{0} toolbar', bar.getAttribute('aria-label'))];
    for (const control of $$('[data-cmd]', bar)) place(places, control.dataset.cmd ?? '', path);
  }
  return places;
}
