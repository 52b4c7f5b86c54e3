/*
 * Lets the user define, edit and delete names, and checks a name before it is accepted. The
 * manager and the define command both lead to editName, which repeats its dialog until the entries
 * are valid or the user gives up, and then stores them through setName. Formula text is shifted
 * between the active cell, where the user reads it, and the first cell, from which it is stored. A
 * rename also rewrites what refers to the old name.
 */
import { h } from '../../suite/core/dom.ts';
import { editedFrom } from '../../suite/source/origins.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { field, select } from '../../suite/ui/fields.ts';
import { msg } from '../../suite/ui/message.ts';
import { absoluteName } from '../formula/absolute-name.ts';
import { parseFormula } from '../formula/parser.ts';
import { storedText } from '../formula/stored-text.ts';
import { parseRange } from '../model/ranges.ts';
import type { DefinedName, Workbook } from '../model/workbook.ts';
import { References } from '../structure/references.ts';
import { followRules } from '../structure/sheets.ts';
import type { Workspace } from '../workspace.ts';

/** Why something can't be called that, in words for the user; null when it can. */
export function faultInName({ names, sheets }: Workbook, name: string, own = ''): string | null {
  if (!/^[\p{L}_\\][\p{L}\p{N}_.\\]*$/u.test(name) || name.length > 255)
    return 'A name begins with a letter and has letters, digits, points and underscores only.';
  // Rejects A1 and B2:C3 as ranges, and also R, C, RC and r2c3 in either case.
  if (parseRange(name) || /^(?:r|c|r\d*c\d*)$/i.test(name)) return 'A name cannot look like a cell.';
  // Case is ignored, and the entry's own name is exempt, so it can be kept or changed only in
  // case.
  const same = (other: string) =>
    other.toLowerCase() === name.toLowerCase() && other.toLowerCase() !== own.toLowerCase();
  // Names of every scope and the tables of all sheets share one set, so a name used on one sheet
  // is taken for the others too.
  const isTaken =
    names.some((entry) => same(entry.name)) || sheets.some(({ tables }) => tables.some((one) => same(one.name)));
  return isTaken ? 'That name is taken.' : null;
}

export function addNameCommands(workspace: Workspace): void {
  const { mayEditCells } = workspace;

  cmd('defineName', {
    label: '&Define Name...',
    enabled: mayEditCells,
    run: () => editName(workspace, null),
  });
  cmd('nameManager', {
    label: '&Name Manager...',
    key: 'Ctrl+F3',
    run: () => manageNames(workspace),
  });
}

/**
 * Names left out of the manager still count as taken in faultInName.
 */
const isShown = ({ name, hidden }: DefinedName) => !hidden && !name.startsWith('_xlnm.');

async function manageNames(workspace: Workspace): Promise<void> {
  // The list is built anew for each round, so it shows what the last action changed. Closing the
  // dialog ends the loop.
  for (;;) {
    const { wb } = workspace;
    const names = wb.names.filter(isShown);
    const list = h('select', { size: 10, class: 'wide name-list', 'aria-label': 'Names', translate: 'no' });
    for (const [i, { name, text, sheet }] of names.entries()) {
      list.append(h('option', { value: i, translate: 'no' }, `${name}${sheet ? ` (${sheet.name})` : ''}  =${text}`));
    }
    if (names.length > 0) list.selectedIndex = 0;
    const pressed = await dialog({
      title: 'Name Manager',
      width: 520,
      body: names.length > 0 ? list : h('p', null, 'No names have been defined.'),
      buttons: [{ label: '&New...' }, { label: '&Edit...' }, { label: '&Delete' }, { label: 'Close', primary: true }],
    }).done;
    // Without names the index picks nothing, so Edit and Delete just bring the dialog back.
    const chosen = names[list.selectedIndex];
    if (pressed === 0) await editName(workspace, null);
    else if (pressed === 1 && chosen) await editName(workspace, chosen);
    else if (pressed === 2 && chosen) {
      // The entry is left out by identity, so another of the same name in a different scope stays.
      workspace.edit('Delete Name', () => {
        wb.history.set(
          wb,
          'names',
          wb.names.filter((one) => one !== chosen),
        );
        wb.history.touchStructure();
      });
    } else if (pressed !== 1 && pressed !== 2) return;
  }
}

