import { constants, createWriteStream, renameSync, type Stats, statSync } from 'node:fs';
import { access, chmod, mkdir, rename, rm, stat, utimes } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { PKG_MAX_BYTES } from '../../../../common/app-list.ts';
import { DATA_ROOT, type FileWritten } from '../../../../common/file-api.ts';
import { MIB } from '../../../../common/human-size.ts';
import { asNumber } from '../../../../common/json.ts';
import { DEFAULT_CONFIG } from '../../../../platform/foundation/config/defaults.ts';
import { probe } from '../../../../platform/foundation/file-probe.ts';
import { canonicalizePath } from '../../../../platform/security/canonical-path.ts';
import { fileError } from '../../files/scope.ts';
import { clearLostDrafts, siblingDraft } from '../../files/transfers.ts';
import { HttpError } from '../../http/answers.ts';
import { etagOf } from '../../http/send-file.ts';
import { requireExisting, type FileRequest } from './request.ts';

type Body = AsyncIterable<Buffer>;

/** Writes a whole file, or one chunk of it at `offset`. `onComplete` runs after the last byte of the file. */
export async function upload(request: FileRequest, onComplete: () => void): Promise<FileWritten> {
  const {
    req,
    res,
    url,
    target,
    scope,
    settings: { t },
    knowledge,
  } = request;
  /** What a read would give. A knowledge base moves an attachment to another place once it is written. */
  const stored = () => probe(target.abs) ?? probe(knowledge.blobOf(target.abs) ?? '');
  knowledge.rejectReadonlyKnowledge(target.abs);
  const expected = req.headers['if-match'];
  function requireExpected(): void {
    const current = stored();
    // A file that is gone has nothing left to lose.
    if (expected && current && etagOf(current) !== expected) throw new HttpError(412, t('web.fileChanged'));
  }
  requireExpected();
  const isDirectory = () => new HttpError(400, t('web.fileIsDirectory'));
  if (target.rel === '.' || target.rel === DATA_ROOT || probe(target.abs)?.isDirectory()) throw isDirectory();
  const given = url.searchParams.get('offset') ?? '';
  const offset = Number(given);
  if (!/^\d*$/.test(given) || !Number.isSafeInteger(offset)) throw fileError(t, { code: 'invalid' });

  // Under its own name, half an attachment would be taken for the saved one.
  const attachment = knowledge.isAttachment(target.abs);
  const { abs } = attachment ? scope.require(`${target.rel}.part`, 'write') : target;
  let written: Stats;
  if (offset === 0) {
    written = await replaceFile(canonicalizePath(abs), limitedBody(request, offset), requireExpected);
  } else {
    const begun = requireExisting({ abs });
    if (begun.isDirectory()) throw isDirectory();
    if (begun.size < offset) throw fileError(t, { code: 'invalid' });
    await pipeline(limitedBody(request, offset), createWriteStream(abs, { flags: 'r+', start: offset }));
    written = await stat(abs);
  }

  if (given === '' || url.searchParams.get('complete') === '1') {
    if (attachment) {
      await rename(abs, target.abs);
      await knowledge.noteKnowledgeAssetWritten(target.abs);
    }
    onComplete();
  }
  res.setHeader('ETag', etagOf((attachment && stored()) || written));
  return { ok: true, path: target.rel, size: written.size };
}

/**
 * The old content stays until the new one is complete, so that a save that fails destroys nothing. `check` may still
 * refuse then, as somebody else may have saved meanwhile.
 */
async function replaceFile(file: string, body: Body, check: () => void): Promise<Stats> {
  const mode = probe(file)?.mode;
  // A rename would not ask whether the file itself may be written.
  if (mode !== undefined) await access(file, constants.W_OK);
  await mkdir(dirname(file), { recursive: true });
  await clearLostDrafts(dirname(file));
  const draft = siblingDraft(file);
  const out = createWriteStream(draft, { flags: 'wx', mode, flush: true });
  try {
    await pipeline(body, out);
    if (out.bytesWritten === 0) {
      // As old as itself, it would be taken for a mounted file whose content is still to come, and be filled again.
      const later = new Date(Date.now() + 1);
      // Some network drives refuse this, and the content counts for more.
      await utimes(draft, later, later).catch(() => {});
    }
    if (mode !== undefined) await chmod(draft, mode);
    // In one go, or another save could come between.
    check();
    renameSync(draft, file);
    return statSync(file);
  } catch (error) {
    // The stream may still be opening the draft, which would then appear after its removal.
    if (!out.closed) await new Promise<void>((resolve) => out.once('close', resolve));
    await rm(draft, { force: true });
    throw error;
  }
}

/** Fails at the first byte beyond a limit, and ends the connection after the answer rather than reading on. */
async function* limitedBody({ req, res, settings }: FileRequest, offset: number): Body {
  const perRequest = (asNumber(settings.config.web.maxUploadMb) || DEFAULT_CONFIG.web.maxUploadMb) * MIB;
  let received = 0;
  for await (const chunk of req.iterator({ destroyOnReturn: false }) as Body) {
    received += chunk.length;
    const passed = received > perRequest ? perRequest : offset + received > PKG_MAX_BYTES && PKG_MAX_BYTES;
    if (passed) {
      res.setHeader('Connection', 'close');
      throw new HttpError(413, settings.t('web.fileTooLarge', { mb: Math.round(passed / MIB) }));
    }
    yield chunk;
  }
}
