import { shallowReactive } from 'vue';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { TURN_EVENTS, WS_EVENTS, WS_OPS } from '../../../src/common/protocol/names.ts';
import { wsSend } from '../../core/socket/client.ts';
import { followSession } from '../../core/socket/follow-session.ts';
import { hasChatWindow } from '../../core/windows/lookup.ts';
import { openWindow } from '../../core/windows/open.ts';
import { askPermission, withdrawPermission } from '../dialogs/permissions.ts';
import type { AppIdentity } from './app-identity.ts';

type Confirm = Pick<EventFrame<'confirm'>, 'id' | 'text'>;

/** The approvals that were put to the user, until the server no longer waits, and the sessions they belong to. */
const open = shallowReactive(new Map<string, string>());

/** Whether a question of that session stands in a dialog. */
export function isPutToUser(sid: string): boolean {
  return [...open.values()].includes(sid);
}

/** Puts the questions of a session's turns before the user while no chat window shows them. */
export function createQuestions(sid: string, app?: AppIdentity | null) {
  async function confirm({ id, text }: Confirm): Promise<void> {
    if (open.has(id) || hasChatWindow(sid)) return;
    open.set(id, sid);
    const decision = await askPermission({ kind: 'confirm', app: app?.title, text }, id);
    // An answer that could not be sent leaves the question open, and the next connection brings it back.
    if (open.has(id) && !wsSend({ op: WS_OPS.confirm, sid, id, allow: decision === 'once' })) open.delete(id);
  }

  /** Such a question needs its form, which only a chat has. */
  function clarify(): void {
    if (!hasChatWindow(sid)) openWindow('chat', { sid, forceNew: true });
  }

  function withdrawAllBut(pending: readonly string[]): void {
    for (const [id, session] of open) {
      if (session !== sid || pending.includes(id)) continue;
      open.delete(id);
      withdrawPermission(id);
    }
  }

  function hear(event: EventFrame): void {
    switch (event.e) {
      case TURN_EVENTS.confirm:
        void confirm(event);
        break;
      case TURN_EVENTS.clarify:
        clarify();
        break;
      case TURN_EVENTS.sessionState:
        if (event.awaiting !== 'confirm') withdrawAllBut([]);
        break;
      case TURN_EVENTS.turnEnd:
        withdrawAllBut([]);
        break;
      case WS_EVENTS.session.session: {
        const pending = event.pendingInteractions ?? [];
        withdrawAllBut(pending.map(({ id }) => id));
        for (const question of pending) {
          if (question.kind === 'confirm') void confirm(question);
          else clarify();
        }
        break;
      }
      default:
        break;
    }
  }

  return {
    hear,
    /** For a turn that outlasts whoever asked for it. */
    hearToEnd(): void {
      const stop = followSession(sid, (event) => {
        hear(event);
        if (event.e === TURN_EVENTS.turnEnd) stop();
      });
    },
  };
}
