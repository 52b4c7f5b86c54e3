/*
 * Builds the context menu of a single message and carries out what its rows offer. Opening it
 * reads the selection, the message's texts and the picture under the pointer once, turns them into
 * rows and publishes the result in `msgMenu`; the rows keep those values, whatever is selected
 * later. Placing and quoting are pure helpers. The action factory has to run inside an active Vue
 * effect scope, because the object URLs it collects for diagrams are released when that scope
 * ends.
 */
import { onScopeDispose, shallowRef } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { fmtTime } from '../../../web/app-kit/times.ts';
import type { ChatItem } from '../../../web/chat/turn/items.ts';
import { noticeVisibleText } from '../../../web/chat/turn/notice-text.ts';
import { blobToPngBlob } from '../../../web/widgets/png-blob.ts';
import type { ComposerFields } from '../composer/fields.ts';
import { SESSION_RPC_MS, type Session } from '../window/session.ts';
import type { FileActions } from './file-actions.ts';
import { type ImageTarget, imgAt, svgBlob } from './images.ts';

const MENU = { width: 200, row: 34, padding: 12, margin: 6 };

export interface MsgMenuRow {
  icon: string;
  label: string;
  run: () => unknown;
}

export interface MsgMenu {
  /** The top left corner, within the chat's root element. */
  x: number;
  y: number;
  time: string;
  rows: MsgMenuRow[];
}

/** Places the menu by an estimate of its size, so that it shows in the frame of the click. */
export function placeMenu(at: { x: number; y: number }, root: { width: number; height: number }, extraRows: number) {
  // Three rows are in each menu: two for copying or quoting, and one for saving. One extra row
  // gives 34 * 4 + 12 = 148.
  const height = MENU.row * (3 + extraRows) + MENU.padding;
  // A start that fits is kept as it is. Otherwise the menu is pushed back from the far edge: 590 +
  // 200 exceeds 600, so x becomes 600 - 200 - 6 = 394.
  const inside = (start: number, size: number, room: number) =>
    start + size > room ? Math.max(MENU.margin, room - size - MENU.margin) : start;
  return { x: inside(at.x, MENU.width, root.width), y: inside(at.y, height, root.height) };
}

/** The input with the selection quoted at its end, and room below for the question. */
export function withQuote(input: string, selection: string): string {
  // With the `m` flag `^` matches at empty lines too, so a selection of several paragraphs stays
  // one quote.
  const quote = selection.replace(/^/gm, '> ');
  // Newlines at the end of the input shrink to exactly one blank line, and an input of mere
  // whitespace is dropped. The lookbehind lets a match start only at the first newline of a run,
  // which spares long runs a rescan from each position.
  return `${input.trim() ? `${input.replace(/(?<!\n)\n+$/, '')}\n\n` : ''}${quote}\n\n`;
}

/** What a message says as Markdown, and as it reads on screen. */
function textsOf(item: ChatItem, target: Element): { md: string; text: string } {
  if (item.kind === 'assistant') {
    // `innerText` gives the text as rendered, without Markdown signs. If no such element surrounds
    // the target, the Markdown serves for both.
    const shown = target.closest('.cv-row')?.querySelector<HTMLElement>(':scope > .cv-md')?.innerText;
    return { md: item.content, text: shown?.trim() || item.content };
  }
  let text = '';
  if (item.kind === 'user') text = item.content;
  if (item.kind === 'notice') text = noticeVisibleText(item.text, item.detailOpen);
  if (item.kind === 'file') text = item.file.path || item.file.name;
  return { md: text, text };
}

export type MessageActions = ReturnType<typeof createMessageActions>;

