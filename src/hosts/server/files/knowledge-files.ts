import { errorMessage } from '../../../common/errors.ts';
import {
  parseAssetWritten,
  readonlyKbOfPath,
  resolveAssetPath,
  segmentsUnder,
} from '../../../features/knowledge/base-files.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { canonicalizePath } from '../../../platform/security/canonical-path.ts';
import type { Core } from '../core.ts';
import { HttpError } from '../http/answers.ts';
import { entryPath } from './paths.ts';

/** Takes a file that was written at an attachment's address into the base, and deletes it. */
export interface AssetReceiver {
  noteAssetWritten(abs: string): unknown;
}

/** The file routes reach into the knowledge bases without passing their kernel; these are the rules for that. */
export interface KnowledgeFiles {
  /** The stored content behind an attachment's address. */
  blobOf(abs: string): string | null;
  isAttachment(abs: string): boolean;
  /** With `followLinks` false, a link into a base may be changed: the base stays as it is. */
  rejectReadonlyKnowledge(abs: string, options?: { followLinks: boolean }): void;
  /** Never fails: the file is on disk either way. */
  noteKnowledgeAssetWritten(abs: string): Promise<void>;
}

export function createKnowledgeFiles(
  { paths, settings, logger }: Core,
  knowledgeForAssetWrite: () => AssetReceiver,
): KnowledgeFiles {
  const { t } = settings;
  return {
    blobOf: (abs) => resolveAssetPath(paths.knowledge, abs),
    isAttachment: (abs) => settings.config.knowledge.enabled && parseAssetWritten(paths.knowledge, abs) !== null,
    rejectReadonlyKnowledge(abs, { followLinks } = { followLinks: true }) {
      if (!settings.config.knowledge.enabled) return;
      const root = canonicalizePath(paths.knowledge);
      const real = followLinks ? canonicalizePath(abs) : entryPath(abs);
      if (segmentsUnder(root, real)[1] === 'blobs') throw new HttpError(403, t('web.filePathInvalid'));
      const kb = readonlyKbOfPath(root, real);
      if (kb) throw new HttpError(403, t('knowledge.kbReadonly', { kb }));
    },
    async noteKnowledgeAssetWritten(abs) {
      try {
        await knowledgeForAssetWrite().noteAssetWritten(abs);
      } catch (error) {
        logger.warn(EVENTS.knowledge.indexError, { phase: 'extract', error: errorMessage(error) });
      }
    },
  };
}
