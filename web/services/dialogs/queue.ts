import type { DialogAnswer, DialogRecord, DialogRequest } from '../../core/records/dialog.ts';
import { store } from '../../core/store.ts';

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
  store.dialogs.shift()?.resolve(answer);
}

function toRecord(request: DialogRequest, resolve: (answer: never) => void): DialogRecord {
  const value = request.type === 'prompt' ? (request.defaultValue ?? '') : '';
  // Which answers fit which request is the dialog component's promise, and more than a queue of mixed records can type.
  return { id: ++dialogSeq, value, ...request, resolve: resolve as DialogRecord['resolve'] };
}
