/*
 * Keeps the pending files, apps and picks of the composer in step with the chips that show them.
 * Uploads, drops and hand-overs add to the lists in the shared `content`, and the chips are
 * computed from those lists. When the user removes chips, the component writes the remaining ones
 * back, and the lists are filtered to match. A watcher on the list lengths withdraws placeholder
 * hints that no longer apply.
 */
import { computed, watch } from 'vue';
import { type AppRef, type ComposeFile, appToRef } from '../../../src/common/compose-refs.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { ComposerPin as Pin } from '../../../web/chat/composer/contract.ts';
import type { DraggedApp } from '../../../web/chat/entry/drag-payloads.ts';
import type { Session } from '../window/session.ts';
import type { ComposerFields } from './fields.ts';
import type { PendingPick } from '../../../web/chat/conversation/message.ts';
import { createUploader } from './uploads.ts';

export function appChipTitle({ title, key }: AppRef): string {
  return title || key;
}

/**
 * An app titled Notes with key `notes` gives `Notes (notes)`; one without a title gives the key
 * once.
 */
export function appChipTip(app: AppRef): string {
  return appChipTitle(app) === app.key ? app.key : `${app.title} (${app.key})`;
}

const appPin = (app: AppRef): Pin => ({ ...appToRef(app), title: appChipTip(app) });

/**
 * Built from the pick's own values, so reading the pins and writing them back arrive at the same
 * id.
 */
const elementPinId = ({ appId = '', path, text }: PendingPick) => [appId, path, text].join('\t');

/**
 * Label and title fall back on each other: a short label goes on the chip with the full text as
 * its title.
 */
function pickPin(pick: PendingPick): Pin {
  const { kind = 'element', id = '', text, label } = pick;
  return { kind, id: kind === 'quote' ? id : elementPinId(pick), label: label || text, title: text || label };
}

export type Attachments = ReturnType<typeof createAttachments>;

/** The files, apps and picks that go with the message being written. */
export function createAttachments(shell: Shell, session: Session, { content, focusInputEnd }: ComposerFields) {
  const { os, t } = shell;
  const uploader = createUploader(shell, session, (file) => addPendingFiles([file]));

  const revealPick = (pick: PendingPick | null = null) => os.pick.reveal(pick);

  function addPendingFiles(files: readonly ComposeFile[]): void {
    // A file that is uploaded twice is stored once, under one path.
    const added = files.filter(({ path }) => !content.pendingFiles.some((file) => file.path === path));
    content.pendingFiles = [...content.pendingFiles, ...added];
    // The lead speaks of several files, so it needs at least two, and a repeated upload does not
    // bring it back.
    if (added.length === 0 || content.pendingFiles.length < 2) return;
    Object.assign(content, { composeHint: t('filesDraftLead'), multiLead: true });
  }

  function addPendingApp(dragged: DraggedApp): void {
    const app = { ...dragged, ...os.resolveAppChip(dragged) };
    if (!content.pendingApps.some(({ key }) => key === app.key)) {
      // Only an empty composer gets the lead, and a hint that is already there stays.
      if (!content.input.trim()) content.composeHint ||= t('appDraftLead');
      content.pendingApps = [...content.pendingApps, app];
    }
    focusInputEnd();
  }

  // A lead goes with the attachments that it spoke of, however they were removed.
  watch([() => content.pendingFiles.length, () => content.pendingApps.length], ([files, apps], [filesBefore]) => {
    // Going from two files to one clears the lead, but a hint that has since been replaced by
    // another is left alone.
    if (files < filesBefore && files < 2 && content.composeHint === t('filesDraftLead')) {
      Object.assign(content, { composeHint: '', multiLead: false });
    }
    // Covers the case where the hint was another one: the flag then lasts until the last file
    // goes.
    if (files < filesBefore && files === 0) content.multiLead = false;
    if (apps === 0 && content.composeHint === t('appDraftLead')) content.composeHint = '';
  });

  /** The component writes it when the user has removed chips; nothing is added that way. */
  const composerPins = computed({
    get: (): Pin[] => [...content.pendingApps.map(appPin), ...content.pendingPicks.map(pickPin)],
    set(pins: Pin[]) {
      // Kind and id are compared together, as both come from the same functions that made the
      // pins.
      const stays = ({ kind, id }: Pin) => pins.some((pin) => pin.kind === kind && pin.id === id);
      revealPick();
      content.pendingApps = content.pendingApps.filter((app) => stays(appPin(app)));
      content.pendingPicks = content.pendingPicks.filter((pick) => stays(pickPin(pick)));
    },
  });

  return {
    addPendingFiles,
    addPendingApp,
    composerPins,
    uploading: uploader.uploading,

    async uploadFiles(files: Iterable<File>): Promise<void> {
      await uploader.uploadFiles([...files]);
      focusInputEnd();
    },
    // A pin that belongs to no pick, such as an app's, finds nothing, and the default `null` then
    // ends the highlight.
    onPinEnter: ({ id }: Pick<Pin, 'id'>) => revealPick(content.pendingPicks.find((pick) => pickPin(pick).id === id)),
    onPinLeave: () => revealPick(),
  };
}
