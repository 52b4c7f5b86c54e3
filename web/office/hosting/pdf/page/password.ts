/*
 * Runs one dialog as a question with a promised answer: its texts and field are reset, it opens,
 * and the promise settles in the close handler, whichever way the dialog was closed.
 */
import { element, name } from './elements.ts';
import { text } from './texts.ts';

/** Asks for the document's password. Null when the user gives up. */
export function askPassword(wrong: boolean): Promise<string | null> {
  const dialog = element<HTMLDialogElement>('#password');
  const field = element<HTMLInputElement>('input', dialog);
  const cancel = element('[value="cancel"]', dialog);
  element('h2', dialog).textContent = text('Password required');
  element('p', dialog).textContent = wrong
    ? text('Wrong password. Try again.')
    : text('This PDF is encrypted. Enter its password to open it.');
  element('p', dialog).classList.toggle('wrong', wrong);
  name(field, 'Password');
  cancel.textContent = text('Cancel');
  element('[type="submit"]', dialog).textContent = text('Open');
  field.value = '';
  // Escape closes a dialog without setting a return value, so this default makes that count as
  // giving up.
  dialog.returnValue = 'cancel';
  dialog.showModal();
  field.focus({ preventScroll: true });

  return new Promise((resolve) => {
    cancel.onclick = () => dialog.close('cancel');
    element('form', dialog).onsubmit = () => {
      dialog.returnValue = 'open';
    };
    dialog.onclose = () => {
      const given = dialog.returnValue === 'cancel' ? null : field.value;
      // Emptied as soon as it is read, so that the password doesn't stay in the field.
      field.value = '';
      resolve(given);
    };
  });
}
