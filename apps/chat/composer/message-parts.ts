// What can be taken out of a message that waits.

import { type AppRef, type ComposeFile, appToRef, fileToRef } from '../../../src/common/compose-refs.ts';
import { formatRefMarker, parseRefMarkers, type Ref } from '../../../src/common/ref-markers.ts';
import type { ComposedMessage } from '../../../web/chat/conversation/message.ts';

/**
 * Compares by identity, so `removed` must be the object from the list. Only the changed fields are
 * returned, for the caller to merge. `multiLead` survives until the last file goes.
 */
export function withoutFile(message: ComposedMessage, removed: ComposeFile): Partial<ComposedMessage> {
  const files = message.files.filter((file) => file !== removed);
  const text = withoutMarker(message.text, fileToRef(removed));
  return { text, files, multiLead: message.multiLead && files.length > 0 };
}

export function withoutApp(message: ComposedMessage, removed: AppRef): Partial<ComposedMessage> {
  const apps = message.apps.filter((app) => app !== removed);
  return { text: withoutMarker(message.text, appToRef(removed)), apps };
}

/** A marker that stayed in the text would attach the thing again. */
function withoutMarker(text: string, { kind, id }: Ref): string {
  // Drops each marker with the same kind and id, however often it occurs. Plain text and other
  // markers stay in order and are joined again below.
  const kept = parseRefMarkers(text).parts.filter(
    (part) => part.type !== 'ref' || part.kind !== kind || part.id !== id,
  );
  return kept.map((part) => (part.type === 'ref' ? formatRefMarker(part) : part.text)).join('');
}
