import { spawn } from 'node:child_process';
import { asRecord, parseJson } from '../../../common/json.ts';

interface Program {
  argv: string[];
  cwd?: string;
  /** Laid over this process's environment. */
  env: Record<string, string>;
  timeoutMs: number;
}

const TEXT_SLOT = '{text}';

function run({ argv: [command = '', ...args], cwd, env, timeoutMs }: Program, input: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { cwd, env: { ...process.env, ...env }, windowsHide: true });
    let [stdout, stderr] = ['', ''];
    const timer = setTimeout(() => {
      child.kill('SIGKILL');
      // A process that it started may hold the pipes open.
      child.stdout.destroy();
      child.stderr.destroy();
      reject(new Error(`embedder.command: timeout after ${timeoutMs}ms`));
    }, timeoutMs);
    child.on('error', reject);
    child.on('close', (code) => {
      clearTimeout(timer);
      if (code === 0) resolve(stdout);
      else reject(new Error(`embedder.command: exit ${code}: ${stderr}`));
    });
    child.stdout.setEncoding('utf8').on('data', (text: string) => (stdout += text));
    child.stderr.setEncoding('utf8').on('data', (text: string) => (stderr = (stderr + text).slice(0, 300)));
    // A program may end without reading its input; its exit code says whether that was a failure.
    child.stdin.on('error', () => {}).end(input);
  });
}

/** One JSON value, or one on each line. */
function parseOutput(output: string): unknown {
  const whole = parseJson(output);
  if (whole !== undefined) return whole;
  const lines = output.split('\n').filter((line) => line.trim());
  return lines.map((line): unknown => JSON.parse(line));
}

/** Accepts a list of vectors, one bare vector, and the answer of an embeddings endpoint. */
function readVectors(output: string, expected: number): Float32Array[] {
  let value = parseOutput(output.trim());
  const { data } = asRecord(value);
  if (Array.isArray(data)) value = data.map((item: unknown) => asRecord(item).embedding ?? item);
  else if (Array.isArray(value) && typeof value[0] === 'number') value = [value];

  if (!Array.isArray(value) || value.length !== expected) {
    const got = Array.isArray(value) ? value.length : typeof value;
    throw new Error(`embedder.command: expected ${expected} vectors, got ${got}`);
  }
  return value.map((vector: unknown) => {
    if (Array.isArray(vector) && vector.every(Number.isFinite)) return Float32Array.from(vector);
    throw new Error('embedder.command: a vector is not a list of numbers');
  });
}

/** One process gets all texts as a JSON list on its input; or, where an argument holds `{text}`, one runs for each. */
export async function embedWithProgram(program: Program, texts: readonly string[]): Promise<Float32Array[]> {
  if (!program.argv.some((arg) => arg.includes(TEXT_SLOT))) {
    return readVectors(await run(program, JSON.stringify(texts)), texts.length);
  }
  const vectors: Float32Array[] = [];
  for (const text of texts) {
    // No argument can hold a NUL, and one such text would block the queue for good.
    const argv = program.argv.map((arg) => arg.replace(TEXT_SLOT, () => text.replaceAll('\0', ' ')));
    vectors.push(...readVectors(await run({ ...program, argv }, ''), 1));
  }
  return vectors;
}
