// The walk through a knowledge base's tree. Its state is kept on the dialog's record.

import { errorMessage } from '../../../../src/common/errors.ts';
import { asList, asNumber, asRecord, asText, type JsonObject } from '../../../../src/common/json.ts';
import { t } from '../../../core/i18n/translate.ts';
import type { DialogRecord, KbLevel, KbRow, KnowledgeBaseRef } from '../../../core/records/dialog.ts';
import { store } from '../../../core/store.ts';
import { invokeTool } from '../../../services/agent/invoke.ts';
import { notify } from '../../../services/notices/notify.ts';

export type KbDestRecord = Extract<DialogRecord, { type: 'kbdest' }>;

/** Only one such dialog is on screen at a time, and only the last thing asked of it counts. */
let latestRequest = 0;

export const currentLevelId = ({ stack }: KbDestRecord): string => stack.at(-1)?.id ?? '';

async function entries(action: 'get' | 'list' | 'create', kb: KnowledgeBaseRef, args: JsonObject): Promise<JsonObject> {
  return asRecord((await invokeTool('knowledge', { action, target: 'entry', kb: kb.id, ...args })).data);
}

function levelOf(node: unknown): KbLevel {
  const { id, title } = asRecord(node);
  return { id: asText(id), title: asText(title) || asText(id) };
}

function rowOf(node: unknown): KbRow {
  const { childCount, modality, format, source, icon } = asRecord(node);
  return {
    ...levelOf(node),
    childCount: asNumber(childCount),
    folder: modality === 'folder',
    modality: asText(modality),
    format: asText(format),
    source: asText(source),
    mark: asText(icon),
  };
}

/** Opens a base at the entry `parentId`, or at its top when there is no such entry any more. */
export async function kbDestLoad(dlg: KbDestRecord, kb: KnowledgeBaseRef, parentId = ''): Promise<void> {
  const request = ++latestRequest;
  Object.assign(dlg, { kb, stack: [], loading: true });
  const found = parentId ? await entries('get', kb, { id: parentId }).catch(() => null) : null;
  if (request === latestRequest)
    await kbDestOpen(dlg, found?.entry ? [...asList(found.ancestors), found.entry].map(levelOf) : []);
}

export async function kbDestOpen(dlg: KbDestRecord, stack: readonly KbLevel[]): Promise<void> {
  if (!dlg.kb) return;
  const request = ++latestRequest;
  Object.assign(dlg, { stack: stack.map(levelOf), loading: true, error: '' });
  const outcome = await entries('list', dlg.kb, { parent: currentLevelId(dlg), depth: 1 }).then(
    ({ tree }) => ({ rows: asList(asRecord(tree).children).map(rowOf) }),
    (error: unknown) => ({ rows: [], error: errorMessage(error) }),
  );
  if (request === latestRequest) Object.assign(dlg, outcome, { loading: false });
}

/** Makes a document or a folder at the current level. */
export async function kbDestCreate(dlg: KbDestRecord, title: string, folder: boolean): Promise<void> {
  const { kb, stack } = dlg;
  if (!kb || !title) return;
  try {
    await entries('create', kb, { title, parent: currentLevelId(dlg), ...(folder && { modality: 'folder' }) });
  } catch (error) {
    notify(t('saveToKbFail'), errorMessage(error), { type: 'error' });
    return;
  }
  if (store.dialogs[0] === dlg && dlg.stack === stack) await kbDestOpen(dlg, stack);
}
