/*
 * Gathers what the shared bars show of the open Markdown document and carries their commands back
 * to the editor. The status is computed from the reading model, and refresh() raises a counter to
 * have it computed anew, because page positions are measured in the DOM, which Vue doesn't track.
 * Results for selected text come back through applySelection, which checks the selection again
 * before it writes. The editor is looked up at the moment of each call, so the methods that change
 * text stop when none is open.
 */
import { computed, type Ref, ref, type ShallowRef } from 'vue';
import { createMarkdownHost, markdownFileCommandVisible } from '../../hosting/hosts/markdown-host.ts';
import { readFrameSelection, writeFrameSelection } from '../../hosting/selection/frame-selection.ts';
import type { SelectionServices } from '../../hosting/selection/shell-services.ts';
import type { BarModel } from '../../hosting/status/bar-model.ts';
import { countLine, formatStatNumber, statFold } from '../../hosting/status/statistics.ts';
import { parseZoomId, presetPick, zoomMenu } from '../../hosting/status/zoom.ts';
import { placeTableBar, skinTablePanel } from '../../hosting/table/table-bar.ts';
import { inLanguage } from '../texts.ts';
import { aroundRange, createBlockActionPayload, mergeBlockActions, selectBlockActions } from './block-actions.ts';
import type { MarkdownEditorProps, WritingAction } from './contract.ts';
import { writtenBy } from './document-text.ts';
import { nodeElement, selectedRange } from './dom.ts';
import { markdownSurface, setMarkdownSurface } from './format-commands.ts';
import type { OpenedEditor } from './frame-editor.ts';
import { selectionInHeading } from './heading-selection.ts';
import { inlineCodeEnabled } from './inline-code.ts';
import { dispatchEditorInput, PANEL, WRITING_SURFACE } from './library.ts';
import { quoteEnabled } from './quote.ts';
import { scrollRatio, scrollToRatio, shownSurface } from './reading-place.ts';
import type { createReveal } from './reveal.ts';
import type { useReading } from './use-reading.ts';

/**
 * Reading time is the word count divided by this, rounded, and at least one minute: 450 words give
 * 2 minutes, 100 words still give 1.
 */
const WORDS_PER_MINUTE = 300;
const ZOOM_STEP = 0.1;
const VIEW_MS = 50;

interface BarOptions {
  props: MarkdownEditorProps;
  /**
   * Null while no editor is open, so whoever reads it has to allow for that.
   */
  opened: ShallowRef<OpenedEditor | null>;
  iframe: Readonly<Ref<HTMLIFrameElement | null>>;
  /**
   * Takes the Markdown of the whole document, not just the changed part.
   */
  replace: (markdown: string) => void;
  formatCommand: (name: string) => boolean;
  reading: ReturnType<typeof useReading>;
  reveal: ReturnType<typeof createReveal>;
}

