/*
 * Provides the restart and exit commands of the brand menu and the flags that tell whether to show
 * them. Both ask for confirmation before they do anything, and both are hidden when the page runs
 * inside a frame.
 */
import { TOKEN_KEY } from '../../core/api-url.ts';
import { t } from '../../core/i18n/translate.ts';
import { request } from '../../core/socket/client.ts';
import { osConfirm } from '../../services/dialogs/dialogs.ts';
import { pushDialog } from '../../services/dialogs/queue.ts';
import { notifyError } from '../../services/notices/notify-error.ts';
import { notify } from '../../services/notices/notify.ts';

const embedded = window.self !== window.top;

export const showBrandRestart = !embedded;
export const showBrandExit = !embedded && isIpAddress(location.hostname);

function isIpAddress(hostname: string): boolean {
  // The dotted form is matched by shape alone, without checking that each number is at most 255. A
  // colon marks an IPv6 address, as a hostname has no port.
  return /^\d{1,3}(?:\.\d{1,3}){3}$/.test(hostname) || hostname.includes(':');
}

export async function brandRestart(): Promise<void> {
  const { ok: confirmed, checked: force } = await pushDialog({
    type: 'confirm',
    title: t('brandRestart'),
    message: t('brandRestartConfirm'),
    checkLabel: t('brandRestartForce'),
    checkValue: false,
  });
  if (!confirmed) return;
  try {
    const { ok, error, status } = await request('system_action', { action: 'restart', force });
    // A refusal is thrown so that it ends in the same notice as a failed request, with the most
    // specific text there is.
    if (!ok) throw new Error(error || status || t('brandRestartUnsupported'));
    const waiting = status === 'queued' || status === 'pending';
    notify(t('brandRestartOk'), waiting ? t('brandRestartQueued') : '', { type: 'info' });
  } catch (error) {
    notifyError(error);
  }
}

/** Makes this browser forget the access token. */
export async function brandExit(): Promise<void> {
  if (!(await osConfirm(t('brandExitConfirm')))) return;
  // The token has to go before the reload, or the page would start with it again.
  localStorage.removeItem(TOKEN_KEY);
  location.reload();
}
