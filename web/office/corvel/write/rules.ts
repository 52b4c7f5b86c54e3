/*
 * Turns the model's conditional formats, validations and links back into sheet markup, reusing
 * what still holds of the markup they were read from. Each exported function hands its record to
 * xmlOf with a callback that gets the record and its old text, if there is one. Where the rest of
 * the record is unchanged, the callback patches ranges, formulas and priorities into that text;
 * otherwise it builds the element anew. Formats that rebuilt rules need are registered in the
 * StyleWriter on the way, so this has to run before the styles are written.
 */
import { basisOf, originalOf, xmlOf } from '../../suite/source/origins.ts';
import { rangeName } from '../model/ranges.ts';
import type { ConditionalFormat, ConditionalRule, Link, Threshold, Validation } from '../model/rules.ts';
import { rangeList } from '../read/rules.ts';
import { withAttributes } from './sheet-data.ts';
import { colorXml, type StyleWriter } from './styles.ts';
import { escaped, tag } from './text.ts';

const formulaTags = (formulas: readonly string[]): string =>
  formulas.map((formula) => tag('formula', {}, escaped(formula))).join('');

/** Old markup with other formulas in their places. Null when it has others than those. */
function withFormulas(old: string, before: readonly string[], after: readonly string[]): string | null {
  const pattern = /(<(\w+:)?formula\d?(?:\s[^>]*)?>)[^<]*(<\/\2?formula\d?>)/g;
  // Formulas are paired with elements by position alone, so the counts must agree. A rule that
  // went from one formula to two gets null here and is written anew.
  if (before.length !== after.length || Array.from(old.matchAll(pattern)).length !== before.length) return null;
  let next = 0;
  return old.replace(pattern, (whole, open: string, _prefix: string | undefined, close: string) => {
    const at = next++;
    // An unchanged formula gives back its whole old element. When 1 and 10 turn into 1 and 20,
    // just the second gets new text between its old tags.
    return before[at] === after[at] ? whole : open + escaped(after[at] ?? '') + close;
  });
}

const formulasIn = (rules: readonly ConditionalRule[]): string[] =>
  rules.flatMap((rule) => ('formulas' in rule ? rule.formulas : []));

/**
 * The replacer in isAlike meets these keys at any depth, so one set serves single rules, lists of
 * rules and validations.
 */
const APART = new Set(['formulas', 'ranges', 'priority']);

/** The same but for formulas, ranges and priorities, so that all else of the old text goes on to hold. */
const isAlike = (a: object, b: object): boolean => {
  const bare = (key: string, value: unknown) => (APART.has(key) ? undefined : value);
  // Two lists are alike only with equal rules in the same places. Properties that were set in
  // another order count as a difference, which merely costs the old text.
  return JSON.stringify(a, bare) === JSON.stringify(b, bare);
};

