import { toRaw } from 'vue';
import { deepFreeze } from '../../../src/common/json.ts';
import type { DialogAnswer, DialogRecord, DialogRequest } from '../../core/records/dialog.ts';
import { store } from '../../core/store.ts';

/** How each dialog settles. Not in the store, which apps read: whoever holds one of these answers for the user. */
const waiting = new WeakMap<DialogRecord, (answer: DialogAnswer) => void>();
let dialogSeq = 0;

/** Queues a dialog behind those that are waiting. The promise never rejects: cancelling is an answer too. */
export function pushDialog<const Request extends DialogRequest>(request: Request): Promise<DialogAnswer<Request>> {
  return new Promise((resolve) => store.dialogs.push(toRecord(request, resolve)));
}

/** Shows a dialog at once. The one that it covers comes back afterwards. */
export function pushDialogFront<const Request extends DialogRequest>(request: Request): Promise<DialogAnswer<Request>> {
  return new Promise((resolve) => store.dialogs.unshift(toRecord(request, resolve)));
}

/** Answers the dialog on screen. */
export function closeDialog(answer?: DialogAnswer): void {
  const [shown] = store.dialogs;
  if (shown) settleDialog(shown, answer);
}

/** Answers a dialog wherever it stands in the queue. */
export function settleDialog(dialog: DialogRecord, answer?: DialogAnswer): void {
  const index = store.dialogs.indexOf(dialog);
  if (index >= 0) store.dialogs.splice(index, 1);
  waiting.get(toRaw(dialog))?.(answer);
}

function toRecord(request: DialogRequest, resolve: (answer: never) => void): DialogRecord {
  const value = request.type === 'prompt' ? (request.defaultValue ?? '') : '';
  const record: DialogRecord = { id: ++dialogSeq, value, ...request };
  // Which answers fit which request is the dialog component's promise, and more than a queue of mixed records can type.
  waiting.set(record, resolve as (answer: DialogAnswer) => void);
  // No app may change what the user agrees to.
  return isHostQuestion(record) ? deepFreeze(record) : record;
}

/** Whether the desktop host asks for a right. Only the user can grant that, and no script in the user's name. */
export function isHostQuestion(dialog: DialogRecord): boolean {
  return dialog.type === 'choose' && dialog.desktopPermissionId !== undefined;
}
