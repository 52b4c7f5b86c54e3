import { WS_OPS } from '../../../src/common/protocol/names.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { createCardAnswers } from '../../../web/chat/turn/card-answers.ts';
import type { SubagentItem } from '../../../web/chat/turn/items.ts';
import type { Binding } from '../window/binding.ts';
import type { ChatWindowState } from '../window/session.ts';

/** The user's ways of steering a running turn: stopping it, answering its cards, looking after its sub-agents. */
export function createRunControls({ os, t }: Shell, state: ChatWindowState, binding: Binding) {
  const send: typeof os.ws.send = (frame) => {
    const sent = os.ws.send(frame);
    if (!sent) os.notify(t('connectionLost'), '', { type: 'warn' });
    return sent;
  };

  function interrupt(): void {
    if (!state.sid) return;
    send({ op: WS_OPS.interrupt, sid: state.sid });
    if (state.readonly) binding.scheduleRepeek();
  }

  function interruptSubagent(sid: string): void {
    send({ op: WS_OPS.interrupt, sid });
  }

  /** In a window of its own, so that this one stays with the parent. */
  function viewSubagent(sid: string, name: string): void {
    os.open('chat', { sid, title: name || t('subagentLabel'), forceNew: true });
  }

  function onSubagentAction({ subId, name }: SubagentItem, action: 'stop' | 'view'): void {
    if (!subId) return;
    if (action === 'stop') interruptSubagent(subId);
    else viewSubagent(subId, name);
  }

  return { interrupt, onSubagentAction, ...createCardAnswers({ sid: () => state.sid, send, t }) };
}
