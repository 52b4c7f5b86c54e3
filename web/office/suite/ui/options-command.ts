import type { ProofingOptions } from '../contract.ts';
import { h } from '../core/dom.ts';
import { proofingOptions } from '../proofing/proofing-commands.ts';
import { cmd } from './commands.ts';
import { dialog } from './dialog.ts';
import { check, group } from './fields.ts';
import { lookField } from './look-field.ts';

/** The look and the language of the office pages, and what their spell checker lets pass. */
export function addOptionsCommand(opts: ProofingOptions): void {
  cmd('options', {
    label: '&Options...',
    icon: 'options',
    // In a frame, the page around it gives the look and the language, and has the marks.
    enabled: () => window.parent === window,
    run: () => {
      const looks = lookField();
      const marks = check('Check spelling as you &type', opts.spell);
      const numbers = check('Ignore words with &numbers', opts.ignoreNum ?? true);
      const capitals = check('Ignore words in &UPPERCASE', opts.ignoreUpper ?? true);
      const apply = () => {
        looks.apply();
        proofingOptions.save(opts, {
          spell: marks.input.checked,
          ignoreNum: numbers.input.checked,
          ignoreUpper: capitals.input.checked,
        });
      };
      dialog({
        title: 'Options',
        body: h('div', null, looks.el, group('Spelling', marks, numbers, capitals)),
        buttons: [
          { label: 'OK', primary: true, onClick: apply },
          { label: 'Cancel', cancel: true },
        ],
      });
    },
  });
}
