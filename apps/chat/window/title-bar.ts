// Keeps what the shell draws around the window current: subtitle, plan badge, buttons and menus.

import { onScopeDispose, type Ref, watchEffect } from 'vue';
import type { PlanItem } from '../../../web/chat/turn/items.ts';
import type { Composer } from '../composer/composer.ts';
import type { Outline } from '../log/outline.ts';
import type { Scrolling } from '../log/scrolling.ts';
import { createTimer } from './lifetime.ts';
import type { SessionActions } from './session-actions.ts';
import type { Session } from './session.ts';
import type { Shell } from './shell.ts';
import type { SidebarPort } from './sidebar-port.ts';

const PLAN_FLASH_MS = 1200;

interface Parts {
  drop: Ref<'outline' | 'files' | null>;
  sidebar: SidebarPort;
  outline: Outline;
  scrolling: Scrolling;
  composer: Composer;
  actions: SessionActions;
  interrupt: () => void;
}

export function driveTitleBar(shell: Shell, session: Session, parts: Parts): void {
  const { os, t } = shell;
  const { dirMount, mountAlive } = parts.composer.dirMount;
  const scrollToPlan = createPlanFinder(session, parts.scrolling);

  os.setSubSelect(null);
  watchEffect(() => os.setSub(dirMount && !mountAlive() ? `${dirMount} (${t('dirGone')})` : dirMount));
  watchEffect(() => os.setSubPlan(planBadge(shell, session, scrollToPlan)));
  watchEffect(() => os.setTitleActions(titleActions(shell, parts)));
  watchEffect(() => os.setTitleMenu(titleMenu(shell, session, parts)));
  watchEffect(() => os.setMenu(appMenus(shell, session, parts)));

  onScopeDispose(() => {
    os.setSub('');
    os.setSubPlan(null);
    os.setStatus(null);
    os.setTitleMenu([]);
    os.setTitleActions([]);
  });
}

function planBadge({ t }: Shell, { state: { plan } }: Session, onClick: () => void) {
  if (!plan?.total) return null;
  const { passed, total, done } = plan;
  const title = done ? t('planAllDone') : t('planProgress', { passed, total });
  return { icon: 'listCheck', text: `${passed}/${total}`, title, done, onClick };
}

/** Gives the function that brings the latest plan into view and lights it up. */
function createPlanFinder({ items }: Session, scrolling: Scrolling): () => void {
  const planFlashTimer = createTimer(PLAN_FLASH_MS);
  return () => {
    const plans = items.filter((item): item is PlanItem => item.kind === 'plan');
    const card = [...(scrolling.log()?.querySelectorAll('.cv-plan') ?? [])].at(-1);
    if (card) scrolling.scrollLogTo(card, { block: 'center', behavior: 'smooth' });
    for (const plan of plans) plan.flash = plan === plans.at(-1);
    planFlashTimer.restart(() => plans.forEach((plan) => (plan.flash = false)));
  };
}

function titleActions({ t }: Shell, { drop, sidebar, outline }: Parts) {
  const toggling = (list: 'outline' | 'files') => ({
    open: drop.value === list,
    onClick: () => (drop.value = drop.value === list ? null : list),
  });
  return [
    {
      icon: sidebar.isOpen() ? 'panelLeftClose' : 'panelLeft',
      title: t('sidebarToggle'),
      onClick: () => sidebar.toggleSide(),
    },
    { icon: 'file', title: t('fileNavTitle'), ...toggling('files') },
    outline.userNav.value.length > 0 && { icon: 'clipboardList', title: t('userNavTitle'), ...toggling('outline') },
  ].filter((action) => !!action);
}

function titleMenu({ t }: Shell, { state }: Session, { composer, actions, sidebar }: Parts) {
  const bound = !!state.sid;
  const idle = bound && !state.busy && !state.readonly;
  return [
    {
      label: t('pickInspectMenu'),
      icon: 'mousePointer2',
      enabled: !state.readonly,
      selected: composer.picks.pickInspecting.value,
      onClick: composer.picks.togglePickInspect,
    },
    { label: t('mnChatProps'), icon: 'info', enabled: bound, onClick: actions.showChatProps },
    { label: t('mnSummarize'), icon: 'brain', enabled: idle, onClick: actions.summarizeChat },
    { label: t('mnCompact', { pct: state.contextPct }), icon: 'archive', enabled: idle, onClick: actions.compactChat },
    { label: t('mnExportMd'), icon: 'doc', enabled: bound, onClick: () => actions.exportMd() },
    { label: t('mnExportHtml'), icon: 'globe', enabled: bound, onClick: actions.exportHtml },
    {
      label: t('mnDeleteChat'),
      icon: 'trash',
      danger: true,
      enabled: idle,
      onClick: () => sidebar.deleteSessionById(state.sid),
    },
  ];
}

function appMenus({ os, t }: Shell, { state }: Session, { composer, actions, sidebar, interrupt }: Parts) {
  const { editor } = composer.fields;
  const { dirMount, dirPanel } = composer.dirMount;
  const writable = !state.readonly;
  const chat = [
    { label: t('mnNewChat'), accel: 'mod+shift+n', onClick: () => os.open('chat') },
    { label: t('mnInterrupt'), accel: 'mod+.', enabled: state.busy, onClick: interrupt },
    '-' as const,
    { label: t('mnExportMd'), accel: 'mod+e', onClick: () => actions.exportMd() },
    { label: t('mnExportHtml'), accel: 'mod+shift+e', onClick: actions.exportHtml },
  ];
  const file = [
    { label: t('mnUpload'), accel: 'mod+u', enabled: writable, onClick: () => editor.value?.pickFile() },
    { label: t('attachPickFolder'), enabled: writable, onClick: () => editor.value?.pickFolder() },
    {
      label: t('mnDirPanel'),
      accel: 'mod+d',
      enabled: !!dirMount,
      checked: dirPanel.value,
      onClick: () => (dirPanel.value = !dirPanel.value),
    },
  ];
  const view = [
    { label: t('sidebarToggle'), accel: 'mod+b', checked: sidebar.isOpen(), onClick: () => sidebar.toggleSide() },
  ];
  return [
    { label: t('mnChat'), items: chat },
    { label: t('mnFile'), items: file },
    { label: t('mnView'), items: view },
  ];
}
