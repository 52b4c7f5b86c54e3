import { cmd } from './commands.ts';
import { dialog } from './dialog.ts';
import { lookField } from './look-field.ts';

/** The look and the language of the office pages. */
export function addOptionsCommand(): void {
  cmd('options', {
    label: '&Options...',
    icon: 'options',
    run: () => {
      const { el, apply } = lookField();
      dialog({
        title: 'Options',
        body: el,
        buttons: [
          { label: 'OK', primary: true, onClick: apply },
          { label: 'Cancel', cancel: true },
        ],
      });
    },
  });
}
