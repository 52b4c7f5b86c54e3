/*
 * Keeps the running recognitions in one map by id, each tied to the connection that asked for it.
 * `open` takes a place, connects the recogniser and, for a file, feeds it in the background;
 * otherwise the client's chunks go through `sendAudio`. A recognition leaves the map when it is
 * closed, when the recogniser ends it or when connecting fails, and this also aborts its feeding.
 * A plain stop leaves it there until the recogniser is done.
 */
import { basename } from 'node:path';
import { errorMessage } from '../../../common/errors.ts';
import { genId } from '../../../common/ids.ts';
import type { AsrFileCode } from '../../../common/protocol/payloads/asr.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { probeAudioSeconds } from '../../../platform/llm/audio/ffmpeg.ts';
import type { Connection } from '../bus/bus.ts';
import type { Core } from '../core.ts';
import type { ProcessSource } from '../system/processes.ts';
import { streamFileToAsr } from './file-feed.ts';
import { type AsrChannel, relayAsrEvents } from './relay.ts';
import { type AsrTarget, hostOf } from './target.ts';
import { type AsrSession, startAsrSession } from './upstream.ts';

/** One in use, and one that is still finishing. */
const ASR_MAX_PER_CONN = 2;

/** A recognition that could not be started. */
export class AsrRefusal extends Error {
  readonly code: AsrFileCode;
  /**
   * Set only if the recognition had got its id, as when the recogniser could not be reached.
   */
  readonly asrId: string | undefined;

  constructor(code: AsrFileCode, message: string, asrId?: string) {
    super(message);
    this.code = code;
    this.asrId = asrId;
  }
}

export interface AudioFile {
  /** As the user knows it; the stored content of an attachment has another. */
  path: string;
  abs: string;
}

interface Recognition extends AsrChannel {
  file: AudioFile | undefined;
  startAt: number;
  /** Absent while the recogniser is being connected. The entry counts towards the limit already. */
  session?: AsrSession;
  feeding: AbortController;
}

export type Speech = ReturnType<typeof createSpeech>;

/** The running recognitions. Each belongs to one connection, and ends with it. */
export function createSpeech(core: Core) {
  const { bus, logger, lifetime } = core;
  const { t } = core.settings;
  const running = new Map<string, Recognition>();

  const ofConnection = (conn: Connection) => [...running.values()].filter((entry) => entry.conn === conn);

  // An id of another connection is treated like one that does not exist.
  function find(conn: Connection, asrId: string): Recognition | undefined {
    const entry = running.get(asrId);
    return entry?.conn === conn ? entry : undefined;
  }

  function checkRoom(conn: Connection): void {
    if (ofConnection(conn).length >= ASR_MAX_PER_CONN) throw new AsrRefusal('busy', t('web.asrBusy'));
  }

  /** With a file, the server feeds the session itself. */
  async function open(conn: Connection, reqId: string, target: AsrTarget, file?: AudioFile): Promise<void> {
    // No await stands between the check and the entry, so of two starts that come together the
    // second already counts the first.
    checkRoom(conn);
    const asrId = genId('asr');
    const entry: Recognition = { conn, asrId, reqId, file, startAt: Date.now(), feeding: new AbortController() };
    running.set(asrId, entry);
    const { model, language, enableSpeakerInfo } = target;
    const source = file ? { file: basename(file.path) } : { host: hostOf(target.url) };
    logger.info(EVENTS.asr.start, { asrId, reqId, model, language, enableSpeakerInfo, ...source });

    const ready = Promise.withResolvers<void>();
    const relay = relayAsrEvents(core, entry, { onReady: ready.resolve, onEnded: () => forget(entry) });
    const session = await startAsrSession({ target, ...relay }).catch((error: unknown) => {
      // Without this the failed start would go on counting towards the limit.
      forget(entry);
      throw new AsrRefusal('upstream', t('web.asrUpstreamFailed', { error: errorMessage(error) }), asrId);
    });
    // While the recogniser was being connected, the client may have left or the entry been closed.
    // `close` had no session to end then, so it is ended here.
    if (conn.closed || !running.has(asrId)) return session.close();
    entry.session = session;
    if (file) lifetime.background(() => feed(entry, session, file.abs, ready.promise));
  }

  async function feed({ conn, asrId, feeding }: Recognition, session: AsrSession, abs: string, ready: Promise<void>) {
    const { signal } = feeding;
    let total = 0;
    // Without the length there is still progress, only no end to measure it against.
    probeAudioSeconds(abs, { signal }).then(
      (seconds) => (total = seconds),
      () => {},
    );
    await ready;
    // Reads `total` at each send, so it is 0 until the probe has answered.
    const onProgress = (at: number) => bus.send(conn, { e: 'asr_progress', asrId, at, total });
    await streamFileToAsr({ abs, session, signal, onProgress }).catch((error: unknown) => {
      bus.send(conn, { e: 'asr_error', asrId, error: errorMessage(error) });
      session.close();
    });
  }

  // May run twice for one recognition, from `close` and again when the upstream reports its end;
  // the second time changes nothing.
  function forget({ asrId, feeding }: Recognition): void {
    running.delete(asrId);
    feeding.abort();
  }

  function close(entry: Recognition): void {
    forget(entry);
    entry.session?.close();
  }

  /** Chunks that come after the end are normal, and a file's session takes none. */
  function sendAudio(conn: Connection, asrId: string, data: unknown): void {
    const { session, file } = find(conn, asrId) ?? {};
    if (!session || file || session.sendAudio(data)) return;
    bus.send(conn, { e: 'asr_error', asrId, error: t('web.asrChunkInvalid') });
  }

  function stop(conn: Connection, asrId: string, cancel: boolean): void {
    const entry = find(conn, asrId);
    if (!entry?.session) return;
    if (cancel) return close(entry);
    // Makes the feed return `aborted`, so it does not call `stop` on the session as well. The
    // entry stays until the last results are in, which is why a connection may have two.
    entry.feeding.abort();
    entry.session.stop();
  }

  const processes: ProcessSource = () =>
    [...running.values()].flatMap((entry) => {
      // Live speech and files still being connected are not listed.
      if (!entry.file || !entry.session) return [];
      const name = basename(entry.file.path);
      return {
        id: `asr:${entry.asrId}`,
        kind: 'asr',
        title: t('web.proc.asr', { name }),
        role: t('web.proc.asrRole'),
        status: 'running',
        startAt: entry.startAt,
        canStop: true,
        stop: () => close(entry),
        meta: { file: name },
      };
    });

  bus.onDisconnect((conn) => ofConnection(conn).forEach(close));
  // A Map may lose the entry being visited during `forEach`, so closing here skips none.
  lifetime.onClose(() => running.forEach(close));
  return { checkRoom, open, sendAudio, stop, processes };
}
