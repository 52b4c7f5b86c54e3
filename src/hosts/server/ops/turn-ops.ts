import { asText, isRecord } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { OpHandlers } from '../bus/dispatch.ts';
import type { Sessions } from '../sessions/sessions.ts';
import { interruptSlot } from '../sessions/slot.ts';
import type { Turns } from '../turns/turns.ts';

/** Starting a turn, stopping it, and answering its questions. */
export function turnOps({ slots, views }: Sessions, turns: Turns): OpHandlers {
  return {
    [WS_OPS.chat]: (conn, msg) => turns.handleChat(conn, msg),

    [WS_OPS.interrupt](_conn, { sid }) {
      const slot = slots.get(sid);
      if (slot) interruptSlot(slot);
      else slots.killRunningChild(sid);
    },

    [WS_OPS.confirm](conn, { sid, id, allow, scope }) {
      const slot = slots.get(sid);
      if (!slot?.clients.has(conn)) return;
      slot.bridge?.resolveConfirm(asText(id), allow === true && (scope === 'session' ? 'session' : true));
      views.broadcastSessionState(slot);
    },

    [WS_OPS.clarifyAnswer](_conn, { sid, id, answers }) {
      const slot = slots.get(sid);
      if (!slot) return;
      // Answers are stored and replayed as they came. One nested too deeply to be copied fails here, and not there.
      slot.bridge?.resolveClarify(asText(id), isRecord(answers) && structuredClone(answers));
      views.broadcastSessionState(slot);
    },
  };
}
