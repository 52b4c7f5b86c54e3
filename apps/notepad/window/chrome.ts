// The menus, the title bar's buttons and the keys.

import { onScopeDispose, watchEffect } from 'vue';
import { IS_MAC } from '../../../web/core/keys/accelerators.ts';
import type { MenuItem } from '../../../web/core/records/menu.ts';
import type { ActionKind, RewriteStyle } from '../ai/prompts.ts';
import { basename, isPreviewable } from '../documents/paths.ts';
import type { Tab } from '../documents/tabs.ts';
import type { TextKey } from '../texts/texts.ts';
import type { Notepad } from './notepad.ts';

/**
 * Both the AI menu and the title menu are built from these rows, in this order. The label is a
 * text key, translated when the menus are built; kind and style go on to panel.runAiAction. The
 * three rewrites share one kind and differ by style alone; the other rows pass style as undefined.
 */
const AI_ACTIONS: { label: TextKey; icon: string; kind: ActionKind; style?: RewriteStyle }[] = [
  { label: 'continue', icon: 'wand', kind: 'continue' },
  { label: 'polish', icon: 'sparkles', kind: 'polish' },
  { label: 'rewriteConcise', icon: 'edit', kind: 'rewrite', style: 'concise' },
  { label: 'rewriteFormal', icon: 'edit', kind: 'rewrite', style: 'formal' },
  { label: 'rewriteCasual', icon: 'edit', kind: 'rewrite', style: 'casual' },
  { label: 'summarize', icon: 'listCheck', kind: 'summarize' },
  { label: 'translate', icon: 'globe', kind: 'translate' },
];

/** Elsewhere the key repeats what was undone. */
const PREVIEW_KEY = IS_MAC ? 'mod+y' : '';

/**
 * Call it inside an active effect scope, such as a component's setup: the effect and the clean-ups
 * below attach to that scope and end with it.
 */
