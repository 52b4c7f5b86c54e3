/*
 * Answers the requests that leave the named file as it is: listing, reading, details, search,
 * signing, comparing before an upload, and opening on the server's machine. Most of them return an
 * object for the caller to send, whereas a file's bytes and the search results go straight to the
 * response. A missing target ends in a not-found error, except in the upload check, whose target
 * may not exist yet.
 */
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { copyFile, lstat, mkdir, mkdtemp } from 'node:fs/promises';
import { tmpdir, userInfo } from 'node:os';
import { basename, join } from 'node:path';
import { errorMessage } from '../../../../common/errors.ts';
import type {
  FileChanged,
  FileInfo,
  FileListing,
  FileSearchLine,
  FileStat,
  SignedScope,
  UploadCheck,
} from '../../../../common/file-api.ts';
import { MIB } from '../../../../common/human-size.ts';
import { jsonLine } from '../../../../common/json.ts';
import { probe } from '../../../../platform/foundation/file-probe.ts';
import { openLocalPath } from '../../../../platform/foundation/system-open.ts';
import { contentDisposition, downloadDispositionName } from '../../files/disposition.ts';
import { fileMatches, findContentMatch } from '../../files/duplicates.ts';
import { collectDirInfo, fileInfoKind, linkTargetOf, listEntries, visibleBytes } from '../../files/listing.ts';
import type { Settings } from '../../config/settings.ts';
import { fileError } from '../../files/scope.ts';
import { resolveSearchLimit, resolveSearchSkip } from '../../files/search-walk.ts';
import { runFilesSearch } from '../../files/search.ts';
import { multipliesShapes } from '../../files/svg-shapes.ts';
import { HttpError, notFound } from '../../http/answers.ts';
import { INERT_CSP } from '../../http/content-policy.ts';
import { mimeFor, SVG_TYPE } from '../../http/content-types.ts';
import { type ServedFile, sendUserFile } from '../../http/send-file.ts';
import { rawSign } from '../../http/signatures.ts';
import { requireExisting, type FileRequest, type Target } from './request.ts';

/** A drawing beyond this size would hold up the page by itself. */
const MAX_DRAWING = 50 * MIB;

/** Gives a directory's listing, or sends a file's bytes. */
export function read(request: FileRequest): FileListing | undefined {
  const { target, scope, url, settings } = request;
  const stat = requireExisting(target);
  if (stat.isDirectory()) {
    // `link` is falsy for a folder reached directly, and spreading it then adds nothing.
    const link = target.viaSymlink && { viaSymlink: target.viaSymlink, symlinkTarget: target.target };
    return { path: target.rel, dir: true, entries: listEntries(target.abs, scope.denyRoots), ...link };
  }
  const name = downloadDispositionName(url, target.name);
  // The type comes from the name that was asked for, since the path of an attachment's blob is
  // named by its digest.
  const type = mimeFor(target.name);
  // The word boundaries let `image/svg+xml` match as well as `text/html`.
  const active = /\b(html|svg|xml)\b/.test(type);
  // An active file opened as a page is turned into a download even without `dl=1`.
  const download = url.searchParams.get('dl') === '1' || (active && opensAsPage(request.req));
  if (type === SVG_TYPE && request.req.headers['sec-fetch-dest'] === 'image')
    requireDrawable({ abs: target.abs, stat }, settings);
  // This has to be set before `sendUserFile` starts the answer, and it holds for active files
  // however they are requested.
  if (active) request.res.setHeader('Content-Security-Policy', INERT_CSP);
  sendUserFile(
    request,
    { abs: target.abs, stat },
    { 'Content-Type': type, 'Content-Disposition': contentDisposition(name, download) },
  );
  return undefined;
}

function requireDrawable({ abs, stat }: ServedFile, { t }: Settings): void {
  // The size is tested first, so a drawing above the limit is not read into memory. Exactly 50 MiB
  // still goes on to the second test.
  if (stat.size > MAX_DRAWING || multipliesShapes(readFileSync(abs, 'utf8')))
    throw new HttpError(422, t('web.pictureTooMuch'));
}

/** As a page, a file with scripts would run in the shell's own origin, and its address holds the access token. */
function opensAsPage({ headers }: FileRequest['req']): boolean {
  // A missing header becomes the text `undefined`, which matches nothing in the list.
  return ['document', 'iframe', 'frame', 'object', 'embed'].includes(String(headers['sec-fetch-dest']));
}

export function describe({ target, scope }: FileRequest): FileStat {
  const { name, rel: path, abs } = target;
  const stat = requireExisting(target);
  const dir = stat.isDirectory();
  const linkTarget = linkTargetOf(abs);
  // Times are rounded to whole milliseconds. A birth time of 0 gives way to the modification time,
  // and a folder's size is counted without the denied paths.
  return {
    name,
    path,
    abs,
    dir,
    size: dir ? visibleBytes(abs, scope.denyRoots) : stat.size,
    mtime: Math.round(stat.mtimeMs),
    birthtime: Math.round(stat.birthtimeMs || stat.mtimeMs),
    link: linkTarget !== undefined,
    linkTarget,
  };
}

export function measure({ target, scope }: FileRequest): FileInfo {
  const { name, rel: path, abs } = target;
  const stat = requireExisting(target);
  const dir = stat.isDirectory();
  const info = {
    name,
    path,
    abs,
    dir,
    size: stat.size,
    mtime: Math.round(stat.mtimeMs),
    kind: fileInfoKind(name, dir),
  };
  if (!dir) return info;
  const { folders, files, totalSize, truncated } = collectDirInfo(abs, scope.denyRoots);
  // The size that the system reports for a folder says nothing about its content, so `size`
  // becomes 0 and `totalSize` carries the sum. `truncated` appears only when it is set.
  return { ...info, size: 0, folders, files, totalSize, ...(truncated && { truncated }) };
}

