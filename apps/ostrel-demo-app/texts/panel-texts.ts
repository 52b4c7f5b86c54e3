/*
 * Supplies the wording of the contact, advice and credits panels in English and Chinese. Both
 * languages are typed by one interface, so a text that is missing in either of them fails the type
 * check. The tour picks one through `L[os.lang]` and passes it on as `panelTexts`. Mail addresses
 * and the pages behind the QR codes are built from one shared domain, so they cannot differ
 * between languages.
 */
import { KESSAM_DOMAIN } from '../../../src/common/gateway-links.ts';
import type { Request } from './tour-texts.ts';

/**
 * The names double as keys of `tabs` and as the `panel` of the tour's ability view, so a new panel
 * needs a tab label in each language.
 */
export type Panel = 'contact' | 'advice' | 'credits';

/** What the program uses a component for. */
export type Role = 'framework' | 'documents' | 'editing' | 'drawing' | 'icons' | 'fonts' | 'tools';

/**
 * The prefixes group the fields by panel: `contact`, `adv` and `cr`. The fields are plain strings
 * without placeholders, ready to be shown as they are.
 */
interface PanelTexts {
  tabs: Record<Panel, { label: string }>;
  /**
   * These are requests like those of the tour's scenes: a short label, and a longer prompt for the
   * chat.
   */
  wChips: readonly Request[];

  contactTitle: string;
  contactFeedback: string;
  contactSub: string;
  qrSupport: string;
  qrGroup: string;
  biz: string;
  bizEmail: string;
  support: string;
  supportEmail: string;
  hours: string;
  hoursVal: string;

  advTitle: string;
  advSub: string;
  /**
   * `icon` is a name, not a text, and stays the same in each language; `t` is the card's heading
   * and `d` its explanation.
   */
  advCards: readonly { icon: string; t: string; d: string }[];
  advBtn: string;
  advFoot: string;

  crTitle: string;
  crLead: string;
  crBody: string;
  /**
   * The column keys match the fields of `Credit`, except that its `url` has no column heading.
   */
  crCols: Record<'name' | 'ver' | 'lic' | 'role', string>;
  /**
   * A new `Role` has to be named here in both languages before the code compiles, so a credit
   * can't end up with a role that has no wording.
   */
  crRoles: Record<Role, string>;
  crThanks: string;
}

/**
 * Spread into both languages below, which fills `bizEmail` and `supportEmail`. Neither is written
 * out there, so a change of domain or mailbox is made once.
 */
const addresses = { bizEmail: `business@${KESSAM_DOMAIN}`, supportEmail: `support@${KESSAM_DOMAIN}` };

/** The pages behind the two QR codes. */
export const SUPPORT_PAGE = `https://${KESSAM_DOMAIN}/support`;
export const GROUP_PAGE = `https://${KESSAM_DOMAIN}/community`;

/**
 * Quotation marks and apostrophes inside the texts are typographic, so they don't end the
 * single-quoted strings.
 */
const en: PanelTexts = {
  tabs: { contact: { label: 'Contact' }, advice: { label: 'Tips for building apps' }, credits: { label: 'Credits' } },
  wChips: [
    {
      label: 'What can you do?',
      prompt: 'Show me what you can do, with five examples that I can try right now. One line each.',
    },
    {
      label: 'Get to know me',
      prompt:
        'Ask me five short questions about my work, my interests and how I like answers to be. Then remember what will help you in later conversations.',
    },
    {
      label: 'Build me a small app',
      prompt:
        'Build me a simple habit tracker as an app for this desktop: habits, a tick for each day, and the streak.',
    },
  ],

  contactTitle: 'Contact',
  contactFeedback: 'Tell us what works, what doesn’t, and what you miss.',
  contactSub: 'Scan a code with your phone, or write to us.',
  qrSupport: 'Support',
  qrGroup: 'User group',
  biz: 'Business',
  support: 'Support',
  ...addresses,
  hours: 'Hours',
  hoursVal: 'Monday to Friday, 9:00 to 18:00 (UTC+8)',

  advTitle: 'Build your own app',
  advSub: 'Describe it in the chat, and the agent writes it, tries it out and opens it.',
  advCards: [
    {
      icon: 'target',
      t: 'Name the purpose',
      d: 'Say who uses it and what for. “For my weekly shopping” says more than “a list app”.',
    },
    {
      icon: 'layers',
      t: 'Start small',
      d: 'Ask for the one thing that you need first. Add the rest when you have used it.',
    },
    { icon: 'eye', t: 'Say how it should look', d: 'A tidy list, big buttons, one colour: a few words go a long way.' },
    { icon: 'database', t: 'Mention your data', d: 'Name the files it should read, and what it should remember.' },
    {
      icon: 'chatDots',
      t: 'Point at what’s wrong',
      d: 'Describe what you did and what you saw. The agent finds the place.',
    },
    {
      icon: 'package',
      t: 'Keep it or share it',
      d: 'The app stays on your desktop. You can export it as a file, too.',
    },
  ],
  advBtn: 'Describe an app',
  advFoot: 'Apps run with your rights, so open only those that you trust.',

  crTitle: 'Standing on many shoulders',
  crLead: 'This desktop is made with open-source work.',
  crBody:
    'These are the libraries and typefaces that its pages use directly. The full list, with every licence text, is under Settings → About.',
  crCols: { name: 'Component', ver: 'Version', lic: 'Licence', role: 'Used for' },
  crRoles: {
    framework: 'The interface',
    documents: 'Reading and writing documents',
    editing: 'Editing text and code',
    drawing: 'Charts, diagrams and 3D',
    icons: 'Icons',
    fonts: 'Typefaces',
    tools: 'Tools behind the scenes',
  },
  crThanks: 'Thank you to everyone who wrote, mended and shared them.',
};

