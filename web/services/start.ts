import { answerPermissionRequests } from './dialogs/permissions.ts';
import { keepTokenInPage } from './files/taken-content.ts';
import { showPicturesOnClick } from './markdown/outside-pictures.ts';
import { serveMounts } from './mounts/mounts.ts';
import { watchVoiceHotkey } from './voice/long-press.ts';
import { obeyWindowControl } from './window-control.ts';

/** Lets the services answer the server, the desktop host and the voice key. Boot calls it once, before connecting. */
export function startServices(): void {
  answerPermissionRequests();
  serveMounts();
  obeyWindowControl();
  watchVoiceHotkey();
  showPicturesOnClick();
  keepTokenInPage();
}
