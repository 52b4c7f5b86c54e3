/*
 * Times the command-line program from outside and its terminal editor from inside. Child processes
 * show what starting costs, for a bare command and for a chat up to its first model request, each
 * against a minimal Node script. The editor is then driven in this process, to see whether writing
 * gets slower as a line grows.
 */
import { spawn } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import { PassThrough } from 'node:stream';
import { TerminalUI } from '../src/hosts/cli/editor/terminal-ui.ts';
import { createSanitizer } from '../src/hosts/cli/text/sanitize.ts';
import { tempHome } from '../test/support/home.ts';
import { scriptedModel } from '../test/support/model.ts';
import { LAUNCHER } from '../test/support/program.ts';
import { clock, compare, inTurns, report, size } from './measure.ts';

const RUNS = size(15, 1);
const model = await scriptedModel();
const { env, dir: cwd } = tempHome({ ...model.config, session: { restore: 'none' } });

function node(args: string[], input = '') {
  const child = spawn(process.execPath, args, { env, cwd, stdio: ['pipe', 'ignore', 'inherit'] });
  child.stdin.end(input);
  return once(child, 'exit');
}

await compare('ostrel version, against node -e 0', {
  target: 3,
  runs: RUNS,
  ours: () => node([LAUNCHER, 'version']),
  reference: () => node(['-e', '0']),
});

/** The median time from starting a process until its request reaches the model. */
async function timeToRequest(args: string[], input?: string): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    const start = performance.now();
    // The reply function is called when the request arrives, so the clock stops there and the rest
    // of the process's life isn't counted.
    model.say(() => {
      times.push(performance.now() - start);
      return 'Hello.';
    });
    await node(args, input);
  }
  // With 15 runs this takes index 7 of the sorted times, the middle one. Without any times it
  // gives NaN.
  return times.sort((a, b) => a - b)[times.length >> 1] ?? Number.NaN;
}

/**
 * Sends its request to the same model server, so that both sides pay for starting Node and for one
 * HTTP request.
 */
const bareRequest = `fetch('${model.baseURL}/chat/completions', { method: 'POST', body: '{"tools":[],"messages":[]}' }).then((r) => r.text())`;
report('A piped chat until its first request, against a bare script', {
  target: 3,
  reference: await timeToRequest(['-e', bareRequest]),
  ours: await timeToRequest([LAUNCHER], 'Hello\n'),
});

function stream(deltas: number): void {
  const editor = new TerminalUI({
    input: Object.assign(new PassThrough(), { setRawMode() {} }),
    output: Object.assign(new EventEmitter(), { write() {} }),
    formatPasteLabel: () => '',
  });
  const clean = createSanitizer({ keepColours: true });
  editor.enable();
  for (let delta = 0; delta < deltas; delta++) editor.write(clean('字 ab '));
  editor.disable();
}

const deltas = size(50_000, 100);
const times = await inTurns(
  {
    ours: () => clock(() => stream(deltas)),
    // Both sides write the same number of deltas, but here each editor starts afresh after a
    // tenth. If a delta's cost grew with the length of its line, the one long line would take
    // about ten times as long.
    reference: () => clock(() => Array.from({ length: 10 }, () => stream(deltas / 10))),
  },
  15,
);
report('50,000 deltas on one line, against ten lines of 5,000', { ...times, target: 1.5 });
