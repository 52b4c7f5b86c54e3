/*
 * Finds a cited passage, quoted text or search match, scrolls to it and marks it. In split view
 * the requests for a given text select it in the plain field; otherwise a helper finds a Range or
 * block in the content, which reveal then scrolls to, either inside the frame or, when the editor
 * grows with its text, in the page around it. Marks are named highlights in the frame's window, a
 * flash class and a labelled tag. Tag timer and last query are shared between calls.
 */
import type { MarkdownEditorHandle } from './contract.ts';
import { PANEL } from './library.ts';
import { blockWithText, nextMatch, nthMatch, passageRange } from './find-text.ts';
import type { FrameWindow } from './frame.ts';
import { contentRoot, type EditorInstance } from './library.ts';
import { zoomScrollTarget } from './reading-place.ts';

/**
 * Two names keep the marks apart, so clearing a search hit leaves a cited passage lit.
 */
const CITE = 'omd-cite-hit';
const FIND = 'omd-find-hit';
const FLASH_MS = 2000;
const TAG_MS = 8000;
/**
 * Used twice, and both uses must agree: reveal keeps this much room free over a labelled target,
 * and showCiteTag moves the tag up by it when the margin is too narrow.
 */
const TAG_HEIGHT = 20;
const TAG_GAP = 6;
/** Between what covers the top of the page and a line that is shown there. */
const CLEARANCE = 12;

interface RevealOptions {
  frame: () => HTMLIFrameElement | null;
  editor: () => EditorInstance | null;
  autoHeight: () => boolean;
  /** The lower edge of what lies over the scrolling page's top. */
  coverBottom: () => number;
}

/** The element that scrolls an editor which grows with its text. */
export function hostScroller(frame: Element | null): Element | null {
  for (
    let element = frame?.parentElement ?? parentHost(frame);
    element;
    element = element.parentElement ?? parentHost(element)
  ) {
    if (/auto|scroll|overlay/.test(getComputedStyle(element).overflowY)) return element;
  }
  return null;
}

/** Out of an app's shadow tree. */
function parentHost(element: Element | null): Element | null {
  const root = element?.getRootNode();
  return root instanceof ShadowRoot ? root.host : null;
}

