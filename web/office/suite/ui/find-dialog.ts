import { h } from '../core/dom.ts';
import { t } from '../page/i18n.ts';
import { dialog } from './dialog.ts';
import { check, field } from './fields.ts';

export interface Search {
  what: string;
  with: string;
  matchCase: boolean;
  whole: boolean;
}

/** What an app does in its document for whoever searches it. */
export interface Finding {
  /** Selects the next match. False when there is none. */
  next: (search: Search) => boolean;
  /** Replaces the selected match, if one is, and goes on to the next. */
  replace: (search: Search) => boolean;
  /** Gives how many there were. */
  replaceAll: (search: Search) => number;
  /** Of the box that leaves out matches within longer texts. */
  wholeLabel?: string;
}

let last: Search = { what: '', with: '', matchCase: false, whole: false };

/** The page's own find and replace, which stays open beside the document and begins with what was sought last. */
export function openFind({ next, replace, replaceAll, wholeLabel }: Finding, replaces: boolean): void {
  const what = h('input', { type: 'text', class: 'wide' });
  const by = h('input', { type: 'text', class: 'wide' });
  const matchCase = check('Match &case', last.matchCase);
  const whole = check(wholeLabel ?? 'Find whole words &only', last.whole);
  const status = h('p', { role: 'status', class: 'tp-note' });
  what.value = last.what;
  by.value = last.with;

  /** Keeps the dialog open, and says how it went. */
  const run = (work: (search: Search) => string) => () => {
    last = { what: what.value, with: by.value, matchCase: matchCase.input.checked, whole: whole.input.checked };
    status.textContent = last.what ? work(last) : t('Enter a text to search for.');
    return false;
  };
  const tell = (isFound: boolean) => (isFound ? '' : t('Not found.'));
  const replaceButtons = [
    { label: '&Replace', onClick: run((search) => tell(replace(search))) },
    { label: 'Replace &All', onClick: run((search) => t('{0} replaced.', replaceAll(search))) },
  ];
  dialog({
    title: replaces ? 'Replace' : 'Find',
    modeless: true,
    focus: what,
    body: h('div', null, field('Fi&nd what:', what), replaces && field('Replace &with:', by), matchCase, whole, status),
    buttons: [
      { label: '&Find Next', primary: true, onClick: run((search) => tell(next(search))) },
      ...(replaces ? replaceButtons : []),
      { label: 'Close', cancel: true },
    ],
  });
}
