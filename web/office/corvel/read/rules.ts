/*
 * Reads what a sheet attaches to ranges of cells: conditional formats, validations, links and
 * merged ranges. Formats and validations can stand in the sheet itself or in its extensions, and
 * both places are joined into one list, the sheet's own first. Entries that can't be used, such as
 * a rule of an unknown type or a link without a valid range, are left out rather than reported.
 * Most results go through `readFrom` together with the element they came from.
 */
import { readFrom } from '../../suite/source/origins.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { parseRange, parseRanges, rangeName } from '../model/ranges.ts';
import type {
  Comparison,
  ConditionalFormat,
  ConditionalRule,
  DataBar,
  IconSet,
  Link,
  Threshold,
  Validation,
} from '../model/rules.ts';
import type { Overlay } from '../model/style.ts';
import { childOf, childrenOf, colorOf, flagOf, numberOf } from './fonts.ts';
import { unescaped } from './shared-strings.ts';
import { overlayOf } from './styles.ts';

/** Newer kinds of rules stand in an extension of the sheet, where formulas and ranges are elements of their own. */
const textOf = (element: XmlElement | undefined): string =>
  unescaped((childOf(element, 'f') ?? element)?.textContent ?? '');

/**
 * The sheet's own elements have their ranges in an attribute, those of extensions in a child
 * element.
 */
const rangesOf = (element: XmlElement): string =>
  element.getAttribute('sqref') ?? childOf(element, 'sqref')?.textContent ?? '';

/** The elements of that name in the sheet's extensions. */
export function extended(root: XmlElement, list: string, name: string): XmlElement[] {
  // The path is `extLst`, `ext`, then the list and its entries; any step that is missing gives an
  // empty list.
  return childrenOf(childOf(root, 'extLst'), 'ext').flatMap((ext) =>
    childrenOf(ext, list).flatMap((holder) => childrenOf(holder, name)),
  );
}

/**
 * A rule can be split: the sheet has its basic form, and an extension has more about it under the
 * same id. Such a pair must become one rule, while an extension rule that no sheet rule refers to
 * becomes a rule of its own.
 */
export function readConditional(root: XmlElement, overlays: readonly Overlay[]): ConditionalFormat[] {
  const added = extended(root, 'conditionalFormattings', 'conditionalFormatting');
  const details = new Map(
    added.flatMap((format) => childrenOf(format, 'cfRule')).map((rule) => [rule.getAttribute('id'), rule]),
  );
  // Ids that rules have referred to. It fills while the sheet's formats are read and is consulted
  // when those of the extensions follow.
  const known = new Set<string>();

  function detailOf(rule: XmlElement): XmlElement | undefined {
    // The reference is the text of an `id` element in the rule's own extension; only the first one
    // counts.
    const id = childrenOf(childOf(rule, 'extLst'), 'ext').flatMap((ext) => childOf(ext, 'id')?.textContent ?? [])[0];
    if (id !== undefined) known.add(id);
    return id === undefined ? undefined : details.get(id);
  }
  const formatOf = (holder: XmlElement): ConditionalFormat[] => {
    const ranges = parseRanges(rangesOf(holder));
    // Skips extension rules that were already merged as the detail of another. A rule without an
    // id attribute is looked up as an empty string.
    const rules = childrenOf(holder, 'cfRule')
      .filter((rule) => !known.has(rule.getAttribute('id') ?? ''))
      .flatMap((element) => {
        const rule = ruleOf(element, overlays, detailOf(element));
        return rule ? readFrom(rule, element) : [];
      });
    // A format without valid ranges, or with no rule left, is dropped whole.
    return ranges.length > 0 && rules.length > 0 ? [readFrom({ ranges, rules }, holder)] : [];
  };
  // The order matters: the sheet's formats are read first, so that `known` is filled before the
  // extension's are filtered. The other way round, a split data bar would appear twice.
  return [...childrenOf(root, 'conditionalFormatting').flatMap(formatOf), ...added.flatMap(formatOf)];
}

/**
 * Gives undefined for types it doesn't know, and the caller then drops the rule. `detail` is used
 * for data bars only.
 */
