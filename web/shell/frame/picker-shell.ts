import { translate } from '../../core/i18n/translate.ts';
import { request } from '../../core/socket/client.ts';
import { store } from '../../core/store.ts';
import { notify } from '../../services/notices/notify.ts';
import type { PickerShell } from '../../widgets/models/picker/picker-shell.ts';

/** For the model pickers that the shell draws itself. */
export const pickerShell: PickerShell = { t: translate, state: store, request, notify };
