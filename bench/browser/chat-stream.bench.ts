import { openShell } from '../../test/support/browser/shell.ts';
import { report, size } from '../measure.ts';

/** Gives the time of one delta in microseconds: folding it, drawing it, laying it out and following it. */
const APP = `export default { mount({ el, Vue, os }) {
  const chat = os.chat.createSession();
  Vue.createApp({ setup: () => ({ chat }), template: '<ostrel-chat-view :items="chat.items" busy />' }).mount(el);
  const paragraph = 'An ordinary paragraph, with **some** emphasis and a bit of \`code\` in it. '.repeat(4) + '\\n\\n';
  const frame = () => new Promise(requestAnimationFrame);

  globalThis.deltaCost = async ({ items, written, paragraphs }) => {
    const log = el.querySelector('.cv-log');
    async function stream(text) {
      chat.reducer.apply({ e: 'delta', text });
      await Vue.nextTick();
      log.scrollTop = log.scrollHeight;
    }
    const row = (_, n) => ({ role: n % 2 ? 'assistant' : 'user', id: 'm' + n, content: paragraph, time: '' });
    chat.reducer.applyHistory(Array.from({ length: items - 1 }, row));
    for (let length = 0; length <= written; length += paragraph.length) await stream(paragraph);
    await frame().then(frame);

    const deltas = paragraph.repeat(paragraphs).match(/[^]{1,12}/g);
    const start = performance.now();
    for (const text of deltas) await stream(text);
    return ((performance.now() - start) * 1000) / deltas.length;
  };
} };`;

const { page, openApp } = await openShell({ apps: { stream: APP } });
await openApp('stream');

async function deltaCost(items: number, written: number): Promise<number> {
  const setting = JSON.stringify({ items, written, paragraphs: size(20, 1) });
  const costs: number[] = [];
  for (let run = 0; run < size(5, 1); run++) costs.push(await page.evaluate<number>(`deltaCost(${setting})`));
  return costs.sort((a, b) => a - b)[costs.length >> 1] ?? 0;
}

await deltaCost(10, 0);
const reference = await deltaCost(10, 0);
const [late, crowded] = [await deltaCost(10, size(200_000, 1000)), await deltaCost(size(600, 20), 0)];
report('A delta after 200 KB of a reply, against one at its start', { ours: late, reference, target: 3, unit: 'µs' });
report('A delta with 600 items shown, against 10', { ours: crowded, reference, target: 2, unit: 'µs' });
