import { errorMessage } from '../../../src/common/errors.ts';
import { t } from '../../core/i18n/translate.ts';
import type { KbLevel, KnowledgeBaseRef } from '../../core/records/dialog.ts';
import { invokeTool } from '../agent/invoke.ts';
import { pushDialog } from '../dialogs/queue.ts';
import { notify } from '../notices/notify.ts';
import { destinationLabel, readKbSaveRecent, rememberKbSave } from './recent-destinations.ts';
import { type ChatPiece, chatSavePayload, type SavePayload } from './save-payload.ts';

const INGEST_IDLE_MS = 120_000;

interface IngestReport {
  summary: { failed: number };
  results: { error?: string }[];
}

/** Asks where in the knowledge bases a piece of a chat should go, and saves it. Failures become notices. */
export async function saveToKnowledge(piece: ChatPiece | null, _anchor?: unknown, preferredKb = ''): Promise<void> {
  const payload = chatSavePayload(piece);
  if (!payload) return;

  const kbs = await writableBases(preferredKb).catch(reportFailure);
  if (!kbs) return;
  if (kbs.length === 0) {
    notify(t('saveToKbNone'), '', { type: 'info' });
    return;
  }

  const destination = await pushDialog({
    type: 'kbdest',
    title: t('saveToKb'),
    kbs,
    recent: await readKbSaveRecent(kbs),
    kb: null,
    stack: [],
    rows: [],
    loading: false,
    error: '',
  });
  if (destination?.kb) await writeKbPiece(destination.kb, payload, destination.parent);
}

async function writableBases(preferredKb: string): Promise<KnowledgeBaseRef[]> {
  const { data } = await invokeTool<{ kbs: KnowledgeBaseRef[] }>('knowledge', { action: 'list', target: 'kb' });
  const bases = (data?.kbs ?? []).filter((kb) => kb.id && kb.visibility !== 'readonly');
  return bases.sort((a, b) => Number(b.id === preferredKb) - Number(a.id === preferredKb));
}

/** Saves the payload and tells the user how that went. */
export async function writeKbPiece(kb: KnowledgeBaseRef, payload: SavePayload, parent: KbLevel | null): Promise<void> {
  const { path, text, title } = payload;
  const place = { target: 'entry', kb: kb.id, parent: parent?.id };
  try {
    if (path) await ingest({ ...place, path, title: title || undefined });
    else
      await invokeTool('knowledge', { action: 'create', ...place, title: title || t('saveToKbTitle'), content: text });
  } catch (error) {
    reportFailure(error);
    return;
  }
  // The piece is saved, whether or not the list of recent places is.
  rememberKbSave(kb, parent).catch(() => {});
  notify(t('saveToKbDone'), destinationLabel(kb, parent), { type: 'success' });
}

/** The tool itself succeeds even when it could take in none of its files, and only counts them as failed. */
async function ingest(args: Record<string, unknown>): Promise<void> {
  const options = { timeoutMs: INGEST_IDLE_MS };
  const { data, text } = await invokeTool<IngestReport>('knowledge', { action: 'ingest', ...args }, options);
  if (data?.summary.failed) throw new Error(data.results.find((result) => result.error)?.error ?? text);
}

function reportFailure(error: unknown): void {
  notify(t('saveToKbFail'), errorMessage(error), { type: 'error' });
}
