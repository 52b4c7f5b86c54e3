/*
 * Exercises the components that the shell lends to apps: typeset Markdown, charts, editors, a 3D
 * scene, a terminal, sortable lists and file previews. Most tests open an app that mounts nothing
 * and work in its window through `withOs`, whose callback gets the app's `os` and root element.
 * Values that the page must compute are returned from there, while what the user would see or do
 * goes through locators. Drawing takes time, so its results are polled.
 */
import { expect, test } from 'vitest';
import { glb } from '../../support/browser/sample-files.ts';
import { openShell, withOs } from '../../support/browser/shell.ts';

async function openBlankApp() {
  const { page, openApp } = await openShell({ apps: { blank: 'export default { mount() {} };' } });
  return { page, window: await openApp('blank') };
}

/**
 * Runs inside the page, where `shell` is a global. The change goes through the server as a
 * setting, the way a user's choice would.
 */
const switchToDark = () => shell.wsRequest({ op: 'config_set', key: 'web.appearance.theme', value: 'dark' });

test('Markdown is typeset once, keeps what it cannot draw, and its diagrams follow the theme', async () => {
  const { page, window } = await openBlankApp();
  const counts = await withOs(window, async (os, el) => {
    // The two keys with a blank at the end give a second block of the same language, which an
    // object could not hold under an equal key. One has a broken diagram, the other has 5000
    // characters, more than a QR code can hold.
    const blocks = {
      js: 'const a = 1;',
      klingon: 'nuqneH',
      mermaid: 'flowchart LR\n A --> B',
      'mermaid ': 'flowchart ???',
      qr: 'https://example.test/',
      'qr ': 'x'.repeat(5000),
    };
    const fences = Object.entries(blocks).map(([language, code]) => `\`\`\`${language}\n${code}\n\`\`\``);
    // The formula in Markdown passes through `os.md`; the paragraph after it is plain HTML, which
    // only `typeset` can treat.
    el.innerHTML = `${os.md(`$a^2$\n\n${fences.join('\n\n')}`)}<p>\\(b\\) $c$ $$d$$ <code>\\(e\\)</code></p>`;
    await os.typeset(el);
    // The second pass is the point of the test: anything typeset again would raise the counts
    // below.
    await os.typeset(el);
    const marks = ['.katex', 'code.hljs', '.diagram-box svg', '.diagram-error', '.qr-box .qr-link', '.qr-error'];
    return marks.map((mark) => el.querySelectorAll(mark).length);
  });
  // Five pieces of maths are offered and three become formulas. One block is highlighted, so the
  // unknown language stays plain, and of the diagrams and the QR codes one each is drawn and one
  // each is marked as an error.
  expect(counts).toEqual([3, 1, 1, 1, 1, 1]);
  // The renderer may need helper elements in the body while it draws; none may stay behind, even
  // after the diagram that failed.
  expect(await page.locator('body > [id*=diagram]').count()).toBe(0);

  // The computed colour is compared, since the theme may reach the drawing through a style sheet
  // as well as through an attribute.
  const fill = () =>
    window
      .locator('.diagram-box .node rect')
      .first()
      .evaluate((node) => getComputedStyle(node).fill);
  const light = await fill();
  await page.evaluate(switchToDark);
  await expect.poll(fill).not.toBe(light);
});

test('a chart waits for a size, and keeps all that was applied through a change of theme', async () => {
  const { page, window } = await openBlankApp();
  await withOs(window, async (os, el) => {
    const host = el.appendChild(document.createElement('div'));
    host.style.cssText = 'width: 300px; height: 1px';
    // The SVG renderer puts titles into the page as text elements, so locators can find them and
    // read their colour.
    const chart = await os.chart(host, null, { renderer: 'svg' });
    const theme = () => document.documentElement.dataset.theme;
    // Two marks are left on the host: the theme at the last finished drawing, and the theme when
    // the app was told of the change. The test ends only when both say `dark`.
    chart.chart.on('finished', () => void (host.dataset.drawn = theme()));
    os.bus.on('appearance:changed', () => void (host.dataset.told = theme()));
    // The options arrive while the host has no height, and must be kept until it gets some two
    // lines later.
    host.style.height = '0';
    chart.setOption({ title: { text: 'Sales' }, xAxis: { data: ['a'] }, yAxis: {}, series: { type: 'bar' } });
    host.style.height = '200px';
    // Each call gives only a part and relies on merging: the title `Sales` and the axes come from
    // the first call alone. After the theme changes, both that title and `week 70` must still be
    // there, so neither the first nor the last of the many updates may be lost.
    for (let n = 1; n <= 70; n++) chart.setOption({ title: { subtext: `week ${n}` }, series: { data: [n] } });
  });
  const titleColour = () => window.locator('text', { hasText: 'Sales' }).getAttribute('fill');
  const light = await titleColour();

  await page.evaluate(switchToDark);
  // A new colour shows that the chart was drawn again; the next lines then check what it was drawn
  // with.
  await expect.poll(titleColour).not.toBe(light);
  await window.getByText('week 70').waitFor();
  await window.locator('[data-drawn=dark][data-told=dark]').waitFor();
});