function ruleOf(rule: XmlElement, overlays: readonly Overlay[], detail?: XmlElement): ConditionalRule | undefined {
  const own = childOf(rule, 'dxf');
  const number = numberOf(rule, 'dxfId');
  // A format written inside the rule wins over a number into `overlays`. A number beyond the end
  // of that list leaves the rule without a format.
  const format = own ? overlayOf(own) : number === undefined ? undefined : overlays[number];
  const base = {
    priority: numberOf(rule, 'priority') ?? 0,
    ...(flagOf(rule, 'stopIfTrue') && { stop: true }),
    ...(format && { format }),
  };
  // Sheet rules call them `formula`, extension rules `f`. `textOf` works for both, as it takes the
  // element's own text if there is no `f` inside.
  const formulas = rule.children.filter(({ localName }) => localName === 'formula' || localName === 'f').map(textOf);
  const type = rule.getAttribute('type');
  switch (type) {
    case 'cellIs':
      return { ...base, type, operator: (rule.getAttribute('operator') ?? 'equal') as Comparison, formulas };
    case 'expression':
    case 'containsBlanks':
    case 'notContainsBlanks':
    case 'containsErrors':
    case 'notContainsErrors':
      return { ...base, type, formulas };
    case 'containsText':
    case 'notContainsText':
    case 'beginsWith':
    case 'endsWith':
      return { ...base, type, text: rule.getAttribute('text') ?? '', formulas };
    case 'timePeriod':
      return { ...base, type, period: rule.getAttribute('timePeriod') ?? '', formulas };
    case 'duplicateValues':
    case 'uniqueValues':
      return { ...base, type };
    case 'top10':
      return {
        ...base,
        type,
        rank: numberOf(rule, 'rank') ?? 10,
        percent: flagOf(rule, 'percent'),
        bottom: flagOf(rule, 'bottom'),
      };
    case 'aboveAverage':
      return {
        ...base,
        type,
        above: flagOf(rule, 'aboveAverage', true),
        equal: flagOf(rule, 'equalAverage'),
        deviations: numberOf(rule, 'stdDev') ?? 0,
      };
    case 'colorScale': {
      const scale = childOf(rule, 'colorScale');
      const colors = childrenOf(scale, 'color').map(colorOf);
      // Thresholds and colours are separate lists, paired by position. With three thresholds and
      // two colours, the third has no partner and is left out.
      const stops = thresholdsOf(scale).flatMap((at, i) => {
        const color = colors[i];
        return color ? [{ at, color }] : [];
      });
      return { ...base, type, stops };
    }
    case 'dataBar':
      return { ...base, type, bar: barOf(childOf(rule, 'dataBar'), childOf(detail, 'dataBar')) };
    case 'iconSet':
      return { ...base, type, icons: iconsOf(childOf(rule, 'iconSet')) };
    default:
      return undefined;
  }
}

function thresholdsOf(element: XmlElement | undefined): Threshold[] {
  return childrenOf(element, 'cfvo').map((entry) => {
    // The value is an attribute in the sheet and an `f` child in an extension. Types such as min
    // and max may have neither, and then `value` is absent.
    const value = entry.getAttribute('val') ?? (childOf(entry, 'f') && textOf(entry));
    return {
      type: (entry.getAttribute('type') ?? 'num') as Threshold['type'],
      ...(value !== undefined && { value }),
      ...(!flagOf(entry, 'gte', true) && { gte: false }),
    };
  });
}

/** Newer programs say more of a bar in an extension. Without one it is drawn as older ones do. */
function barOf(element: XmlElement | undefined, detail: XmlElement | undefined): DataBar {
  // The defaults apply by position, so a bar with a single threshold still ends at the maximum.
  const [from = { type: 'min' }, to = { type: 'max' }] = thresholdsOf(detail ?? element);
  const color = colorOf(childOf(element, 'color')) ?? colorOf(childOf(detail, 'fillColor')) ?? { rgb: '#638EC6' };
  // Stays undefined without an extension, so that the result has no `negative` at all.
  const negative =
    detail &&
    (flagOf(detail, 'negativeBarColorSameAsPositive')
      ? color
      : (colorOf(childOf(detail, 'negativeFillColor')) ?? { rgb: '#FF0000' }));
  // Lengths are percentages in the file and fractions here. Without an extension the defaults 10
  // and 90 become 0.1 and 0.9; with one, 0 and 100 become 0 and 1.
  return {
    from,
    to,
    color,
    ...(negative && { negative }),
    gradient: flagOf(detail, 'gradient', true),
    showValue: flagOf(element ?? detail, 'showValue', true),
    minLength: (numberOf(detail ?? element, 'minLength') ?? (detail ? 0 : 10)) / 100,
    maxLength: (numberOf(detail ?? element, 'maxLength') ?? (detail ? 100 : 90)) / 100,
  };
}

