import type { TurnResult } from '../../../agent/turn/contract.ts';
import { errorMessage, toError } from '../../../common/errors.ts';
import { type Message, noticeMessage, type UserMessage } from '../../../common/message/record.ts';
import type { PermDecision, PermRequest } from '../../../common/protocol/payloads/invoke.ts';
import type { TurnEndPayload } from '../../../common/protocol/payloads/turn.ts';
import { nowIso } from '../../../common/time.ts';
import { mergeAbortSignals } from '../../../platform/foundation/abort-signals.ts';
import { auditedConfirm } from '../../../platform/foundation/turn/approval-audit.ts';
import { createTurnEventBridge, type TurnEventBridge } from '../../../platform/foundation/turn/bridge.ts';
import type { RelayHandlers, TurnEvent, TurnHandlers } from '../../../platform/foundation/turn/handlers.ts';
import type { TurnOptions } from '../../../runtime/harness/contract.ts';
import type { Connection } from '../bus/bus.ts';
import type { Core } from '../core.ts';
import type { Sessions } from '../sessions/sessions.ts';
import { sessionContextUsage, type SessionSlot, slotChannel } from '../sessions/slot.ts';

export type RequestAppPerm = (conn: Connection, request: PermRequest) => Promise<PermDecision>;

/** What sets one kind of turn apart from the others. */
export interface TurnPlan extends Omit<TurnOptions, 'onUserMessage'> {
  content: string;
  /** Nobody at the desk has started it, so it does not inherit full access. */
  unattended?: boolean;
  /** Replaces handlers. Those it is given relay to the watchers, and put questions to them. `signal` stops the turn. */
  handlers?: (relay: RelayHandlers, signal: AbortSignal) => TurnHandlers;
  /** Runs right after the watchers' `turn_end`, while the slot is still busy. */
  onEnd?: (end: TurnEndPayload) => void;
}

interface TurnOutcome extends TurnEndPayload {
  /** An interrupted turn and one that ran out of iterations are ok too. */
  ok: boolean;
  /** The last thing the model said in this turn, else the error. */
  summary: string;
  errorScene: string;
}

/** The one skeleton of chats, tasks, hook prompts, channel messages and wake-ups. */
export interface TurnRunner {
  /** The slot must be free. It is busy when this returns, and free again when it completes; it does not fail. */
  runSlotTurn(slot: SessionSlot, plan: TurnPlan): Promise<TurnOutcome>;
  /** A turn in a session of its own, whose questions are never put to anybody. `source` says who started it. */
  runHeadlessTurn(
    slot: SessionSlot,
    content: string,
    options: { source: string; onError?: (error: unknown) => void },
  ): Promise<TurnOutcome>;
  /** For a turn whose questions nobody can answer: approvals are denied and audited, clarifications cancelled. */
  nobodyAnswers(slot: SessionSlot, principal: string): Pick<RelayHandlers, 'confirm' | 'clarify'>;
  broadcastTurnUser(slot: SessionSlot, message: UserMessage): void;
}

function lastAssistantText(messages: readonly Message[], skippedIds: ReadonlySet<string>): string {
  return (
    messages.findLast(({ role, id, content }) => role === 'assistant' && !skippedIds.has(id) && content?.trim())
      ?.content ?? ''
  );
}

function notePartialReply(slot: SessionSlot, event: TurnEvent): void {
  if (event.e === 'assistant') slot.partial = undefined;
  if (event.e !== 'delta' && event.e !== 'thinking_delta') return;
  slot.partial ??= { content: '', thinking: '' };
  slot.partial[event.e === 'delta' ? 'content' : 'thinking'] += event.text;
}

