/** A part of a sentence that differs from case to case. `looked up` parts are translated themselves. */
type Shown = (parts: readonly string[], lookUp: (text: string) => string) => string;

/**
 * Titles of the chart wizard's steps, used by the Chart Wizard phrase below and by nothing else
 * here. A title counts only when it matches a key exactly, capitals included; runs of spaces were
 * already made single by tr before the phrase is tried. With these entries, "Chart Wizard - Step 1
 * of 4 - Chart Type" becomes "图表向导 - 第 1 步，共 4 步 - 图表类型". The same words standing alone on a page
 * don't get their translation from here, since tr reads its own table.
 */
const WIZARD_STEPS: Readonly<Record<string, string>> = {
  'Chart Type': '图表类型',
  'Chart Source Data': '图表源数据',
  'Chart Options': '图表选项',
  'Chart Location': '图表位置',
};

/**
 * A title that isn't listed comes back unchanged, so "Gadget" stays English inside an otherwise
 * Chinese heading. The check for own keys matters because a plain object also answers to inherited
 * names: "constructor" would otherwise give a function instead of a text. Unlike the Format Cells
 * phrase, which passes its name to lookUp, the wizard phrase doesn't ask the general dictionary,
 * so a new step has to be added to the table above to be translated.
 */
const stepName = (name: string) => (Object.hasOwn(WIZARD_STEPS, name) ? (WIZARD_STEPS[name] ?? name) : name);

/** Texts that carry numbers or names. The first one that fits a text as a whole translates it. */
export const PHRASES: readonly (readonly [english: RegExp, chinese: Shown])[] = [
  [/^Page (\d+)$/, ([n]) => `第 ${n} 页`],
  [/^Sec (\d+)$/, ([n]) => `第 ${n} 节`],
  [/^Slide (\d+)$/, ([n]) => `幻灯片 ${n}`],
  [/^Slide (\d+) of (\d+)$/, ([n, m]) => `幻灯片第 ${n} 张，共 ${m} 张`],
  [/^Page (\d+) of (\d+)$/, ([n, m]) => `第 ${n} 页，共 ${m} 页`],
  [/^(\d+) Columns?$/, ([n]) => `${n} 栏`],
  [/^No commands match “(.*)”$/, ([query]) => `没有匹配「${query}」的命令`],
  [/^(.+) \(Headings\)$/, ([font]) => `${font}（标题）`],
  [/^(.+) \(Body\)$/, ([font]) => `${font}（正文）`],
  [/^Select All (\d+) Instance\(s\)$/, ([n]) => `全选 ${n} 处`],
  [/^Clear Formatting of (\d+) Instance\(s\)$/, ([n]) => `清除 ${n} 处的格式`],
  [
    /^(.+) is not installed on this computer; (.+) is used on screen and in print\.$/,
    ([font, other]) => `${font} 未安装在这台电脑上，屏幕和打印使用 ${other}。`,
  ],
  [
    /^Chart Wizard - Step (\d+) of (\d+) - (.+)$/,
    ([n, m, name = '']) => `图表向导 - 第 ${n} 步，共 ${m} 步 - ${stepName(name)}`,
  ],
  [/^Format Cells - (.+)$/, ([name = ''], lookUp) => `单元格格式 - ${lookUp(name)}`],
  [/^Do you want to save the changes to (.+)\?$/, ([name]) => `是否保存对 ${name} 的更改？`],
  [/^Do you want to save the changes you made to '(.+)'\?$/, ([name]) => `是否保存对“${name}”的更改？`],
  [/^Do you want to save the changes you made to (.+)\?$/, ([name]) => `是否保存对 ${name} 的更改？`],
  [/^Do you want to change the default language to (.+)\?$/, ([name]) => `是否将默认语言更改为 ${name}？`],
  [
    /^Do you want to change the default font to (.+)\? This change will affect all new documents based on the NORMAL template\.$/,
    ([font]) => `是否将默认字体更改为 ${font}？此更改会影响基于 NORMAL 模板的所有新文档。`,
  ],
  [/^Do you want to delete style (.+)\?$/, ([name = ''], lookUp) => `是否删除样式 ${lookUp(name)}？`],
  [/^A style named (.+) already exists\.$/, ([name]) => `名为 ${name} 的样式已存在。`],
  [/^Enter a number between (.+) and (.+)\.$/, ([least, most]) => `请输入介于 ${least} 和 ${most} 之间的数字。`],
  [
    /^Corvel has completed its search and has made (\d+) replacements?\.$/,
    ([count]) => `搜索完成，已替换 ${count} 处。`,
  ],
  [
    /^The total time for the slide show was (.+)\. Do you want to keep the new slide timings\?$/,
    ([time]) => `幻灯片放映总时间为 ${time}。是否保留新的排练时间？`,
  ],
  [/^'(.+)' is protected\.$/, ([name]) => `“${name}”已受保护。`],
  [/^'(.+)' contains no tables to open\.$/, ([name]) => `“${name}”中没有可打开的表格。`],
  [/^The file could not be saved: (.+)$/, ([reason]) => `无法保存文件：${reason}`],
  [/^(.+) could not be opened: (.+)$/, ([name, reason]) => `无法打开 ${name}：${reason}`],
  [/^The password is incorrect\. .+$/, () => '密码不对。'],
  [/^A "?(.)"? is missing$/, ([sign]) => `缺少“${sign}”`],
  [/^"(.)" has no meaning here$/, ([sign]) => `此处的“${sign}”没有意义`],
  [/^Formula result = (.*)$/, ([result]) => `公式结果 = ${result}`],
  [/^Detect automatically \((.+)\)$/, ([encoding]) => `自动检测（${encoding}）`],
  [/^Wheel Clockwise, (\d+) Spokes?$/, ([count]) => `轮子，顺时针，${count} 根轮辐`],
];
