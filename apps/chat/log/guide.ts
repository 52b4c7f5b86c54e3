/*
 * Reads the text and files from the window's options once and offers them until a conversation
 * begins or the session is left, after which nothing sets them again.
 */
import { computed, shallowRef, watch } from 'vue';
import { asText } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { toComposeFiles } from '../composer/prefill.ts';
import type { Session } from '../window/session.ts';

/** What the opener of a window wants shown in it until the conversation begins. */
export function createGuide({ win }: Pick<Shell, 'win'>, session: Session) {
  const text = asText(win.options.guide).trim();
  const files = toComposeFiles(win.options.guideFiles);
  const guide = shallowRef(text || files.length > 0 ? { text, files } : null);

  const clearGuide = () => void (guide.value = null);
  watch(session.hasConversation, (begun) => begun && clearGuide());
  session.onLeave(clearGuide);

  // Read-only merely hides the guide, so it can return afterwards.
  return computed(() => (session.state.readonly ? null : guide.value));
}
