import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createReadStream, lstatSync, readdirSync, truncateSync } from 'node:fs';
import { join } from 'node:path';
import { listEntries } from '../src/hosts/server/files/listing.ts';
import { denyReadRoots } from '../src/platform/security/deny-read.ts';
import { writeTree } from '../test/support/home.ts';
import { serve } from '../test/support/loopback.ts';
import { startServer } from '../test/support/server.ts';
import { compare, report, size } from './measure.ts';

const MIB = 1024 * 1024;
const megabytes = size(200, 1);
const entries = size(10_000, 50);

const { workspace, origin, token, fetch } = await startServer();
const film = join(writeTree(workspace, { 'film.mp4': '' }), 'film.mp4');
truncateSync(film, megabytes * MIB);
const bare = await serve((_req, res) => createReadStream(film).pipe(res));

/** The client is another process, so that its work and its memory are not counted as the server's. */
function download(url: string): Promise<unknown> {
  const client = "require('http').get(process.argv[1], (res) => res.resume())";
  return once(spawn(process.execPath, ['-e', client, url], { stdio: 'inherit' }), 'exit');
}

const ours = () => download(`${origin}/api/files?path=film.mp4&token=${token}`);
await compare(`download ${megabytes} MB, against a bare pipe`, {
  ours,
  reference: () => download(bare.url),
  target: 1.3,
});

const before = process.memoryUsage.rss();
let peak = before;
const sampler = setInterval(() => (peak = Math.max(peak, process.memoryUsage.rss())), 5);
await ours();
clearInterval(sampler);
report('memory gained during that download, against its size', {
  ours: (peak - before) / MIB,
  reference: megabytes,
  target: 0.25,
  unit: 'MB',
});

const names = Array.from({ length: entries }, (_, index) => [`Report ${(index * 7919) % entries}.txt`, '']);
const folder = writeTree(join(workspace, 'many'), Object.fromEntries(names));
const reference = () => readdirSync(folder).map((name) => lstatSync(join(folder, name)));
await compare(`list ${entries} entries, against readdir with lstat`, {
  ours: () => listEntries(folder, denyReadRoots()),
  reference,
  target: 3,
});
await compare('the same over HTTP', {
  ours: async () => (await fetch('/api/files?path=many')).arrayBuffer(),
  reference,
  target: 3,
});
