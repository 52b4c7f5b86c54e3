/*
 * Plays the server side of publishing and downloading apps, with its state in maps that a test can
 * read and change. A request is read whole, recorded and offered to the overrides; if none takes
 * it, it is routed by its path to uploads, preflight, the list of apps or a single release. An
 * upload is opened by `init`, filled by PUTs and closed by a POST. The next GET checks it and, if
 * it passes, turns it into a release, which is what lists and downloads are answered from. `stock`
 * puts a release there directly.
 */
import { createHmac } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { asRecord, asText, type JsonObject, parseJson } from '../../src/common/json.ts';
import { buildArchiveManifest, canonicalManifest } from '../../src/features/market/archive/manifest.ts';
import { createMarketArchive } from '../../src/features/market/archive/writer.ts';
import { sha256Hex } from '../../src/platform/foundation/digest.ts';
import { KESSAM_PRESET } from '../../src/platform/foundation/gateway-preset.ts';
import { readZip } from '../../src/platform/foundation/zip/read-zip.ts';
import type { Files } from './app-package.ts';
import { tempDir } from './home.ts';
import { sendJson, serve } from './loopback.ts';

/**
 * Serves both as the bearer token of requests and as the HMAC key of the manifest's signature.
 */
export const PUBLISHER_KEY = 'sk-kessam-publisher';

export interface MarketRequest {
  /** The method and the path with its query, such as "GET /apps?q=x". */
  line: string;
  headers: IncomingMessage['headers'];
  /**
   * The body as it came. Parts of an archive are binary, so they are kept from here and not from
   * `json`.
   */
  bytes: Buffer;
  json: JsonObject;
}

interface Release {
  version: string;
  archive: Buffer;
  manifestSha256: string;
}

/**
 * `init` is the body that opened it, with the id, version, digest and signature to check later.
 * The status goes from `uploading` to `validating`, then to `submitted` or `rejected`.
 */
interface Upload {
  init: JsonObject;
  parts: Map<number, Buffer>;
  status: string;
  rejectReason?: string;
}

