/*
 * Protects and unprotects the sheet, and sets the two cell styles that go with protection, locked
 * and hidden. One command works in both directions: it removes the protection if there is one and
 * otherwise asks what to allow. The result is kept in sheet.protection as a set of allowed actions
 * and a password hash or null, and is changed through the history so that it can be undone.
 */
import { h } from '../../suite/core/dom.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field, group } from '../../suite/ui/fields.ts';
import { msg } from '../../suite/ui/message.ts';
import { formatCells } from '../model/format-cells.ts';
import { hashPassword, isPassword } from '../model/password.ts';
import type { ProtectedAction } from '../model/workbook.ts';
import type { Workspace } from '../workspace.ts';
import { choices } from './choices.ts';

/**
 * The check boxes of the dialog appear in this order. The action is what gets stored, the label is
 * only shown.
 */
const ACTIONS: readonly (readonly [action: ProtectedAction, label: string])[] = [
  ['selectLockedCells', 'Select locked cells'],
  ['selectUnlockedCells', 'Select unlocked cells'],
  ['formatCells', 'Format cells'],
  ['formatColumns', 'Format columns'],
  ['formatRows', 'Format rows'],
  ['insertColumns', 'Insert columns'],
  ['insertRows', 'Insert rows'],
  ['insertHyperlinks', 'Insert links'],
  ['deleteColumns', 'Delete columns'],
  ['deleteRows', 'Delete rows'],
  ['sort', 'Sort'],
  ['autoFilter', 'Use filters'],
  ['objects', 'Edit objects'],
];

export function addProtectionCommands(workspace: Workspace): void {
  const { mayEditCells } = workspace;
  // Makes a new input on each call, as the dialog for protecting needs two of them. The
  // autocomplete value asks the browser not to fill in a stored password.
  const secret = () => h('input', { type: 'password', class: 'wide', autocomplete: 'new-password' });

  cmd('protectSheet', {
    label: '&Protect Sheet...',
    icon: 'lock',
    enabled: mayEditCells,
    checked: () => workspace.sheet.protection !== null,
    run: async () => {
      const { sheet, wb } = workspace;
      const { protection } = sheet;
      if (protection) {
        // Protection without a password is lifted at once, without a dialog.
        if (protection.password) {
          const input = secret();
          const pressed = await dialog({
            title: 'Unprotect Sheet',
            width: 320,
            body: field('&Password:', input),
            buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
          }).done;
          if (pressed !== 0) return;
          // A wrong password ends the command with the protection in place; to try again, the user
          // has to start it anew.
          if (!isPassword(input.value, protection.password)) {
            await msg('The password is incorrect.', { icon: 'warn' });
            return;
          }
        }
        workspace.edit('Unprotect Sheet', () => wb.history.set(sheet, 'protection', null));
        return;
      }
      const [first, again] = [secret(), secret()];
      // Only the two actions that begin with "select" are ticked at first, so by default people
      // can move around the sheet but not change it.
      const boxes = ACTIONS.map(([action, label]) => ({ action, box: check(label, action.startsWith('select')) }));
      const pressed = await dialog({
        title: 'Protect Sheet',
        width: 360,
        body: h(
          'div',
          null,
          field('&Password (optional):', first),
          field('&Repeat password:', again),
          group('Everybody may:', choices(boxes.map(({ box }) => box))),
        ),
        buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
      }).done;
      if (pressed !== 0) return;
      // Checked before anything is stored, since a mistyped password could not be read back from
      // its hash.
      if (first.value !== again.value) {
        await msg('The passwords are not the same.', { icon: 'warn' });
        return;
      }
      const allowed = new Set(boxes.flatMap(({ action, box }) => (box.input.checked ? [action] : [])));
      // Only the hash is kept. Without a password it is null, which is what lets the branch above
      // unprotect without asking.
      const password = first.value ? hashPassword(first.value) : null;
      workspace.edit('Protect Sheet', () => wb.history.set(sheet, 'protection', { allowed, password }));
    },
  });

  // The style of the active cell stands for the whole selection, both for the check mark and for
  // the direction of the toggle.
  const styleHere = () => workspace.sheet.styleOf(workspace.selection.r, workspace.selection.c);
  const toggle = (id: string, label: string, key: 'locked' | 'hidden') =>
    cmd(id, {
      label,
      enabled: mayEditCells,
      checked: () => styleHere()[key],
      run: () => {
        const { sheet, selection } = workspace;
        if (workspace.isForbidden('formatCells')) return;
        // All ranges get the opposite of the active cell's value instead of each cell being
        // flipped. If the active cell is locked and others are not, the whole selection ends up
        // unlocked.
        workspace.edit(label, () => formatCells(sheet, selection.ranges, { [key]: !styleHere()[key] }));
      },
    });
  toggle('lockCells', '&Lock Cells', 'locked');
  toggle('hideFormulas', '&Hide Formulas', 'hidden');
}
