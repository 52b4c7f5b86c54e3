/*
 * Reads filters, sort orders and tables from their XML. The same filter reader serves a sheet and
 * a table: it turns each filtered column into one of several tagged shapes and attaches the sort
 * order. Colours to filter or sort by are stored as positions in the overlays, so the styles have
 * to be read before any of this. Elements without a readable range give no result, and the callers
 * leave them out.
 */
import { readFrom } from '../../suite/source/origins.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { parseRange } from '../model/ranges.ts';
import type { Color, Overlay } from '../model/style.ts';
import {
  type AutoFilter,
  type ColumnFilter,
  DATE_PARTS,
  type DateGroup,
  type FilterCondition,
  type SortKey,
  type Table,
} from '../model/tables.ts';
import { childOf, childrenOf, flagOf, numberOf } from './fonts.ts';
import { unescaped } from './shared-strings.ts';

/**
 * Columns are keyed by colId, which counts from the left edge of the filter's range and is not a
 * sheet column. If an id occurs twice, the later entry wins.
 */
export function readFilter(
  element: XmlElement | undefined,
  overlays: readonly Overlay[],
  beside?: XmlElement,
): AutoFilter | null {
  const range = parseRange(element?.getAttribute('ref') ?? '');
  if (!element || !range) return null;
  const columns = childrenOf(element, 'filterColumn').flatMap((column) => {
    const filter = columnFilter(column, overlays);
    // A column whose kind of filter is not recognised is left out, so it does not count when the
    // sheet checks whether a filter is active.
    return filter ? [[numberOf(column, 'colId') ?? 0, filter] as const] : [];
  });
  // A sort order inside the filter wins over the one the caller found next to it.
  const sorted = readSort(childOf(element, 'sortState') ?? beside, overlays);
  return readFrom({ range, columns: new Map(columns), ...(sorted && { sorted }) }, element);
}

/** The colour that a colour filter looks for, which is stored as a format. */
function colorIn(element: XmlElement, overlays: readonly Overlay[], text: boolean): Color {
  // A missing dxfId becomes -1, which matches no overlay and ends in the automatic colour.
  const overlay = overlays[numberOf(element, 'dxfId') ?? -1];
  // Solid overlay fills already have their colour in fg, as the styles reader moved it there.
  // Gradients offer no single colour to look for.
  const fill = overlay?.fill && 'pattern' in overlay.fill ? (overlay.fill.fg ?? overlay.fill.bg) : undefined;
  // A search by text colour falls back to the fill when the overlay sets no font colour.
  return (text ? (overlay?.font?.color ?? fill) : fill) ?? { auto: true };
}

function columnFilter(column: XmlElement, overlays: readonly Overlay[]): ColumnFilter | undefined {
  // The filter's kind is the name of its child element, so extension data must be skipped before
  // taking the first one.
  const [element] = column.children.filter(({ localName }) => localName !== 'extLst');
  if (!element) return undefined;
  switch (element.localName) {
    case 'filters':
      return {
        type: 'values',
        values: childrenOf(element, 'filter').map((filter) => unescaped(filter.getAttribute('val') ?? '')),
        dates: childrenOf(element, 'dateGroupItem').map(dateGroup),
        blanks: flagOf(element, 'blank'),
      };
    case 'customFilters':
      return {
        type: 'custom',
        all: flagOf(element, 'and'),
        conditions: childrenOf(element, 'customFilter').map((filter) => ({
          operator: (filter.getAttribute('operator') ?? 'equal') as FilterCondition['operator'],
          value: unescaped(filter.getAttribute('val') ?? ''),
        })),
      };
    case 'top10':
      // Without attributes this means the top ten items: rank 10, percent off, and bottom false
      // because a missing "top" counts as on.
      return {
        type: 'top',
        rank: numberOf(element, 'val') ?? 10,
        percent: flagOf(element, 'percent'),
        bottom: !flagOf(element, 'top', true),
      };
    case 'dynamicFilter': {
      // The bounds are compared with undefined so that a bound of 0 is kept.
      const [from, to] = [numberOf(element, 'val'), numberOf(element, 'maxVal')];
      const name = element.getAttribute('type') ?? '';
      return { type: 'dynamic', name, ...(from !== undefined && { from }), ...(to !== undefined && { to }) };
    }
    case 'colorFilter': {
      // A missing cellColor counts as on, so the filter looks at the fill unless the file turns
      // that off.
      const text = !flagOf(element, 'cellColor', true);
      return { type: 'color', text, color: colorIn(element, overlays, text) };
    }
    case 'iconFilter':
      return { type: 'icon', set: element.getAttribute('iconSet') ?? '', icon: numberOf(element, 'iconId') };
    default:
      return undefined;
  }
}

