/*
 * Turns a message key, or a failure of unknown shape, into one sentence in the user's language.
 * The English table defines which keys exist, and the lookup built here picks a shell override or
 * a table entry and fills its placeholders. Failure handling goes the other way: it reduces an
 * error to a key by status, code, wording or file kind, then passes that key to the same lookup.
 * The caller supplies the lookup, so the helpers hold no language state of their own.
 */
import { asRecord, asText } from '../../../src/common/json.ts';
import { previewExt } from './preview-kinds.ts';

/**
 * Names in braces are filled from the variables of a lookup, so a translation must keep their
 * spelling but may reorder them.
 */
const en = {
  nothing: 'Nothing to preview',
  loading: 'Loading…',
  failed: 'This file could not be loaded',
  sourceMissing: 'The file was moved or deleted',
  tooLarge: 'File too large for inline preview ({size})',
  unsupported: 'This kind of file cannot be previewed',
  unsupportedExt: '.{ext} files cannot be previewed',
  unsupportedName: '{name} cannot be previewed, so its saved text is shown',
  extracted: 'This is the text extracted from the file, without its original layout',
  legacyDoc: 'This is an older Word format. Save it as .docx to open it here.',
  legacyPpt: 'This is an older PowerPoint format. Save it as .pptx to open it here.',
  legacyXls: 'This is an older Excel format. Save it as .xlsx to open it here.',
  badPdf: 'This PDF cannot be read. It may be damaged.',
  badSheet: 'This spreadsheet cannot be read. It may be damaged.',
  badDoc: 'This document cannot be read. It may be damaged.',
  badCrypt: 'This document uses encryption that cannot be opened here. Remove its password and try again.',
  badLegacy: 'This is an Office 97–2003 file under a newer name. Save it in the newer format to open it here.',
  zoomHint: 'Scroll to zoom, drag to move, double-click to reset',
  modelHint: 'Drag to rotate, scroll to zoom, double-click to reset',
  modelLoading: 'Loading model…',
  modelLoadingPct: 'Loading model {pct}%',
  modelLoadingOf: '{loaded} of {total}',
  modelLoadingBytes: 'Loading model, {loaded} so far',
  copied: 'Image copied',
  copyFailed: 'Could not copy the image',
  openWithSystem: 'Open with default app',
  openWithSystemFail: 'The default app could not open the file',
  savedTextAvailable: 'Its text was saved earlier and can still be read.',
  viewSavedText: 'View saved text',
};

type PreviewMessage = keyof typeof en;

/**
 * The Record type makes a key that is missing here a compile error, so both languages stay
 * complete.
 */
const zhCN: Record<PreviewMessage, string> = {
  nothing: '没有可预览的内容',
  loading: '正在加载…',
  failed: '无法加载此文件',
  sourceMissing: '文件已被移动或删除',
  tooLarge: '文件过大，不支持在线预览（{size}）',
  unsupported: '暂不支持预览此类文件',
  unsupportedExt: '暂不支持预览 .{ext} 文件',
  unsupportedName: '无法预览 {name}，以下是已保存的文本',
  extracted: '以下是从文件中提取的文本，不含原始排版',
  legacyDoc: '这是旧版 Word 格式，请另存为 .docx 后再打开',
  legacyPpt: '这是旧版 PowerPoint 格式，请另存为 .pptx 后再打开',
  legacyXls: '这是旧版 Excel 格式，请另存为 .xlsx 后再打开',
  badPdf: '无法读取此 PDF，文件可能已损坏',
  badSheet: '无法读取此表格，文件可能已损坏',
  badDoc: '无法读取此文档，文件可能已损坏',
  badCrypt: '暂不支持此文档的加密方式，请移除密码后重试',
  badLegacy: '此文件实际是 Office 97–2003 格式，请另存为新格式后再打开',
  zoomHint: '滚动缩放，拖动平移，双击复位',
  modelHint: '拖动旋转，滚动缩放，双击复位',
  modelLoading: '正在加载模型…',
  modelLoadingPct: '正在加载模型 {pct}%',
  modelLoadingOf: '{loaded} / {total}',
  modelLoadingBytes: '正在加载模型，已加载 {loaded}',
  copied: '图片已复制',
  copyFailed: '图片复制失败',
  openWithSystem: '用默认应用打开',
  openWithSystemFail: '无法用默认应用打开此文件',
  savedTextAvailable: '此前保存的文本仍可查看。',
  viewSavedText: '查看已保存的文本',
};

