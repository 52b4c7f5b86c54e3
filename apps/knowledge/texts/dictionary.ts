// The app's texts. Those of a folder stand in a file of that name. A new file is added to both languages of `L`.
//
// A component calls `const tr = useTexts()`, a controller gets `tr` handed. Texts that the shell has already, such as
// "Close", come from `useShell().t`.

import type { PlaceholderArguments, PlaceholderNames } from '../../../src/common/placeholders.ts';
import { type Shell, useShell } from '../../../web/app-kit/shell.ts';
import { ask } from './ask.ts';
import { bases } from './bases.ts';
import { board } from './board.ts';
import { boardFiles } from './board-files.ts';
import { browsing } from './browsing.ts';
import { closing } from './closing.ts';
import { commands } from './commands.ts';
import { documents } from './documents.ts';
import { drafts } from './drafts.ts';
import { exporting } from './exporting.ts';
import { generation } from './generation.ts';
import { importing } from './importing.ts';
import { paper } from './paper.ts';
import { personas } from './personas.ts';
import { planet } from './planet.ts';
import { recordings } from './recordings.ts';
import { related } from './related.ts';
import { search } from './search.ts';
import { statistics } from './statistics.ts';

const en = {
  ...ask.en,
  ...bases.en,
  ...board.en,
  ...boardFiles.en,
  ...browsing.en,
  ...closing.en,
  ...commands.en,
  ...documents.en,
  ...drafts.en,
  ...exporting.en,
  ...generation.en,
  ...importing.en,
  ...paper.en,
  ...personas.en,
  ...planet.en,
  ...recordings.en,
  ...related.en,
  ...search.en,
  ...statistics.en,
};
const zhCN: Record<keyof typeof en, string> = {
  ...ask.zhCN,
  ...bases.zhCN,
  ...board.zhCN,
  ...boardFiles.zhCN,
  ...browsing.zhCN,
  ...closing.zhCN,
  ...commands.zhCN,
  ...documents.zhCN,
  ...drafts.zhCN,
  ...exporting.zhCN,
  ...generation.zhCN,
  ...importing.zhCN,
  ...paper.zhCN,
  ...personas.zhCN,
  ...planet.zhCN,
  ...recordings.zhCN,
  ...related.zhCN,
  ...search.zhCN,
  ...statistics.zhCN,
};

export const L = { en, 'zh-CN': zhCN };

export type TextKey = keyof typeof en;

/** The text of a key in the window's language, with a value for each of its placeholders. */
export type Tr = <Key extends TextKey>(
  key: Key,
  ...vars: PlaceholderArguments<PlaceholderNames<(typeof en)[Key]>>
) => string;

/** A key without a text stands for itself, and a placeholder without a value stays as it is written. */
export function translate(lang: string, key: string, vars: Readonly<Record<string, unknown>> = {}): string {
  const tables: Readonly<Record<string, Readonly<Record<string, string>>>> = L;
  let text = tables[lang]?.[key] ?? tables.en?.[key] ?? key;
  // A function, so that "$&" in a file name is not read as a replacement pattern.
  for (const [name, value] of Object.entries(vars)) text = text.replaceAll(`{${name}}`, () => String(value));
  return text;
}

export function createTr(os: Pick<Shell['os'], 'lang'>): Tr {
  return (key, ...[vars]) => translate(os.lang, key, vars);
}

export const useTexts = (): Tr => createTr(useShell().os);
