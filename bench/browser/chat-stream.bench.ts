import { openShell } from '../../test/support/browser/shell.ts';
import { inTurns, report, size } from '../measure.ts';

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

function deltaCost(items: number, written: number): Promise<number> {
  return page.evaluate<number>(`deltaCost(${JSON.stringify({ items, written, paragraphs: size(20, 1) })})`);
}

const costs = await inTurns({
  reference: () => deltaCost(10, 0),
  late: () => deltaCost(10, size(200_000, 1000)),
  crowded: () => deltaCost(size(600, 20), 0),
});
const { reference } = costs;
report('A delta after 200 KB of a reply, against one at its start', {
  ours: costs.late,
  reference,
  target: 3,
  unit: 'µs',
});
report('A delta with 600 items shown, against 10', { ours: costs.crowded, reference, target: 2, unit: 'µs' });
