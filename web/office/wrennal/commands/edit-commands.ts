import { clamp } from '../../../../src/common/clamp.ts';
import { h } from '../../suite/core/dom.ts';
import { t } from '../../suite/page/i18n.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field } from '../../suite/ui/fields.ts';
import { prompt } from '../../suite/ui/prompts.ts';
import type { TextClipboard } from '../edit/clipboard.ts';
import type { Editor } from '../edit/editor.ts';
import type { Finder } from '../edit/finder.ts';
import { wholeText } from '../edit/moves.ts';
import type { ObjectLayer } from '../edit/objects.ts';
import type { WordApp } from '../word-app.ts';

export function addEditCommands(editor: Editor, clipboard: TextClipboard, objects: ObjectLayer): void {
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
    editor.show({ focus: true });
    return document.execCommand(type);
  };
  cmd('cut', { label: 'Cu&t', icon: 'cut', key: 'Ctrl+X', enabled: () => mayEdit() && hasText(), run: raise('cut') });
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
    run: () => (objects.selected ? objects.remove() : editor.delete(1)),
  });
  cmd('selectAll', {
    label: 'Select A&ll',
    icon: 'selectAll',
    key: 'Ctrl+A',
    run: () => {
      const first = editor.selection?.f.key ?? editor.firstPlace()?.key;
      if (first !== undefined) editor.select(wholeText(editor.doc, first));
    },
  });
}

/** The page's own search. An embedding page puts its find bar in the place of these commands. */
export function addFindCommands(app: WordApp, editor: Editor, finder: Finder): void {
  cmd('find', { label: '&Find...', icon: 'find', key: 'Ctrl+F', run: () => openSearch(app, finder, false) });
  cmd('replace', { label: 'R&eplace...', icon: 'replace', key: 'Ctrl+H', run: () => openSearch(app, finder, true) });
  cmd('goTo', {
    label: '&Go to Page...',
    key: 'Ctrl+G',
    run: async () => {
      const { view } = editor;
      const text = await prompt('Page number:', String(view.pageInView() + 1), 'Go to Page');
      const number = Number.parseInt(text ?? '', 10);
      if (number) view.showPage(clamp(number, 1, Infinity) - 1);
    },
  });
}

function openSearch(app: WordApp, finder: Finder, replaces: boolean): void {
  const what = h('input', { type: 'text', class: 'wide' });
  const by = h('input', { type: 'text', class: 'wide' });
  const matchCase = check('Match &case', false);
  const wholeWord = check('Find whole words &only', false);
  const status = h('p', { role: 'status', class: 'tp-note' });
  const query = () => ({
    text: what.value,
    replace: by.value,
    matchCase: matchCase.input.checked,
    wholeWord: wholeWord.input.checked,
    dir: 'all' as const,
    scope: 'main' as const,
  });
  /** Keeps the dialog open, and says how it went. */
  const run = (work: () => string) => () => {
    status.textContent = what.value ? work() : t('Enter a text to search for.');
    return false;
  };
  const go = (find: typeof finder.next) => () => {
    finder.wrapped = false;
    const hit = find(query());
    if (hit) app.gotoPos(hit.a, hit.b, { focus: false });
    return hit ? '' : t('Not found.');
  };
  const body = h(
    'div',
    null,
    field('Fi&nd what:', what),
    replaces && field('Replace &with:', by),
    matchCase,
    wholeWord,
    status,
  );
  dialog({
    title: replaces ? 'Replace' : 'Find',
    modeless: true,
    body,
    buttons: [
      { label: '&Find Next', primary: true, onClick: run(go(finder.next)) },
      ...(replaces
        ? [
            { label: '&Replace', onClick: run(go(finder.replaceOne)) },
            { label: 'Replace &All', onClick: run(() => t('{0} replaced.', finder.replaceAll(query()))) },
          ]
        : []),
      { label: 'Close', cancel: true },
    ],
  });
}
