import { PHRASES } from './phrases.ts';
import texts from './texts.json' with { type: 'json' };

type Table = Record<string, string>;

declare global {
  /** Chinese by the English that the pages show. An app adds what only its own page says. */
  var OSTREL_ZH: Table | undefined;
}

interface Platform {
  platform?: string;
  userAgentData?: { platform?: string };
}

const webView = (): Platform => globalThis.navigator ?? {};
const MENU_ARROW = ' ▸ ';
const SUFFIX = /^(.+?)(\.\.\.|…|:|\s*\((?:Ctrl|Alt|Shift|F\d)[^)]*\))$/;
const GLYPHS = new Map([
  ['Ctrl|key', '⌘'],
  ['Alt|key', '⌥'],
  ['Shift|key', '⇧'],
]);

/** The key is that of the keyboard in front of the user, also where the platform has no name. */
function pasteHint(): Table {
  const key = /Mac|iPhone|iPad/.test(webView().platform ?? '') ? '⌘V' : 'Ctrl+V';
  return {
    'Your browser does not let pages read the clipboard from a menu. Press Ctrl+V to paste.': `浏览器不允许网页通过按钮读取剪贴板。\n请按 ${key} 粘贴。`,
  };
}

globalThis.OSTREL_ZH = { ...texts, ...pasteHint() };

/** Lets a page bring texts that the others never show. What is there already stays. */
export function addChinese(more: Table): void {
  const table = globalThis.OSTREL_ZH;
  if (table) Object.assign(table, { ...more, ...table });
}

function macPlatform({ platform, userAgentData }: Platform = webView()): boolean {
  return /mac/i.test(userAgentData?.platform || platform || '');
}

/** The Chinese for an English text, whatever it ends in or is put together from; empty where there is none. */
function tr(text: unknown, table: Table = globalThis.OSTREL_ZH ?? {}): string {
  const english = String(text ?? '')
    .replaceAll(/\s+/g, ' ')
    .trim();
  if (english === '') return '';
  if (Object.hasOwn(table, english)) return table[english] ?? '';
  const lookUp = (part: string) => tr(part, table) || part;
  for (const [form, chinese] of PHRASES) {
    const parts = form.exec(english);
    if (parts) return chinese(parts.slice(1), lookUp);
  }
  if (english.includes(MENU_ARROW)) {
    const path = english.split(MENU_ARROW).map(lookUp).join(MENU_ARROW);
    return path === english ? '' : path;
  }
  const [, stem = '', suffix = ''] = SUFFIX.exec(english) ?? [];
  const start = stem && tr(stem, table);
  return start && start + suffix.replace(':', '：');
}

function override(key: unknown, plain: unknown, mac = macPlatform()): string {
  const glyph = mac && GLYPHS.get(String(key));
  if (glyph) return glyph;
  const text = String(plain ?? '');
  // Sentences with arguments stand in the dictionary file, which knows their order.
  return /\{\d+\}/.test(text) ? '' : tr(text.replaceAll(/&(&|(?=\S))/g, '$1'));
}

/** `ostrelZh` of the page's `MO`. */
export const chinese = {
  tr,
  override,
  prettyKey: (accelerator: unknown, mac = macPlatform()): string => {
    const text = String(accelerator ?? '');
    return mac ? text.replaceAll('Ctrl+', '⌘').replaceAll('Alt+', '⌥').replaceAll('Shift+', '⇧') : text;
  },
  accelLabel: (label: unknown): string => String(label ?? ''),
  macPlatform,
};
