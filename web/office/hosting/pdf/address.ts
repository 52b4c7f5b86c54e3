import { officeUrl } from '../../config.ts';

interface Citation {
  lang?: string;
  /** A phrase to find and mark. */
  search?: string;
  /** The page to go to first; counts from 1. */
  page?: number;
  base?: string;
}

/** The address at which the viewer page shows a file; empty without one. */
export function pdfViewerSrc(
  file: string,
  { lang = '', search = '', page = 0, base = document.baseURI }: Citation = {},
): string {
  if (!file) return '';
  const locale = /^zh/i.test(lang) ? 'zh-CN' : 'en-US';
  const viewer = new URL(officeUrl('pdf/web/viewer.html'), base).href;
  const cited = [
    page > 0 && `page=${Math.round(page)}`,
    search && `search=${encodeURIComponent(search)}&phrase=true`,
  ].filter(Boolean);
  const hash = cited.length > 0 ? `#${cited.join('&')}` : '';
  return `${viewer}?file=${encodeURIComponent(new URL(file, base).href)}&locale=${locale}${hash}`;
}

const FAILURES: readonly (readonly [pattern: RegExp, chinese: string, english: string])[] = [
  // The viewer asks for passwords itself.
  [/password/i, '', ''],
  [
    /missing pdf|missing file|not found|404|找不到|文件缺失/i,
    '找不到这个 PDF，或无法读取它。',
    "This PDF is missing or can't be read.",
  ],
  [
    /invalid pdf|invalid file|结构无效|damaged|corrupt|损坏|損壞|加载失败|load failed|unexpected server response/i,
    '这个 PDF 已损坏或格式不正确，无法显示。',
    "This PDF is damaged or malformed and can't be displayed.",
  ],
  [/(?:)/, 'PDF 打不开，可能已损坏或无法读取。', "The PDF can't be opened; it may be damaged or unreadable."],
];

/** What the user is told of a PDF that doesn't load. */
export function pdfLoadErrorText(
  { name = '', message = '', reason = '' }: { name?: string; message?: string; reason?: string },
  lang = '',
): string {
  const told = [name, message, reason].join(' ');
  const [, chinese = '', english = ''] = FAILURES.find(([pattern]) => pattern.test(told)) ?? [];
  return /^zh/i.test(lang) ? chinese : english;
}