/**
 * Without an old entry this defines a new name, starting from the first selected range.
 */
async function editName(workspace: Workspace, old: DefinedName | null): Promise<void> {
  const { wb, sheet, selection } = workspace;
  const [range] = selection.ranges;
  const name = h('input', { type: 'text', class: 'wide' });
  const text = h('input', { type: 'text', class: 'wide' });
  const comment = h('input', { type: 'text', class: 'wide' });
  name.value = old?.name ?? '';
  const { r, c } = selection;
  // What is relative counts from the active cell here, and from the first one in files.
  const shown = old && storedText({ text: old.text, r: 0, c: 0 }, r, c);
  // The equals sign is for display only and is taken off again before the text is checked.
  text.value = `=${shown ?? (range ? absoluteName(sheet, range) : '')}`;
  comment.value = old?.comment ?? '';
  const scopes = wb.sheets.map((one, i): [number, string] => [i, one.name]);
  // -1 stands for the whole workbook. No sheet has that index, so the lookup after OK finds no
  // owner and the record gets no sheet.
  const scope = select([[-1, 'Workbook'], ...scopes], old?.sheet ? wb.sheets.indexOf(old.sheet) : -1);
  // The fields are made once outside the loop, so a refused entry keeps what was typed.
  for (;;) {
    const pressed = await dialog({
      title: old ? 'Edit Name' : 'Define Name',
      width: 420,
      body: h(
        'div',
        null,
        field('&Name:', name),
        field('&Scope:', scope),
        field('&Refers to:', text),
        field('&Comment:', comment),
      ),
      focus: name,
      buttons: [{ label: 'OK', primary: true }, { label: 'Cancel' }],
    }).done;
    if (pressed !== 0) return;
    const value = text.value.trim().replace(/^=/, '');
    // The formula is checked only once the name has passed, so one message appears at a time.
    const fault = faultInName(wb, name.value, old?.name) ?? faultInText(value);
    if (fault) {
      await msg(fault, { icon: 'warn' });
      continue;
    }
    const owner = wb.sheets[Number(scope.value)];
    // The text is shifted back from the active cell to the first one. With B3 active, a relative
    // C3 is one column to the right in the same row and is stored as B1.
    const record: DefinedName = {
      name: name.value,
      text: storedText({ text: value, r, c }, 0, 0),
      ...(owner && { sheet: owner }),
      ...(comment.value && { comment: comment.value }),
    };
    workspace.edit(old ? 'Edit Name' : 'Define Name', () => setName(wb, old, record));
    return;
  }
}

/**
 * The parser is run only to see whether it throws; its result is dropped.
 */
function faultInText(text: string): string | null {
  try {
    parseFormula(text);
    return null;
  } catch {
    return 'The text you entered is not a valid reference or formula.';
  }
}

/** Puts a name in the place of an old one, as part of a step. Whatever used that one uses the new one. */
export function setName(wb: Workbook, old: DefinedName | null, record: DefinedName): void {
  // Has to be called inside workspace.edit, since it writes to the history without opening a step.
  const { history } = wb;
  if (old && old.name !== record.name) {
    const before = old.name.toLowerCase();
    // Matches without regard to case, and only where the reference is of the kind "name", so other
    // kinds spelled alike are left as they are.
    const references = new References(wb, {
      name: (one, kind) => (kind === 'name' && one.toLowerCase() === before ? record.name : one),
    });
    // References are followed before the list is replaced, while the entry still stands under its
    // old name.
    references.follow();
    followRules(wb, references);
  }
  // Looked up by name and scope, not by identity, so the entry is found even if the renaming has
  // put another object in its place.
  const at = old ? wb.names.findIndex((one) => one.name === old.name && one.sheet === old.sheet) : -1;
  // `with` returns a copy, so the entry keeps its position and the old list is not altered. A new
  // name goes to the end.
  const names = at >= 0 ? wb.names.with(at, editedFrom(record, wb.names[at] ?? record)) : [...wb.names, record];
  history.set(wb, 'names', names);
  history.touchStructure();
}