/** What the bars that all documents share show of a Markdown document, and what they do to it. */
export function useBars(options: BarOptions) {
  const { props, opened, iframe, replace, formatCommand, reading, reveal } = options;
  /** Counts the moments at which the bars may have something else to show. */
  const tick = ref(0);

  const commandHost = createMarkdownHost(() => opened.value?.doc, {
    // The host comes first. Only an exact true from it counts as handled; otherwise "find" falls
    // back to the editor's own search.
    exec: (id, arg) => props.toolbarExec?.(id, arg) === true || (id === 'find' && reveal.findNextInEditor()),
    formatCommand,
    visible: (id) => markdownFileCommandVisible(id, { exec: props.toolbarExec, menu: props.toolbarMenu }),
    selectionInHeading,
    inlineCodeEnabled,
    quoteEnabled,
  });

  const status = computed((): BarModel => {
    // Passing the tick in makes this computed value depend on it. The counter's value itself plays
    // no part in the counting.
    const counts = reading.counts(tick.value);
    const { words } = counts;
    // Undefined when there is no paper layout or no surface to measure; the page entry is then
    // left out of the stats.
    const place = reading.page();
    const minutes = Math.max(1, Math.round(words / WORDS_PER_MINUTE));
    const surface = markdownSurface(opened.value?.doc);
    const percent = Math.round(reading.zoom.value * 100);
    // The id serves as the icon's name too, and has to match what markdownSurface returns for the
    // button to appear pressed.
    const view = (id: string, title: string) => ({ id, title, icon: id, on: id === surface });
    return {
      stats: [
        ...(place
          ? [
              {
                id: 'page',
                text: `${inLanguage('页面：', 'Page: ')}${place.page} / ${place.pages}`,
                detail: statFold(counts),
              },
            ]
          : []),
        { id: 'words', text: inLanguage('字数：', 'Words: ') + formatStatNumber(words), detail: countLine(counts) },
        { id: 'read', icon: 'clock', text: inLanguage(`约 ${minutes} 分钟读完`, `${minutes} min read`), minor: true },
      ],
      views: [
        view('wysiwyg', inLanguage('所见即所得', 'As it looks')),
        view('split', inLanguage('分屏', 'Split view')),
        view('preview', inLanguage('预览', 'Preview')),
      ],
      menu: zoomMenu('md'),
      zoomLabel: `${percent}%`,
      zoomPct: percent,
      zoomPick: presetPick(percent),
      fitTitle: inLanguage('适应页宽', 'Fit to width'),
      showFit: true,
    };
  });

  /** The host's choice of actions, with its policy and context, for a bar that knows neither. */
  const selectionServices = computed((): SelectionServices | null => {
    const { os } = props;
    if (!os) return null;
    const chosen = selectBlockActions(
      [...mergeBlockActions(os.writing), { name: 'add-to-chat' }],
      props.selectionActions?.map((action) => (typeof action === 'string' ? action : action.name)),
    );
    // Writing actions lose their prefix here, so "ai-polish" reaches the bar as "polish". Other
    // names, such as "add-to-chat", are dropped from this list and handled on their own below.
    const actions = chosen.flatMap(({ name, label = '' }): WritingAction[] =>
      name.startsWith('ai-') ? [{ name: name.slice('ai-'.length), label }] : [],
    );
    // Spreading undefined or false adds no key. A host without a writing runner, or a choice
    // without "add-to-chat", thus yields services that lack that entry altogether.
    const { writing, addToChat } = os;
    return {
      lang: os.lang,
      ...(writing?.run && {
        writing: {
          actions: () => actions,
          // The policy, context and prompt are read from the props when the action runs, so a
          // later change by the host still counts.
          run: async ({ action, text }) =>
            writing.run?.({
              action,
              text,
              policy: props.writingPolicy,
              context: props.writingContext,
              buildPrompt: props.writingPrompt ?? undefined,
            }),
        },
      }),
      ...(addToChat &&
        chosen.some(({ name }) => name === 'add-to-chat') && { addToChat: ({ text }) => addToChat(text) }),
    };
  });

  const readSelection = () => readFrameSelection(iframe.value?.contentWindow, { zoom: reading.zoom.value });

  /** Puts a result in place of the selected text, or after it. False when something else is selected by now. */
  function applySelection(mode: 'replace' | 'insert', text: string, source: string): boolean {
    const editor = opened.value;
    // A result may arrive long after it was asked for. Comparing the selected text with the source
    // keeps it from landing on some other passage.
    if (!editor || props.readonly || readSelection()?.text !== source) return false;
    if (editor.instance.vditor.currentMode === 'sv') {
      // For an insertion the source is written back in front of the new text, so the selected
      // words survive.
      return writeFrameSelection(iframe.value?.contentWindow, mode === 'insert' ? source + text : text);
    }
    if (mode === 'insert') {
      // Collapsing a clone leaves the user's own selection as it is.
      const end = selectedRange(editor.doc)?.cloneRange();
      if (!end || !text.trim()) return false;
      end.collapse(false);
      // The document's Markdown is split at the end of the selection, and the trimmed result
      // becomes the joint between the pieces.
      replace(aroundRange(end, editor.content, editor.instance).join(text.trim()));
      return true;
    }
    const payload = createBlockActionPayload({
      name: mode,
      doc: editor.doc,
      editor: editor.instance,
      value: () => writtenBy(editor.instance),
      profile: '',
    });
    const applied = payload?.apply(text);
    // The payload works out the new document text, and nothing is written unless it reports
    // success.
    if (applied?.ok) replace(applied.value);
    return applied?.ok === true;
  }

  /** Turns the library's panel for a table into the bar that other documents have, in its place above the table. */
  function placeTableBars(): void {
    const editor = opened.value;
    const surface = editor?.doc.querySelector<HTMLElement>(WRITING_SURFACE);
    // The table is found from the start of the selection, so a caret outside a table ends the
    // method here.
    const table = nodeElement(editor?.doc.getSelection()?.anchorNode)?.closest('table');
    if (!editor || !surface || !table) return;
    for (const panel of surface.querySelectorAll<HTMLElement>(`:scope > ${PANEL}`)) {
      // A panel without width isn't on show. One that skinTablePanel turns down is left as it was.
      if (panel.offsetWidth === 0 || !skinTablePanel(panel, { onDelete: removeMarkdownTable })) continue;
      const size = { width: panel.offsetWidth || 280, height: panel.offsetHeight || 32 };
      // The rectangles are relative to the view, while the panel sits in a surface that scrolls,
      // so the scroll offsets go along.
      const scroll = { left: surface.scrollLeft, top: surface.scrollTop };
      const place = placeTableBar(table.getBoundingClientRect(), surface.getBoundingClientRect(), size, scroll);
      if (!place) continue;
      // Set inline as important, these win over any rule for the panel in a stylesheet.
      panel.style.setProperty('left', `${place.left}px`, 'important');
      panel.style.setProperty('top', `${place.top}px`, 'important');
    }
  }

  function removeMarkdownTable(table: Element): void {
    const { content } = opened.value ?? {};
    if (!content || props.readonly) return;
    // Changing the DOM from a script fires no input event, so one is dispatched afterwards;
    // without it nothing would announce the edit.
    table.remove();
    dispatchEditorInput(content, 'deleteContent');
  }

  return {
    commandHost,
    status,
    selectionServices,
    readSelection,
    applySelection,
    placeTableBars,
    tick,
    refresh(): void {
      tick.value++;
    },

    show(view: string): void {
      const doc = opened.value?.doc;
      if (!doc) return;
      // Has to be measured before the switch, while the old view is still the one on show.
      const ratio = scrollRatio(shownSurface(doc));
      // Its button in the frame is pressed, of which the editor hears.
      setMarkdownSurface(doc, view);
      // The library fills the other view a moment later.
      setTimeout(() => scrollToRatio(shownSurface(doc), ratio), VIEW_MS);
    },
    zoom(id: string): void {
      const choice = parseZoomId(id);
      if (!choice) return;
      // Menu ids come in three kinds: a percentage, a fit, or a bare number. A bare number above 8
      // is read as a percentage, so 150 becomes 1.5, while 1.25 is taken as the ratio itself.
      if ('pct' in choice) reading.zoomTo(choice.pct / 100);
      else if (choice.id === 'width' || choice.id === 'page') reading.fitMarkdown(choice.id);
      else if (Number(choice.id) > 0)
        reading.zoomTo(Number(choice.id) > 8 ? Number(choice.id) / 100 : Number(choice.id));
    },
    // zoomTo rounds to two decimals, so repeated steps gather no floating-point remainder, and it
    // keeps the ratio within its limits.
    step: (direction: -1 | 1) => reading.zoomTo(reading.zoom.value + direction * ZOOM_STEP),
  };
}
