const SURFACES = '.vditor-wysiwyg, .vditor-ir, .vditor-sv, .vditor-reset';

/** The element that scrolls the text of the open document; null while a file is shown, which keeps its own place. */
export function docScrollTarget(root: ParentNode | null): Element | null {
  const frame = root?.querySelector<HTMLIFrameElement>('.doc-view-main .omd-frame');
  const view = frame?.checkVisibility() ? frame.contentDocument : null;
  const scrolls = (element: Element) => {
    const { overflowY } = view?.defaultView?.getComputedStyle(element) ?? {};
    return element.checkVisibility() && (overflowY === 'auto' || overflowY === 'scroll');
  };
  return [...(view?.querySelectorAll(SURFACES) ?? [])].find(scrolls) ?? view?.scrollingElement ?? null;
}
