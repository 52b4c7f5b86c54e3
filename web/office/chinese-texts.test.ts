/*
 * Checks that texts shown to the user have a Chinese translation. `textsOf` parses a source file
 * and collects the string literals that `isShown` takes for visible text, judging by their form
 * and their place in the code. `missingIn` runs this over the files of a pattern and lists those
 * that `hasChinese` does not find, each with its file name, so a failing test names what to
 * translate.
 */
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import ts from 'typescript';
import { expect, test } from 'vitest';
import dictionary from './suite/assets/common/i18n/zh-CN.json' with { type: 'json' };
import spreadsheetTexts from './corvel/chinese.json' with { type: 'json' };
import { MENU } from './suite/drawing/geometry/menu.ts';
import { getPreset } from './suite/drawing/geometry/presets.ts';
import { addChinese, chinese } from './suite/chinese/chinese.ts';

const OFFICE = import.meta.dirname;
const SHOWN_FIELDS = /^(?:label|menuLabel|tbLabel|tip|title|heading|hint|set|drop|placeholder|aria-label|data-tip)$/;
const SHOWING_CALLS = /^(?:t|N|msg|field|check|group|prompt|confirm|toast|status|h)$/;
const ACCESS_KEY = /&[A-Za-z]/;
/**
 * Matches a capitalised word followed by at least one more, with two lower-case letters in a row
 * somewhere, so single words and constants do not count.
 */
const SENTENCE = /^(?=.*[a-z]{2})[A-Z“][\p{L}’']*,? [\p{L}’' ,;:.?!()“”\d-]+$/u;
/** Names of fonts and products, and what only a developer ever reads. */
const NOT_WORDS = /^[a-z\d.]*$|^(?:Ostrel|Mellori|Calibri)$|Noto|Aptos|Times New Roman|Courier New|Segoe/;

/**
 * The first rule that applies decides. A string in a property or a direct argument of a call is
 * judged by that name alone, and the sentence pattern is left for other places.
 */
function isShown(node: ts.StringLiteralLike): boolean {
  const { parent, text } = node;
  if (ACCESS_KEY.test(text) && !/[<>;=]/.test(text)) return true;
  if (ts.isPropertyAssignment(parent) && parent.initializer === node)
    return SHOWN_FIELDS.test(parent.name.getText().replaceAll("'", ''));
  if (ts.isCallExpression(parent)) {
    const name = parent.expression.getText().replace(/.*\./, '');
    const at = parent.arguments.indexOf(node);
    // For `h` the first two arguments do not count as text. An index of -1, for a string that is
    // not an argument, fails in either case.
    return SHOWING_CALLS.test(name) && at >= (name === 'h' ? 2 : 0);
  }
  return SENTENCE.test(text) && !ts.isNewExpression(parent);
}

function textsOf(file: string): string[] {
  // The last argument sets the parent links, on which `isShown` relies.
  const source = ts.createSourceFile(file, readFileSync(join(OFFICE, file), 'utf8'), ts.ScriptTarget.Latest, true);
  const found: string[] = [];
  const visit = (node: ts.Node): void => {
    if (ts.isTypeNode(node) || ts.isImportDeclaration(node)) return;
    if (ts.isStringLiteralLike(node) && /[A-Za-z]{2}/.test(node.text) && isShown(node)) found.push(node.text);
    ts.forEachChild(node, visit);
  };
  visit(source);
  return found;
}

/**
 * Drops a trailing note after a bar, so 'Open|verb' becomes 'Open'. Both forms are looked up.
 */
const plain = (text: string) => text.replace(/(\S)\|[A-Za-z][A-Za-z -]*$/, '$1');
const hasChinese = (text: string) =>
  [text, plain(text)].some((key) => Object.hasOwn(dictionary, key)) ||
  chinese.override(text, plain(text), false) !== '';

function missingIn(pattern: string | string[]): string[] {
  const files = globSync(pattern, {
    cwd: OFFICE,
    exclude: [
      '**/*.test.ts',
      '**/*.cases.ts',
      'suite/{chinese,icons,metafile,package}/**',
      '**/{font-tables,colors,read-xml-2003}.ts',
    ],
  });
  return files.flatMap((file) =>
    textsOf(file)
      .filter((text) => !NOT_WORDS.test(text) && !hasChinese(text))
      .map((text) => `${file}: ${text}`),
  );
}

test('every text that the pages show has its Chinese', () => {
  expect(missingIn(['{suite,wrennal,dovrin}/**/*.ts', 'save-types.ts'])).toEqual([]);
  const shapes = Object.values(MENU).flatMap((names) => names.map((name) => getPreset(name).label));
  expect(shapes.filter((text) => !hasChinese(text))).toEqual([]);
  // Added only after the first checks, so that a spreadsheet translation cannot hide a text
  // missing from the other pages.
  addChinese(spreadsheetTexts);
  expect(missingIn('corvel/**/*.ts')).toEqual([]);
});
