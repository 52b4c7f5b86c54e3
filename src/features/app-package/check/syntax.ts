import { spawnSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { resolveNodeBinary } from '../../../platform/foundation/process/runtime-probe.ts';

const TIMEOUT_MS = 10_000;
const MESSAGE_MAX = 160;
/** The report quotes the faulty line, which in a minified module is all of it. */
const OUTPUT_MAX_BYTES = 32 * 1024 ** 2;

/** Why the source is no module; empty when it is one, or when the machine has no runtime to ask. */
export function nodeSyntaxCheck(source: string): string {
  const node = resolveNodeBinary();
  if (!node) return '';
  const file = join(tmpdir(), `ostrel-check-${randomBytes(6).toString('hex')}.mjs`);
  writeFileSync(file, source, { flag: 'wx', mode: 0o600 });
  try {
    const { status, stdout, stderr } = spawnSync(node, ['--check', file], {
      encoding: 'utf8',
      timeout: TIMEOUT_MS,
      maxBuffer: OUTPUT_MAX_BYTES,
      windowsHide: true,
    });
    if (status === 0) return '';
    const lines = (stderr || stdout || '').split('\n');
    // The quoted source comes first, and may itself say "Error".
    const message = lines.findLast((line) => /^\w*Error\b/.test(line)) ?? lines.find((line) => line.includes('Error'));
    return (message ?? 'syntax error').trim().slice(0, MESSAGE_MAX);
  } finally {
    try {
      rmSync(file);
    } catch {
      // A leftover in the temporary folder says nothing about the source.
    }
  }
}
