/*
 * Measures what the shell costs as a whole: the compressed size of its boot, what stays behind
 * after apps are closed, and the frames of dragging a window. All of it runs in one page, where
 * the boot has to come first and the rounds of opening and closing come before any window stays
 * open. Those rounds compare the page after 10 of them with the same page after 90 more, and the
 * dragging compares one open window with ten.
 */
import { gzipSync } from 'node:zlib';
import { openPage } from '../../test/support/browser/page.ts';
import { loadShell, openApp, startShellServer } from '../../test/support/browser/shell.ts';
import { report, size } from '../measure.ts';
import { workClock } from './page-work.ts';

/**
 * The app takes several things from the shell but undoes only its own Vue app, so whatever the
 * shell still holds after closing shows in the counts.
 */
const APP = `export default { columns: true, mount({ el, Vue, os }) {
  os.onAppResize(() => {});
  os.hotkeys.add('mod+j', () => {});
  os.setTitleSearch({ placeholder: 'Search' });
  os.setTitleTabs({ items: [{ key: 'a', label: 'First', on: true }] });
  const app = Vue.createApp({ template: '<p v-for="n in 50">Line {{ n }}</p>' });
  app.mount(el);
  return () => app.unmount();
} };`;

const { server } = await startShellServer({ apps: { sample: APP } });
const page = await openPage();
const devtools = await page.context().newCDPSession(page);

const bodies: Promise<Buffer>[] = [];
// Attached before the load, so that the first response counts too. The bodies are kept as
// promises, because the page does not wait for a listener.
page.on('response', (response) => response.ok() && bodies.push(response.body()));
await loadShell(page, server.url);
await page.waitForLoadState('networkidle');
page.removeAllListeners('response');
const bytes = (await Promise.all(bodies)).reduce((sum, body) => sum + gzipSync(body).length, 0);
report('All that the boot loads, compressed', { ours: bytes / 1024, reference: 400, target: 1, unit: 'KB' });

interface HeapSnapshot {
  snapshot: { meta: { node_fields: string[]; node_types: [string[]] } };
  nodes: number[];
}

/** What the page's scripts hold. The whole heap also has the engine's compiled code, which grows as it warms up. */
async function liveDataKb(): Promise<number> {
  let text = '';
  const collect = ({ chunk }: { chunk: string }) => (text += chunk);
  devtools.on('HeapProfiler.addHeapSnapshotChunk', collect);
  await devtools.send('HeapProfiler.takeHeapSnapshot');
  devtools.off('HeapProfiler.addHeapSnapshotChunk', collect);
  const { snapshot, nodes }: HeapSnapshot = JSON.parse(text);
  const { node_fields: fields, node_types: types } = snapshot.meta;
  // The second branch has no anchor at its start, so it also takes types such as concatenated
  // string and sliced string; code, hidden and array are left out.
  const isData = types[0].map((type) => /^(object|closure|regexp|number|symbol)$|string$/.test(type));
  const [type, ownSize] = [fields.indexOf('type'), fields.indexOf('self_size')];
  let total = 0;
  // The nodes lie in one flat array of numbers: with 7 fields, node 2 starts at 14 and has its
  // type at 14 plus the position of that field.
  for (let node = 0; node < nodes.length; node += fields.length) {
    if (isData[nodes[node + type] ?? -1]) total += nodes[node + ownSize] ?? 0;
  }
  return total / 1024;
}

async function afterRounds(rounds: number) {
  await page.evaluate(async (rounds) => {
    const frame = () => new Promise(requestAnimationFrame);
    for (let round = 0; round < rounds; round++) {
      const win = shell.openWindow('sample');
      // Closing waits for the cleanup, so that each round goes through the whole life of an app.
      while (!win?.cleanup) await frame();
      await win.appOs?.close();
      await frame();
    }
  }, rounds);
  await page.waitForTimeout(size(1000, 0));
  // Garbage not yet collected would be counted as held.
  await devtools.send('HeapProfiler.collectGarbage');
  return { heap: await liveDataKb(), ...(await devtools.send('Memory.getDOMCounters')) };
}

const early = await afterRounds(size(10, 1));
const late = await afterRounds(size(90, 1));
const rounds = 'after opening and closing an app 100 times, against 10';
report(`Live data ${rounds}`, { ours: late.heap, reference: early.heap, target: 1.01, unit: 'KB' });
report(`Listeners ${rounds}`, { ours: late.jsEventListeners, reference: early.jsEventListeners, target: 1, unit: '' });
report(`Nodes ${rounds}`, { ours: late.nodes, reference: early.nodes, target: 1, unit: '' });

const busyMs = await workClock(page);

/** The browser takes one move a frame: how long such a frame lasts, and how much of it the page works. */
async function dragFrame() {
  const steps = size(150, 1);
  const { x = 0, y = 0 } = (await page.locator('.window.focused').boundingBox()) ?? {};
  await page.mouse.move(x + 300, y + 20);
  await page.mouse.down();
  const [start, busyAtStart] = [performance.now(), await busyMs()];
  // With 150 steps, each move goes 2 pixels right and 1 down.
  await page.mouse.move(x + 600, y + 170, { steps });
  const frame = { length: (performance.now() - start) / steps, work: ((await busyMs()) - busyAtStart) / steps };
  await page.mouse.up();
  return frame;
}

await openApp(page, 'sample');
const alone = await dragFrame();
for (let count = 1; count < size(10, 2); count++) await openApp(page, 'sample');
const crowded = await dragFrame();
const dragging = 'frame of dragging among ten windows, against one';
report(`Length of a ${dragging}`, { ours: crowded.length, reference: alone.length, target: 1.5 });
report(`Work in a ${dragging}`, { ours: crowded.work, reference: alone.work, target: 1.5 });
