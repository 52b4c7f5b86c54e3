import { monitorEventLoopDelay } from 'node:perf_hooks';
import { tempDir, writeTree } from '../test/support/home.ts';
import { testKernel } from '../test/support/knowledge.ts';
import { cleanUp } from '../test/support/lifetime.ts';
import { toolContext } from '../test/support/tool-context.ts';
import { notes } from './knowledge-notes.ts';
import { report, time } from './measure.ts';

const show = (name: string, ms: number) => console.log(`${name}: ${ms.toFixed(1)} ms`);

/** Imports a folder of notes into a new base, and waits until all of them are indexed and related. */
async function importNotes(count: number) {
  const files = notes.slice(0, count).map(({ id, title, body }) => [`${id}.md`, `# ${title}\n\n${body}`]);
  const dir = writeTree(tempDir(), Object.fromEntries(files));
  const { ctx } = toolContext({ config: { security: { workspaceRoot: dir } } });
  const { kernel, kb } = await testKernel();
  const start = performance.now();
  await kernel.ingest({ kb, dir }, ctx);
  const staged = performance.now() - start;
  await kernel.flushIndex(kb);
  const searchable = performance.now() - start;
  const { hits } = await kernel.search({ query: notes[count - 1]?.body ?? '' });
  if (hits[0]?.title !== notes[count - 1]?.title) throw new Error('The last note was not found.');
  return { kernel, staged, searchable };
}

const few = await importNotes(notes.length / 10);
const stalls = monitorEventLoopDelay();
stalls.enable();
const { kernel, staged, searchable } = await importNotes(notes.length);
stalls.disable();

report('Import ten times as many notes, until the call returns', { ours: staged, reference: few.staged, target: 12 });
show(`From the import of ${notes.length} notes until the last is searchable`, searchable);
show('  the longest stall of the event loop', stalls.max / 1e6);
for (const query of ['common', 'Note 77', 'zhishi'])
  show(`A whole search for "${query}"`, await time(() => kernel.search({ query })));
await cleanUp();
