import { randomUUID } from 'node:crypto';
import type { PermDecision, PermRequest } from '../../../common/protocol/payloads/invoke.ts';
import { isOneOf } from '../../../common/json.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { AppWindow } from './app-window.ts';

export type PermissionPayload = PermRequest & { signal?: AbortSignal };

/** What the shell's dialog shows. Whatever the request says reaches the page as text in here, and in no other way. */
interface PermissionDialogData {
  title: string;
  description: string;
  fields: { text: string }[];
  deny: string;
  allow: string;
  /** Empty when it can't be allowed for good. */
  always: string;
  alwaysHint: string;
}

const TITLES = {
  allowlist: 'web.nativeToolTitle',
  confirm: 'web.nativeActionTitle',
  config: 'web.nativeConfigTitle',
  access: 'web.nativeAccessTitle',
} as const;

export function permissionDialogData(payload: PermRequest, t: Translate): PermissionDialogData {
  const { kind, args } = payload;
  const isAccess = kind === 'access';
  const canKeep = kind === 'allowlist';
  return {
    title: t(TITLES[kind]),
    description: isAccess ? t('web.nativeAccessSummary') : describe(payload, t),
    fields: args && !isAccess ? [{ text: t('web.nativeArgs', { value: args }) }] : [],
    deny: t('web.nativeDeny'),
    allow: t(isAccess ? 'web.nativeAllowChat' : 'web.nativeAllowOnce'),
    always: canKeep ? t('web.nativeAllowAlways') : '',
    alwaysHint: canKeep ? t('web.nativeAlwaysHint') : '',
  };
}

function describe({ app, name, workspace, text }: PermRequest, t: Translate): string {
  const fromApp = app ? [t('web.nativeApp', { value: app })] : [];
  if (text) return [...fromApp, text].join('\n');
  const context = [
    ...fromApp,
    ...(name ? [t('web.nativeRequest', { value: name })] : []),
    ...(workspace ? [t('web.nativeWorkspace', { value: workspace })] : []),
  ];
  return context.join('\n') || t('web.nativeActionSummary');
}

/** Asks the user in the shell's page. Whatever comes between the question and a clear answer means "deny". */
export async function showPermissionDialog({
  parent,
  payload,
  t,
}: {
  parent: AppWindow;
  payload: PermissionPayload;
  t: Translate;
}): Promise<PermDecision> {
  const { kind, signal } = payload;
  if (signal?.aborted) return 'deny';
  const id = randomUUID();
  const call = (data: PermissionDialogData | null) =>
    parent.run(`globalThis.__ostrelDesktopPermission?.(${JSON.stringify(id)}, ${JSON.stringify(data)})`);

  const ended = Promise.withResolvers<unknown>();
  const deny = () => ended.resolve('deny');
  const stopListening = parent.onPageLeft(deny);
  signal?.addEventListener('abort', deny);
  call(permissionDialogData(payload, t)).then(ended.resolve, deny);
  const answer = await ended.promise;
  stopListening();
  signal?.removeEventListener('abort', deny);
  // Takes it off the page if it is still there. A page that has gone has taken it along.
  call(null).catch(() => {});
  return isOneOf(kind === 'allowlist' ? (['once', 'always'] as const) : (['once'] as const), answer) ? answer : 'deny';
}
