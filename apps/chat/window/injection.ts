import { inject, type InjectionKey } from 'vue';
import type { Shell } from './shell.ts';

export const SHELL: InjectionKey<Shell> = Symbol('shell');

/** The shell of the window that the calling component is in. */
export function useShell(): Shell {
  const shell = inject(SHELL);
  if (!shell) throw new Error('The component is outside a chat window');
  return shell;
}
