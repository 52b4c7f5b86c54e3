/*
 * Gathers the file, dialog, clipboard and rendering services that an app finds on `os`. Most are
 * passed through as they are; `storage` is bound to the app's id, and `capture` falls back on the
 * window's own elements.
 */
import { asRecord } from '../../../src/common/json.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { windowEl } from '../../core/windows/elements.ts';
import { addToDesktop } from '../../desktop/shortcuts/shortcuts.ts';
import { type Capture, captureDomToWorkspace, type CaptureOptions } from '../../services/capture/dom-capture.ts';
import { pickDir, pickOpen, pickSave } from '../../services/dialogs/pickers.ts';
import { fileUrl, rawUrl } from '../../services/files/file-urls.ts';
import { openWithSystem, revealInSystem } from '../../services/files/system-open.ts';
import { downloadFile, readTextFile, writeTextFile } from '../../services/files/text-files.ts';
import { renderMd } from '../../services/markdown/render-md.ts';
import { mountsApi } from '../../services/mounts/mounts.ts';
import { storageFor } from '../../services/storage.ts';
import { typesetEl } from '../../services/typeset/typeset.ts';
import { uploadFile, uploadPart } from '../../services/uploads/upload.ts';
import { clipboardFailKey, copyImage, copyRich, copyText } from '../../widgets/clipboard.ts';

interface AppCaptureOptions extends CaptureOptions {
  /** Takes the whole window, title bar included. */
  includeChrome?: boolean;
}

export function fileMembers(win: WindowRecord, root: HTMLElement) {
  return {
    storage: storageFor(win.appId),
    fileUrl,
    rawUrl,
    readText: readTextFile,
    writeText: writeTextFile,
    upload: uploadFile,
    uploadPart,
    download: downloadFile,
    pickOpen,
    pickSave,
    pickDir,
    mounts: mountsApi,
    openWithSystem,
    revealInSystem,
    addToDesktop,
    md: renderMd,
    typeset: typesetEl,
    copyText,
    copyRich,
    // The second parameter of `copyImage` is filled in here, so that an app passes its options
    // directly after the image.
    copyImage: (image: Parameters<typeof copyImage>[0], options?: { filename?: string }) =>
      copyImage(image, globalThis, options),
    clipboardFailKey,

    /** A picture of an element, by default of the app itself. */
    capture(first?: Element | AppCaptureOptions | null, second?: AppCaptureOptions): Promise<Capture> {
      // Both `capture(element, options)` and `capture(options)` are accepted, told apart by
      // whether the first argument is an element.
      const element = first instanceof Element ? first : null;
      // Without an element, a null first argument gives way to the second, so `capture(null, {
      // includeChrome: true })` works as well.
      const options: AppCaptureOptions = asRecord(element ? second : (first ?? second));
      // A given element wins over `includeChrome`. When the window has no element to offer, the
      // app's root is taken.
      const target = element ?? ((options.includeChrome && windowEl(win)) || root);
      return captureDomToWorkspace(target, { appId: win.appId, ...options });
    },
  };
}
