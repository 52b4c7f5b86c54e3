/*
 * Keeps the formatting buttons as data and turns them into block actions labelled in a single
 * language. withFormatActions puts them ahead of the caller's own actions, but only outside the
 * paper layout and with the toolbar hidden; a name that the caller already uses is left out, so
 * the caller's action wins.
 */
import { isPaper, type Layout } from '../look.ts';
import type { BlockAction } from './contract.ts';

interface FormatAction {
  name: string;
  kind?: 'font';
  command?: string;
  zh: string;
  en: string;
}

export const FORMAT_POPOVER_ACTIONS: readonly FormatAction[] = [
  { name: 'fmt-font', kind: 'font', zh: '字体', en: 'Font' },
  { name: 'fmt-bold', command: 'bold', zh: '加粗', en: 'Bold' },
  { name: 'fmt-italic', command: 'italic', zh: '斜体', en: 'Italic' },
  { name: 'fmt-strike', command: 'strike', zh: '删除线', en: 'Strike' },
  { name: 'fmt-underline', command: 'underline', zh: '划线', en: 'Underline' },
  { name: 'fmt-list', command: 'list', zh: '列表', en: 'List' },
  { name: 'fmt-quote', command: 'quote', zh: '引用', en: 'Quote' },
  { name: 'fmt-code', command: 'inline-code', zh: '代码', en: 'Code' },
];

export function formatPopoverActions(lang = ''): BlockAction[] {
  // Any language that does not begin with "en", the empty default included, gets the Chinese
  // labels; "en-US" gives "en".
  const fonts = /^en/i.test(lang) ? 'en' : 'zh';
  return FORMAT_POPOVER_ACTIONS.map(({ name, kind = '', command = '', ...labels }) => {
    return { name, kind, command, label: labels[fonts], tip: labels[fonts], fonts };
  });
}

/** The panel offers formats where no toolbar does. A note has headings in place of faces. */
export function withFormatActions(
  actions: BlockAction[] | undefined,
  toolbarVisible: boolean | undefined,
  lang: string,
  theme: Layout,
): BlockAction[] {
  const own = actions ?? [];
  // Only an explicit false counts as hidden: undefined is treated like a visible toolbar, and the
  // caller's array comes back uncopied.
  if (isPaper(theme) || toolbarVisible !== false) return own;
  const heading = /^en/i.test(lang) ? 'Heading' : '标题';
  const formats = formatPopoverActions(lang)
    .filter(({ name }) => !own.some((action) => action.name === name))
    .map((action) => (action.kind === 'font' ? { ...action, label: heading, tip: heading } : action));
  return [...formats, ...own];
}