/** Points at places in the document: a cited passage, a quoted text, the matches of a search. */
export function createReveal({ frame, editor, autoHeight, coverBottom }: RevealOptions) {
  let tagTimer: ReturnType<typeof setTimeout> | undefined;
  let lastQuery = '';

  const doc = () => frame()?.contentDocument ?? null;
  const content = () => contentRoot(doc());
  // Has a value only in split view, so callers also take it as the test for that mode.
  const source = () => (editor()?.vditor.currentMode === 'sv' ? editor()?.vditor.sv.element : undefined);

  function scrollCover(): number {
    // With a scroller that begins at 50 and a cover down to 90, 40 pixels are hidden and the
    // result is 52. A cover that ends above the scroller counts as none and leaves the bare
    // clearance.
    const top = hostScroller(frame())?.getBoundingClientRect().top ?? 0;
    return Math.max(0, coverBottom() - top) + CLEARANCE;
  }

  /** `above` is the room that has to stay free over a target shown at the start. */
  function reveal(target: Element | Range | null, block: 'center' | 'start' = 'center', above = 0): boolean {
    const element = frame();
    if (!target || !element) return false;
    const box = target.getBoundingClientRect();
    if (!autoHeight()) {
      const scroller = zoomScrollTarget(element);
      if (scroller?.kind !== 'inner') return false;
      const { top, height } = scroller.el.getBoundingClientRect();
      // Distance wanted between the scroller's top and the target: 290 centres a 20 pixel line in
      // a 600 pixel view. Both boxes are measured inside the frame, so no offset is needed.
      const place = block === 'start' ? 16 + above : (height - box.height) / 2;
      scroller.el.scrollTop += box.top - top - place;
      return true;
    }
    const scroller = hostScroller(element) ?? document.documentElement;
    const view = scroller.getBoundingClientRect();
    // The target's box counts from the frame's own viewport, so the frame's place in the page has
    // to be added before comparing with the scroller.
    const top = element.getBoundingClientRect().top + box.top - view.top;
    if (block === 'start') scroller.scrollBy({ top: top - scrollCover() - above });
    else scroller.scrollBy({ top: top - (view.height - box.height) / 2, behavior: 'smooth' });
    return true;
  }

  function highlight(name: string, range: Range | null): void {
    const win = frame()?.contentWindow as FrameWindow | null;
    if (range && win?.Highlight) win.CSS.highlights.set(name, new win.Highlight(range));
    else win?.CSS.highlights?.delete(name);
  }

  function clearCiteTag(): void {
    doc()?.querySelector('.omd-cite-tag')?.remove();
    clearTimeout(tagTimer);
  }

  function showCiteTag(target: Element | Range, label?: string): void {
    clearCiteTag();
    const page = doc();
    if (!label || !page) return;
    const { top, left } = target.getBoundingClientRect();
    const tag = Object.assign(page.createElement('span'), { className: 'omd-cite-tag', textContent: label });
    // Must be in the page before offsetWidth can be read. A 40 pixel tag goes to 54 beside a
    // target at 100; for a target at 30 that would be -16, so it goes above the line instead, at
    // 30.
    page.body.append(tag);
    // In the margin it covers no text.
    const beside = left - tag.offsetWidth - TAG_GAP;
    tag.style.top = `${Math.max(0, beside < 0 ? top - TAG_HEIGHT : top)}px`;
    tag.style.left = `${Math.max(0, beside < 0 ? left : beside)}px`;
    tagTimer = setTimeout(() => tag.remove(), TAG_MS);
  }

  /** In split view the text is one field, where only a selection can point. */
  function selectInSource(needle: string, nth = 0): boolean {
    const field = source();
    if (!field || !needle) return false;
    const text = field.value.toLowerCase();
    let at = text.indexOf(needle.toLowerCase());
    // Matches do not overlap, as each search starts behind the one before. With fewer than nth + 1
    // of them, at becomes -1 and nothing is selected.
    for (let left = nth; left > 0 && at >= 0; left--) at = text.indexOf(needle.toLowerCase(), at + needle.length);
    if (at < 0) return false;
    field.setSelectionRange(at, at + needle.length);
    const lines = text.slice(0, at).split('\n').length;
    field.scrollTop = (lines / text.split('\n').length) * field.scrollHeight - field.clientHeight / 2;
    return true;
  }

  function clearHighlight(): void {
    highlight(CITE, null);
    clearCiteTag();
  }
  const clearFindHighlight = () => highlight(FIND, null);

  return {
    reveal,
    scrollCover,
    clearHighlight,
    clearFindHighlight,

    highlightText({ start, end, label, extent }: Parameters<MarkdownEditorHandle['highlightText']>[0]): boolean {
      if (source()) return selectInSource(start.trim());
      const root = content();
      const range = root && passageRange(root, start, end, extent);
      if (!range) return false;
      highlight(CITE, range);
      reveal(range, 'start', label ? TAG_HEIGHT : 0);
      // Comes after reveal, because the tag is placed by where the target stands once the inner
      // page has scrolled.
      showCiteTag(range, label);
      return true;
    },

    scrollToText(needle: string, badge?: string): boolean {
      const text = needle.trim();
      if (source()) return selectInSource(text);
      const root = content();
      const block = root && text ? blockWithText(root, text) : null;
      if (!block) return false;
      clearHighlight();
      reveal(block, 'start', badge ? TAG_HEIGHT : 0);
      block.classList.add('omd-flash');
      setTimeout(() => block.classList.remove('omd-flash'), FLASH_MS);
      showCiteTag(block, badge);
      return true;
    },

    scrollToMatch(query: string, nth = 0): boolean {
      if (source()) return selectInSource(query.trim(), nth);
      const root = content();
      const range = root && nthMatch(root, query, Number(nth) || 0);
      // Without a match the range is null, which also removes the hit of the search before; reveal
      // then returns false.
      highlight(FIND, range);
      return reveal(range);
    },

    /** Goes on from the selected text, or else with what was last looked for. */
    findNextInEditor(): boolean {
      const root = content();
      const selection = doc()?.getSelection();
      if (!root || !selection || nodeInPanel(selection.anchorNode)) return false;
      lastQuery = (selection.isCollapsed ? '' : selection.toString().trim()) || lastQuery;
      const range = nextMatch(root, lastQuery, selection);
      if (!range) return false;
      // The match becomes the selection, so the next call goes on from it with the same text.
      selection.removeAllRanges();
      selection.addRange(range);
      highlight(FIND, range);
      return reveal(range);
    },
  };
}

function nodeInPanel(node: Node | null): boolean {
  return !!(node as Element | null)?.closest?.(PANEL);
}
