// The work behind the window, in a process of its own. The course of a job: take its arguments and check them, work,
// report progress, report the result or an error, exit.
// 业务区 sections are yours to rewrite. 安全段 and 协议段 sections stay as they are (勿动: do not touch).

import { readdir, stat } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';

// ---- 安全段（勿动）：A job works only inside the workspace ----

function resolveJobDir(dir) {
  const workspace = (process.env.OSTREL_WORKSPACE ?? '').trim();
  if (!workspace) throw new Error('OSTREL_WORKSPACE not set');
  const relative = String(dir ?? '')
    .replaceAll('\\', '/')
    .replace(/^\/+/, '')
    .replace(/\/+$/, '');
  if (!relative || relative.includes('..')) throw new Error(`invalid dir: ${relative}`);
  const root = resolve(workspace);
  const folder = resolve(root, relative);
  if (folder !== root && !folder.startsWith(root.endsWith(sep) ? root : root + sep)) {
    throw new Error('path escape denied');
  }
  return { folder, relative };
}

// ==== 业务区：The job. It returns the result, and throws what the user is to be told ====

const MAX_FILES = 5000;
const TOP_EXTENSIONS = 8;

async function runJob({ dir }, report) {
  const { folder, relative } = resolveJobDir(dir);
  const isFolder = await stat(folder).then(
    (found) => found.isDirectory(),
    () => false,
  );
  if (!isFolder) throw new Error(`no such folder in the workspace: ${relative}`);

  report('scan', relative, 0);
  const files = await listFiles(folder, MAX_FILES);
  const extensions = new Map();
  let bytes = 0;
  for (const [index, file] of files.entries()) {
    const found = await stat(file).catch(() => null);
    if (found) {
      const extension = extname(file).toLowerCase() || '(none)';
      bytes += found.size;
      extensions.set(extension, (extensions.get(extension) ?? 0) + 1);
    }
    const done = index + 1;
    if (index % 50 === 0 || done === files.length) {
      report('stat', `${done}/${files.length}`, Math.round((done / files.length) * 100));
    }
  }
  const topExt = [...extensions].sort(([, a], [, b]) => b - a).slice(0, TOP_EXTENSIONS);
  return { dir: relative, files: files.length, bytes, topExt };
}

async function listFiles(top, max) {
  const files = [];
  const folders = [top];
  while (folders.length > 0) {
    const folder = folders.pop();
    // One that may not be read is passed over.
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      if (entry.name.startsWith('.')) continue;
      const path = join(folder, entry.name);
      if (entry.isDirectory()) folders.push(path);
      else if (entry.isFile()) files.push(path);
      if (files.length >= max) return files;
    }
  }
  return files;
}

// ---- 协议段（勿动）：One JSON text for each message, then the exit ----

export default async function start({ createService }) {
  const service = await createService();
  const push = (ch, message) => service.send(ch, JSON.stringify(message));

  async function work(ch, args) {
    try {
      const report = (phase, message, percent) => push(ch, { type: 'progress', phase, message, percent });
      push(ch, { type: 'done', result: await runJob(args ?? {}, report) });
      service.exit(ch, 0);
    } catch (error) {
      push(ch, { type: 'error', message: error instanceof Error ? error.message : String(error) });
      service.exit(ch, 1);
    }
  }

  service.onOpen(work);
  // A job holds nothing that its channel would have to release.
  service.onClose(() => {});
}
