/** The library's own controls, whose links lead to where they say. */
const CONTROLS = '.vditor-toolbar, .vditor-panel, .vditor-hint';

/**
 * Keeps a document from leading the page elsewhere: its links and forms do nothing, those in its drawings included. The
 * events go on, so that a host can still tell what was pressed.
 */
export function blockContentLinkJump(root: EventTarget): () => void {
  const released = new AbortController();
  const options = { capture: true, signal: released.signal };
  const guard = (event: Event) => {
    if (linkAt(event.target)) event.preventDefault();
  };
  root.addEventListener('click', guard, options);
  root.addEventListener('auxclick', guard, options);
  root.addEventListener('submit', (event) => event.preventDefault(), options);
  return () => released.abort();
}

function linkAt(target: EventTarget | null): boolean {
  const node = target as Node | null;
  const element = node?.nodeType === Node.TEXT_NODE ? node.parentElement : (node as Element | null);
  const link = element?.closest?.('a, area');
  return !!link && !link.closest(CONTROLS);
}
