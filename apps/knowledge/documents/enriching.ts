import { watch } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Running } from '../window/running.ts';
import type { Status } from '../window/status.ts';
import type { EditorApi } from './editor-api.ts';

const ENRICH_MS = 180_000;

interface Context {
  shell: Pick<Shell, 'os'>;
  tr: Tr;
  editor: Pick<EditorApi, 'api' | 'document' | 'settleUnsaved'>;
  run: Running['run'];
  status: Status;
}

/**
 * Has a model propose a title, tags and a summary for the open document. The proposal is for that document alone, and is
 * dropped when the user leaves it.
 */
export function createEnriching({ shell, tr, editor, run, status }: Context) {
  const { api, document } = editor;
  watch(
    document,
    (_, left) => {
      if (left?.proposal) left.proposal = null;
    },
    { flush: 'sync' },
  );

  return async function enrichSel(): Promise<void> {
    const asked = document.value;
    // The model reads what is stored.
    if (!asked || !(await editor.settleUnsaved([asked]))) return;
    const { kb, id } = asked;
    status.set('enrich', tr('busy'));
    const call = { action: 'enrich', kb, id, ops: ['tags', 'summary', 'title'] } as const;
    const answer = await run(() => api.inv(call, { timeoutMs: ENRICH_MS }));
    status.set('enrich', '');
    if (!answer || document.value !== asked) return;
    const [{ error = '', newTitle = '', tags = [], summary = '' } = {}] = answer.proposals;
    if (error || (!newTitle && !summary && tags.length === 0)) {
      shell.os.notify(tr('enrichNone'), error, { type: 'info' });
    } else {
      asked.proposal = { newTitle, tags, summary };
    }
  };
}
