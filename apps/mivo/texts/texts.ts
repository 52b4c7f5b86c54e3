import { appTexts } from '../../../web/app-kit/texts.ts';
import { en } from './en.ts';
import { zhCN } from './zh-CN.ts';

export const useTexts = appTexts(en, zhCN);
export type Text = ReturnType<typeof useTexts>;
export type TextKey = Parameters<Text>[0];

export const hasText = (key: string): key is TextKey => Object.hasOwn(en, key);

/** The name of a category; one that is new here stands for itself. */
export function catLabel(t: Text, id: string): string {
  const key = `cat_${id}`;
  return hasText(key) ? t(key) : id;
}