function dateGroup(element: XmlElement): DateGroup {
  const grouping = (element.getAttribute('dateTimeGrouping') ?? 'day') as DateGroup['grouping'];
  // Keeps one number for each entry of DATE_PARTS up to and including the grouping, in that order.
  // A missing attribute counts as 0, and an unknown grouping gives an empty list because indexOf
  // returns -1.
  const parts = DATE_PARTS.slice(0, DATE_PARTS.indexOf(grouping) + 1).map((part) => numberOf(element, part) ?? 0);
  return { grouping, parts };
}

export function readSort(element: XmlElement | undefined, overlays: readonly Overlay[]): AutoFilter['sorted'] {
  const range = parseRange(element?.getAttribute('ref') ?? '');
  if (!element || !range) return undefined;
  const keys = childrenOf(element, 'sortCondition').flatMap((entry): SortKey[] => {
    const cells = parseRange(entry.getAttribute('ref') ?? '');
    if (!cells) return [];
    // A sort by value matches none of these names, so the key gets no "by". A colour is looked up
    // just for fill and font, as an icon key has none.
    const by = { cellColor: 'fill', fontColor: 'font', icon: 'icon' }[entry.getAttribute('sortBy') ?? ''];
    const list = entry.getAttribute('customList');
    return [
      {
        range: cells,
        descending: flagOf(entry, 'descending'),
        ...(by && { by: by as NonNullable<SortKey['by']> }),
        ...((by === 'fill' || by === 'font') && { color: colorIn(entry, overlays, by === 'font') }),
        ...(list && { list }),
      },
    ];
  });
  return { range, keys, matchCase: flagOf(element, 'caseSensitive') };
}

export function readTable(root: XmlElement, overlays: readonly Overlay[]): Table | undefined {
  const range = parseRange(root.getAttribute('ref') ?? '');
  if (!range) return undefined;
  const style = childOf(root, 'tableStyleInfo');
  const name = style?.getAttribute('name');
  // A missing headerRowCount means the table has a header, while a missing totalsRowCount means it
  // has no totals row.
  const table: Table = {
    id: numberOf(root, 'id') ?? 0,
    name: root.getAttribute('displayName') ?? root.getAttribute('name') ?? '',
    range,
    headerRow: (numberOf(root, 'headerRowCount') ?? 1) > 0,
    totalsRow: (numberOf(root, 'totalsRowCount') ?? 0) > 0,
    columns: childrenOf(childOf(root, 'tableColumns'), 'tableColumn').map((column) => {
      // Gives undefined for an absent child, so the formula fields can be left out below.
      const text = (child: string) => {
        const found = childOf(column, child);
        return found && unescaped(found.textContent);
      };
      const [formula, own] = [text('calculatedColumnFormula'), text('totalsRowFormula')];
      const [fn, label] = ['totalsRowFunction', 'totalsRowLabel'].map((field) => column.getAttribute(field));
      // The function, label and formula of the totals row are independent of each other. The
      // column gets a total when at least one of them is present.
      const total = { ...(fn && { fn }), ...(label && { label: unescaped(label) }), ...(own && { formula: own }) };
      return readFrom(
        {
          id: numberOf(column, 'id') ?? 0,
          name: unescaped(column.getAttribute('name') ?? ''),
          ...(formula && { formula }),
          ...(Object.keys(total).length > 0 && { total }),
        },
        column,
      );
    }),
    filter: readFilter(childOf(root, 'autoFilter'), overlays, childOf(root, 'sortState')),
    style: {
      ...(name && { name }),
      firstColumn: flagOf(style, 'showFirstColumn'),
      lastColumn: flagOf(style, 'showLastColumn'),
      rowStripes: flagOf(style, 'showRowStripes'),
      columnStripes: flagOf(style, 'showColumnStripes'),
    },
  };
  return readFrom(table, root);
}
