import { hasErrorCode } from '../../../src/common/errors.ts';
import { asRecord } from '../../../src/common/json.ts';
import { DENIED, WS_DISCONNECTED } from '../../../src/common/protocol/request.ts';
import { t } from '../i18n/translate.ts';
import type { AppError, WindowRecord } from '../records/window.ts';
import { findApp } from '../store.ts';

export function normalizeAppError(thrown: unknown): Pick<AppError, 'message' | 'stack'> {
  const { message, error, reason, stack } = asRecord(thrown);
  return { message: String(message || error || reason || (thrown ?? 'unknown error')), stack: String(stack ?? '') };
}

/** Marks a window as failed. A lost connection and the user's own no are no app's fault, and the user knows of both. */
export function setAppError(
  win: WindowRecord | null | undefined,
  error: unknown,
  phase: AppError['phase'] = 'runtime',
) {
  if (win && !hasErrorCode(error, WS_DISCONNECTED, DENIED)) win.appError = { ...normalizeAppError(error), phase };
}

export function clearAppError(win: WindowRecord): void {
  win.appError = null;
}

/** The last line of a request to repair an app, which tells the agent where its code is. */
export function appDirHint(appId: string): string {
  const dir = findApp(appId)?.dir;
  return dir ? t('appErrorPromptDirActual', { dir }) : t('appErrorPromptDirBuiltin', { appId });
}
