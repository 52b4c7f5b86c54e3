/*
 * Joins the preview's English and Chinese texts into one composable.
 */
import { appTexts } from '../../../web/app-kit/texts.ts';
import { en } from './en.ts';
import { zhCN } from './zh-CN.ts';

export const useTexts = appTexts(en, zhCN);