test('editors are typed into inside the shadow tree, and leave their elements as they found them', async () => {
  const { page, window } = await openBlankApp();
  await withOs(window, async (os, el) => {
    // The inline styles are part of the test, because the box must come back at the end with
    // exactly this markup.
    el.innerHTML = '<textarea style="height: 80px">let a</textarea><div class="rich-box" style="height: 160px;"></div>';
    const code = await os.codeEditor(el.querySelector('textarea'), { mode: 'js' });
    const rich = await os.richEditor(el.querySelector<HTMLElement>('.rich-box'), { value: '<p>plain</p>' });
    // The editors live in the page, out of the test's reach, so a button in the title bar is set
    // up to dispose them later.
    os.setTitleActions([{ label: 'Done', onClick: () => [code, rich].forEach((editor) => editor.dispose()) }]);
  });

  await window.locator('.cm-content').click();
  // The click lands past the short text and puts the caret at its end, so typing makes `let a =
  // 1`.
  await page.keyboard.type(' = 1');
  // A double click near the start selects the word `plain`, and the bold button then acts on that
  // selection. This fails if the editor cannot see selections inside a shadow tree.
  await window.locator('.ql-editor p').dblclick({ position: { x: 8, y: 8 } });
  await window.locator('.ql-bold').click();
  expect(await window.locator('.ql-editor strong').textContent()).toBe('plain');

  await window.getByRole('button', { name: 'Done' }).click();
  // The textarea must be visible again and hold what was typed, or a form around it would send the
  // old text.
  expect(await window.locator('textarea:visible').inputValue()).toBe('let a = 1');
  // Comparing the whole markup catches classes, attributes or children that the editor might leave
  // on the box.
  expect(await window.locator('.app-root > div').evaluate((box) => box.outerHTML)).toBe(
    '<div class="rich-box" style="height: 160px;"></div>',
  );
});

test('what an app leaves behind is disposed with its window', async () => {
  const { window } = await openBlankApp();
  const outcome = await withOs(window, async (os, el) => {
    const box = () => el.appendChild(document.createElement('div'));
    // Resolved from inside the frame callback, so the test can wait until a frame has really been
    // drawn and has failed.
    const failed = Promise.withResolvers<void>();
    const onFrame = () => {
      failed.resolve();
      throw new Error('bad frame');
    };
    const handles = await Promise.all([
      os.three(box().appendChild(document.createElement('canvas')), { onFrame, env: false }),
      os.terminal(box()),
      os.sortable(box()),
    ]);
    await failed.promise;
    // Read before closing, because the error belongs to the window's entry in the state.
    const message = os.state.windows[0]?.appError?.message;
    await os.close();
    // The app never disposes its three handles; they are asked only after the window has closed,
    // so a true value means that closing did it.
    return [message, ...handles.map(({ disposed }) => disposed)];
  });
  expect(outcome).toEqual(['bad frame', true, true, true]);
});

test("an app's template previews a picture, a film, a model and a page with its neighbours", async () => {
  // The component is used by its tag alone, without being registered by the app, and gets the path
  // from the options with which the window was opened.
  const viewer = `export default { mount({ el, Vue, os, win }) {
    Vue.createApp({
      setup: () => ({ os, path: win.options.path }),
      template: '<ostrel-file-preview :os="os" :path="path" />',
    }).mount(el);
  } };`;
  const files = {
    'a.glb': glb(),
    'site/index.html': '<p></p><script src="js/main.js"></script>',
    'site/js/main.js': 'document.querySelector("p").textContent = "scripted"',
  };
  const { openApp } = await openShell({ apps: { viewer }, files });

  const site = await openApp('viewer', { path: 'site/index.html' });
  await site.frameLocator('iframe').getByText('scripted').waitFor();
  await withOs(site, async (os) => {
    // The picture and the film are made in the browser and stored in the workspace, so they need
    // no sample files.
    await os.capture({ destPath: 'a.png' });
    const canvas = Object.assign(document.createElement('canvas'), { width: 64, height: 48 });
    const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm' });
    const chunks: Blob[] = [];
    recorder.ondataavailable = ({ data }) => chunks.push(data);
    recorder.start(50);
    // A canvas stream brings a new frame only when something is painted, so the loop paints at
    // each animation frame until enough bytes have been recorded.
    while (new Blob(chunks).size < 600) {
      canvas.getContext('2d')?.fillRect(Math.random() * 64, 0, 2, 48);
      await new Promise(requestAnimationFrame);
    }
    recorder.stop();
    // The recorder hands over its last data before it reports the stop, so waiting here makes the
    // film complete. The handler may be set after `stop`, as the event comes later.
    await new Promise((resolve) => (recorder.onstop = resolve));
    await os.upload(new File(chunks, 'a.webm'), 'a.webm', { silent: true });
  });

  const picture = (await openApp('viewer', { path: 'a.png' })).locator('.app-root img');
  // A size other than zero proves that the file was decoded and not merely linked: 560 for the
  // captured window, 64 for the canvas above.
  await expect.poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(560);
  const film = (await openApp('viewer', { path: 'a.webm' })).locator('video');
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.videoWidth)).toBe(64);
  const model = await openApp('viewer', { path: 'a.glb' });
  // The 3D library writes its name and version on the canvas, which shows that a renderer was
  // created for it.
  await expect.poll(() => model.locator('canvas').getAttribute('data-engine')).toContain('three');
  expect(await withOs(model, (os) => os.state.windows.filter((win) => win.appError).length)).toBe(0);
});
