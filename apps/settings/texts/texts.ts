import { appTexts } from '../../../web/app-kit/texts.ts';
import { en } from './en.ts';
import { zhCN } from './zh-CN.ts';

export const useTexts = appTexts(en, zhCN);
export type Text = ReturnType<typeof useTexts>;
export type TextKey = Parameters<Text>[0];

export const hasText = (key: string): key is TextKey => Object.hasOwn(en, key);

/** The text of that name; what has none stands for itself, as "110%" does. */
export const textOr = (t: Text, key: string): string => (hasText(key) ? t(key) : key);
