import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { DatabaseSync } from 'node:sqlite';
import { FTS_TOKENIZE } from '../src/features/knowledge/index/schema.ts';
import type { KnowledgeKernel } from '../src/features/knowledge/kernel.ts';
import { tokenize } from '../src/features/knowledge/text/tokenize.ts';
import { tempDir, writeTree } from '../test/support/home.ts';
import { testKernel } from '../test/support/knowledge.ts';
import { cleanUp } from '../test/support/lifetime.ts';
import { toolContext } from '../test/support/tool-context.ts';
import { notes } from './knowledge-notes.ts';
import { report, size, time } from './measure.ts';

const show = (name: string, ms: number) => console.log(`${name}: ${ms.toFixed(1)} ms`);

function writeNotes(count: number): string {
  const files = notes.slice(0, count).map(({ id, title, body }) => [`${id}.md`, `# ${title}\n\n${body}`]);
  return writeTree(tempDir(), Object.fromEntries(files));
}

/** Imports a folder of notes into a new base, and waits until all of them are indexed and related. */
async function importNotes(count: number) {
  const dir = writeNotes(count);
  const { ctx } = toolContext({ config: { security: { workspaceRoot: dir } } });
  const { kernel, kb } = await testKernel();
  const delays = monitorEventLoopDelay();
  delays.enable();
  const start = performance.now();
  await kernel.ingest({ kb, dir }, ctx);
  const staged = performance.now() - start;
  await kernel.flushIndex(kb);
  const searchable = performance.now() - start;
  delays.disable();
  const { hits } = await kernel.search({ query: notes[count - 1]?.body ?? '' });
  if (hits[0]?.title !== notes[count - 1]?.title) throw new Error('The last note was not found.');
  return { kernel, staged, searchable, longestStall: delays.max / 1e6 };
}

/** One after the other and without any frills: reads each file, and puts its words into a full-text table. */
function importPlainly(count: number): number {
  const dir = writeNotes(count);
  const start = performance.now();
  const db = new DatabaseSync(join(mkdtempSync(join(tmpdir(), 'ostrel-bench-')), 'plain.sqlite'));
  db.exec(`PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;
    CREATE TABLE notes (id INTEGER PRIMARY KEY, body TEXT);
    CREATE VIRTUAL TABLE fts USING fts5 (terms, content='', tokenize="${FTS_TOKENIZE}")`);
  const [keep, index] = ['INSERT INTO notes (body) VALUES (?)', 'INSERT INTO fts (terms) VALUES (?)'].map((sql) =>
    db.prepare(sql),
  );
  for (const { id } of notes.slice(0, count)) {
    const body = readFileSync(join(dir, `${id}.md`), 'utf8');
    db.exec('BEGIN');
    keep?.run(body);
    index?.run(tokenize(body).join(' '));
    db.exec('COMMIT');
  }
  db.close();
  return performance.now() - start;
}

const [few, some, all] = [notes.length / size(100, 10), notes.length / 10, notes.length];
const { kernel: small } = await importNotes(few);
const tenth = await importNotes(some);
const { kernel, staged, searchable, longestStall } = await importNotes(all);

report('Import ten times as many notes, until the call returns', { ours: staged, reference: tenth.staged, target: 12 });
report(`From the import of ${all} notes until the last is searchable, against a plain script`, {
  ours: searchable,
  reference: importPlainly(all),
  target: 9,
});
report('The longest stall of the event loop', { ours: longestStall, reference: 200, target: 1 });

/** A word of every note, a name, and a few words from the middle of a note. */
const queries = ['common', 'Note 7', notes[few - 1]?.body.split(' ').slice(20, 24).join(' ') ?? ''];
async function searchFor(base: KnowledgeKernel): Promise<void> {
  for (const query of queries) await base.search({ query });
}
report(`Search among ${all} notes, against ${few}`, {
  ours: await time(() => searchFor(kernel), 25),
  reference: await time(() => searchFor(small), 25),
  target: 3,
});
show('A whole search by pinyin', await time(() => kernel.search({ query: 'zhishi' })));
await cleanUp();
