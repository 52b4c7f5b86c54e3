import { clamp } from '../../../../src/common/clamp.ts';
import { h } from '../../suite/core/dom.ts';
import { t } from '../../suite/page/i18n.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field } from '../../suite/ui/fields.ts';
import { prompt } from '../../suite/ui/prompts.ts';
import type { Finder } from '../slide/finder.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';

/** The page's own search. An embedding page puts its find bar in the place of these commands. */
export function addFindCommands(finder: Finder, editor: SlideEditor): void {
  cmd('find', { label: '&Find...', icon: 'find', key: 'Ctrl+F', run: () => openSearch(finder, false) });
  cmd('replace', { label: 'R&eplace...', icon: 'replace', key: 'Ctrl+H', run: () => openSearch(finder, true) });
  cmd('goTo', {
    label: '&Go to Slide...',
    key: 'Ctrl+G',
    run: async () => {
      const number = Number.parseInt((await prompt('Slide number:', String(editor.idx + 1), 'Go to Slide')) ?? '', 10);
      if (number) editor.goto(clamp(number, 1, Number.MAX_SAFE_INTEGER) - 1);
    },
  });
}

function openSearch(finder: Finder, replaces: boolean): void {
  const what = h('input', { type: 'text', class: 'wide' });
  const by = h('input', { type: 'text', class: 'wide' });
  const matchCase = check('Match &case', false);
  const whole = check('Find whole words &only', false);
  const status = h('p', { role: 'status', class: 'tp-note' });
  const search = () =>
    finder.prepareFind({
      what: what.value,
      with: by.value,
      matchCase: matchCase.input.checked,
      whole: whole.input.checked,
    });
  /** Keeps the dialog open, and says how it went. */
  const run = (work: () => string) => () => {
    status.textContent = what.value ? work() : t('Enter a text to search for.');
    return false;
  };
  const found = (isFound: boolean) => (isFound ? '' : t('Not found.'));
  const body = h(
    'div',
    null,
    field('Fi&nd what:', what),
    replaces && field('Replace &with:', by),
    matchCase,
    whole,
    status,
  );
  dialog({
    title: replaces ? 'Replace' : 'Find',
    modeless: true,
    body,
    buttons: [
      { label: '&Find Next', primary: true, onClick: run(() => found(finder.findNext(search()))) },
      ...(replaces
        ? [
            { label: '&Replace', onClick: run(() => found(finder.findReplaceOne(search()))) },
            { label: 'Replace &All', onClick: run(() => t('{0} replaced.', finder.findReplaceAll(search()))) },
          ]
        : []),
      { label: 'Close', cancel: true },
    ],
  });
}
