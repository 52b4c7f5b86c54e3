// Makes the film of the feature tour, assets/knowledge.mp4 and its poster, from the built program:
//   node scripts/data/tour-film.ts
// The scenes last as long as the tour says, whatever time the program took for them.
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { paneOf } from '../../test/support/browser/chat-pane.ts';
import { openShell } from '../../test/support/browser/shell.ts';
import { tempDir } from '../../test/support/home.ts';
import { cleanUp } from '../../test/support/lifetime.ts';
import { call, type ChatRequest } from '../../test/support/model.ts';
import { ROOT } from '../build/tree.ts';

const OUT = join(ROOT, 'apps/ostrel-demo-app/assets');
/** A small screen, so that its texts can be read in the tour's window. */
const [WIDTH, HEIGHT] = [1040, 650];
const FILM_WIDTH = 1280;
const MENU_BAR = 28;

const REQUEST = '介绍一下知识库能做什么，并把介绍存进知识库。';
const QUESTION = '从知识库得到的回答，怎么核实？';
const TITLE = '知识库能做什么';
const NOTE = `知识库把你的资料放在一处，随时可以查找和提问。

## 收集

- 写笔记，或导入 PDF、Word、网页和图片
- 用文件夹和标签整理，也可以交给智能体整理

## 提问

- 用自己的话提问，智能体先检索，再回答
- 每条回答都注明出处，点一下就能跳到原文核实

## 积累

- 对话里的好答案，可以直接存成文档
- 相关的文档会互相推荐，越用越好找`;

interface Frame {
  file: string;
  /** In seconds. */
  at: number;
}

const lastResult = ({ messages }: ChatRequest) => JSON.stringify(messages.findLast(({ role }) => role === 'tool'));

/** The text in the pieces in which a model sends it. */
async function* spoken(text: string): AsyncGenerator<string> {
  for (const piece of text.match(/[^]{1,4}/g) ?? []) {
    await new Promise((resolve) => setTimeout(resolve, 45));
    yield piece;
  }
}

/** Collects the page's frames while a scene runs. */
async function camera(page: Page) {
  const dir = tempDir();
  const session = await page.context().newCDPSession(page);
  let frames: Frame[] = [];
  let count = 0;
  session.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
    const file = join(dir, `${++count}.jpg`);
    writeFileSync(file, Buffer.from(data, 'base64'));
    frames.push({ file, at: metadata.timestamp ?? Date.now() / 1000 });
    session.send('Page.screencastFrameAck', { sessionId }).catch(() => {
      // The film is over.
    });
  });
  await session.send('Page.startScreencast', { format: 'jpeg', quality: 92, maxWidth: FILM_WIDTH });

  /** The frames of what `play` does, as lines for the film's list, stretched or pressed to `seconds`. */
  async function scene(seconds: number, play: () => Promise<unknown>): Promise<string[]> {
    frames = frames.slice(-1);
    const start = Date.now() / 1000;
    await play();
    const length = Date.now() / 1000 - start;
    const shown = frames.map(({ file, at }) => ({ file, at: Math.max(0, at - start) }));
    return shown.flatMap(({ file, at }, index) => {
      const until = shown[index + 1]?.at ?? length;
      return [`file '${file}'`, `duration ${((Math.max(0, until - at) * seconds) / length).toFixed(4)}`];
    });
  }
  return { scene, stop: () => session.send('Page.stopScreencast') };
}

async function type(input: Locator, text: string): Promise<void> {
  await input.click();
  await input.pressSequentially(text, { delay: 90 });
  await input.page().waitForTimeout(500);
  await input.press('Enter');
}

const { page, openApp, model } = await openShell({
  viewport: { width: WIDTH, height: HEIGHT },
  deviceScaleFactor: 2,
  locale: 'zh-CN',
  config: { ui: { language: 'zh-CN' }, security: { approval: 'auto' } },
});
const window = await openApp('knowledge');
await page.evaluate(([w, h]) => Object.assign(shell.store.windows[0] ?? {}, { x: 0, y: 0, w, h }), [
  WIDTH,
  HEIGHT - MENU_BAR,
] as const);
const { pane, input } = paneOf(window);
await input.waitFor();
await page.waitForTimeout(1500);

model.say(
  call('knowledge', { action: 'list', target: 'kb' }),
  (request) =>
    call('knowledge', {
      action: 'create',
      target: 'entry',
      kb: /b_\w+/.exec(lastResult(request))?.[0],
      title: TITLE,
      content: NOTE,
      previewStyle: 'note',
    }),
  { text: spoken(`已经存好了，文档叫《${TITLE}》。它介绍了收集、提问和积累三个方面，你可以随时打开补充。`) },
);
const { scene, stop } = await camera(page);
const scenes = [
  await scene(15.02, async () => {
    await type(input, REQUEST);
    await pane.getByText('随时打开补充').waitFor();
    await page.waitForTimeout(1200);
  }),
  await scene(2.08, async () => {
    await window.getByText(TITLE, { exact: true }).first().click();
    await window.frameLocator('.omd-frame').getByText('越用越好找').waitFor();
    await page.waitForTimeout(1500);
  }),
  await scene(10.9, async () => {
    const cite = (request: ChatRequest) => /[\w-]+\/k_\w+#\d+/.exec(lastResult(request))?.[0] ?? '';
    model.say(call('knowledge', { action: 'search', query: '回答 出处 核实' }), (request) => ({
      text: spoken(`每条回答都注明出处，点一下出处就能跳到原文核实。[${cite(request)}]`),
    }));
    await pane.getByRole('button', { name: '新对话' }).click();
    await type(input, QUESTION);
    await pane.locator('.cv-cite').first().waitFor();
    await page.waitForTimeout(2500);
  }),
];

await stop();

const list = join(tempDir(), 'frames.txt');
writeFileSync(list, `${scenes.flat().join('\n')}\n`);
const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-loglevel', 'error', '-y', ...args]);
const film = join(OUT, 'knowledge.mp4');
const belowMenuBar = `crop=iw:ih*${1 - MENU_BAR / HEIGHT}:0:ih*${MENU_BAR / HEIGHT},scale=${FILM_WIDTH}:-2,fps=30`;
const codec = [
  '-c:v',
  'libx264',
  '-crf',
  '27',
  '-preset',
  'veryslow',
  '-pix_fmt',
  'yuv420p',
  '-movflags',
  '+faststart',
];
ffmpeg('-f', 'concat', '-safe', '0', '-i', list, '-vf', belowMenuBar, ...codec, film);
ffmpeg('-ss', '16.8', '-i', film, '-frames:v', '1', join(OUT, 'knowledge-poster.png'));
await cleanUp();
process.exit();