export function useChrome({ shell, t, tabs, documents, preferences, panel, busy }: Notepad) {
  const { os } = shell;
  const { active } = tabs;
  const { fontLarger, fontSmaller, fontReset, recent, aiOpen } = preferences;
  const closeActive = () => documents.closeTab(active.value.id);
  const preview = () => {
    if (documents.canPreview()) void documents.doPreview();
  };

  // Runs at once, then again when a reactive value read in it changes, such as the active tab's
  // path or dirty flag, aiOpen, busy or the recent list. A value read only inside a click handler
  // is not tracked, so anything that a label or an enabled flag depends on must be read here.
  watchEffect(() => {
    const { path, dirty } = active.value;
    const askAi = t(aiOpen.value ? 'hideAi' : 'askAi');
    // The title menu takes these with their icons; the AI menu strips the icon from each.
    const actions = AI_ACTIONS.map(({ label, icon, kind, style }) => ({
      label: t(label),
      icon,
      enabled: !busy.value,
      onClick: () => panel.runAiAction(kind, { style }),
    }));
    const files = recent.value.map((entry) => ({
      label: basename(entry.path),
      icon: 'history',
      onClick: () => documents.openPath(entry.path),
    }));

    // With two recent files, the File menu ends in those two, a separator and the entry that
    // clears them. With none it ends in a single disabled line.
    os.setMenu([
      {
        label: t('mnFile'),
        items: [
          { label: t('newDoc'), accel: 'mod+n', onClick: documents.newDoc },
          { label: t('newTab'), accel: 'mod+t', onClick: documents.newDoc },
          { label: t('closeTab'), accel: 'mod+w', onClick: closeActive },
          { label: t('open'), accel: 'mod+o', onClick: documents.doOpen },
          { label: t('save'), accel: 'mod+s', onClick: documents.doSave },
          { label: t('saveAs'), accel: 'mod+shift+s', onClick: documents.saveAs },
          '-',
          ...(files.length > 0
            ? [...files, '-' as const, { label: t('clearRecent'), onClick: preferences.clearRecent }]
            : [{ label: t('recentEmpty'), enabled: false }]),
        ],
      },
      {
        label: t('mnView'),
        items: [
          { label: t('preview'), accel: PREVIEW_KEY, enabled: documents.canPreview(), onClick: preview },
          '-',
          { label: t('fontLarger'), accel: 'mod+=', onClick: fontLarger },
          { label: t('fontSmaller'), accel: 'mod+-', onClick: fontSmaller },
          { label: t('fontReset'), accel: 'mod+0', onClick: fontReset },
        ],
      },
      {
        label: t('mnAi'),
        items: [
          { label: askAi, accel: 'mod+shift+a', onClick: panel.toggleAi },
          ...actions.map(({ icon: _icon, ...item }) => item),
        ],
      },
    ]);
    // Save is offered when no save is running and the tab is either edited or has no path yet. A
    // clean tab with a path disables the button; an untouched untitled tab leaves it enabled.
    os.setTitleActions([
      { icon: 'doc', title: t('newTab'), onClick: documents.newDoc },
      { icon: 'folder', title: t('open'), onClick: documents.doOpen },
      {
        icon: 'save',
        title: t('save'),
        enabled: !documents.saving.value && (dirty || !path),
        onClick: documents.doSave,
      },
      { icon: 'eye', title: t('preview'), enabled: documents.canPreview(), onClick: preview },
      { icon: 'ostrelInvert', title: askAi, open: aiOpen.value, onClick: panel.toggleAi },
    ]);
    os.setTitleMenu([
      { label: t('preview'), icon: 'eye', enabled: documents.canPreview(), onClick: preview },
      { label: t('saveAs'), icon: 'doc', onClick: documents.saveAs },
      { label: t('closeTab'), icon: 'close', onClick: closeActive },
      ...actions,
    ]);
  });

  // These chords repeat the accel strings of the menus above, so change both together. The table
  // is built once, outside the effect; closeActive still closes the right tab because it looks up
  // the active one when the key is pressed.
  const keys: Record<string, () => unknown> = {
    'mod+n': documents.newDoc,
    'mod+t': documents.newDoc,
    'mod+w': closeActive,
    'mod+o': documents.doOpen,
    'mod+s': documents.doSave,
    'mod+shift+s': documents.saveAs,
    'mod+shift+a': panel.toggleAi,
    'mod+=': fontLarger,
    'mod+-': fontSmaller,
    'mod+0': fontReset,
  };
  // Each add returns the function that removes the shortcut again, which the scope then calls at
  // its end.
  for (const [accel, run] of Object.entries(keys)) onScopeDispose(os.shortcuts.add(accel, run));
  onScopeDispose(() => {
    os.setMenu([]);
    os.setTitleActions([]);
    os.setTitleMenu([]);
    os.setStatus(null);
  });

  return {
    // The clicked tab is selected first because save, save as and preview are given no tab here,
    // while the closing and path entries name theirs.
    openTabMenu(event: MouseEvent, tab: Tab): void {
      documents.selectTab(tab.id);
      const list = tabs.list.value;
      // An entry whose condition fails becomes false in the list. Of tabs A, B and C, a click on C
      // offers to close the others but not those to the right; a lone tab gets neither. The last
      // tab is found by identity, so the caller must pass the object held in the list.
      const items: MenuItem[] = [
        { icon: 'plus', label: t('newTab'), fn: documents.newDoc },
        { icon: 'close', label: t('closeTab'), fn: () => documents.closeTab(tab.id) },
        list.length > 1 && { icon: 'close', label: t('closeOthers'), fn: () => documents.closeOtherTabs(tab.id) },
        tab !== list.at(-1) && {
          icon: 'close',
          label: t('closeToRight'),
          fn: () => documents.closeTabsToRight(tab.id),
        },
        { icon: 'save', label: t('save'), fn: documents.doSave },
        { icon: 'doc', label: t('saveAs'), fn: documents.saveAs },
        isPreviewable(tab.path) && { icon: 'eye', label: t('preview'), fn: documents.doPreview },
        Boolean(tab.path) && { icon: 'clipboard', label: t('copyPath'), fn: () => documents.copyTabPath(tab) },
        Boolean(tab.path) && { icon: 'reveal', label: t('showInFiles'), fn: () => documents.showTabInFiles(tab) },
      ];
      os.contextMenu(event, items);
    },

    openBlankMenu: (event: MouseEvent) =>
      os.contextMenu(event, [
        { icon: 'plus', label: t('newTab'), fn: documents.newDoc },
        { icon: 'folder', label: t('open'), fn: documents.doOpen },
      ]),
  };
}
