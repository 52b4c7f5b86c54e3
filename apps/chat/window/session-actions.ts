import { shallowRef } from 'vue';
import type { SessionInfo } from '../../../src/common/protocol/payloads/session.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { downloadBlob } from '../../../web/widgets/download-link.ts';
import { buildExportHtml } from './export-html.ts';
import type { Session } from './session.ts';

/** A model reads the whole context and writes its summary, and the server reports no progress meanwhile. */
const COMPACT_RPC_MS = 10 * 60_000;

export type SessionActions = ReturnType<typeof createSessionActions>;

/** What the menus do with a chat as a whole. */
export function createSessionActions(shell: Shell, session: Session, sendText: (text: string) => void) {
  const { os, win, t, request, attempt } = shell;
  const { state } = session;
  /** What the properties dialog shows; null while it is closed. */
  const props = shallowRef<SessionInfo | null>(null);
  const closeProps = () => void (props.value = null);
  session.onLeave(closeProps);

  function saveExport(content: string, type: string, name: string): void {
    downloadBlob(new Blob([content], { type }), name);
    shell.notifySuccess(t('exported', { name }));
  }

  async function markdownOf(sid: string): Promise<string> {
    return (await request('session_export', { sid })).markdown;
  }

  async function exportMd(sid = state.sid): Promise<void> {
    if (sid) await attempt(async () => saveExport(await markdownOf(sid), 'text/markdown', `${sid}.md`));
  }

  async function exportHtml(): Promise<void> {
    const { sid } = state;
    const title = win.title.trim() || t('chat');
    if (!sid) return;
    await attempt(async () => {
      const page = buildExportHtml(title, os.md(os.plainRefText(await markdownOf(sid))), os.lang);
      saveExport(page, 'text/html', `${sid}.html`);
    });
  }

  function summarizeChat(): void {
    if (state.sid && !state.busy) sendText(t('summarizePrompt'));
  }

  async function compactChat(): Promise<void> {
    if (!state.sid || state.busy) return;
    os.notify(t('compactRunning'), '', { type: 'info' });
    await attempt(async () => {
      // The new history needs no handling here: it reaches the window as an event of the session.
      const { outcome } = await request('session_compact', { sid: state.sid }, { timeoutMs: COMPACT_RPC_MS });
      if (outcome.status === 'failed') throw new Error(t('compactFailed', { error: outcome.error }));
      if (outcome.status === 'nothing') os.notify(t('compactNothing'), '', { type: 'info' });
      else shell.notifySuccess(t('compactDone'));
    });
  }

  async function showChatProps(): Promise<void> {
    if (!state.sid) return;
    await attempt(async () => {
      const info = await session.unlessLeft(request('session_info', { sid: state.sid }));
      if (info) props.value = { ...info, contextPct: info.contextPct ?? state.contextPct };
    });
  }

  return { props, closeProps, exportMd, exportHtml, summarizeChat, compactChat, showChatProps };
}
