/*
 * Mounts the preview widget on a page of its own, over a small server that answers from an object
 * in memory, and leads it through text, images, web pages, a model, a video and an office
 * document. The tests change the widget's props while it stays mounted, so they also cover the
 * passage from one file to the next. The object is shared with the server: a test can add a file
 * after the page has opened, and what the widget writes back can be read from it directly. State
 * inside the page is reached by evaluating short expressions on `widgets.preview`.
 */
import { posix } from 'node:path';
import { buffer } from 'node:stream/consumers';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { glb } from '../../support/browser/sample-files.ts';
import { openWidgetPage } from '../../support/browser/widget-page.ts';
import { sendJson } from '../../support/loopback.ts';

const MIB = 1024 * 1024;
const TYPES: Record<string, string> = { '.html': 'text/html', '.css': 'text/css', '.svg': 'image/svg+xml' };

type Files = Record<string, string | Buffer>;

/** A preview of `props.path` over files in memory. "endless.bin" never ends, and "slow.png" never answers. */
async function openPreview(files: Files, props: object, components = '{}') {
  // An object and not a plain boolean, because the server sets the flag long after this function
  // has returned it to the test.
  const endless = { cancelled: false };
  const page = await openWidgetPage(
    async (url, req, res) => {
      // A request without a `path` is taken for a neighbour of a previewed page: a URL that ends
      // in /app.js is answered with site/app.js.
      const path = url.searchParams.get('path') ?? `site/${posix.basename(url.pathname)}`;
      // Stands before the `op` branch, so that this path is refused even when a signature is what
      // is asked for.
      if (path === 'unsigned') return sendJson(res, { error: 'no' }, 403);
      if (url.searchParams.has('op')) return sendJson(res, { scope: path, sign: 'ab' });
      // The body replaces the file in the shared object, and the request then goes on to be
      // answered with the new content like any other.
      if (req.method === 'PUT') files[path] = await buffer(req);
      if (path === 'slow.png') return;
      if (path === 'endless.bin') {
        const more = () => res.write(Buffer.alloc(MIB));
        // Each drain asks for another mebibyte, so the stream goes on for as long as the browser
        // reads, without piling up in memory. The close event tells that the browser has let go of
        // it.
        res.on('drain', more).on('close', () => (endless.cancelled = true));
        return void more();
      }
      const content = files[path];
      if (content === undefined) return sendJson(res, { error: 'not found' }, 404);
      const type = TYPES[posix.extname(path)] ?? 'application/octet-stream';
      res.writeHead(200, { 'Content-Type': type, 'Content-Length': Buffer.byteLength(content) }).end(content);
    },
    { expectedErrors: [/40[34]/], permissions: ['clipboard-read', 'clipboard-write'] },
  );
  // The props travel as JSON, but `components` is spliced in as source text, since it may hold
  // functions, which JSON cannot carry.
  await page.evaluate(`widgets.showPreview(${JSON.stringify(props)}, ${components})`);
  return { page, endless };
}

/**
 * The expression is the source text that follows the dot, so 'api.rotate()' calls a method and
 * 'status' reads a value. A promise is awaited before the result comes back.
 */
const preview = (page: Page, expression: string) => page.evaluate(`widgets.preview.${expression}`);
/**
 * Props that are not named keep their values, so `canViewText` from the start still holds for
 * later files. The `void` keeps the props object from being sent back as the result.
 */
const setProps = (page: Page, props: object) =>
  page.evaluate(`void Object.assign(widgets.preview.props, ${JSON.stringify(props)})`);
/**
 * Gives back a poll without a matcher; the caller adds one, and the text is read again until it
 * fits.
 */
const shownText = (page: Page) => expect.poll(() => page.locator('.ofp').innerText());

