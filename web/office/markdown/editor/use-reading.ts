/*
 * Follows where the reader is in the document and tells the host when that changes. refresh()
 * reads the headings anew, while onScroll() only moves the active mark among those already known;
 * both then pass through comparisons that hold back events with nothing new. Zooming goes through
 * zoomTo(), which bounds the ratio and emits it, and setZoom(), which applies it and then restores
 * the reader's place over the next two frames.
 */
import { computed, type Ref, ref, type ShallowRef, shallowRef, watch } from 'vue';
import { HEADING_TAGS, headingLabel } from '../headings.ts';
import { lengthPx, pageAt, type PageLayout } from '../page-layout.ts';
import { countDocWords } from '../word-count.ts';
import { boxOf, movedBox, selectedText } from './block-actions.ts';
import type { MarkdownEditorProps, OutlineItem } from './contract.ts';
import { selectedRange } from './dom.ts';
import type { OpenedEditor } from './frame-editor.ts';
import { PREVIEW_PANE, WRITING_SURFACE } from './library.ts';
import { captureZoomAnchor, restoreZoomAnchor, shownSurface } from './reading-place.ts';
import type { createReveal } from './reveal.ts';
import type { Emit } from './use-document.ts';

/**
 * Ratios, not percentages: 0.25 is 25% and 5 is 500%.
 */
const ZOOM = { least: 0.25, most: 5 };
/** The desk beside and above a sheet that is fitted to the view. */
const DESK = { width: 32, height: 76 };

interface ReadingOptions {
  props: MarkdownEditorProps;
  emit: Emit;
  iframe: Readonly<Ref<HTMLIFrameElement | null>>;
  opened: ShallowRef<OpenedEditor | null>;
  paper: Readonly<Ref<PageLayout | null>>;
  reveal: ReturnType<typeof createReveal>;
  /** The text as the host knows it. */
  known: () => string;
  /**
   * Runs after a zoom change and before the page is centered, since centering measures the new
   * layout.
   */
  relayout: () => void;
}

