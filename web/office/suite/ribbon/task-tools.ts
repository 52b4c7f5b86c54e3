import type { RibbonContext, RibbonItem, RibbonSpec, RibbonTaskLink } from '../contract.ts';
import { bus } from '../core/bus.ts';
import { h } from '../core/dom.ts';
import { type DefaultIcons, ribbonControl } from './controls.ts';

/** Below this the task pane lies over the document, and is not to open by itself. */
const ROOM_FOR_PANES = 820;

/** The tools of a contextual set, group by group, as the content of a task pane. */
export function toolsPanel(set: RibbonContext, icons: DefaultIcons): HTMLElement {
  const toolOf = (item: RibbonItem) => {
    const keepsSize = typeof item === 'object' && (item.row || item.size === 'small');
    return ribbonControl(typeof item === 'object' && !keepsSize ? { ...item, size: 'medium' } : item, icons);
  };
  const sections = set.tabs
    .flatMap(({ groups }) => groups)
    .map(({ label, items, launcher }) => {
      const tools = items.filter((item) => item !== '|').map(toolOf);
      if (launcher) tools.push(toolOf(launcher));
      return h('div', { class: 'tp-sec' }, h('div', { class: 'tp-h' }, label), h('div', { class: 'tp-tools' }, tools));
    });
  return h('div', { class: 'tp-tools-panel' }, sections);
}

/** Shows the pane of what is selected, and goes back to the one before when nothing calls for it any more. */
export function followSelection(spec: RibbonSpec, { task, sets, on, close }: RibbonTaskLink): void {
  if (!task) return;
  const followed = new Map<RibbonContext, string>();
  for (const set of spec.contextual ?? []) {
    const pane = sets[set.id];
    if (pane === undefined) continue;
    const id = pane === true ? `tools-${set.id}` : pane;
    followed.set(set, id);
    if (pane !== true) continue;
    const render = (el: HTMLElement) => el.replaceChildren(toolsPanel(set, spec.icons ?? {}));
    task.register({ id, title: set.set, hidden: true, render });
  }
  const isFollowed = (id: string | null | undefined) => [...followed.values()].includes(id ?? '');
  let wanted: string | undefined;
  let before: { id: string | null | undefined; hidden: boolean } | null = null;

  function act(): void {
    if (!task || (on && !on()) || !task.el || task.el.hidden || innerWidth < ROOM_FOR_PANES) return;
    if (wanted !== undefined) {
      if (task.current === wanted) return;
      if (!isFollowed(task.current)) before = { id: task.current, hidden: false };
      task.show(wanted);
    } else if (before && isFollowed(task.current)) {
      if (before.hidden && close) close();
      else if (before.id && task.registry[before.id] && !isFollowed(before.id)) task.show(before.id);
    }
  }

  bus.on('ui-refresh', () => {
    const next = [...followed].find(([set]) => set.when())?.[1];
    if (next !== wanted) {
      wanted = next;
      act();
    }
    if (wanted === undefined) before = { id: task.current, hidden: Boolean(task.el.hidden) };
  });
}
