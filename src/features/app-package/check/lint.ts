/*
 * Searches an app's source with regular expressions for habits that disturb the desktop, and
 * reports each find as a warning with its line and an excerpt. A rule turns source text into a
 * lazy stream of hits; `matching` makes one from a pattern, and some rules combine or reshape such
 * streams. `lintAppJs` runs them in table order and stops each at its limit, so one frequent habit
 * cannot crowd out the others.
 */
import type { CheckProblem, WarningCode } from '../../../common/app-check.ts';
import { DETAIL_MAX, lineFinder, MAX_WARNINGS } from './source-search.ts';

interface Hit {
  /**
   * Counted from the start of the whole source, as the line is derived from it; a rule that
   * searches within a block adds the block's own index.
   */
  index: number;
  text: string;
}

type Rule = (code: string) => IteratorObject<Hit>;

/** Every match is a hit, unless it is `excused`. */
function matching(pattern: RegExp, excused?: (hit: Hit, code: string) => boolean): Rule {
  // `matchAll` works on a copy of the pattern, so a rule can be run on many texts without a
  // position carried over.
  return (code) =>
    code
      .matchAll(pattern)
      .map(({ 0: text, index }) => ({ index, text }))
      .filter((hit) => !excused?.(hit, code));
}

/**
 * Finds innermost blocks, as no brace may occur inside, and keeps those positioned absolute or
 * fixed.
 */
const floatingBlocks = matching(/\{[^{}]*\}/g, ({ text }) => !/position\s*:\s*(?:absolute|fixed)/.test(text));
const weakBackgrounds = matching(/background[^;{}]{0,60}?var\(\s*--bg-(?:soft|hover|input|strong)\s*\)/g);

/**
 * Listing the models needs none, so `action: 'list'` shortly after the call excuses it, as does
 * `model:` or a shorthand `model` a little further on.
 */
const llmCallsWithoutModel = matching(
  /invoke\s*\(\s*["']llm["']/g,
  ({ index }, code) =>
    /action\s*:\s*["']list["']/.test(code.slice(index, index + 200)) ||
    /\bmodel\s*[:,}]/.test(code.slice(index, index + 400)),
);

/** Heuristics over the text, which would rather miss a case than raise a false alarm. */
const RULES: [WarningCode, Rule][] = [
  ['LINT_FIXED', matching(/position\s*:\s*fixed/g)],
  ['LINT_VIEWPORT_UNIT', matching(/(?<=[\s:(,])\d+(?:\.\d+)?v[hw]\b/g)],
  [
    'LINT_TELEPORT_BODY',
    matching(
      /<Teleport[^>]{0,80}["']body["']|Teleport\s*,\s*\{[^}]{0,80}to\s*:\s*["']body["']|document\.body\.appendChild/g,
    ),
  ],
  ['LINT_GLOBAL_LISTENER', matching(/\b(?:window|document)\.addEventListener\s*\(/g)],
  ['LINT_LOCALSTORAGE', matching(/\blocalStorage\b/g)],
  ['LINT_BG_HARDCODED', matching(/background[^;{}]{0,60}?rgba\(\s*(?:255\s*,\s*255\s*,\s*255|0\s*,\s*0\s*,\s*0)\b/g)],
  [
    'LINT_OVERLAY_WEAK_BG',
    (code) =>
      floatingBlocks(code).flatMap((block) =>
        weakBackgrounds(block.text).map(({ index, text }) => ({ index: block.index + index, text })),
      ),
  ],
  ['LINT_VA_PREFIX', matching(/\.va-[\w-][^;{}]*\{?/g, ({ text }) => !text.endsWith('{'))],
  [
    'LINT_LLM_NO_MODEL',
    (code) => llmCallsWithoutModel(code).map(({ index }) => ({ index, text: code.slice(index, index + 60) })),
  ],
  [
    'LINT_MODEL3D_BARE',
    matching(/capability\s*===?\s*["']model3d["']/g, ({ index }, code) =>
      /\binput\b/.test(code.slice(Math.max(0, index - 200), index + 200)),
    ),
  ],
  [
    'LINT_ERROR_CLASS',
    matching(/\.err(?:or)?\b(?:\s*,\s*[.\w-]+){0,20}\s*\{|\bclass\s*=\s*(?:"[^"]{0,80}?|'[^']{0,80}?)\berr(?:or)?\b/g),
  ],
  [
    'LINT_SERVICE_JSON_STRING',
    matching(/JSON\.parse\s*\(\s*(?:typeof\s+[\w$.]+\s*===\s*["']string["']\s*\?\s*[\w$.]+\s*:\s*)?String\s*\(/g),
  ],
];

/** What would make an app a poor neighbour on the desktop. */
export function lintAppJs(source: string): CheckProblem[] {
  const lineAt = lineFinder(source);
  return RULES.flatMap(([code, rule]) =>
    rule(source)
      .take(MAX_WARNINGS)
      .map(({ index, text }) => ({ code, line: lineAt(index), detail: text.trim().slice(0, DETAIL_MAX) }))
      .toArray(),
  );
}
