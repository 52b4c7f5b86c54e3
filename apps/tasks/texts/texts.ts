import { appTexts } from '../../../web/app-kit/texts.ts';
import { en } from './en.ts';
import { zhCN } from './zh-CN.ts';

export const useTexts = appTexts(en, zhCN);
export type Text = ReturnType<typeof useTexts>;
export type TextKey = Parameters<Text>[0];

export const hasText = (key: string): key is TextKey => Object.hasOwn(en, key);

const WEEKDAYS = {
  en: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'],
  'zh-CN': ['日', '一', '二', '三', '四', '五', '六'],
};

/** The short names of the weekdays, Sunday first. */
export const weekdayNames = (lang: string): readonly string[] => WEEKDAYS[lang === 'zh-CN' ? 'zh-CN' : 'en'];
