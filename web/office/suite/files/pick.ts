import { h } from '../core/dom.ts';

/** Lets the user choose files. Gives none when the chooser is closed without a choice. */
export function pickFiles(accept = '', multiple = false): Promise<File[]> {
  return new Promise((resolve) => {
    const input = h('input', { type: 'file', accept, multiple, style: { position: 'fixed', left: '-9999px' } });
    const finish = () => {
      resolve([...(input.files ?? [])]);
      input.remove();
    };
    // A phone may take seconds to hand over a photo, so only the browser can tell that none will come.
    input.addEventListener('change', finish);
    input.addEventListener('cancel', finish);
    document.body.append(input);
    input.click();
  });
}
