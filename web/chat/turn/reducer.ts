import { reactive } from 'vue';
import type { HistoryRow } from '../../../src/common/history/rows.ts';
import type { Interaction } from '../../../src/common/interaction.ts';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import type { PartialReply } from '../../../src/common/protocol/payloads/session.ts';
import { TURN_EVENTS, WS_EVENTS } from '../../../src/common/protocol/names.ts';
import { nowIso } from '../../../src/common/time.ts';
import type { MessageKey } from '../../core/i18n/translate.ts';
import * as cards from './cards.ts';
import { ingestRows, type IngestTarget } from './history.ts';
import {
  type ChatItem,
  type ClarifyItem,
  initialChatState,
  lastQuestion,
  unconfirmedQuestion,
  type NoticeItem,
  takeContextFigures,
  type ToolItem,
  type UserItem,
} from './items.ts';
import { createTranscript } from './transcript.ts';

const { turnStart, user, thinkingDelta, delta, assistant, toolCalls, toolResult, confirm, clarify, subagent } =
  TURN_EVENTS;

/** Any of these proves that a turn is running, even to a listener who joined after its start. */
const OPENS_TURN = new Set<string>([
  turnStart,
  user,
  thinkingDelta,
  delta,
  assistant,
  toolCalls,
  toolResult,
  confirm,
  clarify,
  subagent,
]);

export interface ApplyHint {
  /** False for an event that the reducer does not know. */
  handled: boolean;
  /** The content grew. */
  scroll: boolean;
  /** The clarification card that has just appeared. */
  clarifyId: string;
}

export interface TurnReducerOptions {
  t?: (key: MessageKey) => string;
  /** The host's own list, to be changed in place. */
  items?: ChatItem[];
  /** Words an error for the user. */
  noticeText?: (raw: string) => string;
  /** Replies carry their usage and model, for a host that adds them up. */
  keepUsage?: boolean;
  onUsage?: (event: EventFrame<'usage'>) => void;
  onToolResult?: (event: EventFrame<'tool_result'>, item: ToolItem | null) => void;
}

export type TurnReducer = ReturnType<typeof createTurnReducer>;

