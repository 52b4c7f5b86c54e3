import { i18n } from '../../suite/page/i18n.ts';

/** What Chinese writes in place of the usual formats for dates and money. */
const CHINESE: Readonly<Record<string, string>> = {
  'm/d/yyyy': 'yyyy/m/d',
  'm/d/yyyy h:mm': 'yyyy/m/d h:mm',
  'm/d/yyyy h:mm:ss': 'yyyy/m/d h:mm:ss',
  'd-mmm-yy': 'yyyy/m/d',
  'd-mmm': 'm"月"d"日"',
  'mmm-yy': 'yyyy"年"m"月"',
  '"$"#,##0.00_);[Red]\\("$"#,##0.00\\)': '"¥"#,##0.00_);[Red]\\("¥"#,##0.00\\)',
};

/** A format as the page's language has it. */
export const localFormat = (code: string): string => (i18n.lang.startsWith('zh') ? (CHINESE[code] ?? code) : code);