/** A market on loopback. It checks keys, digests and signatures, and lists an accepted app at once. */
export async function loopbackMarket({ partSize = 4096 } = {}) {
  // By app id, with one release each: a newly accepted version replaces the one before.
  const releases = new Map<string, Release>();
  const uploads = new Map<string, Upload>();
  const requests: MarketRequest[] = [];
  // Not lowered when an upload is deleted, so an id is not given out twice.
  let opened = 0;
  /** A handler that returns false leaves the request to the market. */
  const overrides = new Map<RegExp, (res: ServerResponse, request: MarketRequest) => unknown>();

  const record = (id: string, { version }: Release) => ({
    id,
    nameZh: '笔记',
    nameEn: 'Notes',
    summary: 'Keeps notes.',
    mine: true,
    latestVersion: version,
    versions: [{ version, status: 'approved' }],
  });

  // Ends in `submitted` or `rejected`, with the same reason whether the digest or the signature is
  // wrong.
  function validate(upload: Upload): void {
    const { id, version, sha256, signature } = upload.init;
    // A map keeps the order of arrival, so parts that came as 2, 1 must be sorted before they are
    // joined.
    const archive = Buffer.concat([...upload.parts].sort(([a], [b]) => a - b).map(([, bytes]) => bytes));
    // The digest is compared first, so an archive that differs from what was announced is not
    // unzipped. The manifest has to be the first entry of the zip.
    const manifest = sha256Hex(archive) === sha256 && readZip(archive)[0]?.data;
    // The signature covers the manifest's bytes just as they lie in the archive, and is compared
    // as lowercase hex.
    if (manifest && createHmac('sha256', PUBLISHER_KEY).update(manifest).digest('hex') === signature) {
      releases.set(asText(id), { version: asText(version), archive, manifestSha256: sha256Hex(manifest) });
      upload.status = 'submitted';
    } else Object.assign(upload, { status: 'rejected', rejectReason: 'bad digest or signature' });
  }

  function answerUpload(res: ServerResponse, { line, bytes, json }: MarketRequest, uploadId: string): void {
    if (uploadId === 'init') {
      uploads.set(`u${++opened}`, { init: json, parts: new Map(), status: 'uploading' });
      return sendJson(res, { data: { uploadId: `u${opened}`, partSize } });
    }
    const upload = uploads.get(uploadId);
    if (!upload) return sendJson(res, { error: 'no such upload' }, 404);
    // Read before `validate` runs, so the GET that sets off the check still reports `validating`.
    // The outcome shows from the next GET on.
    const { status, rejectReason, parts } = upload;
    // For a PUT the last segment of the path is the part's number. Sending a part again replaces
    // it, so a retry does no harm.
    if (line.startsWith('DELETE')) uploads.delete(uploadId);
    else if (line.startsWith('POST')) upload.status = 'validating';
    else if (line.startsWith('PUT')) parts.set(Number(line.split('/').at(-1)), bytes);
    else {
      if (status === 'validating') validate(upload);
      // The same digest that the PUT was answered with, so a client that resumes can tell which
      // parts have arrived intact.
      const received = [...parts].map(([partNumber, part]) => ({ partNumber, etag: sha256Hex(part) }));
      return sendJson(res, { status, rejectReason, partSize, parts: received });
    }
    sendJson(res, { etag: sha256Hex(bytes) });
  }

  function answerRelease(res: ServerResponse, { line, headers }: MarketRequest, id: string): void {
    const release = releases.get(id);
    if (!release) return sendJson(res, { error: 'no such app' }, 404);
    const { archive, version, manifestSha256 } = release;
    const size = archive.length;
    // Has to come before the test for `/versions/`, since a path may contain both. The 426 tells
    // the client to fetch the archive instead.
    if (line.endsWith('/download')) return sendJson(res, { code: 'archive_required' }, 426);
    // The version in the path is not looked at; the answer describes the one release that is kept.
    if (line.includes('/versions/')) {
      const described = {
        url: `blobs/${id}`,
        size,
        uncompressedSize: size,
        sha256: sha256Hex(archive),
        manifestSha256,
      };
      return sendJson(res, { version, archive: described });
    }
    if (!line.startsWith('GET /blobs/')) return sendJson(res, { app: record(id, release) });
    // Takes the first number of the Range header and ignores an end: `bytes=100-` on 500 bytes
    // gives 206 with `bytes 100-499/500`. Without the header, or from 0, the whole archive goes
    // out with 200.
    const start = Number(/\d+/.exec(headers.range ?? '')?.[0] ?? 0);
    if (start) res.writeHead(206, { 'content-range': `bytes ${start}-${size - 1}/${size}` });
    res.end(archive.subarray(start));
  }

  function answer(res: ServerResponse, request: MarketRequest): void {
    const { line, headers, json } = request;
    // "GET /apps/notes?x=1" splits into "GET ", "apps", "notes" and "x=1", of which the second and
    // third count.
    const [, area, name] = line.split(/[/?]/);
    // Every POST needs the key, and so do all requests under `/me` and `/uploads`. Other reads,
    // downloads among them, are open.
    const needsKey = area === 'me' || area === 'uploads' || line.startsWith('POST');
    if (needsKey && headers.authorization !== `Bearer ${PUBLISHER_KEY}`)
      return sendJson(res, { error: 'bad key' }, 401);
    if (area === 'uploads') return answerUpload(res, request, name ?? '');
    if (line === 'POST /apps/preflight') {
      const packageUpload = {
        format: 'mivo-zip-v1',
        archiveVersion: 1,
        manifestLocation: '__ostrel__/manifest.json',
        partSize,
      };
      // Only the very version that is kept is refused. A lower one passes, as does any version of
      // an app not yet known.
      const latestVersion = releases.get(asText(json.id))?.version;
      return sendJson(res, { versionOk: latestVersion !== json.version, latestVersion, features: { packageUpload } });
    }
    // Matches `/apps` and `/me/apps`, with or without a query, which does not filter the list.
    // `/apps/notes` does not match and is answered as a release.
    if (!/^GET (\/me)?\/apps(\?|$)/.test(line)) return answerRelease(res, request, name ?? '');
    sendJson(res, { items: [...releases].map(([id, release]) => record(id, release)) });
  }

  const { url } = await serve(async (req, res) => {
    const bytes = await buffer(req).catch(() => null);
    // The client broke off while sending. Nobody is left to answer, and the request is not
    // recorded.
    if (!bytes) return;
    // Cuts off the `/store` that `config` puts into the base URL, so patterns are matched against
    // lines such as "GET /apps?q=x".
    const line = `${req.method} ${req.url?.slice('/store'.length)}`;
    const request = { line, headers: req.headers, bytes, json: asRecord(parseJson(bytes.toString())) };
    requests.push(request);
    for (const [pattern, handle] of overrides) {
      // Tried in the order they were set, and the first that matches and does not give false ends
      // the search. A handler that returns nothing has therefore taken the request, even if it
      // sent no answer.
      if (pattern.test(line) && (await handle(res, request)) !== false) return;
    }
    answer(res, request);
  });

  return {
    releases,
    uploads,
    requests,
    overrides,
    /** Points a home at this market, with a provider that may publish. */
    config: {
      web: { market: { baseURL: `${url}/store` } },
      llm: {
        providers: { publisher: { type: 'openai' as const, baseURL: KESSAM_PRESET.baseURL, apiKey: PUBLISHER_KEY } },
      },
    },

    /** The requests so far that match, which are then forgotten with all the others. */
    takeLines: (pattern: RegExp) => requests.splice(0).flatMap(({ line }) => (pattern.test(line) ? [line] : [])),

    /** Leaves such requests unanswered. Completes when the first has come. */
    stall: (pattern: RegExp) => new Promise<void>((reached) => overrides.set(pattern, () => reached())),

    /** Lists an app without anybody publishing it. Gives its archive. */
    async stock(id: string, version: string, files: Files): Promise<Buffer> {
      const entries = Object.entries(files).map(([path, data]) => ({ path, data }));
      const manifest = await buildArchiveManifest(id, version, entries);
      // Read into memory, so the release does not depend on the temporary folder.
      const archive = readFileSync((await createMarketArchive({ entries, manifest, tempRoot: tempDir() })).file);
      // Skips the key and the signature. Stocking the same id again replaces its version, which to
      // a client looks like an update.
      releases.set(id, { version, archive, manifestSha256: sha256Hex(canonicalManifest(manifest)) });
      return archive;
    },
  };
}
