// What the agent is told to do with the user's memory. What it removes is gone, so every text says how not to lose a fact.

import { targetOf } from '../memory/files.ts';
import type { Selection } from '../memory/browser.ts';
import { ARTIFACTS_DIR } from './artifacts.ts';

/**
 * The optional products of a run. Each flag adds a numbered step to the prompt, and either one
 * makes the closing step ask for the paths of what was made.
 */
export interface Extras {
  map: boolean;
  image: boolean;
}

/** What a run works on: the words for the user, and the sentence for the agent. */
export interface Scope {
  label: string;
  focus: string;
}

/**
 * The texts of one language. Entries that need a path, name or scope are functions; the rest are
 * fixed strings. Since both languages have this type, a text added for one fails the type check
 * until the other has it. The keys layered and apps must match the group ids, because
 * organizeScope looks them up with words[selection.id].
 */
interface Words {
  mainFile(target: string, file: string): string;
  layered: string;
  apps: string;
  file(name: string): string;
  all: string;
  intro(scope: string): string;
  notes: string;
  demand: string;
  scan: string;
  merge: string;
  archive: string;
  map(path: string): string;
  image(path: string): string;
  summary: string;
  /**
   * Appended straight to summary without a separator, so the English text begins with a space of
   * its own.
   */
  paths: string;
  /**
   * Goes out with both prompts, so a page that is written anew is held to the same rules as the
   * first one.
   */
  brief: string;
  fixIntro(path: string): string;
  fixReasons: string;
  fixPage: string;
  fixEnd: string;
}

const en: Words = {
  mainFile: (target, file) =>
    `Work on the entries of the main file ${file} (the memory tool's target "${target}"): remove duplicates, merge similar ` +
    'entries, tighten the wording, move details into fitting secondary files where that helps, and keep the index that ' +
    'points to them correct.',
  layered:
    'Work on the layered files (MEMORY-*, PROJECT-* and USER-*): remove duplicates, merge, tighten. Divide index and ' +
    'details between the files as memory_policy in your system prompt says. Change the files themselves with the memory tool.',
  apps:
    'Work on the APP-* files: remove duplicates, merge, and tighten what is out of date. Change the files themselves with ' +
    'the memory tool.',
  file: (name) =>
    `Work on the secondary file ${name}: remove duplicates, merge, tighten. Let memory_policy decide whether an entry belongs ` +
    "elsewhere. Change the file itself with the memory tool's read, write, add, replace and remove.",
  all:
    'Work on both main files, USER.md and MEMORY.md: remove duplicates, merge similar entries, tighten. Move details into ' +
    'secondary files as memory_policy says, and update the index. Make the changes with the memory tool; advice alone is no use.',
  intro: (scope) => `Please organize VovazoRE's long-term memory (${scope}).`,
  notes: "The user's own wishes for this run. Where they differ from what follows, they come first:",
  demand:
    'Really carry out all the steps below. Don’t stop at suggestions, and don’t ask for confirmation. Nothing that is still ' +
    'true may get lost: read an entry in full before you change it, keep every name, number, date, path and preference when ' +
    'you merge, and write a text to its new place before you remove it from the old one. Entries are renumbered by each ' +
    'change, so list them again before the next. Keep each entry in its own language. When in doubt, leave an entry alone.',
  scan:
    "Scan: read everything in scope with the memory tool's list, read and search. Find what is duplicated, out of date, " +
    'mergeable, or too detailed for where it stands.',
  merge:
    "Merge: remove duplicates, merge similar entries and tighten the wording, by really changing the files with the tool's " +
    'add, replace and remove (or write).',
  archive:
    'Archive: move details into fitting secondary files as memory_policy says, and update the pointers in the index of MEMORY.md.',
  map: (path) =>
    `Memory map: when the memory is organized, write one complete standalone HTML page with write_file to ${path}. ` +
    'It has to follow this brief:',
  image: (path) =>
    'Theme image: call the llm tool’s action list and choose the best model with the capability "image". With the action ' +
    'image, make an illustration of about 1280x720, abstracted from the broad themes of USER and MEMORY, without any text ' +
    `or watermark, and save it (save_to) to ${path}. If there is no image model, skip this step and say so in the summary.`,
  summary:
    'Wrap up: answer with a bullet list of the changes, in one or two short paragraphs’ worth: what was merged, what moved ' +
    'to which file, and every entry that was removed, by name and with the reason.',
  paths: ' At the end, give the paths of what was made.',
  brief: `DESIGN BRIEF (mandatory)
1. One self-contained page: all CSS and JavaScript inline. No external scripts, fonts, CDNs, "/lib/" paths or linked images.
2. No chart or diagram library of any kind: no Mermaid, no ECharts, no D3, no Tailwind from a CDN.
3. Look: minimal, in the manner of macOS. Much white space; the system font stack (-apple-system, BlinkMacSystemFont, "SF Pro Text", "Helvetica Neue", sans-serif); a light background of about #f5f5f7, text #1d1d1f, secondary text #86868b; thin dividers; large rounded cards (16 to 22 px); light shadows or none.
4. Structure: the large title "Memory map" with one line below it. Then the layers (USER, MEMORY, principles, environment, projects, APP and so on) as a grid of cards or a tree, each with a few pills. At most very light CSS motion (fade, hover), and folding in plain JavaScript where it helps.
5. Content: how the organized memory is laid out, by file names and tags. Never anything from inside the MEMORY-secrets file. The page is in English.
6. Responsive: one column on narrow screens and several on wide ones, with a viewport meta element.`,
  fixIntro: (path) =>
    `The VovazoRE memory map at ${path} has failed its check. Write it anew, over the old page, with write_file, right now.`,
  fixReasons: 'What was wrong:',
  fixPage: 'The old page, for its content only. The look is to be made afresh after the brief below:',
  fixEnd: 'Don’t ask for confirmation. When the page is written, say in one sentence what you did.',
};

