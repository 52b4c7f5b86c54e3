import { COLOR_ICONS } from './color-icons.ts';
import { kit } from './kit.ts';
import { ostrelOfficeIcon } from './line-icons.ts';

const raw: Record<string, string> = { ...COLOR_ICONS };

/** Icons by the names that commands give. The line icon goes first, the coloured one serves where there is none. */
export const icons = {
  raw,
  kit,

  get(id: string, size = 16): string {
    const pixels = size || 16;
    const line = ostrelOfficeIcon(id, pixels);
    if (line) return line;
    const drawing = Object.hasOwn(raw, id) ? raw[id] : undefined;
    if (!drawing) return '';
    return `<svg class="ico" width="${pixels}" height="${pixels}" viewBox="0 0 16 16" aria-hidden="true" focusable="false">${drawing}</svg>`;
  },

  /** The suite's own mark. */
  app(size = 16): string {
    const pixels = size || 16;
    const drawing = kit.page(2, 1, 12, 14) + kit.lines(4.5, 5, 7, 4, 2, kit.B2);
    return `<svg class="appico" width="${pixels}" height="${pixels}" viewBox="0 0 16 16" aria-hidden="true">${drawing}</svg>`;
  },

  /** Lets an app bring icons of its own, or replace one. */
  add(more: Record<string, string>): void {
    Object.assign(raw, more);
  },
};
