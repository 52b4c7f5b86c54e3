/*
 * Imports the office module and builds its components from the services that the shell hands in:
 * translation, uploads, windows, icons, styles and diagrams. The promise of the finished pack is
 * kept in a map, so importing and building belong to one step that callers share.
 */
import { resolveUiLanguage, translate } from '../../core/i18n/translate.ts';
import { store } from '../../core/store.ts';
import { openWindow } from '../../core/windows/open.ts';
import type * as Office from '../../office/index.ts';
import { icon } from '../../widgets/icons/icons.ts';
import { importFromPage } from '../../widgets/library-loader.ts';
import { loadOnce } from '../../widgets/load-once.ts';
import { loadWhenServed, MOST_ATTEMPTS } from '../../widgets/server-back.ts';
import { fileUrl } from '../files/file-urls.ts';
import { loadLibCss } from '../styles/lib-sheets.ts';
import { diagramPicture } from '../typeset/diagrams.ts';
import { uploadFile } from '../uploads/upload.ts';

const BASE = 'lib/ostrel-office/';

export type OfficePack = ReturnType<typeof Office.createOfficeComponents>;

/** What the pack's module exports besides its components. */
export function importOffice(): Promise<typeof Office> {
  return importFromPage(`${BASE}index.js`);
}

/**
 * Holds a single entry, under `BASE`; it is a map because `loadOnce` works on one.
 */
const packs = new Map<string, Promise<OfficePack>>();

/** The page's office pack, fetched and made on first use. */
export function getOfficePack(): Promise<OfficePack> {
  return loadOnce(packs, BASE, async () => {
    const { createOfficeComponents } = await loadWhenServed(importOffice, { attempts: MOST_ATTEMPTS });
    // Passes on the file alone, whatever else the pack may call it with.
    const upload = (file: File) => uploadFile(file);
    const services = { t: translate, lang: resolveUiLanguage, upload, fileUrl, open: openWindow };
    // The server is a function so that each call reads the store's present value, not the one from
    // when the pack was made.
    const drawing = { diagram: diagramPicture, plantumlServer: () => store.plantumlServer };
    return createOfficeComponents({ base: BASE, host: { icon, loadCss: loadLibCss, ...services, ...drawing } });
  });
}
