import type { CommandMatch } from '../contract.ts';
import { $, h } from '../core/dom.ts';
import { icons } from '../icons/icons.ts';
import { cmds, exec } from '../ui/commands.ts';
import { hooks } from '../ui/hooks.ts';
import { keyText } from '../ui/labels.ts';

/** A command with its key and its place, which a click runs. */
export function commandRow({ id = '', label, where, enabled }: CommandMatch): HTMLElement {
  const { icon, key } = cmds[id] ?? {};
  // A page in a frame may show none of its bars.
  const place = $('.cmdbars')?.checkVisibility() ? where : '';
  const run = () => {
    hooks.refocus();
    exec(id);
  };
  return h(
    'button',
    { type: 'button', class: 'help-command', translate: 'no', disabled: !enabled, onclick: run },
    h('span', { class: 'm-ico', html: icon ? icons.get(icon) : '' }),
    h('span', { translate: 'no' }, label, place && h('span', { class: 'cs-where', translate: 'no' }, place)),
    h('span', { class: 'm-key', translate: 'no' }, keyText(key)),
  );
}
