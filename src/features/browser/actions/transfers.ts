import { existsSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { sleep } from '../../../common/time.ts';
import { inWorkspace, PATH_REFUSED, stampedName } from '../artifact-path.ts';
import { checkAborted } from '../cdp/protocol.ts';
import { resolveTarget } from '../input/elements.ts';
import type { Download } from '../session/state.ts';
import { makeArtifactDir } from './artifacts.ts';
import type { Call } from './call.ts';

const DOWNLOAD_TIMEOUT_MS = 60_000;
const POLL_MS = 250;

/** Hands files to a file input. Gives their absolute paths. */
export async function doUpload({ args, page, ctx: { security }, t }: Call): Promise<string[]> {
  const named = args.files.length > 0 ? args.files : [args.path].filter(Boolean);
  if (named.length === 0) throw new Error(t('browserTool.needFiles'));
  const files = named.map((name) => {
    const { ok, abs, reason } = security.checkPath(inWorkspace(security, name));
    if (!ok) throw new Error(reason || PATH_REFUSED);
    if (!existsSync(abs)) throw new Error(`file not found: ${abs}`);
    return abs;
  });
  await page.send('DOM.setFileInputFiles', { files, objectId: await resolveTarget(page, args) });
  return files;
}

/** The browser does the downloading, set off by a click or a navigation between "prepare" and "wait". */
export async function doDownload(call: Call): Promise<{ op: string; note: string; files: string[] }> {
  const { op } = call.args;
  if (op === 'list') return { op, note: listDownloads(call), files: [] };
  if (op !== 'wait') return { op: 'prepare', note: await prepareDownloads(call), files: [] };
  const files = await awaitDownloads(call);
  const broken = call.sessions.getExpectedDownloads().filter(({ state }) => state === 'canceled');
  const names = broken.map(({ suggestedFilename, url }) => suggestedFilename || url).join(', ');
  const done = call.t('browserTool.downloadDone', { count: files.length });
  return { op, note: names ? `${done} ${call.t('browserTool.downloadBroken', { names })}` : done, files };
}

async function prepareDownloads(call: Call): Promise<string> {
  const { sessions, page, t } = call;
  const { signal } = page;
  const downloadPath = makeArtifactDir(call, stampedName('downloads'));
  await sessions
    .sendBrowser(
      'Browser.setDownloadBehavior',
      { behavior: 'allowAndName', downloadPath, eventsEnabled: true },
      { signal },
    )
    .catch(() => page.send('Page.setDownloadBehavior', { behavior: 'allow', downloadPath }));
  sessions.setDownloadDir(downloadPath);
  return t('browserTool.downloadReady', { dir: downloadPath });
}

function listDownloads({ sessions, t }: Call): string {
  const dir = sessions.getDownloadDir() || '-';
  const lines = sessions.getDownloads().map(({ state, suggestedFilename, guid, receivedBytes, totalBytes, url }) => {
    return `${state} ${suggestedFilename || guid} ${receivedBytes}/${totalBytes || '?'}B ${url}`;
  });
  if (lines.length === 0) return t('browserTool.downloadNone', { dir });
  return [t('browserTool.downloadDir', { dir }), ...lines].join('\n');
}

async function awaitDownloads({ args, sessions, page, t }: Call): Promise<string[]> {
  const dir = sessions.getDownloadDir();
  if (!dir) throw new Error(t('browserTool.downloadNotPrepared'));
  const deadline = Date.now() + (args.timeoutMs ?? DOWNLOAD_TIMEOUT_MS);
  for (;;) {
    checkAborted(page.signal);
    const downloads = sessions.getExpectedDownloads();
    const count = downloads.filter(({ state }) => state === 'inProgress').length;
    if (downloads.length > 0 && count === 0) {
      return downloads.flatMap((download) => (download.state === 'completed' && giveName(dir, download)) || []);
    }
    if (Date.now() >= deadline) throw new Error(t('browserTool.downloadTimeout', { count }));
    await sleep(POLL_MS);
  }
}

/** The browser saves a download under its guid. Gives where the file is afterwards, if it is in `dir` at all. */
function giveName(dir: string, { guid, suggestedFilename }: Download): string | undefined {
  const name = (suggestedFilename || guid).replace(/[/\\]/g, '_');
  const saved = join(dir, guid);
  const plain = join(dir, name);
  const prefixed = join(dir, `${guid.slice(0, 8)}-${name}`);
  if (!existsSync(saved)) return [prefixed, plain].find((file) => existsSync(file));
  const dest = plain !== saved && existsSync(plain) ? prefixed : plain;
  try {
    renameSync(saved, dest);
    return dest;
  } catch {
    // The file is no less usable under its guid.
    return saved;
  }
}
