import type { KnowledgeKernel } from '../../../features/knowledge/kernel.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Arguments } from './flags.ts';

export interface KbRun extends Arguments {
  kernel: KnowledgeKernel;
  /** Runs `work` on a fresh kernel, which knows nothing of how the bases were before. */
  withKernel: <T>(work: (kernel: KnowledgeKernel) => Promise<T>) => Promise<T>;
  t: Translate;
  say: (line: string) => void;
  /** Against the workspace root, not the working folder. */
  resolvePath: (path: string) => string;
}

/** Gives the exit code, or "usage" when an argument is missing. */
export type KbCommand = (run: KbRun) => Promise<0 | 1 | 2 | 'usage'>;

/** The flag's value when it was given one. */
export function textFlag(flags: Arguments['flags'], name: string): string {
  const value = flags.get(name);
  return typeof value === 'string' ? value : '';
}
