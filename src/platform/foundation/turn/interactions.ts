/*
 * Puts a turn's questions to the user and gives the turn a promise for each answer. Approvals and
 * clarifications take the same path: a fresh id, an entry in a map of pending questions, a record
 * in the session if there is one, then an event to the client. A question is settled by removing
 * its entry, so whoever comes second finds nothing and gets false. Approvals can also end by timer
 * or abort signal, while clarifications wait for an answer or for disposal.
 */
import { genId } from '../../../common/ids.ts';
import type {
  ApprovalAnswer,
  ClarifyAnswers,
  ClarifyInteraction,
  ClarifyRequest,
  ConfirmInteraction,
  ConfirmResolution,
  Interaction,
  InteractionPatch,
} from '../../../common/interaction.ts';
import { isRecord } from '../../../common/json.ts';
import { TURN_EVENTS } from '../../../common/protocol/names.ts';
import type { Logger } from '../log/logger.ts';
import { logApprovalRequest, type LogApprovalResult } from './approval-audit.ts';
import type { ConfirmOptions, TurnEvent } from './handlers.ts';

/** What the bridge needs of a session. */
interface InteractionStore {
  id: string;
  appendInteraction(interaction: Interaction): unknown;
  updateInteraction(id: string, patch: InteractionPatch): unknown;
}

export interface InteractionOptions {
  /** Without a session, nothing is persisted. */
  getSession?: () => InteractionStore | null | undefined;
  /**
   * In milliseconds, counted for each approval from the moment it is asked; 60 000 when left out.
   */
  confirmTimeoutMs?: number;
  /** An approval has timed out or was withdrawn by its asker, and is no longer pending. */
  onConfirmExpired?: () => void;
  logger?: Logger;
}

interface PendingConfirm {
  interaction: ConfirmInteraction;
  /**
   * Clears the timer and takes the listener off the signal, which may outlive this one question.
   */
  stopWaiting: () => void;
  logResult: LogApprovalResult;
  /**
   * Resolves the promise that `confirm` returned. It gets null after a time-out, so the asker can
   * tell silence from a refusal.
   */
  answer: (granted: ApprovalAnswer) => void;
}

interface PendingClarify {
  interaction: ClarifyInteraction;
  answer: (resolution: ClarifyAnswers) => void;
}

export interface Interactions {
  confirm: (text: string, options?: ConfirmOptions) => Promise<ApprovalAnswer>;
  clarify: (request: ClarifyRequest) => Promise<ClarifyAnswers>;
  /** False when the approval is not pending (any more). */
  resolveConfirm: (id: string, allow: ApprovalAnswer) => boolean;
  /** Anything but a record cancels. False when the clarification is not pending (any more). */
  resolveClarify: (id: string, answers?: unknown) => boolean;
  /**
   * Both maps are the live ones, so entries appear and vanish as questions are asked and settled.
   */
  pendingConfirms: ReadonlyMap<string, PendingConfirm>;
  pendingClarifies: ReadonlyMap<string, PendingClarify>;
  /** For a client that opens the session while the turn waits. */
  listPendingInteractions: () => Interaction[];
  /** Gives up everything that is pending, and whatever is asked from now on. */
  dispose: () => void;
}

