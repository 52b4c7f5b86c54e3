import { isEnglish } from '../../markdown/texts.ts';
import { OFFICE_SAVE_TYPES } from '../../save-types.ts';
import { currentBook, type FrameWindow, inTurn, type OfficeFormat } from './pages.ts';

const CHINESE: Readonly<Record<string, string>> = {
  Document: '文档',
  'Document with macros': '启用宏的文档',
  Workbook: '工作簿',
  'Workbook with macros': '启用宏的工作簿',
  'Values with commas': '逗号分隔的数值',
  'Values with tabs': '制表符分隔的数值',
  Presentation: '演示文稿',
  'Presentation with macros': '启用宏的演示文稿',
  'Slide show': '放映文件',
  Template: '模板',
  'Rich text': '富文本',
  'Web page': '网页',
  'Plain text': '纯文本',
  'Markdown with pictures': '带图片的 Markdown',
};

/** Types whose files end in something else. */
const EXTENSIONS: Readonly<Record<string, string>> = { xmlss: 'xml', html: 'htm' };

/** The types that a copy can have, with their names in the language of the interface. */
export function saveTypes(format: OfficeFormat | ''): { type: string; label: string }[] {
  return OFFICE_SAVE_TYPES[format || 'word'].map(([type, label]) => {
    const [kind = '', ending = ''] = label.split(/ (?=\()/);
    return { type, label: isEnglish() ? label : `${CHINESE[kind] ?? kind} ${ending}` };
  });
}

/** The type itself where documents of the format can be saved as it, else the format's usual one. */
export function officeSaveType(type: string, format: OfficeFormat | ''): string {
  const types: readonly (readonly [string, string])[] = OFFICE_SAVE_TYPES[format || 'word'];
  return types.find(([known]) => known === type.toLowerCase())?.[0] ?? types[0]?.[0] ?? 'docx';
}

const NAMELESS: Readonly<Record<OfficeFormat, string>> = { word: 'Document', xlsx: 'Workbook', pptx: 'Presentation' };

/** A name without the ending of its type. A dot within the name stays. */
export function officeSaveBase(name: string, format: OfficeFormat | ''): string {
  const known = OFFICE_SAVE_TYPES[format || 'word'].flatMap(([type]) => [type, EXTENSIONS[type] ?? type]).join('|');
  const base = name
    .trim()
    .replace(new RegExp(`\\.(?:${known}|xls|ppt|doc)$`, 'i'), '')
    .replace(/[\\/:*?"<>|\p{Cc}]+/gu, ' ')
    .trim();
  return base || NAMELESS[format || 'word'];
}

export interface SaveAsOptions {
  type: string;
  name: string;
  /** Locks the copy of a workbook; empty for one that anyone can open. */
  password?: string;
}

/** Downloads a copy. The open document keeps its name, its password and its unsaved state. */
export function officeSaveAs(
  win: FrameWindow,
  format: OfficeFormat | '',
  { type: wanted, name, password = '' }: SaveAsOptions,
): Promise<unknown> {
  return inTurn(win, async () => {
    const page = win.L;
    if (!page) return false;
    const type = officeSaveType(wanted, format);
    const base = officeSaveBase(name, format);
    page.savingAs = true;
    try {
      if (page.APP_ID !== 'corvel') return await page.app.exportAs(type, base);
      const book = currentBook(page);
      const own = book?.password;
      if (book) book.password = password || null;
      try {
        return await page.app.saveAs(type, `${base}.${EXTENSIONS[type] ?? type}`);
      } finally {
        if (book) book.password = own ?? null;
      }
    } finally {
      page.savingAs = false;
    }
  });
}

/** Lets the page's own "Save As" open the dialog around the frame. */
export function bindOfficeSaveAs(win: FrameWindow, open: () => Promise<unknown>): void {
  const page = win.L;
  if (page?.APP_ID === 'corvel') page.dlg.saveAs = () => ({ done: open(), close: () => {} });
  else if (page) page.app.saveAs = open;
}
