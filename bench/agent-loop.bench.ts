import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { tempDir, tempHome, writeTree } from '../test/support/home.ts';
import { call, scriptedModel } from '../test/support/model.ts';
import { LAUNCHER } from '../test/support/program.ts';
import { report, size } from './measure.ts';

const ROUNDS = size(100, 3);

/** Sends the first request that the agent sent, then goes on as it did, with nothing else to do. */
const BARE_LOOP = `
  import { readFileSync } from 'node:fs';
  const request = JSON.parse(readFileSync('request.json', 'utf8'));
  for (;;) {
    const response = await fetch(process.argv[2] + '/chat/completions', { method: 'POST', body: JSON.stringify(request) });
    const { tool_calls } = JSON.parse((await response.text()).split('\\n')[0].slice(6)).choices[0].delta;
    if (!tool_calls) break;
    const content = readFileSync('notes.txt', 'utf8').split('\\n').map((line, at) => at + 1 + '|' + line).join('\\n');
    request.messages.push({ role: 'assistant', content: null, tool_calls }, { role: 'tool', tool_call_id: tool_calls[0].id, content });
  }`;

const PRINT_PEAK = 'data:text/javascript,process.on("exit",()=>console.error(process.resourceUsage().maxRSS))';

const workspaceRoot = writeTree(tempDir(), {
  'notes.txt': 'The quick brown fox jumps over the lazy dog, again and again.\n'.repeat(66),
  'bare.js': BARE_LOOP,
  'package.json': '{ "type": "module" }',
});
const model = await scriptedModel();
const home = tempHome({ ...model.config, security: { workspaceRoot } });

/** The time of a round as the provider sees it, and the process's peak memory. */
async function measure(...args: string[]) {
  const arrivals: number[] = [];
  const step = () => (arrivals.push(performance.now()) > ROUNDS ? 'Done.' : call('read_file', { path: 'notes.txt' }));
  model.say(...Array.from({ length: ROUNDS + 1 }, () => step));

  const running = promisify(execFile)(process.execPath, ['--import', PRINT_PEAK, ...args], {
    cwd: workspaceRoot,
    env: home.env,
  });
  running.child.stdin?.end('Read the notes\n');
  const { stderr } = await running;
  if (arrivals.length <= ROUNDS) throw new Error(`Only ${arrivals.length} requests were made.`);
  return {
    round: (Math.max(...arrivals) - Math.min(...arrivals)) / ROUNDS,
    megabytes: Number(/\d+(?=\s*$)/.exec(stderr)?.[0]) / 1024,
  };
}

const ours = await measure(LAUNCHER);
writeTree(workspaceRoot, { 'request.json': JSON.stringify(model.requests[0]) });
const bare = await measure(join(workspaceRoot, 'bare.js'), model.baseURL);

report(`A round of ${ROUNDS} that read a 4 KB file`, { ours: ours.round, reference: bare.round, target: 1.5 });
report('Peak memory over those rounds', { ours: ours.megabytes, reference: bare.megabytes, target: 2, unit: 'MB' });
