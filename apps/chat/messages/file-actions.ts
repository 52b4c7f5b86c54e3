import { asText } from '../../../src/common/json.ts';
import { fileNameOf } from '../../../src/common/ref-markers.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { type Cite, citeTarget } from '../../../web/chat/bubbles/citations.ts';
import type { FileAction } from '../../../web/chat/view/contract.ts';
import { jsonRecord } from '../../../web/widgets/failed-response.ts';
import type { ChatWindowState } from '../window/session.ts';

export type FileActions = ReturnType<typeof createFileActions>;

/** Opens what a conversation points at. Its paths are relative to the session's workspace, which other apps don't know. */
export function createFileActions({ os, win }: Shell, state: Pick<ChatWindowState, 'sid'>) {
  const fileUrl = (path: string) => os.fileUrl(path, { sid: state.sid });

  /** The absolute path; empty when the file is not there, or the server cannot be asked. */
  async function locate(path: string): Promise<string> {
    const response = await fetch(`${fileUrl(path)}&op=stat`).catch(() => null);
    return response?.ok ? asText((await jsonRecord(response)).abs) : '';
  }

  /** A path that cannot be resolved goes on as it is, so that the app that gets it says what is wrong. */
  const resolveAbs = async (path: string) => (await locate(path)) || path;

  async function openPreview(path: string, name?: string): Promise<void> {
    const abs = await resolveAbs(path);
    os.open('preview', { path: abs, name: name || fileNameOf(path), dedupe: abs, fromChatWinId: win.id });
  }

  async function revealFile(path: string): Promise<void> {
    os.open('files', { reveal: await resolveAbs(path) });
  }

  async function onChatFile({ action, path, name }: { action: FileAction; path: string; name: string }): Promise<void> {
    if (action === 'download') os.download(path, name, { sid: state.sid });
    else if (action === 'reveal') await revealFile(path);
    else await openPreview(path, name);
  }

  function openHistoryEntry(entryId: string): void {
    const id = entryId.trim();
    if (id) os.open('knowledge', { id, whole: true, dedupe: 'knowledge' });
  }

  function openCitation(cite: Cite): void {
    if (cite.kb && cite.id) os.open('knowledge', { ...citeTarget(cite), dedupe: 'knowledge' });
  }

  return { fileUrl, locate, openPreview, onChatFile, openHistoryEntry, openCitation };
}
