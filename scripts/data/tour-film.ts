// Makes the films of the feature tour, one for each language, and their posters from the built program:
//   node scripts/data/tour-film.ts [zh-CN] [en]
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
/**
 * The height of the strip above the app's window, in the same pixels as `HEIGHT`. The window is
 * laid out below it, and the film is cropped by it.
 */
const MENU_BAR = 28;

const SCRIPTS = {
  'zh-CN': {
    suffix: '',
    request: '介绍一下知识库能做什么，并把介绍存进知识库。',
    title: '知识库能做什么',
    note: `知识库把你的资料放在一处，随时可以查找和提问。

## 收集

- 写笔记，或导入 PDF、Word、网页和图片
- 用文件夹和标签整理，也可以交给智能体整理

## 提问

- 用自己的话提问，智能体先检索，再回答
- 每条回答都注明出处，点一下就能跳到原文核实

## 积累

- 对话里的好答案，可以直接存成文档
- 相关的文档会互相推荐，越用越好找`,
    saved: '已经存好了，文档叫《知识库能做什么》。它介绍了收集、提问和积累三个方面，你可以随时打开补充。',
    newChat: '新对话',
    question: '从知识库得到的回答，怎么核实？',
    query: '回答 出处 核实',
    answer: '每条回答都注明出处，点一下出处就能跳到原文核实。',
    keyDelay: 90,
  },
  en: {
    suffix: '-en',
    request: 'Introduce the knowledge base, and save that as a document.',
    title: 'What the knowledge base does',
    note: `The knowledge base keeps your material in one place, where you can search it and ask about it.

## Collect

- Write notes, or import PDFs, Office files, web pages and pictures
- Sort them into folders and by tags, or let the agent do it

## Ask

- Ask in your own words: the agent searches before it answers
- Each answer names its sources, and a click leads to the original

## Build up

- Good answers become documents of their own
- Related documents point to each other`,
    saved:
      'Saved as “What the knowledge base does”. It covers collecting, asking and building up. Open it any time to add more.',
    newChat: 'New chat',
    question: 'How do I check an answer?',
    query: 'answer sources original',
    answer: 'Each answer names its sources. Click one, and you are at the original.',
    keyDelay: 45,
  },
};

/**
 * One picture of the screencast. `at` counts from the epoch when the frame arrives, and from the
 * start of the scene once `scene` has converted it.
 */
interface Frame {
  file: string;
  /** In seconds. */
  at: number;
}

/**
 * Gives the newest tool result as JSON text, in which the scripted replies look up ids that exist
 * only at run time.
 */
const lastResult = ({ messages }: ChatRequest) => JSON.stringify(messages.findLast(({ role }) => role === 'tool'));

/** The text in the pieces in which a model sends it. */
async function* spoken(text: string): AsyncGenerator<string> {
  // `[^]` matches line breaks too, so the pieces join to exactly the given text. "New chat" comes
  // as "New " and "chat"; an empty text has no match and yields nothing.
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
  // The handler adds to whatever array `frames` holds at that moment, so `scene` can start a new
  // one without registering again.
  session.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
    // The number runs on through all scenes, because the list for ffmpeg names their files
    // together at the end.
    const file = join(dir, `${++count}.jpg`);
    writeFileSync(file, Buffer.from(data, 'base64'));
    frames.push({ file, at: metadata.timestamp ?? Date.now() / 1000 });
    // Chromium holds back further frames until the earlier ones are acknowledged, so without this
    // the screencast would stall.
    session.send('Page.screencastFrameAck', { sessionId }).catch(() => {
      // The film is over.
    });
  });
  await session.send('Page.startScreencast', { format: 'jpeg', quality: 92, maxWidth: FILM_WIDTH });

  /** The frames of what `play` does, as lines for the film's list, stretched or pressed to `seconds`. */
  async function scene(seconds: number, play: () => Promise<unknown>): Promise<string[]> {
    // Frames come only when the page is redrawn. The last one of the scene before is kept, as it
    // is what the screen still shows when this scene starts; its time is then raised to 0.
    frames = frames.slice(-1);
    const start = Date.now() / 1000;
    await play();
    const length = Date.now() / 1000 - start;
    const shown = frames.map(({ file, at }) => ({ file, at: Math.max(0, at - start) }));
    return shown.flatMap(({ file, at }, index) => {
      // A frame lasts until the next one, and the last until the scene ends. With frames at 0 and
      // 4 in a scene that took 10 seconds and should fill 15, the durations are 6 and 9.
      const until = shown[index + 1]?.at ?? length;
      return [`file '${file}'`, `duration ${((Math.max(0, until - at) * seconds) / length).toFixed(4)}`];
    });
  }
  return { scene, stop: () => session.send('Page.stopScreencast') };
}

/**
 * Sends the text key by key, so that the film shows it being typed, and rests half a second before
 * Enter so that the whole line can be read.
 */
