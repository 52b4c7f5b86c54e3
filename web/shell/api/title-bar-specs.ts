// What apps declare for their title bar, where every field is optional, and the records made of it.

import { isRecord } from '../../../src/common/json.ts';
import { numberOr } from '../../../src/common/numbers.ts';
import type {
  ModelSelect,
  PlanBadge,
  TitleAction,
  TitleMenuChatPlace,
  TitleMenuCommand,
  TitleMenuEntry,
  TitleSearch,
  TitleSearchItem,
  TitleStatus,
  TitleTab,
  TitleTabs,
} from '../../core/records/title-bar.ts';
import { callback, type ListSpec, present, text } from './declarations.ts';

/**
 * With `Partial`, an app may leave out any field, and the functions below fill in the rest, so the
 * window frame gets complete records.
 */
export type StatusSpec = Partial<TitleStatus>;
export type ModelSelectSpec = Partial<ModelSelect>;
export type PlanBadgeSpec = Partial<PlanBadge>;
/**
 * `kind` is required for the chat place alone, as it is what tells the two shapes apart.
 */
export type TitleMenuSpec = Partial<TitleMenuCommand> | (Partial<TitleMenuChatPlace> & { kind: 'chatPlace' });
export type TitleActionSpec = Partial<TitleAction> & { label?: string };

/**
 * `items` and `tools` are taken out and declared again because their elements may be incomplete as
 * well.
 */
export interface TitleTabsSpec extends Partial<Omit<TitleTabs, 'items' | 'tools'>> {
  items?: ListSpec<Partial<TitleTab>>;
  tools?: ListSpec<Partial<TitleTabs['tools'][number]>>;
}

export interface TitleSearchSpec extends Partial<Omit<TitleSearch, 'items'>> {
  /** Another name for `hint`. */
  title?: string;
  /**
   * Elements may be null, and they still count: with `[a, null, b]` and `active` 2, `b` is the
   * active one. Dropping the null would leave index 2 pointing at nothing.
   */
  items?: readonly (Partial<TitleSearchItem> | null | undefined)[];
}

/**
 * An empty state falls back to 'idle' just as a missing one does, because the test is for a falsy
 * text.
 */
export function status(spec: StatusSpec): TitleStatus {
  return { state: text(spec.state) || 'idle', title: text(spec.title) };
}

/**
 * A given `options` array goes into the record as it is, not as a copy.
 */
export function modelSelect(spec: ModelSelectSpec): ModelSelect {
  return {
    options: spec.options ?? [],
    value: text(spec.value),
    usage: text(spec.usage),
    searchable: Boolean(spec.searchable),
    onChange: callback(spec.onChange),
    onRefresh: callback(spec.onRefresh),
  };
}

/**
 * Only the icon has a default of its own; the badge's text and title may be empty.
 */
export function planBadge(spec: PlanBadgeSpec): PlanBadge {
  return {
    icon: text(spec.icon) || 'listCheck',
    text: text(spec.text),
    title: text(spec.title),
    done: Boolean(spec.done),
    onClick: callback(spec.onClick),
  };
}

export function titleMenuEntry(spec: TitleMenuSpec): TitleMenuEntry {
  // The check narrows the type, so the chat place's fields are readable only inside this branch.
  if (spec.kind === 'chatPlace') {
    // Any `value` other than 'mid', a missing one included, becomes 'end'.
    return {
      kind: 'chatPlace',
      label: text(spec.label),
      value: spec.value === 'mid' ? 'mid' : 'end',
      right: text(spec.right),
      center: text(spec.center),
      rightTitle: text(spec.rightTitle),
      centerTitle: text(spec.centerTitle),
      onClick: callback(spec.onClick),
    };
  }
  // `enabled` is on unless it is exactly false, so leaving it out, or giving null, keeps the entry
  // usable. `danger` and `selected` work the other way round and need a truthy value.
  return {
    label: text(spec.label),
    icon: text(spec.icon),
    danger: Boolean(spec.danger),
    enabled: spec.enabled !== false,
    selected: Boolean(spec.selected),
    onClick: callback(spec.onClick),
  };
}

/**
 * `label` stands in for a missing icon and a missing title: `{ label: 'x' }` passes 'x' for both.
 * An unknown `align` becomes 'trailing'.
 */
export function titleAction(spec: TitleActionSpec): TitleAction {
  return {
    icon: text(spec.icon || spec.label),
    iconUrl: text(spec.iconUrl),
    title: text(spec.title || spec.label),
    enabled: spec.enabled !== false,
    open: Boolean(spec.open),
    wideOnly: Boolean(spec.wideOnly),
    align: spec.align === 'leading' || spec.align === 'center' ? spec.align : 'trailing',
    onClick: callback(spec.onClick),
  };
}

/**
 * Tabs and tools are treated differently: a tab without a title shows its label there, while a
 * tool whose `onClick` is not a function is left out, since `flatMap` adds nothing for an empty
 * array.
 */
export function titleTabs(spec: TitleTabsSpec): TitleTabs {
  return {
    items: present(spec.items).map(({ key, label, title, on, dirty }) => ({
      key: text(key),
      label: text(label),
      title: text(title || label),
      on: Boolean(on),
      dirty: Boolean(dirty),
    })),
    addTitle: text(spec.addTitle),
    closeTitle: text(spec.closeTitle),
    onPick: callback(spec.onPick),
    onClose: callback(spec.onClose),
    onMenu: callback(spec.onMenu),
    onAdd: callback(spec.onAdd),
    tools: present(spec.tools).flatMap(({ icon, title, open, onClick }) =>
      typeof onClick === 'function' ? { icon: text(icon), title: text(title), open: Boolean(open), onClick } : [],
    ),
  };
}

/**
 * `value` uses `??`, so 0 becomes '0' and only null or undefined gives the empty text. A missing
 * `active` becomes -1, which is no item's index. Anything but an array for `items` yields an empty
 * list.
 */
export function titleSearch(spec: TitleSearchSpec): TitleSearch {
  return {
    placeholder: text(spec.placeholder),
    hint: text(spec.hint || spec.title),
    value: String(spec.value ?? ''),
    panelOpen: Boolean(spec.panelOpen),
    hintText: text(spec.hintText),
    // Empty elements keep their place, because `active` counts them.
    items: Array.isArray(spec.items) ? spec.items.map((item) => searchItem(item || {})) : [],
    active: numberOr(spec.active, -1),
    onInput: callback(spec.onInput),
    onKeydown: callback(spec.onKeydown),
    onClear: callback(spec.onClear),
    onFocus: callback(spec.onFocus),
    onBlur: callback(spec.onBlur),
    onPick: callback(spec.onPick),
    onDismiss: callback(spec.onDismiss),
  };
}

/**
 * Also receives `{}` for an empty element, which yields a 'query' item with the 'search' icon.
 * `marks` is null when no array was given, distinct from an empty array. `filter` is copied one
 * level deep, while `query` and `entryId` pass through unconverted.
 */
function searchItem(spec: Partial<TitleSearchItem>): TitleSearchItem {
  return {
    id: text(spec.id),
    icon: text(spec.icon) || 'search',
    label: text(spec.label),
    sub: text(spec.sub),
    group: text(spec.group),
    kind: text(spec.kind) || 'query',
    marks: Array.isArray(spec.marks) ? present(spec.marks).map(({ t, m }) => ({ t: text(t), m: Boolean(m) })) : null,
    dismissible: Boolean(spec.dismissible),
    query: spec.query,
    entryId: spec.entryId,
    filter: isRecord(spec.filter) ? { ...spec.filter } : null,
  };
}
