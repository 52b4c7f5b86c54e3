import { WS_EVENTS, WS_OPS } from '../../../src/common/protocol/names.ts';
import type { PermDecision, PermRequest } from '../../../src/common/protocol/payloads/invoke.ts';
import { bus } from '../../core/bus.ts';
import { t } from '../../core/i18n/translate.ts';
import { wsSend } from '../../core/socket/client.ts';
import { store } from '../../core/store.ts';
import { osConfirm } from './dialogs.ts';
import { pushDialog, settleDialog } from './queue.ts';

/** A request of the desktop host, translated already. `always` is empty when it cannot be allowed for good. */
interface HostPermission {
  title: string;
  description: string;
  fields?: { text: string }[];
  alwaysHint: string;
  deny: string;
  allow: string;
  always: string;
}

declare global {
  interface Window {
    __ostrelDesktopPermission?: typeof askHostPermission;
  }
}

/** Puts the permission requests of the server, and those of the desktop host, before the user. */
export function answerPermissionRequests(): void {
  // It can't be replaced, or an app could answer in the user's place.
  Object.defineProperty(window, '__ostrelDesktopPermission', { value: askHostPermission });
  bus.on(`ev:${WS_EVENTS.invoke.appPerm}`, async (request) => {
    // An answer that cannot be sent needs no retry: the server refuses whatever a lost connection left open.
    wsSend({ op: WS_OPS.appPerm, id: request.id, decision: (await askPermission(request)) || 'deny' });
  });
}

/** With a `permissionId`, the question can be withdrawn, which is a denial. */
export async function askPermission(request: PermRequest, permissionId?: string): Promise<PermDecision> {
  if (request.kind === 'access') return (await osConfirm(t('permEnableConfirm'), t('permTitle'))) ? 'once' : 'deny';

  const app = request.app ? `「${request.app}」` : '';
  const permOnce = request.kind === 'confirm';
  // The tool's name goes in first, or an app that calls itself "{name}" could have it shown in the wrong place.
  const lines = permOnce
    ? [t('appPermConfirm', { app }), request.text]
    : [t('appPermAllowlist', { name: request.name ?? '', app }), request.args];
  const message = lines.filter(Boolean).join('\n');
  return pushDialog({ type: 'perm', title: t('appPermTitle'), message, permOnce, permissionId });
}

/** The host calls this with the request, and once more with null when the request has ended for whatever reason. */
async function askHostPermission(id: string, request: HostPermission | null): Promise<string> {
  if (!request) {
    withdrawPermission(id);
    return 'deny';
  }
  const paragraphs = [request.description, ...(request.fields ?? []).map((field) => field.text), request.alwaysHint];
  const answer = await pushDialog({
    type: 'choose',
    title: request.title,
    message: paragraphs.filter(Boolean).join('\n\n'),
    buttons: [
      { id: 'deny', label: request.deny, primary: false },
      ...(request.always ? [{ id: 'always', label: request.always, primary: false }] : []),
      { id: 'once', label: request.allow, primary: true },
    ],
    desktopPermissionId: id,
  });
  return answer || 'deny';
}

export function withdrawPermission(id: string): void {
  const asked = store.dialogs.find(
    (dialog) =>
      (dialog.type === 'choose' && dialog.desktopPermissionId === id) ||
      (dialog.type === 'perm' && dialog.permissionId === id),
  );
  if (asked) settleDialog(asked, 'deny');
}
