import { officeHost } from '../../config.ts';
import { filesAddress } from '../images.ts';
import { inLanguage } from '../texts.ts';
import { selectedRange, textNodes } from './dom.ts';
import { contentRoot, type EditorInstance } from './library.ts';

/** Stands around the note that holds an upload's place. Nobody sees or types it, and the library keeps it. */
const HOLDER = '\u2063';

export const uploadFailure = () => inLanguage('上传失败', 'The upload failed');

export function withoutUploads(markdown: string): string {
  return markdown.includes(HOLDER) ? markdown.replace(/\u2063[^\u2063\n]*\u2063/g, '') : markdown;
}

/** A picture or link for an uploaded file. */
export function markdownForUpload({ name, type }: Pick<File, 'name' | 'type'>, href: string): string {
  const label = (name || 'file').replace(/[[\]\r\n]/g, ' ').trim() || 'file';
  if (!href) throw new Error('upload url missing');
  const address = /[\s)]/.test(href) ? `<${href.replaceAll('>', '%3E')}>` : href;
  return `${/^image\//i.test(type) ? '!' : ''}[${label}](${address})`;
}

let uploads = 0;

/** Stores the files and puts them where the caret was, however long that takes. Resolves to what went wrong, if so. */
export async function uploadFiles(
  editor: EditorInstance,
  files: readonly File[],
  isCurrent: () => boolean,
): Promise<string | undefined> {
  const { upload } = officeHost();
  if (files.length === 0 || !upload) return undefined;
  const names = files.map(({ name }) => name.replaceAll(HOLDER, '')).join(', ');
  const holder = `${HOLDER}⏳ ${names} ${++uploads}${HOLDER}`;
  hold(editor, holder);
  try {
    const lines: string[] = [];
    for (const file of files) {
      const { path } = await upload(file);
      lines.push(markdownForUpload(file, path && filesAddress(path)));
    }
    if (isCurrent()) insertAtHolder(editor, holder, `${lines.join('\n')}\n`);
    return undefined;
  } catch (error) {
    if (isCurrent()) take(editor, holder);
    const reason = error instanceof Error ? error.message : '';
    return [uploadFailure(), reason].filter(Boolean).join(': ');
  }
}

function hold({ vditor }: EditorInstance, holder: string): void {
  if (vditor.currentMode === 'sv') {
    const { element } = vditor.sv;
    element.setRangeText(holder, element.selectionStart, element.selectionEnd, 'end');
  } else {
    vditor.element.ownerDocument.execCommand('insertText', false, holder);
  }
}

/** Whoever has gone on writing meanwhile stays where they are. */
function insertAtHolder(editor: EditorInstance, holder: string, markdown: string): void {
  const { vditor } = editor;
  if (vditor.currentMode === 'sv') {
    const { element } = vditor.sv;
    const { selectionStart, value } = element;
    const isBehind = selectionStart > value.indexOf(holder) + holder.length;
    if (!take(editor, holder)) return;
    editor.insertMD(markdown);
    const place = isBehind ? selectionStart + element.value.length - value.length : selectionStart;
    if (isBehind || selectionStart < value.indexOf(holder)) element.setSelectionRange(place, place);
    return;
  }
  const doc = vditor.element.ownerDocument;
  const caret = `${HOLDER}${++uploads}${HOLDER}`;
  const range = selectedRange(doc)?.cloneRange();
  if (range && contentRoot(doc)?.contains(range.endContainer)) {
    range.collapse(false);
    range.insertNode(doc.createTextNode(caret));
  }
  if (take(editor, holder)) editor.insertMD(markdown);
  take(editor, caret);
}

/** Takes the note away and leaves the caret in its place. False when the user has deleted it. */
function take({ vditor }: EditorInstance, holder: string): boolean {
  if (vditor.currentMode === 'sv') {
    const { element } = vditor.sv;
    const at = element.value.indexOf(holder);
    if (at >= 0) element.setRangeText('', at, at + holder.length, 'start');
    if (at >= 0) element.setSelectionRange(at, at);
    return at >= 0;
  }
  const doc = vditor.element.ownerDocument;
  const root = contentRoot(doc);
  root?.normalize();
  const text = root && textNodes(root).find(({ data }) => data.includes(holder));
  if (!text) return false;
  const at = text.data.indexOf(holder);
  text.deleteData(at, holder.length);
  doc.getSelection()?.collapse(text, at);
  return true;
}

/** Has the user choose pictures; false when the browser can't ask. */
export function openImageFilePicker(doc: Document, onFiles: (files: File[]) => void): boolean {
  const input = doc.createElement('input');
  Object.assign(input, { type: 'file', accept: 'image/*', multiple: true });
  // Some browsers open the dialog only for an element that they draw.
  input.style.cssText = 'position: fixed; top: 0; left: 0; width: 1px; height: 1px; opacity: 0.02';
  input.addEventListener('cancel', () => input.remove(), { once: true });
  input.addEventListener(
    'change',
    () => {
      const files = [...(input.files ?? [])];
      input.remove();
      if (files.length > 0) onFiles(files);
    },
    { once: true },
  );
  doc.body.append(input);
  input.click();
  return true;
}
