/*
 * Shows the keyboard shortcuts in a dialog, grouped by the menu in which each command is found.
 * The commands come from the registry and their places from the menu bar at the time of the call,
 * so the guide follows what is registered then. Keys that belong to no command are added by hand,
 * from the app and from the list for the window.
 */
import { h } from '../core/dom.ts';
import { t } from '../page/i18n.ts';
import { menuPlaces } from '../search/places.ts';
import { cmds } from '../ui/commands.ts';
import { dialog } from '../ui/dialog.ts';
import { keyText, labelText } from '../ui/labels.ts';
import { bars } from '../ui/menu-bar.ts';
import type { AppHelp } from './topics.ts';

const OF_THE_WINDOW: AppHelp['keys'] = [
  ['Alt+Q', 'Search commands'],
  ['F10', 'Go to the menus or the ribbon'],
  ['Ctrl+F1', 'Show or hide the ribbon'],
];

const rowOf = (key: string, action: string) =>
  h('tr', null, h('th', { scope: 'row', translate: 'no' }, keyText(key)), h('td', { translate: 'no' }, action));

/** Every key that does something, by the menus that hold the commands. */
export function openKeyboardGuide(own: AppHelp['keys']): void {
  const { commands: places } = menuPlaces(bars.menus);
  const withKeys = Object.values(cmds).filter(({ key }) => key);
  // A command that stands in no menu goes under the empty title.
  const groups = Map.groupBy(withKeys, ({ id }) => places.get(id)?.[0] ?? '');
  const others = groups.get('') ?? [];
  // Taken out so that these don't get a section without a heading; they follow under “More keys”.
  groups.delete('');

  // Gives false when there are no rows, rather than a heading above an empty table.
  const section = (title: string, rows: HTMLElement[]) =>
    rows.length > 0 && [h('h3', { translate: 'no' }, title), h('table', null, h('tbody', null, rows))];
  const rowsOf = (commands: typeof withKeys) => commands.map(({ key = '', label }) => rowOf(key, labelText(label)));
  const fixed = [...own, ...OF_THE_WINDOW].map(([key, action]) => rowOf(key, t(action)));
  dialog({
    title: 'Keyboard Shortcuts',
    width: 460,
    modeless: true,
    body: h(
      'div',
      { class: 'key-guide', tabindex: 0 },
      [...groups].map(([title, commands]) => section(title, rowsOf(commands))),
      section(t('More keys'), [...rowsOf(others), ...fixed]),
    ),
    buttons: [{ label: 'Close', cancel: true }],
  });
}