/** The questions that one turn puts to the user. Of an answer, the time-out and `dispose`, the first one wins. */
export function createInteractions(
  emit: (event: TurnEvent) => void,
  { getSession, confirmTimeoutMs = 60_000, onConfirmExpired, logger }: InteractionOptions,
): Interactions {
  const pendingConfirms = new Map<string, PendingConfirm>();
  const pendingClarifies = new Map<string, PendingClarify>();
  let disposed = false;

  // Fetches the session anew for each use, so one that appears or changes during the turn is
  // picked up. The result is undefined without a session as well as after a throw.
  function withSession<T>(work: (session: InteractionStore) => T): T | undefined {
    try {
      const session = getSession?.();
      return session ? work(session) : undefined;
    } catch {
      // The turn goes on, and only the history loses a record.
      return undefined;
    }
  }

  function confirm(text: string, { sessionDir, signal }: ConfirmOptions = {}): Promise<ApprovalAnswer> {
    // A signal that has already fired does not fire again, so a listener added later would never
    // withdraw the question. Nothing is recorded or emitted here.
    if (disposed || signal?.aborted) return Promise.resolve(false);
    const id = genId('cfm');
    // Shared by the stored record and the event, so both show the same question. An empty
    // `sessionDir` is left out altogether.
    const question = { text, ...(sessionDir && { sessionDir }) };
    const interaction: ConfirmInteraction = { kind: 'confirm', id, status: 'pending', ...question };
    const logResult = logApprovalRequest(logger, { id, sessionId: withSession((session) => session.id) ?? '', text });
    return new Promise((answer) => {
      // Unreferenced, so that a waiting approval alone does not keep the process running.
      const timer = setTimeout(() => expireConfirm(id, 'timeout'), confirmTimeoutMs).unref();
      const withdraw = () => expireConfirm(id, 'disposed');
      signal?.addEventListener('abort', withdraw);
      const stopWaiting = () => {
        clearTimeout(timer);
        signal?.removeEventListener('abort', withdraw);
      };
      // Registered before the event goes out, so that an answer given while `emit` is still
      // running finds its entry.
      pendingConfirms.set(id, { interaction, stopWaiting, logResult, answer });
      withSession((session) => session.appendInteraction(interaction));
      emit({ e: TURN_EVENTS.confirm, id, ...question });
    });
  }

  function settleConfirm(id: string, given: ApprovalAnswer, reason: ConfirmResolution['reason']): boolean {
    const pending = pendingConfirms.get(id);
    if (!pending) return false;
    // Removed before the session, the log and the asker are told, so that a call made from any of
    // them cannot settle the question twice.
    pendingConfirms.delete(id);
    pending.stopWaiting();

    const allow = Boolean(given);
    // A grant for the session counts only if the question offered a directory. Without one,
    // 'session' becomes a plain true for the asker.
    const sessionDir = given === 'session' ? pending.interaction.sessionDir : undefined;
    const status = reason === 'timeout' || reason === 'disposed' ? 'expired' : 'resolved';
    const resolution = { allow, reason, ...(sessionDir && { sessionDir }) };
    withSession((session) => session.updateInteraction(id, { status, resolution }));
    pending.logResult(allow, reason);
    if (reason === 'timeout') pending.answer(null);
    else pending.answer(sessionDir ? 'session' : allow);
    return true;
  }

  // Used by the timer and the signal. `dispose` settles directly instead, so it does not trigger
  // `onConfirmExpired`.
  function expireConfirm(id: string, reason: 'timeout' | 'disposed'): void {
    settleConfirm(id, false, reason);
    onConfirmExpired?.();
  }

  function resolveConfirm(id: string, allow: ApprovalAnswer): boolean {
    return settleConfirm(id, allow, allow ? 'accepted' : 'rejected');
  }

  function clarify(request: ClarifyRequest): Promise<ClarifyAnswers> {
    if (disposed) return Promise.resolve({ cancelled: true });
    const id = genId('clr');
    const interaction: ClarifyInteraction = { kind: 'clarify', id, status: 'pending', request };
    return new Promise((answer) => {
      pendingClarifies.set(id, { interaction, answer });
      withSession((session) => session.appendInteraction(interaction));
      emit({ e: TURN_EVENTS.clarify, id, request });
    });
  }

  function resolveClarify(id: string, answers?: unknown): boolean {
    const pending = pendingClarifies.get(id);
    if (!pending) return false;
    pendingClarifies.delete(id);

    // A record whose own `cancelled` is truthy is passed on as it is, but also stored with the
    // status 'cancelled'.
    const resolution: ClarifyAnswers = isRecord(answers) ? answers : { cancelled: true };
    const status = resolution.cancelled ? 'cancelled' : 'resolved';
    withSession((session) => session.updateInteraction(id, { status, resolution }));
    pending.answer(resolution);
    return true;
  }

  function listPendingInteractions(): Interaction[] {
    // Approvals come before clarifications, each group in the order of asking, because a Map keeps
    // insertion order.
    return [...pendingConfirms.values(), ...pendingClarifies.values()].map(({ interaction }) => interaction);
  }

  function dispose(): void {
    // Set first, so that a question asked in response to the settlements below is declined at once
    // and not left pending.
    disposed = true;
    // Settling deletes the current key, which a Map allows during iteration without skipping the
    // others.
    for (const id of pendingConfirms.keys()) settleConfirm(id, false, 'disposed');
    for (const id of pendingClarifies.keys()) resolveClarify(id);
  }

  return {
    confirm,
    clarify,
    resolveConfirm,
    resolveClarify,
    pendingConfirms,
    pendingClarifies,
    listPendingInteractions,
    dispose,
  };
}
