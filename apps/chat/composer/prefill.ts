// What others put into the composer: the options that a window is opened with, and the shell's later hand-overs.

import { onScopeDispose } from 'vue';
import type { ComposeFile } from '../../../src/common/compose-refs.ts';
import { asList, asText, isRecord } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { makeComposeFile } from '../../../web/chat/wire/compose-file.ts';
import type { WindowOptions } from '../../../web/core/records/window.ts';
import type { Attachments } from './attachments.ts';
import type { ComposerFields } from './fields.ts';
import { type PendingPick, textMessage } from '../../../web/chat/conversation/message.ts';

type Handover = Pick<WindowOptions, 'composeFiles' | 'composeText' | 'composeHint' | 'multiLead'>;

/** Whether the window was opened with something to say, which a stored draft must not displace. */
export function isPrefilled({ draft, composeText, composeFiles }: WindowOptions): boolean {
  return !!(draft || composeText || composeFiles?.length);
}

/**
 * Fills the composer once from the window's options, then listens on the bus until the surrounding
 * Vue scope ends, so it must be called inside one.
 */
export function prefillComposer(
  { os, win }: Shell,
  fields: ComposerFields,
  attachments: Attachments,
  storedDraft: string,
): void {
  const { content } = fields;
  // A hand-over that names no window is meant for whichever window hears it.
  const isMine = (winId?: string) => !winId || winId === win.id;

  // Touches only files, text, hint and `multiLead`; pending picks and apps stay.
  function replaceWith({ composeFiles, composeText, composeHint, multiLead }: Handover): void {
    content.pendingFiles = toComposeFiles(composeFiles);
    Object.assign(content, { input: asText(composeText), composeHint: asText(composeHint), multiLead: !!multiLead });
  }

  function initComposerFromOptions({ picks, draft, ...handover }: WindowOptions): void {
    // Files in the options win outright: `draft`, `picks` and the stored draft are then not looked
    // at.
    if (handover.composeFiles?.length) return replaceWith(handover);
    const parsed = draft ? os.parseDraftToCompose(draft) : null;
    // The first source that has something wins: the parsed draft, the raw draft if it could not be
    // parsed, `composeText`, then the stored draft. The `??` lets a parsed draft with an empty
    // text stand, as it may consist of files alone.
    const text = parsed?.text ?? (draft || handover.composeText || storedDraft);
    const attached = { files: parsed?.files ?? [], picks: toPicks(picks), multiLead: !!parsed?.multiLead };
    fields.applyComposer({ ...textMessage(text), ...attached }, parsed?.hint);
  }

  initComposerFromOptions(win.options);
  onScopeDispose(
    os.bus.on('chat:compose', (handover) => {
      if (!isMine(handover.winId)) return;
      // Without `replace`, the files join those already pending, and what is typed remains.
      if (handover.replace) replaceWith(handover);
      else attachments.addPendingFiles(toComposeFiles(handover.composeFiles));
      fields.focusInputEnd();
    }),
  );
  onScopeDispose(
    os.bus.on('chat:fillInput', ({ winId, text, replace }) => {
      if (!isMine(winId) || !text) return;
      // What the user has begun to write stays where it is.
      if (replace && content.input.trim() && content.input !== text) {
        os.open('chat', { draft: text, forceNew: true });
        return;
      }
      // One trailing line break is cut before the new one is added: `a` with a break, then `b`,
      // gives two lines with no blank one between.
      content.input = replace || !content.input ? text : `${content.input.replace(/\n$/, '')}\n${text}`;
      fields.focusInputEnd();
    }),
  );
}

/** Any app may open a chat window, so what it hands over is checked here. */
export function toComposeFiles(list: unknown): ComposeFile[] {
  return asList(list)
    .filter(isRecord)
    .flatMap(({ path, name, size, kind, isImage, dir, mount }) => {
      // An entry without a path is dropped, since nothing could be attached for it.
      if (!asText(path)) return [];
      // Anything but a boolean counts as not stated.
      const image = typeof isImage === 'boolean' ? isImage : undefined;
      const file = makeComposeFile(asText(path), asText(name), Number(size), kind === 'ask' ? kind : 'upload', image);
      // A folder without a mount name goes by its own name.
      return dir ? { ...file, dir: true, mount: asText(mount) || asText(name) } : file;
    });
}

/**
 * Other fields, such as `kind` and `id`, pass through as given; only the three that are read as
 * text are converted.
 */
function toPicks(list: unknown): PendingPick[] {
  return asList(list)
    .filter(isRecord)
    .map((pick) => ({
      ...pick,
      text: asText(pick.text),
      label: asText(pick.label),
      path: asText(pick.path),
    }));
}