const PV_I18N = { en, 'zh-CN': zhCN };

export type MessageVars = Record<string, string | number>;
export type PreviewLookup = (key: PreviewMessage, vars?: MessageVars) => string;

/** The preview's texts; the shell's dictionary may override one under "ofp" and its capitalised key. */
export function previewLookup(lang: () => string, t?: (key: string, vars?: MessageVars) => string): PreviewLookup {
  return (key, vars = {}) => {
    // For example, badPdf is looked up in the shell as ofpBadPdf.
    const shellKey = `ofp${key.charAt(0).toUpperCase()}${key.slice(1)}`;
    const override = t?.(shellKey, vars);
    // A dictionary may echo the key for an entry it lacks; an echo or an empty text falls through
    // to the built-in table. A real override is returned as it is, because the shell already
    // received the variables.
    if (override && override !== shellKey && override !== key) return override;
    // The language is asked for on each lookup, so a switch applies from the next call. Any tag
    // starting with zh, such as zh-TW, gets the Chinese table; the rest get English.
    const text = PV_I18N[lang().startsWith('zh') ? 'zh-CN' : 'en'][key];
    // Only null or undefined keeps the placeholder visible, so a pct of 0 still gives "0%".
    return text.replace(/\{(\w+)\}/g, (placeholder, name: string) => String(vars[name] ?? placeholder));
  };
}

export function unsupportedText(tr: PreviewLookup, name: string, path = ''): string {
  const ext = previewExt(name, path);
  return ext ? tr('unsupportedExt', { ext }) : tr('unsupported');
}

/**
 * The first matching row wins, so a broad pattern placed higher hides the ones below it.
 */
const ENGINE_WORDS: readonly (readonly [RegExp, PreviewMessage])[] = [
  [/not an Excel workbook/i, 'badSheet'],
  [/could not be read|does not contain a Word document/i, 'badDoc'],
  [/invalid pdf|pdf structure|pdfjs-invalid-file-error/i, 'badPdf'],
  [/encrypted with a method|encryption this app cannot open/i, 'badCrypt'],
  [/binary Excel 97|binary PowerPoint 97|older binary PowerPoint/i, 'badLegacy'],
];

/**
 * Used when the wording of a failure is not recognised; a kind without an entry ends at the
 * general message.
 */
const ENGINE_FAIL: Record<string, PreviewMessage> = { pdf: 'badPdf', xlsx: 'badSheet', docx: 'badDoc', pptx: 'badDoc' };

/** One plain sentence for a failure, so that an engine's own English never reaches the screen. */
export function previewEngineFailText(tr: PreviewLookup, err: unknown, kind = ''): string {
  const error = asRecord(err);
  // A thrown string has no message of its own, so the value itself is examined.
  const message = asText(error.message ?? err);
  // The status outranks the wording, so a 404 means a missing source whatever its message says.
  if (error.status === 404) return tr('sourceMissing');
  if (error.code === 'tooLarge') return message || tr('tooLarge', { size: '' });
  const known = ENGINE_WORDS.find(([words]) => words.test(message));
  if (known) return tr(known[1]);
  // A short message with Chinese characters is taken as already written for the user; 181
  // characters is too long and falls back to the kind.
  const isChineseSentence = /[\u3400-\u9fff]/.test(message) && message.length <= 180;
  return isChineseSentence ? message : tr(ENGINE_FAIL[kind] ?? 'failed');
}
