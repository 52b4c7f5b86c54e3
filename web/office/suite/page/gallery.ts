/*
 * Shows a dialog of template cards for one app and acts on the card that is clicked. The list
 * comes from the shipped templates, or is a single Blank card when none could be loaded. A choice
 * opens a new window in a desktop program and goes to `onPick` in a browser. The promise settles
 * once the dialog is set up, without waiting for a choice.
 */
import type { AppId, TemplateEntry } from '../contract.ts';
import { h } from '../core/dom.ts';
import { dialog } from '../ui/dialog.ts';
import { appUrl, baseUrl } from './apps.ts';
import { shippedTemplates } from './attach.ts';
import { report } from './attached.ts';
import { host } from './host.ts';
import { N } from './i18n.ts';

const TITLES: Record<AppId, string> = {
  wrennal: N('New Document'),
  corvel: N('New Spreadsheet'),
  dovrin: N('New Presentation'),
};

/** Lets the user begin with a template or a blank document. `onPick` gets the template's id. */
export async function newDialog(app: AppId, onPick: (template: string) => void): Promise<void> {
  // In a desktop program, the id `letter` leads to `?template=letter`; a blank document gets a
  // bare `?new`, as `appUrl` writes true values without one.
  const choose = (id: string) => {
    if (host.desktop) host.newWindow(appUrl(app, id ? { template: id } : { new: true })).catch(report);
    else onPick(id);
  };
  const found = await shippedTemplates(app);
  const list: TemplateEntry[] = found.length > 0 ? found : [{ id: '', name: N('Blank'), img: null }];
  const cards = list.map(({ id, name, img }) => {
    const picture = img ? h('img', { src: baseUrl() + img, alt: '' }) : null;
    const card = h('button', { type: 'button', class: 'mo-tpl', title: name, 'aria-label': name });
    card.append(h('span', { class: 'mo-tpl-pic' }, picture), h('span', { class: 'mo-tpl-name' }, name));
    card.addEventListener('click', () => {
      // `gallery` is declared further down, which works because this handler runs only after a
      // click.
      gallery.close(-1);
      choose(id);
    });
    return card;
  });
  const gallery = dialog({
    title: TITLES[app],
    width: 700,
    body: h(
      'div',
      null,
      h('p', { class: 'mo-gal-note' }, 'Choose Blank or a template:'),
      h('div', { class: 'mo-gal' }, cards),
    ),
    buttons: [{ label: 'Cancel', cancel: true }],
    focus: cards[0],
  });
}
