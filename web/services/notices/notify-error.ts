import { errorMessage } from '../../../src/common/errors.ts';
import { t } from '../../core/i18n/translate.ts';
import { notify } from './notify.ts';

/** Tells the user of a failure that needs no title of its own. */
export function notifyError(error: unknown): void {
  notify(t('error'), errorMessage(error), { type: 'error' });
}
