import type { ProofingOptions } from '../contract.ts';
import { store } from '../core/store.ts';
import { cmd } from '../ui/commands.ts';
import { openAutocorrect } from './autocorrect-dialog.ts';
import { checkSpelling, type Passage } from './spelling-dialog.ts';
import { spell } from './spelling.ts';

const STORED = 'proofing';

/** The user's wishes about the spell checker, kept between windows. */
export const proofingOptions = {
  /** Embedded, the page leaves the marks to the one around it. */
  load: (opts: ProofingOptions): void => {
    const isEmbedded = document.documentElement.dataset.look === 'ostrel';
    Object.assign(opts, { spell: true, ...store.get<Partial<ProofingOptions> | null>(STORED, null) });
    if (isEmbedded) opts.spell = false;
  },
  save: (opts: ProofingOptions, wishes: ProofingOptions): void => {
    Object.assign(opts, wishes);
    store.set(STORED, wishes);
    spell.refreshSoon();
  },
};

/** The spelling check and the table of corrections, for an app that says what its texts are. */
export function addProofingCommands(passages: () => readonly Passage[], mayEdit: () => boolean): void {
  cmd('spelling', {
    label: '&Spelling...',
    icon: 'spell',
    key: 'F7',
    enabled: mayEdit,
    run: () => checkSpelling(passages),
  });
  cmd('autoCorrect', { label: 'Aut&oCorrect...', keys: 'typo replace', run: openAutocorrect });
}