/** Rules that are put behind new ones go there together. */
function withPriorities(
  old: string,
  [before]: readonly ConditionalRule[],
  [after]: readonly ConditionalRule[],
): string {
  // The shift is measured on the first rule and applied to the text's other rules too: if the
  // first goes from 1 to 3, priorities 1 and 2 become 3 and 4. This holds as long as the rules of
  // a format keep their distances.
  const by = (after?.priority ?? 0) - (before?.priority ?? 0);
  if (by === 0) return old;
  return old.replace(
    /(<(?:\w+:)?cfRule\s[^>]*?\bpriority=["'])(\d+)/g,
    (_, start: string, priority: string) => start + String(Number(priority) + by),
  );
}

/** A format whose rules are those of the file keeps their text, and with it what older programs don't know. */
export function conditionalXml(format: ConditionalFormat, styles: StyleWriter): string {
  return xmlOf(format, (record, basis) => {
    const sqref = rangeList(record.ranges);
    // An extension's text has no place among the plain rules.
    const old = basis && /^<[^>]*\ssqref=/.test(basis) ? basis : undefined;
    const rules = originalOf(record)?.rules;
    // The same array means that no rule was touched, so setting the ranges is enough.
    if (old && rules === record.rules) return withAttributes(old, { sqref });
    const kept =
      old && rules && isAlike(rules, record.rules)
        ? withFormulas(old, formulasIn(rules), formulasIn(record.rules))
        : null;
    if (kept && rules) return withAttributes(withPriorities(kept, rules, record.rules), { sqref });
    // Each rule is now tried alone, so that one edited rule doesn't cost its neighbours their old
    // text. Without a plain old text all are built from the model.
    const written = record.rules.map((rule) => (old && keptRule(rule)) ?? ruleXml(rule, styles));
    return tag('conditionalFormatting', { sqref }, ...written);
  });
}

/** A rule's old text, with what older programs don't know. Null when it no longer holds. */
function keptRule(rule: ConditionalRule): string | null {
  const [old, before] = [basisOf(rule), originalOf(rule)];
  if (old === undefined || !before || !isAlike(before, rule)) return null;
  const kept = withFormulas(old, formulasIn([before]), formulasIn([rule]));
  return kept && withPriorities(kept, [before], [rule]);
}

/**
 * The automatic bounds have no name among plain thresholds, so they become min and max. An absent
 * gte counts as true, so it is written just when it is false.
 */
const thresholdXml = ({ type, value, gte }: Threshold): string =>
  tag('cfvo', {
    type: { autoMin: 'min', autoMax: 'max' }[type as string] ?? type,
    val: value ?? null,
    gte: gte === false ? 0 : null,
  });

/** Icons that only an extension may name, and what comes near them. */
const NEWER_ICONS: Readonly<Record<string, string>> = {
  '3Stars': '3Signs',
  '3Triangles': '3Arrows',
  '5Boxes': '5Quarters',
};

function ruleXml(rule: ConditionalRule, styles: StyleWriter): string {
  const { type, priority, stop, format } = rule;
  const base = { type, dxfId: format ? styles.overlay(format) : null, priority, stopIfTrue: stop };
  const formulas = 'formulas' in rule ? formulaTags(rule.formulas) : '';
  switch (rule.type) {
    case 'cellIs':
      return tag('cfRule', { ...base, operator: rule.operator }, formulas);
    case 'containsText':
    case 'notContainsText':
    case 'beginsWith':
    case 'endsWith': {
      // Type and operator have the same name except here: notContainsText goes with notContains.
      const operator = rule.type === 'notContainsText' ? 'notContains' : rule.type;
      return tag('cfRule', { ...base, operator, text: rule.text }, formulas);
    }
    case 'timePeriod':
      return tag('cfRule', { ...base, timePeriod: rule.period }, formulas);
    case 'top10':
      return tag('cfRule', { ...base, percent: rule.percent, bottom: rule.bottom, rank: rule.rank });
    case 'aboveAverage': {
      const { above, equal, deviations } = rule;
      return tag('cfRule', {
        ...base,
        aboveAverage: above ? null : 0,
        equalAverage: equal,
        stdDev: deviations || null,
      });
    }
    case 'colorScale': {
      // The schema wants the thresholds before the colors, matched by position: three stops give
      // three cfvo elements and then three colors.
      const [places, colors] = [
        rule.stops.map(({ at }) => thresholdXml(at)),
        rule.stops.map(({ color }) => colorXml('color', color)),
      ];
      return tag('cfRule', base, tag('colorScale', {}, ...places, ...colors));
    }
    case 'dataBar': {
      const { from, to, color, showValue, minLength, maxLength } = rule.bar;
      // The model holds fractions and the file whole percents, so 0.1 becomes 10.
      const lengths = { minLength: Math.round(minLength * 100), maxLength: Math.round(maxLength * 100) };
      return tag(
        'cfRule',
        base,
        tag(
          'dataBar',
          { ...lengths, showValue: showValue ? null : 0 },
          thresholdXml(from),
          thresholdXml(to),
          colorXml('color', color),
        ),
      );
    }
    case 'iconSet': {
      const { name, thresholds, reverse, showValue } = rule.icons;
      const attributes = { iconSet: NEWER_ICONS[name] ?? name, reverse, showValue: showValue ? null : 0 };
      return tag('cfRule', base, tag('iconSet', attributes, ...thresholds.map(thresholdXml)));
    }
    default:
      return tag('cfRule', base, formulas);
  }
}

export function validationXml(validation: Validation): string {
  return xmlOf(validation, (record, old) => {
    const { ranges, type, operator, formulas, allowBlank, dropDown, error, prompt } = record;
    const original = originalOf(record);
    const kept = old && original && isAlike(original, record) ? withFormulas(old, original.formulas, formulas) : null;
    if (kept) return withAttributes(kept, { sqref: rangeList(ranges) });
    // Values that equal the schema's defaults (none, stop, between) are left out. showDropDown is
    // inverted because in the file it hides the arrow.
    return tag(
      'dataValidation',
      {
        type: type === 'none' ? null : type,
        errorStyle: error && error.style !== 'stop' ? error.style : null,
        operator: operator === 'between' ? null : operator,
        allowBlank,
        showDropDown: !dropDown,
        showInputMessage: Boolean(prompt),
        showErrorMessage: Boolean(error),
        errorTitle: error?.title || null,
        error: error?.text || null,
        promptTitle: prompt?.title || null,
        prompt: prompt?.text || null,
        sqref: rangeList(ranges),
      },
      ...formulas.slice(0, 2).map((formula, i) => tag(`formula${i + 1}`, {}, escaped(formula))),
    );
  });
}

/** `relate` gives the id of the relationship to an address. */
export function linkXml(link: Link, relate: (url: string) => string): string {
  return xmlOf(link, (record, old) => {
    const { range, url, place, tip } = record;
    const own = { ref: rangeName(range), location: place ?? null, tooltip: tip ?? null };
    // With the same address the old relationship id still leads to the right place, so it stays
    // and relate isn't called.
    if (old && originalOf(record)?.url === url) return withAttributes(old, own);
    return tag('hyperlink', { ...own, 'r:id': url ? relate(url) : null });
  });
}