/**
 * Card order and icon names follow the English texts; only the words differ. The opening hours
 * name Beijing time where the English says UTC+8, which is the same offset.
 */
const zhCN: PanelTexts = {
  tabs: { contact: { label: '联系我们' }, advice: { label: '制作应用的建议' }, credits: { label: '开源致谢' } },
  wChips: [
    { label: '你能做什么？', prompt: '用五个我现在就能试的例子，告诉我你能做什么，每个一行。' },
    {
      label: '先认识一下我',
      prompt: '问我五个简短的问题，了解我的工作、兴趣和喜欢的回答方式，然后记住对以后对话有用的内容。',
    },
    { label: '给我做个小应用', prompt: '给这个桌面做一个简单的习惯打卡应用：习惯列表、每天打勾、连续天数。' },
  ],

  contactTitle: '联系我们',
  contactFeedback: '哪里好用、哪里不好用、还缺什么，都请告诉我们。',
  contactSub: '用手机扫码，或者给我们写信。',
  qrSupport: '客服',
  qrGroup: '用户群',
  biz: '商务合作',
  support: '技术支持',
  ...addresses,
  hours: '服务时间',
  hoursVal: '周一至周五 9:00–18:00（北京时间）',

  advTitle: '做一个自己的应用',
  advSub: '在对话里描述它，智能体会写好、试用，然后打开给你。',
  advCards: [
    { icon: 'target', t: '说清用途', d: '谁来用、用来做什么。“每周买菜用”比“一个清单应用”更有用。' },
    { icon: 'layers', t: '从小处开始', d: '先要最需要的那一件事，用过之后再慢慢添加。' },
    { icon: 'eye', t: '说说样子', d: '整齐的列表、大按钮、一种颜色，几个词就够了。' },
    { icon: 'database', t: '提到数据', d: '告诉它要读哪些文件，要记住什么。' },
    { icon: 'chatDots', t: '指出问题', d: '说说你做了什么、看到了什么，它会找到出错的地方。' },
    { icon: 'package', t: '留着用，或分享', d: '应用会留在桌面上，也可以导出成一个文件。' },
  ],
  advBtn: '描述一个应用',
  advFoot: '应用以你的权限运行，请只打开信得过的应用。',

  crTitle: '站在许多人的肩膀上',
  crLead: '这个桌面离不开开源社区的成果。',
  crBody: '下面是页面直接用到的代码库和字体。完整名单和每份许可证的全文，在“设置 → 关于”里。',
  crCols: { name: '组件', ver: '版本', lic: '许可证', role: '用途' },
  crRoles: {
    framework: '界面',
    documents: '读写文档',
    editing: '编辑文字和代码',
    drawing: '图表、图形和 3D',
    icons: '图标',
    fonts: '字体',
    tools: '幕后工具',
  },
  crThanks: '感谢每一位编写、修补和分享它们的人。',
};

/**
 * The keys have to match the values of `os.lang`, because the tour indexes this object with it
 * directly and has no fallback language.
 */
export const L = { en, 'zh-CN': zhCN };
