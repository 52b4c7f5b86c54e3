// The page's one module. Its exports are for whoever drives the page from outside; apps have `os` instead.

import './boot/page.css';
import { boot } from './boot/boot.ts';

export { bus } from '../core/bus.ts';
export { t } from '../core/i18n/translate.ts';
export { wsRequest, wsSend } from '../core/socket/client.ts';
export { store } from '../core/store.ts';
export { openWindow } from '../core/windows/open.ts';
export { fileUrl } from '../services/files/file-urls.ts';
export { downloadFile } from '../services/files/text-files.ts';
export { uploadFile } from '../services/uploads/upload.ts';
export { pickTabClosePlan } from './chat-pane/close-plan.ts';

boot();
