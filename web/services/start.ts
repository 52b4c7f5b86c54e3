import { answerPermissionRequests } from './dialogs/permissions.ts';
import { serveMounts } from './mounts/mounts.ts';

/** Lets the services answer the server and the desktop host. Boot calls it once, before connecting. */
export function startServices(): void {
  answerPermissionRequests();
  serveMounts();
}
