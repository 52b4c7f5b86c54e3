import { nodeElement, withoutZeroWidth } from './dom.ts';
import { press } from './format-commands.ts';
import { CONTENT_ROOT, toolbarButton } from './library.ts';

/** Enter in an empty item steps out of the inner list, where the library makes a paragraph in the item around it. */
export function bindListKeys(doc: Document, isWriting: () => boolean, signal: AbortSignal): void {
  function onKey(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
    if (key !== 'Enter' || ctrlKey || metaKey || altKey || shiftKey || event.isComposing || !isWriting()) return;
    const selection = doc.getSelection();
    const item = selection?.isCollapsed && nodeElement(selection.anchorNode)?.closest(`${CONTENT_ROOT} li`);
    if (!item || item.nextElementSibling || !item.parentElement?.closest('li')) return;
    if (withoutZeroWidth(item.textContent).trim() || item.querySelector('img')) return;
    if (!press(toolbarButton(doc, 'outdent'))) return;
    event.preventDefault();
    event.stopPropagation();
  }
  doc.addEventListener('keydown', onKey, { capture: true, signal });
}
