import type { Translation } from '../../../src/common/placeholders.ts';

/** The texts of one folder. Each must be there in both languages, with the same placeholders. */
export function languages<const English extends Readonly<Record<string, string>>>(
  en: English,
  zhCN: Translation<English>,
) {
  return { en, zhCN };
}
