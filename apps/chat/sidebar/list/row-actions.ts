import type { SessionTitle } from '../../../../src/common/protocol/payloads/session.ts';
import type { Shell } from '../../../../web/app-kit/shell.ts';
import type { SidebarHost } from '../../window/sidebar-port.ts';
import type { SideItem, SideState } from '../state.ts';
import { sideReadonly } from './labels.ts';

/** A model is asked for the title. */
const AUTOTITLE_MS = 60_000;

export type RowActions = ReturnType<typeof createRowActions>;

/** What a row's menu does to its session. The rows follow by themselves, since every answer also goes over the bus. */
export function createRowActions({ os, t, request, attempt }: Shell, host: SidebarHost, side: SideState) {
  function retitleWindow({ sid, title, displayTitle }: SessionTitle): void {
    if (sid === host.session.sid && (displayTitle || title)) host.syncWindowTitle(displayTitle || title);
  }

  async function renameSession({ id: sid, displayTitle, title: stored }: SideItem): Promise<void> {
    const current = (displayTitle || stored).trim();
    const title = (await os.prompt(t('sidebarRenamePrompt'), current, t('sidebarRename')))?.trim();
    if (!title || title === current) return;
    await attempt(() => request('session_set_title', { sid, title }).then(retitleWindow));
  }

  function autoTitleSession(sid: string): Promise<void> {
    return attempt(() => request('session_autotitle', { sid }, { timeoutMs: AUTOTITLE_MS }).then(retitleWindow));
  }

  async function deleteSession(sid: string): Promise<void> {
    if (!sid || !(await os.confirm(t('deleteChatConfirm')))) return;
    await attempt(async () => {
      await request('session_delete', { sid });
      if (sid !== host.session.sid) return;
      // A session that another window shows would only raise that window, and leave this one on the deleted session.
      const shown = new Set(os.state.windows.map(({ appId, options }) => appId === 'chat' && options.sid));
      const next = [side, ...side.folderData.values()].flatMap(({ items }) => items).find(({ id }) => !shown.has(id));
      await host.switchSession(next?.id ?? '', { readonly: !!next && sideReadonly(next) });
    });
  }

  function openInWindow(item: SideItem): void {
    os.open('chat', { sid: item.id, readonly: sideReadonly(item), forceNew: true });
  }

  return { openInWindow, renameSession, autoTitleSession, deleteSession, exportSession: host.exportMd };
}
