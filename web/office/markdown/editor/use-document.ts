import { leadingMdH1 } from '../../../../src/common/knowledge/headings.ts';
import { keepCaret } from './caret-place.ts';
import type { MarkdownEditorEvents, MarkdownEditorProps } from './contract.ts';
import { createDocumentText, type DocumentText } from './document-text.ts';
import type { OpenedEditor } from './frame-editor.ts';
import type { EditorInstance } from './library.ts';

const TITLE_MS = 800;
/** So many reports may still be on their way back from the host. */
const REPORTS = 20;

export type Emit = <Name extends keyof MarkdownEditorEvents>(
  name: Name,
  ...payload: MarkdownEditorEvents[Name]
) => void;

interface DocumentOptions {
  props: MarkdownEditorProps;
  emit: Emit;
  editor: () => OpenedEditor | null;
  /** Whatever belongs to the previous document ends. */
  onSwitch: () => void;
  /** The known text is another one now. */
  onReport: () => void;
}

/** The text on its way between the host and the editor. */
export function useDocument({ props, emit, editor, onSwitch, onReport }: DocumentOptions) {
  let text = open();
  let reported: string[] = [];
  let touched = false;
  let titleTimer: ReturnType<typeof setTimeout> | undefined;

  function open(): DocumentText {
    return createDocumentText(props.document ?? '', props.modelValue ?? '', props.title);
  }

  /** Tells the host what has changed since it last heard. */
  function report({ leaving = false } = {}): void {
    const opened = editor();
    if (!opened || !touched) return;
    touched = false;
    const heading = leadingMdH1(text.known);
    const markdown = text.read(opened.instance);
    if (markdown === text.known) return;
    text.known = markdown;
    reported = [...reported.slice(1 - REPORTS), markdown];
    // By now the host's model may be the next document's.
    if (!leaving) emit('update:modelValue', markdown);
    emit('change', { value: markdown }, text.name);
    if (leadingMdH1(markdown) !== heading) reportTitle(leadingMdH1(markdown), text.name);
    onReport();
  }

  /** Only a heading that the user has edited, where no title stands above the text, names the document anew. */
  function reportTitle(title: string, name: string): void {
    clearTimeout(titleTimer);
    if (!title || props.title !== undefined) return;
    titleTimer = setTimeout(() => emit('title-change', title, name), TITLE_MS);
  }

  /** Shows the text that the host gives now. */
  function show(): void {
    const isSame = text.name === (props.document ?? '');
    text = open();
    touched = false;
    reported = [];
    const opened = editor();
    if (!opened) return;
    const putCaretBack = isSame ? keepCaret(opened.instance) : undefined;
    opened.instance.setValue(text.shown(), true);
    refreshPreview(opened.instance);
    // It belongs to a place in the text that was here.
    opened.instance.vditor.wysiwyg.popover.style.display = 'none';
    text.settle(opened.instance);
    putCaretBack?.();
  }

  return {
    report,
    name: () => text.name,
    /** The text of the document as the editor is to begin with. */
    shown: () => text.shown(),
    settle: (opened: OpenedEditor) => text.settle(opened.instance),
    known: () => text.known,
    followView(): void {
      const opened = editor();
      if (opened) text.follow(opened.instance);
    },
    touch: () => (touched = true),

    value(): string {
      const opened = editor();
      return opened && touched ? text.read(opened.instance) : text.known;
    },
    isDirty(): boolean {
      return this.value() !== text.baseline;
    },
    markClean(): void {
      text.baseline = this.value();
    },

    /** Puts in a text that the library has written, with a change of the program's. */
    replace(markdown: string): void {
      editor()?.instance.setValue(markdown);
      touched = true;
      report();
    },

    /** The host gives another text for the same document. What counts as saved stays. */
    setValue(markdown: string): void {
      const { baseline, name } = text;
      text = createDocumentText(name, markdown, props.title);
      text.baseline = baseline;
      touched = false;
      const opened = editor();
      opened?.instance.setValue(text.shown());
      if (opened) refreshPreview(opened.instance);
      if (opened) text.settle(opened.instance);
      reported = [...reported.slice(1 - REPORTS), markdown];
      emit('update:modelValue', markdown);
    },

    /** The host has changed the model or the document. */
    follow(): void {
      if ((props.document ?? '') !== text.name) {
        report({ leaving: true });
        clearTimeout(titleTimer);
        onSwitch();
        show();
      } else if (props.modelValue === text.known) {
        // The host has caught up. An earlier text that it gives after this is an older version put back.
        reported = [];
      } else if (props.modelValue !== undefined && !reported.includes(props.modelValue)) {
        show();
      }
    },
  };
}

/** The library draws the preview for what is typed, but not for a text that it is given. */
function refreshPreview({ vditor }: EditorInstance): void {
  vditor.preview.render(vditor);
}