async function type(input: Locator, text: string, delay: number): Promise<void> {
  await input.click();
  await input.pressSequentially(text, { delay });
  await input.page().waitForTimeout(500);
  await input.press('Enter');
}

async function makeFilm(language: keyof typeof SCRIPTS): Promise<void> {
  const { suffix, keyDelay, ...script } = SCRIPTS[language];
  const { page, openApp, model } = await openShell({
    viewport: { width: WIDTH, height: HEIGHT },
    deviceScaleFactor: 2,
    locale: language,
    config: { ui: { language }, security: { approval: 'auto' } },
  });
  const window = await openApp('knowledge');
  // The function runs inside the page and cannot see this module's constants, so the size is
  // passed as an argument. The window fills the screen below the menu bar.
  await page.evaluate(([w, h]) => Object.assign(shell.store.windows[0] ?? {}, { x: 0, y: 0, w, h }), [
    WIDTH,
    HEIGHT - MENU_BAR,
  ] as const);
  const { pane, input } = paneOf(window);
  await input.waitFor();
  await page.waitForTimeout(1500);

  const entry = { action: 'create', target: 'entry', title: script.title, content: script.note, previewStyle: 'note' };
  // The second reply is a function because the id of the knowledge base is known only from the
  // result of the `list` call before it.
  model.say(
    call('knowledge', { action: 'list', target: 'kb' }),
    (request) => call('knowledge', { ...entry, kb: /b_\w+/.exec(lastResult(request))?.[0] }),
    { text: spoken(script.saved) },
  );
  const { scene, stop } = await camera(page);
  // The scenes must run in this order: the first saves the document, the second opens it, and the
  // third asks about it. Together they last 28 seconds.
  const scenes = [
    await scene(15.02, async () => {
      await type(input, script.request, keyDelay);
      // The end of the text appears only once all its pieces have arrived, so waiting for its last
      // eight characters waits for the whole answer.
      await pane.getByText(script.saved.slice(-8)).waitFor();
      await page.waitForTimeout(1200);
    }),
    await scene(2.08, async () => {
      await window.getByText(script.title, { exact: true }).first().click();
      await window.frameLocator('.omd-frame').getByText(script.note.slice(-8)).waitFor();
      await page.waitForTimeout(1500);
    }),
    await scene(10.9, async () => {
      // Takes the reference to a passage from the search result, so that the answer cites the
      // document saved in the first scene. The wait for `.cv-cite` below depends on it.
      const cite = (request: ChatRequest) => /[\w-]+\/k_\w+#\d+/.exec(lastResult(request))?.[0] ?? '';
      model.say(call('knowledge', { action: 'search', query: script.query }), (request) => ({
        text: spoken(`${script.answer}[${cite(request)}]`),
      }));
      await pane.getByRole('button', { name: script.newChat, exact: true }).click();
      await type(input, script.question, keyDelay);
      await pane.locator('.cv-cite').first().waitFor();
      await page.waitForTimeout(2500);
    }),
  ];
  await stop();

  const list = join(tempDir(), 'frames.txt');
  writeFileSync(list, `${scenes.flat().join('\n')}\n`);
  const film = join(OUT, `knowledge${suffix}.mp4`);
  // The crop is given as shares of the height, since the frames are not captured at the viewport's
  // own scale. The height of -2 keeps the proportions and rounds to an even number, which yuv420p
  // needs.
  const belowMenuBar = `crop=iw:ih*${1 - MENU_BAR / HEIGHT}:0:ih*${MENU_BAR / HEIGHT},scale=${FILM_WIDTH}:-2,fps=30`;
  const quality = ['-crf', '27', '-preset', 'veryslow', '-pix_fmt', 'yuv420p', '-movflags', '+faststart'];
  // The concat reader refuses absolute paths unless `-safe` is 0.
  ffmpeg('-f', 'concat', '-safe', '0', '-i', list, '-vf', belowMenuBar, '-c:v', 'libx264', ...quality, film);
  // The poster is cut from the finished film, so it is already cropped. At 16.8 seconds the second
  // scene, which starts at 15.02, has the opened document on show.
  ffmpeg('-ss', '16.8', '-i', film, '-frames:v', '1', join(OUT, `knowledge-poster${suffix}.png`));
}

/**
 * `-y` replaces the film of an earlier run without asking. A failing ffmpeg throws, which ends the
 * script.
 */
const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-loglevel', 'error', '-y', ...args]);

const languages = process.argv.slice(2);
// Without arguments both films are made, one after the other; an argument that names neither
// language selects nothing.
for (const language of ['zh-CN', 'en'] as const) {
  if (languages.length === 0 || languages.includes(language)) await makeFilm(language);
}
await cleanUp();
// Ends the process even if something still keeps the event loop busy.
process.exit();
