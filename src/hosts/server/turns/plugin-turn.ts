/*
 * Answers a message from a channel plugin by running an unattended turn in a session.
 * `runPluginTurn` waits for the slot to be free, applies the requested model and hands over to
 * `answer`, whose handlers sort the turn's output. With a peer, interim text, files and clarifying
 * questions are pushed into the chat as they come up, and the final text is returned. Without one,
 * the files travel in the result and clarifications are cancelled. The promise chain `said` keeps
 * questions and the answer behind earlier text.
 */
import { errorMessage } from '../../../common/errors.ts';
import type { ClarifyAnswers, ClarifyRequest } from '../../../common/interaction.ts';
import type { DeliveredFile } from '../../../common/message/record.ts';
import type { ImMessage, PluginTurnRequest, PluginTurnResult } from '../../../features/channels/contract.ts';
import { anchorFile } from '../../../features/channels/file-records.ts';
import { formatClarifyForIm } from '../../../features/dialogue/clarify-text.ts';
import { mergeAbortSignals } from '../../../platform/foundation/abort-signals.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Core } from '../core.ts';
import { isOccupied, type SessionSlot, slotReleased } from '../sessions/slot.ts';
import type { Slots } from '../sessions/slots.ts';
import type { GetChannels } from './im-channels.ts';
import type { Turns } from './turns.ts';

const BUSY_WAIT_MS = 120_000;

interface PluginTurnDeps {
  slots: Slots;
  turns: Turns;
  getChannels: GetChannels;
}

/** Gives `runPluginTurn`, through which the channel-plugin host has its messages answered. */
export function createPluginTurns(
  { settings: { t }, logger, lifetime }: Core,
  { slots, turns, getChannels }: PluginTurnDeps,
) {
  /** The question goes into the chat, and the user's next message is an ordinary turn. */
  async function askInChat({ plugin, peer }: PluginTurnRequest, question: ClarifyRequest): Promise<ClarifyAnswers> {
    if (!peer) return { cancelled: true };
    try {
      // Both a refused push and a thrown one end in `cancelled`, so a question that never reached
      // the chat is not reported as deferred to it.
      if (await getChannels().pushPeer(plugin, peer, { text: formatClarifyForIm(question, t) }))
        return { imDeferred: true };
      logger.warn(EVENTS.plugin.error, { plugin, error: 'clarify pushPeer failed' });
    } catch (error) {
      logger.warn(EVENTS.plugin.error, { plugin, error: `clarify push: ${errorMessage(error)}` });
    }
    return { cancelled: true };
  }

  async function answer(slot: SessionSlot, request: PluginTurnRequest): Promise<PluginTurnResult> {
    const { plugin, peer = '', content, confirm } = request;
    const push = (message: ImMessage) => lifetime.background(() => getChannels().pushPeer(plugin, peer, message));
    /** What the chat has been told so far. The answer, or a question, comes after it. */
    let said: Promise<unknown> = Promise.resolve();
    const files: DeliveredFile[] = [];
    const pushedPaths = new Set<string>();
    let pushedText = false;
    let text = '';

    const { aborted, maxIterations, error, errorScene } = await turns.runTurnFor(
      peer ? { plugin, peer } : undefined,
      slot,
      {
        content,
        unattended: true,
        handlers: (relay, signal) => ({
          // `said` is read when the question comes up, so it covers the text pushed up to then.
          // Either signal, the turn's or the question's own, can call the confirmation off.
          confirm: (question, asked) => said.then(() => confirm(question, mergeAbortSignals([signal, asked?.signal]))),
          clarify: (question) => said.then(() => askInChat(request, question)),
          onAssistant(message) {
            relay.onAssistant(message);
            // Text that accompanies tool calls is interim and goes out now. Anything else is a
            // candidate for the answer, where the latest non-empty content wins, so an empty last
            // message does not erase an earlier one.
            if (peer && message.content.trim() && message.toolCalls?.length) {
              pushedText = true;
              // The catch belongs to each link: a rejected `said` would otherwise make later
              // questions, and the turn's result, fail over one lost push.
              said = said
                .then(() => getChannels().pushPeer(plugin, peer, { text: message.content }))
                .catch((error: unknown) => logger.warn(EVENTS.plugin.error, { plugin, error: errorMessage(error) }));
            } else {
              text = message.content || text;
              if (message.meta.cut) text += `\n\n${t('llm.answerCut')}`;
            }
          },
          onToolResult(call, message) {
            relay.onToolResult(call, message);
            const file = message.meta?.file && anchorFile(message.meta.file, slot.harness.workspaceRoot);
            if (!file || pushedPaths.has(file.path)) return;
            if (!peer) return void files.push(file);
            pushedPaths.add(file.path);
            // This does not join `said`, so later text and the answer are not held back here by a
            // file.
            push({ files: [file] });
          },
        }),
      },
    );
    await said;
    // The filter drops an empty text, so the step-limit notice then stands alone without leading
    // blank lines.
    if (maxIterations) text = [text, t('plugins.stepLimit')].filter(Boolean).join('\n\n');
    // An empty answer needs no substitute when the peer has already been sent interim text. If
    // only files were pushed, the flag stays false.
    return { sid: slot.sid, text, files, error, errorScene, suppressEmptyReply: pushedText && !text, aborted };
  }

  return async function runPluginTurn(request: PluginTurnRequest): Promise<PluginTurnResult> {
    // The deadline is fixed once for the whole wait. A message that waits 50 s for one turn and
    // then finds the slot taken again has 70 s left, not another 120 s.
    const deadline = Date.now() + BUSY_WAIT_MS;
    const open = (sid?: string) => slots.openSlot(sid, { channel: `plugin:${request.plugin}` });
    let slot = open(request.sid);
    // A release is no reservation: another waiter may take the slot first, so it is checked again
    // after each wait.
    while (isOccupied(slot)) {
      await slotReleased(slot, Math.max(1, deadline - Date.now()));
      if (lifetime.closing || Date.now() >= deadline) {
        return {
          sid: slot.sid,
          text: '',
          files: [],
          error: t('plugins.busyTimeout'),
          errorScene: '',
          suppressEmptyReply: false,
        };
      }
      // It may have been closed in the meantime.
      slot = open(slot.sid);
    }
    // Nothing is awaited between the last occupancy check and this point, so no other message can
    // slip in. Switching earlier would change the model under a turn still running.
    switchModel(slot, request.model);
    return answer(slot, request);
  };
}

function switchModel({ harness }: SessionSlot, model: string | undefined): void {
  try {
    if (model && model !== harness.model) harness.setModel(model);
  } catch {
    // A mistyped setting of the plugin must not silence it: the session keeps its model.
  }
}
