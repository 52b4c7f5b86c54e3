/*
 * Asks the user before a save that would lose something. The losses are grouped by what is lost,
 * each group with the places it touches, and the button that closes the dialog decides what the
 * caller gets.
 */
import { h } from '../core/dom.ts';
import { type LossDocument, type LossEntry, noticeLosses } from '../package/losses.ts';
import { t } from '../page/i18n.ts';
import { dialog } from './dialog.ts';

const PLACES_SHOWN = 4;

/**
 * Names each place once, up to the limit, and counts the rest: six distinct places give four names
 * and 2 more. Without places the text is empty, and the row gets no block for them.
 */
function placesOf(entries: readonly LossEntry[]): string {
  const places = [...new Set(entries.flatMap(({ place }) => place ?? []))];
  const shown = places.slice(0, PLACES_SHOWN).join(', ');
  const more = places.length - PLACES_SHOWN;
  return more > 0 ? t('{0} and {1} more', shown, more) : shown;
}

/**
 * Tells what a save can't keep. Gives the losses that the user accepts, none when there is nothing to tell, and null when
 * the user would rather not save.
 */
export async function compatibility(doc: LossDocument, losses?: readonly LossEntry[]): Promise<LossEntry[] | null> {
  const noticed = noticeLosses(doc, losses);
  if (noticed.length === 0) return [];
  const rows = [...Map.groupBy(noticed, ({ what }) => what)].map(([what, entries]) => {
    const places = placesOf(entries);
    return h('li', null, what, places && h('div', { class: 'loss-places', translate: 'no' }, places));
  });
  const body = h(
    'div',
    null,
    h('p', null, "Some of this file can't be saved exactly as it was:"),
    h('ul', { class: 'loss-list', tabindex: 0 }, rows),
    h('p', null, 'Click Continue to save anyway, or Cancel to go back to your document without saving.'),
  );
  const buttons = [
    { label: '&Continue', primary: true },
    { label: 'Cancel', cancel: true },
  ];
  const result = await dialog({ title: 'Compatibility Checker', width: 540, body, buttons }).done;
  // The result is the index in `buttons`: 0 is Continue, while Cancel gives 1 and the cross null.
  // Changing their order changes what is accepted.
  return result === 0 ? noticed : null;
}
