import { Document, Packer, Paragraph } from 'docx';
import { openShell } from '../../test/support/browser/shell.ts';
import { report, size } from '../measure.ts';

const NOTICES = size(60, 2);
const PARAGRAPHS_PER_PAGE = 15;
const TEXT = 'The harbour opens at dawn, and ships come and go with the tide. '.repeat(6);

const APP = `export default {
  styles: '.app-root, .ofp { height: 100% }',
  mount({ el, Vue, os }) {
    Vue.createApp({ setup: () => ({ os }), template: '<ostrel-file-preview path="text.docx" :os="os" />' }).mount(el);
  },
};`;

/** What the page's scripts take, in milliseconds, to bring toolbar and status bar up to date after a key. */
async function refreshTime(pages: number): Promise<number> {
  const children = Array.from({ length: pages * PARAGRAPHS_PER_PAGE }, () => new Paragraph(TEXT));
  const text = await Packer.toBuffer(new Document({ sections: [{ children }] }));
  const { page, openApp } = await openShell({ files: { 'text.docx': text }, apps: { viewer: APP } });
  const window = await openApp('viewer', { size: { width: 1200, height: 760 } });
  const frame = window.locator('iframe.ostrel-office:not(.waiting)');
  await frame.waitFor();
  await frame.contentFrame().locator('#scroller').getByText('harbour').first().click();
  await page.waitForFunction(() => {
    const frames = [...document.querySelectorAll('.win-body')].map((body) => body.shadowRoot?.querySelector('iframe'));
    return frames.some((found) => Reflect.get(found?.contentWindow ?? {}, 'L')?.layout.partial === false);
  });

  const metrics = await page.context().newCDPSession(page);
  await metrics.send('Performance.enable');
  const scripts = async () =>
    (await metrics.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0;
  const before = await scripts();
  for (let i = 0; i < NOTICES; i++) {
    await frame.evaluate((element: HTMLIFrameElement) => {
      const { bus } = Reflect.get(element.contentWindow ?? {}, 'L');
      bus.emit('sel');
      bus.emit('doc-changed');
      return new Promise(requestAnimationFrame);
    });
  }
  const taken = (await scripts()) - before;
  await page.close();
  return (taken * 1000) / NOTICES;
}

const reference = await refreshTime(1);
const ours = await refreshTime(size(300, 2));
report('Toolbar and status bar after a key, 300 pages against one', { ours, reference, target: 2 });
