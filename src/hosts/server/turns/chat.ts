import { SYSTEM_OS_IDS } from '../../../common/app-list.ts';
import { errorMessage } from '../../../common/errors.ts';
import { asRecord, asText, asTrimmed } from '../../../common/json.ts';
import type { TurnEndPayload } from '../../../common/protocol/payloads/turn.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Connection } from '../bus/bus.ts';
import type { OpRequest } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import { isOccupied, type SessionSlot } from '../sessions/slot.ts';
import type { Slots } from '../sessions/slots.ts';
import type { TurnPlan, TurnRunner } from './runner.ts';

const PENDING_CHAT_MAX = 16;
const SKILL_NAME_MAX = 128;
const QUESTION_ID = /^msg_\w{6,64}$/;

type ChatRequest = OpRequest<'chat'>;

export interface ChatRoad {
  /**
   * Completes when the turn is over, or at once when the message was refused or queued. `reuseLastUser` reruns a
   * question that an edit has just replaced, and passes the edit's hold on the slot.
   */
  handleChat(conn: Connection, msg: ChatRequest, options?: { reuseLastUser?: boolean }): Promise<void>;
  /** Starts the oldest queued chat when the slot is free; true when it did. */
  drainPendingChats(slot: SessionSlot): boolean;
}

interface ChatDeps {
  slots: Slots;
  runner: TurnRunner;
  afterTurn: () => void;
}

function questionId({ messageId }: ChatRequest): string {
  const id = asText(messageId);
  return QUESTION_ID.test(id) ? id : '';
}

const isStored = ({ harness }: SessionSlot, id: string) =>
  harness.session.messages.some((message) => message.id === id);

export function createChatRoad(
  { bus, settings, logger, lifetime }: Core,
  { slots, runner, afterTurn }: ChatDeps,
): ChatRoad {
  const { t } = settings;

  /** Notes which app is asking, and gives what the model is told of that: once in a slot, and of users' apps only. */
  function introduceApp(slot: SessionSlot, app: unknown): string {
    const id = asTrimmed(asRecord(app).id);
    if (!id) return '';
    const title = asTrimmed(asRecord(app).title) || id;
    slot.harness.session.setSourceApp({ id, title });
    if (slot.appPrimed || SYSTEM_OS_IDS.includes(id)) return '';
    slot.appPrimed = true;
    return `${t('web.appAskPreamble', { id, title })}\n\n`;
  }

  function question(slot: SessionSlot, content: string, msg: ChatRequest): TurnPlan {
    const prompt = typeof msg.prompt === 'string' ? msg.prompt.trim() : '';
    const agentSkill = asTrimmed(msg.agentSkill).slice(0, SKILL_NAME_MAX);
    const messageId = questionId(msg);
    const preamble = introduceApp(slot, msg.app);
    return {
      content,
      ...(messageId && { messageId }),
      // The introduction is for the model; it belongs neither in the user's bubble nor in the chat's title.
      ...((prompt || preamble) && { modelPrompt: preamble + (prompt || content) }),
      ...(agentSkill && { userMeta: { agentSkill } }),
    };
  }

  /** The asker hears of the end directly, since it may have stopped watching. */
  function emitTurnEnd(slot: SessionSlot, conn: Connection, chatReqId: string, end: TurnEndPayload): void {
    bus.send(conn, { e: 'turn_end', sid: slot.sid, ...end });
    if (!chatReqId) return;
    slot.lastChatDone = { reqId: chatReqId, sid: slot.sid, ...end };
    slot.pendingChatReqId = undefined;
    bus.send(conn, { e: 'chat_done', ...slot.lastChatDone });
  }

  /** An earlier run of the server took the question, and its turn ended with that. */
  function tellLost(conn: Connection, { sid, reqId }: ChatRequest): void {
    const end: TurnEndPayload = { text: '', error: '', aborted: true, maxIterations: false };
    if (asText(reqId)) bus.send(conn, { e: 'chat_done', reqId: asText(reqId), sid, ...end });
  }

  async function handleChat(conn: Connection, msg: ChatRequest, { reuseLastUser = false } = {}): Promise<void> {
    const slot = slots.get(msg.sid);
    if (!slot) return slots.replyChatFailed(conn, msg, t('web.sessionNotOpen'));
    const content = asTrimmed(msg.content);
    const id = questionId(msg);
    // A client whose connection broke sends again whatever it has no word of.
    if (!content || slot.questionIds.has(id)) return;
    if (id && isStored(slot, id)) return tellLost(conn, msg);

    const isFree = reuseLastUser ? !slot.busy : !isOccupied(slot);
    if (!isFree && slot.pendingChats.length >= PENDING_CHAT_MAX) {
      return slots.replyChatFailed(conn, msg, t('harness.busy', { phase: 'turn' }));
    }
    if (id) slot.questionIds.add(id);
    if (isFree) await runChat(slot, content, { conn, msg }, reuseLastUser);
    else slot.pendingChats.push({ conn, msg });
  }

  async function runChat(
    slot: SessionSlot,
    content: string,
    { conn, msg }: SessionSlot['pendingChats'][number],
    reuseLastUser = false,
  ): Promise<void> {
    const plan = question(slot, content, msg);
    const chatReqId = asText(msg.reqId);
    if (chatReqId) slot.pendingChatReqId = chatReqId;
    const { ok } = await runner.runSlotTurn(slot, {
      ...plan,
      reuseLastUser,
      onEnd: (end) => emitTurnEnd(slot, conn, chatReqId, end),
    });
    // A turn that failed before it had stored its question may be asked for again.
    if (!ok && plan.messageId && !isStored(slot, plan.messageId)) slot.questionIds.delete(plan.messageId);
    afterTurn();
  }

  function drainPendingChats(slot: SessionSlot): boolean {
    const next = lifetime.closing || isOccupied(slot) ? undefined : slot.pendingChats.shift();
    if (!next) return false;
    runChat(slot, asTrimmed(next.msg.content), next).catch((error: unknown) => {
      logger.error(EVENTS.tool.error, { name: 'chat', error: errorMessage(error) });
    });
    return true;
  }

  return { handleChat, drainPendingChats };
}
