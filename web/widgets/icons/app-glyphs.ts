import type { IconName } from './icons.ts';

export interface Glyph {
  icon: IconName;
  /** A colour that reads in both themes, or empty for the text colour. */
  tint: string;
}

/** What a system app shows when it has no logo file. */
export const APP_GLYPHS: Readonly<Record<string, Glyph>> = {
  chat: { icon: 'chat', tint: '#10B99A' },
  sessions: { icon: 'archive', tint: '#398FF3' },
  files: { icon: 'folder', tint: '#EDA51C' },
  tasks: { icon: 'clock', tint: '#F08040' },
  memory: { icon: 'brain', tint: '#BA6CD1' },
  notepad: { icon: 'edit', tint: '#398FF3' },
  preview: { icon: 'eye', tint: '#5fc4d8' },
  mivo: { icon: 'mivo', tint: '#73BA39' },
  system: { icon: 'stethoscope', tint: '#EA627F' },
  settings: { icon: 'gear', tint: '#788BA3' },
  terminal: { icon: 'terminal', tint: '#18B781' },
};

/** The inline style of the tile behind an emoji icon; an id always gets the same colours. */
export function emojiTileStyle(appId?: string | null): string {
  let hash = 0;
  for (const unit of (appId ?? '').split('')) hash = (hash * 31 + unit.charCodeAt(0)) >>> 0;
  const hue = hash % 360;
  return `background: linear-gradient(145deg, hsla(${hue}, 42%, 52%, 0.32), hsla(${(hue + 40) % 360}, 38%, 40%, 0.16))`;
}
