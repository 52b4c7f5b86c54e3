import { shallowRef, type ShallowRef } from 'vue';
import { clamp } from '../../../src/common/clamp.ts';
import type { AppStorage } from '../../../web/services/storage.ts';
import type { SharedKey } from '../data/storage-keys.ts';

export type PanelName = 'outline' | 'props';

const [OUTLINE, WIDTH, FIELDS] = ['pref.outline', 'docSideWidth', 'pref.officialProps'] as const satisfies SharedKey[];
const WIDTHS = { least: 200, usual: 280, most: 480 };

export type SidePanel = ReturnType<typeof createSidePanel>;

/** The panel beside the document. It shows the outline or the properties. */
export function createSidePanel(storage: AppStorage, width: ShallowRef<number>) {
  const shown = shallowRef<PanelName | null>(null);
  const fieldsOpen = shallowRef(false);

  // The window has it already; only the next one would not.
  const remember = (key: SharedKey, value: unknown) => void storage.set(key, value).catch(() => {});

  const setWidth = (wanted: number) => (width.value = clamp(Math.round(wanted), WIDTHS.least, WIDTHS.most));
  const keepWidth = () => remember(WIDTH, width.value);

  return {
    shown,
    /** The official fields are unfolded. */
    fieldsOpen,
    width,
    /** While it is dragged. `keepWidth` is for the end. */
    setWidth,
    keepWidth,
    resetWidth(): void {
      setWidth(WIDTHS.usual);
      keepWidth();
    },

    toggle(panel: PanelName): void {
      shown.value = shown.value === panel ? null : panel;
      remember(OUTLINE, shown.value === 'outline');
    },

    toggleFields(): void {
      fieldsOpen.value = !fieldsOpen.value;
      remember(FIELDS, fieldsOpen.value);
    },

    async restore(): Promise<void> {
      const [outline, stored, fields] = await Promise.all([
        storage.get(OUTLINE),
        storage.get(WIDTH),
        storage.get(FIELDS),
      ]);
      if (outline === true) shown.value ??= 'outline';
      if (Number(stored)) setWidth(Number(stored));
      fieldsOpen.value = fields === true;
    },
  };
}
