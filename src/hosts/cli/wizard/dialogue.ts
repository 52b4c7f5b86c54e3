import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';

/** The wizard's conversation with the user, in the language that was chosen. */
export interface Dialogue {
  t: Translate;
  /** Gives the answer trimmed. */
  ask: (question: string, options?: { secret?: boolean }) => Promise<string>;
  say: (...lines: string[]) => void;
  /** Aborted when the user cancels. */
  signal: AbortSignal;
}
