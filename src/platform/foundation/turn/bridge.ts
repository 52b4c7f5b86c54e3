/*
 * Turns the handler calls of one turn into plain event objects and passes them to `emit`. Deltas
 * go through a switch that can silence them; everything else is emitted directly. Questions are
 * left to the interactions object, whose `confirm` and `clarify` join the handlers, while its
 * remaining functions, such as those that resolve or list questions, are returned beside them for
 * whoever delivers the answers.
 */
import { errorMessage } from '../../../common/errors.ts';
import { TURN_EVENTS } from '../../../common/protocol/names.ts';
import { nowIso } from '../../../common/time.ts';
import type { I18n } from '../i18n/i18n.ts';
import type { RelayHandlers, TurnEvent } from './handlers.ts';
import { createInteractions, type InteractionOptions, type Interactions } from './interactions.ts';
import { answerDetails, timestampOf, toolCallView, toolResultView } from './message-view.ts';

export interface BridgeOptions extends InteractionOptions {
  /** False suppresses the deltas; the whole text still arrives with the answer or the tool result. */
  getStream?: () => boolean | undefined;
  /**
   * Asked again for each batch of tool calls, so titles follow a change of language during the
   * turn.
   */
  getI18n?: () => I18n;
}

export interface TurnEventBridge extends Omit<Interactions, 'confirm' | 'clarify'> {
  /** A channel may replace single handlers. */
  handlers: RelayHandlers;
}

/** The handlers of one turn, for a channel that renders it elsewhere. Dispose of the bridge however the turn ends. */
export function createTurnEventBridge(
  emit: (event: TurnEvent) => void,
  { getStream, getI18n, ...options }: BridgeOptions = {},
): TurnEventBridge {
  const { confirm, clarify, ...interactions } = createInteractions(emit, options);

  function stream(event: TurnEvent): void {
    // Asked at each delta, so streaming can change midway. Only an explicit false silences it:
    // undefined, or no `getStream`, streams.
    if (getStream?.() !== false) emit(event);
  }

  const handlers: RelayHandlers = {
    onText: (text) => stream({ e: TURN_EVENTS.delta, text }),
    onThinking: (text) => stream({ e: TURN_EVENTS.thinkingDelta, text }),
    onAssistant: (message) =>
      emit({
        e: TURN_EVENTS.assistant,
        message: {
          id: message.id,
          content: message.content,
          time: timestampOf(message),
          toolCallCount: message.toolCalls?.length ?? 0,
          ...answerDetails(message),
        },
      }),
    onToolCalls: (calls) =>
      emit({ e: TURN_EVENTS.toolCalls, calls: calls.map((call) => toolCallView(call, getI18n?.().t)) }),
    // An empty or absent kind is sent as "text", so receivers find one in each tool delta.
    onToolDelta: (call, text, meta) =>
      stream({ e: TURN_EVENTS.toolDelta, callId: call.id, name: call.name, text, kind: meta?.kind || 'text' }),
    onToolResult: (call, message) => emit({ e: TURN_EVENTS.toolResult, ...toolResultView(call, message) }),
    // `lastUsage` is left out rather than sent as null when there was no latest call.
    onUsage: (usage, lastUsage) => emit({ e: TURN_EVENTS.usage, usage, ...(lastUsage && { lastUsage }) }),
    onError: (error) => emit({ e: TURN_EVENTS.error, message: errorMessage(error) }),
    onNotice: (text, type) => emit({ e: TURN_EVENTS.notice, type, text, time: nowIso() }),
    confirm,
    clarify,
  };

  return { handlers, ...interactions };
}
