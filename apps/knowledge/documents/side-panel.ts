/*
 * Holds the state of the panel beside a document in refs that the toggles change at once and then
 * pass to storage. `restore` brings the stored choices and the column's width back.
 */
import { shallowRef } from 'vue';
import type { AppStorage } from '../../../web/services/storage.ts';
import { keepPreference, readPreference } from '../data/preferences.ts';
import { createColumnWidth } from './column-width.ts';

export type PanelName = 'outline' | 'props';

/** The panel beside the document. It shows the outline or the properties. */
export function createSidePanel(storage: AppStorage) {
  const shown = shallowRef<PanelName | null>(null);
  const fieldsOpen = shallowRef(false);
  const column = createColumnWidth('docSideWidth', storage);

  return {
    shown,
    /** The official fields are unfolded. */
    fieldsOpen,
    column,

    toggle(panel: PanelName): void {
      shown.value = shown.value === panel ? null : panel;
      // Only the outline is remembered. Going from 'outline' to 'props' stores false, so a later
      // `restore` opens no panel.
      keepPreference(storage, 'pref.outline', shown.value === 'outline');
    },

    toggleFields(): void {
      fieldsOpen.value = !fieldsOpen.value;
      keepPreference(storage, 'pref.officialProps', fieldsOpen.value);
    },

    async restore(): Promise<void> {
      // If one of these reads fails, neither ref is changed.
      const [outline, fields] = await Promise.all([
        readPreference(storage, 'pref.outline'),
        readPreference(storage, 'pref.officialProps'),
        column.restore(),
      ]);
      // A panel opened while the reads were under way stays, as `??=` fills in only null.
      if (outline === true) shown.value ??= 'outline';
      fieldsOpen.value = fields === true;
    },
  };
}
