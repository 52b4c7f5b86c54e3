/*
 * Registers the commands that set and remove links on cells. A link covers a range and is kept in
 * a list on the sheet, apart from the cell's text and font, so both commands update the list and
 * the cells together in one edit. The list is replaced through the history, never altered in
 * place. The link under the active cell is the one offered for editing.
 */
import { h } from '../../suite/core/dom.ts';
import { linkAddress } from '../../suite/core/link-address.ts';
import { editedFrom } from '../../suite/source/origins.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { field } from '../../suite/ui/fields.ts';
import { Cell } from '../model/cell.ts';
import { formatCells } from '../model/format-cells.ts';
import { contains, intersection } from '../model/ranges.ts';
import type { Link } from '../model/rules.ts';
import { shownText } from '../model/shown-text.ts';
import type { Workspace } from '../workspace.ts';

export function addLinkCommands(workspace: Workspace): void {
  const { mayEditCells } = workspace;
  // The first link in the list wins if several cover the active cell.
  const here = (): Link | undefined => {
    const { sheet, selection } = workspace;
    return sheet.links.find(({ range }) => contains(range, selection.r, selection.c));
  };
  cmd('hyperlink', {
    label: '&Link...',
    icon: 'link',
    key: 'Ctrl+K',
    enabled: mayEditCells,
    run: async () => {
      const { sheet, selection, wb } = workspace;
      const { r, c } = selection;
      // Both checks come before the dialog, so nobody fills it in only to be refused.
      if (workspace.isForbidden('insertHyperlinks') || !workspace.mayChange()) return;
      const old = here();
      const input = (value = '') => {
        const element = h('input', { type: 'text', class: 'wide', translate: 'no' });
        element.value = value;
        return element;
      };
      const before = shownText(sheet, r, c);
      // A place inside the workbook is shown with a leading #, which is also how it is told from
      // an outside address when read back.
      const [text, address, tip] = [input(before), input(old?.url ?? (old?.place && `#${old.place}`)), input(old?.tip)];
      const pressed = await dialog({
        title: 'Link',
        width: 440,
        body: h(
          'div',
          null,
          field('&Text to display:', text),
          field('&Address:', address),
          h('p', { class: 'tp-note' }, 'A place in this workbook is written as #Sheet1!A1.'),
          field('&Tip:', tip),
        ),
        focus: address,
        buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
      }).done;
      const typed = address.value.trim();
      // An emptied address counts as giving up and does not remove the link.
      if (pressed !== 0 || !typed) return;
      // Editing keeps the link's whole range, even if only one of its cells is active; a new link
      // covers the active cell alone.
      const range = old?.range ?? { r1: r, c1: c, r2: r, c2: c };
      const link: Link = {
        range,
        ...(typed.startsWith('#') ? { place: typed.slice(1) } : { url: linkAddress(typed) }),
        ...(tip.value && { tip: tip.value }),
      };
      workspace.edit('Link', () => {
        const others = sheet.links.filter((one) => one !== old);
        wb.history.set(sheet, 'links', [...others, old ? editedFrom(link, old) : link]);
        const shown = text.value || typed;
        // The cell is written only if its text was changed or it was empty, so a number or formula
        // whose shown text was left alone survives. The address serves as text when none is given.
        if (shown !== before || before === '') sheet.put(r, c, new Cell(shown, sheet.styleNumber(r, c)));
        // Only a new link gets the link font; an edited one keeps the look its cells have by now.
        if (!old) formatCells(sheet, [range], { font: { u: 'single', color: { theme: 10 } } });
      });
    },
  });
  cmd('removeLinks', {
    label: 'Re&move Links',
    enabled: () => mayEditCells() && workspace.sheet.links.length > 0,
    run: () => {
      const { sheet, selection, wb } = workspace;
      if (workspace.isForbidden('insertHyperlinks')) return;
      // A link is removed whole as soon as the selection touches any of its cells.
      const gone = sheet.links.filter(({ range }) => selection.ranges.some((one) => intersection(one, range)));
      // Leaving here avoids an edit that changes nothing.
      if (gone.length === 0) return;
      workspace.edit('Remove Links', () => {
        const left = sheet.links.filter((link) => !gone.includes(link));
        wb.history.set(sheet, 'links', left);
        const ranges = gone.map(({ range }) => range);
        // Takes back the underline and color over the full range of each removed link, including
        // cells outside the selection.
        formatCells(sheet, ranges, { font: { u: undefined, color: { theme: 1 } } });
      });
    },
  });
}
