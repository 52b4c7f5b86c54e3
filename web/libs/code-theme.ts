/*
 * Builds the look of the code editor as a pair of CodeMirror extensions. `frame` styles the
 * editor's own elements, such as gutters, search matches and panels, while `syntax` gives colours
 * to the tags that a language's parser puts on the text. Both refer to CSS variables, which the
 * browser resolves, so the editor need not be told when their values change.
 */
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language';
import { EditorView } from '@codemirror/view';
import { tags } from '@lezer/highlight';

/**
 * `--accent-rgb` has to hold three numbers with commas between them, because the alpha value
 * follows after another comma.
 */
const SELECTION = 'rgba(var(--accent-rgb), 0.24)';

/**
 * `&` stands for the editor's outer element, or for the enclosing selector in a nested rule. The
 * full height makes the editor fill its mount. In the search panel, the 32 pixels of right padding
 * are the close button's width of 24 plus its offset of 8, so the fields do not run under it.
 */
const frame = EditorView.theme({
  '&': { height: '100%', color: 'var(--fg)', fontSize: 'var(--text-md)' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { fontFamily: 'var(--mono)', lineHeight: '1.6' },
  '.cm-content': { padding: '8px 0', caretColor: 'var(--fg)' },
  '.cm-content ::selection': { backgroundColor: SELECTION },
  '.cm-gutters': { border: 'none', backgroundColor: 'var(--bg-0)', color: 'var(--fg-faint)' },
  '.cm-lineNumbers .cm-gutterElement': { minWidth: '40px', paddingRight: '10px' },
  '.cm-activeLine': { backgroundColor: 'var(--bg-soft)' },
  '.cm-activeLineGutter': { backgroundColor: 'var(--bg-soft)', color: 'var(--fg)' },
  '&.cm-focused .cm-matchingBracket, .cm-selectionMatch': { backgroundColor: 'var(--bg-strong)' },
  '.cm-searchMatch': { backgroundColor: 'color-mix(in srgb, var(--warn) 28%, transparent)' },
  '.cm-searchMatch-selected': { backgroundColor: SELECTION },
  '.cm-panels': { backgroundColor: 'var(--bg-1)', color: 'var(--fg)' },
  '.cm-panels.cm-panels-bottom': { borderTop: '1px solid var(--line)' },
  '.cm-textfield, .cm-button': {
    margin: '2px 4px 2px 0',
    padding: '4px 8px',
    border: '1px solid var(--line-strong)',
    borderRadius: 'var(--radius-sm)',
    background: 'var(--bg-input)',
    color: 'inherit',
    font: 'var(--text-sm) var(--font)',
  },
  '.cm-panel.cm-search': {
    padding: '6px 32px 6px 8px',
    '& input, & button, & label': { margin: '2px 4px 2px 0' },
    '& label': { display: 'inline-flex', alignItems: 'center', font: 'var(--text-sm) var(--font)' },
    '& [name=close]': { top: '6px', right: '8px', width: '24px', height: '24px', margin: '0', fontSize: '18px' },
  },
});

/**
 * A tag without a rule of its own takes that of its parent, so one rule for `heading` covers all
 * levels of heading.
 */
const syntax = HighlightStyle.define([
  { tag: [tags.keyword, tags.bool, tags.null, tags.atom], color: 'var(--hl-keyword)' },
  { tag: [tags.string, tags.regexp, tags.inserted, tags.monospace], color: 'var(--hl-string)' },
  { tag: [tags.number, tags.escape, tags.meta], color: 'var(--hl-number)' },
  { tag: [tags.function(tags.variableName), tags.tagName, tags.link, tags.url], color: 'var(--hl-title)' },
  { tag: [tags.typeName, tags.className, tags.standard(tags.variableName)], color: 'var(--hl-type)' },
  { tag: [tags.propertyName, tags.attributeName, tags.deleted], color: 'var(--hl-attr)' },
  { tag: [tags.comment, tags.quote], color: 'var(--hl-comment)' },
  { tag: tags.heading, color: 'var(--hl-title)', fontWeight: '600' },
  { tag: tags.strong, fontWeight: '600' },
  { tag: tags.emphasis, fontStyle: 'italic' },
  { tag: tags.invalid, color: 'var(--danger)' },
]);

/** Made of design tokens alone, so an open editor follows the theme and the accent by itself. */
export const codeTheme = [frame, syntaxHighlighting(syntax)];
