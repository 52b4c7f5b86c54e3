/*
 * Collects streamed fragments by kind and passes them to the transcript in batches. Queuing a
 * fragment starts the timer, which flushes thinking first, then content, then tool output by call,
 * and empties the buffer before `onMerged` is called.
 */
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import type { Transcript } from '../../../web/chat/turn/transcript.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';

/** By a timer, because animation frames stop in a background tab. */
const MERGE_MS = 50;

export type DeltaEvent = EventFrame<'delta' | 'thinking_delta' | 'tool_delta'>;

export function isDelta(event: EventFrame): event is DeltaEvent {
  return event.e === 'delta' || event.e === 'thinking_delta' || event.e === 'tool_delta';
}

/** Gathers streamed fragments, so that the list is drawn twenty times a second and not once for every token. */
export function createDeltaBuffer(transcript: Transcript, onMerged: () => void) {
  const deltaTimer = createTimer(MERGE_MS);
  let pendThink = '';
  let pendText = '';
  const pendTool = new Map<string, string>();

  function queueDelta(event: DeltaEvent): void {
    const { text } = event;
    // Tool fragments of the kind 'thinking' are not collected. For one call, 'ab' and then 'cd'
    // become a single 'abcd'.
    if (event.e === 'thinking_delta') pendThink += text;
    else if (event.e === 'delta') pendText += text;
    else if (event.kind !== 'thinking') pendTool.set(event.callId, (pendTool.get(event.callId) ?? '') + text);
    deltaTimer.start(flushDeltas);
  }

  function flushDeltas(): void {
    // Has to be worked out before `dropDeltas` clears the buffers; a flush with nothing in them
    // does not call `onMerged`.
    const any = pendThink || pendText || pendTool.size > 0;
    if (pendThink) transcript.appendDelta('thinking', pendThink);
    if (pendText) transcript.appendDelta('content', pendText);
    for (const [callId, text] of pendTool) transcript.appendToolOutput(callId, text);
    dropDeltas();
    if (any) onMerged();
  }

  // Called on its own, it discards what is waiting without showing it.
  function dropDeltas(): void {
    deltaTimer.cancel();
    pendThink = pendText = '';
    pendTool.clear();
  }

  return { queueDelta, flushDeltas, dropDeltas };
}
