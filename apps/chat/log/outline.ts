/*
 * Merges the server's outline with the loaded questions and tracks which row is highlighted.
 * Scrolling sets the highlight by measuring the question elements in the log, while a jump sets it
 * directly and holds it until the log moves. Both find rows by the key from navKey, since indexes
 * shift as history is loaded.
 */
import { computed, ref, shallowRef } from 'vue';
import { clipNavText, type UserNavEntry } from '../../../src/common/history/outline.ts';
import type { HistoryWindow } from '../../../src/common/protocol/payloads/session.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { UserItem } from '../../../web/chat/turn/items.ts';
import type { History } from '../conversation/history.ts';
import { userMsgView } from '../messages/user-view.ts';
import type { Session } from '../window/session.ts';
import { mergeUserNav, navKey, type OutlineRow, userNavActive } from './outline-rows.ts';
import type { Scrolling } from './scrolling.ts';

/**
 * A share of the log's height: with its top at 100 and a height of 600, the line lies at 310.
 */
const READING_LINE = 0.35;
const FLASH_MS = 900;

export type Outline = ReturnType<typeof createOutline>;

/** Every question of the session, loaded or not, and the one that is being read. */
export function createOutline(
  { os, t }: Shell,
  session: Session,
  { scrolling, history }: { scrolling: Scrolling; history: History },
) {
  const navUsers = shallowRef<readonly UserNavEntry[]>([]);
  /** The position of the highlighted row. */
  const active = ref(0);
  /** Where the last jump left the log. As long as it stays there, the chosen question stays highlighted. */
  let navJumpLock: number | undefined;

  // A question without text is named by the number of its attachments, and one without either gets
  // a fixed label.
  function userNavLabel(question: UserItem): string {
    const { text, files, apps } = userMsgView(os, question);
    const n = files.length + apps.length;
    return clipNavText(text) || (n > 0 ? t('userNavAttach', { n }) : t('userNavEmpty'));
  }

  const userNav = computed(() => mergeUserNav(navUsers.value, session.items, userNavLabel));
  const userRows = () => [...(scrolling.log()?.querySelectorAll<HTMLElement>('[data-msg-i]') ?? [])];
  // Data attributes are strings, but an index of "3" and one of 3 give the same key.
  const keyOfRow = ({ dataset }: HTMLElement) => navKey({ id: dataset.msgId ?? '', index: dataset.msgI ?? '' });

  function highlight(key: string, fallback: number): void {
    const position = userNav.value.findIndex((row) => navKey(row) === key);
    active.value = position < 0 ? fallback : position;
  }

  /** Measures every loaded question, so it is for when the outline is on screen. */
  function syncUserNavActive(): void {
    const log = scrolling.log();
    // Without this, a jump to a question that cannot be scrolled up to the reading line would lose
    // its highlight to a neighbour.
    if (!log || log.scrollTop === navJumpLock) return;
    navJumpLock = undefined;
    const rows = userRows();
    const tops = rows.map((row) => row.getBoundingClientRect().top);
    const frame = log.getBoundingClientRect();
    const readingLine = frame.top + frame.height * READING_LINE;
    const position = userNavActive(tops, readingLine, scrolling.atBottom());
    // With no rows the position is 0 and the empty key matches nothing, so the highlight falls
    // back to the first row.
    highlight(rows[position] ? keyOfRow(rows[position]) : '', position);
  }

  /** False when the question could not be found. */
  async function jumpToUser(question: OutlineRow): Promise<boolean> {
    // Loading needs an id. The index in the given row is out of date afterwards, but the key still
    // matches by id.
    if (question.id && question.index < 0) await history.ensureUserInLog(question.id);
    const row = userRows().find((element) => keyOfRow(element) === navKey(question));
    if (!row) return false;
    highlight(navKey(question), active.value);
    scrolling.scrollLogTo(row);
    // Read back from the element, as the browser limits scrollTop to what can be scrolled.
    navJumpLock = scrolling.log()?.scrollTop;
    row.classList.add('flash');
    setTimeout(() => row.classList.remove('flash'), FLASH_MS);
    return true;
  }

  session.onLeave(() => {
    navUsers.value = [];
    active.value = 0;
    navJumpLock = undefined;
  });

  return {
    userNav,
    active,
    syncUserNavActive,
    jumpToUser,
    noteUserNav: (snapshot: HistoryWindow) => void (navUsers.value = snapshot.userNav),
  };
}
