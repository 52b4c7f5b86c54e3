/*
 * Turns the query before the caret into grouped candidates with one active row. `refreshMenu`
 * awaits a search and fills the groups; whether the menu is open, its sections and its rows are
 * computed from them, so emptying the groups shuts it. A sequence number shared by searching and
 * closing drops answers that come too late, and a remembered query keeps a dismissed menu shut
 * while the caret moves within the same word.
 */
import { computed, onBeforeUnmount, reactive, shallowRef } from 'vue';
import { FLYOUT_EVENT } from '../../widgets/flyout.ts';
import { useListener } from '../../widgets/use-listener.ts';
import {
  groupMentionItems,
  MENTION_GROUP_LIMIT,
  MENTION_KINDS,
  type MentionGroup,
  type RankedCandidate,
  shouldShowMentionMenu,
  visibleMentionItems,
} from '../mentions/ranking.ts';
import type { ComposerProps } from './contract.ts';

export type MentionMenuState = ReturnType<typeof useMentionMenu>;

/** The menu that an at sign opens. `root` is the composer's element. */
export function useMentionMenu(props: ComposerProps, root: () => HTMLElement | null) {
  const groups = shallowRef<MentionGroup[]>([]);
  const active = shallowRef(0);
  const expanded = reactive(new Set<string>());
  const open = computed(() => shouldShowMentionMenu(groups.value));

  /** `first` is the position of a group's first row among all the rows shown. */
  const sections = computed(() => {
    let count = 0;
    return groups.value.map((group) => {
      const rows = visibleMentionItems(group, { expanded: expanded.has(group.kind) });
      count += rows.length;
      // The count already includes this group's rows, so they are taken off again: groups showing
      // 3 and 2 rows start at 0 and 3.
      return { kind: group.kind, total: group.items.length, rows, first: count - rows.length };
    });
  });
  const rows = computed(() => sections.value.flatMap((section) => section.rows));

  let currentQuery: string | null = null;
  /** This query had no matches, or was dismissed; the menu stays shut until it changes. */
  let dismissedQuery: string | null = null;
  let searchSeq = 0;

  function close(): void {
    // A search still under way now holds an old number, so its answer cannot reopen the menu.
    searchSeq++;
    currentQuery = null;
    groups.value = [];
  }

  function dismissMenu(): void {
    // Has to come before `close`, which clears the current query.
    dismissedQuery = currentQuery;
    close();
  }

  async function search(query: string): Promise<readonly RankedCandidate[]> {
    try {
      return (await (props.search ?? props.services?.searchMentions)?.(query, props.kinds ?? MENTION_KINDS)) ?? [];
    } catch {
      // A search that fails has no candidates; the user goes on typing.
      return [];
    }
  }

  /** Follows the query before the caret, which is null when there is none. */
  async function refreshMenu(query: string | null): Promise<void> {
    if (query !== null && (query === dismissedQuery || query === currentQuery)) return;
    dismissedQuery = null;
    if (query === null) return close();

    currentQuery = query;
    const seq = ++searchSeq;
    const candidates = await search(query);
    if (seq !== searchSeq) return;

    const wasOpen = open.value;
    groups.value = groupMentionItems(candidates, props.kinds, query, MENTION_GROUP_LIMIT, props.rankKind);
    expanded.clear();
    active.value = 0;
    // `open` already reflects the new groups here. Other flyouts are told when the menu goes from
    // shut to open, not at each further letter.
    if (!open.value) dismissMenu();
    else if (!wasOpen) document.dispatchEvent(new CustomEvent(FLYOUT_EVENT, { detail: { source: root() } }));
  }

  function move(step: 1 | -1): void {
    // Adding the length wraps a step up from the first row: with 5 rows, (0 - 1 + 5) % 5 is 4.
    // Needs at least one row.
    active.value = (active.value + step + rows.value.length) % rows.value.length;
  }

  function toggleGroup(kind: string): void {
    if (!expanded.delete(kind)) expanded.add(kind);
    // Collapsing may leave the active row past the end: 7 becomes 4 when 5 rows remain.
    active.value = Math.min(active.value, rows.value.length - 1);
  }

  function closeUnlessOwn(event: Event): void {
    const own =
      event instanceof CustomEvent
        ? event.detail?.source === root()
        : event.composedPath().some((node) => node instanceof Element && node.matches('.composer-at, .composer-input'));
    if (!own) close();
  }

  useListener(document, 'pointerdown', closeUnlessOwn, { capture: true });
  useListener(document, FLYOUT_EVENT, closeUnlessOwn);
  useListener(window, 'blur', close);
  onBeforeUnmount(close);

  return reactive({ open, sections, rows, active, expanded, refreshMenu, close, dismissMenu, move, toggleGroup });
}
