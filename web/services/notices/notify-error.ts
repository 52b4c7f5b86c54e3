import { errorMessage, isAbortError } from '../../../src/common/errors.ts';
import { t } from '../../core/i18n/translate.ts';
import { notify } from './notify.ts';

/** Tells the user of a failure that needs no title of its own. */
export function notifyError(error: unknown): void {
  notify(t('error'), errorMessage(error), { type: 'error' });
}

/** For the browser's pickers, which fail when the user closes them. */
export function notifyUnlessCancelled(error: unknown): void {
  if (!isAbortError(error)) notifyError(error);
}
