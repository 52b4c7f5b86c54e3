// A thousand turns in one server, with sessions and connections coming and going: memory and handles stay level.
import assert from 'node:assert/strict';
import { cleanUp } from '../support/lifetime.ts';
import type { Reading } from './probe.ts';
import { processesIn } from './processes.ts';
import { connectUser, type Job, startWork, workingHome } from './workload.ts';

const TURNS = Number(process.argv[2] ?? 1000);
const READINGS = 5;
const SESSION: Job[] = [
  ...Array.from({ length: 4 }, (): Job[] => ['talk', 'file', 'mcp', 'search', 'talk']).flat(),
  'command',
  'entry',
  'task',
  'delegate',
  'talk',
];

/** How far each figure may rise after the first reading, by which everything has been loaded. */
const ALLOWED_RISE = {
  heapMb: 6,
  externalMb: 4,
  residentMb: 100,
  descriptors: 6,
  threads: 2,
  handles: 6,
  processes: 1,
};

try {
  const home = await workingHome();
  const { server, user } = await startWork(home, { NODE_OPTIONS: `--import=${import.meta.resolve('./probe.ts')}` });
  user.ws.close();
  const readings: (Reading & { turns: number; processes: number })[] = [];

  async function converse(): Promise<void> {
    const visitor = await connectUser(server);
    const sid = await visitor.newSession();
    for (const job of SESSION) await visitor.chat(sid, job);
    const failures = [
      ...visitor.all('error'),
      ...visitor.all('chat_done').filter(({ error }) => error),
      ...visitor.all('tool_result').filter(({ ok }) => !ok),
    ];
    assert.deepEqual(failures, []);
    // An open session is rightly held in memory until it has been idle for half an hour.
    await visitor.ask('session_delete', { sid }, 'session_deleted');
    visitor.ws.close();
    await visitor.closed;
  }

  for (let turns = 0; turns < TURNS;) {
    await converse();
    turns += SESSION.length;
    if (turns < ((readings.length + 1) * TURNS) / READINGS) continue;
    server.child.kill('SIGUSR2');
    const [, json = ''] = await server.printed(new RegExp(`reading ${readings.length + 1} (.+)\n`));
    readings.push({ turns, ...(JSON.parse(json) as Reading), processes: processesIn(home.dir).size });
  }

  console.table(readings);
  for (const figure of Object.keys(ALLOWED_RISE) as (keyof typeof ALLOWED_RISE)[]) {
    const values = readings.map((reading) => reading[figure]);
    const rise = (values.at(-1) ?? 0) - (values[0] ?? 0);
    assert.ok(rise <= ALLOWED_RISE[figure], `${figure} keeps rising: ${values.join(', ')}`);
  }
  assert.equal(server.output.stderr, '');
} finally {
  await cleanUp();
}