/**
 * Not a literal translation: its brief asks for a Chinese page where the English one asks for an
 * English page. A rule changed in one language has to be carried over by hand.
 */
const zhCN: Words = {
  mainFile: (target, file) =>
    `整理主文件 ${file} 的条目（memory 工具的 target 为 "${target}"）：去重、合并相近内容、精简措辞；` +
    '必要时把细节移入合适的二级文件，并更新索引指针。',
  layered:
    '整理分层文件（MEMORY-*、PROJECT-*、USER-*）：去重、合并、精简；按系统提示中的 memory_policy 安排索引与明细文件；' +
    '直接用 memory 工具修改这些文件。',
  apps: '整理 APP-* 文件：去重、合并、精简过时内容；直接用 memory 工具修改这些文件。',
  file: (name) =>
    `整理二级文件 ${name}：去重、合并、精简；按 memory_policy 判断条目是否应移到别处；` +
    '直接用 memory 工具的 read、write、add、replace、remove 修改。',
  all:
    '整理 USER.md 与 MEMORY.md 两个主文件：去重、合并相近条目、精简；按 memory_policy 把细节移入二级文件并更新索引；' +
    '用 memory 工具实际写入，不要只给建议。',
  intro: (scope) => `请整理 VovazoRE 的长期记忆（${scope}）。`,
  notes: '以下是用户自己的整理想法，与后文不一致时以此为先：',
  demand:
    '请真正执行以下全部步骤，不要只给建议，也不要请求确认。仍然有效的信息一条都不能丢：修改前先完整阅读该条目；' +
    '合并时保留所有人名、数字、日期、路径和偏好；先写入新位置，再删除旧位置。每次修改后条目会重新编号，下一次修改前请重新列出。' +
    '条目保持原来的语言。拿不准的条目不要动。',
  scan: '扫描：用 memory 工具的 list、read、search 读取范围内的全部内容，找出重复、过时、可合并、可拆分的条目。',
  merge: '整合：去重、合并相近条目、精简措辞，并用 memory 工具的 add、replace、remove（或 write）真正修改文件。',
  archive: '归档：按 memory_policy 把细节移入合适的二级文件，并更新 MEMORY.md 中的索引指针。',
  map: (path) => `记忆图谱：整理完成后，用 write_file 写一个完整独立的 HTML 页面到 ${path}，并遵守以下设计规范：`,
  image: (path) =>
    '主题插画：调用 llm 工具的 list，选出能力为 "image" 的最佳模型；再用它的 image 生成一张约 1280x720 的主题插画，' +
    `从 USER 与 MEMORY 的高层标签中抽象而来，不含文字和水印，保存（save_to）到 ${path}。没有图像模型时跳过此步，并在总结中说明。`,
  summary:
    '收尾：用要点列出本次改动，篇幅一两段：合并了什么、什么移到了哪个文件，以及删除的每一条（写明是哪条、为什么）。',
  paths: '最后给出所生成文件的路径。',
  brief: `设计规范（必须遵守）
1. 单个自包含页面：CSS 与脚本全部内联；不得引用外部脚本、字体、CDN、"/lib/" 路径或外链图片。
2. 不得使用任何图表库：不用 Mermaid、ECharts、D3，也不用 CDN 上的 Tailwind。
3. 外观：macOS 式极简，大量留白；系统字体（-apple-system, BlinkMacSystemFont, "SF Pro Text", "Helvetica Neue", sans-serif）；浅色背景约 #f5f5f7，正文 #1d1d1f，次要文字 #86868b；细分隔线；大圆角卡片（16 至 22 px）；阴影极轻或没有。
4. 结构：大标题“记忆图谱”和一行副标题；其下把各层（USER、MEMORY、原则、环境、项目、APP 等）排成卡片网格或树形列表，每层若干胶囊标签；最多使用很轻的 CSS 动效（淡入、悬停），可用原生脚本做折叠，点到为止。
5. 内容：整理后记忆的结构（文件名与标签），绝不出现 MEMORY-secrets 文件的正文；页面界面为中文。
6. 响应式：窄屏单列，宽屏多列；必须有 viewport meta。`,
  fixIntro: (path) => `VovazoRE 记忆图谱页面 ${path} 未通过校验。请立即用 write_file 重写并覆盖该文件。`,
  fixReasons: '未通过的原因：',
  fixPage: '当前页面（仅供参考内容，外观请按下面的规范重做）：',
  fixEnd: '不要请求确认。写好后用一句话说明做了什么。',
};

