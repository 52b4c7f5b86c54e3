/**
 * Lists the looks that look.ts applies and look.entry.ts asks about; a row without `layout` counts
 * as "bars".
 */
export type Layout = 'bars' | 'ribbon';

export interface Look {
  id: string;
  name: string;
  layout?: Layout;
  note: string;
}

export const LOOKS: readonly Look[] = [
  { id: 'classic', name: 'Classic', note: 'The classic blue toolbars and menus.' },
  { id: 'paper', name: 'Paper', note: 'Light and calm: warm paper tones, one teal accent, rounded shapes.' },
  {
    id: 'paper2016',
    name: 'Paper 2016',
    layout: 'ribbon',
    note: 'Paper with tabs of commands, grouped by task, instead of menus and toolbars.',
  },
  { id: 'ostrel', name: 'Ostrel', layout: 'ribbon', note: 'Colours from the Ostrel host (--v-*).' },
];

/**
 * An unknown id gives false, so the page's head starts it with bars.
 */
export function isRibbonLook(id: string): boolean {
  return LOOKS.some((look) => look.id === id && look.layout === 'ribbon');
}
