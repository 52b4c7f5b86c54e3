// Files and drags that arrive in the pane.

import { nextTick, ref, type Ref } from 'vue';
import { createUploads, type UploadTarget } from '../../chat/conversation/uploads.ts';
import type { ComposerHandle } from '../../chat/composer/contract.ts';
import { OSTREL_ENTRIES_MIME, OSTREL_ENTRY_MIME } from '../../chat/entry/drag-payloads.ts';
import { reportUploadFailure } from '../../chat/entry/open-chat.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { request } from '../../core/socket/client.ts';
import { uploadFile } from '../../services/uploads/upload.ts';
import type { PaneCompose } from './compose.ts';
import type { PaneTabs, Tab } from './tabs.ts';
import { asksItself } from './window-fields.ts';

const ENTRY_TYPES = [OSTREL_ENTRY_MIME, OSTREL_ENTRIES_MIME];

export function usePaneIntake(
  win: WindowRecord,
  { live }: PaneCompose,
  { active, ensurePickChat }: PaneTabs,
  composer: Readonly<Ref<ComposerHandle | null>>,
) {
  /** Counted, since a drag enters each child before it leaves the last. */
  const dragDepth = ref(0);

  /** The tab whose message gets the files. The user may move on to another one meanwhile. */
  const toTab = (tab: Tab): UploadTarget => ({
    // The session id is read at each upload, so one that the tab has gained meanwhile is used.
    upload: (file) => uploadFile(file, '', { sid: tab.session.sid }),
    attach(file) {
      // A tab in the background gets the file in its snapshot. The active tab may still hold a
      // snapshot from an earlier switch, which is out of date, so its files go to the live
      // message.
      const record = (tab !== active.value && tab.compose) || live.value;
      record.pending = [...record.pending, file];
    },
  });
  const { uploading, uploadFiles } = createUploads(() => toTab(ensurePickChat()), reportUploadFailure);

  async function uploadPickFiles(files: File[]): Promise<void> {
    await uploadFiles(files);
    // Lets Vue render the attached files before the focus moves.
    await nextTick();
    composer.value?.focus();
  }

  /** The server has to know of a folder before the first turn reads from it, and that takes a session. */
  async function startSessionForFolder(): Promise<void> {
    const { session } = ensurePickChat();
    if (session.sid) return;
    const { sid } = await request('session_new');
    // The tab may have got a session while the request ran; that one is kept.
    session.sid ||= sid;
  }

  // Looks at the types only, because browsers withhold the data itself until the drop.
  const holdsEntries = ({ types }: DataTransfer) => ENTRY_TYPES.some((type) => types.includes(type));

  // Files are welcome in any pane, entries and plain text only where `asksItself` holds for the
  // window.
  function takes({ dataTransfer: transfer }: DragEvent): boolean {
    if (!transfer) return false;
    const forApp = asksItself(win) && (holdsEntries(transfer) || transfer.types.includes('text/plain'));
    return forApp || transfer.types.includes('Files');
  }

  function onPickDragOver(event: DragEvent): void {
    if (!event.dataTransfer || !takes(event)) return;
    // Without this the browser refuses the drop, and `onPickDrop` is not called.
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  }

  async function onPickDrop(event: DragEvent): Promise<void> {
    const transfer = event.dataTransfer;
    // A drop is not followed by a leave event, so the count is cleared here, even for a drop that
    // is then refused.
    dragDepth.value = 0;
    if (!transfer || !takes(event)) return;
    event.preventDefault();
    event.stopPropagation();
    // The window's own hooks come before the composer, and a truthy answer from the first ends the
    // matter. Nothing may be awaited before these calls, since the browser empties the transfer
    // once the event has been dispatched.
    if (win.kbTakeTreeDrag?.(transfer.getData('text/plain'))) return;
    if (win.kbAttachDrop && holdsEntries(transfer)) await win.kbAttachDrop(transfer);
    else await composer.value?.ingestDrop(transfer);
  }

  return {
    uploading,
    dragDepth,
    uploadPickFiles,
    startSessionForFolder,
    onPickDragOver,
    onPickDrop,
    onDragEnter: (event: DragEvent) => takes(event) && dragDepth.value++,
    // Enters are counted only for drags that the pane takes, but leaves always, so a refused drag
    // would bring 0 to -1 without the floor.
    onDragLeave: () => (dragDepth.value = Math.max(0, dragDepth.value - 1)),
  };
}
