import { monitorEventLoopDelay } from 'node:perf_hooks';
import { importingKernel } from '../test/support/knowledge-import.ts';
import { report, size, time } from './measure.ts';

let seed = 1;
const random = () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647;
/** A few words are common and most are rare, as in real text. */
const word = () => `w${Math.floor(20_000 ** random()).toString(36)}`;
const note = (n: number) => `# Note ${n}\n\ncommon unique${n} ${Array.from({ length: 100 }, word).join(' ')}\n`;

/** Imports a folder of notes, and tells how long it took until the call returned and until all were searchable. */
async function importNotes(count: number) {
  const files = Array.from({ length: count }, (_, n) => [`topic-${n % 20}/${n}.md`, note(n)]);
  const { kernel, kb } = await importingKernel(Object.fromEntries(files));
  const start = performance.now();
  await kernel.ingest({ kb, dir: '.' });
  const staged = performance.now() - start;
  await kernel.flushIndex(kb);
  const searchable = performance.now() - start;
  const { hits } = await kernel.search({ kb, query: `unique${count - 1}` });
  if (hits.length === 0) throw new Error('The last note cannot be found.');
  return { staged, searchable, search: () => kernel.search({ kb, query: 'common' }) };
}

const count = size(10_000, 50);
await importNotes(size(100, 1));
const few = await importNotes(count / 10);
const stalls = monitorEventLoopDelay();
stalls.enable();
const many = await importNotes(count);
stalls.disable();

report('Stage ten times as many notes', { ours: many.staged, reference: few.staged, target: 12 });
console.log(`From the import of ${count} notes to the last one searchable: ${(many.searchable / 1000).toFixed(1)} s`);
console.log(`The event loop's delay meanwhile, 99th percentile: ${(stalls.percentile(99) / 1e6).toFixed(0)} ms`);
console.log(`One whole search for a word that every note has: ${(await time(many.search)).toFixed(1)} ms`);
