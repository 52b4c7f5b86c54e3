import { inject, type InjectionKey } from 'vue';
import { errorMessage, hasErrorCode } from '../../src/common/errors.ts';
import { createRequest, WS_DISCONNECTED } from '../../src/common/protocol/request.ts';
import type { MessageKey, MessageVars } from '../core/i18n/translate.ts';
import type { MountContext } from '../shell/api/app-api.ts';

export type Translate = (key: MessageKey, vars?: MessageVars) => string;

/** The app API of one window, with the few habits that all bundled apps share. */
export type Shell = ReturnType<typeof connectShell>;

export const SHELL: InjectionKey<Shell> = Symbol('shell');

/** The shell of the window that the calling component is in. */
export function useShell(): Shell {
  const shell = inject(SHELL);
  if (!shell) throw new Error('The component is outside an app window');
  return shell;
}

export function connectShell({ os, win }: Pick<MountContext, 'os' | 'win'>) {
  const t: Translate = os.t;

  /** The reason of a failure, in the user's words. */
  const reasonOf = (error: unknown) =>
    hasErrorCode(error, WS_DISCONNECTED) ? t('connectionLost') : errorMessage(error);

  function notifyFailure(error: unknown): void {
    os.notify(t('error'), reasonOf(error), { type: 'error' });
  }

  function notifySuccess(title: string, timeout?: number): void {
    os.notify(title, '', { type: 'success', ...(timeout && { timeout }) });
  }

  return {
    os,
    win,
    /** The shell's own texts. */
    t,
    /** Asks the server, through the window's `os`. */
    request: createRequest((...exchange) => os.ws.request(...exchange)),
    reasonOf,
    notifyFailure,
    notifySuccess,

    /** The locale in which dates and times are written. */
    locale: () => (os.lang === 'zh-CN' ? 'zh-CN' : 'en-US'),

    /** Runs something the user asked for, and tells them when it fails. */
    async attempt(action: () => Promise<unknown>): Promise<void> {
      await action().catch(notifyFailure);
    },

    async copy(text: string, done = t('msgCtxCopied'), timeout = 2000): Promise<void> {
      await os.copyText(text).then(
        () => notifySuccess(done, timeout),
        () => notifyFailure(t('clipboardUnavailable')),
      );
    },
  };
}
