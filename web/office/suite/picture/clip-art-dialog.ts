/*
 * Shows a dialog with a search field and a button for each picture found, then waits for it to
 * close. The chosen picture comes back as a single SVG file in an array, and any other ending
 * gives an empty array.
 */
import { h } from '../core/dom.ts';
import { type ClipArt, clipart } from '../icons/clipart.ts';
import { t } from '../page/i18n.ts';
import { dialog } from '../ui/dialog.ts';

/** Asks for one of the pictures that come with the suite. None when the user wants none. */
export async function pickClipArt(): Promise<File[]> {
  const search = h('input', { type: 'search', placeholder: t('Search'), 'aria-label': t('Search') });
  const pictures = h('div', { class: 'clip-art' });
  const choice = (item: ClipArt) => {
    const name = t(item.name);
    const button = h('button', { type: 'button', title: name, 'aria-label': name });
    button.append(h('img', { src: clipart.url(item), alt: '' }));
    // The close function is only declared further down, which works because no click can come
    // before the dialog exists.
    button.addEventListener('click', () => close(item));
    return button;
  };
  const show = () => pictures.replaceChildren(...clipart.search(search.value).map(choice));
  search.addEventListener('input', show);
  show();
  const { done, close } = dialog({
    title: 'Clip Art',
    width: 420,
    body: h('div', null, search, pictures),
    buttons: [{ label: 'Cancel', cancel: true }],
  });
  const chosen = await done;
  // Looking the result up by identity means that whatever a cancelled dialog yields matches no
  // item.
  const item = clipart.items.find((one) => one === chosen);
  return item ? [new File([item.svg], `${item.name}.svg`, { type: 'image/svg+xml' })] : [];
}
