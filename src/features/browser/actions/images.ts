import { join } from 'node:path';
import { clamp } from '../../../common/clamp.ts';
import { asList, asRecord, asText } from '../../../common/json.ts';
import { mergeAbortSignals, timeoutSignal } from '../../../platform/foundation/abort-signals.ts';
import { guardedFetch } from '../../../platform/net/guarded-fetch.ts';
import { stampedName } from '../artifact-path.ts';
import { checkAborted, ignore } from '../cdp/protocol.ts';
import { pageScript } from '../page-script.ts';
import { makeArtifactDir, writeChecked } from './artifacts.ts';
import { type Call, reportProgress } from './call.ts';
import { extractScript } from './extract.ts';
import { responseBody } from './network.ts';

const WORKERS = 6;
const CACHE_TIMEOUT_MS = 10_000;
const FETCH_TIMEOUT_MS = 30_000;

const SIGNATURES = [
  ['jpg', /^\xff\xd8./s],
  ['png', /^\x89P.{6}/s],
  ['gif', /^GI.{4}/s],
  ['webp', /^RIFF.{4}WEBP/s],
] as const;

interface Image {
  bytes: Buffer;
  ext: string;
}

/** Saves the page's images into one directory, each under its place in the page. One that cannot be had is skipped. */
export async function doSaveImages(call: Call): Promise<{ files: string[]; dir: string; found: number }> {
  const { args, page, ctx, t } = call;
  const script = extractScript('images', { selector: args.selector, max: clamp(args.max || 30, 1, 100) });
  const sources = asList(asRecord(await page.evaluate(script)).images).map((image) => asText(asRecord(image).src));
  const dir = makeArtifactDir(call, stampedName('images'));
  const files: string[] = [];

  const queue = sources.entries();
  async function work(): Promise<void> {
    for (const [index, src] of queue) {
      checkAborted(ctx.signal);
      if (!src) continue;
      const inline = src.startsWith('data:');
      if (!inline) reportProgress(call, t('browserTool.savingProgress', { cur: index + 1, total: sources.length }));
      const image = inline ? decodeDataUrl(src) : await loadImage(call, src);
      if (!image) continue;
      const name = `img-${String(index).padStart(3, '0')}.${image.ext}`;
      files.push(writeChecked(ctx.security, join(dir, name), image.bytes));
    }
  }
  await Promise.all(Array.from({ length: WORKERS }, work));
  return { files, dir, found: sources.length };
}

function decodeDataUrl(src: string): Image | undefined {
  const [head, mediaType = ''] = /^data:([^;,]+);base64,/.exec(src) ?? [];
  if (!head) return undefined;
  const subtype = mediaType.split('/')[1] ?? '';
  // The page chose this text, and it becomes part of a path.
  const ext = /^[\w.+-]{1,40}$/.test(subtype) ? subtype : 'bin';
  return { bytes: Buffer.from(src.slice(head.length), 'base64'), ext: ext === 'jpeg' ? 'jpg' : ext };
}

/** The cheapest source first; each one's failure only leads to the next. */
async function loadImage(call: Call, url: string): Promise<Image | undefined> {
  for (const source of [getCachedBody, fetchInPage, fetchDirectly]) {
    const bytes = await source(call, url).catch(ignore);
    if (bytes?.length) return { bytes, ext: sniffImageExt(bytes, url) };
  }
  return undefined;
}

async function getCachedBody({ sessions, page }: Call, url: string): Promise<Buffer | undefined> {
  for (const [requestId, address] of sessions.getBrowser()?.requestIdToUrl ?? []) {
    // The request may be another tab's, or its body no longer held.
    const body = address === url && (await responseBody(page, requestId, CACHE_TIMEOUT_MS).catch(ignore));
    if (body) return body.bytes;
  }
  return undefined;
}

async function fetchInPage({ page }: Call, url: string): Promise<Buffer> {
  return Buffer.from(asText(await page.evaluate(pageScript('features/browser/assets/fetch-bytes.js', url))), 'base64');
}

async function fetchDirectly({ ctx }: Call, url: string): Promise<Buffer | undefined> {
  const signal = mergeAbortSignals([ctx.signal, timeoutSignal(FETCH_TIMEOUT_MS)]);
  const response = await guardedFetch(url, { signal }, ctx);
  if (response.ok) return Buffer.from(await response.bytes());
  await response.body?.cancel();
  return undefined;
}

/** By the first bytes, else by the address. */
export function sniffImageExt(bytes: Buffer, url = ''): string {
  const head = bytes.toString('latin1', 0, 12);
  const named = /\.(jpe?g|png|gif|webp|svg|bmp)(?:\?|$)/i.exec(url)?.[1]?.toLowerCase().replace('jpeg', 'jpg');
  return SIGNATURES.find(([, signature]) => signature.test(head))?.[0] ?? named ?? 'bin';
}
