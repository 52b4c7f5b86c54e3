// The edits that a conversation's items undergo. Which event causes which edit is the reducer's business.

import { reactive } from 'vue';
import type { ToolCallView, ToolResultView } from '../../../src/common/history/rows.ts';
import type { PlanUpdate } from '../../../src/common/plan.ts';
import type { PartialReply } from '../../../src/common/protocol/payloads/session.ts';
import type { BridgeEvents, SubagentEvent } from '../../../src/common/protocol/payloads/turn.ts';
import { nowIso } from '../../../src/common/time.ts';
import {
  type AssistantItem,
  type ChatItem,
  type ChatState,
  isPlanTool,
  lastToolItem,
  makeToolItem,
  type PlanItem,
  type SubagentItem,
  type ToolItem,
} from './items.ts';

type Reply = Omit<BridgeEvents['assistant']['message'], 'toolCallCount'>;

export type Transcript = ReturnType<typeof createTranscript>;

/** With `keepUsage`, replies carry their usage and model, and a call that only used tools stays as a blank reply. */
export function createTranscript(
  items: ChatItem[],
  state: Pick<ChatState, 'streaming' | 'plan'>,
  { keepUsage = false } = {},
) {
  let streamBubble: AssistantItem | undefined;
  let planCard: PlanItem | undefined;

  const accounting = ({ usage, model }: Reply) => keepUsage && { ...(usage && { usage }), ...(model && { model }) };

  function ensureStream(): AssistantItem {
    if (!streamBubble) {
      streamBubble = reactive({ ...replyItem({ id: '', content: '', time: nowIso() }), streaming: true });
      items.push(streamBubble);
    }
    return streamBubble;
  }

  function appendDelta(field: 'content' | 'thinking', text: string): void {
    ensureStream()[field] += text;
    state.streaming = true;
  }

  /** Shows what was streamed while nobody listened. */
  function resumeReply({ content, thinking }: PartialReply): void {
    const isSame =
      !streamBubble || (content.startsWith(streamBubble.content) && thinking.startsWith(streamBubble.thinking));
    if (!isSame) endStream();
    Object.assign(ensureStream(), { content, thinking });
    state.streaming = true;
  }

  function endStream(): void {
    if (streamBubble) streamBubble.streaming = false;
    streamBubble = undefined;
    state.streaming = false;
  }

  function addReply(reply: Reply, dest = items): void {
    if (reply.content || reply.thinking || (keepUsage && reply.usage)) {
      dest.push({ ...replyItem(reply), ...accounting(reply) });
    }
  }

  /** The finished reply takes the place of what was streamed of it. */
  function finishReply(reply: Reply): void {
    if (!streamBubble) return addReply(reply);
    const { id, content, thinking, cut } = replyItem(reply);
    Object.assign(streamBubble, { id, content }, thinking && { thinking }, cut && { cut }, accounting(reply));
    endStream();
  }

  function addToolCalls(calls: readonly ToolCallView[], extra?: Partial<ToolItem>, dest = items): void {
    dest.push(...calls.filter(({ name }) => !isPlanTool(name)).map((call) => makeToolItem(call, extra)));
  }

  function appendToolOutput(callId: string, text: string): void {
    const tool = lastToolItem(items, callId);
    if (tool) tool.stream = (tool.stream ?? '') + text;
  }

  /** Gives the item of the call, when the list still holds it. */
  function completeTool(result: ToolResultView, { dest = items, applyPlan = true } = {}): ToolItem | null {
    const { name, ok, preview, plan, file } = result;
    const tool = lastToolItem(dest, result.callId);
    if (tool) Object.assign(tool, { ok, detail: preview });

    if (plan && applyPlan) {
      applyPlanView(plan);
      const last = name === 'reflect' && 'lastStep' in plan ? plan.lastStep : undefined;
      if (last?.step) dest.push({ kind: 'plan_step', step: last.step, passed: last.passed !== false });
    } else if (isPlanTool(name) && !tool) {
      dest.push({ kind: 'notice', type: ok ? 'info' : 'error', text: preview, time: '' });
    }
    if (file) dest.push({ kind: 'file', file, ...(name && { tool: name }) });
    return tool;
  }

  /** One card follows a plan until it is done or cleared; the next plan gets a new one. */
  function applyPlanView(view: PlanUpdate): void {
    if ('cleared' in view) {
      if (planCard) planCard.view = { ...planCard.view, done: true };
      state.plan &&= { ...state.plan, done: true };
      planCard = undefined;
      return;
    }
    if (planCard) planCard.view = view;
    else items.push((planCard = reactive<PlanItem>({ kind: 'plan', view, open: false })));
    state.plan = { passed: view.passed, total: view.total, done: view.done };
    if (view.done) planCard = undefined;
  }

  function updateSubagent({ subId, name, dir, phase, preview }: SubagentEvent): void {
    const known = items.findLast((item): item is SubagentItem => item.kind === 'subagent' && item.subId === subId);
    const news = Object.fromEntries(Object.entries({ name, dir, phase, preview }).filter(([, value]) => value));
    if (known) Object.assign(known, news);
    else items.push({ kind: 'subagent', subId, name: subId, dir: '', phase: 'started', preview: '', ...news });
  }

  /** Empties the list in place, so that whatever is bound to it stays bound. */
  function clear(): void {
    endStream();
    items.length = 0;
    planCard = undefined;
    state.plan = null;
  }

  return {
    items,
    /** The reply that is being streamed. */
    get streamBubble() {
      return streamBubble;
    },
    appendDelta,
    resumeReply,
    endStream,
    addReply,
    finishReply,
    addToolCalls,
    appendToolOutput,
    completeTool,
    updateSubagent,
    clear,
  };
}

function replyItem({ id, content, thinking = '', time, cut }: Reply): AssistantItem {
  return { kind: 'assistant', id, content: content ?? '', thinking, thinkingOpen: false, time, ...(cut && { cut }) };
}
