import { errorMessage } from '../../../../src/common/errors.ts';
import type { AppHooks, AppId } from '../contract.ts';

interface Attached {
  app: AppId;
  hooks: AppHooks;
}

let attached: Attached | null = null;

/** The app that this page holds, once it has built its window. */
export function attachedApp(): Attached | null {
  return attached;
}

export function setAttachedApp(next: Attached): void {
  attached = next;
}

/** Tells the user in the app's own way. */
export function report(failure: unknown): void {
  const text = typeof failure === 'string' ? failure : errorMessage(failure);
  if (attached?.hooks.message) attached.hooks.message(text);
  else alert(text);
}