/** What can be done with a single message, from its context menu or the buttons under it. */
export function createMessageActions(shell: Shell, session: Session, files: FileActions, fields: ComposerFields) {
  const { os, t } = shell;
  const { state } = session;
  const msgMenu = shallowRef<MsgMenu | null>(null);
  /** Released with the window, since nothing tells when the preview has finished with one. */
  const diagramUrls: string[] = [];
  onScopeDispose(() => diagramUrls.forEach((url) => URL.revokeObjectURL(url)));

  const closeMsgMenu = () => void (msgMenu.value = null);
  // The rows hold an item of the session being left, so the menu must not outlive it.
  session.onLeave(closeMsgMenu);

  function canBranchItem(item: ChatItem): boolean {
    return item.kind === 'assistant' && !!item.id && !item.streaming && !state.readonly && !state.busy;
  }

  async function branchFrom(messageId: string): Promise<void> {
    await shell.attempt(async () => {
      const options = { timeoutMs: SESSION_RPC_MS, fallback: 'branch failed' };
      // The chat opens only once the answer has brought the new session's id; a failed request
      // skips both the opening and the notice.
      const { sid } = await shell.request('session_branch', { sid: state.sid, messageId }, options);
      os.open('chat', { sid, forceNew: true });
      shell.notifySuccess(t('branchCreated'), 2500);
    });
  }

  async function imageBlob(image: ImageTarget): Promise<Blob> {
    if ('svgXml' in image) return svgBlob(image.svgXml);
    const response = await fetch('path' in image ? files.fileUrl(image.path) : image.url);
    // `fetch` also resolves for error statuses; without this check the body of an error answer
    // would be taken for the picture.
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    return response.blob();
  }

  async function menuCopyImg(image: ImageTarget): Promise<void> {
    try {
      // Handed over as a promise, because the clipboard may only be written during the click.
      const outcome = await os.copyImage(imageBlob(image).then(blobToPngBlob), { filename: image.name });
      shell.notifySuccess(t(outcome === 'download' ? 'clipboardImageDownloaded' : 'msgCtxCopied'), 2000);
    } catch (error) {
      shell.notifyFailure(os.t(os.clipboardFailKey(error)));
    }
  }

  function menuPreviewImg(image: ImageTarget): unknown {
    if ('path' in image) return files.openPreview(image.path, image.name);
    if ('url' in image) return os.open('preview', { ...image, dedupe: image.url });
    // Each preview of a diagram makes a new URL, which could not serve as a key for finding an
    // open one, so no `dedupe` goes along.
    const url = URL.createObjectURL(svgBlob(image.svgXml));
    diagramUrls.push(url);
    return os.open('preview', { url, name: image.name });
  }

  function menuAskSel(selection: string): void {
    fields.content.input = withQuote(fields.content.input, selection);
    fields.focusInputEnd();
  }

  function openMsgMenu(item: ChatItem, event: MouseEvent, root: Element): void {
    // The first entry of the path is the innermost element, even inside an open shadow root, where
    // `event.target` would name the host instead.
    const [target] = event.composedPath();
    if (!(target instanceof Element)) return;
    event.preventDefault();
    event.stopPropagation();

    const sel = getSelection()?.toString().trim() ?? '';
    const { md, text } = textsOf(item, target);
    const img = imgAt(target);
    const file = img && 'path' in img ? img : item.kind === 'file' ? item.file : null;
    // A picture with a path comes before the item's own file. Other pictures have no path to pass
    // on, so there the text is saved: the selection if there is one, else the whole message.
    const piece = file ? { path: file.path, name: file.name } : { text: sel || md || text };
    const { clientX, clientY } = event;
    const branchId = 'id' in item && canBranchItem(item) ? item.id : '';
    const row = (icon: string, label: Parameters<typeof t>[0], run: MsgMenuRow['run']) => ({
      icon,
      label: t(label),
      run,
    });

    const copying = sel
      ? [row('copy', 'msgCtxCopySel', () => shell.copy(sel)), row('quote', 'msgCtxAskSel', () => menuAskSel(sel))]
      : [row('code', 'msgCtxCopyMd', () => shell.copy(md)), row('copy', 'msgCtxCopyText', () => shell.copy(text))];
    // Absent rows must be filtered out here, since the length of this list is what `placeMenu`
    // adds to its three fixed rows.
    const extras = [
      img && row('eye', 'msgCtxPreviewImg', () => menuPreviewImg(img)),
      img && row('image', 'msgCtxCopyImg', () => menuCopyImg(img)),
      branchId && row('gitBranch', 'msgCtxBranch', () => branchFrom(branchId)),
    ].filter((extra) => !!extra);
    const saving = row('book', 'msgCtxSaveToKb', () => os.saveToKnowledge(piece, { x: clientX, y: clientY }));

    // With a larger font scale the app is zoomed, and its own pixels are no longer the page's.
    const [box, zoom] = [root.getBoundingClientRect(), root.currentCSSZoom];
    // At a zoom of 1.25, a click 250 page pixels right of the root's edge gives x = 200, the same
    // unit as `clientWidth`.
    const at = { x: (clientX - box.left) / zoom, y: (clientY - box.top) / zoom };
    msgMenu.value = {
      ...placeMenu(at, { width: root.clientWidth, height: root.clientHeight }, extras.length),
      time: 'time' in item && item.time ? fmtTime(item.time, shell.locale()) : '',
      rows: [...copying, ...extras, saving],
    };
  }

  return { msgMenu, openMsgMenu, closeMsgMenu, canBranchItem, branchFrom };
}