export function createTurnRunner(
  core: Core,
  { slots, views, listing }: Sessions,
  requestAppPerm: RequestAppPerm,
): TurnRunner {
  const { bus, settings, logger, lifetime, desktopProfile } = core;

  function emitSlotTurnEvent(slot: SessionSlot, event: TurnEvent): void {
    notePartialReply(slot, event);
    bus.broadcastSlot(slot, event.e === 'usage' ? { ...event, ...sessionContextUsage(slot) } : event);
    if (event.e === 'confirm' || event.e === 'clarify') views.broadcastSessionState(slot);
  }

  function broadcastTurnUser(slot: SessionSlot, { id, content, channel, meta }: UserMessage): void {
    const message = {
      id,
      content,
      time: meta?.timestamp || nowIso(),
      channel: channel || slotChannel(slot),
      source: meta?.source,
    };
    bus.broadcastSlot(slot, { e: 'user', message });
  }

  /** On the desktop, approvals go to a system dialog that no page can answer. An interrupt does not wait for it. */
  async function confirmOnDesktop({ sid, clients }: SessionSlot, text: string, signal: AbortSignal): Promise<boolean> {
    const [watcher] = clients;
    if (!watcher || signal.aborted) return false;
    const aborted = Promise.withResolvers<unknown>();
    signal.addEventListener('abort', aborted.resolve);
    try {
      return (
        (await Promise.race([requestAppPerm(watcher, { kind: 'confirm', sid, text }), aborted.promise])) === 'once'
      );
    } finally {
      signal.removeEventListener('abort', aborted.resolve);
    }
  }

  function openBridge(slot: SessionSlot, signal: AbortSignal): TurnEventBridge {
    const bridge = createTurnEventBridge((event) => emitSlotTurnEvent(slot, event), {
      getStream: () => settings.config.ui.stream,
      getI18n: () => settings.i18n,
      getSession: () => slot.harness.session,
      confirmTimeoutMs: settings.approvalTimeoutMs,
      onConfirmExpired: () => lifetime.background(() => views.broadcastSessionState(slot)),
      logger,
    });
    if (desktopProfile) {
      bridge.handlers.confirm = (text, asked) =>
        confirmOnDesktop(slot, text, mergeAbortSignals([signal, asked?.signal]));
    }
    return bridge;
  }

  async function drive(
    slot: SessionSlot,
    { content, unattended, handlers, reuseLastUser, messageId, userMeta, modelPrompt }: TurnPlan,
    relay: RelayHandlers,
    signal: AbortSignal,
  ) {
    const { harness } = slot;
    if (unattended) slots.revokeFullAccess(slot, 'wake');

    const onUserMessage = (message: UserMessage) => broadcastTurnUser(slot, message);
    const turn = harness.runTurn(content, { ...relay, ...handlers?.(relay, signal) }, signal, {
      reuseLastUser,
      messageId,
      userMeta,
      modelPrompt,
      onUserMessage,
    });
    listing.scheduleSessionsBroadcast();

    // The question is stored by now, so whatever comes later is this turn's own.
    const earlier = new Set(harness.session.messages.map(({ id }) => id));
    return { ...(await turn), text: lastAssistantText(harness.session.messages, earlier) };
  }

  function crashed(slot: SessionSlot, thrown: unknown): TurnResult & { text: string } {
    const message = errorMessage(thrown);
    lifetime.background(() => slot.harness.session.addMessage(noticeMessage(message, { type: 'error' })));
    bus.broadcastSlot(slot, { e: 'error', message });
    return { error: toError(thrown), text: '' };
  }

  async function runTurn(slot: SessionSlot, plan: TurnPlan, signal: AbortSignal): Promise<TurnOutcome> {
    const bridge = openBridge(slot, signal);
    slot.bridge = bridge;
    try {
      const {
        aborted = false,
        maxIterations = false,
        error,
        citations,
        text,
      } = await drive(slot, plan, bridge.handlers, signal).catch((thrown: unknown) => crashed(slot, thrown));
      const end = {
        aborted,
        maxIterations,
        error: error ? errorMessage(error) : '',
        text,
        ...(citations?.length ? { citations } : {}),
      };
      slot.stopped = aborted;
      bus.broadcastSlot(slot, { e: 'turn_end', ...end });
      plan.onEnd?.(end);
      return { ...end, ok: !error, summary: text || end.error, errorScene: error?.scene ?? '' };
    } finally {
      bridge.dispose();
      Object.assign(slot, { bridge: undefined, partial: undefined, hookTurn: undefined });
    }
  }

  const runSlotTurn: TurnRunner['runSlotTurn'] = (slot, plan) =>
    slots.occupy(slot, (signal) => runTurn(slot, plan, signal), 'turn_start');

  function nobodyAnswers({ sid }: SessionSlot, principal: string): Pick<RelayHandlers, 'confirm' | 'clarify'> {
    const audit = { sessionId: sid, channel: 'web-headless', principal, reason: 'unattended-deny' };
    return {
      confirm: (text) => auditedConfirm(logger, { ...audit, text }, () => false),
      clarify: async () => ({ cancelled: true }),
    };
  }

  return {
    runSlotTurn,
    nobodyAnswers,
    broadcastTurnUser,
    runHeadlessTurn: (slot, content, { source, onError }) =>
      runSlotTurn(slot, {
        content,
        userMeta: { source },
        unattended: true,
        handlers: (relay) => ({
          ...nobodyAnswers(slot, source),
          onError(error) {
            relay.onError(error);
            onError?.(error);
          },
        }),
      }),
  };
}
