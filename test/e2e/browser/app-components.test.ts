import { expect, test } from 'vitest';
import { openShell, withOs } from '../../support/browser/shell.ts';

async function openBlankApp() {
  const { page, openApp } = await openShell({ apps: { blank: 'export default { mount() {} };' } });
  return { page, window: await openApp('blank') };
}

const switchToDark = () => shell.wsRequest({ op: 'config_set', key: 'web.appearance.theme', value: 'dark' });

test('Markdown is typeset once, keeps what it cannot draw, and its diagrams follow the theme', async () => {
  const { page, window } = await openBlankApp();
  const counts = await withOs(window, async (os, el) => {
    const blocks = {
      js: 'const a = 1;',
      klingon: 'nuqneH',
      mermaid: 'flowchart LR\n A --> B',
      'mermaid ': 'flowchart ???',
      qr: 'https://example.test/',
      'qr ': 'x'.repeat(5000),
    };
    const fences = Object.entries(blocks).map(([language, code]) => `\`\`\`${language}\n${code}\n\`\`\``);
    el.innerHTML = `${os.md(`$a^2$\n\n${fences.join('\n\n')}`)}<p>\\(b\\) $c$ $$d$$ <code>\\(e\\)</code></p>`;
    await os.typeset(el);
    await os.typeset(el);
    const marks = ['.katex', 'code.hljs', '.diagram-box svg', '.diagram-error', '.qr-box .qr-link', '.qr-error'];
    return marks.map((mark) => el.querySelectorAll(mark).length);
  });
  expect(counts).toEqual([3, 1, 1, 1, 1, 1]);
  expect(await page.locator('body > [id*=diagram]').count()).toBe(0);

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
    const chart = await os.chart(host, null, { renderer: 'svg' });
    host.style.height = '0';
    chart.setOption({ title: { text: 'Sales' }, xAxis: { data: ['a'] }, yAxis: {}, series: { type: 'bar' } });
    host.style.height = '200px';
    for (let n = 1; n <= 70; n++) chart.setOption({ title: { subtext: `week ${n}` }, series: { data: [n] } });
  });
  const titleColour = () => window.locator('text', { hasText: 'Sales' }).getAttribute('fill');
  const light = await titleColour();

  await page.evaluate(switchToDark);
  await expect.poll(titleColour).not.toBe(light);
  await window.getByText('week 70').waitFor();
});

test('editors are typed into inside the shadow tree, and leave their elements as they found them', async () => {
  const { page, window } = await openBlankApp();
  await withOs(window, async (os, el) => {
    el.innerHTML = '<textarea style="height: 80px">let a</textarea><div class="rich-box" style="height: 160px;"></div>';
    const code = await os.codeEditor(el.querySelector('textarea'), { mode: 'js' });
    const rich = await os.richEditor(el.querySelector<HTMLElement>('.rich-box'), { value: '<p>plain</p>' });
    os.setTitleActions([{ label: 'Done', onClick: () => [code, rich].forEach((editor) => editor.dispose()) }]);
  });

  await window.locator('.cm-content').click();
  await page.keyboard.type(' = 1');
  await window.locator('.ql-editor p').dblclick({ position: { x: 8, y: 8 } });
  await window.locator('.ql-bold').click();
  expect(await window.locator('.ql-editor strong').textContent()).toBe('plain');

  await window.getByRole('button', { name: 'Done' }).click();
  expect(await window.locator('textarea:visible').inputValue()).toBe('let a = 1');
  expect(await window.locator('.app-root > div').evaluate((box) => box.outerHTML)).toBe(
    '<div class="rich-box" style="height: 160px;"></div>',
  );
});

test('what an app leaves behind is disposed with its window', async () => {
  const { window } = await openBlankApp();
  const outcome = await withOs(window, async (os, el) => {
    const box = () => el.appendChild(document.createElement('div'));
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
    const message = os.state.windows[0]?.appError?.message;
    await os.close();
    return [message, ...handles.map(({ disposed }) => disposed)];
  });
  expect(outcome).toEqual(['bad frame', true, true, true]);
});
