import type { Os } from '../../../web/shell/api/app-api.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { canEditEntry } from '../entries/kinds.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { BrowsePort } from '../window/browse-port.ts';
import type { OpenedDocument } from './opened-document.ts';

/** A text that was written in a chat. */
export interface Paper {
  title: string;
  body: string;
  /** "ask" replaces an empty text, and otherwise lets the user choose. */
  mode?: 'replace' | 'append' | 'new' | 'ask';
}

interface Context {
  os: Pick<Os, 'choose'>;
  tr: Tr;
  api: Pick<KnowledgeApi, 'inv'>;
  browse: Pick<BrowsePort, 'jumpTo' | 'refreshTree'>;
  /** False when something stays unsaved. What was stored before stays in the history if it is to. */
  store(document: OpenedDocument, options?: { keepsVersion: boolean }): Promise<boolean>;
}

/** Puts papers into documents, or makes documents of them. */
export function createPaperImport({ os, tr, api, browse, store }: Context) {
  async function askMode(name: string): Promise<'cancel' | 'replace' | 'append' | 'new'> {
    const buttons = [
      { id: 'cancel', label: tr('cancel') },
      { id: 'replace', label: tr('importPaperReplace') },
      { id: 'append', label: tr('importPaperAppend') },
      { id: 'new', label: tr('importPaperNew'), primary: true },
    ];
    const choice = await os.choose(tr('importPaperAsk', { name }), buttons);
    return choice === 'replace' || choice === 'append' || choice === 'new' ? choice : 'cancel';
  }

  /** Beside the open note, and in its style. */
  async function create({ title, body }: Paper, kb: string, neighbour: OpenedDocument | null): Promise<void> {
    const { parentId = '', title: near = '', previewStyle } = neighbour?.entry ?? {};
    const call = {
      action: 'create',
      target: 'entry',
      kb,
      parent: parentId,
      title: title || near,
      content: body,
    } as const;
    const { entry } = await api.inv({ ...call, ...(previewStyle && { previewStyle }) });
    if (!entry?.id) throw new Error('create');
    await browse.refreshTree();
    await browse.jumpTo(kb, entry.id);
  }

  /** What is typed while the paper is stored stays, as with any save. */
  async function write(document: OpenedDocument, { title, body }: Paper, append: boolean): Promise<boolean> {
    document.reportTyping?.();
    if (document.dirty && !(await store(document))) throw new Error('save');
    const { form, body: before } = document;
    const oldTitle = form.title;
    const old = before.trimEnd();
    const written = append && old ? `${old}\n\n${body}` : body;
    document.body = written;
    if (!append && title) form.title = title;
    /** The entry as it is, which somebody else may have changed, unless the user has typed on. */
    const undo = () => {
      document.reportTyping?.();
      if (document.body === written) document.revert();
      else form.title = oldTitle;
    };
    await store(document, { keepsVersion: true }).catch((error: unknown) => {
      undo();
      throw error;
    });
    // Otherwise the user didn't want it to take the place of what somebody else has written.
    const isStored = document.entry.body === document.body || document.body !== written;
    if (!isStored) undo();
    return isStored;
  }

  /** False when the user cancelled. A failure rejects. */
  return async function applyImportedPaper(
    paper: Paper,
    kb: string,
    document: OpenedDocument | null,
  ): Promise<boolean> {
    let { mode = 'replace' } = paper;
    document?.reportTyping?.();
    if (mode !== 'new' && !document) throw new Error('no entry');
    if (mode === 'ask') {
      const choice = document?.body.trim() ? await askMode(document.form.title) : 'replace';
      if (choice === 'cancel') return false;
      mode = choice;
    }
    const neighbour = document && canEditEntry(document.entry) ? document : null;
    if (mode === 'new') await create(paper, kb, neighbour);
    else if (neighbour) return write(neighbour, paper, mode === 'append');
    else throw new Error('no entry');
    return true;
  };
}
