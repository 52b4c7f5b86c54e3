/*
 * Builds the side bar with its two tabs, the document's outline and its page thumbnails, and wires
 * them to the viewer's link service. Showing a document resets both panels, fills the outline at
 * once and chooses a tab. Thumbnails come in two lazy stages: their buttons are made when the
 * panel is first visible, and each picture is drawn when its button scrolls near. The closure's
 * current document and its thumbnail flag tie these steps together, so they have to change
 * together.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { EventBus, PDFLinkService } from 'pdfjs-dist/web/pdf_viewer.mjs';
import type { PdfPanel } from '../viewer-page.ts';
import { element, name, showWithin } from './elements.ts';
import { text } from './texts.ts';

type OutlineItem = Awaited<ReturnType<PDFDocumentProxy['getOutline']>>[number];

const THUMBNAIL_WIDTH = 120;

export interface SideBar extends PdfPanel {
  /** Shows another document's outline and pages. */
  show: (pdf: PDFDocumentProxy) => Promise<void>;
}

export function createSideBar(eventBus: EventBus, links: PDFLinkService): SideBar {
  const bar = element('#sidebar');
  const tabs = {
    outline: { tab: element('#outline-tab'), panel: element('#outline') },
    thumbnails: { tab: element('#thumbnails-tab'), panel: element('#thumbnails') },
  };
  let pdf: PDFDocumentProxy | undefined;
  /** A document's pages get their buttons only when somebody wants to see them. */
  let hasThumbnails = false;

  function choose(chosen: keyof typeof tabs): void {
    // Only the chosen tab can be reached with the Tab key; the arrow keys lead to the other one.
    for (const [id, { tab, panel }] of Object.entries(tabs)) {
      tab.setAttribute('aria-selected', String(id === chosen));
      tab.tabIndex = id === chosen ? 0 : -1;
      panel.hidden = id !== chosen;
    }
    fill();
  }

  function fill(): void {
    // Called after each change that may reveal the thumbnails. It does its work once per document,
    // and only while both the bar and the panel are visible.
    if (bar.hidden || tabs.thumbnails.panel.hidden || hasThumbnails || !pdf) return;
    hasThumbnails = true;
    tabs.thumbnails.panel.replaceChildren(...thumbnails(pdf));
    markPage();
  }

  const drawn = new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) {
        if (!isIntersecting || !(target instanceof HTMLElement) || !pdf) continue;
        // One drawing per button is enough, so it is no longer watched once it has come near.
        drawn.unobserve(target);
        void drawThumbnail(pdf, target);
      }
    },
    { root: tabs.thumbnails.panel, rootMargin: '200px' },
  );

  function thumbnails({ numPages }: PDFDocumentProxy): HTMLElement[] {
    return Array.from({ length: numPages }, (_, i) => {
      const page = i + 1;
      const button = document.createElement('button');
      button.className = 'thumbnail';
      button.dataset.page = String(page);
      button.setAttribute('aria-label', text('Page {0}', page));
      const sheet = document.createElement('canvas');
      sheet.width = THUMBNAIL_WIDTH;
      // A blank sheet in A4 proportions, 120 × 170, holds the place until the page is drawn.
      // Without it the buttons would be so low that far more of them came into view at once.
      sheet.height = Math.round(THUMBNAIL_WIDTH * Math.SQRT2);
      const number = document.createElement('span');
      number.textContent = String(page);
      button.append(sheet, number);
      button.addEventListener('click', () => (links.page = page));
      // Watched before it is in the page; the observer reports it once it is inserted and near the
      // visible part.
      drawn.observe(button);
      return button;
    });
  }

  // Moves the mark to the viewer's current page. Before the thumbnails exist it finds no button
  // and does nothing, which is why filling the panel calls it again.
  function markPage(): void {
    const { panel } = tabs.thumbnails;
    panel.querySelector('[aria-current]')?.removeAttribute('aria-current');
    const current = panel.querySelector<HTMLElement>(`[data-page="${links.page}"]`);
    current?.setAttribute('aria-current', 'page');
    if (current && !bar.hidden) showWithin(panel, current);
  }

  // Flattens the outline tree into one list, each entry directly followed by its descendants.
  // Depth shows only as indentation: level 0 has 10 pixels, level 2 has 38.
  function outlineEntries(items: readonly OutlineItem[], level = 0): HTMLElement[] {
    return items.flatMap((item) => {
      // An entry with a web address becomes a real link; the others are buttons that move within
      // the document.
      const entry = document.createElement(item.url ? 'a' : 'button');
      entry.className = 'heading';
      entry.style.paddingInlineStart = `${10 + level * 14}px`;
      entry.textContent = item.title.trim() || '–';
      entry.title = entry.textContent;
      if (entry instanceof HTMLAnchorElement && item.url) links.addLinkAttributes(entry, item.url);
      else entry.addEventListener('click', () => void follow(item));
      return [entry, ...outlineEntries(item.items as OutlineItem[], level + 1)];
    });
  }

  // A destination in the document wins over a named action; an entry with neither does nothing.
  async function follow({ dest, action }: OutlineItem & { action?: string }): Promise<void> {
    if (dest) await links.goToDestination(dest);
    else if (action) links.executeNamedAction(action);
  }

  function toggle(): void {
    bar.hidden = !bar.hidden;
    fill();
    markPage();
    eventBus.dispatch('panelchanged', { source: bar });
  }

  bar.setAttribute('aria-label', text('Outline and pages'));
  name(tabs.outline.tab, 'Outline');
  name(tabs.thumbnails.tab, 'Page thumbnails');
  tabs.outline.tab.textContent = text('Outline');
  tabs.thumbnails.tab.textContent = text('Pages');
  for (const id of ['outline', 'thumbnails'] as const) {
    tabs[id].tab.addEventListener('click', () => choose(id));
    tabs[id].tab.addEventListener('keydown', ({ key }) => {
      if (key !== 'ArrowLeft' && key !== 'ArrowRight') return;
      // With two tabs, either arrow key leads to the other one.
      const other = id === 'outline' ? 'thumbnails' : 'outline';
      choose(other);
      tabs[other].tab.focus();
    });
  }
  choose('outline');
  eventBus.on('pagechanging', markPage);

  return {
    get isOpen() {
      return !bar.hidden;
    },
    toggle,
    async show(shown) {
      pdf = shown;
      hasThumbnails = false;
      // Buttons of the former document must not be watched any longer, and clearing the flag lets
      // the new document get its own.
      drawn.disconnect();
      tabs.thumbnails.panel.replaceChildren();
      const items = (await shown.getOutline()) as OutlineItem[] | null;
      // Another document may have been shown while the outline loaded; its panels must not be
      // overwritten by this older call.
      if (pdf !== shown) return;
      const entries = outlineEntries(items ?? []);
      tabs.outline.panel.replaceChildren(...(entries.length > 0 ? entries : [text('No outline')]));
      // Without an outline the pages are the more useful tab. Choosing also fills the thumbnails
      // if they are visible now.
      choose(entries.length > 0 ? 'outline' : 'thumbnails');
    },
  };
}

async function drawThumbnail(pdf: PDFDocumentProxy, button: HTMLElement): Promise<void> {
  const page = await pdf.getPage(Number(button.dataset.page));
  const { width } = page.getViewport({ scale: 1 });
  // Draws as many pixels as the screen has: with a device ratio of 2, a page 600 wide gets scale
  // 0.4 and a canvas 240 wide.
  const viewport = page.getViewport({ scale: (THUMBNAIL_WIDTH * Math.max(1, devicePixelRatio)) / width });
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(viewport.width);
  canvas.height = Math.round(viewport.height);
  try {
    await page.render({ canvas, viewport }).promise;
    // The blank sheet is replaced only after the drawing is complete, so no half-drawn page
    // appears.
    button.querySelector('canvas')?.replaceWith(canvas);
  } catch {
    // A page that can't be drawn keeps its blank sheet; the document itself tells of it.
  }
}
