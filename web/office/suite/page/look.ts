import { type Layout, type Look, LOOKS } from './looks.ts';
import { settingsOf } from './head.ts';

const KEY = 'mellori.look';

/** The look that the page's address names. It holds until the user chooses another one in this page. */
let asked: string | null = null;

function applyLook(id: string): void {
  const row = LOOKS.find((look) => look.id === id);
  if (!row) return;
  const root = document.documentElement;
  const changed = root.dataset.look !== id;
  root.dataset.look = id;
  root.dataset.layout = row.layout ?? 'bars';
  const color = getComputedStyle(root).getPropertyValue('--theme-color').trim();
  if (color) document.querySelector('meta[name="theme-color"]')?.setAttribute('content', color);
  if (changed) window.dispatchEvent(new Event('mo-look'));
}

/** Colours and layout of the whole page. */
export const look = {
  list: (): Look[] => LOOKS.map((row) => ({ ...row })),
  get: (): string => document.documentElement.dataset.look ?? 'classic',
  layout: (): Layout => (document.documentElement.dataset.layout === 'ribbon' ? 'ribbon' : 'bars'),
  set(id: string): void {
    if (!LOOKS.some((row) => row.id === id)) return;
    asked = null;
    settingsOf(window).set(KEY, id);
    applyLook(id);
  },
};

/** Checks what the page's head has set unseen, and follows the choice made in other windows. */
export function startLook(): void {
  asked = new URLSearchParams(location.search).get('look');
  const apply = () => applyLook(asked ?? settingsOf(window).get(KEY, 'classic'));
  apply();
  settingsOf(window).on((key) => {
    if (key === null || key === KEY) apply();
  });
}