export function sign({ target, knowledge }: FileRequest, token: string): SignedScope {
  // The folder of an attachment exists in addresses only.
  const ofAttachments = knowledge.isAttachment(join(target.abs, 'any'));
  // Other than an attachment folder, only an existing directory can be signed; a plain file is
  // answered as not found.
  if (!ofAttachments && !probe(target.abs)?.isDirectory()) throw notFound();
  // The signature covers exactly this relative path, so both are returned together and must be
  // used together.
  return { scope: target.rel, sign: rawSign(token, target.rel) };
}

/**
 * Tells a client whether the content it is about to send is already there, judged by size and
 * SHA-256. The named path is compared first, then, if asked for, the files in `uploads`.
 */
export async function checkUpload({
  url: { searchParams },
  target,
  scope,
  settings,
}: FileRequest): Promise<UploadCheck> {
  const sha256 = searchParams.get('sha256')?.toLowerCase() ?? '';
  // `Number('')` would be 0, so a missing size is made NaN and fails the integer test. The text
  // `0` is truthy and stays valid for an empty file.
  const size = Number(searchParams.get('size') || Number.NaN);
  if (!/^[\da-f]{64}$/.test(sha256) || !Number.isInteger(size) || size < 0)
    throw fileError(settings.t, { code: 'invalid' });

  if (await fileMatches(target.abs, size, sha256)) return { match: true, path: target.rel };
  // If the guard's result for `uploads` is not ok, the answer is simply no match.
  const uploads = searchParams.get('scope') === 'uploads' && scope.resolveBrowserPath('uploads', 'write');
  const name = uploads && uploads.ok && (await findContentMatch(uploads.abs, size, sha256));
  // The match may have another name than the file being uploaded, so the client has to use the
  // path given here.
  return name ? { match: true, path: `uploads/${name}` } : { match: false };
}

/** Streams the matches as JSON lines, as fast as the client takes them. */
export async function search({ res, url: { searchParams }, target, scope, settings }: FileRequest): Promise<undefined> {
  const query = searchParams.get('q')?.trim();
  // Both conditions are checked before the headers go out, while an error status is still
  // possible.
  if (!query || !requireExisting(target).isDirectory()) throw fileError(settings.t, { code: 'invalid' });

  const gone = new AbortController();
  const { signal } = gone;
  // A client that leaves ends the search, and also the wait for `drain`, which would otherwise
  // never finish.
  res.on('close', () => gone.abort());
  res
    .writeHead(200, { 'Content-Type': 'application/x-ndjson; charset=utf-8', 'Cache-Control': 'no-cache' })
    .flushHeaders();
  const line = (value: FileSearchLine) => jsonLine(value);
  try {
    const { aborted, ...counts } = await runFilesSearch({
      rootAbs: target.abs,
      rootRel: target.rel,
      query,
      denyRoots: scope.denyRoots,
      maxResults: resolveSearchLimit(searchParams.get('limit')),
      skip: resolveSearchSkip(searchParams.get('skip')),
      signal,
      // `write` gives false when the buffer is full, and the search then gets a promise that
      // resolves once the client has caught up.
      onMatch: (entry) => res.write(line({ type: 'match', entry })) || once(res, 'drain', { signal }),
    });
    res.end(line({ type: 'done', ...counts, ...(aborted && { aborted }) }));
  } catch (error) {
    // Status 200 has already been sent, so a failure can only be told as a last line.
    res.end(line({ type: 'error', message: errorMessage(error) }));
  }
}

/** Opens the file with the system's program for it, or shows it in the file manager. */
export async function openWithSystem({ target, settings }: FileRequest, reveal: boolean): Promise<FileChanged> {
  const { t, config } = settings;
  // The program would open on the machine that runs the server, not in front of a remote user.
  if (config.web.remote === true) throw new HttpError(403, t('web.fileOpenRemote'));
  requireExisting(target);
  const opened = await openLocalPath(target.fromBlob ? await namedCopy(target) : target.abs, { reveal });
  if (!opened) throw new HttpError(500, reveal ? t('web.fileRevealFailed') : t('web.fileOpenFailed'));
  return { ok: true, path: target.rel };
}

/** A blob is named by its digest and must never change, so another program gets a copy under the attachment's name. */
async function namedCopy({ abs, name }: Target): Promise<string> {
  // The folder is the blob's name up to its first dot, so two attachments called `report.pdf` with
  // different content do not overwrite each other.
  const folder = join(await privateTempDir(), basename(abs).replace(/\..*/, ''));
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await copyFile(abs, join(folder, name));
  return join(folder, name);
}

async function privateTempDir(): Promise<string> {
  const dir = join(tmpdir(), 'ostrel-open');
  // This also succeeds when the folder exists, leaving its owner and mode as they are, hence the
  // check that follows.
  await mkdir(dir, { recursive: true, mode: 0o700 });
  // The temporary directory is everyone's, and another user may have taken the name first.
  const ours = process.platform === 'win32' || (await lstat(dir)).uid === userInfo().uid;
  // `mkdtemp` creates a new folder with a random ending, so this fallback differs on each call.
  return ours ? dir : mkdtemp(`${dir}-`);
}