/** Folds a session's events and stored history into chat items. It draws nothing and sends nothing. */
export function createTurnReducer(options: TurnReducerOptions = {}) {
  const { t = String, noticeText = String, items = reactive<ChatItem[]>([]) } = options;
  const state = reactive(initialChatState());
  const transcript = createTranscript(items, state, options);
  let turnOpen = false;
  /** What has been entered into the question cards, by the cards' ids. A card that is drawn anew keeps it. */
  const forms = new Map<string, ClarifyItem['draft']>();
  /** The latest notice of the running turn. One of the type "wait" goes with the next event. */
  let passing: NoticeItem | undefined;

  function append<Item extends ChatItem>(item: Item): Item {
    items.push(item);
    // Read back, so that the caller holds the observable item that a search of the list would find.
    return items.at(-1) as Item;
  }

  function pushUser(content: string, time?: string, channel?: string, id = '', source = ''): UserItem {
    const origin = { channel: channel || reducer.channel, ...(source && { source }) };
    return append({ kind: 'user', id, content, time: time || nowIso(), ...origin });
  }

  function pushNotice(type: string | undefined, text: unknown, time = ''): NoticeItem {
    return append({ kind: 'notice', type: type || 'info', text: String(text ?? ''), time });
  }

  /** True when the message is new to the list. */
  function takeUserMessage({ id, content, time, channel, source }: EventFrame<'user'>['message']): boolean {
    // A message that the system wrote is never the one whose echo is shown.
    if (!reducer.localEcho || source) return !!pushUser(content, time, channel, id, source);
    const echo = unconfirmedQuestion(items) ?? lastQuestion(items);
    if (echo) {
      Object.assign(echo, { id: echo.id || id || '', time: time || echo.time });
      // Somebody else's message came first, so this one has waited for its answer.
      if (items.findLast(({ kind }) => kind === 'user') !== echo) items.push(...items.splice(items.indexOf(echo), 1));
    }
    reducer.localEcho = false;
    return false;
  }

  /** A turn's end arrives twice when this connection also started it; only the first counts. */
  function closeTurn(end: Partial<EventFrame<'turn_end'>>, open = turnOpen): boolean {
    transcript.endStream();
    if (!open) return false;
    turnOpen = false;
    state.busy = false;
    if (end.aborted) pushNotice('info', t('interrupted'));
    if (end.maxIterations) pushNotice('info', t('maxIterations')).unfinished = true;
    if (end.citations?.length) items.push({ kind: 'citations', items: end.citations, open: false });
    cards.expireCards(items);
    return true;
  }

  function ingestHistory(rows: readonly HistoryRow[], target?: IngestTarget): void {
    const texts = { noAnswer: t('clarifyNoAnswer'), interrupted: t('interrupted') };
    ingestRows(transcript, rows, { channel: reducer.channel, noticeText, ...texts }, target);
  }

  function keepForms(): void {
    for (const item of items) {
      if (item.kind !== 'clarify') continue;
      const entered = forms.get(item.id);
      if (item.resolved) forms.delete(item.id);
      else if (entered) item.draft = entered;
      else forms.set(item.id, item.draft);
    }
  }

  /** `partial` is what has been streamed of a reply that is still being written. */
  function applyHistory(rows: readonly HistoryRow[], partial?: PartialReply): void {
    transcript.clear();
    ingestHistory(rows);
    if (partial) transcript.resumeReply(partial);
    keepForms();
  }

  /** Makes the cards that the server still waits on answerable. */
  function applyPending(pending: readonly Interaction[] = []): void {
    cards.reopenCards(items, pending);
    keepForms();
  }

  /** Gives the number of items added. */
  function prependHistory(rows: readonly HistoryRow[]): number {
    const older: ChatItem[] = [];
    ingestHistory(rows, { dest: older, applyPlan: false });
    items.unshift(...older);
    return older.length;
  }

  /** Gives whether the content grew, or null for an event that is none of the reducer's. */
  function fold(event: EventFrame): boolean | null {
    switch (event.e) {
      case turnStart:
        state.busy = true;
        return false;
      case user:
        return takeUserMessage(event.message);
      case thinkingDelta:
      case delta:
        transcript.appendDelta(event.e === delta ? 'content' : 'thinking', event.text);
        return true;
      case assistant:
        transcript.finishReply(event.message);
        return true;
      case toolCalls:
        transcript.endStream();
        transcript.addToolCalls(event.calls, { stream: '' });
        return true;
      case TURN_EVENTS.toolDelta:
        if (event.kind !== 'thinking') transcript.appendToolOutput(event.callId, event.text);
        return true;
      case toolResult: {
        const item = transcript.completeTool(event);
        options.onToolResult?.(event, item);
        return true;
      }
      case confirm:
      case clarify:
        transcript.endStream();
        items.push(event.e === confirm ? cards.confirmCard(event) : cards.clarifyCard(event));
        keepForms();
        return event.e === confirm;
      case subagent:
        transcript.updateSubagent(event);
        return true;
      case TURN_EVENTS.usage:
        state.usage = event.usage;
        takeContextFigures(state, event);
        options.onUsage?.(event);
        return false;
      case TURN_EVENTS.error:
        // With a request id it is the answer to a request, and whoever sent that reports it.
        return !event.reqId && !!pushNotice('error', noticeText(event.message), event.time || nowIso());
      case TURN_EVENTS.notice:
        passing = pushNotice(event.type, event.text, event.time);
        return true;
      case TURN_EVENTS.turnEnd:
        return closeTurn(event);
      case TURN_EVENTS.sessionState:
        Object.assign(state, {
          busy: !!event.busy,
          model: event.model || state.model,
          usage: event.usage ?? state.usage,
        });
        takeContextFigures(state, event);
        return false;
      case WS_EVENTS.session.sessionCompacted:
      case WS_EVENTS.session.sessionRewound:
        if ('history' in event && Array.isArray(event.history)) applyHistory(event.history);
        takeContextFigures(state, event);
        return true;
      default:
        return null;
    }
  }

  const reducer = {
    items,
    state,
    transcript,
    /** Given to user messages that name no channel. */
    channel: 'web',
    /** The host has shown the user's message already, so its `user` event only completes it. */
    localEcho: false,
    get streaming() {
      return !!transcript.streamBubble;
    },

    apply(event: EventFrame): ApplyHint {
      turnOpen ||= OPENS_TURN.has(event.e);
      if (passing?.type === 'wait' && items.includes(passing)) items.splice(items.lastIndexOf(passing), 1);
      passing = undefined;
      const grew = fold(event);
      return { handled: grew !== null, scroll: !!grew, clarifyId: event.e === clarify ? event.id : '' };
    },

    /** Starts over with an empty list. Usage, context figures and model stay. */
    reset(): void {
      transcript.clear();
      turnOpen = false;
      state.busy = false;
    },

    ingestHistory,
    applyHistory,
    prependHistory,
    pushUser,
    pushNotice,
    closeTurn,
    endStream: transcript.endStream,
    applyPending,
    resolveConfirm: cards.resolveConfirm,
    resolveClarify: (item: ClarifyItem) => cards.resolveClarify(item, t('clarifyNoAnswer')),
    skipClarify: cards.skipClarify,
    resolvedLabel: (item: cards.CardItem) => cards.resolvedLabel(item, t),
  };
  return reducer;
}
