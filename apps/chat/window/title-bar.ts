// Keeps what the shell draws around the window current: subtitle, plan badge, buttons and menus.

import { onScopeDispose, type Ref, watchEffect } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { PlanItem } from '../../../web/chat/turn/items.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import type { Composer } from '../composer/composer.ts';
import type { Outline } from '../log/outline.ts';
import type { Scrolling } from '../log/scrolling.ts';
import type { SessionActions } from './session-actions.ts';
import type { Session } from './session.ts';
import type { SidebarPort } from './sidebar-port.ts';

/**
 * How long the latest plan stays lit after a click on the badge.
 */
const PLAN_FLASH_MS = 1200;

/**
 * `drop` is shared with the window: the title buttons write it here, and null means that no list
 * hangs open.
 */
interface Parts {
  drop: Ref<'outline' | 'files' | null>;
  sidebar: SidebarPort;
  outline: Outline;
  scrolling: Scrolling;
  composer: Composer;
  actions: SessionActions;
  interrupt: () => void;
}

/**
 * Call it during setup, so that the effects and the cleanup end with the component. Each effect
 * runs at once, then again when something reactive that it read changes; keeping them apart spares
 * the menus a rebuild when only the subtitle changes.
 */
export function driveTitleBar(shell: Shell, session: Session, parts: Parts): void {
  const { os } = shell;
  // Made once, outside the effects, so that every redraw of the badge uses the same flash timer.
  const scrollToPlan = createPlanFinder(session, parts.scrolling);

  os.setSubSelect(null);
  watchEffect(() => syncTitleSub(shell, parts.composer.dirMount));
  watchEffect(() => syncPlanBadge(shell, session, scrollToPlan));
  watchEffect(() => syncTitleActions(shell, parts));
  watchEffect(() => updateTitleMenu(shell, session, parts));
  watchEffect(() => updateMenu(shell, session, parts));

  // The shell draws these outside the component, so they would stay on screen if they were not
  // emptied here.
  onScopeDispose(() => {
    os.setSub('');
    os.setSubPlan(null);
    os.setStatus(null);
    os.setTitleMenu([]);
    os.setTitleActions([]);
  });
}

function syncTitleSub({ os, t }: Shell, { dirMount, mountAlive }: Composer['dirMount']): void {
  // Without a mounted directory the value goes through as it is, and `mountAlive()` is not asked.
  os.setSub(dirMount && !mountAlive() ? `${dirMount} (${t('dirGone')})` : dirMount);
}

function syncPlanBadge({ os, t }: Shell, { state: { plan } }: Session, onClick: () => void): void {
  // A plan with a total of 0 counts as no plan and clears the badge. With 2 of 5 passed the text
  // is "2/5"; the title follows the `done` flag, not a comparison of the two numbers.
  if (!plan?.total) return os.setSubPlan(null);
  const { passed, total, done } = plan;
  const title = done ? t('planAllDone') : t('planProgress', { passed, total });
  os.setSubPlan({ icon: 'listCheck', text: `${passed}/${total}`, title, done, onClick });
}

/** Gives the function that brings the latest plan into view and lights it up. */
function createPlanFinder({ items }: Session, scrolling: Scrolling): () => void {
  const planFlashTimer = createTimer(PLAN_FLASH_MS);
  return () => {
    const plans = items.filter((item): item is PlanItem => item.kind === 'plan');
    // The log may not be there yet; the list is then empty, `card` is undefined and nothing
    // scrolls, though the plan is still marked.
    const card = [...(scrolling.log()?.querySelectorAll('.cv-plan') ?? [])].at(-1);
    if (card) scrolling.scrollLogTo(card, { block: 'center', behavior: 'smooth' });
    // Sets every plan, not just the last, so that a mark left on an older plan goes out when a
    // newer one lights up.
    for (const plan of plans) plan.flash = plan === plans.at(-1);
    planFlashTimer.restart(() => plans.forEach((plan) => (plan.flash = false)));
  };
}

function syncTitleActions({ os, t }: Shell, { drop, sidebar, outline }: Parts): void {
  // Both buttons write the one `drop` value, so opening a list closes the other. From "files", a
  // click on the outline button gives "outline", and a second click gives null.
  const toggling = (list: 'outline' | 'files') => ({
    open: drop.value === list,
    onClick: () => (drop.value = drop.value === list ? null : list),
  });
  const actions = [
    {
      icon: sidebar.isOpen() ? 'panelLeftClose' : 'panelLeft',
      title: t('sidebarToggle'),
      onClick: () => sidebar.toggleSide(),
    },
    { icon: 'file', title: t('fileNavTitle'), ...toggling('files') },
    outline.userNav.value.length > 0 && { icon: 'clipboardList', title: t('userNavTitle'), ...toggling('outline') },
  ];
  // The outline entry is `false` while there is nothing to navigate to, and is removed before the
  // shell sees the list.
  os.setTitleActions(actions.filter((action) => !!action));
}

function updateTitleMenu({ os, t }: Shell, { state }: Session, { composer, actions, sidebar }: Parts): void {
  const bound = !!state.sid;
  // Summarizing, compacting and deleting need a session that is joined and at rest. Properties and
  // exports need only an id, so they also work in a read-only or busy window.
  const idle = bound && !state.busy && !state.readonly;
  os.setTitleMenu([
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
      // Reads the id at the click, so it deletes the session shown at that moment.
      onClick: () => sidebar.deleteSessionById(state.sid),
    },
  ]);
}

function updateMenu({ os, t }: Shell, { state }: Session, { composer, actions, sidebar, interrupt }: Parts): void {
  const { composerEl } = composer.fields;
  const { dirMount, dirPanel } = composer.dirMount;
  const writable = !state.readonly;
  // The exports are not greyed out without a session; the actions themselves return early when the
  // id is empty.
  const chat = [
    { label: t('mnNewChat'), accel: 'mod+shift+n', onClick: () => os.open('chat') },
    { label: t('mnInterrupt'), accel: 'mod+.', enabled: state.busy, onClick: interrupt },
    '-' as const,
    { label: t('mnExportMd'), accel: 'mod+e', onClick: () => actions.exportMd() },
    { label: t('mnExportHtml'), accel: 'mod+shift+e', onClick: actions.exportHtml },
  ];
  // The pickers look up the composer element at the click and do nothing while it is not mounted.
  const file = [
    { label: t('mnUpload'), accel: 'mod+u', enabled: writable, onClick: () => composerEl.value?.pickFile() },
    { label: t('attachPickFolder'), enabled: writable, onClick: () => composerEl.value?.pickFolder() },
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
  // Replaces the whole menu on each run, which keeps check marks and disabled entries in step with
  // the state.
  os.setMenu([
    { label: t('mnChat'), items: chat },
    { label: t('mnFile'), items: file },
    { label: t('mnView'), items: view },
  ]);
}
