import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { installMarketArchive } from '../src/features/market/archive/installer.ts';
import { buildArchiveManifest } from '../src/features/market/archive/manifest.ts';
import { createMarketArchive } from '../src/features/market/archive/writer.ts';
import { tempDir, writeTree } from '../test/support/home.ts';
import { report, size } from './measure.ts';

const MIB = 1024 ** 2;
const FILE_BYTES = size(10 * MIB, 64 * 1024);
const [source, work] = [tempDir(), tempDir()];

// Half of it cannot be compressed, like media; the other half can.
const entries = Array.from({ length: size(50, 2) }, (_, n) => {
  const path = `assets/${n}`;
  writeTree(source, { [path]: n % 2 ? randomBytes(FILE_BYTES) : randomBytes(FILE_BYTES / 2).toString('hex') });
  return { path, file: join(source, path) };
});

/** A single run each: at this size, warming up would change nothing but the wait. */
async function timed<T>(run: () => T | Promise<T>): Promise<{ result: T; ms: number; grownMib: number }> {
  const [start, before] = [performance.now(), process.memoryUsage.rss()];
  let peak = before;
  const sampler = setInterval(() => (peak = Math.max(peak, process.memoryUsage.rss())), 20);
  const result = await run();
  clearInterval(sampler);
  return { result, ms: performance.now() - start, grownMib: Math.round((peak - before) / MIB) };
}

const zip = await timed(() => execFileSync('zip', ['-6', '-qr', join(work, 'plain.zip'), 'assets'], { cwd: source }));
rmSync(join(work, 'plain.zip'));
const write = await timed(async () =>
  createMarketArchive({ entries, manifest: await buildArchiveManifest('big', '1.0.0', entries), tempRoot: work }),
);
report('Write a market archive of 500 MiB', { ours: write.ms, reference: zip.ms, target: 1.5 });

const { file, sha256 } = write.result;
const unzip = await timed(() => execFileSync('unzip', ['-q', file, '-d', join(work, 'plain')]));
rmSync(join(work, 'plain'), { recursive: true });
const install = await timed(() => installMarketArchive({ archivePath: file, sha256, destDir: join(work, 'big') }));
report('Install it', { ours: install.ms, reference: unzip.ms, target: 1.5 });
console.log(`Memory grew by ${write.grownMib} MiB while writing, and by ${install.grownMib} MiB while installing`);
