/*
 * Opens the context menu of a tab in the chat pane and carries out what is chosen there. The tab
 * is made the active one first, then the folders are read if it has a session, and only then does
 * the menu appear. Entries that need a stored session are disabled while the tab has no session
 * id. Renaming and deleting report back to the pane, which brings its tabs and the session list
 * into line.
 */
import { deleteSession, renameSession } from '../../chat/history/session-actions.ts';
import { openCtxMenu } from '../../core/context-menu/context-menu.ts';
import { t } from '../../core/i18n/translate.ts';
import { request } from '../../core/socket/client.ts';
import { store } from '../../core/store.ts';
import { openWindow } from '../../core/windows/open.ts';
import { notifyError } from '../../services/notices/notify-error.ts';
import { notify } from '../../services/notices/notify.ts';
import { downloadBlob } from '../../widgets/download-link.ts';
import { pickTabClosePlan } from './close-plan.ts';
import { folderMenu } from './tab-folders.ts';
import type { PaneTabs, Tab } from './tabs.ts';

const AUTO_TITLE_IDLE_MS = 60_000;

/**
 * Each pair holds the action given to the close plan and the key of its label, in menu order.
 */
const CLOSE_ACTIONS = [
  ['one', 'pickCloseTab'],
  ['left', 'pickCloseTabsLeft'],
  ['right', 'pickCloseTabsRight'],
  ['others', 'pickCloseOtherTabs'],
  ['all', 'pickCloseAllTabs'],
] as const;

export async function pickTabMenu(event: MouseEvent, tab: Tab, pane: PaneTabs): Promise<void> {
  // Has to come before the await below, since by then the browser would already have shown its own
  // menu.
  event.preventDefault();
  event.stopPropagation();
  pane.usePickTab(tab);
  const { sid, busy } = tab.session;
  // Null for a tab without a session, which leaves the folder entry out of the menu.
  const folders = sid ? await folderMenu(sid) : null;

  // Only the disabled flags are used here, and they cover all the actions. Which tabs go is worked
  // out again when an entry is clicked.
  const { disabled } = pickTabClosePlan(pane.tabs.value, tab.key, 'one');
  const closing = CLOSE_ACTIONS.map(([which, label]) => ({
    label: t(label),
    disabled: disabled[which],
    fn: () => pane.closePickTabs(tab, which),
  }));
  const readonly = store.sessions.find(({ id }) => id === sid)?.status === 'locked';

  async function renamePickTab(): Promise<void> {
    const title = await renameSession(sid, tab.title.trim());
    // A null title changes nothing. Otherwise every tab on this session is renamed, in other
    // buckets too.
    if (title !== null) pane.notePickHist('renamed', { id: sid, title });
  }

  async function deletePickTab(): Promise<void> {
    if (await deleteSession(sid)) pane.notePickHist('deleted', { id: sid });
  }

  openCtxMenu(event, [
    { icon: 'close', label: t('pickChatClose'), children: closing },
    {
      icon: 'external',
      label: t('sidebarOpenWindow'),
      disabled: !sid,
      fn: () => openWindow('chat', { sid, readonly, forceNew: true }),
    },
    '-',
    { icon: 'edit', label: t('sidebarRename'), disabled: !sid, fn: renamePickTab },
    {
      icon: 'brain',
      label: t('sidebarAutoTitle'),
      disabled: !sid || busy,
      fn: () => autoTitlePickTab(tab).catch(notifyError),
    },
    { icon: 'doc', label: t('mnExportMd'), disabled: !sid, fn: () => exportPickTab(sid).catch(notifyError) },
    folders && { icon: 'folder', label: t('sidebarMoveTo'), children: folders },
    '-',
    { icon: 'trash', label: t('mnDeleteChat'), danger: true, disabled: !sid || busy, fn: deletePickTab },
  ]);
}

async function autoTitlePickTab(tab: Tab): Promise<void> {
  const { sid } = tab.session;
  const { displayTitle, title } = await request('session_autotitle', { sid }, { timeoutMs: AUTO_TITLE_IDLE_MS });
  // Set on the tab that was passed in, so the title arrives there even if another is active by
  // then. An empty displayTitle gives way to title.
  tab.title = displayTitle || title;
}

async function exportPickTab(sid: string): Promise<void> {
  const { markdown } = await request('session_export', { sid });
  const name = `${sid}.md`;
  downloadBlob(new Blob([markdown], { type: 'text/markdown' }), name);
  notify(t('exported', { name }), '', { type: 'success' });
}
