/*
 * Shows the table of corrections in a dialog, to search, extend and shorten. Both inputs call
 * show, which filters the list by the typed text and decides which buttons can be pressed; the
 * buttons change the table through autocorrect and then call show again, which reads the table
 * anew.
 */
import { h } from '../core/dom.ts';
import { dialog } from '../ui/dialog.ts';
import { button, check, field } from '../ui/fields.ts';
import { autocorrect } from './autocorrect.ts';

/** What is put right while one types: whether, and what. */
export function openAutocorrect(): void {
  const on = check('&Replace text as you type', autocorrect.isOn, (isOn) => autocorrect.turn(isOn));
  const typed = h('input', { type: 'text', class: 'wide', spellcheck: 'false' });
  const meant = h('input', { type: 'text', class: 'wide', spellcheck: 'false' });
  const list = h('select', { size: 9, class: 'wide', translate: 'no', 'aria-label': 'Replacements' });

  /** The entries that begin as what was typed, so that the long list needs no scrolling. */
  function show(): void {
    const wanted = typed.value.toLowerCase();
    const rows = [...autocorrect.list()].filter(([key]) => key.toLowerCase().startsWith(wanted));
    list.replaceChildren(
      ...rows
        .sort(([a], [b]) => a.localeCompare(b, 'en'))
        .map(([key, text]) => h('option', { translate: 'no', value: key }, `${key}\u2003${text}`)),
    );
    // Selects the entry whose key is exactly what was typed; where there is none, nothing stays
    // selected.
    list.value = typed.value;
    add.disabled =
      typed.value.trim() === '' || meant.value === '' || autocorrect.list().get(typed.value) === meant.value;
    remove.disabled = !autocorrect.list().has(typed.value);
  }

  const add = button('&Add', () => {
    autocorrect.add(typed.value.trim(), meant.value);
    show();
  });
  const remove = button('&Delete', () => {
    autocorrect.remove(typed.value);
    show();
  });
  // Sets the fields and buttons itself instead of calling show, which would cut the list down to
  // the entries that begin like the chosen one.
  list.addEventListener('change', () => {
    const key = list.value;
    meant.value = autocorrect.list().get(key) ?? '';
    typed.value = key;
    add.disabled = true;
    remove.disabled = false;
  });
  typed.addEventListener('input', show);
  meant.addEventListener('input', show);
  // Can't come earlier: show uses add and remove, which have no value until their own lines have
  // run.
  show();
  dialog({
    title: 'AutoCorrect',
    width: 440,
    body: h(
      'div',
      null,
      on,
      field('Re&place:', typed),
      field('&With:', meant),
      list,
      h('div', { class: 'spell-row' }, add, remove),
    ),
    focus: typed,
    buttons: [{ label: 'Close', cancel: true }],
  });
}