/**
 * Counted in UTF-16 units, as slice does. It bounds the share of the old page in the fix prompt:
 * of 10,000 units the agent sees the first 3,500.
 */
const OLD_PAGE_MAX = 3500;

/**
 * Anything but the exact code 'zh-CN' gets English, 'zh' and 'zh-TW' included.
 */
export const wordsFor = (lang: string): Words => (lang === 'zh-CN' ? zhCN : en);

/** What is organized, by what is selected. */
export function organizeScope(
  selection: Selection | null,
  words: Words,
  groupLabel: (id: 'layered' | 'apps') => string,
): Scope {
  if (!selection) return { label: 'USER.md / MEMORY.md', focus: words.all };
  if (selection.kind === 'group' && (selection.id === 'layered' || selection.id === 'apps')) {
    return { label: groupLabel(selection.id), focus: words[selection.id] };
  }
  // Of the groups left, 'user' means USER.md and any other id means MEMORY.md. A single file
  // brings its own name.
  const file = selection.kind === 'group' ? (selection.id === 'user' ? 'USER.md' : 'MEMORY.md') : selection.file;
  // What targetOf returns decides the text, not the kind of selection: a file with a target gets
  // the main-file wording, even when it was picked singly, and one without gets the secondary-file
  // wording.
  const target = targetOf(file);
  return { label: file, focus: target ? words.mainFile(target, file) : words.file(file) };
}

/**
 * Builds the whole order for one run: opening sentence, scope, the user's notes, the ground rules,
 * then the numbered steps. A caller can pass now to get a fixed stamp in the file names.
 */
export function buildOrganizePrompt(
  scope: Scope,
  extras: Extras,
  notes: string,
  words: Words,
  now = new Date(),
): string {
  // Taken once, so the map and the picture of one run carry the same stamp.
  const stamp = artifactStamp(now);
  // These stand in the order of STEPS in run.ts, by which the progress is shown, so the two have
  // to change together.
  const steps = [words.scan, words.merge, words.archive];
  // The brief belongs to this step but has numbered points of its own, so a blank line sets it
  // off. The newline at its end leaves another blank line before the next step, as steps are
  // joined by a single newline.
  if (extras.map) steps.push(`${words.map(`${ARTIFACTS_DIR}/memory-map-${stamp}.html`)}\n\n${words.brief}\n`);
  if (extras.image) steps.push(words.image(`${ARTIFACTS_DIR}/memory-portrait-${stamp}.png`));
  // Comes after whatever was added: without extras it is step 4, with both of them step 6.
  steps.push(words.summary + (extras.map || extras.image ? words.paths : ''));
  // Blank lines part the sections. Notes of nothing but white space drop out with their heading;
  // others stand ahead of words.demand, because their heading gives them precedence over what
  // follows.
  return [
    words.intro(scope.label),
    scope.focus,
    ...(notes.trim() ? [`${words.notes}\n${notes.trim()}`] : []),
    words.demand,
    steps.map((step, at) => `${at + 1}. ${step}`).join('\n'),
  ].join('\n\n');
}

/**
 * repairMap in run.ts sends this once per round, with the error of the latest check and the page
 * as last read. The brief has to come after the old page, since fixPage refers to the one below.
 */
export function buildMapFixPrompt(path: string, reasons: string, page: string, words: Words): string {
  return [
    words.fixIntro(path),
    `${words.fixReasons}\n${reasons}`,
    `${words.fixPage}\n\`\`\`html\n${page.slice(0, OLD_PAGE_MAX)}\n\`\`\``,
    words.brief,
    words.fixEnd,
  ].join('\n\n');
}

/** "2026-07-12_235612" */
function artifactStamp(now: Date): string {
  const pad = (value: number) => String(value).padStart(2, '0');
  // getMonth counts from 0, so July is 6 and becomes 07. With the year first and padded parts,
  // names sort by time.
  const day = [now.getFullYear(), pad(now.getMonth() + 1), pad(now.getDate())].join('-');
  // Local time, like the date. pad takes one argument, so the index that map passes along is
  // ignored: 23, 5 and 9 become 230509.
  return `${day}_${[now.getHours(), now.getMinutes(), now.getSeconds()].map(pad).join('')}`;
}
