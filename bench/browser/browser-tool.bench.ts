import { browserBench } from '../../test/support/browser-tool.ts';
import { launchChromium } from '../../test/support/browser/page.ts';
import { compare, size } from '../measure.ts';

const item = (n: number) => `<li><a href="/item/${n}">Item ${n}</a> is in stock <button>Add</button></li>`;
const { url, open } = await browserBench({
  '/': `<title>Shop</title><h1>Shop</h1><input aria-label="Search"><ul>${Array.from({ length: 60 }, (_, n) => item(n)).join('')}</ul>`,
});
const page = await (await launchChromium()).newPage();

await compare('A warm navigation with a snapshot', {
  target: 1.5,
  runs: size(25, 1),
  ours: () => open('/'),
  async reference() {
    await page.goto(url);
    await page.ariaSnapshot({ mode: 'ai' });
  },
});
