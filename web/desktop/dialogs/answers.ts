// What a message dialog settles with.

import type { DialogAnswer, DialogRecord } from '../../core/records/dialog.ts';

export type MessageRecord = Exclude<DialogRecord, { type: 'pick' | 'kbdest' }>;
type ChooseRecord = Extract<DialogRecord, { type: 'choose' }>;

/**
 * Whether `checks` is there decides the shape: an empty list still gives an object, with nothing
 * checked.
 */
export function choiceAnswer({ checks }: ChooseRecord, id: string): DialogAnswer {
  return checks ? { id, checked: checks.filter(({ on }) => on).map((check) => check.id) } : id;
}

/** `texts` are those of a prompt's inputs. */
export function okAnswer(dlg: MessageRecord, texts: readonly string[]): DialogAnswer {
  switch (dlg.type) {
    case 'confirm':
      return dlg.checkLabel ? { ok: true, checked: Boolean(dlg.checkValue) } : true;
    case 'choose':
      // OK stands for the first primary button, or for 'save' when none is marked.
      return choiceAnswer(dlg, dlg.buttons.find(({ primary }) => primary)?.id ?? 'save');
    case 'prompt':
      // An empty text is still an answer here, as cancelling gives null.
      return dlg.fields?.length ? [...texts] : (texts[0] ?? '');
    case 'perm':
      return 'once';
    case 'alert':
      return undefined;
  }
}

export function cancelAnswer(dlg: MessageRecord): DialogAnswer {
  // Keeps the shape of the OK answer, but reports the box as unticked whatever its state.
  if (dlg.type === 'confirm') return dlg.checkLabel ? { ok: false, checked: false } : false;
  return { choose: 'cancel', prompt: null, perm: 'deny', alert: undefined }[dlg.type];
}