/** Where the reader is: page, heading, selection and zoom. */
export function useReading({ props, emit, iframe, opened, paper, reveal, known, relayout }: ReadingOptions) {
  const headings = shallowRef<OutlineItem[]>([]);
  const zoom = ref(bounded(props.pageZoom));
  let counted: { markdown: string; words: number; chars: number; paras: number } | undefined;
  // The last stats sent, as JSON, so that scrolling within a page emits nothing.
  let told = '';

  // Goes to setZoom and not zoomTo, so a ratio that came from the host isn't emitted back to it.
  watch(
    () => props.pageZoom,
    (ratio) => setZoom(bounded(ratio)),
  );

  const headingElements = () => [...(opened.value?.content.querySelectorAll(HEADING_TAGS) ?? [])];

  /** The headings as they are on show, in the text or in the preview beside its source. */
  function shownHeadings(): Element[] {
    const own = headingElements();
    // A heading that isn't drawn has no client rectangles, and measuring it would tell nothing.
    // The preview's headings stand in then, also when the text has none of its own.
    if (own[0]?.getClientRects().length) return own;
    return [...(opened.value?.doc.querySelectorAll(`${PREVIEW_PANE} :is(${HEADING_TAGS})`) ?? [])];
  }

  function refresh(): void {
    const current = currentHeading();
    const items = headingElements().map((heading, index) => {
      // The digit of the tag name: "h2" gives 2.
      const level = Number(heading.localName[1]);
      return { id: index, index, level, text: headingLabel(heading), active: index === current };
    });
    tellOutline(items);
    tellStats();
  }

  function tellOutline(items: OutlineItem[]): void {
    if (JSON.stringify(items) === JSON.stringify(headings.value)) return;
    headings.value = items;
    emit('outline', items);
  }

  /** The last heading above the upper edge of the view. */
  function currentHeading(): number {
    // With automatic height the frame's own top may lie above the window, so the edge is converted
    // to the frame's coordinates: a cover of 60 and a frame top of -200 give 260. Otherwise it is
    // 40 pixels below the frame's top.
    const edge = props.autoHeight ? reveal.scrollCover() - (iframe.value?.getBoundingClientRect().top ?? 0) : 40;
    const passed = shownHeadings().findLastIndex((heading) => heading.getBoundingClientRect().top <= edge);
    // Before the first heading is passed the search gives -1, and the first one counts as current.
    return Math.max(0, passed);
  }

  function page(): { page: number; pages: number } | undefined {
    const surface = shownSurface(opened.value?.doc);
    const content = opened.value?.content.getBoundingClientRect();
    if (!paper.value || !surface || !content) return undefined;
    const view = surface.getBoundingClientRect();
    // The offset is how far the content has moved up past the view: a view top of 50 and a content
    // top of -300 give 350. The rectangles already include the zoom, so the paper's height is
    // multiplied by it to match.
    return pageAt({
      offset: view.top - content.top,
      contentHeight: content.height,
      pageHeight: lengthPx(paper.value.height) * zoom.value,
      viewHeight: view.height,
    });
  }

  /** Counts anew only when the text is another one. Whoever shows the counts hands over what tells of changes. */
  function counts(_moment?: number): { words: number; chars: number; paras: number } {
    const markdown = known();
    if (counted?.markdown !== markdown) {
      const chars = markdown.replace(/\s+/g, '').length;
      // Blank lines part the paragraphs, and empty pieces are dropped, so an empty text counts 0.
      const paras = markdown.split(/\n\s*\n/).filter((text) => text.trim()).length;
      counted = { markdown, words: countDocWords(markdown), chars, paras };
    }
    return counted;
  }

  function tellStats(): void {
    // Without a page the spread adds nothing, and the stats hold the words alone.
    const stats = { words: counts().words, ...page() };
    if (JSON.stringify(stats) === told) return;
    told = JSON.stringify(stats);
    emit('stats', stats);
  }

  function onSelection(): void {
    const doc = opened.value?.doc;
    const text = doc ? selectedText(doc) : '';
    const box = text && doc ? selectedRange(doc)?.getBoundingClientRect() : undefined;
    const frame = iframe.value?.getBoundingClientRect();
    if (!box || !frame) return emit('selection', { text: '', rect: null });
    // The selection is measured inside the frame; adding the frame's position gives the host a
    // rectangle in its own page.
    const rect = movedBox(boxOf(box), frame.left, frame.top);
    return emit('selection', { text, rect });
  }

  /** The block at the top stays there. */
  function setZoom(ratio: number): void {
    // Also ends the round trip when the host hands back a ratio that zoomTo has just emitted.
    if (ratio === zoom.value) return;
    // Must come before the ratio changes, because it records the place at the old size.
    const anchor = captureZoomAnchor(iframe.value, props.autoHeight);
    zoom.value = ratio;
    const settle = () => {
      relayout();
      centerPage();
      if (anchor) restoreZoomAnchor(anchor);
    };
    requestAnimationFrame(() => {
      settle();
      // The second pass repeats the work a frame later, for layout that moved after the first.
      requestAnimationFrame(settle);
    });
  }

  function zoomTo(ratio: number, fit?: 'width' | 'page'): void {
    const wanted = bounded(ratio);
    // A fit is told even at an unchanged ratio, so that the host learns of the mode.
    if (wanted === zoom.value && !fit) return;
    setZoom(wanted);
    emit('zoom', fit ? { ratio: wanted, fit } : { ratio: wanted });
  }

  function fitMarkdown(kind: 'width' | 'page'): void {
    const surface = opened.value?.doc.querySelector(WRITING_SURFACE);
    if (!paper.value || !surface) return zoomTo(1);
    // With a sheet 1000 pixels wide and a surface of 832, 800 remain beside the desk and the ratio
    // is 0.8. The lower bounds keep a tiny surface or a zero paper size from giving a negative or
    // infinite ratio.
    const width = Math.max(1, surface.clientWidth - DESK.width) / (lengthPx(paper.value.width) || 1);
    const height = Math.max(1, surface.clientHeight - DESK.height) / (lengthPx(paper.value.height) || 1);
    return zoomTo(kind === 'page' ? Math.min(width, height) : width, kind);
  }

  function centerPage(): void {
    const surface = opened.value?.doc.querySelector(WRITING_SURFACE);
    if (!paper.value || !surface) return;
    const overflow = surface.scrollWidth - surface.clientWidth;
    // An overflow of 200 scrolls to 100, which centers the sheet; a single pixel is treated as
    // rounding.
    surface.scrollLeft = overflow > 1 ? Math.round(overflow / 2) : 0;
  }

  return {
    headings,
    page,
    counts,
    zoom: computed(() => zoom.value),
    refresh,
    tellStats,
    onSelection,
    onScroll() {
      const current = currentHeading();
      tellOutline(headings.value.map((item) => ({ ...item, active: item.index === current })));
      tellStats();
    },
    zoomTo,
    fitMarkdown,
    centerPage,
    // In source mode the heading is sought by its text, otherwise by its index among the headings
    // on show.
    showHeading({ index, text }: OutlineItem): void {
      if (opened.value?.instance.vditor.currentMode === 'sv') reveal.scrollToText(text);
      else reveal.reveal(shownHeadings()[index] ?? null, 'start');
    },
  };
}

/**
 * A missing, zero or unreadable ratio becomes 1. Others are clamped and rounded to two decimals:
 * 0.1 gives 0.25, 1.234 gives 1.23.
 */
function bounded(ratio?: number): number {
  const wanted = Number(ratio) || 1;
  return Math.round(Math.min(ZOOM.most, Math.max(ZOOM.least, wanted)) * 100) / 100;
}
