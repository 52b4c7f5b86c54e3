import type { WindowRecord } from '../../core/records/window.ts';
import { manage } from '../../core/windows/resources.ts';
import type { CodeEditorOptions } from '../../libs/codemirror.entry.ts';
import { loadLib } from '../libs/load-lib.ts';

const MOUNT_CLASS = 'ostrel-code-editor';

/** A code editor inside `el`, or in its place when it is a text area, which gets the text back in the end. */
export async function createManagedCodeEditor(
  win: WindowRecord | null,
  el: HTMLElement | null | undefined,
  options: CodeEditorOptions = {},
) {
  if (!el) throw new Error('os.codeEditor: missing container element');
  const { createOstrelCodeEditor } = await loadLib('codemirror');
  if (typeof createOstrelCodeEditor !== 'function') {
    throw new Error('os.codeEditor: the code-editor bundle is invalid; hard-refresh the page');
  }

  const field = el instanceof HTMLTextAreaElement ? el : null;
  const { display } = el.style;
  const mount = field ? standInFor(field) : el;
  mount.classList.add(MOUNT_CLASS);
  // An empty string in `options.value` wins over the field's text; only null or undefined lets
  // that through.
  const { view, destroy, ...operations } = createOstrelCodeEditor(mount, {
    ...options,
    value: options.value ?? field?.value ?? '',
  });
  const observer = new ResizeObserver(() => view.requestMeasure());
  observer.observe(mount.parentElement ?? mount);

  return manage(win, { editor: view, ...operations }, () => {
    observer.disconnect();
    if (field) {
      // The text is fetched while the editor still exists, so this must come before `destroy`.
      field.value = operations.getValue();
      field.style.display = display;
      mount.remove();
    }
    destroy();
  });
}

function standInFor(field: HTMLTextAreaElement): HTMLElement {
  const mount = document.createElement('div');
  mount.style.minHeight = field.style.minHeight;
  mount.style.height = field.style.height || '100%';
  field.style.display = 'none';
  field.after(mount);
  return mount;
}
