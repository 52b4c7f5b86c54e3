/*
 * Chinese names for the Markdown themes, with a few view labels. Some theme names stay in Latin
 * script. A count of 1200 reads “1200 字”.
 */
import type en from '../en/markdown.ts';
import type { Translation } from '../translation.ts';

export default {
  mdThemeNote: '笔记',
  mdThemeJournal: '期刊论文',
  mdThemeOfficial: '公文',
  mdThemeHalvorn: '红头公文',
  mdThemeLight: '浅色',
  mdThemeDark: '深色',
  mdThemeWechat: '微信',
  mdThemeAntDesign: 'Ant Design',
  mdThemeVscodeLight: 'VS Code 浅色',
  mdThemeVscodeDark: 'VS Code 深色',
  mdThemeDracula: 'Dracula',
  mdLayout: '排版',
  mdExpandDiagram: '放大查看',
  mdWordCount: '{n} 字',
} satisfies Translation<typeof en>;