function iconsOf(element: XmlElement | undefined): IconSet {
  // A null keeps the place of a threshold that shows no icon, so the positions still match the
  // thresholds.
  const custom = childrenOf(element, 'cfIcon').map((icon) => {
    const set = icon.getAttribute('iconSet') ?? 'NoIcons';
    return set === 'NoIcons' ? null : { set, index: numberOf(icon, 'iconId') ?? 0 };
  });
  return {
    name: element?.getAttribute('iconSet') ?? '3TrafficLights1',
    thresholds: thresholdsOf(element),
    reverse: flagOf(element, 'reverse'),
    showValue: flagOf(element, 'showValue', true),
    ...(flagOf(element, 'custom') && { custom }),
  };
}

export function readValidations(root: XmlElement): Validation[] {
  // Both places use the same element names, so one mapping serves the two.
  const elements = [
    ...childrenOf(childOf(root, 'dataValidations'), 'dataValidation'),
    ...extended(root, 'dataValidations', 'dataValidation'),
  ];
  return elements.map((element) => {
    const text = (name: string) => unescaped(element.getAttribute(name) ?? '');
    const error = { title: text('errorTitle'), text: text('error') };
    const prompt = { title: text('promptTitle'), text: text('prompt') };
    // Only formulas that are there are listed, so the length of the list tells how many the file
    // has.
    const formulas = ['formula1', 'formula2'].flatMap((name) => {
      const child = childOf(element, name);
      return child ? [textOf(child)] : [];
    });
    const style = (element.getAttribute('errorStyle') ?? 'stop') as 'stop';
    // Messages are kept only if their switch is on; a prompt also needs a title or a text.
    const validation: Validation = {
      ranges: parseRanges(rangesOf(element)),
      type: (element.getAttribute('type') ?? 'none') as Validation['type'],
      operator: (element.getAttribute('operator') ?? 'between') as Comparison,
      formulas,
      allowBlank: flagOf(element, 'allowBlank'),
      // The attribute says the opposite of its name.
      dropDown: !flagOf(element, 'showDropDown'),
      ...(flagOf(element, 'showErrorMessage') && { error: { style, ...error } }),
      ...(flagOf(element, 'showInputMessage') && (prompt.title || prompt.text) && { prompt }),
    };
    return readFrom(validation, element);
  });
}

/**
 * `target` turns a relationship's id into its address. A link may have an address, a place in the
 * workbook, or both.
 */
export function readLinks(root: XmlElement, target: (id: string) => string | undefined): Link[] {
  return childrenOf(childOf(root, 'hyperlinks'), 'hyperlink').flatMap((element) => {
    const range = parseRange(element.getAttribute('ref') ?? '');
    if (!range) return [];
    // Searched by local name, because the attribute normally has a namespace prefix, as in `r:id`.
    const id = element.attributes.find(({ localName }) => localName === 'id')?.value;
    const url = id === undefined ? undefined : target(id);
    const [place, tip] = [element.getAttribute('location'), element.getAttribute('tooltip')];
    return [readFrom({ range, ...(url && { url }), ...(place && { place }), ...(tip && { tip }) }, element)];
  });
}

/**
 * A reference that can't be parsed adds nothing, since `flatMap` drops the empty list.
 */
export const readMerges = (root: XmlElement) =>
  childrenOf(childOf(root, 'mergeCells'), 'mergeCell').flatMap(
    (element) => parseRange(element.getAttribute('ref') ?? '') ?? [],
  );

/**
 * The opposite of `parseRanges`: names with a space between them, the form that `sqref` has.
 */
export const rangeList = (ranges: readonly Parameters<typeof rangeName>[0][]): string =>
  ranges.map(rangeName).join(' ');
