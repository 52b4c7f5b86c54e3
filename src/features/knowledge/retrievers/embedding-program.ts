import { asRecord, parseJson } from '../../../common/json.ts';
import { type CommandOptions, runCommand } from '../extractors/run-command.ts';

interface Program extends CommandOptions {
  argv: string[];
}

const TEXT_SLOT = '{text}';

async function run({ argv, ...options }: Program, input: string): Promise<string> {
  const { ok, stdout, code, error } = await runCommand(argv, { ...options, input, maxBytes: Infinity });
  if (ok) return stdout;
  throw new Error(`embedder.command: ${code === undefined ? error : `exit ${code}: ${error}`}`);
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
