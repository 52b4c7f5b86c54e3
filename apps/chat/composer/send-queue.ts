import { reactive } from 'vue';
import { type AppRef, type ComposeFile, appToRef, fileToRef } from '../../../src/common/compose-refs.ts';
import { formatRefMarker, parseRefMarkers, type Ref } from '../../../src/common/ref-markers.ts';
import type { ComposedMessage } from './message.ts';

export interface QueuedMessage extends ComposedMessage {
  id: number;
}

/** The messages that wait for the running turn to end, in the order in which they will go. */
export function createSendQueue() {
  const messages = reactive<QueuedMessage[]>([]);
  // Never starts over, so the ids of a queue that comes back with its session are still unique.
  let sendQueueSeq = 0;

  const numbered = (message: ComposedMessage & { id?: number }) => ({ ...message, id: message.id ?? ++sendQueueSeq });

  return {
    messages,
    append: (message: ComposedMessage) => void messages.push(numbered(message)),
    putFirst: (message: ComposedMessage) => void messages.unshift(numbered(message)),
    replaceAll: (others: readonly QueuedMessage[]) => void messages.splice(0, messages.length, ...others),
    removeQueued: (index: number) => void messages.splice(index, 1),

    /** The message takes the position of the one at `to`. */
    dropQueued(from: number, to: number): void {
      if (from >= 0 && to >= 0) messages.splice(to, 0, ...messages.splice(from, 1));
    },
  };
}

export function removeQueuedFile(message: QueuedMessage, removed: ComposeFile): QueuedMessage {
  const files = message.files.filter((file) => file !== removed);
  const text = withoutMarker(message.text, fileToRef(removed));
  return { ...message, text, files, multiLead: message.multiLead && files.length > 0 };
}

export function removeQueuedApp(message: QueuedMessage, removed: AppRef): QueuedMessage {
  const apps = message.apps.filter((app) => app !== removed);
  return { ...message, text: withoutMarker(message.text, appToRef(removed)), apps };
}

/** A marker that stayed in the text would attach the thing again. */
function withoutMarker(text: string, { kind, id }: Ref): string {
  const kept = parseRefMarkers(text).parts.filter(
    (part) => part.type !== 'ref' || part.kind !== kind || part.id !== id,
  );
  return kept.map((part) => (part.type === 'ref' ? formatRefMarker(part) : part.text)).join('');
}
