/*
 * Drags one of 2,000 drawn objects and prints where the time goes. The pointer goes down once and
 * is not released, so both runs continue the same drag; the first warms up the code and the second
 * is profiled. The samples are then summed by function, and the 12 that took longest are printed
 * with a piece of their source.
 */
import type { DrawingApp } from '../../test/support/browser/fixtures/drawing/app.ts';
import { openDrawing } from '../../test/support/browser/office-page.ts';
import type { DrawingObject } from '../../web/office/suite/drawing/model.ts';
declare const L: { app: DrawingApp };
const page = await openDrawing();
const objects = Array.from({ length: 2000 }, (_, i): DrawingObject => ({ kind: 'shape', id: String(i + 2), name: '', x: (i * 37) % 680, y: (i * 53) % 500, w: 30, h: 20, geom: 'roundRect', fill: { t: 'solid', c: '#4F81BD', a: 1 }, text: { paragraphs: [{ props: {}, runs: [{ text: String(i), props: { sz: 8 } }] }] } }));
const s = await page.context().newCDPSession(page);
await s.send('Profiler.enable'); await s.send('Profiler.setSamplingInterval', { interval: 200 });

await page.evaluate((loaded) => {
  L.app.load(loaded);
  const last = document.querySelector(`[data-id="${loaded.at(-1)?.id}"] path`);
  // Kept on globalThis because each evaluate call has a scope of its own.
  (globalThis as any).ev = (type: string, x: number) => new PointerEvent(type, { bubbles: true, cancelable: true, pointerId: 1, buttons: 1, clientX: x, clientY: 300 });
  last?.dispatchEvent((globalThis as any).ev('pointerdown', 300));
}, objects);
const run = () => page.evaluate(() => {
  const event = (globalThis as any).ev;
  let js = 0, layout = 0;
  // Reading the box forces the layout, so the handlers and the layout can be timed apart.
  for (let i = 0; i < 2000; i++) { const t = performance.now(); window.dispatchEvent(event('pointermove', 310 + (i % 100))); const u = performance.now(); document.body.getBoundingClientRect(); js += u - t; layout += performance.now() - u; }
  // Milliseconds for 2,000 moves, halved, are microseconds for one: 300 ms gives 150.
  return [js / 2, layout / 2];
});
await run();
const scripts = new Map<string, string>();
s.on('Debugger.scriptParsed', (e) => scripts.set(e.scriptId, e.url));
await s.send('Debugger.enable');
await s.send('Profiler.start');
console.log('µs per move: js, layout', await run());
const { profile } = await s.send('Profiler.stop');
const self = new Map<string, number>();
const byId = new Map(profile.nodes.map((n) => [n.id, n]));
// A sample's time goes only to the function on top of the stack. One called from several places
// has several nodes, which the key joins.
profile.samples!.forEach((id, i) => { const n = byId.get(id)!; const { functionName, lineNumber, columnNumber, scriptId } = n.callFrame; const k = `${functionName}|${scriptId}|${lineNumber}|${columnNumber}`; self.set(k, (self.get(k) ?? 0) + profile.timeDeltas![i]!); });
for (const [k, v] of [...self].sort((a, b) => b[1] - a[1]).slice(0, 12)) {
  const [name, id, line, column] = k.split('|');
  let text = '';
  if (Number(line) >= 0) text = (await s.send('Debugger.getScriptSource', { scriptId: id! })).scriptSource.split('\n')[Number(line)]!.slice(Number(column) - 20, Number(column) + 130);
  console.log(`${(v / 1000).toFixed(0)} ms ${name} ${text}`);
}
