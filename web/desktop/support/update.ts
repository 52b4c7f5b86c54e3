/*
 * Takes the desktop app from looking for an update to installing it. The host does the work and
 * reports a phase; this side polls that phase, asks the user before downloading and again before
 * restarting, and shows toasts on the way. A check first reads the status, follows the host until
 * it rests, then offers the install or returns an outcome to announce. A flag in the store keeps
 * two checks from running at once.
 */
import { asRecord, asText, type JsonObject } from '../../../src/common/json.ts';
import { sleep } from '../../../src/common/time.ts';
import { type MessageKey, t } from '../../core/i18n/translate.ts';
import type { NoticeType } from '../../core/records/notice.ts';
import { store } from '../../core/store.ts';
import { osChoose } from '../../services/dialogs/dialogs.ts';
import { dismissToast, notify } from '../../services/notices/notify.ts';
import { desktopSupportRequest, type SupportAction } from './request.ts';

const POLL_MS = 1500;

/** How a check ended, where there is something to say about it. */
type Outcome = [body: MessageKey, type: NoticeType];

const FAILED: Outcome = ['upFailed', 'error'];

/**
 * Returns the toast's handle, which is needed to dismiss it later.
 */
const tell = (body: MessageKey, type: NoticeType, timeout?: number) => notify(t('upTitle'), t(body), { type, timeout });

/** Looks for a new version of the desktop app. The check at start-up is silent unless there is one. */
export async function desktopCheckUpdate({ startup = false } = {}): Promise<void> {
  if (!store.setup?.desktop || store.updateCheck.running) return;
  store.updateCheck.running = true;
  // A failure becomes an outcome here, so the running flag is lowered and a later check is not
  // shut out.
  const outcome = await check(startup).catch(() => FAILED);
  store.updateCheck.running = false;
  if (outcome && !startup) tell(...outcome);
}

async function check(startup: boolean): Promise<Outcome | undefined> {
  const status = await desktopSupportRequest('status');
  if (!status.updateConfigured) return ['upNotConfigured', 'info'];
  if (!status.updateSupported) return ['upUnsupported', 'info'];

  let update = updateOf(status);
  // An update that is ready goes straight to the question about restarting; one being installed is
  // left alone.
  if (update.phase !== 'ready' && update.phase !== 'installing') update = await follow(update, startup);

  if (update.phase === 'ready') await desktopUpdatePromptInstall(update.version);
  if (update.phase === 'latest') return ['upLatest', 'success'];
  // Any other phase, such as an update the user declined, ends without a word.
  return update.phase === 'error' ? FAILED : undefined;
}

type Update = ReturnType<typeof updateOf>;

function updateOf(status: JsonObject) {
  const { phase, version } = asRecord(status.update);
  return { phase: asText(phase), version: asText(version) };
}

const advance = async (action: SupportAction, data?: JsonObject) => updateOf(await desktopSupportRequest(action, data));

/** Follows the host through checking and downloading, until it comes to rest or the user declines. */
async function follow(current: Update, startup: boolean): Promise<Update> {
  let toast = startup ? undefined : tell('upChecking', 'info', 0);
  let downloading = false;
  try {
    // Joins a check or download that the host has already begun instead of asking for a new one.
    let update = ['checking', 'downloading'].includes(current.phase) ? current : await advance('check');
    while (['checking', 'available', 'downloading'].includes(update.phase)) {
      if (update.phase === 'available') {
        dismissToast(toast);
        // Declining leaves the phase at 'available', which the caller passes over in silence.
        if (!(await agrees('upAvailableBody', 'upInstall', update.version))) break;
        update = await advance('download', { confirmed: true });
      }
      // The flag lets the toast appear once, not at every poll. It also appears in a start-up
      // check, since the user has agreed by then.
      if (update.phase === 'downloading' && !downloading) {
        downloading = true;
        dismissToast(toast);
        toast = tell('upDownloading', 'info', 0);
      }
      await sleep(POLL_MS);
      update = await advance('status');
    }
    return update;
  } finally {
    // Also reached when a request fails, so no progress toast is left behind.
    dismissToast(toast);
  }
}

export async function desktopUpdatePromptInstall(version: string): Promise<void> {
  if (!(await agrees('upReadyBody', 'upRestart', version))) return;
  tell('upInstalling', 'info');
  // The failure is reported here and goes no further, so the check does not announce it a second
  // time.
  await desktopSupportRequest('install', { confirmed: true }).catch(() => tell(...FAILED));
}

async function agrees(question: MessageKey, label: MessageKey, version: string): Promise<boolean> {
  const buttons = [
    { id: 'later', label: t('upLater') },
    { id: 'install', label: t(label), primary: true },
  ];
  // Any answer but the install button, a closed dialog included, counts as no.
  return (await osChoose(t(question, { version }), buttons, { title: t('upTitle') })) === 'install';
}