test('text is shown, and what cannot be is refused without being reported as an error', async () => {
  // `big.log` is a single byte over 2 MiB, which is still shown as 2.0 MB. `gbk.txt` is given as
  // raw bytes because a string would be sent as UTF-8.
  const files = {
    'a/SKILL.md': '---\nname: demo\n---\n# Title',
    'big.log': 'x'.repeat(2 * MIB + 1),
    'a.txt': '<b>plain',
    'gbk.txt': Buffer.from('c4e3bac3cac0bde7b2e2cad4', 'hex'),
    'unsigned/a.html': 'page',
  };
  // Starts with a file that never answers, so the first case below also has to replace a preview
  // that is still loading.
  const { page, endless } = await openPreview(files, { path: 'slow.png', canViewText: true });
  const cases = [
    ['a/SKILL.md', /^name: demo\s+Title$/],
    ['a.txt', /^<b>plain$/],
    ['gbk.txt', /^你好世界测试$/],
    ['big.log', /File too large for inline preview \(2\.0 MB\)\s+Open with default app/],
    ['endless.bin', /\.bin files cannot be previewed/],
    ['old.doc', /Save it as \.docx/],
    ['a.pdf', /\.pdf files cannot be previewed/],
    ['gone.txt', /moved or deleted.*View saved text$/s],
    ['gone.glb', /gone\.glb\s+The file was moved or deleted/],
  ] as const;
  for (const [path, text] of cases) {
    await setProps(page, { path });
    await shownText(page).toMatch(text);
  }
  // Moving on to the next file is not enough: the request for the endless one must have been
  // dropped as well.
  await expect.poll(() => endless.cancelled).toBe(true);
  expect(await accessibilityFaults(page)).toEqual([]);
  // Unknown types and missing files have been refused by now, and none of that may count as an
  // error. A missing image does, as the check on `gone.png` shows.
  expect(await preview(page, 'errors')).toEqual([]);

  await setProps(page, { path: 'old.xls', fallbackText: '**saved**', fallbackHint: 'extracted' });
  await shownText(page).toMatch(/extracted from the file.*saved$/s);
  await setProps(page, { path: 'gone.png' });
  await expect
    .poll(() => preview(page, 'errors'))
    .toEqual([{ kind: 'image', message: 'This file could not be loaded' }]);
  await setProps(page, { path: 'unsigned/a.html', fallbackText: '' });
  await shownText(page).toMatch(/could not be loaded$/);
});

test('an image zooms about the cursor, turns, and is copied as PNG', async () => {
  const files: Files = {
    'a.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"><circle r="99"/></svg>',
  };
  const { page } = await openPreview(files, { path: 'a.svg' });
  const box = expect.poll(() => page.locator('.pv-image').boundingBox());
  await box.toEqual({ x: 125, y: 90, width: 200, height: 100 });
  await page.mouse.move(125, 90);
  // The cursor is on the image's top left corner, so that corner must stay at (125, 90) while the
  // rest grows. The wheel turns far more than needed, and the zoom stops at sixteen times: 200 by
  // 100 becomes 3200 by 1600.
  await page.mouse.wheel(0, -100_000);
  await box.toEqual({ x: 125, y: 90, width: 3200, height: 1600 });
  await preview(page, 'api.copyImage()');
  expect(await preview(page, 'notices')).toEqual(['Image copied']);

  // The server looks a file up on each request, so one added now can be shown. It is 900 by 200
  // and is first fitted at half size, 450 by 100; turned and at actual size it measures 200 by
  // 900.
  files['a.png'] = await page.screenshot({ clip: { x: 0, y: 0, width: 900, height: 200 } });
  await setProps(page, { path: 'a.png' });
  await box.toMatchObject({ width: 450, height: 100 });
  await preview(page, 'api.rotate()');
  await preview(page, 'api.toggleFitMode()');
  await box.toMatchObject({ width: 200, height: 900 });
  expect(await preview(page, 'status')).toMatchObject({
    kind: 'image',
    viewMode: 'actual',
    size: files['a.png'].length,
  });
});

test('a page finds its neighbouring files, and shares our origin only when trusted', async () => {
  // The script writes its own origin into the page, so one text proves two things: that app.js was
  // found, and which origin the frame runs under. A sandboxed frame with an opaque origin writes
  // "null".
  const files = {
    'site/index.html': '<body><script src="app.js"></script>',
    'site/app.js': 'document.body.append(origin)',
  };
  const { page } = await openPreview(files, { path: 'site/index.html' });
  const origin = expect.poll(() => page.frameLocator('.pv-frame').locator('body').innerText());
  await origin.toBe('null');
  // The path stays the same, so the change of trust alone must load the page again for its script
  // to write the new origin.
  await setProps(page, { trust: true });
  await origin.toBe(new URL(page.url()).origin);
});

