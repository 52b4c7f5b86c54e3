/*
 * Feeds English labels to the translator and compares the Chinese that comes back; an empty string
 * means that there is no translation. Importing chinese.ts fills the global table that these
 * lookups read.
 */
import { expect, test } from 'vitest';
import { addChinese, chinese } from './chinese.ts';

test.each([
  ['Save  As ', '另存为'],
  ['Save &As...', '另存为...'],
  ['Options…', '选项…'],
  ['Name:', '名称：'],
  ['Font (Ctrl+D)...', '字体 (Ctrl+D)...'],
  ['File ▸ Save As...', '文件 ▸ 另存为...'],
  ['Format ▸ Gadget', '格式 ▸ Gadget'],
  ['Gadget ▸ Widget', ''],
  ['save as', ''],
  ['constructor', ''],
  ['Page 3 of 12', '第 3 页，共 12 页'],
  ['The password is incorrect. Try again.', '密码不对，请再试一次。'],
  ['The password is incorrect. Check the keyboard.', '密码不对。'],
  ['Format Cells - Number', '单元格格式 - 数字'],
  ['Chart Wizard - Step 1 of 4 - Gadget', '图表向导 - 第 1 步，共 4 步 - Gadget'],
  ['Do you want to delete style Heading 1?', '是否删除样式 标题 1？'],
  ['{0} KB', ''],
])('%s', (english, expected) => {
  // Passing false for the Mac flag keeps the results the same on whatever machine the tests run.
  expect(chinese.override(english, english, false)).toBe(expected);
});

test("a Mac shows its own keys, and a page's own texts replace none", () => {
  expect([chinese.override('Ctrl|key', 'Ctrl', true), chinese.override('Ctrl|key', 'Ctrl', false)]).toEqual(['⌘', '']);
  expect([chinese.prettyKey('Ctrl+Shift+E', true), chinese.prettyKey('Ctrl+Shift+E', false)]).toEqual([
    '⌘⇧E',
    'Ctrl+Shift+E',
  ]);
  // Save As is already in the table and keeps its text, while Gizmo is new and goes in.
  addChinese({ 'Save As': '别的', Gizmo: '小玩意' });
  expect([chinese.tr('Save As'), chinese.tr('Gizmo')]).toEqual(['另存为', '小玩意']);
});
