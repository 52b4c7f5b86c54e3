/*
 * Creates a CodeMirror editor inside a given element and returns a small set of functions to drive
 * it. `stateOf` builds a complete editor state from a text and the options; it serves both the
 * first document and each later `setValue`. The language sits in a compartment, so `setMode` can
 * swap it within the current state. Edits flow out through the update listener to `onEdit` and
 * then `onChange`.
 */
import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands';
import { css } from '@codemirror/lang-css';
import { html } from '@codemirror/lang-html';
import { javascript } from '@codemirror/lang-javascript';
import { json } from '@codemirror/lang-json';
import { markdown } from '@codemirror/lang-markdown';
import { python } from '@codemirror/lang-python';
import { sql } from '@codemirror/lang-sql';
import { xml } from '@codemirror/lang-xml';
import { yaml } from '@codemirror/lang-yaml';
import { bracketMatching, indentOnInput, indentUnit, StreamLanguage } from '@codemirror/language';
import { shell } from '@codemirror/legacy-modes/mode/shell';
import { highlightSelectionMatches, searchKeymap } from '@codemirror/search';
import { Compartment, EditorState, type Extension } from '@codemirror/state';
import { EditorView, highlightActiveLine, highlightActiveLineGutter, keymap, lineNumbers } from '@codemirror/view';
import { panelWords } from './code-editor-words.ts';
import { codeTheme } from './code-theme.ts';
import { longParagraphs } from './long-paragraphs.ts';

/**
 * All options may be left out: the editor is then empty, editable, has line numbers and indents by
 * two spaces.
 */
export interface CodeEditorOptions {
  value?: string;
  /** A language's name or usual extension; any other mode is plain text. */
  mode?: string;
  readOnly?: boolean;
  lineNumbers?: boolean;
  tabSize?: number;
  onChange?: (text: string) => void;
  /** The same without the text, which takes its time to be put together when it is long. */
  onEdit?: () => void;
}

/**
 * Languages are given as functions, so a parser is set up only when its mode is asked for. Names
 * must be in lower case, since the lookup lowers the mode first.
 */
const MODES: readonly (readonly [names: string[], language: () => Extension])[] = [
  [['javascript', 'js', 'jsx'], () => javascript({ jsx: true })],
  [['typescript', 'ts', 'tsx'], () => javascript({ jsx: true, typescript: true })],
  [['json'], json],
  [['html', 'vue'], html],
  [['css'], css],
  [['markdown', 'md'], () => markdown({ extensions: longParagraphs })],
  [['python', 'py'], python],
  [['yaml', 'yml'], yaml],
  [['xml'], xml],
  [['sql'], sql],
  [['shell', 'sh', 'bash'], () => StreamLanguage.define(shell)],
];

/**
 * An unknown or missing mode gives an empty list, which is a valid extension that adds nothing.
 */
function languageOf(mode?: string | null): Extension {
  const name = mode?.toLowerCase() ?? '';
  return MODES.find(([names]) => names.includes(name))?.[1]() ?? [];
}

export function createOstrelCodeEditor(mount: HTMLElement, options: CodeEditorOptions = {}) {
  const { readOnly = false, tabSize = 2, onChange, onEdit } = options;
  // Replacing just this part keeps the text and the undo history when the mode changes.
  const language = new Compartment();
  // Remembered outside the state, because `setValue` builds a new state and would otherwise return
  // to the mode given at the start.
  let mode: string | null | undefined = options.mode;

  const stateOf = (doc = '') =>
    EditorState.create({
      doc,
      extensions: [
        options.lineNumbers === false ? [] : [lineNumbers(), highlightActiveLineGutter()],
        language.of(languageOf(mode)),
        history(),
        indentOnInput(),
        bracketMatching(),
        highlightActiveLine(),
        highlightSelectionMatches(),
        keymap.of([...defaultKeymap, ...historyKeymap, ...searchKeymap, indentWithTab]),
        indentUnit.of(' '.repeat(tabSize)),
        EditorState.tabSize.of(tabSize),
        EditorState.phrases.of(panelWords()),
        EditorState.readOnly.of(readOnly),
        EditorView.lineWrapping,
        EditorView.updateListener.of((update) => {
          // The listener also runs for changes of selection, focus or layout. Without an
          // `onChange` the optional call skips its argument too, so the text is not put together
          // at all.
          if (!update.docChanged) return;
          onEdit?.();
          onChange?.(update.state.doc.toString());
        }),
        codeTheme,
      ],
    });
  const view = new EditorView({ state: stateOf(options.value), parent: mount });

  return {
    view,
    getValue: () => view.state.doc.toString(),
    /** Starts a new document: it is no edit, and undo does not lead back into the previous one. */
    setValue: (text?: string | null) => view.setState(stateOf(text ?? '')),
    setMode(name?: string | null) {
      // Stored as well as dispatched, so that the next `setValue` keeps this mode.
      mode = name;
      view.dispatch({ effects: language.reconfigure(languageOf(mode)) });
    },
    focus: () => view.focus(),
    destroy: () => view.destroy(),
  };
}
