import { nextTick } from 'vue';
import { errorMessage } from '../../../src/common/errors.ts';
import { asRecord } from '../../../src/common/json.ts';
import { safeShotName, shotPath } from '../../../src/common/shot-names.ts';
import { t } from '../../core/i18n/translate.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { windowEl } from '../../core/windows/elements.ts';
import { openWindow } from '../../core/windows/open.ts';
import { notify } from '../notices/notify.ts';
import { uploadFile } from '../uploads/upload.ts';
import { captureDomToWorkspace } from './dom-capture.ts';
import { waitFrames } from './frame-waits.ts';
import { captureElementPng } from './tab-capture.ts';

/** Draws the whole window into the workspace and shows the picture. A failure becomes a notice. */
export async function screenshotWindow(win: WindowRecord): Promise<void> {
  try {
    const { path } = await captureDomToWorkspace(await settledFrame(win), {
      appId: win.appId || win.title || 'window',
    });
    showShot(win, path, '');
  } catch (error) {
    reportFailure(error);
  }
}

/** The same from the browser's screen sharing, which sees every pixel but needs the user's consent. */
export async function screenshotWindowStream(win: WindowRecord): Promise<void> {
  try {
    const image = await captureElementPng(await settledFrame(win));
    const file = new File([image], `${safeShotName(win.title)}-stream.png`, { type: image.type });
    const { path } = await uploadFile(file, shotPath(win.title, 'stream.png'), { silent: true });
    showShot(win, path, '-stream');
  } catch (error) {
    const { name } = asRecord(error);
    if (name !== 'NotAllowedError' && name !== 'AbortError') reportFailure(error);
  }
}

/** The window's element, once the menu that asked for the picture is off the screen. */
async function settledFrame(win: WindowRecord): Promise<HTMLElement> {
  win.titleMenuOpen = false;
  await nextTick();
  await waitFrames();
  const frame = windowEl(win);
  if (!frame) throw new Error(t('appCaptureNoTarget'));
  return frame;
}

function showShot(win: WindowRecord, path: string | undefined, variant: '' | '-stream'): void {
  const name = `${safeShotName(win.title)}-screenshot${variant}.png`;
  openWindow('preview', { path, name, dedupe: `shot${variant}:${win.id}:${Date.now()}` });
}

function reportFailure(error: unknown): void {
  notify(t('error'), `${t('screenshotFailed')}: ${errorMessage(error)}`, { type: 'error' });
}
