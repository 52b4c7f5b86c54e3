import type { Translation } from '../../src/common/placeholders.ts';
import { fillNames } from '../core/i18n/fill-names.ts';
import type { MessageVars } from '../core/i18n/translate.ts';
import { type Shell, useShell } from './shell.ts';

/**
 * Makes an app's lookup for texts of its own. In a component it is called without an argument. What it gives reads the
 * shell's language at each call, so a view follows a change of language by itself.
 */
export function appTexts<const English extends Readonly<Record<string, string>>>(
  en: English,
  zhCN: Translation<English>,
) {
  return ({ os }: Pick<Shell, 'os'> = useShell()) =>
    (key: keyof English & string, vars?: MessageVars): string => {
      const texts: Readonly<Record<string, string>> = os.lang === 'zh-CN' ? zhCN : en;
      return fillNames(texts[key] ?? key, vars);
    };
}
