/**
 * Translates the viewer's own texts, with the English text itself as the key. The language is
 * settled once, when the module loads, and each lookup then picks the English or the Chinese
 * pattern and fills in its numbered places.
 */
const parameters = new URLSearchParams(location.search);

/** The page around the viewer names the language. */
export const isChinese = (parameters.get('locale') ?? navigator.language).toLowerCase().startsWith('zh');

/**
 * The keys also make up the type of permitted texts, so a text without a translation here doesn't
 * compile.
 */
const CHINESE = {
  'Page thumbnails': '页面缩略图',
  'No outline': '没有大纲',
  'Outline and pages': '大纲和页面',
  'Previous page': '上一页',
  'Next page': '下一页',
  Page: '页码',
  'Page {0}': '第 {0} 页',
  Outline: '大纲',
  Pages: '页面',
  'Zoom out': '缩小',
  'Zoom in': '放大',
  Zoom: '显示比例',
  'Page width': '适应页宽',
  'Whole page': '整页',
  Automatic: '自动',
  Find: '查找',
  'Find in document': '在文档中查找',
  'Previous match': '上一处',
  'Next match': '下一处',
  'Match case': '区分大小写',
  'Whole words': '全字匹配',
  Close: '关闭',
  'Not found': '没有找到',
  '{0} of {1}': '第 {0} 处，共 {1} 处',
  Print: '打印',
  Download: '下载',
  'Password required': '打开密码',
  'This PDF is encrypted. Enter its password to open it.': '这个 PDF 已加密，需要密码才能打开。',
  'Wrong password. Try again.': '密码不对，请再试一次。',
  Password: '密码',
  Cancel: '取消',
  Open: '打开',
  'This PDF is locked with a password.': '这个 PDF 有密码保护。',
  'Enter password': '输入密码',
  'Preparing page {0} of {1}': '正在准备第 {0} 页，共 {1} 页',
  'Viewer toolbar': '阅读工具栏',
};

export type Text = keyof typeof CHINESE;

export function text(english: Text, ...values: (string | number)[]): string {
  // With 3 as the value, 'Page {0}' gives "Page 3" or "第 3 页". A place is a single digit, and one
  // without a value would read "undefined".
  const pattern: string = isChinese ? CHINESE[english] : english;
  return pattern.replace(/\{(\d)\}/g, (_, at: string) => String(values[Number(at)]));
}
