/*
 * Starts speech recognition from a live stream or an audio file, and passes later audio and stop
 * requests to the speech service. Both starts resolve a target from the settings and the request,
 * then open a recording under the caller's `reqId`. A refusal on the way is logged and sent as
 * `asr_error`; after a start, `asrId` names the recording.
 */
import { existsSync, statSync } from 'node:fs';
import { asText, asTrimmed } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { ffmpegAvailable } from '../../../platform/llm/audio/ffmpeg.ts';
import type { Connection } from '../bus/bus.ts';
import type { OpHandlers, OpRequest } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import type { KnowledgeFiles } from '../files/knowledge-files.ts';
import { isAsrAudioFile } from '../speech/file-feed.ts';
import { AsrRefusal, type AudioFile, type Speech } from '../speech/speech.ts';
import { type AsrTarget, resolveAsrTarget } from '../speech/target.ts';

export function asrOps({ bus, logger, settings }: Core, speech: Speech, knowledge: KnowledgeFiles): OpHandlers {
  const { t } = settings;

  function targetFor(
    conn: Connection,
    { language, enableSpeakerInfo }: OpRequest<'asr_start' | 'asr_file'>,
  ): AsrTarget {
    // Comes first, so a connection with no room for another recording is turned away before any
    // settings or files are looked at.
    speech.checkRoom(conn);
    const target = resolveAsrTarget(settings.config);
    if (!target) throw new AsrRefusal('unavailable', t('web.asrNoProvider'));
    // Leaving the field out keeps the configured language, while an empty string replaces it with
    // an empty one.
    if (language !== undefined) target.language = asTrimmed(language);
    if (enableSpeakerInfo !== undefined) target.enableSpeakerInfo = Boolean(enableSpeakerInfo);
    return target;
  }

  function audioFile(given: string): AudioFile {
    const check = settings.createSecurity().checkPath(given);
    if (!check.ok) throw new AsrRefusal('path', check.reason);
    const path = check.abs;
    // A path with nothing on disk may still name a knowledge file, whose content lies elsewhere as
    // a blob.
    const abs = existsSync(path) ? path : knowledge.blobOf(path);
    if (!abs || !existsSync(abs)) throw new AsrRefusal('path', t('security.pathNotFound'));
    // The content is tested at `abs`, but the audio type by `path`, the name the user knows. Both
    // are returned for the same reason.
    if (statSync(abs).isFile() && isAsrAudioFile(path)) return { path, abs };
    throw new AsrRefusal('path', t('web.asrFileUnsupported', { path: given }));
  }

  /** Only a file's refusal has a code, since only its caller has something else to try. */
  function refuse(conn: Connection, reqId: string, refusal: unknown, { withCode }: { withCode: boolean }): void {
    // Errors of other kinds are passed on, so an unexpected failure is not shown as a refusal.
    if (!(refusal instanceof AsrRefusal)) throw refusal;
    const failure = { reqId, error: refusal.message, ...(withCode && { code: refusal.code }) };
    logger.warn(EVENTS.asr.error, { asrId: refusal.asrId, ...failure });
    bus.send(conn, { e: 'asr_error', ...failure });
  }

  return {
    async [WS_OPS.asrStart](conn, msg) {
      const reqId = asText(msg.reqId);
      try {
        const target = targetFor(conn, msg);
        // A blank or missing model falls back to the target's own.
        await speech.open(conn, reqId, { ...target, model: asText(msg.model) || target.model });
      } catch (error) {
        refuse(conn, reqId, error, { withCode: false });
      }
    },

    async [WS_OPS.asrFile](conn, msg) {
      const reqId = asText(msg.reqId);
      try {
        const target = targetFor(conn, msg);
        const file = audioFile(asText(msg.path));
        // Asked after the path check, so an unusable file is reported as such even where ffmpeg is
        // missing.
        if (!(await ffmpegAvailable())) throw new AsrRefusal('unavailable', t('web.asrFileNeedFfmpeg'));
        await speech.open(conn, reqId, target, file);
      } catch (error) {
        refuse(conn, reqId, error, { withCode: true });
      }
    },

    [WS_OPS.asrAudio]: (conn, { asrId, data }) => speech.sendAudio(conn, asText(asrId), data),
    // A request without `cancel` counts as a plain stop, since `Boolean(undefined)` is `false`.
    [WS_OPS.asrStop]: (conn, { asrId, cancel }) => speech.stop(conn, asText(asrId), Boolean(cancel)),
  };
}
