// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { patchDocxPreview, rewriteDocxFontCss, themeEastAsiaFonts } from './docx-preview.ts';
import { expandDocxFontFamily, parseFontFamily, preferFangsongOverDocDefaults, quoteFont } from './font-families.ts';

/**
 * The FangSong stack as `expandDocxFontFamily` prints it, with quotes only around names that
 * contain spaces.
 */
const FANGSONG = '仿宋, FangSong, 仿宋_GB2312, STFangsong, "Source Han Serif SC", "Noto Serif CJK SC"';

// A generic name already in the list is not added again, so 'serif' stays in the middle. Noto Sans
// CJK SC ends several stacks: alone it counts as Heiti, but beside Arial it says nothing and the
// FangSong default applies.
test.each([
  ['Times New Roman', `"Times New Roman", ${FANGSONG}, serif`],
  ['Calibri, serif', `Calibri, serif, ${FANGSONG}`],
  ['黑体', /^黑体, SimHei, .*sans-serif$/],
  ['Noto Sans CJK SC', /^"Noto Sans CJK SC", 黑体.*sans-serif$/],
  ['Arial, Noto Sans CJK SC', /^Arial, "Noto Sans CJK SC", 仿宋.* serif$/],
  ['var(--docx-minorHAnsi-font)', /^var\(--docx-minorHAnsi-font\), var\(--docx-minorEastAsia-font\), 仿宋/],
  ['', ''],
])('the font list %j ends in fonts of its own family', (list, expanded) => {
  expect(expandDocxFontFamily(list)).toEqual(expanded instanceof RegExp ? expect.stringMatching(expanded) : expanded);
  // `patchDocxPreview` expands lists that it may have written itself, so a second expansion must
  // change nothing.
  expect(expandDocxFontFamily(expandDocxFontFamily(list))).toBe(expandDocxFontFamily(list));
});

test('Song beside a Latin font gives way to the FangSong of the paragraphs, and alone it stays', () => {
  expect(preferFangsongOverDocDefaults('Times New Roman, 宋体', '仿宋_GB2312')).toBe('Times New Roman, 仿宋_GB2312');
  expect(preferFangsongOverDocDefaults('宋体', '仿宋_GB2312')).toBe('宋体');
  // `!important` has to move behind the added names, or it would end up inside the list.
  expect(rewriteDocxFontCss('p { FONT-family : Arial, 宋体 !important; color: red }', '仿宋')).toMatch(
    /^p \{ font-family: Arial, 仿宋, FangSong.*serif !important; color: red \}$/,
  );
});

test('a font name out of a document never ends the list that it stands in', () => {
  const names = ['"x"; color: red; "y"', 'a;color:red', "'a\\'", 'x}*{color:red', 'a"b', 'var(--x);color:red', '"\\"'];
  for (const name of names) {
    // Removes one complete quoted string with its escapes. Anything left over would be text that
    // got out of the quotes.
    const rest = quoteFont(name).replace(/^"(?:[^"\\]|\\.)*"$/, '');
    expect(rest).toBe('');
    expect(parseFontFamily(quoteFont(name))).toEqual([name]);
  }
  expect(themeEastAsiaFonts('<a:majorFont><a:ea typeface=" 黑体 "/></a:majorFont>')).toEqual({
    major: '黑体',
    minor: '',
  });
});

test('a rendered document is patched once, however often that is asked', () => {
  document.body.innerHTML = `<div class="docx"><style>p { font-family: 宋体; line-height: calc(100% + 20pt) }</style>
    <p style="font-family: Arial; text-align: justify">Text</p></div>`;
  patchDocxPreview(document.body, { minor: '楷体', defaultParagraph: '仿宋' });
  const patched = document.body.innerHTML;
  patchDocxPreview(document.body, { minor: '楷体', defaultParagraph: '仿宋' });
  expect(document.body.innerHTML).toBe(patched);
  expect(patched).toMatch(/--docx-minorEastAsia-font: 楷体/);
  expect(patched).toMatch(/max\(20pt, 1\.2em\)/);
  // The document's own sheet, the theme's variables and the default font: the marks on the last
  // two keep a second call from adding them again.
  expect(document.querySelectorAll('style')).toHaveLength(3);
});
