// A chat that waits for an answer while no window shows it. Unless the desktop says so, the wait ends in silence.

import { computed, reactive, ref, watch, watchEffect } from 'vue';
import type { Awaiting } from '../../../src/common/protocol/payloads/turn.ts';
import { bus } from '../../core/bus.ts';
import { t } from '../../core/i18n/translate.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { store } from '../../core/store.ts';
import { rectOf } from '../../core/windows/geometry.ts';
import { hasChatWindow, visibleWindows } from '../../core/windows/lookup.ts';
import { isPutToUser } from '../../services/agent/questions.ts';
import { dismissNotification } from '../../services/notices/centre.ts';
import { dismissToast, notify } from '../../services/notices/notify.ts';

/** A chat that is just being opened, or whose app is about to show the question, needs no announcement. */
const GRACE_MS = 700;

interface WaitingChat {
  kind: Exclude<Awaiting, ''>;
  title: string;
}

const waiting = reactive(new Map<string, WaitingChat>());
const pageHidden = ref(document.hidden);

function covers(upper: WindowRecord, lower: WindowRecord): boolean {
  if (upper.z <= lower.z) return false;
  const [a, b] = [rectOf(upper), rectOf(lower)];
  return upper.layout === 'max' || (a.x <= b.x && a.y <= b.y && a.x + a.w >= b.x + b.w && a.y + a.h >= b.y + b.h);
}

/** A chat window shows its session's questions, and an app those of the sessions that it has started. */
function isSeen(sid: string): boolean {
  if (pageHidden.value) return false;
  if (isPutToUser(sid)) return true;
  const starter = store.sessions.find(({ id }) => id === sid)?.appId;
  const windows = visibleWindows();
  const showing = windows.filter(({ appId, options }) => (appId === 'chat' ? options.sid === sid : appId === starter));
  return showing.some((win) => !windows.some((other) => covers(other, win)));
}

const unseen = computed(() => [...waiting.keys()].filter((sid) => !isSeen(sid)));

/** The chat that waits unseen behind an item of the dock: in its window or, if none has it, in the chat app. */
export function waitingBehind({ win, key }: { win: WindowRecord | null; key: string }): string | undefined {
  return unseen.value.find((sid) => (hasChatWindow(sid) ? win?.options.sid === sid : key === 'chat'));
}

function note(sid: string, kind: Awaiting, title: string): void {
  if (kind) waiting.set(sid, { kind, title });
  else waiting.delete(sid);
}

function announce(sid: string): string | undefined {
  const chat = waiting.get(sid);
  const text = t(chat?.kind === 'clarify' ? 'chatAwaitsAnswer' : 'chatAwaitsApproval');
  return notify(text, chat?.title, { type: 'warn', sid, timeout: 0, category: 'task' });
}

/** Says it in a notice that leads to the chat, and in the title of the browser's tab. */
export function announceWaitingChats(): void {
  const pageTitle = document.title;
  watchEffect(() => {
    const { length } = unseen.value;
    document.title = length > 0 ? `(${length}) ${pageTitle}` : pageTitle;
  });

  /** The notice about each chat that waits unseen. */
  const notices = new Map<string, string | undefined>();
  watch(unseen, (sids) => {
    for (const [sid, id] of notices) {
      if (sids.includes(sid)) continue;
      notices.delete(sid);
      dismissToast(id);
      if (id) dismissNotification({ id });
    }
    setTimeout(() => {
      for (const sid of unseen.value) if (!notices.has(sid)) notices.set(sid, announce(sid));
    }, GRACE_MS);
  });

  document.addEventListener('visibilitychange', () => (pageHidden.value = document.hidden));
  bus.on('ev:session_state', ({ sid, awaiting, displayTitle }) => note(sid, awaiting, displayTitle));
  // After a reconnection, the list tells what has happened meanwhile.
  bus.on('ev:sessions', ({ items }) => items.forEach((row) => note(row.id, row.awaiting, row.displayTitle)));
  bus.on('ws:close', () => waiting.clear());
}