test('a model is brought into view and released for the next file, a video that plays', async () => {
  const files: Files = { 'a.glb': glb() };
  const { page } = await openPreview(files, { path: 'a.glb' });
  const centreAlpha = () =>
    page.locator('canvas').evaluate((canvas: HTMLCanvasElement) => {
      // Draws the canvas shifted by half its size, so that its centre falls on the probe's single
      // pixel: one of 400 by 300 is drawn at (-200, -150). An alpha of 255 means that something
      // opaque stands there.
      const probe = new OffscreenCanvas(1, 1).getContext('2d');
      probe?.drawImage(canvas, -canvas.width / 2, -canvas.height / 2);
      return probe?.getImageData(0, 0, 1, 1).data[3];
    });
  await expect.poll(centreAlpha).toBe(255);

  const recording = await page.locator('canvas').evaluate(async (canvas: HTMLCanvasElement) => {
    const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm' });
    const chunks: Blob[] = [];
    // `push` returns the new length, so the third chunk stops the recorder. Stopping delivers one
    // last chunk, which makes four and does not call `stop` again.
    recorder.ondataavailable = ({ data }) => chunks.push(data) === 3 && recorder.stop();
    recorder.start(100);
    await new Promise((resolve) => (recorder.onstop = resolve));
    // A plain array of numbers can cross from the page to the test, where it becomes a buffer
    // again.
    return [...new Uint8Array(await new Blob(chunks).arrayBuffer())];
  });
  files['a.webm'] = Buffer.from(recording);
  await setProps(page, { path: 'a.webm' });
  await expect.poll(() => page.locator('video').evaluate((video: HTMLVideoElement) => video.videoWidth)).toBe(450);
  // The model's scene must be gone once the video has taken its place; otherwise each model looked
  // at would leave one behind.
  expect(await page.evaluate('widgets.scenes')).toBe(0);
});

/**
 * A minimal editor, kept as source text because it is compiled in the page. `save` notes the text
 * before it waits: if 'three' is being saved and the user types on, the two differ and the
 * document stays dirty.
 */
const TEXT_AREA_EDITOR = `{ OstrelOfficeEditor: {
  props: ['data', 'readonly', 'onSave'],
  emits: ['dirty'],
  data: () => ({ text: '' }),
  async created() { this.text = await new Blob([this.$props.data]).text(); },
  methods: {
    async save() {
      const { text } = this;
      await this.onSave(new Blob([text]));
      if (text === this.text) this.$emit('dirty', false);
    },
    snapshot() { return new Blob([this.text]); },
  },
  template: '<textarea v-model="text" :readonly @input="$emit(\\'dirty\\', true)" />',
} }`;

test('an office document is written back, and the next editor starts from what was saved', async () => {
  const files: Files = { 'a.csv': 'one' };
  const { page } = await openPreview(files, { path: 'a.csv' }, TEXT_AREA_EDITOR);
  const content = expect.poll(() => page.locator('textarea').inputValue());
  await content.toBe('one');
  await page.locator('textarea').fill('three');
  expect(await preview(page, 'api.saveOfficeEdits()')).toBe(true);
  expect(String(files['a.csv'])).toBe('three');
  // The size must follow the save: five bytes for 'three', where the file that was loaded had
  // three.
  expect(await preview(page, 'status')).toMatchObject({
    size: 5,
    officeEditable: true,
    officeDirty: false,
    officeSaved: true,
  });

  // The change to `readonly` is where the next editor starts. Were it given the data first loaded,
  // it would show 'one' again.
  await setProps(page, { readonly: true });
  await content.toBe('three');
  expect(await preview(page, `api.openOfficeDraft(new Blob(['draft']))`)).toBe(false);
  await setProps(page, { readonly: false });
  expect(await preview(page, `api.openOfficeDraft(new Blob(['draft']))`)).toBe(true);
  await content.toBe('draft');
  // A draft counts as unsaved from the moment it opens, though nothing has been typed.
  expect(await preview(page, 'api.isOfficeDirty()')).toBe(true);
});
