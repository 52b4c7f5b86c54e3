import { readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { sleep } from '../../src/common/time.ts';

/** The command line of every living process that works in `dir` or has it as its home, by process id. */
export function processesIn(dir: string): Map<number, string> {
  const found = new Map<number, string>();
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    const read = (name: string) => readFileSync(`/proc/${pid}/${name}`, 'utf8').split('\0');
    try {
      const belongs = readlinkSync(`/proc/${pid}/cwd`).startsWith(dir) || read('environ').includes(`HOME=${dir}`);
      if (belongs) found.set(Number(pid), read('cmdline').join(' '));
    } catch {
      // It has ended meanwhile, or is somebody else's.
    }
  }
  return found;
}

/** A browser's child runs as "/proc/self/exe" until it has named itself. */
const isOfBrowser = (command: string) => /^(\S*chrom|\/proc\/self\/exe )/.test(command);

/** The processes of `dir` that have to end with the server. A browser may stay, for the next start to attach to. */
export const dependantsIn = (dir: string): number[] =>
  [...processesIn(dir)].flatMap(([pid, command]) => (isOfBrowser(command) ? [] : pid));

/** The main process of each browser of `dir`. */
export const browsersIn = (dir: string): number[] =>
  [...processesIn(dir)].flatMap(([pid, command]) =>
    isOfBrowser(command) && command.includes('--remote-debugging-port') && !command.includes('--type=') ? pid : [],
  );

/** Waits for these processes of `dir` to end. Those that will not are killed, and their command lines given. */
export async function survivors(dir: string, pids: number[]): Promise<string[]> {
  const deadline = Date.now() + 15_000;
  for (;;) {
    const left = [...processesIn(dir)].filter(([pid]) => pids.includes(pid));
    if (left.length === 0 || Date.now() > deadline) {
      for (const [pid] of left) process.kill(pid, 'SIGKILL');
      return left.map(([, command]) => command);
    }
    await sleep(100);
  }
}
