import { inject, type InjectionKey } from 'vue';
import { errorMessage } from '../../src/common/errors.ts';
import type { EventFrame, EventName, OpFrame } from '../../src/common/protocol/frames.ts';
import type { MessageKey, MessageVars } from '../core/i18n/translate.ts';
import type { MountContext } from '../shell/api/app-api.ts';

export type Translate = (key: MessageKey, vars?: MessageVars) => string;

interface RequestOptions {
  timeoutMs?: number;
  /** What a refusal without a message of its own says. */
  fallback?: string;
}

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

  /** Resolves with the answer named `expected`. Any other answer, an error above all, rejects. */
  async function request<Name extends EventName>(
    frame: OpFrame,
    expected: Name,
    { timeoutMs, fallback = 'failed' }: RequestOptions = {},
  ): Promise<EventFrame<Name>> {
    const reply = await os.ws.request(frame, timeoutMs);
    if (reply.e === expected) return reply as EventFrame<Name>;
    throw new Error((reply.e === 'error' && reply.message) || fallback);
  }

  function notifyFailure(error: unknown): void {
    os.notify(t('error'), errorMessage(error), { type: 'error' });
  }

  function notifySuccess(title: string, timeout?: number): void {
    os.notify(title, '', { type: 'success', ...(timeout && { timeout }) });
  }

  return {
    os,
    win,
    /** The shell's own texts. */
    t,
    request,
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
