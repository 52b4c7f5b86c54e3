// The pane's conversations. Tabs lie in buckets, of which one shows: a knowledge window has one for each base.

import { computed, shallowReactive, shallowRef, watch } from 'vue';
import type { SessionListRow } from '../../../src/common/protocol/payloads/session.ts';
import { sessionTitle } from '../../chat/history/day-groups.ts';
import type { ChatSession } from '../../chat/turn/session.ts';
import { parseUserMessage } from '../../chat/wire/parse.ts';
import { runGuarded } from '../../core/guarded.ts';
import { t } from '../../core/i18n/translate.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { store } from '../../core/store.ts';
import { appIdentity } from '../../services/agent/app-identity.ts';
import { askAgent } from '../../services/agent/ask.ts';
import { notifyError } from '../../services/notices/notify-error.ts';
import { createWindowChatSession } from '../api/chat-session.ts';
import { type CloseAction, pickTabClosePlan } from './close-plan.ts';
import type { ComposeSnapshot, PaneCompose } from './compose.ts';

const TAB_TITLE_MAX = 18;

export interface Tab {
  /** Unique within its bucket. */
  key: string;
  bucket: string;
  session: ChatSession;
  title: string;
  /** The unsent message, while another tab is the active one. */
  compose?: ComposeSnapshot;
  /** The model that was picked before the session existed. */
  wantedModel?: string;
}

export function pickTabTitle({ title, session }: Tab): string {
  const firstLine = (text: string) => text.split('\n', 1)[0]?.trim().slice(0, TAB_TITLE_MAX) ?? '';
  let line = firstLine(title);
  for (const item of line ? [] : session.items) {
    if (item.kind === 'user') line = firstLine(parseUserMessage(item.content).text || item.content);
    if (line) break;
  }
  return line || t('askNew');
}

export type PaneTabs = ReturnType<typeof usePaneTabs>;

/** `collapse` closes the pane, unless the app holds it open. */
export function usePaneTabs(win: WindowRecord, compose: PaneCompose, collapse: () => void) {
  const all = shallowRef<Tab[]>([]);
  const activeKeys = shallowReactive(new Map<string, string>());
  const bucket = computed(() => win.kbId || 'main');
  const tabs = computed(() => all.value.filter((tab) => tab.bucket === bucket.value));
  const active = computed(() => tabs.value.find(({ key }) => key === activeKeys.get(bucket.value)));
  let tabCount = 0;

  /** It asks the agent directly, and its turns are filed under the window's app. */
  function makePickSession(): ChatSession {
    return createWindowChatSession(win, (prompt, options) => askAgent(prompt, { ...options, app: appIdentity(win) }));
  }

  function createTab(key: string, session: ChatSession, title = ''): Tab {
    return shallowReactive({ key, bucket: bucket.value, session, title });
  }

  function usePickTab(tab: Tab, options?: { fresh?: boolean }): Tab {
    if (!all.value.includes(tab)) all.value = [...all.value, tab];
    compose.bindPickCompose(tab, options);
    activeKeys.set(tab.bucket, tab.key);
    return tab;
  }

  /** Shows the bucket's first conversation, which in a knowledge window is the app's own. */
  function focusPrimaryPick(): Tab {
    const key = `${bucket.value}-0`;
    const known = tabs.value.find((tab) => tab.key === key);
    const primary = known ?? createTab(key, win.kbSession ?? makePickSession());
    if (!known) all.value = [primary, ...all.value];
    return usePickTab(primary);
  }

  function ensurePickChat(): Tab {
    const tab = active.value ?? tabs.value[0];
    return tab ? usePickTab(tab) : focusPrimaryPick();
  }

  function addTab(): void {
    usePickTab(createTab(`${bucket.value}-${++tabCount}`, makePickSession()), { fresh: true });
  }

  /** When the active tab goes, `heir` takes its place, or else the last one. */
  function remove(gone: Tab[], heir?: Tab): void {
    all.value = all.value.filter((tab) => !gone.includes(tab));
    for (const { session } of gone) if (session !== win.kbSession) session.dispose();
    const next = active.value ?? tabs.value.find((tab) => tab === heir) ?? tabs.value.at(-1);
    if (next) return void usePickTab(next);
    compose.release();
    collapse();
    if (win.pickChatOpen) ensurePickChat();
  }

  function closePickTabs(anchor: Tab, which: CloseAction): void {
    const plan = pickTabClosePlan(tabs.value, anchor.key, which);
    const gone = tabs.value.filter(({ key }) => plan.keys.includes(key));
    // The app's session outlives its tab, and must not bring the closed conversation back.
    if (which === 'all' && win.kbSession) runGuarded('[kbNewAsk]', win.kbNewAsk);
    if (gone.length > 0) remove(gone, anchor);
    else if (plan.collapse) collapse();
  }

  /** Shows a stored session: in its tab, in the active one while that is still blank, or in a new one. */
  async function openPickHist(row: SessionListRow): Promise<void> {
    const known = tabs.value.find(({ session }) => session.sid === row.id);
    if (known) return void usePickTab(known);

    if (!isActiveBlank()) usePickTab(createTab(row.id, makePickSession()), { fresh: true });
    await replaceActivePick(row);
  }

  async function replaceActivePick(row: SessionListRow): Promise<void> {
    const tab = ensurePickChat();
    tab.title = sessionTitle(row);
    tab.session.sid = row.id;
    await tab.session.loadHistory({ attach: true }).catch(notifyError);
  }

  function isActiveBlank(): boolean {
    const session = active.value?.session;
    const blank = session && session !== win.kbSession && !session.sid && session.items.length === 0;
    return !!blank && !compose.live.value.draft.trim();
  }

  /** Forgets a session that was deleted on the server. */
  function dropPickSid(sid: string): void {
    store.sessions = store.sessions.filter(({ id }) => id !== sid);
    if (win.kbSession?.sid === sid) {
      win.kbSession.dispose();
      win.kbSession = null;
    }
    const gone = all.value.filter(({ session }) => session.sid === sid);
    if (gone.length > 0) remove(gone);
  }

  function notePickHist(type: 'renamed' | 'deleted', { id, title = '' }: { id: string; title?: string }): void {
    if (type === 'deleted') return dropPickSid(id);
    for (const tab of all.value) if (tab.session.sid === id) tab.title = title;
    for (const row of store.sessions) if (row.id === id) row.displayTitle = title;
  }

  // The app may open the pane itself, or move on to another base.
  watch([() => win.pickChatOpen, bucket], ([open]) => (open || all.value.length > 0) && ensurePickChat(), {
    immediate: true,
  });
  // It may begin a new conversation, which then takes the place of its last one.
  watch(
    () => win.kbSession,
    (session) => {
      const primary = tabs.value.find(({ key }) => key === `${bucket.value}-0`);
      if (session && primary && primary.session !== session) Object.assign(primary, { session, title: '' });
    },
  );
  // It may also ask on its own session, and the answer should be seen.
  watch(
    () => win.kbSession?.busy,
    (busy) => busy && active.value?.session !== win.kbSession && focusPrimaryPick(),
  );

  const isBusy = (sid: string) => all.value.some(({ session }) => session.sid === sid && session.busy);
  return { tabs, active, isBusy, ensurePickChat, usePickTab, addTab, closePickTabs, openPickHist, notePickHist };
}
