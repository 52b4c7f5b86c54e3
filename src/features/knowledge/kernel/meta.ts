import { join } from 'node:path';
import { asNumber, asRecord, asText, asTexts, isOneOf, isRecord, type JsonObject } from '../../../common/json.ts';
import type { KbMeta } from '../../../common/knowledge/base.ts';
import { isValidId, VISIBILITIES } from '../../../common/knowledge/entry.ts';
import { normalizePreviewStyle } from '../../../common/knowledge/official-doc.ts';
import { nowIso } from '../../../common/time.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { readKbConfig } from '../base-files.ts';

export const KB_VERSION = 1;

/** The id without the blanks around it. Only such an id is safe as the name of a folder. */
export function checkKbId(given: string, t: Translate): string {
  const id = asText(given).trim();
  if (!isValidId(id)) throw new Error(t('knowledge.badKbId', { id: given }));
  return id;
}

/** Gives what is missing or malformed its default. Members that are not ours pass through. */
export function migrateKbMeta({ idMismatch, ...stored }: JsonObject, id: string): KbMeta {
  const createdAt = asText(stored.createdAt) || nowIso();
  const embedding = asRecord(stored.embedding);
  const storedId = asText(stored.id);
  return {
    ...stored,
    version: asNumber(stored.version) || KB_VERSION,
    id,
    title: asText(stored.title) || id,
    description: asText(stored.description),
    visibility: isOneOf(VISIBILITIES, stored.visibility) ? stored.visibility : 'normal',
    previewStyle: normalizePreviewStyle(stored.previewStyle),
    officialIssuer: typeof stored.officialIssuer === 'string' ? stored.officialIssuer.trim() : '',
    tags: asTexts(stored.tags),
    providers: asRecord(stored.providers),
    source: isRecord(stored.source) ? stored.source : null,
    embedding: { model: asText(embedding.model), dims: asNumber(embedding.dims) },
    createdAt,
    updatedAt: asText(stored.updatedAt) || createdAt,
    ...(storedId && storedId !== id && { idMismatch: storedId }),
  };
}

/** Null when there is no such base, or it cannot be read. */
export function loadKbMeta(root: string, id: string): KbMeta | null {
  const stored = readKbConfig(join(root, id));
  return stored && migrateKbMeta(stored, id);
}
