/*
 * Small dialogs built around a single text field. Two of them ask for a text or a password and
 * share one helper, which resolves once the dialog is done; the third shows a link's address for
 * copying and returns the dialog's handle at once.
 */
import { copyText } from '../../../widgets/clipboard.ts';
import type { DialogHandle } from '../contract.ts';
import { h } from '../core/dom.ts';
import { APP_NAME } from '../core/page-identity.ts';
import { replaceable } from '../core/replaceable.ts';
import { t } from '../page/i18n.ts';
import { dialog } from './dialog.ts';
import { field } from './fields.ts';

/** A dialog around one text field. Gives its text, or null when the user gives up. */
async function askText(
  input: HTMLInputElement,
  { title, width, body }: { title: string; width?: number; body: Node },
): Promise<string | null> {
  // Stays null unless OK runs `accept`. An emptied field gives '' and not null, so callers must
  // tell the two apart.
  let text: string | null = null;
  const accept = () => {
    text = input.value;
  };
  const buttons = [{ label: 'OK', primary: true, onClick: accept }, { label: 'Cancel' }];
  await dialog({ title, width, body, focus: input, buttons }).done;
  return text;
}

export function prompt(text: string, value = '', title = APP_NAME): Promise<string | null> {
  const input = h('input', { type: 'text', id: 'prompt-in', class: 'wide' });
  input.value = value;
  return askText(input, { title, body: h('div', null, field(text, input)) });
}

/** Asked when an encrypted file is opened. */
export const password = replaceable((name: string, retry?: boolean): Promise<string | null | undefined> => {
  const input = h('input', { type: 'password', id: 'pw-in', class: 'wide', autocomplete: 'off' });
  // The notice is translated here, with the file's name filled in, which is why its paragraph is
  // marked as not to be translated.
  const notice = retry ? t('The password is incorrect. Try again.') : t("'{0}' is protected.", name);
  const body = h('div', null, h('p', { translate: 'no' }, notice), field('Enter password to open file', input));
  return askText(input, { title: 'Password', width: 340, body });
});

/** Shown instead of following a link from a document. */
export function linkDialog(url: string): DialogHandle {
  const input = h('input', {
    type: 'text',
    class: 'link-url wide',
    readonly: true,
    spellcheck: 'false',
    'aria-label': 'Address',
  });
  input.value = url;
  const status = h('div', { class: 'link-copied', role: 'status' });
  // The scheme is matched in either case, so "MAILTO:" gets the e-mail advice too.
  const isMail = /^mailto:/i.test(url);
  const advice = isMail
    ? 'To write to this address, copy it and paste it into your e-mail program.'
    : "Links in documents can lead to harmful sites. If you trust this one, copy its address and paste it into your browser's address bar.";

  // Returns false at once, before the copying has settled, to keep the dialog open; the outcome
  // appears in the status line later.
  function copy(): false {
    copyText(url).then(
      () => status.replaceChildren(t('Copied.')),
      () => {
        // The address stands selected, so that the user's own key copies it.
        input.focus();
        input.select();
        status.replaceChildren(t('The address could not be copied. Copy it with the keyboard.'));
      },
    );
    return false;
  }

  return dialog({
    title: 'Hyperlink',
    width: 440,
    body: h('div', null, h('p', null, 'This link goes to:'), input, h('p', null, advice), status),
    buttons: [{ label: '&Copy Address', primary: true, onClick: copy }, { label: 'Close' }],
    focus: input,
  });
}
