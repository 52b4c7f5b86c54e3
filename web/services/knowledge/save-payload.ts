const TITLE_MAX = 60;

/** A message or a delivered file in a chat. */
export interface ChatPiece {
  path?: string;
  name?: string;
  text?: string;
  content?: string;
}

/** Either `path` or `text` is set, never both. */
export interface SavePayload {
  text: string;
  path: string;
  name: string;
  title: string;
}

/** What to save of a piece: its file, else the selected text, else all its text. Null when there is nothing. */
export function chatSavePayload(piece: ChatPiece | null | undefined, selection = ''): SavePayload | null {
  const path = piece?.path?.trim() ?? '';
  const name = piece?.name?.trim() ?? '';
  const text = path ? '' : selection.trim() || (piece?.text || piece?.content || '').trim();
  return text || path ? { text, path, name, title: name || titleOf(text) } : null;
}

/** The first line without its Markdown marks. */
function titleOf(text: string): string {
  const [line = ''] = text.split('\n', 1);
  const words = line.replace(/^#{1,6}\s+/, '').replace(/[*_`~[\]]/g, '');
  return words.trim().slice(0, TITLE_MAX).trim();
}
