import { stripMatchingLeadingH1 } from '../../../../src/common/knowledge/headings.ts';
import { filesAddress } from '../images.ts';
import { keepSource } from './kept-source.ts';
import type { EditorInstance } from './library.ts';
import { collapsedTrailingBlanks, htmlWithBlankLines, withTrailingBreaks } from './paper-caret.ts';
import { withoutUploads } from './uploads.ts';

/** The text of one document, as its host knows it and as the library holds it. */
export interface DocumentText {
  /** The prop `document` of the editor while it shows this document. */
  readonly name: string;
  /** The text that counts as saved. */
  baseline: string;
  /** The last text that the host was told, or gave. */
  known: string;
  /** What the editor shows of it. */
  shown(): string;
  /** Notes how the library writes the text that it has just been given. */
  settle(editor: EditorInstance): void;
  /** Brings the views in line after a change from one to the other. */
  follow(editor: EditorInstance): void;
  /** The text as it stands now: what was left alone is as the host gave it. */
  read(editor: EditorInstance): string;
}

/** `title` stands above the text, which then needs no heading that only repeats it. */
export function createDocumentText(name: string, source: string, title?: string): DocumentText {
  const head = source.slice(0, source.length - (title ? stripMatchingLeadingH1(source, title) : source).length);
  let restore = (output: string) => output;
  /** Split view shows the text itself, and leaving it starts from what stands there. */
  let mode = '';

  const text: DocumentText = {
    name,
    baseline: source,
    known: source,
    shown: () => text.known.slice(head.length),

    settle(editor) {
      if (editor.vditor.currentMode === 'sv') editor.vditor.sv.element.value = text.shown();
      begin(editor, text.shown());
    },

    follow(editor) {
      const { currentMode, sv } = editor.vditor;
      if (!mode || currentMode === mode) return;
      // The library has filled the source with what it writes, or the page with what stood in the source.
      if (currentMode === 'sv') sv.element.value = restore(sv.element.value);
      begin(editor, sv.element.value);
    },

    read(editor) {
      text.follow(editor);
      const { currentMode, sv } = editor.vditor;
      return head + withoutTokens(withoutUploads(currentMode === 'sv' ? sv.element.value : restore(writtenBy(editor))));
    },
  };
  return text;

  function begin(editor: EditorInstance, source: string): void {
    const { lute, currentMode } = editor.vditor;
    mode = currentMode;
    if (mode === 'sv') return;
    const rewrite = (markdown: string) => withPlainSpaces(lute.VditorDOM2Md(lute.Md2VditorDOM(markdown)));
    const keeper = keepSource(source, writtenBy(editor), rewrite);
    restore = (output) => keeper.restore(output);
  }
}

/** The document as the library writes it. Its own reader turns the blank lines that are to stay into nothing. */
export function writtenBy({ vditor, getValue }: EditorInstance): string {
  if (vditor.currentMode !== 'wysiwyg') return getValue.call({ vditor });
  const { element } = vditor.wysiwyg;
  // In a note they stand for the space between two paragraphs, on paper for a line.
  const html = element.closest('.omd-page') ? htmlWithBlankLines(element) : element.innerHTML;
  return withTrailingBreaks(withPlainSpaces(vditor.lute.VditorDOM2Md(html)), collapsedTrailingBlanks(element));
}

/** Browsers write some spaces as no-break ones. A line of nothing else is a blank line that was put there. */
function withPlainSpaces(markdown: string): string {
  return markdown.includes('\u00a0')
    ? markdown.replace(/^.*$/gm, (line) => (/^\u00a0+$/.test(line) ? line : line.replaceAll('\u00a0', ' ')))
    : markdown;
}

/** The addresses of workspace files carry the access token where they come from the page. */
function withoutTokens(markdown: string): string {
  if (!markdown.includes('token=')) return markdown;
  return markdown.replace(/[^\s("'<]*\/api\/files\?[^\s)"'>]*/g, (address) => {
    const path = URL.parse(address, 'http://page.invalid/')?.searchParams.get('path');
    return path ? filesAddress(path) : address;
  });
}
