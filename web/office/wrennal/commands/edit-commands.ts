/*
 * Registers the editing commands (history, clipboard, delete, select all) and the search and go-to
 * commands. The `enabled` tests read the editor live, and `run` passes the work to the history,
 * clipboard, typing, object or finder object given in. Search goes through a small adapter that
 * turns the dialog's field names into the finder's.
 */
import { clamp } from '../../../../src/common/clamp.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { type Finding, openFind, type Search } from '../../suite/ui/find-dialog.ts';
import { prompt } from '../../suite/ui/prompts.ts';
import type { TextClipboard } from '../edit/clipboard.ts';
import type { Editor } from '../edit/editor.ts';
import type { Finder } from '../edit/finder.ts';
import { wholeText } from '../edit/moves.ts';
import type { ObjectLayer } from '../edit/objects.ts';
import type { Typing } from '../edit/typing.ts';
import type { WordApp } from '../word-app.ts';

export function addEditCommands(editor: Editor, typing: Typing, clipboard: TextClipboard, objects: ObjectLayer): void {
  const { file } = editor;
  const mayEdit = () => !editor.readOnly && editor.selection !== null;
  const hasText = () => !editor.collapsed() || objects.selected !== undefined;

  for (const [id, label, icon, key] of [
    ['undo', '&Undo', 'undo', 'Ctrl+Z'],
    ['redo', '&Redo', 'redo', 'Ctrl+Y'],
  ] as const) {
    cmd(id, {
      label,
      icon,
      key,
      // `undoLabel` and `redoLabel` are undefined when there is no step to take in that direction.
      enabled: () => !editor.readOnly && file.history[`${id}Label`] !== undefined,
      run: () => {
        file.history[id]();
        editor.show({ focus: true });
        editor.reveal();
      },
    });
  }
  // The browser's own event carries the data, so the commands raise it.
  const raise = (type: 'cut' | 'copy') => () => {
    // The focus has to be back in the document first, because `execCommand` acts on the focused
    // selection.
    editor.show({ focus: true });
    return document.execCommand(type);
  };
  cmd('cut', { label: 'Cu&t', icon: 'cut', key: 'Ctrl+X', enabled: () => mayEdit() && hasText(), run: raise('cut') });
  // No `mayEdit` here: copying stays possible in a read-only document.
  cmd('copy', { label: '&Copy', icon: 'copy', key: 'Ctrl+C', enabled: hasText, run: raise('copy') });
  cmd('paste', { label: '&Paste', icon: 'paste', key: 'Ctrl+V', enabled: mayEdit, run: () => clipboard.paste() });
  cmd('pastePlain', {
    label: 'Paste as Te&xt',
    keys: 'unformatted',
    enabled: mayEdit,
    run: () => clipboard.paste({ plain: true }),
  });
  cmd('delete', {
    label: 'De&lete',
    icon: 'delete',
    key: 'Del',
    enabled: mayEdit,
    // A selected object is removed whole; the text is touched only when there is none.
    run: () => (objects.selected ? objects.remove() : typing.delete(1)),
  });
  cmd('selectAll', {
    label: 'Select A&ll',
    icon: 'selectAll',
    key: 'Ctrl+A',
    run: () => {
      // Starts from the caret's paragraph, or from the first place when nothing is selected; a
      // document with no place is left as it is.
      const first = editor.selection?.f.key ?? editor.firstPlace()?.key;
      if (first !== undefined) editor.select(wholeText(editor.doc, first));
    },
  });
}

/** The page's own search. An embedding page puts its find bar in the place of these commands. */
export function addFindCommands(app: WordApp, editor: Editor, finder: Finder): void {
  const finding = findingIn(app, finder);
  cmd('find', { label: '&Find...', icon: 'find', key: 'Ctrl+F', run: () => openFind(finding, false) });
  cmd('replace', { label: 'R&eplace...', icon: 'replace', key: 'Ctrl+H', run: () => openFind(finding, true) });
  cmd('goTo', {
    label: '&Go to Page...',
    key: 'Ctrl+G',
    run: async () => {
      const { view } = editor;
      const text = await prompt('Page number:', String(view.pageInView() + 1), 'Go to Page');
      const number = Number.parseInt(text ?? '', 10);
      // Pages count from 1 for the user and from 0 in the view: "7" shows index 6, and "-3" is
      // raised to page 1. No answer, a word or 0 is falsy here and does nothing.
      if (number) view.showPage(clamp(number, 1, Infinity) - 1);
    },
  });
}

/** Searches the text from the caret on. */
function findingIn(app: WordApp, finder: Finder): Finding {
  const go =
    (find: typeof finder.next) =>
    ({ what: text, with: replace, matchCase, whole: wholeWord }: Search) => {
      finder.wrapped = false;
      const hit = find({ text, replace, matchCase, wholeWord });
      // Leaves the focus where it is, so the search can go on from the dialog.
      if (hit) app.gotoPos(hit.a, hit.b, { focus: false });
      return hit !== null;
    };
  return {
    next: go(finder.next),
    replace: go(finder.replaceOne),
    replaceAll: ({ what: text, with: replace, matchCase, whole: wholeWord }) =>
      finder.replaceAll({ text, replace, matchCase, wholeWord }),
  };
}
